/*
 * Picks once in the view and keeps, in the order of the hits, just those whose selection is a
 * PointCloudHit; what other nodes answered drops out.
 */
#include "app/pointcloud/PointCloudPick.h"

#include "app/view/Canvas.h"

std::vector<SmartPtr<PointCloudHit>> PickCloudAt(CanvasView& view, const Place& place, std::uint32_t wanted) {
  PointCloudPick pick(&view.Context(), wanted);
  Pick(view, place, 4, pick);
  std::vector<SmartPtr<PointCloudHit>> hits;
  for (const TGxSelectionContextBase::Hit& hit : pick.Hits())
    if (auto* own = dynamic_cast<PointCloudHit*>(hit.selection.get())) hits.push_back(own);
  return hits;
}
