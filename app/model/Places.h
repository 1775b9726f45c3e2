#pragma once

#include "host/geometry/OlGeMatrix3d.h"

#include <numbers>

// Short words for where things stand, for samples and tests.

inline OlGePoint3d P(double x, double y, double z = 0) { return {x, y, z}; }

inline OlGeMatrix3d At(double x, double y = 0, double z = 0) { return OlGeMatrix3d::translation({x, y, z}); }

// Turns a part's axis from z to -y; it begins at that y.
inline OlGeMatrix3d Lying(double y) {
  return At(0, y) * OlGeMatrix3d::rotation(std::numbers::pi / 2, OlGeVector3d::kXAxis);
}
