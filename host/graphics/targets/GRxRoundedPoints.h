#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/graphics/values/GRxPoint3f.h"

// What an application draws between places that somebody picked comes in double precision, and targets keep single. Far
// from the origin, as in map coordinates, that is too coarse: there the points are told from the first one, to which
// the modelling matrix has to lead meanwhile.
struct GRxRoundedPoints {
  explicit GRxRoundedPoints(std::span<const OlGePoint3d> exact) {
    constexpr double c_far = 4096;  // cm; a last digit is worth 5 micrometres there
    if (!exact.empty() && exact[0].asVector().length() >= c_far) start = exact[0].asVector();
    points.reserve(exact.size());
    for (const OlGePoint3d& point : exact) points.emplace_back(point - start);
  }

  bool AreFar() const { return start.length() > 0; }
  OlGeMatrix3d Placed(const OlGeMatrix3d& modelToWorld) const {
    return modelToWorld * OlGeMatrix3d::translation(start);
  }

  OlGeVector3d start;
  std::vector<GRxPoint3f> points;
};
