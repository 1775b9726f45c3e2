/*
 * Moves planes and intersects them with lines and with each other. The infinite plane relies on
 * the unit normal that set establishes, so signed distances are true lengths. The bounded one
 * keeps its edges at full length and divides by the squared area instead. A failed intersection
 * leaves the output argument as it was.
 */
#include "host/geometry/OlGePlane.h"

#include "host/geometry/OlGeCurve3d.h"

void OlGePlane::set(const OlGePoint3d& origin, const OlGeVector3d& normal) {
  m_origin = origin;
  m_normal = normal;
  // The normal must be longer than the vector tolerance: normalize leaves a shorter one as it is,
  // and distances would then be scaled.
  m_normal.normalize();
}

void OlGePlane::getCoordSystem(OlGePoint3d& origin, OlGeVector3d& u, OlGeVector3d& v) const {
  // The change of reference lies close to the z axis, where no common normal comes to lie on either side of it.
  constexpr double c_nearZ = 1.0 / 64;
  const bool nearZ = std::abs(m_normal.x) < c_nearZ && std::abs(m_normal.y) < c_nearZ;
  origin = m_origin;
  u = (nearZ ? OlGeVector3d::kYAxis : OlGeVector3d::kZAxis).crossProduct(m_normal).normalize();
  // Already of unit length, as both factors are and stand at right angles. A normal along z gives
  // u = x and v = y.
  v = m_normal.crossProduct(u);
}

OlGePlane& OlGePlane::transformBy(const OlGeMatrix3d& matrix) {
  // By the transposed inverse: what lay in front stays in front, also under mirroring and uneven scales.
  const OlGeMatrix3d back = matrix.inverse();
  // Column i of the inverse with the normal. Doubling x turns a normal along (1, 1, 0) into one
  // along (0.5, 1, 0), and set brings it back to unit length.
  const auto along = [&](int i) { return back(0, i) * m_normal.x + back(1, i) * m_normal.y + back(2, i) * m_normal.z; };
  set(matrix * m_origin, {along(0), along(1), along(2)});
  return *this;
}

bool OlGePlane::intersectWith(const OlGePlane& plane, OlGeLine3d& line) const {
  const OlGeVector3d direction = m_normal.crossProduct(plane.m_normal);
  if (direction.isZeroLength()) return false;
  // The step direction x m_normal stays in this plane and changes the distance to the other by the
  // squared length of direction. From the origin of z = 0 to the plane x = 2 the offset is -2,
  // which leads to (2, 0, 0).
  const double offset = plane.signedDistanceTo(m_origin) / direction.dotProduct(direction);
  line = OlGeLine3d(m_origin - direction.crossProduct(m_normal) * offset, direction / direction.length());
  return true;
}

bool OlGePlane::intersectWith(const OlGeLine3d& line, OlGePoint3d& point) const {
  const double approach = line.direction().dotProduct(m_normal);
  // A zero direction is not perpendicular to anything by isPerpendicularTo, so the exact test is
  // what prevents a division by zero.
  if (approach == 0 || line.direction().isPerpendicularTo(m_normal)) return false;
  point = line.evalPoint(-signedDistanceTo(line.pointOnLine()) / approach);
  return true;
}

void OlGeBoundedPlane::set(const OlGePoint3d& origin, const OlGeVector3d& edge1, const OlGeVector3d& edge2) {
  m_origin = origin;
  m_edge1 = edge1;
  m_edge2 = edge2;
}

bool OlGeBoundedPlane::intersectWith(const OlGeLine3d& line, OlGePoint3d& point, const OlGeTol& tol) const {
  const OlGeVector3d normal = m_edge1.crossProduct(m_edge2);
  const double square = normal.dotProduct(normal);
  const double approach = line.direction().dotProduct(normal);
  if (square == 0 || approach == 0 || line.direction().isPerpendicularTo(normal, tol)) return false;
  const OlGePoint3d hit = line.evalPoint((m_origin - line.pointOnLine()).dotProduct(normal) / approach);
  const OlGeVector3d inside = hit - m_origin;
  const auto within = [&](double part, const OlGeVector3d& edge) {
    // The tolerance is a distance but part is a share of the edge: 0.01 on an edge of length 10
    // allows -0.001 to 1.001.
    const double slack = tol.equalPoint() / edge.length();
    return part >= -slack && part <= 1 + slack;
  };
  // With inside = s * edge1 + t * edge2, the first product comes to s and the second to t, also
  // where the edges are not perpendicular.
  if (!within(inside.crossProduct(m_edge2).dotProduct(normal) / square, m_edge1) ||
      !within(m_edge1.crossProduct(inside).dotProduct(normal) / square, m_edge2))
    return false;
  point = hit;
  return true;
}
