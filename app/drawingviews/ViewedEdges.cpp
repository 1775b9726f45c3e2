/*
 * Picks single edges of the model through a view on the sheet and draws them again in the
 * selection colour. ViewedEdge::Pick aims a second pick into the model and takes the foremost hit
 * only if it is an edge. The edge remembers its body's display list and the side of the break it
 * was picked on, from which Draw finds the view and the place again. EdgeHighlight holds such
 * edges and sets colour and line width once for all of them.
 */
#include "app/drawingviews/ViewedEdges.h"

#include "app/drawingviews/ModelView.h"
#include "app/hooks/BodyPicks.h"
#include "app/view/Picking.h"
#include "drawingviews/view/DLxBodyDisplayList.h"
#include "drawingviews/view/DLxHLRBodyDataNode.h"
#include "drawingviews/view/DLxHLRViewNode.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "modelnodes/part/PMxBodyNode.h"

ViewedEdge::ViewedEdge(RSeRef<DLxBodyDisplayList> body, const MIxDualCurrency& edge, const OlGePoint3d& onSheet,
                       bool isMoved)
    : TGxSelection(body, onSheet), m_edge(edge), m_isMoved(isMoved) {}

void ViewedEdge::Pick(DLxHLRViewNode& node, TGxSelectionContextBase& pick) {
  const sheet::ModelView* item = sheet::ModelView::ShownBy(node);
  const BBox box = node.GetPersistentShadedModelBBox();
  if (!item || pick.IsAreaPick() || box.IsEmpty()) return;
  const sheet::Projection& view = item->Get();
  const OlGePoint3d onSheet(pick.PickPoint().x, pick.PickPoint().y, 0);
  OlGePoint3d inEye = OlGePoint3d() + (onSheet - view.origin) / view.Scale();
  const bool isMoved = view.IsBroken() && inEye.x > view.breakFrom;
  // The shift is added only beyond the break, since the left operand is tested first. What then
  // still lies before breakTo was picked in the gap.
  if (isMoved && (inEye.x += view.ShiftOfBreak()) < view.breakTo) return;
  inEye.z = box.max.z + 1;

  const OlGeMatrix3d toModel = view.ToEye().inverse();
  TGxSelectionContextBase inModel(pick.GraphicsContext());
  inModel.PickPoint(toModel * inEye);
  inModel.PickDirection(toModel * -OlGeVector3d::kZAxis);
  inModel.Aperture(pick.Aperture() / view.Scale());
  node.SelectBodies(&inModel);

  const auto& hits = inModel.Hits();
  const auto foremost =
      std::ranges::min_element(hits, {}, [&](const auto& hit) { return DepthOf(*hit.selection, inModel); });
  if (foremost == hits.end()) return;
  const MIxDualCurrency entity = IdentityOf(*foremost->selection);
  const auto* body = RSe::Cast<DLxHLRBodyDataNode>(foremost->path.Top().GetTarget());
  // A face in front therefore hides the edges behind it: the pick stays without a hit from here,
  // and no edge further back is tried.
  if (body && entity.Type() == static_cast<std::int32_t>(MIxKind::Edge))
    pick.TakeHit(new ViewedEdge(body->GetBodyDisplayList(), entity, onSheet, isMoved));
}

// Undoes the shift that Pick added: with a shift of 38, an edge at x = 51 in the model is drawn at
// 13. It is drawn once, so an edge that shows on both sides of the break is marked only on the
// side where it was picked.
void ViewedEdge::Draw(TGxGraphicsContext& window) const {
  const RSeRef<DLxBodyDisplayList> body(GetItem());  // gone once the model has changed
  DLxHLRViewNode* node = body.HasTarget() ? body->GetHLRViewNode().GetTarget() : nullptr;
  const sheet::ModelView* item = node ? sheet::ModelView::ShownBy(*node) : nullptr;
  if (!item) return;
  const OlGeMatrix3d shift = OlGeMatrix3d::translation({m_isMoved ? -item->Get().ShiftOfBreak() : 0, 0, 0});
  node->DrawEdge(&window, window.GetPrimAttrCtx(), body, body->GetPMxBodyNode(), m_edge, shift,
                 window.GetDrawTarget()->GetViewport(), m_isMoved);
}

// Passes over hits of other kinds, and shares ownership of the edges so that they outlast the
// hits.
void EdgeHighlight::Add(const std::vector<TGxSelectionContextBase::Hit>& hits) {
  for (const TGxSelectionContextBase::Hit& hit : hits)
    if (auto* edge = dynamic_cast<ViewedEdge*>(&*hit.selection)) m_edges.emplace_back(edge);
}

void EdgeHighlight::OnRenderScene(TGxGraphicsContext* window) {
  if (m_edges.empty() || window->TestFlagAny(TGxGraphicsContext::Printing)) return;
  const FWxColorScheme& scheme = *FWxColorSchemePreferences::GetColorSchemePreferences()->GetCurrentScheme();
  const GRxPushedState state(window->GetDrawTarget());
  TGxColorMaterialPrimAttr color(GRxMaterial(scheme.GetPrimarySelectionColor()), 100);
  TGxLineStylePrimAttr thick(GRxLineStyle(GRxLineStyle::Solid, 5), 100);
  // Comes after both attributes, so that it ends before they do; the pushed state is restored
  // last.
  TGxPrimAttrCtx::Scope scope(*window->GetPrimAttrCtx(), window->GetDrawTarget());
  scope.Apply(color);
  scope.Apply(thick);
  for (const SmartPtr<ViewedEdge>& edge : m_edges) edge->Draw(*window);
}
