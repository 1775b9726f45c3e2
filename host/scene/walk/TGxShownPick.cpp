/*
 * Calls Select on the nodes that a pick may meet, passing over those cut away or known to pick
 * nothing. BoxesMet finds candidates by their boxes, and the entries asked at every pick are added
 * behind them. Each node is called with its own matrix and cut in place. When only the foremost
 * hit counts, the hits so far limit how far along the ray a later node may begin.
 */
#include "host/scene/walk/TGxShownPick.h"

#include "host/scene/lists/TGxFrustumContext.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxSceneNode.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxShownSet.h"
#include "host/utility/Held.h"

#include <algorithm>
#include <limits>
#include <span>

namespace {

constexpr double c_everywhere = -std::numeric_limits<double>::infinity();  // along the ray

// Of those at one distance, the last in the tree comes first: it is painted on top.
std::vector<TGxBoxIndex::Hit> BoxesMet(TGxShownSet& all, const TGxSelectionContextBase& pick) {
  TGxBoxIndex& boxes = all.Boxes();
  std::vector<TGxBoxIndex::Hit> hits;
  if (pick.IsAreaPick()) {
    std::vector<std::uint32_t> met;
    boxes.Within(TGxVolume(*pick.Frustum()), met);
    std::ranges::sort(met);
    // An area has no distance along a ray, so none of these is skipped for lying too far away.
    for (const std::uint32_t id : met) hits.push_back({c_everywhere, id});
    return hits;
  }
  boxes.AlongLine(pick.PickPoint(), pick.PickDirection(), pick.ApertureAt(pick.PickPoint()), pick.ApertureGrowth(),
                  hits);
  std::ranges::sort(hits, [&](const TGxBoxIndex::Hit& a, const TGxBoxIndex::Hit& b) {
    if (a.distance != b.distance) return a.distance < b.distance;
    return all.At(b.id).occurrence->IsBefore(*all.At(a.id).occurrence);
  });
  return hits;
}

// How far along the ray a node may begin that could still come before one of these hits.
double EndOfForemost(std::span<const TGxSelectionContextBase::Hit> hits, const TGxSelectionContextBase& pick) {
  // Infinite without hits, so nothing is skipped then. A hit 10 along the ray with an aperture of
  // 0.5 there gives 10 + 4 * 0.5 = 12: a node beginning at 11 is still asked, one at 13 is not.
  double end = std::numeric_limits<double>::infinity();
  for (const auto& [selection, path] : hits) {
    const OlGePoint3d& point = selection->GetPoint();
    end = std::min(end, (point - pick.PickPoint()).dotProduct(pick.PickDirection()) + 4 * pick.ApertureAt(point));
  }
  return end;
}

}  // namespace

void PickShown(TGxShownSet& all, TGxGraphicsContext& view, TGxSelectionContextBase& pick) {
  std::vector<TGxBoxIndex::Hit> met = BoxesMet(all, pick);
  // These may have a box too and would be called twice, as the next line adds them from their own
  // list.
  std::erase_if(met, [&](const TGxBoxIndex::Hit& hit) { return all.At(hit.id).isEverywhere; });
  for (const TGxShown* shown : all.AskedAtEveryPick()) met.push_back({c_everywhere, shown->number});
  if (met.empty()) return;

  // What has a size on the screen needs the camera, bodies choose their level by the modeling matrix, and hovering
  // never tessellates.
  GRxDrawTarget& target = *view.GetDrawTarget();
  const GRxPushedState state(&target);
  target.SetCamera(view.GetCamera());
  const Held faceting(view.GetOkToFacet(), false, [&](bool on) { view.SetOkToFacet(on); });
  TGxOccurrenceCursor cursor(pick);
  double end = std::numeric_limits<double>::infinity();
  for (const auto& [distance, number] : met) {
    // Not a break: the entries at c_everywhere stand behind the sorted ones and still have to be
    // asked.
    if (distance > end) continue;
    TGxShown& shown = all.At(number);
    const TGxCut cut = shown.isSliced ? shown.section->cut : TGxCut();
    const BBox& box = all.BoxOf(shown);
    if (cut.SortRoughly(box) == TGxCut::Gone || shown.picksNothing || !shown.occurrence->node) continue;
    cursor.Enter(*shown.occurrence);
    if (!pick.IsNodeSelectable()) continue;
    pick.Cut(TGxDataUtil::CutThrough(cut, box, pick));
    target.SetModelingMatrix(pick.NetXform());
    const std::size_t hits = pick.Hits().size();
    shown.occurrence->node->Select(&pick);
    // Remembered only for an entry without a box that left no hit; AskedAtEveryPick then drops it
    // until Show or OnBoxChanged clears the flag.
    shown.picksNothing = pick.TakeNothingHere() && shown.isEverywhere && pick.Hits().size() == hits && box.IsEmpty();
    if (pick.OnlyForemost()) end = std::min(end, EndOfForemost(std::span(pick.Hits()).subspan(hits), pick));
  }
  // The context outlives this call and must not keep the last node's cut.
  pick.Cut({});
}
