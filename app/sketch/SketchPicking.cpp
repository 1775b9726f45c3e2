/*
 * Finds the sketch entity under the cursor or in an area, and draws the selected ones highlighted.
 * During a test, the selector gathers all leaves met in m_met, then returns the best one or hands
 * over one hit per model. PickInSketches ranks the hits of all nodes once more by the same
 * measure. SketchSelection keeps the path and item of each hit and draws them over the scene in
 * every render pass.
 */
#include "app/sketch/SketchPicking.h"

#include "app/sketch/SketchEntities.h"
#include "app/view/Canvas.h"
#include "app/view/Picking.h"
#include "framework/nodes/ModelProxy.h"
#include "host/geometry/OlGeCurve3d.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/nodes/TGxDisplayListNode.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxDLNodePrimAttrStack.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "sketchnodes/sketch/SCxImageNode.h"

#include <algorithm>
#include <unordered_set>

namespace {

constexpr double c_aperture = 4;  // pixels

// The leaf, or the nearest list around it, that has a proxy.
TGxDisplayListItem* EntityItemOf(RSeRef<TGxDisplayListItem> leaf) {
  TGxDisplayListItem* item = leaf.GetTarget();
  while (item && !item->GetModelProxy()) item = item->GetParent().GetTarget();
  return item;
}

RSeRef<RSeIDed> ModelShownBy(RSeRef<TGxDisplayListItem> leaf) {
  const TGxDisplayListItem* item = EntityItemOf(leaf);
  auto* proxy = item ? dynamic_cast<ModelProxy*>(item->GetModelProxy().get()) : nullptr;
  if (!proxy) return {};
  proxy->Bind();
  return proxy->Model();
}

// Less is better. The point is in world space, and counts as near as it looks.
std::pair<int, double> RankOf(const TGxSelection& met, const TGxSelectionContextBase& pick) {
  const bool isPoint = As<TGxDisplayListPoint>(met.GetItem()) && As<SketchPoint>(ModelShownBy(met.GetItem()));
  const int kind = isPoint ? 0 : met.GetItem().HasTarget() ? 1 : 2;
  const double beside = OlGeLine3d(pick.PickPoint(), pick.PickDirection()).distanceTo(met.GetPoint());
  // Dividing by the aperture at that depth makes near and far hits comparable: 0.02 beside the
  // line with an aperture of 0.04 gives 0.5.
  return {kind, beside / pick.ApertureAt(met.GetPoint())};
}

void DrawBorder(const TGxImageNode& picture, GRxDrawTarget& target) {
  // The picture extends right and down from its origin, hence the negative height.
  const double right = picture.GetWidth(), bottom = -picture.GetHeight();
  target.DrawLineStrip(std::vector<OlGePoint3d>{{}, {right, 0, 0}, {right, bottom, 0}, {0, bottom, 0}, {}});
}

}  // namespace

SmartPtr<TGxSelection> SketchSelector::Test(TGxDisplayList* list, TGxSelectionContextBase* pick,
                                            const TGxScenePath& path, std::int32_t pickState) {
  // The base class's Test reports each leaf through OnMet, which fills this list, so hits of the
  // previous test must be gone.
  m_met.clear();
  if (!TGxDisplayListSelector::Test(list, pick, path, pickState)) return nullptr;
  // Points are met in the list's own space, while RankOf measures against the pick line in world
  // space.
  for (TGxSelection& met : m_met) met = TGxSelection(met.GetItem(), pick->NetXform() * met.GetPoint());
  if (!pick->IsAreaPick())
    return new TGxSelection(*std::ranges::min_element(m_met, {}, [&](const auto& met) { return RankOf(met, *pick); }));

  // A model met through several leaves is taken once. Leaves without a model all share the empty
  // reference, so at most one of them gets through.
  std::unordered_set<RSeRef<RSeIDed>> taken;
  for (const TGxSelection& met : m_met)
    if (taken.insert(ModelShownBy(met.GetItem())).second) pick->TakeHit(new TGxSelection(met));
  // The hits of an area pick have already been handed over above.
  return nullptr;
}

void SketchSelector::OnMet(TGxDisplayListItem& leaf, const OlGePoint3d& point) { m_met.emplace_back(&leaf, point); }

std::optional<SketchHit> PickInSketches(CanvasView& view, const OlGePoint3d& under) {
  TGxSelectionContextBase pick(&view.Context());
  Pick(view, PlaceOf(view.Context().GetCamera(), under), c_aperture, pick);
  std::optional<SketchHit> best;
  for (const SketchHit& hit : pick.Hits()) {
    const RSeRef<RSeIDed> model = ModelOf(hit);
    if (!As<SketchEntity>(model) && !As<FeatureDimension>(model)) continue;
    // Only a strictly better rank replaces the hit, so the first of equals stays.
    if (!best || RankOf(*hit.selection, pick) < RankOf(*best->selection, pick)) best = hit;
  }
  return best;
}

RSeRef<RSeIDed> ModelOf(const SketchHit& hit) {
  if (const auto* picture = As<SCxImageNode>(hit.path.Top())) return picture->GetPicture();
  return ModelShownBy(hit.selection->GetItem());
}

void SketchSelection::Add(const std::optional<SketchHit>& hit) {
  // Keeps the item that has the proxy and not the leaf, so that the whole entity is highlighted.
  // For a picture the item may be null; its border is drawn from the path alone.
  if (hit) m_selected.push_back({hit->path, EntityItemOf(hit->selection->GetItem())});
}

void SketchSelection::OnRenderScene(TGxGraphicsContext* view) {
  // Higher than the priority with which signs and dimensions keep their line style, so they are
  // thickened too.
  constexpr std::int32_t c_aboveAll = 100;
  const FWxColorScheme& scheme = CurrentScheme();
  GRxDrawTarget* target = view->GetDrawTarget();
  TGxPrimAttrCtx& inForce = *view->GetPrimAttrCtx();
  const GRxPushedState state(target);
  TGxColorMaterialPrimAttr color(scheme.GetPrimarySelectionColor(), c_aboveAll);
  TGxLineStylePrimAttr thick(GRxLineStyle(GRxLineStyle::Solid, 3), c_aboveAll);
  // Only the weight is imposed, so dashed construction lines stay dashed.
  thick.SetAspects(TGxLineStylePrimAttr::Weight);
  TGxDepthPriorityPrimAttr onTop(4, c_aboveAll);
  TGxPrimAttrCtx::Scope scope(inForce, target);
  scope.Apply(color);
  scope.Apply(thick);
  scope.Apply(onTop);

  TGxSceneContext occurrence(view);
  for (const auto& [path, item] : m_selected) {
    if (!path.LeadsToItsEnd()) continue;
    occurrence.MoveTo(path);
    target->SetModelingMatrix(occurrence.NetXform());
    // Comes before the checks below, which skip an entry without an item.
    if (const auto* picture = As<TGxImageNode>(path.Top())) DrawBorder(*picture, *target);
    auto* node = As<TGxDisplayListNode>(path.Top());
    if (!node || !item.HasTarget() || occurrence.IsNodeHidden()) continue;
    TGxDLNodePrimAttrStack ofNode;
    node->TranslateAttributes(&occurrence, &ofNode);
    const TGxPrimAttrCtx::NodeScope nodeScope(inForce, target, &ofNode);
    // The proxy is there because Add stores only items that EntityItemOf found to have one.
    item->GetModelProxy()->Draw(view, &inForce);
  }
}
