#pragma once

#include "host/modeler/bodies/MIxENTITY.h"
#include "host/runtime/RSeRef.h"

#include <cstdint>

class MIxPartition;

// The model objects that scene nodes stand for. Nodes refer to most of them and ask them nothing, so a line is the
// whole class, a base before what derives from it. Each theme has a header: PartObjects.h, AssemblyObjects.h,
// SketchObjects.h, DrawingObjects.h, EmblemObjects.h, AnnotationObjects.h.
#define MODEL_CLASS(T, Base)                              \
  class T : public Base {                                 \
    RSE_CLASS(T)                                          \
   public:                                                \
    T() = default;                                        \
    explicit T(const RSeStream* stream) : Base(stream) {} \
  };

MODEL_CLASS(RDxNode, RSeIDed)
MODEL_CLASS(RDxComponent, RDxNode)  // of a part or an assembly, or what stands for one

// A body of a part. It refers to the modeller's body by its partition and id, so it finds it again after loading, and
// a copy of both finds the copy.
class RDxBody : public RDxNode {
  RSE_CLASS(RDxBody)
 public:
  RDxBody() = default;
  explicit RDxBody(const RSeStream* stream) : RDxNode(stream) {}

  MIxBODY GetBody() const;  // null when there is none
  void SetBody(const MIxBODY& body);

  bool IsBogus() const { return m_bogus; }  // the node of a bogus body's clone keeps its id
  void SetBogus(bool bogus) { m_bogus = bogus; }

 private:
  RSeRef<MIxPartition> m_partition;
  std::int32_t m_id = 0;
  bool m_bogus = false;
};
