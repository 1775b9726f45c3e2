/*
 * Declares the model classes of assemblies. Those without members of their own come from a list
 * that is expanded with MODEL_CLASS; placed components and constraints are written out because
 * they carry data or serve as a base.
 */
#pragma once

#include "host/framework/model/ModelObjects.h"
#include "host/geometry/OlGeMatrix3d.h"
#include "host/utility/WString.h"

// Assemblies, what is placed in them, and what holds it together.
#define ASSEMBLY_OBJECTS(X)            \
  X(RDxAssembly, RDxComponent)         \
  X(RDxWeldbead, RDxComponent)         \
  X(RDxSimulation, RDxComponent)       \
  X(RDxVirtualComponent, RDxComponent) \
  X(RDxAssemblyFeature, RDxNode)       \
  X(RDxComponentPattern, RDxNode)      \
  X(RDxComponentPatternElement, RDxNode)
// Expands to one MODEL_CLASS for each pair of class and base. A base has to be declared before its
// line is reached.
ASSEMBLY_OBJECTS(MODEL_CLASS)

// A component placed in an assembly.
class RDxComponentInstance : public RDxNode {
  RSE_CLASS(RDxComponentInstance)
 public:
  // Also serves as the default constructor, since the transform may be left out.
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
  // A plain assignment, which tells nobody of the new name.
  void SetName(const WString& name) { m_name = name; }

 private:
  WString m_name;
};

// Adds no data to its base; it is a type of its own, so that it can be told from other
// constraints.
class RDxAssyConstraint : public RDxConstraint {
  RSE_CLASS(RDxAssyConstraint)
 public:
  RDxAssyConstraint() = default;
  explicit RDxAssyConstraint(const RSeStream* stream) : RDxConstraint(stream) {}
};
