/*
 * Plain coordinate pairs in which two points differ by a vector and a point plus a vector is a
 * point. Equality is exact, without the tolerance of the 3d types.
 */
#pragma once

// Surface parameters, and points on sheets and screens.
struct OlGeVector2d {
  double x = 0, y = 0;
  constexpr bool operator==(const OlGeVector2d&) const = default;
};

struct OlGePoint2d {
  double x = 0, y = 0;
  constexpr bool operator==(const OlGePoint2d&) const = default;
  constexpr OlGeVector2d operator-(const OlGePoint2d& p) const { return {x - p.x, y - p.y}; }
  constexpr OlGePoint2d operator+(const OlGeVector2d& v) const { return {x + v.x, y + v.y}; }
};
