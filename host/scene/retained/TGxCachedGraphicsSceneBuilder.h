#pragma once

#include "host/runtime/IDumpObj.h"
#include "host/scene/retained/TGxCacheItems.h"
#include "host/utility/UFRxPassiveOccPath.h"

#include <map>
#include <memory>
#include <vector>

class AMxCachedGraphicsInstanceNode;
class FWxSceneDoc;
class TGxCachedGraphicsSceneNode;
class TGxSpatialDBBridge;

namespace CGx {
class CacheMetaDatum;
struct NodeData;
struct SketchBundle;
}  // namespace CGx

// Through this the bridge and the application drive whoever builds a cached scene. Keys are those of occurrence paths.
// Other libraries are built against the order of the virtual operations.
class TGxCachedGraphicsSceneBuilder : public IDumpObj {
 public:
  using MetaDataMap = std::map<UFRxPassiveOccPath, std::shared_ptr<CGx::CacheMetaDatum>>;

  explicit TGxCachedGraphicsSceneBuilder(TGxSpatialDBBridge* bridge) : m_bridge(bridge) {}
  ~TGxCachedGraphicsSceneBuilder() override;  // destroys the preview nodes that are left
  TGxCachedGraphicsSceneBuilder(const TGxCachedGraphicsSceneBuilder&) = delete;
  TGxCachedGraphicsSceneBuilder& operator=(const TGxCachedGraphicsSceneBuilder&) = delete;

  // The leaf for one item of a cache; empty when its occurrence has no place for it.
  virtual RSeRef<TGxCachedGraphicsSceneNode> Add(const WString& key, std::int32_t id, TGxSceneNode::ENodeType kind,
                                                 const TGxCustomNodeIds& customIds, const TGxMeshNodeIds& meshIds) = 0;
  virtual bool Remove(const WString& key) = 0;
  virtual RSeRef<TGxSceneNode> Find(const WString& key) = 0;

  // The occurrence below which the keys of a cache count; empty for the root.
  virtual void SetLocalRootOccPath(RSeRef<TGxSceneNode> node) = 0;
  virtual void SetLocalRootOccPath(const WString& key) = 0;
  virtual WString GetLocalRootOccPath() = 0;

  virtual bool LoadCachedGraphics(TGxCGIOCmdArgs* args) = 0;

  // These may replace the node that is pointed to.
  virtual bool ApplyPatternNode(AMxCachedGraphicsInstanceNode** node,
                                const std::vector<std::uint32_t>& patternPath) = 0;
  virtual bool ApplySuppressedPatternNodes(AMxCachedGraphicsInstanceNode** node,
                                           const std::vector<std::vector<std::uint32_t>>& patternPaths) = 0;
  virtual bool ApplyWeldNode(AMxCachedGraphicsInstanceNode** node) = 0;

  virtual bool LoadCachedGraphicsToPreviewSceneNode(FWxSceneDoc* document,
                                                    TGxCachedGraphicsPreviewSceneNode* preview) = 0;
  virtual bool ClearPreviewNodesIfNecessary();  // destroys those that were made here; false when none was left

  virtual void Add(const WString& key, RSeRef<TGxSceneNode> node) = 0;
  virtual RSeRef<TGxSceneNode> Find(const UFRxPassiveOccPath& path) = 0;

  virtual bool ApplyCacheGraphicsMetaData(const MetaDataMap& metaData) = 0;
  virtual bool ApplyCacheGraphicsMetaDataForPreview(const MetaDataMap& metaData,
                                                    TGxCachedGraphicsPreviewSceneNode* preview) = 0;
  virtual bool ApplyBodyOverrides(AMxCachedGraphicsInstanceNode* node,
                                  const std::multimap<UFRxPassiveOccPath, std::uint32_t>& overrides) = 0;
  virtual bool ApplyPositionOverrides(AMxCachedGraphicsInstanceNode* node,
                                      const std::multimap<UFRxPassiveOccPath, CGx::NodeData>& overrides) = 0;
  virtual bool ApplySketchInstances(RSeRef<AMxCachedGraphicsInstanceNode> node, const UFRxPassiveOccPath& path,
                                    const std::map<UFRxPassiveOccPath, CGx::SketchBundle>& instances,
                                    bool addedAtOnce) = 0;

  RSeRef<TGxCachedGraphicsPreviewSceneNode> MakeNewPreviewSceneNode();  // in the transient segment

  TGxSpatialDBBridge* GetSpatialDBBridge() const { return m_bridge; }  // may be null; not owned

 protected:
  TGxSpatialDBBridge* m_bridge;
  std::uint32_t m_updateContext = 0;  // 2 allows design-view operations, 4 position overrides

 private:
  std::vector<RSeRef<TGxSceneNode>> m_previews;
};
