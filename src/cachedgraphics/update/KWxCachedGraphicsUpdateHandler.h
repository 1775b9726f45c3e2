#pragma once

#include "framework/core/Export.h"
#include "host/cachedgraphics/CGxCacheMetaData.h"
#include "host/runtime/RSeRef.h"

class FWxSceneDoc;
class KWxCachedGraphicsComponentNode;
class KWxCachedGraphicsSceneBuilder;
class TGxCachedGraphicsSceneNode;
class TGxGroupNode;
class TGxSceneNode;
class UFRxComponent;

// Brings the subtree of one cached component node up to date with the live scene of its model. Lives on the stack for
// one Run. A full update loads the model and mirrors what it has; any other only refreshes what shows live nodes.
class KWTG_API KWxCachedGraphicsUpdateHandler {
 public:
  KWxCachedGraphicsUpdateHandler(RSeRef<KWxCachedGraphicsComponentNode> node, UFRxComponent* component,
                                 const UFRxPassiveOccPath& path, bool full);
  virtual ~KWxCachedGraphicsUpdateHandler();  // the builder gets its local root path back
  KWxCachedGraphicsUpdateHandler(const KWxCachedGraphicsUpdateHandler&) = delete;
  KWxCachedGraphicsUpdateHandler& operator=(const KWxCachedGraphicsUpdateHandler&) = delete;

  // False when there is no live scene to follow, or when its document is busy: the node's key is then pending.
  virtual bool Run();

 protected:
  using Node = RSeRef<TGxSceneNode>;

  // --- The steps of Run. After Prepare, node, builder, document and live node are there -----------------------------
  virtual bool Prepare();
  virtual bool ResolveLiveNode() { return false; }
  virtual bool PrepareComponent() { return true; }
  virtual bool UpdateScene();
  virtual bool Finish();

  // --- The steps of UpdateScene -------------------------------------------------------------------------------------
  virtual bool CollectChanges() { return true; }
  virtual bool CollectMetadata() { return true; }
  virtual void RemoveStaleNodes();
  virtual void AddNewNodes();
  virtual void RefreshNodes();

  virtual bool NeedsFullGraphics();  // the model is loaded for this update if need be
  virtual bool HasSketches() const;  // whose blocks are to be placed
  virtual bool ApplySketchInstances();
  virtual void RemoveStaleSketchInstances();
  virtual void RefreshBodyNode(const Node& /*cached*/, const Node& /*live*/) {}
  virtual bool ApplyFullGraphics(const Node& cached, const Node& live);  // whether the cached node shows the live one
  virtual void RefreshGeometryNode(const Node& cached, const Node& live);
  virtual void RemoveIfStale(const Node& cached) { RemoveLeaf(cached, false); }
  virtual bool HasFullGraphicsChild();

  // --- Pieces of these that derived handlers put together in their own way -------------------------------------------
  void RemoveStaleLeaves();                          // only in a full update, and never of the root
  void RemoveLeaf(const Node& cached, bool forced);  // a cached leaf whose live one has gone; forced: any
  void RemoveStaleClientGraphics(const Node& cachedFeature);
  void AddClientGraphics(const Node& liveFeature);
  void RefreshClientGraphics(const Node& cachedFeature);

  CGx::CacheMetaDataMap m_oldMetadata, m_newMetadata;  // of the cached subtree, and of the live one
  RSeRef<KWxCachedGraphicsComponentNode> m_node;
  UFRxComponent* m_component;  // may be null
  FWxSceneDoc* m_sceneDoc = nullptr;
  TGxGroupNode* m_liveNode = nullptr;
  KWxCachedGraphicsSceneBuilder* m_builder = nullptr;
  bool m_isFull;
  UFRxPassiveOccPath m_path;        // of the occurrence, from the root of the scene
  std::uint32_t m_switchedOff = 0;  // for all below the component, so that single nodes need not say it

 private:
  bool MirrorsLeaves() const;
  void RemoveStaleMeshes(const Node& cachedGroup);
  void RemoveDeadProxies();
  void AddNewLeaves();
  void AddMeshes(const Node& liveGroup);
  void AddSketch(const Node& liveSketch);
  void AddPointCloudProxies();
  void ShowLiveClientGraphics(const Node& cached, const Node& live);
  void RefreshMeshes(const Node& cachedGroup);
  void RefreshMeshFeature(const Node& cached, const Node& live);
  void RefreshSketch(const Node& cachedSketch, const Node& live);

  // By paths of ids that alternate: a sketch, a block placed in it, that block's sketch ...
  using SketchInstances = CGx::CacheMetaDatum::SketchInstanceMap;

  SketchInstances SketchInstancesIn(RSeRef<TGxGroupNode> component, bool isCached) const;
  WString SketchKey(const UFRxPassiveOccPath& inComponent) const;
  void LinkSketchInstance(const UFRxPassiveOccPath& inComponent, const CGx::SketchBundle& instance);
  void RemoveStaleBlocksAlong(const UFRxPassiveOccPath& inComponent);

  WString m_savedLocalRoot;
  SketchInstances m_oldSketches, m_newSketches;
};
