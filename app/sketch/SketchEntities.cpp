#include "app/sketch/SketchEntities.h"

#include "app/drafting/Figure.h"

#include <algorithm>
#include <numbers>

std::vector<OlGePoint3d> SketchCurve::Points() const {
  std::vector<OlGePoint3d> points;
  for (std::size_t i = 0; i < on.size(); ++i) {
    const auto* point = On<SketchPoint>(i);
    if (!point) return {};
    points.push_back(point->at);
  }
  const std::size_t needed = kind == Arc ? 3 : kind == Circle ? 1 : 2;
  return points.size() < needed ? std::vector<OlGePoint3d>() : points;
}

// Inside, from neighbour to neighbour; the ends are not bent.
std::vector<OlGeVector3d> SketchCurve::Tangents() const {
  const std::vector<OlGePoint3d> p = Points();
  if (kind != Spline || p.empty()) return {};
  const std::size_t last = p.size() - 1;
  std::vector<OlGeVector3d> tangents(p.size(), p[1] - p[0]);
  if (last == 1) return tangents;
  for (std::size_t i = 1; i < last; ++i) tangents[i] = (p[i + 1] - p[i - 1]) / 2;
  tangents[0] = (p[1] - p[0]) * 1.5 - tangents[1] / 2;
  tangents[last] = (p[last] - p[last - 1]) * 1.5 - tangents[last - 1] / 2;
  return tangents;
}

static std::vector<OlGePoint3d> SampleSpline(const std::vector<OlGePoint3d>& p, const std::vector<OlGeVector3d>& d) {
  constexpr int c_stepsInASpan = 16;
  std::vector<OlGePoint3d> samples{p.front()};
  for (std::size_t i = 1; i < p.size(); ++i)
    for (int step = 1; step <= c_stepsInASpan; ++step) {
      const double t = double(step) / c_stepsInASpan, rest = 1 - t;
      samples.push_back(p[i - 1] + (p[i] - p[i - 1]) * (t * t * (3 - 2 * t)) +
                        (d[i - 1] * rest - d[i] * t) * (t * rest));
    }
  return samples;
}

static std::vector<OlGePoint3d> SampleOn(const SketchCurve& curve, const std::vector<OlGePoint3d>& p) {
  constexpr double c_turn = 2 * std::numbers::pi;
  const OlGeVector3d normal = Unit(curve.normal);
  switch (curve.kind) {
    case SketchCurve::Line:
      return p;
    case SketchCurve::Arc: {
      const OlGeVector3d u = p[1] - p[0], v = normal.crossProduct(u), end = p[2] - p[0];
      return SampleArc(p[0], u, v, 0, SweepFrom(0, std::atan2(end.dotProduct(v), end.dotProduct(u))));
    }
    case SketchCurve::Circle: {
      const OlGeVector3d other =
          normal.isParallelTo(OlGeVector3d::kYAxis) ? OlGeVector3d::kZAxis : OlGeVector3d::kYAxis;
      const OlGeVector3d u = Unit(other.crossProduct(normal)) * curve.radius;
      return SampleArc(p[0], u, normal.crossProduct(u), 0, c_turn);
    }
    case SketchCurve::Ellipse:
      return SampleArc(p[0], p[1] - p[0], Unit(normal.crossProduct(p[1] - p[0])) * curve.radius, 0, c_turn);
    case SketchCurve::Spline:
      return SampleSpline(p, curve.Tangents());
  }
  return {};
}

std::vector<OlGePoint3d> SketchCurve::Sample() const {
  std::vector<OlGePoint3d> samples = Points();
  if (!samples.empty()) samples = SampleOn(*this, samples);
  if (std::ranges::all_of(samples, [&](const OlGePoint3d& point) { return point == samples.front(); })) return {};
  return samples;
}
