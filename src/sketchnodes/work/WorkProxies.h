/*
 * Declares the proxies for work planes, axes, points and UCSs over one template that adds the
 * component to the model reference. Each class binds the template to its model type and offers
 * that model under a typed getter. The constructors from a model look up the display list, and
 * those from a stream do not.
 */
#pragma once

#include "framework/nodes/ModelProxy.h"
#include "host/framework/model/PartObjects.h"
#include "host/framework/model/SketchObjects.h"

// A proxy of a model object within its component. A new one stands for the whole list of the node that shows the
// object, if there is one yet.
template <class M>
class KWTG_API WorkProxy : public ProxyOf<M> {
 public:
  // Sets no display list: that is left to the derived constructors, since each looks for a
  // different node class.
  WorkProxy(const RSeRef<RDxComponent>& component, const RSeRef<M>& model)
      : ProxyOf<M>(model), m_component(component) {}
  explicit WorkProxy(const RSeStream* stream) : ProxyOf<M>(stream) {}

  RSeRef<RDxComponent> GetComponent() const { return m_component; }

 protected:
  // Protected, so that each derived class can name it among its registered fields as
  // T::m_component.
  RSeRef<RDxComponent> m_component;
};

class KWTG_API KWxWorkplaneProxy : public WorkProxy<RDxPlane> {
  RSE_CLASS(KWxWorkplaneProxy)
 public:
  // Can rebuild the display of the plane's node, so making a proxy may change the scene.
  KWxWorkplaneProxy(RSeRef<RDxComponent> component, RSeRef<RDxPlane> plane);
  explicit KWxWorkplaneProxy(const RSeStream* stream) : WorkProxy(stream) {}

  // m_model needs no this-> here, because the base is a concrete WorkProxy<RDxPlane> and not a
  // dependent one.
  RSeRef<RDxPlane> GetWorkplane() const { return m_model; }
};

class KWTG_API KWxWorkaxisProxy : public WorkProxy<RDxLine3> {
  RSE_CLASS(KWxWorkaxisProxy)
 public:
  KWxWorkaxisProxy(RSeRef<RDxComponent> component, RSeRef<RDxLine3> line);
  explicit KWxWorkaxisProxy(const RSeStream* stream) : WorkProxy(stream) {}

  RSeRef<RDxLine3> GetWorkaxis() const { return m_model; }
};

class KWTG_API KWxWorkpointProxy : public WorkProxy<RDxPoint3> {
  RSE_CLASS(KWxWorkpointProxy)
 public:
  KWxWorkpointProxy(RSeRef<RDxComponent> component, RSeRef<RDxPoint3> point);
  explicit KWxWorkpointProxy(const RSeStream* stream) : WorkProxy(stream) {}

  RSeRef<RDxPoint3> GetWorkpoint() const { return m_model; }
};

class KWTG_API KWxUCSProxy : public WorkProxy<RDxUCS> {
  RSE_CLASS(KWxUCSProxy)
 public:
  KWxUCSProxy(RSeRef<RDxComponent> component, RSeRef<RDxUCS> ucs);
  explicit KWxUCSProxy(const RSeStream* stream) : WorkProxy(stream) {}

  RSeRef<RDxUCS> GetUCS() const { return m_model; }
};
