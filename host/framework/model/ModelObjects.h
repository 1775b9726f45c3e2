#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/modeler/bodies/MIxENTITY.h"
#include "host/runtime/RSeRef.h"
#include "host/utility/WString.h"

#include <cstdint>

class MIxPartition;

// The model objects that scene nodes stand for. Nodes refer to most of them and ask them nothing, so a line in
// ModelObjects.def is the whole class.
#define MODEL_CLASS(T, Base)                              \
  class T : public Base {                                 \
    RSE_CLASS(T)                                          \
   public:                                                \
    T() = default;                                        \
    explicit T(const RSeStream* stream) : Base(stream) {} \
  };
#include "host/framework/model/ModelObjects.def"
#undef MODEL_CLASS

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

// A component placed in an assembly.
class RDxComponentInstance : public RDxNode {
  RSE_CLASS(RDxComponentInstance)
 public:
  explicit RDxComponentInstance(const OlGeMatrix3d& transform = {}) : m_transform(transform) {}
  explicit RDxComponentInstance(const RSeStream* stream) : RDxNode(stream) {}

  const OlGeMatrix3d& GetTransform() const { return m_transform; }
  void SetTransform(const OlGeMatrix3d& transform);  // follows undo and redo; tells nobody

 private:
  OlGeMatrix3d m_transform;
};

class RDxConstraint : public RDxNode {
  RSE_CLASS(RDxConstraint)
 public:
  RDxConstraint() = default;
  explicit RDxConstraint(const RSeStream* stream) : RDxNode(stream) {}

  const WString& GetName() const { return m_name; }
  void SetName(const WString& name) { m_name = name; }

 private:
  WString m_name;
};

class RDxAssyConstraint : public RDxConstraint {
  RSE_CLASS(RDxAssyConstraint)
 public:
  RDxAssyConstraint() = default;
  explicit RDxAssyConstraint(const RSeStream* stream) : RDxConstraint(stream) {}
};

class RDxConstraint3 : public RDxNode {
  RSE_CLASS(RDxConstraint3)
 public:
  enum Constraint3Type : std::int32_t {};  // stored by nodes, never looked into

  RDxConstraint3() = default;
  explicit RDxConstraint3(const RSeStream* stream) : RDxNode(stream) {}
};

struct RDxConstraint2Type {
  enum Constraint2Type : std::int32_t {};  // as above
};
