#pragma once

#include "framework/core/Export.h"
#include "host/scene/lists/TGxDLModelProxy.h"

// Leads from a picked item to whatever model object it shows, whichever class of proxy it has.
class KWTG_API ModelProxy : public TGxDLModelProxy {
 public:
  using TGxDLModelProxy::TGxDLModelProxy;

  virtual RSeRef<RSeIDed> Model() const = 0;  // may be empty
};

// A proxy of one model object, which it does not keep alive. A class of them is a name:
//
//   class KWTG_API KWxPoint2ModelProxy : public ProxyOf<RDxGeometry2> {
//     RSE_CLASS(KWxPoint2ModelProxy)
//    public:
//     using ProxyOf::ProxyOf;
//   };
//
// and in the source file KWTG_REGISTER_PROXY(KWxPoint2ModelProxy). One with further fields lists `m_model` among them.
template <class M>
class KWTG_API ProxyOf : public ModelProxy {
 public:
  explicit ProxyOf(const RSeRef<M>& model) : m_model(model) {}
  explicit ProxyOf(const RSeStream* stream) : ModelProxy(stream) {}

  RSeRef<M> GetRSeRef() const { return m_model; }
  RSeRef<RSeIDed> Model() const override { return m_model; }

  void Bind() override {
    if (!m_model.IsLoaded()) m_model.LoadTarget();
  }

 protected:
  RSeRef<M> m_model;
};

#define KWTG_REGISTER_PROXY(T) RSE_REGISTER_FIELDS(T, TGxDLModelProxy, RSeField(&Self::m_model))
