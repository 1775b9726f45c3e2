#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/graphics/values/IStorageBase.h"
#include "host/scene/nodes/TGxSceneNode.h"
#include "host/utility/WString.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

class TGxCacheShape;
class TGxCachedGraphicsPreviewSceneNode;
class TGxCachedGraphicsSceneBuilder;
class TGxGraphicsContext;

// What a graphics cache hands to the scene, and the request for it.

// Of the groups above a leaf of a client's graphics, and above a mesh body.
struct TGxCustomNodeIds {
  std::uint32_t clientFeatureId = 0, customNodeId = 0, containerId = 0;
  bool operator==(const TGxCustomNodeIds&) const = default;
};
struct TGxMeshNodeIds {
  std::uint32_t meshGroupId = 0, meshFeatureId = 0;
  bool operator==(const TGxMeshNodeIds&) const = default;
};

// One leaf of a part. All occurrences that show it alike share one of these.
struct TGxCacheLeaf {
  static bool IsBody(TGxSceneNode::ENodeType kind) {
    return kind == TGxSceneNode::Body || kind == TGxSceneNode::MeshBody || kind == TGxSceneNode::CustomBody;
  }

  std::int32_t id = 0;
  TGxSceneNode::ENodeType kind = TGxSceneNode::Body;
  TGxCustomNodeIds customIds = {};
  TGxMeshNodeIds meshIds = {};
  std::shared_ptr<const TGxCacheShape> shape = {};  // null: it draws nothing
  OlGeMatrix3d matrix = {};                         // the live node's own
  std::int32_t bodyFlags = 0;                       // TGxRealizationContext::ESceneNodeFlags, and those below
  std::int32_t secondaryType = 0;
  bool isVisible = true;
  bool ignoresSlicing = false;

  static constexpr std::int32_t c_isSubstitute = 0x20;    // a construction surface in the colour of its part
  static constexpr std::int32_t c_isFaded = 0x40;         // its part says how opaque it is, in any colour
  static constexpr std::int32_t c_isOpaque = 0x80;        // a construction surface that is, apart from any fading
  static constexpr std::int32_t c_isNeverPicked = 0x100;  // clicks go through it

  // That counts unless an assembly says something else with a higher priority.
  void SetFaded(std::int32_t priority) { bodyFlags |= c_isFaded | std::clamp(priority, -0x8000, 0x7fff) << 16; }
  std::int32_t FadePriority() const { return bodyFlags >> 16; }
};

// A leaf in one occurrence.
struct TGxCacheItem {
  WString key;  // of the occurrence, below the cache's document; empty: the document itself
  std::shared_ptr<const TGxCacheLeaf> leaf;  // never null
};

// A storage that the bridge can load from.
class TGxCacheItemStorage : public Ns::IStorageBase {
 public:
  virtual std::span<const TGxCacheItem> Items() const = 0;
};

// One load. Owns nothing.
struct TGxCGIOCmdArgs {
  enum EMode : std::uint32_t { Addition = 2 };  // of a preview, or of an occurrence that joins a scene

  Ns::IStorageBase* storage = nullptr;
  const char16_t* filePath = nullptr;
  TGxGraphicsContext* clientValue = nullptr;
  std::uint32_t mode = 0;
  TGxCachedGraphicsSceneBuilder* builder = nullptr;
  std::int32_t cacheProperty = 0;
  std::int32_t schemaRevision = 0;
  std::uint8_t flag = 0;  // 1 for previews
  TGxCachedGraphicsPreviewSceneNode* previewNode = nullptr;
  std::vector<WString>* deferredPaths = nullptr;  // gets the keys for which the builder has no leaf, each once a load
};

// What a bridge remembers of one load.
struct TGxCacheDebugNode {
  WString rootKey;
  std::size_t items = 0, deferred = 0;
};
