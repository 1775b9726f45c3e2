/*
 * Answers two kinds of question about a mesh's triangles: which ones a ray meets, and which ones
 * can be reached across shared sides. The object hangs on its mesh and builds its helpers on
 * demand: the first ray query fills the box tree, the first neighbour query the lists of triangles
 * around points. Both refer to triangles by their number in the mesh and hold good only while its
 * points and triangles stay unchanged. Collapsed triangles keep their numbers but take part in
 * neither.
 */
#include "host/modeler/meshes/QMFacets.h"

#include "host/geometry/OlGeSlabs.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <optional>
#include <unordered_set>

namespace QMM {
namespace {

bool RayMeets(const BBox& box, const OlGePoint3d& from, const OlGeVector3d& direction, double margin) {
  return OlGeLineMeetsBox(box, margin, from, direction, std::numeric_limits<double>::infinity());
}

// The triangle counts as a hair larger, or a ray might slip between two.
std::optional<double> DistanceTo(const std::array<OlGePoint3d, 3>& corners, const OlGePoint3d& from,
                                 const OlGeVector3d& direction) {
  constexpr double c_hair = 1e-9;
  // Solves from + distance * direction = corners[0] + u * ab + v * ac. For corners (0,0,0),
  // (1,0,0), (0,1,0), a ray from (0.25,0.25,2) along (0,0,-1) gives det 1, u and v 0.25 and
  // distance 2. A negative det means the ray comes from the other side, which counts too; zero
  // means that it runs parallel to the triangle.
  const OlGeVector3d ab = corners[1] - corners[0], ac = corners[2] - corners[0], offset = from - corners[0];
  const OlGeVector3d p = direction.crossProduct(ac), q = offset.crossProduct(ab);
  const double det = ab.dotProduct(p);
  if (det == 0) return {};
  const double u = offset.dotProduct(p) / det, v = direction.dotProduct(q) / det, distance = ac.dotProduct(q) / det;
  if (u >= -c_hair && v >= -c_hair && u + v <= 1 + c_hair && distance >= 0) return distance;
  return {};
}

}  // namespace

Facets& Facets::Of(MESH& mesh) {
  // The new object refers back to the mesh that holds it, so the mesh must stay in place. As this
  // writes to the mesh, callers take turns on it.
  if (!mesh.facets) mesh.facets = std::make_shared<Facets>(mesh);
  return *mesh.facets;
}

std::array<OlGePoint3d, 3> Facets::Corners(std::uint32_t triangle) const {
  const std::uint32_t* corner = &m_mesh.triangles[3 * std::size_t{triangle}];
  return {m_mesh.points[corner[0]], m_mesh.points[corner[1]], m_mesh.points[corner[2]]};
}

OlGeVector3d Facets::Normal(std::uint32_t triangle) const {
  const auto [a, b, c] = Corners(triangle);
  return (b - a).crossProduct(c - a);
}

bool Facets::HasCollapsed(std::uint32_t triangle) const {
  // Two corners are enough: welding turns a triangle with any two equal corners into (0, 0, 0) or
  // drops it.
  return m_mesh.triangles[3 * std::size_t{triangle}] == m_mesh.triangles[3 * std::size_t{triangle} + 1];
}

std::vector<Facets::Hit> Facets::Along(const OlGePoint3d& from, const OlGeVector3d& direction) {
  // A collapsed triangle still takes its place here, with a box that was never extended, so the
  // tree's numbers remain those of the mesh.
  if (m_tree.IsEmpty())
    m_tree = OlGeBoxTree(Count(), [&](std::uint32_t triangle) {
      BBox box;
      if (!HasCollapsed(triangle))
        for (const OlGePoint3d& corner : Corners(triangle)) box.Extend(corner);
      return box;
    });

  std::vector<Hit> hits;
  // The margin grows with the mesh, so that rounding does not lose a flat box; DistanceTo then
  // decides exactly.
  m_tree.ForEachReached([&](const BBox& box) { return RayMeets(box, from, direction, 1e-9 * m_mesh.size); },
                        [&](std::uint32_t triangle) {
                          if (const std::optional<double> distance = DistanceTo(Corners(triangle), from, direction))
                            hits.push_back({*distance, triangle});
                        });
  // A ray through a common side can hit both triangles at one distance; the number settles their
  // order.
  std::ranges::sort(hits, {}, [](const Hit& hit) { return std::pair(hit.distance, hit.triangle); });
  return hits;
}

// --- Neighbours ------------------------------------------------------------------------------------------------------

void Facets::ListAroundPoints() {
  const auto forEachCorner = [&](auto f) {
    for (std::uint32_t triangle = 0; triangle < Count(); ++triangle)
      for (std::size_t k = 0; k < 3 && !HasCollapsed(triangle); ++k) f(m_mesh.triangles[3 * triangle + k], triangle);
  };
  // Counts per point become ends, and filling backwards turns the ends into starts. Counts 2, 1, 3
  // and the spare 0 sum to 2, 3, 6, 6 and finish as 0, 2, 3, 6, so the entry after a point is
  // where its list stops, for the last point too.
  m_firstAround.assign(m_mesh.points.size() + 1, 0);
  forEachCorner([&](std::uint32_t point, std::uint32_t) { ++m_firstAround[point]; });
  std::partial_sum(m_firstAround.begin(), m_firstAround.end(), m_firstAround.begin());
  m_around.resize(m_firstAround.back());
  forEachCorner([&](std::uint32_t point, std::uint32_t triangle) { m_around[--m_firstAround[point]] = triangle; });
}

// Calls f(other) for the other triangles that have the side from that corner to the next.
template <class F>
void Facets::ForEachBeyond(std::uint32_t triangle, std::uint32_t side, F f) {
  if (m_firstAround.empty()) ListAroundPoints();
  if (HasCollapsed(triangle)) return;
  const std::span<const std::uint32_t> all = m_mesh.triangles;
  const auto countAt = [&](std::uint32_t point) { return m_firstAround[point + 1] - m_firstAround[point]; };
  std::uint32_t a = all[3 * triangle + side], b = all[3 * triangle + (side + 1) % 3];
  if (countAt(a) > countAt(b)) std::swap(a, b);  // a is not the tip of a fan
  // Looks through the shorter of the two lists. Direction does not matter, so a neighbour that
  // faces the other way is found, and a side shared by three triangles yields two others.
  for (const std::uint32_t other : std::span(m_around).subspan(m_firstAround[a], countAt(a)))
    if (other != triangle && std::ranges::count(all.subspan(3 * std::size_t{other}, 3), b)) f(other);
}

std::vector<std::uint32_t> Facets::Spread(std::span<const std::uint32_t> seeds, const Passes& passes) {
  std::unordered_set<std::uint32_t> isReached(seeds.begin(), seeds.end());
  std::vector<std::uint32_t> reached(isReached.begin(), isReached.end());
  // Goes by index because the list grows while it is walked, which also moves its elements. Seeds
  // are taken without asking `passes`; a triangle refused from one neighbour may still be let in
  // from another.
  for (std::size_t i = 0; i < reached.size(); ++i)
    for (std::uint32_t side = 0, from = reached[i]; side < 3; ++side)
      ForEachBeyond(from, side, [&](std::uint32_t to) {
        if (isReached.contains(to) || !passes(from, to)) return;
        isReached.insert(to);
        reached.push_back(to);
      });
  std::ranges::sort(reached);
  return reached;
}

bool Facets::BendsMoreThan(double angle, std::uint32_t triangle, std::uint32_t other) const {
  const OlGeVector3d a = Normal(triangle), b = Normal(other);
  // The cosine falls as the angle grows: normals 45 degrees apart give 0.71, less than 0.87 for a
  // limit of 30. Multiplying by the lengths avoids a division, and a triangle without area never
  // counts as bent.
  return a.dotProduct(b) < std::cos(angle) * a.length() * b.length();
}

std::vector<std::uint32_t> Facets::SharpSides(double angle) {
  std::vector<std::uint32_t> sides;
  for (std::uint32_t triangle = 0; triangle < Count(); ++triangle)
    for (std::uint32_t side = 0; side < 3 && !HasCollapsed(triangle); ++side) {
      bool isBorder = true, isSharp = false;
      ForEachBeyond(triangle, side, [&](std::uint32_t other) {
        isBorder = false;
        // Only the lower-numbered triangle reports a bend, so two neighbours do not both list
        // their common side.
        isSharp = isSharp || (other > triangle && BendsMoreThan(angle, triangle, other));
      });
      if (!isBorder && !isSharp) continue;
      sides.push_back(m_mesh.triangles[3 * triangle + side]);
      sides.push_back(m_mesh.triangles[3 * triangle + (side + 1) % 3]);
    }
  return sides;
}

}  // namespace QMM
