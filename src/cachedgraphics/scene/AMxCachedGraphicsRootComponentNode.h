#pragma once

#include "cachedgraphics/scene/AMxCachedGraphicsComponentNode.h"

// The top of a cached scene. It owns the builder, and brings the whole scene up to date.
class KWTG_API AMxCachedGraphicsRootComponentNode : public AMxCachedGraphicsComponentNode {
  RSE_CLASS(AMxCachedGraphicsRootComponentNode)
 public:
  AMxCachedGraphicsRootComponentNode() = default;
  AMxCachedGraphicsRootComponentNode(std::uint32_t options, UFRxRep* rep);
  AMxCachedGraphicsRootComponentNode(const WString& fileName, std::uint32_t options, UFRxRep* rep);
  ~AMxCachedGraphicsRootComponentNode() override;

  bool IsCacheDirty();  // it turns dirty by itself while an occurrence is pending
  void SetCacheDirty(bool dirty);
  void RefreshCachedScene();  // updates every instance; nothing during a refresh
  void RefreshIfDirty();      // and leaves the cache clean
  bool IsRefreshingCachedScene() const { return m_isRefreshing; }
  void SetFreshingCachedScene(bool refreshing) { m_isRefreshing = refreshing; }
  void ForceOccTreeUpdate() { Invalidate(false, Geometry); }

  // From this node down to the occurrence's component, with every group on the way. Empty for an empty path.
  TGxScenePath GetInstanceScenePath(const RDxPassiveOccPath& occurrence);

  bool IsRoot() const override { return true; }
  void SetUFRxRep(UFRxRep*) override {}
  WString PassivePathStr() override;
  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;

 private:
  void RefreshCachedScene(RSeRef<TGxSceneNode> node);
  void CleanMaps();

  bool m_isRefreshing = false;
};
