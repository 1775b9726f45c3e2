#include "host/geometry/OlGePlane.h"

#include "host/geometry/OlGeCurve3d.h"

#include <algorithm>

void OlGePlane::set(const OlGePoint3d& origin, const OlGeVector3d& normal) {
  m_origin = origin;
  m_normal = normal;
  m_normal.normalize();
}

void OlGePlane::getCoordSystem(OlGePoint3d& origin, OlGeVector3d& u, OlGeVector3d& v) const {
  // The change of reference lies close to the z axis, where no common normal comes to lie on either side of it.
  constexpr double c_nearZ = 1.0 / 64;
  const bool nearZ = std::abs(m_normal.x) < c_nearZ && std::abs(m_normal.y) < c_nearZ;
  origin = m_origin;
  u = (nearZ ? OlGeVector3d::kYAxis : OlGeVector3d::kZAxis).crossProduct(m_normal).normalize();
  v = m_normal.crossProduct(u);
}

OlGePlane& OlGePlane::transformBy(const OlGeMatrix3d& matrix) {
  // By the transposed inverse: what lay in front stays in front, also under mirroring and uneven scales.
  const OlGeMatrix3d back = matrix.inverse();
  const auto along = [&](int i) { return back(0, i) * m_normal.x + back(1, i) * m_normal.y + back(2, i) * m_normal.z; };
  set(matrix * m_origin, {along(0), along(1), along(2)});
  return *this;
}

bool OlGePlane::intersectWith(const OlGePlane& plane, OlGeLine3d& line) const {
  const OlGeVector3d direction = m_normal.crossProduct(plane.m_normal);
  if (direction.isZeroLength()) return false;
  const double offset = plane.signedDistanceTo(m_origin) / direction.dotProduct(direction);
  line = OlGeLine3d(m_origin - direction.crossProduct(m_normal) * offset, direction / direction.length());
  return true;
}

bool OlGePlane::intersectWith(const OlGeLine3d& line, OlGePoint3d& point) const {
  const double approach = line.direction().dotProduct(m_normal);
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
    const double slack = tol.equalPoint() / edge.length();
    return part >= -slack && part <= 1 + slack;
  };
  if (!within(inside.crossProduct(m_edge2).dotProduct(normal) / square, m_edge1) ||
      !within(m_edge1.crossProduct(inside).dotProduct(normal) / square, m_edge2))
    return false;
  point = hit;
  return true;
}

OlGeClipBoundary2d::OlGeClipBoundary2d(const OlGePoint2d& a, const OlGePoint2d& b)
    : m_min{std::min(a.x, b.x), std::min(a.y, b.y)}, m_max{std::max(a.x, b.x), std::max(a.y, b.y)} {}

namespace {

// What of the polygon lies on the inner side of one edge of the rectangle: `side` 1 keeps what is above the limit, -1
// what is below. Says whether anything was cut off.
bool ClipSide(std::vector<OlGePoint2d>& polygon, double OlGePoint2d::*across, double OlGePoint2d::*along, double limit,
              int side) {
  const auto outside = [&](const OlGePoint2d& p) { return (p.*across - limit) * side < 0; };
  if (std::none_of(polygon.begin(), polygon.end(), outside)) return false;
  std::vector<OlGePoint2d> kept;
  for (std::size_t i = 0; i < polygon.size(); ++i) {
    const OlGePoint2d& from = polygon[i];
    const OlGePoint2d& to = polygon[(i + 1) % polygon.size()];
    if (!outside(from)) kept.push_back(from);
    if (outside(from) == outside(to)) continue;
    OlGePoint2d cut;
    cut.*across = limit;
    cut.*along = from.*along + (to.*along - from.*along) * ((limit - from.*across) / (to.*across - from.*across));
    kept.push_back(cut);
  }
  polygon = std::move(kept);
  return true;
}

}  // namespace

void OlGeClipBoundary2d::clipPolygon(std::span<const OlGePoint2d> polygon, std::vector<OlGePoint2d>& clipped,
                                     std::int32_t& condition) const {
  std::vector<OlGePoint2d> rest(polygon.begin(), polygon.end());
  bool cut = ClipSide(rest, &OlGePoint2d::x, &OlGePoint2d::y, m_min.x, 1);
  cut |= ClipSide(rest, &OlGePoint2d::x, &OlGePoint2d::y, m_max.x, -1);
  cut |= ClipSide(rest, &OlGePoint2d::y, &OlGePoint2d::x, m_min.y, 1);
  cut |= ClipSide(rest, &OlGePoint2d::y, &OlGePoint2d::x, m_max.y, -1);
  rest.erase(std::unique(rest.begin(), rest.end()), rest.end());
  while (rest.size() > 1 && rest.front() == rest.back()) rest.pop_back();
  if (rest.size() < 3) rest.clear();  // touches the rectangle at most
  condition = rest.empty() ? Outside : cut ? Clipped : Inside;
  clipped = std::move(rest);
}
