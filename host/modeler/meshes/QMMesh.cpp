#include "host/modeler/meshes/QMMesh.h"

#include "host/geometry/BBox.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace QMM {
namespace {

bool IsFinite(const OlGePoint3d& point) { return std::isfinite(point.x + point.y + point.z); }

// Points by the cubes they lie in. A cube is much larger than the distance asked for, so most look-ups take one.
class PointGrid {
 public:
  PointGrid(std::span<const OlGePoint3d> points, double distance)  // may be 0 or infinite
      : m_points(points), m_distance(std::clamp(distance, 1e-100, 1e100)), m_next(points.size(), c_none) {
    BBox box;
    for (const OlGePoint3d& point : points)
      if (IsFinite(point)) box.Extend(point);
    // Flat sides often lie at round coordinates; the shift from the box keeps them off the cubes' sides. But counting
    // begins near zero: seen from a stray point far away, all others would lie in one cube.
    const auto originAt = [&](double least) { return std::fmod(least - 0.37 * m_cube, m_cube); };
    m_origin = {originAt(box.min.x), originAt(box.min.y), originAt(box.min.z)};
    m_cubes.resize(std::bit_ceil(2 * points.size() + 1));
  }

  // An entered point within the distance, or c_none.
  std::uint32_t Find(const OlGePoint3d& p) const {
    const OlGeVector3d reach(m_distance, m_distance, m_distance);
    const Place ends[] = {PlaceOf(p - reach), PlaceOf(p + reach)};  // the same cube, or the next one, each way
    for (int x = 0; x <= (ends[0].x < ends[1].x); ++x)
      for (int y = 0; y <= (ends[0].y < ends[1].y); ++y)
        for (int z = 0; z <= (ends[0].z < ends[1].z); ++z)
          for (std::uint32_t i = m_cubes[SlotOf({ends[x].x, ends[y].y, ends[z].z})].first; i != c_none; i = m_next[i])
            if (m_points[i].distanceTo(p) <= m_distance) return i;
    return c_none;
  }

  void Enter(std::uint32_t index) {
    const Place place = PlaceOf(m_points[index]);
    Cube& cube = m_cubes[SlotOf(place)];
    cube.key = place.Key();
    m_next[index] = cube.first;
    cube.first = index;
  }

  static constexpr std::uint32_t c_none = ~0u;

 private:
  struct Place {
    double x, y, z;  // whole numbers, of any size
    std::uint64_t Key() const {
      std::uint64_t key = 0;
      for (const double number : {x, y, z}) {
        key = (key ^ std::bit_cast<std::uint64_t>(number)) * 0x9e3779b97f4a7c15ull;
        key ^= key >> 32;
      }
      return key;
    }
  };
  struct Cube {
    std::uint64_t key = 0;
    std::uint32_t first = c_none;
  };

  Place PlaceOf(const OlGePoint3d& p) const {
    const OlGeVector3d offset = (p - m_origin) / m_cube;
    return {std::floor(offset.x), std::floor(offset.y), std::floor(offset.z)};
  }
  std::size_t SlotOf(const Place& place) const {  // the cube's, or a free one
    const std::uint64_t key = place.Key();
    std::size_t slot = key;
    do slot = (slot + 1) & (m_cubes.size() - 1);
    while (m_cubes[slot].first != c_none && m_cubes[slot].key != key);
    return slot;
  }

  std::span<const OlGePoint3d> m_points;
  double m_distance, m_cube = 16 * m_distance;
  OlGePoint3d m_origin;
  std::vector<std::uint32_t> m_next;  // in the same cube
  std::vector<Cube> m_cubes;          // a hash table, at most half full
};

}  // namespace

std::vector<std::uint32_t> FindEqualPoints(std::span<const OlGePoint3d> points, double distance) {
  PointGrid grid(points, distance);
  std::vector<std::uint32_t> equal(points.size());
  for (std::uint32_t i = 0; i < points.size(); ++i) {
    equal[i] = IsFinite(points[i]) ? grid.Find(points[i]) : i;
    if (equal[i] != PointGrid::c_none) continue;
    equal[i] = i;
    grid.Enter(i);
  }
  return equal;
}

void ReplacePoints(MESH& mesh, std::span<const std::uint32_t> replacement) {
  constexpr std::uint32_t c_unused = ~0u;
  std::vector<std::uint32_t> numbers(mesh.points.size(), c_unused);
  std::vector<OlGePoint3d> points;
  std::size_t kept = 0;
  for (std::size_t i = 0; i + 2 < mesh.triangles.size(); i += 3) {
    std::uint32_t corners[3];
    for (int k = 0; k < 3; ++k) corners[k] = replacement[mesh.triangles[i + k]];
    if (corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0]) continue;
    for (std::uint32_t corner : corners) {
      if (numbers[corner] == c_unused) {
        numbers[corner] = static_cast<std::uint32_t>(points.size());
        points.push_back(mesh.points[corner]);
      }
      mesh.triangles[kept++] = numbers[corner];
    }
  }
  mesh.triangles.resize(kept);
  mesh.points = std::move(points);
  mesh.facets = nullptr;
}

std::vector<std::uint32_t> FindOpenPoints(const MESH& mesh) {
  // Each side under its lower point first: neighbours end up side by side.
  std::vector<std::uint64_t> sides;
  sides.reserve(mesh.triangles.size());
  for (std::size_t i = 0; i < mesh.triangles.size(); ++i) {
    const auto [low, high] = std::minmax(mesh.triangles[i], mesh.triangles[i % 3 == 2 ? i - 2 : i + 1]);
    if (low != high) sides.push_back(std::uint64_t{low} << 32 | high);
  }
  std::sort(sides.begin(), sides.end());
  std::vector<std::uint32_t> open;
  for (auto side = sides.begin(); side != sides.end();) {
    const auto next = std::find_if(side, sides.end(), [&](std::uint64_t other) { return other != *side; });
    if ((next - side) % 2)
      open.insert(open.end(), {static_cast<std::uint32_t>(*side >> 32), static_cast<std::uint32_t>(*side)});
    side = next;
  }
  std::sort(open.begin(), open.end());
  open.erase(std::unique(open.begin(), open.end()), open.end());
  return open;
}

}  // namespace QMM
