#pragma once

#include "host/geometry/OlGeBoxTree.h"
#include "host/modeler/meshes/QMMesh.h"

#include <array>
#include <functional>

namespace QMM {

// Finds triangles of a mesh: along a ray, and from neighbour to neighbour. What it takes is made at the first request
// and kept with the mesh.
class Facets {
 public:
  static Facets& Of(MESH& mesh);
  explicit Facets(const MESH& mesh) : m_mesh(mesh) {}

  std::size_t Count() const { return m_mesh.triangles.size() / 3; }
  std::array<OlGePoint3d, 3> Corners(std::uint32_t triangle) const;
  OlGeVector3d Normal(std::uint32_t triangle) const;  // twice as long as the triangle is large

  // From either side, the nearest first.
  struct Hit {
    double distance;  // in lengths of the direction
    std::uint32_t triangle;
  };
  std::vector<Hit> Along(const OlGePoint3d& from, const OlGeVector3d& direction);

  // The seeds, and all that can be reached from them over common sides, where `passes(from, to)` lets it. Sorted.
  using Passes = std::function<bool(std::uint32_t, std::uint32_t)>;
  std::vector<std::uint32_t> Spread(std::span<const std::uint32_t> seeds, const Passes& passes);

  // Sides without a neighbour, and those where the surface bends by more than the angle, in radians. Two indices each.
  std::vector<std::uint32_t> SharpSides(double angle);
  bool BendsMoreThan(double angle, std::uint32_t triangle, std::uint32_t other) const;

 private:
  template <class F>
  void ForEachBeyond(std::uint32_t triangle, std::uint32_t side, F f);
  bool HasCollapsed(std::uint32_t triangle) const;
  void ListAroundPoints();

  const MESH& m_mesh;
  OlGeBoxTree m_tree;
  std::vector<std::uint32_t> m_around, m_firstAround;  // the triangles at each point, one point after the other
};

}  // namespace QMM
