/*
 * Turns the curves of a sketch into points that can be drawn as a chain of chords. Sample fetches
 * the defining points and passes them to SampleOn, which treats each kind in its own way; splines
 * get tangents first and are then sampled span by span. Missing points or a curve without length
 * lead to an empty result, not to a partial one.
 */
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
  // Callers index the result without checking its size, so too few points count as none.
  const std::size_t needed = kind == Arc ? 3 : kind == Circle ? 1 : 2;
  return points.size() < needed ? std::vector<OlGePoint3d>() : points;
}

// Inside, from neighbour to neighbour; the ends are not bent.
std::vector<OlGeVector3d> SketchCurve::Tangents() const {
  const std::vector<OlGePoint3d> p = Points();
  if (kind != Spline || p.empty()) return {};
  const std::size_t last = p.size() - 1;
  std::vector<OlGeVector3d> tangents(p.size(), p[1] - p[0]);
  // Two points make a straight line: both tangents are the chord.
  if (last == 1) return tangents;
  for (std::size_t i = 1; i < last; ++i) tangents[i] = (p[i + 1] - p[i - 1]) / 2;
  // Chosen so that the second derivative is zero at the end. For (0, 0), (1, 1), (2, 0) the middle
  // tangent is (1, 0) and the first (1.5, 1.5) - (0.5, 0) = (1, 1.5).
  tangents[0] = (p[1] - p[0]) * 1.5 - tangents[1] / 2;
  tangents[last] = (p[last] - p[last - 1]) * 1.5 - tangents[last - 1] / 2;
  return tangents;
}

constexpr int c_fewestPieces = 16;  // from one of its points to the next

// As many as an arc has for the same bend. Of the span's second derivative, the largest is at one of its ends.
static int PiecesOf(const OlGeVector3d& chord, const OlGeVector3d& from, const OlGeVector3d& to, std::size_t spans) {
  // A chord over 1/n of the span departs from it by at most bend / (8 n²), which is solved for n
  // below. With many spans the minimum of 16 outweighs the cap.
  const double bend = std::max((chord * 6 - from * 4 - to * 2).length(), (chord * 6 - from * 2 - to * 4).length());
  const double most = c_mostChords / static_cast<double>(spans);
  return static_cast<int>(std::max<double>(c_fewestPieces, std::min(std::sqrt(bend / (8 * c_sag)), most)));
}

static std::vector<OlGePoint3d> SampleSpline(const std::vector<OlGePoint3d>& p, const std::vector<OlGeVector3d>& d,
                                             bool evenly) {
  // Each span adds its end but not its start, so joints are not doubled. With even sampling, point
  // i is at index 16 * i.
  std::vector<OlGePoint3d> samples{p.front()};
  for (std::size_t i = 1; i < p.size(); ++i) {
    const OlGeVector3d chord = p[i] - p[i - 1];
    const int pieces = evenly ? c_fewestPieces : PiecesOf(chord, d[i - 1], d[i], p.size() - 1);
    for (int piece = 1; piece <= pieces; ++piece) {
      const double t = double(piece) / pieces, rest = 1 - t;
      samples.push_back(p[i - 1] + chord * (t * t * (3 - 2 * t)) + (d[i - 1] * rest - d[i] * t) * (t * rest));
    }
  }
  return samples;
}

static std::vector<OlGePoint3d> SampleOn(const SketchCurve& curve, const std::vector<OlGePoint3d>& p, bool evenly) {
  constexpr double c_turn = 2 * std::numbers::pi;
  const OlGeVector3d normal = Unit(curve.normal);
  switch (curve.kind) {
    case SketchCurve::Line:
      return p;
    case SketchCurve::Arc: {
      // Only the direction of the end point counts; the radius is that of the start.
      const OlGeVector3d u = p[1] - p[0], v = normal.crossProduct(u), end = p[2] - p[0];
      return SampleArc(p[0], u, v, 0, SweepFrom(0, std::atan2(end.dotProduct(v), end.dotProduct(u))));
    }
    case SketchCurve::Circle: {
      // Any vector not parallel to the normal will do; for a normal along z the circle starts on
      // the x axis.
      const OlGeVector3d other =
          normal.isParallelTo(OlGeVector3d::kYAxis) ? OlGeVector3d::kZAxis : OlGeVector3d::kYAxis;
      const OlGeVector3d u = Unit(other.crossProduct(normal)) * curve.radius;
      return SampleArc(p[0], u, normal.crossProduct(u), 0, c_turn);
    }
    case SketchCurve::Ellipse:
      return SampleArc(p[0], p[1] - p[0], Unit(normal.crossProduct(p[1] - p[0])) * curve.radius, 0, c_turn);
    case SketchCurve::Spline:
      return SampleSpline(p, curve.Tangents(), evenly);
  }
  return {};
}

std::vector<OlGePoint3d> SketchCurve::Sample(bool evenly) const {
  std::vector<OlGePoint3d> samples = Points();
  if (!samples.empty()) samples = SampleOn(*this, samples, evenly);
  // Also true for an empty list, before front() would be touched.
  if (std::ranges::all_of(samples, [&](const OlGePoint3d& point) { return point == samples.front(); })) return {};
  return samples;
}
