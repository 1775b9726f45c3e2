/*
 * Finds the work feature under the cursor and draws chosen ones again over the picture. Picking
 * gathers what lies within a small aperture, ranks the hits by kind and depth, and yields the
 * winner if it belongs to a work feature. The result, a model with its path, is what the selection
 * stores. While a view renders, those paths are walked again, so a highlight follows the present
 * state of the scene and not that of the pick.
 */
#include "app/work/WorkPicking.h"

#include "app/hooks/BodyPicks.h"
#include "app/view/Canvas.h"
#include "app/work/WorkFeatures.h"
#include "framework/nodes/ModelProxy.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/view/FWxColorScheme.h"
#include "sketchnodes/work/KWxUCSNode.h"
#include "sketchnodes/work/KWxWorkplaneNode.h"

#include <algorithm>
#include <tuple>

namespace {

// By the proxy of the item, or else of its list. Empty for what is no work feature.
RSeRef<RSeIDed> ModelOf(const TGxSelectionContextBase::Hit& hit) {
  // Climbs to the nearest item that has a proxy. At the end of the parents the item is null, which
  // the cast below passes on as null.
  const TGxDisplayListItem* item = hit.selection->GetItem().GetTarget();
  while (item && !item->GetModelProxy()) item = item->GetParent().GetTarget();
  const auto* proxy = dynamic_cast<const ModelProxy*>(item ? item->GetModelProxy().get() : nullptr);
  return proxy && WorkFeature::Of(proxy->Model()) ? proxy->Model() : nullptr;
}

// Among things that touch, the smaller comes first: a point on an axis, an axis in a face.
double AperturesBeforeABody(WorkKind kind) {
  switch (kind) {
    case WorkKind::WorkPoint:
      return 5;
    case WorkKind::WorkAxis:
      return 4;
    case WorkKind::WorkPlane:
      return 3;
    case WorkKind::System:
      return 0;
  }
  return 0;
}

// The lowest wins.
auto RankOf(const TGxSelectionContextBase::Hit& hit, const TGxSelectionContextBase& pick) {
  const WorkFeature* feature = WorkFeature::Of(ModelOf(hit));
  const double apertures = feature ? AperturesBeforeABody(feature->Kind()) : 0;
  const bool isSystem = feature && feature->Kind() == WorkKind::System;
  // False sorts before true, so a system beats whatever its depth. For the rest, with an aperture
  // of 0.1, a point at depth 10.4 ranks 9.9 and beats a face at 10; at depth 10.6 it ranks 10.1
  // and loses.
  return std::tuple(!isSystem, DepthOf(*hit.selection, pick) - apertures * pick.ApertureAt(hit.selection->GetPoint()));
}

// What the node keeps hidden shows under these attributes, but for the fill of a plane where the view's style has none.
void Highlight(const WorkHit& hit, TGxSceneContext& occurrence, const GRxColor& color, bool withGrips) {
  constexpr std::int32_t c_overItems = 5, c_overFills = 11, c_beforeTheNode = 4;
  constexpr float c_tint = 0.22f;
  const auto* node = RSe::Cast<TGxDisplayListNode>(hit.path.Top().GetTarget());
  const TGxDisplayList* list = node && hit.path.LeadsToItsEnd() ? node->GetDisplayList().GetTarget() : nullptr;
  // The move must come before the question whether the node is shown, and before NetXform, as both
  // are asked of the occurrence. A path that no longer leads to its end draws nothing.
  if (list) occurrence.MoveTo(hit.path);
  if (!list || !occurrence.IsNodeShown()) return;

  TGxGraphicsContext& view = *occurrence.GraphicsContext();
  GRxDrawTarget* target = view.GetDrawTarget();
  const GRxPushedState state(target);
  target->SetModelingMatrix(occurrence.NetXform());
  TGxColorMaterialPrimAttr ink(color, c_overItems),
      tint(GRxColor(color.red, color.green, color.blue, c_tint), c_overItems);
  TGxLineStylePrimAttr thick(GRxLineStyle(GRxLineStyle::Solid, RSe::Cast<KWxUCSNode>(node) ? 4 : 2), c_overItems);
  TGxDepthPriorityPrimAttr forward(c_beforeTheNode, c_overItems);
  const bool isFilled = !RSe::Cast<KWxWorkplaneNode>(node) || KWxWorkplaneNode::IsFilledIn(&view);
  TGxVisibilityPrimAttr shown(true, c_overItems), filled(isFilled, c_overFills);
  for (std::int32_t i = 0; i < list->Size(); ++i) {
    TGxDisplayListItem* item = list->GetItem(i).GetTarget();
    const auto* point = RSe::Cast<TGxDisplayListPoint>(item);
    if (!item || (point && point->GetKind() == TGxDisplayListPoint::HotPoint && !withGrips)) continue;
    // One scope for each item, so that the tint of a mesh does not carry over to the lines after
    // it.
    TGxPrimAttrCtx::Scope scope(*view.GetPrimAttrCtx(), target);
    const bool isMesh = RSe::Cast<TGxDisplayListMesh>(item);
    scope.Apply(isMesh ? tint : ink);
    scope.Apply(thick);
    scope.Apply(forward);
    scope.Apply(isMesh ? filled : shown);
    item->DrawInContext(&view, view.GetPrimAttrCtx());
  }
}

}  // namespace

WorkFeature* WorkHit::Feature() const { return WorkFeature::Of(model); }

std::optional<WorkHit> PickWorkFeature(CanvasView& view, const Place& place) {
  TGxSelectionContextBase pick(&view.Context());
  Pick(view, place, 4, pick);
  const auto foremost = std::ranges::min_element(
      pick.Hits(), {}, [&](const TGxSelectionContextBase::Hit& hit) { return RankOf(hit, pick); });
  // Without hits the search returns the end, which must not be dereferenced.
  if (foremost == pick.Hits().end()) return {};
  const RSeRef<RSeIDed> model = ModelOf(*foremost);
  // A body in front gives an empty model and so no hit, even where a feature lies behind it.
  return model.HasTarget() ? std::optional(WorkHit{model, foremost->path}) : std::nullopt;
}

void WorkSelection::OnRenderScene(TGxGraphicsContext* view) {
  const FWxColorScheme& scheme = CurrentScheme();
  TGxSceneContext occurrence(view);
  for (const WorkHit& hit : m_selected) Highlight(hit, occurrence, scheme.GetPrimarySelectionColor(), true);
  // Compared by path and not by model: another occurrence of a selected feature still lights up
  // under the cursor, while the selected one is not drawn twice.
  if (m_hovered && std::ranges::find(m_selected, m_hovered->path, &WorkHit::path) == m_selected.end())
    Highlight(*m_hovered, occurrence, scheme.GetSecondarySelectionColor(), false);
}
