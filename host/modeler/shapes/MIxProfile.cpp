/*
 * Decides whether a recipe's outline, holes and stud describe a body that can be built. The checks
 * build on each other: a polygon must be simple and counter-clockwise before hole positions are
 * judged against it, because the search for walls reads a side's direction as lower or upper.
 * Whatever comes nearer than c_gap counts as touching and is refused. Nothing is repaired; the
 * answer is only yes or no.
 */
#include "host/modeler/shapes/MIxProfile.h"

#include "host/geometry/OlGeSide2d.h"
#include "host/modeler/shapes/MIxRecipe.h"

#include <algorithm>
#include <cmath>

namespace {

using Polygon = std::span<const OlGePoint2d>;

// Everything is compared with everything, also when a document is loaded.
constexpr std::size_t c_mostCorners = 4096, c_mostHoles = 256;
constexpr double c_gap = MIxRecipe::c_smallest;  // what is nearer than this touches

// The last side leads back to the first corner. This returns the corner itself, not a copy, since
// IsSimple compares addresses.
const OlGePoint2d& EndOf(Polygon polygon, std::size_t side) {
  return polygon[side + 1 < polygon.size() ? side + 1 : 0];
}
double Cross(const OlGeVector2d& a, const OlGeVector2d& b) { return a.x * b.y - a.y * b.x; }
double Length(const OlGeVector2d& v) { return std::sqrt(v.x * v.x + v.y * v.y); }

bool IsInReach(const OlGePoint2d& p) {
  return std::abs(p.x) < MIxRecipe::c_largest && std::abs(p.y) < MIxRecipe::c_largest;  // false for NaN
}

// Whether the line through a and b runs between c and d, clear of both.
bool Separates(const OlGePoint2d& a, const OlGePoint2d& b, const OlGePoint2d& c, const OlGePoint2d& d) {
  // Cross divided by the length of the line is the distance from it, positive on the left, so the
  // margin is half a gap.
  const auto [right, left] = std::minmax({Cross(b - a, c - a), Cross(b - a, d - a)});
  const double margin = Length(b - a) * c_gap / 2;
  return right < -margin && left > margin;
}

bool IsSimple(Polygon polygon) {
  // Comes first, as the loops below are quadratic and need finite numbers.
  if (polygon.size() < 3 || polygon.size() > c_mostCorners || !std::ranges::all_of(polygon, IsInReach)) return false;
  for (std::size_t side = 0; side < polygon.size(); ++side) {
    const OlGePoint2d &a = polygon[side], &b = EndOf(polygon, side);
    const double left = std::min(a.x, b.x) - c_gap, right = std::max(a.x, b.x) + c_gap;
    for (std::size_t other = 0; other < polygon.size(); ++other) {
      const OlGePoint2d &c = polygon[other], &d = EndOf(polygon, other);
      if (other == side || std::max(c.x, d.x) < left || std::min(c.x, d.x) > right) continue;
      // The end of this side is also the start of the next and may touch it. Every other corner
      // must keep its distance, which also catches repeated corners and sides that fold back.
      if (&c != &b && DistanceToSide(c, a, b) <= c_gap) return false;
      // Long sides can cross with all corners far apart, so each must also be tested for splitting
      // the other.
      if (Separates(a, b, c, d) && Separates(c, d, a, b)) return false;
    }
  }
  return !MIxIsClockwise(polygon);
}

bool CanBeTurned(Polygon profile) {
  for (std::size_t side = 0; side < profile.size(); ++side) {
    const OlGePoint2d &a = profile[side], &b = EndOf(profile, side);
    if (a.x != 0 && !MIxRecipe::IsLength(a.x)) return false;
    // Corners lie exactly on the axis or a proper length away, and a side may reach the axis only
    // at a right angle: (0,0) to (5,0) passes, (0,5) to (5,0) would end in a tip and fails.
    if ((a.x == 0) != (b.x == 0) && !MIxIsLevel(a, b)) return false;
  }
  return IsSimple(profile);
}

bool Encloses(Polygon polygon, const MIxHole& hole) {
  const OlGePoint2d& p = hole.centre;
  bool isInside = false;
  for (std::size_t side = 0; side < polygon.size(); ++side) {
    const OlGePoint2d &a = polygon[side], &b = EndOf(polygon, side);
    // Also keeps the centre off the border, where the count of crossings below would be uncertain.
    if (DistanceToSide(p, a, b) <= hole.radius + c_gap) return false;
    // Counts sides to the right of the centre; an odd number means inside. The first half of the
    // test rules out level sides, so the division never meets zero.
    if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + (b.x - a.x) * (p.y - a.y) / (b.y - a.y)) isInside = !isInside;
  }
  return isInside;
}

bool AreApart(std::span<const MIxHole> holes) {
  if (holes.size() > c_mostHoles) return false;
  for (std::size_t i = 0; i < holes.size(); ++i) {
    if (!IsInReach(holes[i].centre) || !MIxRecipe::IsLength(holes[i].radius)) return false;
    for (const MIxHole& other : holes.first(i))
      if (Length(holes[i].centre - other.centre) <= holes[i].radius + other.radius + c_gap) return false;
  }
  return true;
}

bool StandsOnTheFace(std::vector<OlGePoint2d> stud) {
  // The stud starts on the face and ends on the axis; the added origin closes it. (3,0), (3,5),
  // (0,5) becomes a rectangle. The list must not be empty, which the caller checks.
  if (stud.front().y != 0 || stud.back().x != 0) return false;
  if (std::any_of(stud.begin() + 1, stud.end(), [](const OlGePoint2d& p) { return p.y <= c_gap; })) return false;
  stud.push_back({0, 0});
  return CanBeTurned(stud);
}

}  // namespace

bool MIxExtrusion::IsPossible() const {
  if (!MIxRecipe::IsLength(height) || !IsSimple(outline) || (!stud.empty() && !StandsOnTheFace(stud))) return false;
  std::vector<MIxHole> onTop = holes;
  // The stud's foot is treated as one more hole at the origin, so it must fit inside the outline
  // and clear of the real holes.
  if (!stud.empty()) onTop.push_back({{0, 0}, stud.front().x});

  const auto fits = [&](const MIxHole& hole) { return Encloses(outline, hole); };
  const auto fitsAcross = [&](const MIxHole& hole) {
    const double x = hole.centre.x, z = hole.centre.y;
    const auto meets = [&](const MIxHole& other) {
      // A cross hole runs through the whole depth, so only x matters: radius 2 at x = 10 and
      // radius 1 at x = 13 already touch.
      return std::abs(other.centre.x - x) <= other.radius + hole.radius + c_gap;
    };
    return std::min(z, height - z) > hole.radius + c_gap && MIxWallAt(outline, x, hole.radius) &&
           std::ranges::none_of(holes, meets);
  };
  return AreApart(onTop) && AreApart(crossHoles) && std::ranges::all_of(onTop, fits) &&
         std::ranges::all_of(crossHoles, fitsAcross);
}

bool MIxRevolution::IsPossible() const {
  return CanBeTurned(profile) && AreApart(holes) && std::ranges::all_of(holes, [&](const MIxHole& hole) {
           // The distance from the axis serves as x in the profile. A side from 0 to 10 carries a
           // hole of radius 1 at distance 3, but not at 0.5, where it would reach past the axis.
           return MIxWallAt(profile, Length(hole.centre - OlGePoint2d()), hole.radius).has_value();
         });
}

std::optional<MIxWall> MIxWallAt(std::span<const OlGePoint2d> polygon, double x, double radius) {
  const double from = x - radius - c_gap, to = x + radius + c_gap;
  MIxWall wall{-1, -1};
  for (std::int32_t side = 0; side < std::ssize(polygon); ++side) {
    const OlGePoint2d &a = polygon[side], &b = EndOf(polygon, side);
    const auto [left, right] = std::minmax(a.x, b.x);
    if (right < from || left > to) continue;
    std::int32_t& met = a.x < b.x ? wall.lower : wall.upper;
    // Of the sides in range there may be one lower and one upper, each level and wider than the
    // hole. In the rectangle (0,0), (10,0), (10,4), (0,4), x = 5 with radius 1 gives sides 0 and
    // 2. An upright side in range fails because it spans nothing.
    if (met >= 0 || !MIxIsLevel(a, b) || left >= from || right <= to) return {};
    met = side;
  }
  return wall.lower >= 0 && wall.upper >= 0 ? std::optional(wall) : std::nullopt;
}

bool MIxIsLevel(const OlGePoint2d& a, const OlGePoint2d& b) { return std::abs(a.y - b.y) <= c_gap; }

bool MIxIsClockwise(std::span<const OlGePoint2d> polygon) {
  double area = 0;
  // Sums twice the signed area as a fan from the first corner; fewer than three corners give zero,
  // which is not clockwise.
  for (std::size_t i = 2; i < polygon.size(); ++i) area += Cross(polygon[i - 1] - polygon[0], polygon[i] - polygon[0]);
  return area < 0;
}
