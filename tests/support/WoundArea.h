#pragma once

#include "host/geometry/OlGeRegion.h"

#include <algorithm>
#include <cmath>

inline std::vector<OlGeLoop> TrianglesOf(const OlGeRegion& region) {
  std::vector<OlGeLoop> triangles(region.triangles.size() / 3);
  for (std::size_t i = 0; i < region.triangles.size(); ++i)
    triangles[i / 3].push_back(region.points[region.triangles[i]]);
  return triangles;
}

// Of all triangles, whichever way they turn and however they overlap.
inline double FilledArea(const OlGeRegion& region) {
  double area = 0;
  for (const OlGeLoop& corners : TrianglesOf(region)) {
    const OlGeVector2d a = corners[1] - corners[0], b = corners[2] - corners[0];
    area += std::abs(a.x * b.y - a.y * b.x) / 2;
  }
  return area;
}

// The slow and plain way: between all corners and crossings lie upright strips, in which the winding is counted.
inline double WoundArea(const std::vector<OlGeLoop>& loops, OlGeRegion::EWinding rule) {
  struct Side {
    OlGePoint2d left, right;
    int turns;
    double At(double x) const { return left.y + (right.y - left.y) * ((x - left.x) / (right.x - left.x)); }
  };
  std::vector<Side> sides;
  std::vector<double> stops;
  for (const OlGeLoop& loop : loops) {
    for (std::size_t i = 0; i < loop.size(); ++i) {
      const OlGePoint2d &a = loop[i], &b = loop[(i + 1) % loop.size()];
      stops.push_back(a.x);
      if (a.x != b.x) sides.push_back(a.x < b.x ? Side{a, b, 1} : Side{b, a, -1});
    }
  }
  std::ranges::sort(sides, {}, [](const Side& side) { return side.left.x; });
  for (auto a = sides.begin(); a != sides.end(); ++a) {
    for (auto b = a + 1; b != sides.end() && b->left.x < a->right.x; ++b) {
      const double from = b->left.x, to = std::min(a->right.x, b->right.x);
      const double before = a->At(from) - b->At(from), after = a->At(to) - b->At(to);
      if (before * after < 0) stops.push_back(from + (to - from) * before / (before - after));
    }
  }
  std::ranges::sort(stops);
  stops.erase(std::unique(stops.begin(), stops.end()), stops.end());

  double area = 0;
  std::vector<std::pair<double, int>> met;
  for (std::size_t i = 1; i < stops.size(); ++i) {
    const double x = (stops[i - 1] + stops[i]) / 2;
    met.clear();
    for (const Side& side : sides) {
      if (side.left.x <= x && x < side.right.x) met.emplace_back(side.At(x), side.turns);
    }
    std::sort(met.begin(), met.end());
    int winding = 0;
    for (std::size_t k = 1; k < met.size(); ++k) {
      winding += met[k - 1].second;
      if (rule == OlGeRegion::Positive ? winding > 0 : winding != 0)
        area += (met[k].first - met[k - 1].first) * (stops[i] - stops[i - 1]);
    }
  }
  return area;
}
