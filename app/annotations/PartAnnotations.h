#pragma once

#include "app/annotations/Annotation.h"

class Assembly;
class Document;
class KWx3DAnnotationNode;
class KWx3daViewNode;

// The annotations of the part in a document: makes their model objects and nodes. Owns nothing.
class PartAnnotations {
 public:
  explicit PartAnnotations(Document& document);  // those in there, or a new annotation view

  KWx3daViewNode& ViewNode() const { return *m_view; }
  KWx3DAnnotationNode& Add(const Annotation& annotation, KWx3DAnnotationNode* composite = nullptr);

  // The number of the body's face on which the point lies; -1 when there is none.
  static std::int32_t FaceAt(const RDxBody& body, const OlGePoint3d& point);

 private:
  Document& m_document;
  KWx3daViewNode* m_view;
};

// Annotations of components show only where they are switched on: in all occurrences, or in the one with these ids.
// False when there is no such occurrence.
bool ShowAnnotations(Assembly& assembly, bool show, const std::vector<std::uint32_t>& occurrence = {});
