#pragma once

#include "app/assembly/AssemblyModel.h"
#include "host/runtime/SmartPtr.h"

// Places a component that has no document: weld beads, a simulation, something without a shape. The component and its
// bodies lie in the assembly's model, and go with the instance.
class OwnInstanceModel : public InstanceModel {
  RSE_CLASS(OwnInstanceModel)
 public:
  OwnInstanceModel(std::uint32_t id, RDxComponent* component, const OlGeMatrix3d& place)
      : InstanceModel(id, {}, place), m_component(component) {}
  explicit OwnInstanceModel(const RSeStream* stream) : InstanceModel(stream) {}

  RDxComponent* Component() const { return m_component.get(); }
  RDxBody* AddBody(const MIxBODY& body);

 private:
  RSeOwned<RDxComponent> m_component;
  std::vector<RSeOwned<RDxBody>> m_bodies;
};

// Oil, paint, glue.
class VirtualComponent : public RDxVirtualComponent {
  RSE_CLASS(VirtualComponent)
 public:
  explicit VirtualComponent(const WString& name) : m_name(name) {}
  explicit VirtualComponent(const RSeStream* stream) : RDxVirtualComponent(stream) {}

  const WString& Name() const { return m_name; }

 private:
  WString m_name;
};
