#pragma once

#include "host/geometry/OlGePoint2d.h"

#include <cstdint>
#include <span>
#include <vector>

using OlGeLoop = std::vector<OlGePoint2d>;  // closed: its last point is followed by its first

// The flat area that loops wind around: a cap, a letter, a hatched face. The loops may touch, cross and overlap,
// themselves too. A value.
//
// Its corners are new ones: on a grid of about 1e-12 of its size, and none in the middle of a straight side.
class OlGeRegion {
 public:
  // Which places belong to it, by how often the loops go around them counter-clockwise.
  enum EWinding { Positive, NonZero };

  OlGeRegion() = default;
  OlGeRegion(std::span<const OlGeLoop> loops, EWinding winding);  // empty where a coordinate is no finite number

  std::vector<OlGeLoop> Loops() const;  // of the border

  // The border, loop after loop, with the region to its left. Loops may touch, but do not cross.
  std::vector<OlGePoint2d> points;
  std::vector<std::uint32_t> loopEnds;

  std::vector<std::uint32_t> triangles;  // three points each, counter-clockwise; they cover every place once
};
