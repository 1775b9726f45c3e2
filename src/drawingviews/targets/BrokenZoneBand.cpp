/*
 * Cuts a break line to the window and drops each remaining piece to the straight edge as a quad.
 */
#include "drawingviews/targets/BrokenZoneBand.h"

std::vector<BrokenZoneBand::Quad> BrokenZoneBand::Under(std::span<const OlGePoint2d> line) const {
  constexpr double c_tolerance = 0.001;
  std::vector<Quad> quads;
  const auto add = [&](const OlGePoint2d& from, const OlGePoint2d& to) {
    quads.push_back({{{from.x, edge}, from, to, {to.x, edge}}});
  };
  for (std::size_t i = 1; i < line.size(); ++i) {
    const OlGePoint2d &a = line[i - 1], &b = line[i];
    if (a.x < begin && b.x < begin) continue;
    if (a.x > end && b.x > end) break;
    // With begin 2 and end 10, a segment from x 0 to (5, 1) gets a level top from (2, 1) to (5,
    // 1).
    if (a.x < begin && begin < b.x) add({begin, b.y}, {end + c_tolerance >= b.x ? b.x : end, b.y});
    if (a.x >= begin - c_tolerance) add(a, innerEnd + c_tolerance >= b.x ? b : OlGePoint2d{innerEnd, a.y});
  }
  return quads;
}
