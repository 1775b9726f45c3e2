#pragma once

#include "host/geometry/OlGeMatrix3d.h"

#include <algorithm>
#include <limits>

// An axis-aligned box: six doubles, minimum first. Empty when the minimum x exceeds the maximum x; only x decides.
// The box of one point is not empty.
struct [[gnu::abi_tag("kwtg")]] BBox {
  static constexpr double c_far = std::numeric_limits<double>::max();

  OlGePoint3d min{c_far, c_far, c_far};
  OlGePoint3d max{-c_far, -c_far, -c_far};

  constexpr BBox() = default;
  BBox(const OlGePoint3d& a, const OlGePoint3d& b) { Set(a, b); }

  // The corners may come in any order.
  void Set(const OlGePoint3d& a, const OlGePoint3d& b);

  constexpr bool IsEmpty() const { return min.x > max.x; }
  bool Contains(const BBox& inner) const {  // false when either is empty
    return !IsEmpty() && !inner.IsEmpty() && min.x <= inner.min.x && min.y <= inner.min.y && min.z <= inner.min.z &&
           max.x >= inner.max.x && max.y >= inner.max.y && max.z >= inner.max.z;
  }
  void Extend(const BBox& other);
  void Extend(const OlGePoint3d& point) {
    if (IsEmpty()) *this = BBox();
    Widen(point, point);  // what is no number changes nothing
  }
  double Diagonal() const { return IsEmpty() ? 0.0 : (max - min).length(); }
  OlGePoint3d Center() const { return min + (max - min) * 0.5; }

  // The box of the eight transformed corners; an empty box comes back unchanged.
  BBox TransformedBy(const OlGeMatrix3d& matrix) const;

 private:
  void Widen(const OlGePoint3d& low, const OlGePoint3d& high) {
    min = {std::min(min.x, low.x), std::min(min.y, low.y), std::min(min.z, low.z)};
    max = {std::max(max.x, high.x), std::max(max.y, high.y), std::max(max.z, high.z)};
  }
};
