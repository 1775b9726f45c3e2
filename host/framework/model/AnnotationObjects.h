#pragma once

#include "host/framework/model/ModelObjects.h"

// Annotations in the space of a model, and notes.
#define ANNOTATION_OBJECTS(X)                     \
  X(DUx3DAnnotation, RSeIDed)                     \
  X(DUxWeldFeatureSymConstraint, DUx3DAnnotation) \
  X(DUx3daView, RSeIDed)                          \
  X(NBxNotebook, RSeIDed)                         \
  X(NBxFolder, RSeIDed)                           \
  X(NBxNote, RSeIDed)
ANNOTATION_OBJECTS(MODEL_CLASS)
