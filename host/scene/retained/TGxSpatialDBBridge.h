#pragma once

#include "host/runtime/RSeRef.h"

#include <cstdint>

class TGxPreviewContext;
class TGxSceneNode;

// The place of a scene node in the graphics system's spatial database. The bridge's.
class ISpatialDBBridgeNode {
 public:
  virtual ~ISpatialDBBridgeNode() = default;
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

  // For a graphics system that retains drawing views (TGxRetainedSceneNode.h). By itself the class knows no node.
  virtual void BeginUpdate(RSeRef<TGxSceneNode>) {}  // what the node draws until the end is its new content
  virtual void EndUpdate(RSeRef<TGxSceneNode>) {}
  virtual void ForgetNode(RSeRef<TGxSceneNode>) {}
  enum ERequest : std::int32_t { SpatialNodeOf = 15 };
  virtual ISpatialDBBridgeNode* Request(std::int32_t /*request*/, TGxScene2SpatialNodeParameter*) { return nullptr; }
  virtual void DrawPreview(TGxPreviewContext&) {}
};
