/*
 * Before a view draws, refreshes the cached root it refers to, asking the overridable getter for
 * another once that reference is empty.
 */
#include "cachedgraphics/update/KWxCachedGraphicsRenderObserver.h"

#include "cachedgraphics/scene/AMxCachedGraphicsRootComponentNode.h"

KWxCachedGraphicsRenderObserver::KWxCachedGraphicsRenderObserver(RSeRef<AMxCachedGraphicsRootComponentNode> root)
    : TGxSceneViewObserver(root), m_cachedRoot(root) {}

void KWxCachedGraphicsRenderObserver::OnPreRenderScene(TGxGraphicsContext*) {
  if (!m_cachedRoot.HasTarget()) m_cachedRoot = GetCachedRootComponetNode();
  if (m_cachedRoot.HasTarget()) m_cachedRoot->RefreshIfDirty();
  else SetActive(false);
}
