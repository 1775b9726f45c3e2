#pragma once

#include "framework/core/Export.h"
#include "host/runtime/RSeNotifier.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"

class KWxCachedGraphicsComponentNode;
class TGxDLNodePrimAttrStack;
class UFRxPassiveOccPath;

// Stands among the cached nodes of a component for a live node that no cache can hold, and has that one draw and pick.
// It lives in the transient segment, and goes when the live node does.
class KWTG_API KWxCachedGraphicsProxyNode : public TGxCachedGraphicsSceneNode, public RSeObjectObserver {
  RSE_CLASS(KWxCachedGraphicsProxyNode)
 public:
  enum ENodeType : std::int32_t {
    WorkplaneProxy = 0,
    WorkaxisProxy = 1,
    WorkpointProxy = 2,
    SketchProxy = 3,
    Sketch3dProxy = 4,
    PointCloudProxy = 5,
    ClientFeatureProxy = 6,
    CollectionProxy = 7,
    GroupProxy = 8,
  };

  // Shares the attributes that the live node has now.
  KWxCachedGraphicsProxyNode(RSeRef<TGxSceneNode> live, ENodeType type);
  ~KWxCachedGraphicsProxyNode() override;

  // One of the type's class, in no group; empty for an unknown type.
  static RSeRef<KWxCachedGraphicsProxyNode> BuildProxyNode(RSeRef<TGxSceneNode> live, ENodeType type);

  // The same, as a child of the cached component of an occurrence; empty when that has none. The scene path is a live
  // one from the scene's root, and gets the live node at its end.
  static RSeRef<KWxCachedGraphicsProxyNode> BuildCachedGraphicsProxyNode(RSeRef<TGxSceneNode> live, TGxScenePath& path,
                                                                         ENodeType type);
  static RSeRef<KWxCachedGraphicsProxyNode> BuildCachedGraphicsProxyNode(RSeRef<TGxSceneNode> live,
                                                                         RSeRef<TGxGroupNode> sceneRoot,
                                                                         UFRxPassiveOccPath& path, ENodeType type,
                                                                         bool setParent);

  ENodeType Type() const { return m_type; }
  RSeRef<KWxCachedGraphicsComponentNode> GetParent() const { return m_parent; }
  void SetParent(RSeRef<KWxCachedGraphicsComponentNode> parent) { m_parent = parent; }

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  const OlGeMatrix3d& Matrix(TGxSceneContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;  // records nothing: it is rendered in every frame
  bool OnEvent(const RSeEvent* event) override;
  void Erased(void*) override {}

 private:
  void SetAttributes();

  ENodeType m_type;
  RSeRef<KWxCachedGraphicsComponentNode> m_parent;
};

// For a live node that draws a display list.
class KWTG_API KWxCachedGraphicsDisplayListProxyNode : public KWxCachedGraphicsProxyNode {
  RSE_CLASS(KWxCachedGraphicsDisplayListProxyNode)
 public:
  using KWxCachedGraphicsProxyNode::KWxCachedGraphicsProxyNode;

  virtual void OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack);
};

// For a live group. That one, and all below it, is visited as if it stood below the proxy.
class KWTG_API CachedGroupProxyNode : public KWxCachedGraphicsProxyNode {
 public:
  using KWxCachedGraphicsProxyNode::KWxCachedGraphicsProxyNode;
  void Accept(TGxVisitor* visitor) override;
  const OlGeMatrix3d& Matrix(TGxSceneContext* context) override;  // on a visit none: the live group brings its own
};

#define CACHED_PROXY(T, Base, type, ...)                        \
  class KWTG_API T : public Base {                              \
    RSE_CLASS(T)                                                \
   public:                                                      \
    explicit T(RSeRef<TGxSceneNode> live) : Base(live, type) {} \
    __VA_ARGS__                                                 \
  };
#define CACHED_LIST_PROXY(T, type) CACHED_PROXY(T, KWxCachedGraphicsDisplayListProxyNode, type, )

CACHED_LIST_PROXY(KWxCachedGraphicsWorkplaneProxyNode, WorkplaneProxy)
CACHED_LIST_PROXY(KWxCachedGraphicsWorkaxisProxyNode, WorkaxisProxy)
CACHED_LIST_PROXY(KWxCachedGraphicsWorkpointProxyNode, WorkpointProxy)
CACHED_LIST_PROXY(KWxCachedGraphicsSketchProxyNode, SketchProxy)
CACHED_LIST_PROXY(KWxCachedGraphicsSketch3dProxyNode, Sketch3dProxy)
CACHED_PROXY(KWxCachedGraphicsPointCloudProxyNode, KWxCachedGraphicsProxyNode, PointCloudProxy, )
CACHED_PROXY(KWxCachedGraphicsClientFeatureProxyNode, CachedGroupProxyNode, ClientFeatureProxy, )
CACHED_PROXY(KWxCachedGraphicsGroupProxyNode, CachedGroupProxyNode, GroupProxy, )
CACHED_PROXY(KWxCachedGraphicsCollectionProxyNode, CachedGroupProxyNode, CollectionProxy,
             using CachedGroupProxyNode::CachedGroupProxyNode;)

#undef CACHED_LIST_PROXY
#undef CACHED_PROXY
