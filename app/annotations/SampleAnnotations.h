#pragma once

#include "app/annotations/PartAnnotations.h"
#include "app/model/MachineParts.h"

class PMxBodyNode;

// A flange with a threaded hub and one annotation of every kind, in the part of a document.
struct AnnotatedFlange {
  explicit AnnotatedFlange(Document& document);

  Flange sizes;
  PMxBodyNode& body;
  PartAnnotations annotations;
  KWx3DAnnotationNode *boreDiameter, *boreNote, *position;
};
