#pragma once

#include "framework/core/Export.h"
#include "host/scene/walk/TGxSceneViewObserver.h"

class AMxCachedGraphicsRootComponentNode;

// Refreshes a dirty cached scene before a view draws or bounds it. It belongs to the application, which adds it to the
// view. When there is no root to be had, it switches itself off.
class KWTG_API KWxCachedGraphicsRenderObserver : public TGxSceneViewObserver {
 public:
  explicit KWxCachedGraphicsRenderObserver(RSeRef<AMxCachedGraphicsRootComponentNode> root);

  void Initialize(RSeRef<AMxCachedGraphicsRootComponentNode> root) { m_cachedRoot = root; }
  void Terminate() { m_cachedRoot = {}; }

  void OnPreRenderScene(TGxGraphicsContext* graphics) override;
  void OnPrepareBoundingBox(TGxGraphicsContext* graphics) override { OnPreRenderScene(graphics); }

  virtual RSeRef<AMxCachedGraphicsRootComponentNode> GetCachedRootComponetNode() { return {}; }  // asked without a root

 private:
  RSeRef<AMxCachedGraphicsRootComponentNode> m_cachedRoot;
};
