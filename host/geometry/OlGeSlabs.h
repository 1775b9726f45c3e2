#pragma once

#include "host/geometry/BBox.h"

#include <algorithm>

// Whether `from + t * along` lies in the box, grown by the margin, for some t from 0 to `reach`, which may be infinite.
inline bool OlGeLineMeetsBox(const BBox& box, double margin, const OlGePoint3d& from, const OlGeVector3d& along,
                             double reach) {
  double enter = 0, leave = reach;
  const auto slab = [&](double start, double step, double low, double high) {
    low -= margin, high += margin;
    if (step == 0) return low <= start && start <= high;
    const double first = (low - start) / step, second = (high - start) / step;
    enter = std::max(enter, std::min(first, second)), leave = std::min(leave, std::max(first, second));
    return enter <= leave;
  };
  return slab(from.x, along.x, box.min.x, box.max.x) && slab(from.y, along.y, box.min.y, box.max.y) &&
         slab(from.z, along.z, box.min.z, box.max.z);
}
