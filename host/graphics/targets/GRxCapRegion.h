#pragma once

#include "host/graphics/targets/GRxSlicerCapper.h"

#include <vector>

// A square in a slicing plane, about what a box is nearest to.
struct GRxPlaneSquare {
  OlGePoint3d centre;
  OlGeVector3d u, v;  // to the middles of two sides

  GRxPlaneSquare(const OlGePlane& plane, const BBox& box, double halfSide);
};

// Where the caps lie that one of the capper's planes makes in what fills the box: a square around it, as far as that
// plane cuts. Convex, and counter-clockwise about the outward normal; fewer than three corners where it cuts nothing.
std::vector<OlGePoint3d> GRxCapRegion(const GRxSlicerCapper& capper, std::int32_t plane, const BBox& box);
