#pragma once

#include "framework/attributes/NodeAttributes.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"

// While it lives, the root names what is being edited by a cached node, and the application knows the live path of
// that.
class CachedEditTarget : public IFxAssemblyUtil {
 public:
  CachedEditTarget(TGxSceneNode& root, const TGxScenePath& live) : m_root(root), m_live(live) {
    TGxScenePath cached;
    cached.Push(RSe::New<TGxCachedGraphicsSceneNode>(&root));
    root.DetachAttribute(FindAttr<TGxEditTargetAttr>(root));
    PushAttr<TGxEditTargetAttr>(root, cached);
    Offer(this);
  }
  ~CachedEditTarget() override {
    Offer(m_former);
    m_root.DetachAttribute(FindAttr<TGxEditTargetAttr>(m_root));
  }

  bool GetLivePath(const TGxScenePath&, TGxScenePath& live) const override {
    live = m_live;
    return !live.Empty();
  }

 private:
  static void Offer(IFxInterface* service) {
    RSe::StaticInterfaceSet()->Remove(UTxGuidForIFxAssemblyUtil);
    if (service) RSe::StaticInterfaceSet()->Add(UTxGuidForIFxAssemblyUtil, service);
  }

  TGxSceneNode& m_root;
  TGxScenePath m_live;
  IFxInterface* m_former = RSe::StaticInterfaceSet()->Find(UTxGuidForIFxAssemblyUtil);
};
