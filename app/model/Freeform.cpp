/*
 * Makes two shells from four-sided cells, by listing points and then four point numbers for each
 * cell. The mouse has a grid of points on top, from whose rim three rings go down the flanks;
 * OnTop, OnRim and OnFlank compute point numbers, so the points must be pushed in exactly the
 * order these assume. Edge flags for creases and symmetry follow once the body exists. The turned
 * shell joins one ring of points per profile point.
 */
#include "app/model/Freeform.h"

#include "host/modeler/bodies/MIxMake.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"

#include <cmath>
#include <numbers>

namespace {

constexpr std::int32_t c_length = 8, c_width = 6, c_rings = 3;  // cells of the cage: along, across, and down the flanks
constexpr std::int32_t c_around = 2 * (c_length + c_width);
// The number of points on top, 9 * 7 = 63, and so also the number of the first flank point.
constexpr std::int32_t c_top = (c_length + 1) * (c_width + 1);

std::int32_t OnTop(std::int32_t i, std::int32_t j) { return i * (c_width + 1) + j; }

// The n-th point round the rim of the top, counter-clockwise from the rear right.
std::int32_t OnRim(std::int32_t n) {
  // The remainder closes the ring: 28 is 0 again. The four sides take 8, 6, 8 and 6 numbers, and
  // each subtraction below leaves the position on the next side. For 22 that leaves 14, then 8,
  // and the last line gives OnTop(0, 6).
  n %= c_around;
  if (n < c_length) return OnTop(n, 0);
  if ((n -= c_length) < c_width) return OnTop(c_length, n);
  if ((n -= c_width) < c_length) return OnTop(c_length - n, c_width);
  return OnTop(0, c_width - (n - c_length));
}

std::int32_t OnFlank(std::int32_t ring, std::int32_t n) {
  // Ring 0 is the rim itself, so top and flanks share those points. Ring 2, point 5 is 63 + 28 + 5
  // = 96.
  return ring == 0 ? OnRim(n) : c_top + (ring - 1) * c_around + n % c_around;
}

OlGePoint3d TopPoint(std::int32_t i, std::int32_t j) {
  const double s = 2.0 * i / c_length - 1, t = 2.0 * j / c_width - 1;
  // The roots round the outline: at s = 1, x is 6.3 in the middle but 6.3 * sqrt(0.6) = 4.88 at
  // the corners.
  const double x = 6.3 * s * std::sqrt(1 - 0.4 * t * t), y = 3.2 * t * std::sqrt(1 - 0.4 * s * s);
  const double back = 3.9 - 1.1 * (s + 0.2) * (s + 0.2);  // highest a little behind the middle
  return {x, y * (1 - 0.1 * std::cos(2 * s)), back - 0.75 * t * t};
}

}  // namespace

TSxBODY MakeMouseShell(const RSeRef<MIxPartition>& partition) {
  std::vector<OlGePoint3d> points;
  for (std::int32_t i = 0; i <= c_length; ++i)
    for (std::int32_t j = 0; j <= c_width; ++j) points.push_back(TopPoint(i, j));
  struct Ring {
    double spread, grip, height;
  };
  for (const Ring& ring : {Ring{1.05, 0, 0.62}, Ring{1.08, 0.3, 0.3}, Ring{1.08, 0.15, 0}})
    for (std::int32_t n = 0; n < c_around; ++n) {
      // Thumb and fingers hold it at the sides, a little before the middle.
      const OlGePoint3d rim = points[OnRim(n)];
      // Strongest near x = 0.5 and far out in y, and 0 on the symmetry plane, so the grip draws in
      // the sides but not the middle of front and rear.
      const double held = std::exp(-0.22 * (rim.x - 0.5) * (rim.x - 0.5)) * std::abs(rim.y) / 3.2;
      points.push_back({rim.x * ring.spread, rim.y * (ring.spread - ring.grip * held), rim.z * ring.height});
    }

  std::vector<std::uint32_t> corners;
  const auto addQuad = [&](std::int32_t a, std::int32_t b, std::int32_t c, std::int32_t d) {
    for (const std::int32_t corner : {a, b, c, d}) corners.push_back(static_cast<std::uint32_t>(corner));
  };
  for (std::int32_t i = 0; i < c_length; ++i)
    for (std::int32_t j = 0; j < c_width; ++j)
      addQuad(OnTop(i, j), OnTop(i + 1, j), OnTop(i + 1, j + 1), OnTop(i, j + 1));
  for (std::int32_t ring = 0; ring < c_rings; ++ring)
    for (std::int32_t n = 0; n < c_around; ++n)
      addQuad(OnFlank(ring + 1, n), OnFlank(ring + 1, n + 1), OnFlank(ring, n + 1), OnFlank(ring, n));
  const MIxBODY body = mix::make_quads(partition, points, corners);

  const std::vector<MIxVERTEX> vertices = mix::get_all_vertices(body);
  const auto numberOf = [&](const MIxVERTEX& vertex) {
    // The search needs the vertices in ascending order, and its result is used as an index into
    // points, so that order must be the order of the points.
    return static_cast<std::int32_t>(std::lower_bound(vertices.begin(), vertices.end(), vertex) - vertices.begin());
  };
  for (const MIxEDGE& edge : mix::get_all_edges(body)) {
    const std::int32_t a = numberOf(mix::get_start_vertex(edge)), b = numberOf(mix::get_end_vertex(edge));
    const auto isOnFlank = [&](std::int32_t point) {
      // Accepts only the first ring below the rim, points 63 to 90. Two of them share an edge only
      // along the ring, so edges that run down the flank are not creased.
      const std::int32_t n = point - OnFlank(1, 0);
      return n >= 0 && n < c_around && points[point].x < 3.5 && std::abs(points[point].y) > 1.5;
    };
    if (isOnFlank(a) && isOnFlank(b)) mix::set_edge_flags(TSxEDGE(edge), TSxEDGE::Creased);
    // Comparing with exactly 0 works because t is exactly 0 at j = 3, and the flank points only
    // multiply that y.
    if (points[a].y == 0 && points[b].y == 0) mix::set_edge_flags(TSxEDGE(edge), TSxEDGE::OnSymmetryBorder);
  }
  return TSxBODY(body);
}

MIxBODY MakeTurnedShell(const RSeRef<MIxPartition>& partition, std::span<const OlGePoint2d> profile,
                        const OlGeMatrix3d& placement) {
  // Hides the c_around of the mouse, which is 28.
  constexpr std::uint32_t c_around = 8;
  std::vector<OlGePoint3d> points;
  std::vector<std::uint32_t> corners;
  for (const auto& [radius, height] : profile) {
    const auto ring = static_cast<std::uint32_t>(points.size());
    for (std::uint32_t i = 0; i < c_around; ++i) {
      const double angle = 2 * std::numbers::pi * i / c_around;
      points.push_back({radius * std::cos(angle), radius * std::sin(angle), height});
      const std::uint32_t next = (i + 1) % c_around;
      // The first ring starts at point 0 and has none below to join. With the second, at 8, the
      // last cell is 7, 0, 8, 15, which closes the round.
      if (ring) corners.insert(corners.end(), {ring - c_around + i, ring - c_around + next, ring + next, ring + i});
    }
  }
  return mix::make_quads(partition, points, corners, placement);
}
