/*
 * Angle tests, normalizing and the turn from one vector onto another. The tests scale the
 * tolerance by both lengths, so it bounds the sine or cosine of the angle, and a zero vector
 * passes neither.
 */
#include "host/geometry/OlGePoint3d.h"

#include "host/geometry/OlGeMatrix3d.h"

bool OlGeVector3d::isParallelTo(const OlGeVector3d& v, const OlGeTol& tol) const {
  const double size = length() * v.length();
  return size > 0 && crossProduct(v).length() <= tol.equalVector() * size;
}

bool OlGeVector3d::isPerpendicularTo(const OlGeVector3d& v, const OlGeTol& tol) const {
  const double size = length() * v.length();
  return size > 0 && std::abs(dotProduct(v)) <= tol.equalVector() * size;
}

OlGeVector3d& OlGeVector3d::normalize(const OlGeTol& tol) {
  const double size = length();
  if (size > tol.equalVector()) *this = *this / size;
  return *this;
}

OlGeMatrix3d OlGeVector3d::rotateTo(const OlGeVector3d& to, const OlGeVector3d& axis) const {
  if (isZeroLength() || to.isZeroLength()) return {};
  OlGeVector3d about = axis;
  if (about.isZeroLength()) {
    about = crossProduct(to);
    // The cross product of parallel vectors gives no usable axis, so any perpendicular one serves.
    // From x to -x this is z, with half a turn.
    if (isParallelTo(to)) about = crossProduct(std::abs(x) < 0.5 * length() ? kXAxis : kYAxis);
  }
  about.normalize(OlGeTol(0, 0));
  // Only what lies across the axis turns.
  const OlGeVector3d from = *this - about * about.dotProduct(*this);
  // The part of the target along the axis drops out of both products, and atan2 needs no unit
  // lengths.
  return OlGeMatrix3d::rotation(std::atan2(about.dotProduct(from.crossProduct(to)), from.dotProduct(to)), about);
}
