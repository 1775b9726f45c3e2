/*
 * Decides which cells and points pass, from a spatial filter and a set of hidden regions. Cover
 * judges a whole cell by its box and region bits, and Mark and Sift then settle the single points
 * of the cells that are cut.
 */
#include "host/pointcloud/capture/LVSieve.h"

LVSieve::LVSieve(const ALVSpatialFilter* filter, const std::set<std::uint32_t>& hiddenRegions)
    : m_hiddenRegions(hiddenRegions) {
  // A moved filter is made of planes, which reject whole cells; a filter of the application only knows what it keeps.
  if (filter) {
    ALVSpatialFilter* planes = filter->transformFilter({});
    m_filter.addFilter(planes ? planes : filter->clone());
  }
  for (const std::uint32_t region : hiddenRegions) m_hiddenBits |= OlCell::RegionBit(region);
}

void LVSieve::Narrow(const OlGeMatrix3d& toCube, const BBox& part, bool withDepth) {
  // With w from row 3, "coordinate / w >= limit" becomes "row - limit * row 3 >= 0" where w is
  // positive, which is a plane before the transform. For limit -1 the coefficients are simply row
  // + row 3.
  const auto atLeast = [&](int axis, double limit) {
    const auto coefficient = [&](int column) { return toCube(axis, column) - limit * toCube(3, column); };
    return OlHalfSpace{{coefficient(0), coefficient(1), coefficient(2)}, coefficient(3)};
  };
  const auto between = [&](int axis, double low, double high) {
    m_filter.addFilter(new LVPlaneSpatialFilter(atLeast(axis, low)));
    m_filter.addFilter(new LVPlaneSpatialFilter(atLeast(axis, high).Other()));
  };
  between(0, part.min.x, part.max.x);
  between(1, part.min.y, part.max.y);
  if (withDepth) between(2, part.min.z, part.max.z);
}

OlCover LVSieve::Cover(const BBox& box, std::uint64_t regions) const {
  // A hidden bit never rules out the cell, since other regions may share it; it only sends the
  // points to Mark.
  return Both(m_filter.cover(box), regions & m_hiddenBits ? OlCover::Some : OlCover::All);
}

void LVSieve::Mark(const OlCell& cell, std::span<const CellPoint> points, std::vector<std::uint8_t>& marks) const {
  marks.assign(points.size(), 1);
  m_filter.checkPointList(cell.Box(), points, marks.data());
  if (!(cell.regions & m_hiddenBits)) return;
  for (std::size_t i = 0; i < points.size(); ++i)
    if (OlCell::RegionBit(points[i].region) & m_hiddenBits && m_hiddenRegions.contains(points[i].region)) marks[i] = 0;
}

void LVSieve::Sift(const OlCell& cell, std::vector<CellPoint>& points) const {
  std::vector<std::uint8_t> marks;
  Mark(cell, points, marks);
  std::size_t kept = 0;
  // Packs the kept points to the front in their order: marks 1, 0, 1 move the third point to the
  // second place, and two remain.
  for (std::size_t i = 0; i < points.size(); ++i) {
    points[kept] = points[i];
    kept += marks[i];
  }
  points.resize(kept);
}
