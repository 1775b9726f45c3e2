#pragma once

#include "host/scene/nodes/TGxSceneNode.h"

#include <memory>

class DLxHLRViewNode;
class ISpatialDBBridgeNode;
class RSeEvent;
class TGxCacheShape;
class TGxGraphicsContext;
class TGxInstanceNode;
class TGxSpatialDBBridge;
struct TGxCacheLeaf;
struct TGxCacheLook;
struct TGxCachedBrokenZoneItem;

// A leaf of a cached scene. It shows a shape from the cache, or in its place a live node, the full-graphics one: always
// when it has no shape, else once it is told to use it. Views share its drawings by whichever it shows.
//
// Under a section a shape is drawn cut, and that of a client is closed as well. In the two capping passes a body or a
// mesh body leaves the action MakeCaps, with its flags and the shape's render items and retained node in the context:
// their caps are for derived classes.
class TGxCachedGraphicsSceneNode : public TGxSceneNode {
  RSE_CLASS(TGxCachedGraphicsSceneNode)
 public:
  TGxCachedGraphicsSceneNode();
  explicit TGxCachedGraphicsSceneNode(const RSeStream* stream);
  ~TGxCachedGraphicsSceneNode() override;

  // --- What it stands for ------------------------------------------------------------------------------------------

  bool IsCachedNode() const override { return true; }
  std::uint32_t GetNodeId() const override { return m_nodeId; }
  void SetNodeId(std::uint32_t id) override { m_nodeId = id; }
  std::int32_t SecondaryNodeType() const override { return m_secondaryType; }
  void SetSecondaryNodeType(std::int32_t type) { m_secondaryType = type; }

  WString CacheId() const override { return m_cacheId; }  // not unique
  void SetCacheId(const WString& id) { m_cacheId = id; }
  TGxSpatialDBBridge* GetDbBridge() const { return m_bridge; }  // may be null; not owned
  void SetDbBridge(TGxSpatialDBBridge* bridge) { m_bridge = bridge; }

  // Takes shape, matrix, secondary type and visibility. An invisible one brings an attribute that hides the node.
  void SetCacheLeaf(std::shared_ptr<const TGxCacheLeaf> leaf);
  const TGxCacheLeaf* GetCacheLeaf() const { return m_leaf.get(); }  // null for one that no cache has filled
  bool IsInvisibleCachedNode() const;                                // an attribute of its own hides it

  RSeRef<TGxSceneNode> GetFullGfxNode() const { return m_fullGfxNode; }
  void SetFullGfxNode(RSeRef<TGxSceneNode> node);
  bool GetUseFullGfxNode() const { return TestSceneFlag(c_usesFullGfxNode); }  // a retained scene then takes the body
  void SetUseFullGfxNode(bool use, bool);

  // What it shows now; at most one of the two is not null.
  const TGxCacheShape* ShownShape() const;
  TGxSceneNode* ShownFullGfxNode() const;
  bool IsSeenThrough(TGxRenderContext& context);  // the shape, in the look that it has where the context stands

  // Counts only without a context; with one the box is that of what is shown.
  void SetBoundingBox(const BBox& box);

  // --- As a scene node ---------------------------------------------------------------------------------------------

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;  // a shape's hits are TGxCachedSelection
  BBox BoundingBox(TGxSceneContext* context) override;
  void Compile(TGxCompileContext* context) override;
  const OlGeMatrix3d& Matrix(TGxSceneContext* context) override;
  bool Has2DComponent() const override;
  bool IsVisible(TGxSceneContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;
  bool IsSlicingIgnored() const override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;

  virtual void SetMatrix(const OlGeMatrix3d& matrix);  // of the shape; a live node has its own
  virtual RSeRef<TGxInstanceNode> InstanceObserver();  // the instance above; the base knows none
  virtual bool OnEvent(const RSeEvent*) { return false; }
  virtual void Erased(void*) {}

  // --- In a drawing view -------------------------------------------------------------------------------------------

  virtual ISpatialDBBridgeNode* GetSpatialDBBridgeNode();  // null without a bridge or without anything to show

  // Draws the body in one of the view's passes, for a camera that stands at the origin and looks down. The view is
  // empty while it has no picture. Bridge, zone and the attributes that the view gives its body may be null.
  virtual void RenderDrawingNode(TGxGraphicsContext* graphics, RSeRef<DLxHLRViewNode> view, TGxSpatialDBBridge* bridge,
                                 const OlGeMatrix3d& modelToView, bool, bool, TGxCachedBrokenZoneItem* zone,
                                 const TGxAttributeStack* look = nullptr);

 protected:
  // How the shape is drawn where the context stands, which has a view. In the base, bodies follow the render styles.
  virtual TGxCacheLook LookIn(TGxRenderContext& context);

 private:
  static constexpr std::uint32_t c_usesFullGfxNode = 0x1;

  struct Rare;  // what few of ten thousand leaves need
  Rare& Rarely();

  bool IsBody() const;
  void RealizeShape(TGxRealizationContext& context);
  void AskForCaps(TGxRealizationContext& context);
  void DrawShape(TGxRenderContext& context, TGxCacheLook look, bool isCut);
  void ShowAgain();

  std::shared_ptr<const TGxCacheLeaf> m_leaf;
  RSeRef<TGxSceneNode> m_fullGfxNode;
  std::unique_ptr<Rare> m_rare;
  TGxSpatialDBBridge* m_bridge = nullptr;
  WString m_cacheId;
  std::uint32_t m_nodeId = 0;
  std::int32_t m_secondaryType = 0;
};
