#pragma once

#include "modelnodes/part/AGxInstanceNode.h"
#include "modelnodes/part/AGxMultiBodyNode.h"

class Document;

// Bodies that a part is built around without being made of them: imported references, room that has to stay free. One
// multi-body node shows them all.
class ConstructionBodies {
 public:
  explicit ConstructionBodies(Document& document);  // those in there, or none yet

  AGxInstanceNode& Instance() const { return *m_instance.GetTarget(); }
  AGxMultiBodyNode& Node() const { return *m_instance->GetMultiBodyNode().GetTarget(); }

  void Add(const MIxBODY& body);
  void Remove(const MIxBODY& body);  // it stays in the modeller
  void Show(bool shown);             // they start shown

 private:
  Document& m_document;
  RSeRef<AGxInstanceNode> m_instance;
};
