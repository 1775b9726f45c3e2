#pragma once

#include "host/runtime/RSeRef.h"
#include "host/scene/retained/TGxCacheItems.h"

#include <cstdint>
#include <deque>
#include <vector>

class TGxCachedGraphicsSceneNode;
class TGxPreviewContext;

// The place of a scene node in the graphics system's spatial database. The bridge's.
class ISpatialDBBridgeNode {
 public:
  virtual ~ISpatialDBBridgeNode() = default;
};

// That of a cached leaf, which owns it.
struct TGxCachedLeafPlace : ISpatialDBBridgeNode {
  explicit TGxCachedLeafPlace(TGxCachedGraphicsSceneNode& leaf) : leaf(leaf) {}

  TGxCachedGraphicsSceneNode& leaf;
  OlGeMatrix3d bodyToModel;  // as a drawing view has last drawn it
};

struct TGxScene2SpatialNodeParameter {
  TGxScene2SpatialNodeParameter(RSeRef<TGxSceneNode> node, void* occurrence) : node(node), occurrence(occurrence) {}

  RSeRef<TGxSceneNode> node;
  void* occurrence;  // null: any
};

// The way from a scene to what the graphics system keeps of it.
class TGxSpatialDBBridge {
 public:
  virtual ~TGxSpatialDBBridge() = default;

  // Has the builder add a leaf for each item of the storage, below its local root, and fills the leaf; with a preview
  // node the items go there instead. Done on return. False for a storage without items, and with nobody to take them.
  virtual bool LoadCachedGraphics(TGxCGIOCmdArgs* args);

  // Told before a leaf goes, for a bridge that keeps something by cache id. These are not unique, so this one does not:
  // each leaf holds its shape.
  virtual void Forget(const WString& /*cacheId*/) {}

  void GetDebugInfo(std::vector<TGxCacheDebugNode*>& loads);  // appends; they stay the bridge's

  // For a graphics system that retains drawing views (TGxRetainedSceneNode.h). By itself the class knows cached leaves
  // only: it finds their places, and draws them as a preview in the colour of the moment; an item under the modeling
  // matrix of the moment.
  virtual void BeginUpdate(RSeRef<TGxSceneNode>) {}  // what the node draws until the end is its new content
  virtual void EndUpdate(RSeRef<TGxSceneNode>) {}
  virtual void ForgetNode(RSeRef<TGxSceneNode>) {}
  enum ERequest : std::int32_t { SpatialNodeOf = 15 };
  virtual ISpatialDBBridgeNode* Request(std::int32_t request, TGxScene2SpatialNodeParameter* parameter);
  virtual void DrawPreview(TGxPreviewContext& preview);

 private:
  std::deque<TGxCacheDebugNode> m_loads;
};
