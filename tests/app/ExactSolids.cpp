/*
 * Works out from formulas which edges and outlines of simple solids an eye can see, as something
 * to hold a view against. ExactCurves takes the curves of each solid from CurvesOf, brings samples
 * of them into the eye's frame, and sends a ray from each towards the eye, which looks down the z
 * axis; Meets tells whether a solid is in its way. VisibleInk turns the samples that may be seen
 * into strokes, and Ink::IsNear then finds whether a point lies on one. ExactSolid::Make builds
 * the same solids for the modeller, so its shapes have to lie exactly where Meets and CurvesOf put
 * them.
 */
#include "tests/app/ExactSolids.h"

#include "app/model/Places.h"
#include "host/modeler/bodies/MIxMake.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>

namespace {

constexpr double c_skin = 1e-7;  // solids are this much smaller to a ray, so that one along a face passes

// Of a ray's length.
struct Stretch {
  double from, to;

  Stretch operator&(const Stretch& other) const { return {std::max(from, other.from), std::min(to, other.to)}; }
  bool IsSome() const { return to > from; }
};
// As an intersection, c_nothing leaves nothing of any stretch. Its start at the far end matters as
// well: as the hole of a box without one, it begins behind every ray, so that Meets finds material
// before it.
constexpr Stretch c_all{-1e9, 1e9}, c_nothing{1e9, 1e9};

Stretch InSlab(double start, double step, double thickness) {
  // A ray parallel to the slab does not enter or leave it, and the division below would fail.
  if (std::abs(step) < 1e-12) return start > c_skin && start < thickness - c_skin ? c_all : c_nothing;
  const double a = (c_skin - start) / step, b = (thickness - c_skin - start) / step;
  // A ray that runs downwards meets the far side first. From 3 with a step of -1, a slab of
  // thickness 1 gives 3 and 2, which has to become 2 to 3.
  return {std::min(a, b), std::max(a, b)};
}

// Solves a * t * t + 2 * b * t + c = 0 for where the ray is one radius from the centre. From 5
// below a ball of radius 1, a = 1, b = -5 and c = 24, which gives 4 to 6. With z left out of both
// vectors the ball becomes an endless cylinder, and a ray along its axis has no step at all: then
// only c tells inside from outside.
Stretch InBall(const OlGeVector3d& start, const OlGeVector3d& step, double radius) {
  const double a = step.dotProduct(step), b = start.dotProduct(step), c = start.dotProduct(start) - radius * radius;
  if (a < 1e-20) return c < 0 ? c_all : c_nothing;
  const double root = b * b - a * c;
  return root > 0 ? Stretch{(-b - std::sqrt(root)) / a, (-b + std::sqrt(root)) / a} : c_nothing;
}

// In the solid's own frame.
bool Meets(const ExactSolid& solid, const OlGePoint3d& p, const OlGeVector3d& d, Stretch ray) {
  const OlGeVector3d size = solid.size, level(d.x, d.y, 0);
  if (solid.kind == ExactSolid::Sphere)
    return (ray & InBall(p - OlGePoint3d(0, 0, size.x), d, size.x - c_skin)).IsSome();
  ray = ray & InSlab(p.z, d.z, size.z);
  if (solid.kind == ExactSolid::Cylinder) return (ray & InBall({p.x, p.y, 0}, level, size.x - c_skin)).IsSome();
  ray = ray & InSlab(p.x, d.x, size.x) & InSlab(p.y, d.y, size.y);
  // The hole is widened by the skin, while the solid shrinks by it, so that a ray along the wall
  // passes.
  const Stretch hole =
      solid.hole > 0 ? InBall({p.x - size.x / 2, p.y - size.y / 2, 0}, level, solid.hole + c_skin) : c_nothing;
  // A ray misses the material only if its stretch within the box lies wholly within the hole. With
  // 2 to 4 in the box, a hole from 1 to 5 lets it pass, but one from 3 to 5 does not.
  return ray.IsSome() && (ray.from < hole.from || ray.to > hole.to);
}

struct Curve {
  std::function<OlGePoint3d(double)> at;  // from 0 to 1
  double length;
  double doubt = 0;  // of a silhouette: how much nearer or farther that of facets may be
};

Curve Straight(const OlGePoint3d& a, const OlGeVector3d& way) {
  return {[=](double t) { return a + way * t; }, way.length()};
}

// Both u and v are radii and must be equally long, since the length is taken from u alone.
Curve Round(const OlGePoint3d& centre, const OlGeVector3d& u, const OlGeVector3d& v) {
  return {[=](double t) {
            return centre + u * std::cos(2 * std::numbers::pi * t) + v * std::sin(2 * std::numbers::pi * t);
          },
          2 * std::numbers::pi * u.length()};
}

// The sine is that between the line and the direction of view.
Curve Silhouette(Curve curve, double sine) {
  constexpr double c_halfFacet = 0.06;
  // The flatter the line lies to the view, the more a small shift sideways moves it in depth: at a
  // sine of 0.5 the doubt is 0.12.
  curve.doubt = c_halfFacet / sine;
  return curve;
}

void AddCylinder(const OlGePoint3d& foot, double radius, double height, const OlGeVector3d& eye,
                 std::vector<Curve>& curves) {
  const OlGeVector3d up(0, 0, height);
  for (const OlGePoint3d& centre : {foot, foot + up}) curves.push_back(Round(centre, {radius, 0, 0}, {0, radius, 0}));
  // This is square to both the axis and the view, and points to where the wall turns away from the
  // eye. Its length is the sine of the angle between axis and view. Seen along the axis it
  // vanishes, and there is no outline to add.
  const OlGeVector3d side(-eye.y, eye.x, 0);
  if (side.length() > 1e-9)
    for (const double sign : {-1.0, 1.0})
      curves.push_back(Silhouette(Straight(foot + side * (sign * radius / side.length()), up), side.length()));
}

std::vector<Curve> CurvesOf(const ExactSolid& solid, const OlGeMatrix3d& fromEye) {
  // The direction towards the eye in the solid's own frame, in which all the curves are described.
  const OlGeVector3d size = solid.size, eye = fromEye * OlGeVector3d::kZAxis;
  std::vector<Curve> curves;
  if (solid.kind == ExactSolid::Sphere)
    curves.push_back(Silhouette(
        Round({0, 0, size.x}, fromEye * OlGeVector3d(size.x, 0, 0), fromEye * OlGeVector3d(0, size.x, 0)), 1));
  if (solid.kind == ExactSolid::Cylinder) AddCylinder({}, size.x, size.z, eye, curves);
  if (solid.kind != ExactSolid::Box) return curves;
  for (const double a : {0.0, 1.0})
    for (const double b : {0.0, 1.0})
      curves.insert(curves.end(), {Straight({0, a * size.y, b * size.z}, {size.x, 0, 0}),
                                   Straight({a * size.x, 0, b * size.z}, {0, size.y, 0}),
                                   Straight({a * size.x, b * size.y, 0}, {0, 0, size.z})});
  // The wall of a hole has the same circles and outlines as a cylinder of its size.
  if (solid.hole > 0) AddCylinder({size.x / 2, size.y / 2, 0}, solid.hole, size.z, eye, curves);
  return curves;
}

}  // namespace

MIxBODY ExactSolid::Make(const RSeRef<MIxPartition>& partition) const {
  // A torus whose ring has no radius is a ball, and a cone with two equal radii is a cylinder.
  if (kind == Sphere) return mix::make_torus(partition, 0, size.x, place);
  if (kind == Cylinder) return mix::make_cone(partition, size.x, size.x, size.z, place);
  const MIxBODY box = mix::make_box(partition, size, place);
  if (hole > 0) mix::set_hole(box, hole);
  return box;
}

std::vector<ExactScene> ExactScenes() {
  using enum ExactSolid::EKind;
  // A matrix on the right acts first: `At(...) * askew` turns a cylinder about its foot and then
  // moves it, whereas `askew * At(0, 0, -2)` first centres one of height 4 and so turns it about
  // its middle.
  const OlGeMatrix3d askew = OlGeMatrix3d::rotation(0.7, {1, 2, 0.5});
  return {
      {"Apart",
       {{Box, {2, 1.5, 1}, At(-2.5, -1, -0.5), 0.4},
        {Cylinder, {0.6, 0, 2.5}, At(0.7, 1, -1) * askew},
        {Sphere, {0.8, 0, 0}, At(0.4, -1.4, -0.6)}}},
      // A pin that fills its hole, turned so that the facets of the two differ; a block flush with the plate's side.
      {"Touching",
       {{Box, {3, 2, 0.6}, At(-1.5, -1, 0), 0.5},
        {Cylinder, {0.5, 0, 2}, At(0, 0, -0.6) * OlGeMatrix3d::rotation(0.1, OlGeVector3d::kZAxis)},
        {Box, {0.6, 2, 1}, At(0.9, -1, 0.6)}}},
      {"Piercing",
       {{Box, {2, 2, 1}, At(-1, -1, -0.5)},
        {Cylinder, {0.4, 0, 4}, askew * At(0, 0, -2)},
        {Sphere, {0.7, 0, 0}, At(1, 0.8, -0.4)}}},
  };
}

std::vector<OlGeMatrix3d> ExactDirections() {
  std::vector<std::pair<double, double>> angles{{0, 0},    {180, 0},      {90, 0},  {90, 90}, {90, 180},
                                                {90, 270}, {54.7356, 45}, {90, 45}, {45, 0},  {89, 1}};
  // Ten more directions follow the ten above, up to a tilt of 163 degrees. The turn runs past 360,
  // which does no harm to a rotation.
  for (int i = 1; angles.size() < 20; ++i) angles.emplace_back(16.3 * i, 137.5 * i);
  std::vector<OlGeMatrix3d> directions;
  for (const auto& [tilt, turn] : angles)
    directions.push_back(OlGeMatrix3d::rotation(-tilt * std::numbers::pi / 180, OlGeVector3d::kXAxis) *
                         OlGeMatrix3d::rotation(-turn * std::numbers::pi / 180, OlGeVector3d::kZAxis));
  return directions;
}

std::vector<ExactCurve> ExactCurves(std::span<const ExactSolid> solids, const OlGeMatrix3d& toEye, double spacing,
                                    double cutAt) {
  std::vector<OlGeMatrix3d> fromEye;
  for (const ExactSolid& solid : solids) fromEye.push_back((toEye * solid.place).inverse());
  // The ray ends at `cutAt`, so that what has been cut away hides nothing. The solid that owns the
  // point is asked too, since it may hide its own back; the skin keeps it from hiding points on
  // its near surface.
  const auto isHidden = [&](const OlGePoint3d& point) {
    for (std::size_t i = 0; i < solids.size(); ++i)
      if (Meets(solids[i], fromEye[i] * point, fromEye[i] * OlGeVector3d::kZAxis, {0, cutAt - point.z})) return true;
    return false;
  };

  std::vector<ExactCurve> curves;
  for (std::size_t i = 0; i < solids.size(); ++i)
    for (const Curve& curve : CurvesOf(solids[i], fromEye[i])) {
      const OlGeMatrix3d place = toEye * solids[i].place;
      // One chord is not enough to tell whether a curve is seen as a point. On a circle seen
      // edge-on, the point half way round may lie right behind the start, but the quarter point
      // then lies beside it.
      const OlGeVector3d halfWay = place * (curve.at(0.5) - curve.at(0)),
                         quarterWay = place * (curve.at(0.25) - curve.at(0));
      if (std::hypot(halfWay.x, halfWay.y) + std::hypot(quarterWay.x, quarterWay.y) < 1e-9) continue;
      curves.emplace_back();
      // Rounded up, so that samples are at most `spacing` apart on the curve. A curve without
      // length was skipped above, which keeps the division by `steps` sound.
      const int steps = static_cast<int>(std::ceil(curve.length / spacing));
      for (int step = 0; step <= steps; ++step) {
        const OlGePoint3d point = place * curve.at(double(step) / steps);
        const OlGeVector3d doubt(0, 0, curve.doubt);
        const bool isNearChange = isHidden(point - doubt) != isHidden(point + doubt);
        // A stretch nearer than the cut ends the current curve, and the next sample behind it
        // starts another. An empty curve may remain, which VisibleInk passes over.
        if (point.z <= cutAt) curves.back().push_back({{point.x, point.y}, isHidden(point), isNearChange});
        else if (!curves.back().empty()) curves.emplace_back();
      }
    }
  return curves;
}

bool IsInsideExactly(const ExactSolid& solid, const OlGePoint3d& point) {
  // A ray as short as the skin stands for the point itself. As Meets shrinks the solid by as much,
  // a point on the surface counts as outside.
  return Meets(solid, solid.place.inverse() * point, OlGeVector3d::kZAxis, {0, c_skin});
}

void Ink::Add(const OlGePoint2d& a, const OlGePoint2d& b) {
  const auto cell = [](double value) { return std::lround(value / c_cell); };
  // A stroke is entered in every cell within 0.1 of its bounding box, so that IsNear has to look
  // in a single cell. From 0 to 1 in x these are columns 0 to 4, since -0.4 rounds to 0 and 4.4 to
  // 4. A greater reach than 0.1 could miss strokes.
  for (long x = cell(std::min(a.x, b.x) - 0.1); x <= cell(std::max(a.x, b.x) + 0.1); ++x)
    for (long y = cell(std::min(a.y, b.y) - 0.1); y <= cell(std::max(a.y, b.y) + 0.1); ++y)
      m_cells[{x, y}].emplace_back(a, b);
}

bool Ink::IsNear(const OlGePoint2d& point, double reach) const {
  const auto cell = m_cells.find({std::lround(point.x / c_cell), std::lround(point.y / c_cell)});
  if (cell == m_cells.end()) return false;
  for (const auto& [a, b] : cell->second) {
    const double x = b.x - a.x, y = b.y - a.y, toX = point.x - a.x, toY = point.y - a.y;
    // The nearest point of the stroke, held between its ends. The lower bound of the divisor lets
    // a stroke without length count as its first point.
    const double share = std::clamp((x * toX + y * toY) / std::max(x * x + y * y, 1e-30), 0.0, 1.0);
    if (std::hypot(toX - share * x, toY - share * y) <= reach) return true;
  }
  return false;
}

Ink VisibleInk(std::span<const ExactCurve> curves) {
  // A doubtful sample counts as seen, and one such end is enough for a stroke. The ink may
  // therefore run up to one step too far, but does not stop short.
  const auto maySee = [](const ExactSample& sample) { return !sample.isHidden || sample.isNearChange; };
  Ink ink;
  for (const ExactCurve& curve : curves)
    for (std::size_t i = 1; i < curve.size(); ++i)
      if (maySee(curve[i - 1]) || maySee(curve[i])) ink.Add(curve[i - 1].point, curve[i].point);
  return ink;
}
