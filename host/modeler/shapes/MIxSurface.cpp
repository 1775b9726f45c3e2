#include "host/modeler/shapes/MIxSurface.h"

#include "host/geometry/OlGePlane.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

double Turn(double y, double x) {  // from 0 to 2 pi
  const double angle = std::atan2(y, x);
  return angle < 0 ? angle + 2 * std::numbers::pi : angle;
}

// A pole has no normal of its own; it takes that of a point a little inside.
OlGePoint2d Inside(const OlGePoint2d& uv, double share = 1e-6) {
  return {uv.x * (1 - 2 * share) + share, uv.y * (1 - 2 * share) + share};
}

OlGeVector3d AnyAcross(const OlGeVector3d& direction) {
  OlGePoint3d unused;
  OlGeVector3d u, v;
  if (direction.length() > 0) OlGePlane({}, direction).getCoordSystem(unused, u, v);
  return direction.length() > 0 ? u : OlGeVector3d::kZAxis;
}

}  // namespace

OlGeVector3d MIxReachOfCircle(const OlGeVector3d& u, const OlGeVector3d& v) {
  return {std::hypot(u.x, v.x), std::hypot(u.y, v.y), std::hypot(u.z, v.z)};
}

OlGeVector3d MIxSurface::NormalOf(const Point& point) const {
  const OlGeVector3d cross = point.du.crossProduct(point.dv);
  const double length = cross.length();
  if (length <= 1e-9 * point.du.length() * point.dv.length() || length == 0) return {};
  return cross * ((IsLeftHanded() ? -1 : 1) / length);
}

OlGeVector3d MIxSurface::NormalAt(const OlGePoint2d& uv, const Point& there) const {
  OlGeVector3d normal = NormalOf(there);
  for (const double share : {1e-6, 1e-4, 1e-2, 0.5})  // near a border that folds back there may be none either
    if (normal.length() == 0) normal = NormalOf(At(Inside(uv, share)));
  return normal.length() > 0 ? normal : AnyAcross(there.du);
}

MIxSurface::Curvatures MIxSurface::CurvaturesAt(const OlGePoint2d& uv) const {
  Point p = At(uv);
  OlGeVector3d normal = NormalOf(p);
  if (normal.length() == 0) {
    p = At(Inside(uv));
    normal = NormalOf(p);
  }
  // In an orthonormal tangent basis (s, t) the second fundamental form is a symmetric matrix; its eigenvalues are the
  // principal curvatures.
  const double su = p.du.length();
  if (su == 0 || normal.length() == 0) return {{}, 0, 0};
  const OlGeVector3d s = p.du / su, t = normal.crossProduct(s);
  const double vs = p.dv.dotProduct(s), vt = p.dv.dotProduct(t);
  const double uu = -p.duu.dotProduct(normal), uv2 = -p.duv.dotProduct(normal), vv = -p.dvv.dotProduct(normal);
  const double ss = uu / (su * su);
  const double st = (uv2 / su - vs * ss) / vt;
  const double tt = (vv - 2 * vs * vt * st - vs * vs * ss) / (vt * vt);
  const double mean = (ss + tt) / 2, spread = std::hypot((ss - tt) / 2, st);
  const double angle = std::atan2(2 * st, ss - tt) / 2;
  return {s * std::cos(angle) + t * std::sin(angle), mean + spread, mean - spread};
}

MIxSurface::Point MIxPlane::At(const OlGePoint2d& uv) const {
  return {m_origin + m_x * uv.x + m_y * uv.y, m_x, m_y, {}, {}, {}};
}

OlGePoint2d MIxPlane::ParamOf(const OlGePoint3d& point) const {
  const OlGeVector3d offset = point - m_origin;
  return {offset.dotProduct(m_x), offset.dotProduct(m_y)};
}

MIxSurface::Point MIxCone::At(const OlGePoint2d& uv) const {
  const OlGeVector3d out = m_frame.Around(uv.y), along = m_frame.z.crossProduct(out);
  const double radius = m_radius + m_growth * uv.x;
  return {m_frame.origin + m_frame.z * (m_height * uv.x) + out * radius,
          m_frame.z * m_height + out * m_growth,
          along * radius,
          {},
          along * m_growth,
          out * -radius};
}

OlGePoint2d MIxCone::ParamOf(const OlGePoint3d& point) const {
  const OlGeVector3d offset = point - m_frame.origin;
  const double x = offset.dotProduct(m_frame.x), y = offset.dotProduct(m_frame.y), z = offset.dotProduct(m_frame.z);
  // Along the slanting line through (radius, 0) and (radius + growth, height).
  const double u =
      ((std::hypot(x, y) - m_radius) * m_growth + z * m_height) / (m_growth * m_growth + m_height * m_height);
  return {u, Turn(y, x)};
}

MIxSurface::Point MIxTorus::At(const OlGePoint2d& uv) const {
  const OlGeVector3d out = m_frame.Around(uv.x), along = m_frame.z.crossProduct(out);
  const double c = std::cos(uv.y), s = std::sin(uv.y);
  const OlGeVector3d fromTube = out * c + m_frame.z * s, aroundTube = m_frame.z * c - out * s;
  const double radius = m_ring + m_tube * c;
  return {m_frame.origin + out * m_ring + fromTube * m_tube,
          along * radius,
          aroundTube * m_tube,
          out * -radius,
          along * (-m_tube * s),
          fromTube * -m_tube};
}

OlGePoint2d MIxTorus::ParamOf(const OlGePoint3d& point) const {
  const OlGeVector3d offset = point - m_frame.origin;
  const double x = offset.dotProduct(m_frame.x), y = offset.dotProduct(m_frame.y), z = offset.dotProduct(m_frame.z);
  const double out = std::hypot(x, y) - m_ring;
  return {Turn(y, x), IsSphere() ? std::atan2(z, out) : Turn(z, out)};
}

void MIxTorus::ExtendBox(BBox& box) const {
  const OlGeVector3d reach = MIxReachOfCircle(m_frame.x, m_frame.y) * m_ring + OlGeVector3d(m_tube, m_tube, m_tube);
  box.Extend(BBox(m_frame.origin - reach, m_frame.origin + reach));
}

namespace {

// Weights of a cubic's control points, for its value and first two derivatives.
struct Bernstein {
  double value[4], first[4], second[4];

  explicit Bernstein(double t) {
    const double s = 1 - t;
    const double v[] = {s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t};
    const double f[] = {-3 * s * s, 3 * s * s - 6 * s * t, 6 * s * t - 3 * t * t, 3 * t * t};
    const double g[] = {6 * s, 6 * t - 12 * s, 6 * s - 12 * t, 6 * t};
    std::copy_n(v, 4, value);
    std::copy_n(f, 4, first);
    std::copy_n(g, 4, second);
  }
};

}  // namespace

namespace {

// Finds how strongly a patch bends, on a grid. Near corners where more or fewer than four quads meet the normal may
// turn quickly; the grid gets finer there, as long as the patch may bend more between its points than at them.
class BendSearch {
 public:
  explicit BendSearch(const MIxPatch& patch) : m_patch(patch) {
    Look grid[c_cells + 1][c_cells + 1];
    for (int i = 0; i <= c_cells; ++i)
      for (int j = 0; j <= c_cells; ++j) grid[i][j] = LookAt({double(i) / c_cells, double(j) / c_cells});
    for (int i = 0; i < c_cells; ++i)
      for (int j = 0; j < c_cells; ++j)
        Search({double(i) / c_cells, double(j) / c_cells}, 1.0 / c_cells,
               {grid[i][j], grid[i + 1][j], grid[i][j + 1], grid[i + 1][j + 1]}, c_finer);
  }

  static constexpr int c_cells = 4, c_finer = 4;  // each way, and how often they may be halved
  double bend = 0;
  BBox box;

 private:
  struct Look {
    OlGeVector3d normal;
    double most = 0;  // that the patch would bend if the normal lay worst
  };

  Look LookAt(const OlGePoint2d& uv) {
    const MIxSurface::Point p = m_patch.At(uv);
    const OlGeVector3d normal = m_patch.NormalAt(uv, p);
    const auto along = [&](const OlGeVector3d& derivative) { return std::abs(derivative.dotProduct(normal)); };
    bend = std::max(bend, along(p.duu) + 2 * along(p.duv) + along(p.dvv));
    box.Extend(p.position);
    return {normal, p.duu.length() + 2 * p.duv.length() + p.dvv.length()};
  }

  // In a cell from that corner on. Its corners are given row by row.
  void Search(const OlGePoint2d& corner, double size, const std::array<Look, 4>& corners, int finer) {
    double most = 0, turn = 0;
    for (const Look& look : corners) {
      most = std::max(most, look.most);
      for (const Look& other : corners) turn = std::max(turn, (look.normal - other.normal).length());
    }
    const double possible = most * std::min(turn, 1.0);
    if (possible <= bend) return;
    if (finer == 0) {
      bend = possible;
      return;
    }
    const double half = size / 2;
    const auto at = [&](int i, int j) { return OlGePoint2d{corner.x + i * half, corner.y + j * half}; };
    const Look low = LookAt(at(1, 0)), left = LookAt(at(0, 1)), middle = LookAt(at(1, 1)), right = LookAt(at(2, 1)),
               high = LookAt(at(1, 2));
    Search(at(0, 0), half, {corners[0], low, left, middle}, finer - 1);
    Search(at(1, 0), half, {low, corners[1], middle, right}, finer - 1);
    Search(at(0, 1), half, {left, middle, corners[2], high}, finer - 1);
    Search(at(1, 1), half, {middle, right, high, corners[3]}, finer - 1);
  }

  const MIxPatch& m_patch;
};

}  // namespace

MIxPatch::MIxPatch(const Net& net) : m_net(net) {
  const BendSearch found(*this);
  m_bend = 1.25 * found.bend;  // the derivatives change little between the points of the grid
  const double bulge = m_bend / (8 * BendSearch::c_cells * BendSearch::c_cells);
  const OlGeVector3d margin(bulge, bulge, bulge);
  m_box = BBox(found.box.min - margin, found.box.max + margin);
}

MIxSurface::Point MIxPatch::At(const OlGePoint2d& uv) const {
  const Bernstein u(uv.x), v(uv.y);
  Point p;
  for (int i = 0; i < 4; ++i) {
    OlGeVector3d value, first, second;
    for (int j = 0; j < 4; ++j) {
      const OlGeVector3d control = m_net[i][j].asVector();
      value += control * v.value[j];
      first += control * v.first[j];
      second += control * v.second[j];
    }
    p.position = p.position + value * u.value[i];
    p.du += value * u.first[i];
    p.duu += value * u.second[i];
    p.dv += first * u.value[i];
    p.duv += first * u.first[i];
    p.dvv += second * u.value[i];
  }
  return p;
}

OlGePoint2d MIxPatch::ParamOf(const OlGePoint3d& point) const {
  constexpr int c_grid = 8;
  OlGePoint2d best;
  double nearest = BBox::c_far;
  for (int i = 0; i <= c_grid; ++i)
    for (int j = 0; j <= c_grid; ++j) {
      const OlGePoint2d uv{double(i) / c_grid, double(j) / c_grid};
      const double distance = At(uv).position.distanceTo(point);
      if (distance < nearest) nearest = distance, best = uv;
    }
  // Newton on the squared distance, kept to the patch. At its border the full step may lead away; then one along it is
  // taken.
  for (int step = 0; step < 20; ++step) {
    const Point p = At(best);
    const OlGeVector3d offset = p.position - point;
    const double gu = offset.dotProduct(p.du), gv = offset.dotProduct(p.dv);
    double huu = p.du.dotProduct(p.du) + offset.dotProduct(p.duu);
    double huv = p.du.dotProduct(p.dv) + offset.dotProduct(p.duv);
    double hvv = p.dv.dotProduct(p.dv) + offset.dotProduct(p.dvv);
    double determinant = huu * hvv - huv * huv;
    if (huu <= 0 || determinant <= 0) {  // not convex here: without the second derivatives it is
      huu = p.du.dotProduct(p.du), huv = p.du.dotProduct(p.dv), hvv = p.dv.dotProduct(p.dv);
      determinant = huu * hvv - huv * huv;
      if (determinant <= 0) break;
    }
    const OlGeVector2d steps[] = {
        {(hvv * gu - huv * gv) / determinant, (huu * gv - huv * gu) / determinant}, {gu / huu, 0}, {0, gv / hvv}};
    const bool isNearer = std::any_of(std::begin(steps), std::end(steps), [&](const OlGeVector2d& way) {
      const OlGePoint2d next{std::clamp(best.x - way.x, 0.0, 1.0), std::clamp(best.y - way.y, 0.0, 1.0)};
      const double distance = At(next).position.distanceTo(point);
      if (distance >= nearest) return false;
      nearest = distance, best = next;
      return true;
    });
    if (!isNearer) break;
  }
  return best;
}
