/*
 * Evaluates, transforms and intersects lines and arcs, and finds how many equal steps of the
 * parameter keep a drawn curve within given limits. An arc is carried by two axis vectors that may
 * differ in length and need not be perpendicular, so a matrix is simply applied to each. The step
 * counts of line segments and arcs end in WholeSegments, which keeps them between 1 and
 * c_maxSegments.
 */
#include "host/geometry/OlGeCurve3d.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double c_pi = std::numbers::pi;
constexpr double c_maxSegments = 1 << 20;  // limits far below what can be seen must not exhaust the memory

std::int32_t WholeSegments(double count) {
  if (std::isnan(count)) return 1;  // of a curve so large that its measures overflow
  // The small deduction stops rounding errors from adding a step: 4.0000000001 gives 4, but 4.1
  // gives 5. Clamping before the cast keeps the number within the integer's range.
  return static_cast<std::int32_t>(std::ceil(std::clamp(count - 1e-9, 1.0, c_maxSegments)));
}

}  // namespace

void OlGeLinearEnt3d::transformBy(const OlGeMatrix3d& matrix) {
  m_point.transformBy(matrix);
  m_direction.transformBy(matrix);
}

OlGePoint3d OlGeLine3d::closestPointTo(const OlGePoint3d& point) const {
  const double square = m_direction.dotProduct(m_direction);
  // A direction of length 0 would mean dividing by zero; such a line is just its point.
  return square > 0 ? evalPoint((point - m_point).dotProduct(m_direction) / square) : m_point;
}

bool OlGeLine3d::intersectWith(const OlGeLine3d& line, OlGePoint3d& point, const OlGeTol& tol) const {
  const OlGeVector3d across = m_direction.crossProduct(line.m_direction);
  const double square = across.dotProduct(across);
  if (square == 0 || m_direction.isParallelTo(line.m_direction, tol)) return false;
  const OlGeVector3d between = line.m_point - m_point;
  // Both parameters belong to the places where the lines come closest, so the two points are the
  // ends of the shortest link between them.
  const OlGePoint3d here = evalPoint(between.crossProduct(line.m_direction).dotProduct(across) / square);
  const OlGePoint3d there = line.evalPoint(between.crossProduct(m_direction).dotProduct(across) / square);
  if (!here.isEqualTo(there, tol)) return false;
  point = here + (there - here) * 0.5;
  return true;
}

std::int32_t OlGeLineSeg3d::segmentsFor(double, double, double maxLength) const {
  return maxLength > 0 ? WholeSegments(m_direction.length() / maxLength) : 1;
}

OlGeCircArc3d::OlGeCircArc3d(const OlGePoint3d& a, const OlGePoint3d& b, const OlGePoint3d& c, bool fullCircle)
    : m_centre(b), m_startAngle(0), m_endAngle(2 * c_pi) {
  const OlGeVector3d ab = b - a, ac = c - a;
  const OlGeVector3d normal = ab.crossProduct(ac);  // seen against it, the points follow each other anticlockwise
  const double square = normal.dotProduct(normal);
  if (square == 0 || ab.isParallelTo(ac)) return;
  // The centre of the circle through the points: (0,0), (2,0) and (0,2) give a normal of length 4
  // and the centre (1,1).
  m_centre =
      a + (normal.crossProduct(ab) * ac.dotProduct(ac) + ac.crossProduct(normal) * ab.dotProduct(ab)) / (2 * square);
  m_u = a - m_centre;
  m_v = normal.crossProduct(m_u) / std::sqrt(square);
  if (fullCircle) return;
  m_endAngle = std::atan2((c - m_centre).dotProduct(m_v), (c - m_centre).dotProduct(m_u));
  // The arc must run on over the second point, so a negative angle goes the long way round: in the
  // example above -90 degrees becomes 270, with the second point at 90.
  if (m_endAngle < 0) m_endAngle += 2 * c_pi;
}

void OlGeCircArc3d::transformBy(const OlGeMatrix3d& matrix) {
  m_centre.transformBy(matrix);
  m_u.transformBy(matrix);
  m_v.transformBy(matrix);
}

OlGePoint3d OlGeCircArc3d::evalPoint(double t) const {
  const double angle = m_startAngle + (m_endAngle - m_startAngle) * t;
  return m_centre + m_u * std::cos(angle) + m_v * std::sin(angle);
}

std::int32_t OlGeCircArc3d::segmentsFor(double chordTolerance, double maxAngleDegrees, double maxLength) const {
  const double uu = m_u.dotProduct(m_u), vv = m_v.dotProduct(m_v), uv = m_u.dotProduct(m_v);
  // The axis vectors may be skewed by a transform, so the true half axes of the ellipse are worked
  // out from their products: squares 9 and 1 with product 0 give a spread of 8 and the half axes 3
  // and 1.
  const double spread = std::hypot(uu - vv, 2 * uv);
  const double longAxis = std::sqrt((uu + vv + spread) / 2);
  const double shortAxis = std::sqrt(std::max(0.0, (uu + vv - spread) / 2));
  // At its ends an ellipse turns faster than the parameter, by the ratio of the axes; a flat one is cut off at 100.
  const double turn = longAxis > 0 ? std::max(shortAxis / longAxis, 0.01) : 1;
  return ArcSegments(longAxis, m_endAngle - m_startAngle, chordTolerance, maxAngleDegrees * turn, maxLength);
}

std::int32_t ArcSegments(double radius, double angle, double chordTolerance, double maxAngleDegrees, double maxLength) {
  double step = c_pi / 2;
  if (maxAngleDegrees > 0) step = std::min(step, maxAngleDegrees * c_pi / 180);
  if (radius > 0) {
    // A chord over the angle s strays from the arc by 2 * radius * sin²(s / 4), solved here for s.
    // Radius 1 and tolerance 0.01 allow about 0.283, so a full circle takes 23 steps.
    if (chordTolerance > 0)
      step = std::min(step, 4 * std::asin(std::sqrt(std::min(1.0, chordTolerance / (2 * radius)))));
    if (maxLength > 0) step = std::min(step, maxLength / radius);
  }
  return WholeSegments(std::abs(angle) / step);
}
