#pragma once

#include "host/scene/nodes/TGxSceneNode.h"

class DLxHLRViewNode;
class ISpatialDBBridgeNode;
class TGxGraphicsContext;
class TGxSpatialDBBridge;
struct TGxCachedBrokenZoneItem;

// A leaf whose graphics come from the cache, or from a live node that stands in for it.
class TGxCachedGraphicsSceneNode : public TGxSceneNode {
  RSE_CLASS(TGxCachedGraphicsSceneNode)
 public:
  TGxCachedGraphicsSceneNode() = default;
  explicit TGxCachedGraphicsSceneNode(const RSeStream* stream) : TGxSceneNode(stream) {}

  bool IsCachedNode() const override { return true; }

  // The live node. While it is used, a retained scene takes the body without this one.
  RSeRef<TGxSceneNode> GetFullGfxNode() const { return m_fullGfxNode; }
  void SetFullGfxNode(RSeRef<TGxSceneNode> node) { m_fullGfxNode = node; }
  bool GetUseFullGfxNode() const { return TestSceneFlag(c_usesFullGfxNode); }
  void SetUseFullGfxNode(bool use, bool) { SetSceneFlag(c_usesFullGfxNode, use); }

  // --- In a drawing view -------------------------------------------------------------------------------------------

  virtual ISpatialDBBridgeNode* GetSpatialDBBridgeNode() { return nullptr; }

  // Draws the body for a camera that stands at the origin and looks down. The view is empty while its picture is being
  // made; bridge and zone may be null.
  virtual void RenderDrawingNode(TGxGraphicsContext* graphics, RSeRef<DLxHLRViewNode> view, TGxSpatialDBBridge* bridge,
                                 const OlGeMatrix3d& modelToView, bool, bool, TGxCachedBrokenZoneItem* zone);

 private:
  static constexpr std::uint32_t c_usesFullGfxNode = 0x1;

  RSeRef<TGxSceneNode> m_fullGfxNode;
};
