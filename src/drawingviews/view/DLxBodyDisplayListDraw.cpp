// Drawing the body that a list stands for: in a pass, or as a highlight.

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "drawingviews/view/DLxBodyDisplayList.h"
#include "drawingviews/view/DLxHLRBodyDataNode.h"
#include "drawingviews/view/DLxHLRViewPassContext.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/framework/styles/FWxRenderingStyle.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"
#include "host/scene/retained/TGxPreviewContext.h"
#include "host/scene/retained/TGxSpatialDBBridge.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"
#include "modelnodes/part/PMxBodyNode.h"

// Around every draw of a body.
class DLxBodyDisplayList::Drawing {
 public:
  // The view must have a draw target, since it is dereferenced unchecked. The modeling matrix and
  // the permission for simplified bodies are both put back when the object goes out of scope, on
  // early returns too.
  explicit Drawing(TGxGraphicsContext& view)
      : m_target(*view.GetDrawTarget()), m_state(&m_target, GRxState::ModelingMatrix), m_shape(&view) {}

  // For what does not go by the data node.
  void Place(const OlGeMatrix3d& transform) { m_target.SetModelingMatrix(m_target.GetModelingMatrix() * transform); }

 private:
  // Must stay ahead of m_state: members are initialized in the order of their declaration, and
  // m_state is built from this one.
  GRxDrawTarget& m_target;
  GRxPushedState m_state;
  TrueShape m_shape;
};

void DLxBodyDisplayList::DrawNode(TGxGraphicsContext& graphics, TGxSceneNode& node, bool usesLevels,
                                  const std::function<void(TGxRenderContext&)>& draw) {
  // Edges are asked for just before they are needed, and only if the mesh has no edge list yet and
  // does not ignore edges. An existing list is left as it is.
  if (auto* mesh = RSe::Cast<TGxMeshBodyNode>(&node); mesh && !mesh->GetEdgeDL().HasTarget() && !mesh->IgnoreEdge())
    c_pExtra->PopulateMeshEdges(mesh);
  // Declared before the render context so that it outlives it: the context is dropped first, and
  // the matrix is restored after that.
  const Drawing drawing(graphics);
  TGxRenderContext render(&graphics);
  // Nothing is attached to the node, and no PopAttributes follows, because the context that
  // received the look ends with this function.
  ApplyAttributes(&render, &node, usesLevels, false);
  // The data node was given the body's transform when it was made, so Place is not called on this
  // path; calling it would move the body twice.
  render.Push(m_dataNode);
  draw(render);
}

// --- In a pass -------------------------------------------------------------------------------------------------------

// A view is drawn anew whenever the sheet's camera moves, so what lies beside the window must cost next to nothing. The
// body tells where it is: it may have moved since its list took its box.
bool DLxBodyDisplayList::IsInSight(TGxSceneNode& node) {
  // Reads m_view directly, without asking the hook; Draw has already called GetHLRViewNode. With
  // no view or no running passes there is nothing to test against, and the body counts as visible.
  const DLxHLRViewPassContext* passes = m_view.GetTarget() ? m_view->RunningPasses() : nullptr;
  if (!passes) return true;
  TGxSceneContext atOrigin(nullptr);  // without one, cached bodies answer where they are in their assembly
  // The node's box is moved to where the body stands in the view. A box from 0 to 10 in x, under a
  // transform that shifts by 100, is tested as 100 to 110.
  return passes->MayShow(node.BoundingBox(&atOrigin).TransformedBy(BodyTransform()));
}

// While its view is realized, a body draws for a retained scene or not at all.
void DLxBodyDisplayList::Draw(TGxGraphicsContext* graphics, TGxPrimAttrCtx*) {
  if (!graphics) return;
  // Tested before the body is asked for, as the retained path must also be taken by a list that
  // would fail HasLiveBody below.
  if (GetHLRViewNode().HasTarget() && DLxHLRViewNode::GetRealizationContext()) return DrawRetained(*graphics);
  TGxSceneNode* node = HasLiveBody() ? GetTessellation().GetTarget() : nullptr;
  if (!node || !IsInSight(*node)) return;
  DrawNode(*graphics, *node, false, [&](TGxRenderContext& render) {
    if (node->IsCachedNode()) DrawCachedGraphics(&render, graphics, node);
    else node->Render(&render);
  });
}

TGxCGDrawingCachedImageStrategy::TGxCGDrawingCachedImageStrategy(TGxGraphicsContext& view)
    : m_camera(view), m_state(view.GetDrawTarget(), GRxState::Camera) {
  // The new camera is derived from the one kept in m_camera, not from the view's, which is being
  // overwritten. The draw target has a camera of its own and must be given the new one too.
  view.GetCamera() = AtOrigin(m_camera.Camera());
  view.GetDrawTarget()->SetCamera(view.GetCamera());
}

// Without a graphics system that retains, a cached body is seen as the pass or the highlight sees it: moved with its
// zone, or in eye space already.
static OlGeMatrix3d ModelToView(DLxHLRViewNode& view, TGxGraphicsContext& graphics) {
  return DLxHLRViewNode::IsRetaining() ? view.GetViewModelXform(false) : graphics.GetCamera().GetViewingMatrix();
}

void DLxBodyDisplayList::DrawCachedGraphics(TGxRenderContext* context, TGxGraphicsContext* graphics,
                                            RSeRef<TGxSceneNode> node) {
  auto* cached = RSe::Cast<TGxCachedGraphicsSceneNode>(node.GetTarget());
  // A node of another class renders itself in the ordinary way, and a null one draws nothing.
  if (!cached) return node.GetTarget() ? node->Render(context) : void();
  DLxHLRViewNode* view = GetHLRViewNode().GetTarget();
  if (!view || !graphics) return;

  // For the view's picture a graphics system that retains draws all of the body at once, in the first pass. Without one
  // the body takes part in every pass.
  const bool hasImage = view->IsCachedImageValid();
  // With a retaining system and no valid image, the pass that finds NoPass as the previous case
  // draws the body, and later passes return below. With a valid image, or without retaining, each
  // pass goes on.
  const bool isFirstPass = view->GetPrevDrawBodiesCase() == DLxHLRViewNode::NoPass;
  if (!hasImage && !isFirstPass && DLxHLRViewNode::IsRetaining()) return;
  // Must be taken before atOrigin is made: without retaining it is the camera's viewing matrix,
  // and that camera is about to be moved to the origin.
  const OlGeMatrix3d modelToView = ModelToView(*view, *graphics);
  const TGxCGDrawingCachedImageStrategy atOrigin(*graphics);
  // Replaces the target's matrix instead of multiplying into it, as the way into the view is
  // passed separately as modelToView. When called from Draw, the Drawing object in DrawNode
  // restores the earlier matrix.
  graphics->GetDrawTarget()->SetModelingMatrix(BodyTransform());
  cached->RenderDrawingNode(graphics, hasImage ? view : nullptr, view->GetSpatialDBBridge(), modelToView, true, false,
                            view->GetCachedBrokenZone(), context ? context->AttributeStack().get() : nullptr);
}

// --- Its look --------------------------------------------------------------------------------------------------------

void DLxBodyDisplayList::ApplyAttributes(TGxRenderContext* context, RSeRef<TGxSceneNode> node, bool usesLevels,
                                         bool attach) {
  // Gathers the look in a local stack and pushes it in one go, so that one PopAttributes can end
  // it. The role and opacity come from the node, the rest from AddDrawAttribute.
  if (!context) return;
  TGxAttributeStack look;
  if (node.GetTarget()) {
    SmartPtr<TGxAttributeStack> own = node->GetAttributeStack();
    if (!own) {
      own = RSe::New<TGxAttributeStack>(node);
      // Without attach, a stack or role made here serves this one call and the node stays as it
      // was. With attach, the node keeps them and the next call finds them.
      if (attach) node->SetAttributeStack(own, nullptr, true);
    }
    SmartPtr<PMxPartRoleAttr> role = own->Find<PMxPartRoleAttr>();
    if (!role) {
      // Active is only the default for a node without a role; a role already in its stack is used
      // unchanged.
      role = RSe::New<PMxPartRoleAttr>(node, PMxPartRoleAttr::Active);
      if (attach) own->Push(role);
    }
    look.Push(role);
    look.Push(own->Find<KWxOpacityAttr>());
  }
  AddDrawAttribute(look, *context, usesLevels);
  context->PushAttributes(look);
}

void DLxBodyDisplayList::AddDrawAttribute(TGxAttributeStack& look, TGxRenderContext& context, bool usesLevels) {
  DLxHLRViewNode* view = GetHLRViewNode().GetTarget();
  if (!view) return;
  const std::int32_t mode = c_pExtra->GetAttributeMode(this);
  // In any other mode, WithoutLook among them, neither the material nor the attribute is asked
  // for, and the statistics flag is not touched.
  if (mode != Extra::LookOfPart && mode != Extra::LookOfOccurrence) return;

  RSeRef<FWxRenderingStyle> material;
  std::int32_t priority = 2;
  // Wrapped so that the hook is asked only where the answer counts. A successful call also fills
  // in material and may replace the priority of 2.
  const auto hasMaterial = [&] { return c_pExtra->GetShadedMaterial(this, material, priority); };
  const bool isShaded = view->IsShaded(context.GraphicsContext());
  if (isShaded && hasMaterial()) return look.Push(ShadedLook(material, priority));

  // Goes both ways: the hook receives usesLevels in it and may change it to say whether the
  // attribute is the part's own.
  bool isPartsOwn = usesLevels;
  const SmartPtr<TGxAttribute> attribute = c_pExtra->GetDrawAttribute(this, isPartsOwn);
  look.Push(attribute);
  if (!isShaded && !usesLevels) return;
  // In a shaded view the material has already been refused above, so the hook is not asked again.
  // In an unshaded view with levels, an available material makes this false, even if the attribute
  // is the part's own; so does a null attribute.
  isPartsOwn = (isShaded || !hasMaterial()) && isPartsOwn && attribute;
  std::uint32_t& flags = context.GetStatistics()->flags;
  // Sets or clears this one bit and keeps the others. Clearing matters as much as setting, or the
  // answer for an earlier body would stand for this one.
  flags = isPartsOwn ? flags | TGxRenderStatistics::DrawAttributeIsParts
                     : flags & ~TGxRenderStatistics::DrawAttributeIsParts;
}

SmartPtr<TGxAttribute> DLxBodyDisplayList::ShadedLook(const RSeRef<FWxRenderingStyle>& material,
                                                      std::int32_t priority) {
  const SmartPtr<PMxPartDrawAttr> look = RSe::New<PMxPartDrawAttr>(RSe::TransientSegment(1));
  look->SetAttrLevel(PMxPartDrawAttr::Body);
  // The hook may report success and still leave the material without a target; the look then
  // carries only its level, priority and edge material.
  if (material.HasTarget()) look->SetPartMaterial(material);
  look->SetDocSpecific(true);
  // Edges keep the colour of the part: its edge material is borrowed if the new look has none. If
  // the part has no draw attribute, the edge material stays unset.
  if (!look->GetEdgeMaterial().HasTarget())
    if (const SmartPtr<PMxPartDrawAttr> ofPart = c_pExtra->GetPartDrawAttr(this))
      look->SetEdgeMaterial(ofPart->GetEdgeMaterial());
  look->SetPriority(priority);
  return look;
}

// --- Highlights ------------------------------------------------------------------------------------------------------

void DLxBodyDisplayList::DrawHighlighted(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  // Unlike Draw, this tests neither HasLiveBody nor IsInSight; having a node is enough.
  TGxSceneNode* node = graphics ? GetTessellation().GetTarget() : nullptr;
  if (!node) return;
  if (node->IsCachedNode()) return DrawHighlightedInSpatialDB(graphics, attributes, node);
  CreateDataNode();  // saving has taken it
  const Drawing drawing(*graphics);
  TGxRenderContext render(graphics);
  render.Push(m_dataNode);
  ApplyAttributes(&render, node, false, false);
  node->Render(&render);
}

// The common end of both highlights that go through the database bridge. Callers first set what
// differs between them, such as the matrix or the item, since the preview must be complete when
// DrawPreview receives it.
static void DrawAsHighlight(TGxPreviewContext& preview, DLxHLRViewNode& view, TGxSpatialDBBridge& bridge) {
  preview.Preview(true);
  preview.EnhancedHighlight(true);
  preview.OverrideOpacity(true);
  // At 0.7, about 30 percent of what lies behind the highlight still shows through.
  preview.Opacity(0.7f);
  preview.HLRViewNode(&view);
  if (view.GetCachedBrokenZone()) preview.CurrentSelectionPoint(view.CurrentSelectionPoint());
  bridge.DrawPreview(preview);
}

void DLxBodyDisplayList::DrawHighlightedInSpatialDB(TGxGraphicsContext* graphics, TGxPrimAttrCtx*,
                                                    RSeRef<TGxSceneNode> node) {
  auto* cached = RSe::Cast<TGxCachedGraphicsSceneNode>(node.GetTarget());
  if (!graphics || !cached) return;
  Drawing drawing(*graphics);
  drawing.Place(OlGeMatrix3d::kIdentity);  // the database knows where the body stands
  DLxHLRViewNode* view = GetHLRViewNode().GetTarget();
  TGxSpatialDBBridge* bridge = view ? view->GetSpatialDBBridge() : nullptr;
  if (!bridge) return;
  TGxPreviewContext preview(graphics, std::vector{cached->GetSpatialDBBridgeNode()});
  preview.OverrideAppearance(true);
  // The same matrix that DrawCachedGraphics uses, so the highlight falls on the body as drawn,
  // with or without a retaining system.
  preview.Matrix(ModelToView(*view, *graphics));
  DrawAsHighlight(preview, *view, *bridge);
}

void DLxBodyDisplayList::DrawHighlightedCachedItem(TGxGraphicsContext* graphics, TGxPrimAttrCtx*, RSeRef<RSeIDed>,
                                                   TGxCachedRenderItem* item) {
  DLxHLRViewNode* view = GetHLRViewNode().GetTarget();
  TGxSpatialDBBridge* bridge = view ? view->GetSpatialDBBridge() : nullptr;
  if (!graphics || !item || !bridge) return;
  Drawing drawing(*graphics);
  drawing.Place(BodyTransform());
  // The settings are written into the caller's item and stay there after the call. If the view has
  // no broken zone, the item's zone index and centre keep their former values.
  item->HLRViewNode(view);
  if (const TGxCachedBrokenZoneItem* zone = view->GetCachedBrokenZone()) {
    item->ZoneIndex(zone->zoneIndex);
    // The centre is the midpoint of the two corners: (2, 4) and (6, 10) give (4, 7).
    item->ZoneCenter({(zone->corner1.x + zone->corner2.x) / 2, (zone->corner1.y + zone->corner2.y) / 2});
  }
  item->HLRViewNodeMatrix(view->GetViewModelXform(false));
  TGxPreviewContext preview(graphics, item);
  DrawAsHighlight(preview, *view, *bridge);
}

void DLxBodyDisplayList::DrawHighlightedEdge(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes,
                                             RSeRef<PMxBodyNode> body, const MIxDualCurrency& edge) {
  if (!graphics || !body.GetTarget()) return;
  Drawing drawing(*graphics);
  // The body's display list is called directly here, with no data node to place it, so the
  // transform is multiplied into the target's matrix. Drawing takes it out again at the end.
  drawing.Place(BodyTransform());
  body->GetBodyDL()->DrawEdge(edge, graphics, attributes);
}

// Works as DrawHighlightedEdge does, for a face. Neither applies the body's look, so the colour
// and line style set by the caller are not replaced by it.
void DLxBodyDisplayList::DrawHighlightedFace(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes,
                                             RSeRef<PMxBodyNode> body, const MIxDualCurrency& face) {
  if (!graphics || !body.GetTarget()) return;
  Drawing drawing(*graphics);
  drawing.Place(BodyTransform());
  body->GetBodyDL()->DrawFace(face, graphics, attributes);
}
