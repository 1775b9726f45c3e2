#pragma once

#include "host/geometry/BBox.h"

// How much of a box something keeps.
enum class OlCover { None, Some, All };

inline OlCover Both(OlCover a, OlCover b) { return std::min(a, b); }
inline OlCover Either(OlCover a, OlCover b) { return std::max(a, b); }

// The points for which normal . p + d >= 0.
struct OlHalfSpace {
  OlGeVector3d normal;
  double d = 0;

  // Bounded by the plane through three points, on the side of the fourth.
  static OlHalfSpace Through(const OlGePoint3d& a, const OlGePoint3d& b, const OlGePoint3d& c,
                             const OlGePoint3d& inside) {
    OlGeVector3d normal = (b - a).crossProduct(c - a);
    if (normal.dotProduct(inside - a) < 0) normal = -normal;
    return {normal, -normal.dotProduct(a.asVector())};
  }

  OlHalfSpace Other() const { return {-normal, -d}; }
  double Value(const OlGePoint3d& point) const { return normal.dotProduct(point.asVector()) + d; }
  double Least(const BBox& box) const { return Value(Corner(box.min, box.max)); }
  double Greatest(const BBox& box) const { return Value(Corner(box.max, box.min)); }

  OlCover Cover(const BBox& box) const {
    return Least(box) >= 0 ? OlCover::All : Greatest(box) >= 0 ? OlCover::Some : OlCover::None;
  }

  // The box around what it keeps of a box.
  BBox Crop(BBox box) const {
    const double greatest = Greatest(box);
    if (greatest < 0) return {};
    const auto narrow = [greatest](double slope, double& low, double& high) {
      if (slope > 0) low = std::max(low, high - greatest / slope);
      if (slope < 0) high = std::min(high, low - greatest / slope);
    };
    narrow(normal.x, box.min.x, box.max.x);
    narrow(normal.y, box.min.y, box.max.y);
    narrow(normal.z, box.min.z, box.max.z);
    return box;
  }

 private:
  OlGePoint3d Corner(const OlGePoint3d& rising, const OlGePoint3d& falling) const {
    return {normal.x > 0 ? rising.x : falling.x, normal.y > 0 ? rising.y : falling.y,
            normal.z > 0 ? rising.z : falling.z};
  }
};
