/*
 * Draws, picks, measures and realizes a leaf by first asking ShownFullGfxNode: if a live node is
 * shown the call is passed on to it, otherwise the cached shape answers. Direct rendering and
 * recording for a retained view both end in DrawShape, which draws the shape whole or hands it to
 * a slicer. Changes of leaf, live node or flag send Rebuild, and a new matrix sends Transform.
 * State that few leaves need is allocated on first write, so readers test m_rare before they use
 * it.
 */
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"

#include "host/graphics/targets/GRxSliceCapObject.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxCustomGraphicsNodes.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/retained/TGxCacheItems.h"
#include "host/scene/retained/TGxCacheShape.h"
#include "host/scene/retained/TGxSpatialDBBridge.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxVisualStyle.h"

#include <optional>
#include <utility>

RSE_REGISTER_TRANSIENT(TGxCachedGraphicsSceneNode, TGxSceneNode)

using Realization = TGxRealizationContext;
using View = TGxGraphicsContext;

namespace {

// Lets the slicer call back into a cached shape. It holds references only, to the shape, the view
// and DrawShape's local look, so it must not outlive that call.
class SlicedShape : public GRxSliceCapObject {
 public:
  SlicedShape(const TGxCacheShape& shape, View& view, const TGxCacheLook& look)
      : m_shape(shape), m_view(view), m_look(look) {}

  // The target passed in is not used: the shape draws through the view, whose target stack
  // DrawShape hands to DrawCutAndCapped.
  void Draw(GRxDrawTarget*) override { m_shape.Draw(m_view, m_look); }
  BBox GetBoundingBox() override { return m_shape.Box(); }
  bool DrawsCapFaces() override { return m_look.hasFaces; }

 private:
  const TGxCacheShape& m_shape;
  View& m_view;
  const TGxCacheLook& m_look;
};

}  // namespace

// Once made it stays until the leaf is destroyed, so the address of place that
// GetSpatialDBBridgeNode hands out stays good as long as the leaf.
struct TGxCachedGraphicsSceneNode::Rare {
  explicit Rare(TGxCachedGraphicsSceneNode& leaf) : place(leaf) {}

  // Empty stands for identity, see Matrix.
  std::optional<OlGeMatrix3d> matrix;
  std::optional<BBox> box;
  SmartPtr<TGxSceneVisibilityAttr> hiding;  // that came with the cache's leaf; null without
  TGxCachedLeafPlace place;
};

TGxCachedGraphicsSceneNode::TGxCachedGraphicsSceneNode() = default;
TGxCachedGraphicsSceneNode::TGxCachedGraphicsSceneNode(const RSeStream* stream) : TGxSceneNode(stream) {}
// Defined here because the unique_ptr can destroy a Rare only where that type is complete.
TGxCachedGraphicsSceneNode::~TGxCachedGraphicsSceneNode() = default;

TGxCachedGraphicsSceneNode::Rare& TGxCachedGraphicsSceneNode::Rarely() {
  if (!m_rare) m_rare = std::make_unique<Rare>(*this);
  return *m_rare;
}

// --- What it stands for ----------------------------------------------------------------------------------------------

void TGxCachedGraphicsSceneNode::SetCacheLeaf(std::shared_ptr<const TGxCacheLeaf> leaf) {
  // Must come first: the attribute of the former leaf would make IsInvisibleCachedNode true below,
  // and a new invisible leaf would then get none of its own.
  ShowAgain();
  m_leaf = std::move(leaf);
  if (m_leaf) {
    m_secondaryType = m_leaf->secondaryType;
    // With no matrix stored and no live node shown the comparison is with identity, so a leaf at
    // identity allocates no Rare and sends no Transform. One that goes back to identity from
    // elsewhere does store it.
    if (!m_leaf->matrix.isEqualTo(Matrix(nullptr))) SetMatrix(m_leaf->matrix);
    // If another attribute hides the node already, hiding stays null and ShowAgain has nothing of
    // ours to detach.
    if (!m_leaf->isVisible && !IsInvisibleCachedNode())
      AttachAttribute(Rarely().hiding = RSe::New<TGxSceneVisibilityAttr>(this, false));
  }
  NotifyChanges(Rebuild);
}

// Whoever else hides the node still does.
void TGxCachedGraphicsSceneNode::ShowAgain() {
  if (m_rare && m_rare->hiding) DetachAttribute(std::exchange(m_rare->hiding, nullptr));
}

static bool HidesItself(const TGxSceneNode& node) {
  const SmartPtr<TGxSceneVisibilityAttr> visibility =
      node.Attributes() ? node.Attributes()->FindVisibilityAttr() : nullptr;
  return visibility && !visibility->IsVisible();
}

bool TGxCachedGraphicsSceneNode::IsInvisibleCachedNode() const { return HidesItself(*this); }

// That the cache hides the leaf holds only until the live node says otherwise.
void TGxCachedGraphicsSceneNode::SetFullGfxNode(RSeRef<TGxSceneNode> node) {
  if (std::exchange(m_fullGfxNode, node) != node) NotifyChanges(Rebuild);
  // Asked after the exchange, so it answers for the new node. It is null while a shape is shown,
  // and the attribute then stays.
  const TGxSceneNode* live = m_leaf && !m_leaf->isVisible && Attributes() ? ShownFullGfxNode() : nullptr;
  if (live && !HidesItself(*live)) DetachAttribute(Attributes()->Find<TGxSceneVisibilityAttr>());
}

void TGxCachedGraphicsSceneNode::SetUseFullGfxNode(bool use, bool) {
  if (use == GetUseFullGfxNode()) return;
  SetSceneFlag(c_usesFullGfxNode, use);
  NotifyChanges(Rebuild);
}

// With the flag set but no live node this is null, and ShownShape falls back to the cached shape.
// Without a shape the flag makes no difference.
TGxSceneNode* TGxCachedGraphicsSceneNode::ShownFullGfxNode() const {
  return GetUseFullGfxNode() || !m_leaf || !m_leaf->shape ? m_fullGfxNode.GetTarget() : nullptr;
}

const TGxCacheShape* TGxCachedGraphicsSceneNode::ShownShape() const {
  return m_leaf && !ShownFullGfxNode() ? m_leaf->shape.get() : nullptr;
}

void TGxCachedGraphicsSceneNode::SetBoundingBox(const BBox& box) { Rarely().box = box; }

// Kept even while a live node is shown, but Matrix returns it only once that node no longer is.
void TGxCachedGraphicsSceneNode::SetMatrix(const OlGeMatrix3d& matrix) {
  Rarely().matrix = matrix;
  NotifyChanges(Transform);
}

const OlGeMatrix3d& TGxCachedGraphicsSceneNode::Matrix(TGxSceneContext* context) {
  if (TGxSceneNode* live = ShownFullGfxNode()) return live->Matrix(context);
  return m_rare && m_rare->matrix ? *m_rare->matrix : OlGeMatrix3d::kIdentity;
}

RSeRef<TGxInstanceNode> TGxCachedGraphicsSceneNode::InstanceObserver() { return {}; }

bool TGxCachedGraphicsSceneNode::IsBody() const { return TGxCacheLeaf::IsBody(NodeType()); }

void TGxCachedGraphicsSceneNode::Dump_Attributes(RSeDumpAttrs& attrs) {
  TGxSceneNode::Dump_Attributes(attrs);
  attrs.AddAttr(u"CacheId", m_cacheId);
  attrs.AddAttr(u"UseFullGfxNode", GetUseFullGfxNode());
}

// --- What the live node answers in its place -------------------------------------------------------------------------

BBox TGxCachedGraphicsSceneNode::BoundingBox(TGxSceneContext* context) {
  // The live node answers before the box from SetBoundingBox is looked at, so that one counts only
  // while no live node is shown.
  if (TGxSceneNode* live = ShownFullGfxNode()) return live->BoundingBox(context);
  const BBox box = ShownShape() ? ShownShape()->Box() : BBox();
  if (context) return box.TransformedBy(context->NetXform());
  return m_rare && m_rare->box ? *m_rare->box : box;
}

void TGxCachedGraphicsSceneNode::Compile(TGxCompileContext* context) {
  if (!context) return;
  TGxSceneNode* live = ShownFullGfxNode();
  if (live) {
    live->PreCompile(context);
    live->Compile(context);
    context->Watch(live);
  }
  // Tested after the live node has compiled, so a shape that is already set in the context is
  // kept.
  if (!context->GetShape()) context->SetShape(live ? static_cast<const void*>(live) : ShownShape());
}

bool TGxCachedGraphicsSceneNode::Has2DComponent() const {
  const TGxSceneNode* live = ShownFullGfxNode();
  return live ? live->Has2DComponent() : TGxSceneNode::Has2DComponent();
}

bool TGxCachedGraphicsSceneNode::IsVisible(TGxSceneContext* context) {
  TGxSceneNode* live = ShownFullGfxNode();
  // A shape counts as visible here; what hides it is the attribute that SetCacheLeaf attaches.
  return !live || live->IsVisible(context);
}

bool TGxCachedGraphicsSceneNode::IsSlicingIgnored() const {
  const TGxSceneNode* live = ShownFullGfxNode();
  return live ? live->IsSlicingIgnored() : m_leaf && m_leaf->ignoresSlicing;
}

void TGxCachedGraphicsSceneNode::Select(TGxSelectionContextBase* context) {
  if (TGxSceneNode* live = ShownFullGfxNode()) return live->Select(context);
  const TGxCacheShape* shape = ShownShape();
  if (!shape || !context) return TGxSceneNode::Select(context);
  // Such a body gives no hit at all, and the base class is not asked in its place.
  if (m_leaf->bodyFlags & TGxCacheLeaf::c_isNeverPicked) return;
  const std::optional<TGxPickRegion> region = TGxPickRegion::Of(*context, context->NetXform());
  if (!region) return;
  TGxCacheShape::Hits hits;
  shape->Pick(*region, hits);
  if (NodeType() == WorkPlane) hits.face = {};  // it is picked by its border,
  if (NodeType() == MeshBody) hits.line = {};   // and a mesh by its facets
  hits.HandTo(*context, IsBody());
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void TGxCachedGraphicsSceneNode::Render(TGxRenderContext* context) {
  if (TGxSceneNode* live = ShownFullGfxNode()) return live->Render(context);
  if (!ShownShape() || !context || !context->GraphicsContext()) return TGxSceneNode::Render(context);
  // Other kinds, such as work planes, are drawn whole here even under a section.
  const bool isCuttable = IsBody() || NodeType() == CustomGraphicsGroup;
  DrawShape(*context, LookIn(*context), isCuttable);
}

void TGxCachedGraphicsSceneNode::RealizeNode(TGxRealizationContext* context) {
  if (TGxSceneNode* live = ShownFullGfxNode()) return live->RealizeNode(context);
  const TGxRenderContext* render = context ? context->GetRenderContext() : nullptr;
  if (!ShownShape() || !render || !render->GraphicsContext()) return TGxSceneNode::RealizeNode(context);

  context->SetActiveLOD(0);  // the only one
  // For other actions the context learns only the level of detail, and nothing is recorded.
  if (context->GetRealizeAction() != Realization::Realize) return;
  if (render->GraphicsContext()->SectionState() & (View::FirstCappingPass | View::SecondCappingPass))
    AskForCaps(*context);
  else RealizeShape(*context);
}

void TGxCachedGraphicsSceneNode::RealizeShape(TGxRealizationContext& context) {
  TGxRenderContext& render = *context.GetRenderContext();
  View& view = *render.GraphicsContext();
  const bool isCut = view.SectionState() & View::SlicingOn && !context.TestFlag(Realization::NoCapping);
  // Holds until this method returns, so both LookIn and the drawing below see the view in
  // recording style.
  const GCRenderStyleSetter recording(&view, TGxRenderStyle::RecordingList);
  TGxCacheLook look = LookIn(render);
  if (NodeType() == MeshBody && context.IsTransient())  // a raster view that lasts, where live ones have them
    look.hasSilhouettes = view.IsRenderStyleOn(TGxRenderStyle::Silhouettes);
  const GRxOpenList list(view.GetDrawTarget());
  // Without a valid list nothing is drawn, and the context is told of no result.
  if (list.Id() <= 0) return;
  DrawShape(render, look, isCut);

  context.SetRenderList(list.Id());
  context.IsLODNode(!look.hasSilhouettes);
  context.IsActiveLODComplete(true);
  // A cut drawing depends on where the shape stands to the section. If one shape stands in two
  // places and the plane passes through only one of them, the list of the first would be wrong for
  // the second.
  context.SuitsOtherPlaces(!isCut);
  context.DisplayMode(IsBody() ? Realization::DisplaysBody : Realization::DisplaysPlain);
  // Body and MeshBody are left out because their caps are still to come, by way of AskForCaps in
  // the capping passes.
  if (NodeType() != Body && NodeType() != MeshBody) context.CapperContext()->AddState(TGxCapperContext::CapsDone);
}

// Needs a shown shape, which implies m_leaf; RealizeNode has tested for it. Items and retained
// node are handed over by address, not copied.
void TGxCachedGraphicsSceneNode::AskForCaps(TGxRealizationContext& context) {
  context.SceneNodeFlags(m_leaf->bodyFlags);
  context.SubNodeData(&ShownShape()->RenderItems());
  context.CurrentRetainedNode(&ShownShape()->RetainedNode());
  context.SetRealizeAction(Realization::MakeCaps);
}

TGxCacheLook TGxCachedGraphicsSceneNode::LookIn(TGxRenderContext& context) {
  // Anything but a body gets the default look, whatever the view's render styles are.
  if (!IsBody()) return {};
  TGxCacheLook look = TGxCacheLook::OfBodyIn(*context.GraphicsContext());
  if (NodeType() == CustomBody) look.onlyHides = look.addsHiddenLines = false;  // shaded in line drawings too
  return look;
}

bool TGxCachedGraphicsSceneNode::IsSeenThrough(TGxRenderContext& context) {
  const TGxCacheShape* shape = ShownShape();
  if (!shape) return false;
  const TGxCacheLook look = LookIn(context);
  const GRxMaterial& material = look.material ? *look.material : shape->MainMaterial();
  // A value of 1 counts as opaque here: with faces that do not only hide, 1 gives false and 0.5
  // gives true. The look's material, if it has one, goes before the shape's own.
  return !look.hasFaces || (!look.onlyHides && material.GetTransparency() < 1);
}

void TGxCachedGraphicsSceneNode::DrawShape(TGxRenderContext& context, TGxCacheLook look, bool isCut) {
  View& view = *context.GraphicsContext();
  GRxDrawTarget& target = *view.GetDrawTarget();
  // Restores the target's state on each way out, so the modeling matrix set next does not leak to
  // the caller.
  const GRxPushedState state(&target);
  target.SetModelingMatrix(context.NetXform());
  context.GetStatistics()->drawnBodies += IsBody();
  TGxSceneSliceCapAttr* section = isCut && !IsSlicingIgnored() ? context.SliceAttribute() : nullptr;
  if (!section) return ShownShape()->Draw(view, look);

  const bool showsCaps = TGxVisualStyle::ShowsCaps(view.GetVisualStyle());  // of solids
  // False for Body and MeshBody, which are cut here but closed elsewhere. A custom graphics group
  // is closed in any visual style.
  const bool isCappedHere =
      NodeType() == CustomGraphicsGroup ||
      (NodeType() == CustomBody && showsCaps && section->GetCapMaterial() != GRxMaterial::notAMaterial);
  GRxSlicerCapper1Q1H3Q capper;
  TGxDataUtil::InitSlicerCapper(capper, section, &context, GRxMaterial(TGxCustomGraphicsGroupDLNode::c_capColor),
                                isCappedHere);
  // Through caps that are see-through one sees the outside of the body, as one does while it is whole.
  const bool hasSeeThroughCaps = look.hasCaps && showsCaps && ShownShape()->HasSeeThroughFaces(look);
  // Look is a copy, so this ends with the call. It only ever adds: a look that shows both sides
  // already keeps doing so.
  look.showsBothSides |= IsBody() && !hasSeeThroughCaps && capper.TestBox(ShownShape()->Box()) == 0;
  SlicedShape sliced(*ShownShape(), view, look);
  DrawCutAndCapped(capper, sliced, view.GetDrawTargetStack());
}

// --- In a drawing view -----------------------------------------------------------------------------------------------

ISpatialDBBridgeNode* TGxCachedGraphicsSceneNode::GetSpatialDBBridgeNode() {
  return m_bridge && (ShownShape() || ShownFullGfxNode()) ? &Rarely().place : nullptr;
}

// The modeling matrix of the moment places the body in the model.
void TGxCachedGraphicsSceneNode::RenderDrawingNode(TGxGraphicsContext* graphics, RSeRef<DLxHLRViewNode>,
                                                   TGxSpatialDBBridge*, const OlGeMatrix3d& modelToView, bool, bool,
                                                   TGxCachedBrokenZoneItem*, const TGxAttributeStack* look) {
  if (!graphics) return;
  // Read before Render, because DrawShape sets another modeling matrix on the target.
  const OlGeMatrix3d bodyToModel = graphics->GetDrawTarget()->GetModelingMatrix();
  Rarely().place.bodyToModel = bodyToModel;
  // The right factor applies first. With a body shifted by 10 along x and a view at scale 0.5, the
  // body's origin lands at 5; the other order would give 10. Declared before the context, it also
  // outlives it.
  TGxInstanceNode place(modelToView * bodyToModel);
  TGxRenderContext context(graphics);
  context.Push(&place);
  context.Push(this);
  if (look) context.PushAttributes(*look);
  Render(&context);
}
