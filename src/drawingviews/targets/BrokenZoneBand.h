#pragma once

#include "host/geometry/OlGePoint2d.h"

#include <array>
#include <span>
#include <vector>

// The strip that a broken view leaves out, between the jagged line of the break and a straight edge beside it. All in
// the band's own coordinates: x along the break, y across it.
struct BrokenZoneBand {
  double begin = 0, end = 0;  // of the window along the break
  double innerEnd = 0;        // where segments that begin inside the window are cut off
  double edge = 0;            // y of the straight edge

  // One quad for each segment of the line that reaches into the window. The line runs towards larger x.
  using Quad = std::array<OlGePoint2d, 4>;
  std::vector<Quad> Under(std::span<const OlGePoint2d> line) const;
};
