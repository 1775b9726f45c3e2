/*
 * Finds where a pick hits the curves of a line mesh. First it tests segments singly and notes
 * those met. Then it joins these into curves and lets the region judge each against the hit so
 * far.
 */
#include "host/scene/lists/TGxPickRuns.h"

#include <algorithm>
#include <cmath>
#include <vector>

// Segments are named by the places of their first ends.
static bool AreOfOneCurve(std::span<const std::uint32_t> ends, std::size_t first, std::size_t last) {
  while (first < last && ends[first + 2] == ends[first + 1]) first += 2;
  return first == last;
}

bool TGxPickRuns::HitCurves(const TGxPickRegion& region, std::span<const GRxPoint3f> points,
                            std::span<const std::uint32_t> segments, TGxPickRegion::Hit& hit) {
  const auto isPlace = [&](std::uint32_t point) {
    return point < points.size() && std::isfinite(points[point].x + points[point].y + points[point].z);
  };
  std::vector<std::size_t> met;
  ForEachReached(region, points, segments, 2, [&](std::span<const std::uint32_t> run) {
    for (std::size_t i = 0; i < run.size() && !(region.IsArea() && !met.empty()); i += 2) {
      // Fresh for each segment, so that one behind the nearest hit still counts towards its curve.
      TGxPickRegion::Hit any;
      if (isPlace(run[i]) && isPlace(run[i + 1]) && region.HitSegment(points[run[i]], points[run[i + 1]], any))
        met.push_back(&run[i] - segments.data());
    }
  });
  std::ranges::sort(met);
  bool isHit = false;
  std::vector<std::uint32_t> curve;  // as far as it is met
  for (std::size_t i = 0; i < met.size(); ++i) {
    curve.insert(curve.end(), {segments[met[i]], segments[met[i] + 1]});
    // Unmet segments between them do not part a curve: in 0 1 1 2 2 3, places 0 and 4 join.
    if (i + 1 < met.size() && AreOfOneCurve(segments, met[i], met[i + 1])) continue;
    isHit |= region.HitCurve(points, curve, hit);
    curve.clear();
  }
  return isHit;
}
