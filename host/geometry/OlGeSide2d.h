#pragma once

#include "host/geometry/OlGePoint2d.h"

#include <algorithm>
#include <cmath>

// From the nearest point of a straight side; its ends may be one point.
inline double DistanceToSide(const OlGePoint2d& p, const OlGePoint2d& from, const OlGePoint2d& to) {
  const OlGeVector2d side = to - from, way = p - from;
  const double square = side.x * side.x + side.y * side.y;
  const double share = square > 0 ? std::clamp((way.x * side.x + way.y * side.y) / square, 0.0, 1.0) : 0;
  const double x = way.x - side.x * share, y = way.y - side.y * share;
  return std::sqrt(x * x + y * y);
}
