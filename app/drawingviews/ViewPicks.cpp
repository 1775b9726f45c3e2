/*
 * Turns a pick on the sheet into a pick of the model shown there, and draws what was picked again
 * with emphasis. Pick carries the aim from the sheet through the view into the model, lets the
 * view's node select among its bodies, and wraps the foremost hit as a live edge, a cached edge or
 * a body. Later ViewHighlight calls Draw on the picks it holds; Draw finds the view again through
 * the body's display list and hands each piece of it to the DrawIn of that kind.
 */
#include "app/drawingviews/ViewPicks.h"

#include "app/drawingviews/ModelView.h"
#include "app/hooks/BodyPicks.h"
#include "drawingviews/view/DLxBodyDisplayList.h"
#include "drawingviews/view/DLxHLRBodyDataNode.h"
#include "drawingviews/view/DLxHLRViewNode.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/retained/TGxCacheShape.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"
#include "host/scene/retained/TGxCachedLines.h"
#include "host/scene/retained/TGxPreviewContext.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "modelnodes/part/PMxBodyNode.h"

#include <algorithm>
#include <cmath>

// --- Picking ---------------------------------------------------------------------------------------------------------

// False in the gap of a broken view.
static bool AimIntoModel(TGxSelectionContextBase& inModel, const TGxSelectionContextBase& onSheet,
                         const sheet::Projection& view, const BBox& bodies) {
  // Beyond the break, the sheet shows the model moved up, so the shift is added back. With a break
  // from 10 to 50 and a shift of 38, x = 11 becomes 49, still short of 50 and so in the gap, while
  // x = 13 becomes 51 and is on the model.
  OlGePoint3d inEye = OlGePoint3d() + (onSheet.PickPoint() - view.origin) / view.Scale();
  if (view.IsBroken() && inEye.x > view.breakFrom && (inEye.x += view.ShiftOfBreak()) < view.breakTo) return false;
  // Starts in front of everything, so that no body lies behind the eye.
  inEye.z = bodies.max.z + 1;

  const OlGeMatrix3d toModel = view.ToEye().inverse();
  inModel.PickPoint(toModel * inEye);
  inModel.PickDirection(toModel * -OlGeVector3d::kZAxis);
  // Keeps the aperture the same size on paper: 0.4 on the sheet is 0.2 in the model at scale 2.
  inModel.Aperture(onSheet.Aperture() / view.Scale());
  return true;
}

// Empty unless the hit is on a line of a cached shape.
static std::vector<OlGePoint3d> CachedLineAt(const TGxSelection& hit, const ViewedModel::Body& body) {
  const auto* cached = dynamic_cast<const TGxCachedSelection*>(&hit);
  const auto* leaf = RSe::Cast<TGxCachedGraphicsSceneNode>(body.node.GetTarget());
  if (!cached || !cached->IsEdge() || !leaf || !leaf->ShownShape()) return {};
  // The shape is in the body's own frame but the hit is in the model's, hence the inverse of the
  // body's place.
  return TGxLineNearest(*leaf->ShownShape(), body.place.inverse() * hit.GetPoint());
}

// Follows the hit's path to its display list and on to the body in the model, and gives null if a
// link is missing. A live edge is tried first, then a line of a cached shape; what is neither
// becomes a pick of the whole body.
static SmartPtr<TGxSelection> PickOf(const TGxSelectionContextBase::Hit& inModel, const OlGePoint3d& onSheet) {
  const auto* data = RSe::Cast<DLxHLRBodyDataNode>(inModel.path.Top().GetTarget());
  DLxBodyDisplayList* list = data ? data->GetBodyDisplayList().GetTarget() : nullptr;
  const sheet::ViewedBody* viewed = list ? sheet::ViewedBody::Of(*list) : nullptr;
  const ViewedModel::Body* body = viewed ? viewed->InModel() : nullptr;
  if (!body) return nullptr;

  const ViewPick::Hit hit{list, body->occurrence, onSheet};
  const MIxDualCurrency entity = IdentityOf(*inModel.selection);
  if (entity.Type() == static_cast<std::int32_t>(MIxKind::Edge)) return new PickedEdge(hit, entity);
  std::vector<OlGePoint3d> line = CachedLineAt(*inModel.selection, *body);
  if (!line.empty()) return new PickedCachedEdge(hit, std::move(line));
  return new PickedBody(hit);
}

ViewPick::ViewPick(const Hit& hit) : TGxSelection(hit.body, hit.onSheet), m_occurrence(hit.occurrence) {}

static bool ShowsHiddenEdges(sheet::ModelView& view) {
  const RSeRef<FBxLayerStyle> layer = view.StyleOf(sheet::ModelView::HiddenEdges);
  // Both must agree: the view's own setting and the layer, which counts as visible if there is
  // none.
  return view.Get().showsHidden && (!layer.HasTarget() || layer->Visible());
}

void ViewPick::Pick(DLxHLRViewNode& node, TGxSelectionContextBase& pick) {
  sheet::ModelView* item = sheet::ModelView::ShownBy(node);
  const BBox box = node.GetPersistentShadedModelBBox();
  PickInDrawing inModel(pick.GraphicsContext());
  if (!item || pick.IsAreaPick() || box.IsEmpty() || !AimIntoModel(inModel, pick, item->Get(), box)) return;
  // Has to be set before SelectBodies, which collects the hits.
  inModel.showsHiddenEdges = ShowsHiddenEdges(*item);
  node.SelectBodies(&inModel);

  const auto& hits = inModel.Hits();
  const auto foremost =
      std::ranges::min_element(hits, {}, [&](const auto& hit) { return DepthOf(*hit.selection, inModel); });
  if (foremost != hits.end()) pick.TakeHit(PickOf(*foremost, {pick.PickPoint().x, pick.PickPoint().y, 0}));
}

// --- Highlighting ----------------------------------------------------------------------------------------------------

static CRect PixelsOf(GRxDrawTarget& target, const BBox& onSheet) {
  const OlGePoint2d from = target.WorldToDevice(onSheet.min), to = target.WorldToDevice(onSheet.max);
  // The device's y runs down, so the upper edge comes from the box's maximum. Rounding outwards
  // keeps pixels that are partly covered: 10.4 to 20.2 becomes 10 to 21.
  return {std::floor(from.x), std::floor(to.y), std::ceil(to.x), std::ceil(from.y)};
}

void ViewPick::Draw(TGxGraphicsContext& window) const {
  DLxBodyDisplayList* body = RSeRef<DLxBodyDisplayList>(GetItem()).GetTarget();
  DLxHLRViewNode* node = body ? body->GetHLRViewNode().GetTarget() : nullptr;
  const sheet::ModelView* item = node ? sheet::ModelView::ShownBy(*node) : nullptr;
  if (!item) return;
  const sheet::Projection& view = item->Get();
  for (const sheet::Projection::Piece& piece : view.Pieces(node->GetPersistentShadedModelBBox()))
    DrawIn({*node, window, piece.shift, PixelsOf(*window.GetDrawTarget(), piece.onSheet), view.IsBroken()}, *body);
}

template <class F>
static void WithBroadLines(TGxGraphicsContext& graphics, F draw) {
  const GRxPushedState state(graphics.GetDrawTarget());
  // Declared before the scope that applies it, so that it outlives the scope.
  TGxLineStylePrimAttr broad(GRxLineStyle(GRxLineStyle::Solid, 5), 100);
  TGxPrimAttrCtx::Scope scope(*graphics.GetPrimAttrCtx(), graphics.GetDrawTarget());
  scope.Apply(broad);
  draw();
}

void PickedEdge::DrawIn(const Window& in, DLxBodyDisplayList& body) const {
  WithBroadLines(in.graphics, [&] {
    in.view.DrawEdge(&in.graphics, in.graphics.GetPrimAttrCtx(), &body, body.GetPMxBodyNode(), m_edge, in.shift,
                     in.pixels, in.isPiece);
  });
}

// The line is already in the body's frame, so no body node is needed. The Pop belongs inside the
// lambda: it must come before WithBroadLines restores the state it pushed itself.
void PickedCachedEdge::DrawIn(const Window& in, DLxBodyDisplayList& body) const {
  TGxCachedRenderItem item;
  item.Line(m_line);
  WithBroadLines(in.graphics, [&] {
    in.view.DrawCachedItem(&in.graphics, in.graphics.GetPrimAttrCtx(), &body, {}, &item, in.shift, in.pixels,
                           in.isPiece, true);
    in.graphics.GetDrawTarget()->Pop();  // which the view leaves to its caller
  });
}

// The view clips edges to a piece, but not bodies.
void PickedBody::DrawIn(const Window& in, DLxBodyDisplayList& body) const {
  GRxDrawTarget& target = *in.graphics.GetDrawTarget();
  // Restores the clipping afterwards, or later drawing would be cut to this piece.
  const GRxPushedState state(&target);
  target.EnableClipping(in.isPiece);
  target.SetClipRegion(in.pixels);
  in.view.DrawBodies(&in.graphics, in.graphics.GetPrimAttrCtx(), {&body}, in.shift, in.isPiece);
}

// Adds to the picks already held until Clear is called. The smart pointers keep them alive after
// the list of hits is gone.
void ViewHighlight::Add(const std::vector<TGxSelectionContextBase::Hit>& hits) {
  for (const TGxSelectionContextBase::Hit& hit : hits)
    if (auto* pick = dynamic_cast<ViewPick*>(&*hit.selection)) m_picks.emplace_back(pick);
}

void ViewHighlight::OnRenderScene(TGxGraphicsContext* window) {
  if (window->TestFlagAny(TGxGraphicsContext::Printing)) return;
  for (const SmartPtr<ViewPick>& pick : m_picks) pick->Draw(*window);
}
