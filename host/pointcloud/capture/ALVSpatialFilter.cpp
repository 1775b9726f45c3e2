/*
 * Judges boxes and lists of points for filters. A list comes with marks that a filter may only
 * clear, so several can work on one list in turn. The base answers `cover` by checkVoxel and
 * covering filters answer checkVoxel by `cover`, so a class must override one of the two. A
 * combined filter asks `cover` first, to skip members that cannot change the result.
 */
#include "host/pointcloud/capture/ALVSpatialFilter.h"

#include <algorithm>
#include <functional>

void ALVSpatialFilter::checkPointList(const BBox&, std::span<const CellPoint> points, std::uint8_t* marks) {
  for (const CellPoint& point : points) {
    const double place[] = {point.x, point.y, point.z};
    *marks++ &= checkPoint(place) == Kept;
  }
}

OlCover ALVSpatialFilter::cover(const BBox& box) {
  const double low[] = {box.min.x, box.min.y, box.min.z}, high[] = {box.max.x, box.max.y, box.max.z};
  // checkVoxel does not tell partly from not at all, so None is never answered here and the points
  // have to be looked at.
  return checkVoxel(low, high) == Kept ? OlCover::All : OlCover::Some;
}

std::int32_t LVCoveringFilter::checkVoxel(const double* low, const double* high) {
  return cover(BBox({low[0], low[1], low[2]}, {high[0], high[1], high[2]})) == OlCover::All ? Kept : NotKept;
}

void LVPlaneSpatialFilter::checkPointList(const BBox&, std::span<const CellPoint> points, std::uint8_t* marks) {
  const OlHalfSpace kept = m_kept;  // which writing a mark cannot change
  for (const CellPoint& point : points) *marks++ &= kept.Value(point.Point()) >= 0;
}

// A moved point is kept if its place before the move was, hence the inverse. For x - 2 >= 0 moved
// by 3 along x, the last coefficient becomes 1 * -3 + -2 * 1 = -5, thus x - 5 >= 0.
ALVSpatialFilter* LVPlaneSpatialFilter::transformFilter(const LVTransform& transform) const {
  const OlGeMatrix3d back = transform.matrix.inverse();
  const auto coefficient = [&](int column) {
    return m_kept.normal.dotProduct({back(0, column), back(1, column), back(2, column)}) + m_kept.d * back(3, column);
  };
  return new LVPlaneSpatialFilter(coefficient(0), coefficient(1), coefficient(2), coefficient(3));
}

void LVMultiSpatialFilter::addFilter(ALVSpatialFilter* filter) {
  if (filter) m_members.emplace_back(filter);
}

OlCover LVMultiSpatialFilter::cover(const BBox& box) {
  const bool any = m_operation == KeptByAny && !m_members.empty();
  const OlCover decisive = any ? OlCover::All : OlCover::None;
  OlCover cover = any ? OlCover::None : OlCover::All;
  for (const LVFilterPtr& member : m_members) {
    cover = any ? Either(cover, member->cover(box)) : Both(cover, member->cover(box));
    if (cover == decisive) break;
  }
  return cover;
}

BBox LVMultiSpatialFilter::crop(const BBox& box) {
  const bool any = m_operation == KeptByAny && !m_members.empty();
  // For any, the box grows from empty around each member's crop; for all, each member crops what
  // the former ones left.
  BBox cropped = any ? BBox() : box;
  for (const LVFilterPtr& member : m_members) {
    if (any) cropped.Extend(member->crop(box));
    else if (!cropped.IsEmpty()) cropped = member->crop(cropped);
  }
  return cropped;
}

// Only the members that cut the box look at its points.
void LVMultiSpatialFilter::checkPointList(const BBox& box, std::span<const CellPoint> points, std::uint8_t* marks) {
  if (m_operation != KeptByAny || m_members.empty()) {
    for (const LVFilterPtr& member : m_members)
      if (member->cover(box) != OlCover::All) member->checkPointList(box, points, marks);
    return;
  }
  std::vector<std::uint8_t> byAny(points.size(), 0), byOne;
  for (const LVFilterPtr& member : m_members) {
    if (member->cover(box) == OlCover::None) continue;
    // Starts from the caller's marks, so a point cleared before stays cleared. With marks 1 1 0, a
    // member that keeps the first point gives 1 0 0, one that keeps the last two gives 0 1 0, and
    // joined they are 1 1 0.
    byOne.assign(marks, marks + points.size());
    member->checkPointList(box, points, byOne.data());
    std::ranges::transform(byAny, byOne, byAny.begin(), std::bit_or());
  }
  std::ranges::copy(byAny, marks);
}

ALVSpatialFilter* LVMultiSpatialFilter::transformFilter(const LVTransform& transform) const {
  auto* moved = new LVMultiSpatialFilter(m_operation);
  for (const LVFilterPtr& member : m_members) moved->addFilter(member->transformFilter(transform));
  return moved;
}
