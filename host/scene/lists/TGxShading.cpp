#include "host/scene/lists/TGxShading.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

namespace {

constexpr std::uint32_t c_none = ~0u;
constexpr double c_cosOfSharp = 0.82;  // 35 degrees

struct BareTriangles {
  // Longer for larger triangles; no numbers where a corner has none, or an index beyond the points.
  OlGeVector3d NormalOf(std::size_t triangle) const {
    const std::uint32_t* corners = &indices[3 * triangle];
    if (std::max({corners[0], corners[1], corners[2]}) >= points.size()) return {NAN, NAN, NAN};
    const OlGePoint3d a = points[corners[0]], b = points[corners[1]], c = points[corners[2]];
    return (b - a).crossProduct(c - a);
  }

  GRxDrawTarget::Points points;
  GRxDrawTarget::Indices indices;
  GRxDrawTarget::TexCoords texCoords;  // one for each index, or none
};

// What the triangles around a point face together, which is all that most points need.
struct PointNormal {
  bool IsNew() const { return first == GRxVector3f(); }
  void Add(const OlGeVector3d& normal, double lengthSquared) {
    // Where all are within half of a sharp angle of the first, no two have a sharp edge.
    constexpr double c_cosSquared = (1 + c_cosOfSharp) / 2 + 1e-6;  // `first` is rounded
    const double along = normal.dotProduct(first);
    if (IsNew()) first = GRxVector3f(normal / std::sqrt(lengthSquared));
    else if (along <= 0 || along * along < c_cosSquared * lengthSquared) mayBeDivided = true;
    sum += normal;
  }

  OlGeVector3d sum;
  GRxVector3f first;  // of length 1
  bool mayBeDivided = false;
};

// The corners of triangles at one point. Each gets the sum of those normals that are within a sharp angle of its own,
// and once more of those around that sum: so a smooth surface has one normal there, sharp edges divide it, and around
// the tip of a cone the normals turn with the triangles.
class CornersAtPoint {
 public:
  struct Corner {
    std::uint32_t normal;    // in `normals`
    std::uint32_t index;     // in the indices of the mesh
    std::uint64_t texCoord;  // its bits, which have an order even where they are no numbers
    OlGeVector3d facing;

    std::pair<std::uint32_t, std::uint64_t> Vertex() const { return {normal, texCoord}; }
  };

  void Add(std::uint32_t index, const OlGeVector3d& facing, const GRxTexCoord2& texCoord) {
    all.push_back({0, index, std::bit_cast<std::uint64_t>(texCoord), facing});
  }

  // Leaves those of one vertex side by side.
  void Shade() {
    constexpr std::size_t c_mostDirections = 256;  // each is held against each, and a fan may have thousands at its tip
    for (int steps = 32; FindDirections(steps) > c_mostDirections;) steps /= 2;
    normals.clear();
    for (const Direction& direction : m_directions) normals.emplace_back(Unit(SumAround(SumAround(direction.unit))));
    for (Corner& corner : all)
      corner.normal = static_cast<std::uint32_t>(std::ranges::find(normals, normals[corner.normal]) - normals.begin());
    std::ranges::sort(all, {}, &Corner::Vertex);
  }

  std::vector<Corner> all;
  std::vector<GRxVector3f> normals;

 private:
  struct Direction {
    OlGeVector3d sum, unit;
  };

  static OlGeVector3d Unit(const OlGeVector3d& v) { return v * (1 / v.length()); }

  // Triangles count as one where their unit normals round to the same number of steps along each axis.
  std::size_t FindDirections(int steps) {
    for (Corner& corner : all) {
      const OlGeVector3d unit = Unit(corner.facing);
      corner.normal = 0;
      for (const double along : {unit.x, unit.y, unit.z})
        corner.normal = 128 * corner.normal + static_cast<std::uint32_t>((along + 1) * steps + 0.5);
    }
    std::ranges::sort(all, {}, [](const Corner& corner) { return std::uint64_t{corner.normal} << 32 | corner.index; });
    m_directions.clear();
    std::uint32_t last = c_none;
    for (Corner& corner : all) {
      if (std::exchange(last, corner.normal) != corner.normal) m_directions.emplace_back();
      m_directions.back().sum += corner.facing;
      corner.normal = static_cast<std::uint32_t>(m_directions.size() - 1);
    }
    for (Direction& direction : m_directions) direction.unit = Unit(direction.sum);
    return m_directions.size();
  }

  OlGeVector3d SumAround(const OlGeVector3d& middle) const {
    const double least = c_cosOfSharp * middle.length();
    OlGeVector3d sum;
    for (const Direction& direction : m_directions)
      if (direction.unit.dotProduct(middle) >= least) sum += direction.sum;
    return sum;
  }

  std::vector<Direction> m_directions;
};

// Gives further vertices to the points that need them.
void Divide(const BareTriangles& mesh, const std::vector<PointNormal>& atPoints, TGxShading& shading) {
  shading.vertices.assign(mesh.points.begin(), mesh.points.end());
  shading.indices.assign(mesh.indices.size(), c_none);

  // The corners at a point as a chain, without triangles that face nowhere.
  std::vector<std::uint32_t> first(mesh.points.size(), c_none), next(mesh.indices.size(), c_none);
  for (std::size_t triangle = mesh.indices.size() / 3; triangle-- > 0;) {
    const OlGeVector3d normal = mesh.NormalOf(triangle);
    const double lengthSquared = normal.dotProduct(normal);
    if (!std::isfinite(lengthSquared)) continue;
    for (std::size_t i = 3 * triangle; i < 3 * triangle + 3; ++i) {
      const std::uint32_t point = shading.indices[i] = mesh.indices[i];
      if (lengthSquared > 0 && atPoints[point].mayBeDivided)
        next[i] = std::exchange(first[point], static_cast<std::uint32_t>(i));
    }
  }

  CornersAtPoint corners;
  for (std::size_t point = 0; point < mesh.points.size(); ++point) {
    if (first[point] == c_none) continue;
    corners.all.clear();
    for (std::uint32_t i = first[point]; i != c_none; i = next[i])
      corners.Add(i, mesh.NormalOf(i / 3), mesh.texCoords.empty() ? GRxTexCoord2() : mesh.texCoords[i]);
    corners.Shade();

    std::size_t vertex = point;
    auto last = corners.all[0].Vertex();
    for (const CornersAtPoint::Corner& corner : corners.all) {
      if (std::exchange(last, corner.Vertex()) != corner.Vertex()) {
        vertex = shading.vertices.size();
        shading.vertices.push_back(mesh.points[point]);
        shading.normals.emplace_back();
        if (!mesh.texCoords.empty()) shading.texCoords.emplace_back();
      }
      shading.indices[corner.index] = static_cast<std::uint32_t>(vertex);
      shading.normals[vertex] = corners.normals[corner.normal];
      if (!mesh.texCoords.empty()) shading.texCoords[vertex] = mesh.texCoords[corner.index];
    }
  }
}

}  // namespace

TGxShading::TGxShading(GRxDrawTarget::Points points, GRxDrawTarget::Indices triangles,
                       GRxDrawTarget::TexCoords ofCorners) {
  const bool isTextured = ofCorners.size() >= triangles.size();
  const BareTriangles mesh{points, triangles, isTextured ? ofCorners : GRxDrawTarget::TexCoords()};
  if (isTextured) texCoords.resize(points.size());
  std::vector<PointNormal> atPoints(points.size());
  bool mayBeDivided = false;
  for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
    const OlGeVector3d normal = mesh.NormalOf(i / 3);
    const double lengthSquared = normal.dotProduct(normal);
    if (!std::isfinite(lengthSquared) || lengthSquared == 0) continue;
    for (std::size_t k = i; k < i + 3; ++k) {
      PointNormal& at = atPoints[triangles[k]];
      if (isTextured && at.IsNew()) texCoords[triangles[k]] = ofCorners[k];
      if (isTextured && texCoords[triangles[k]] != ofCorners[k]) at.mayBeDivided = true;
      at.Add(normal, lengthSquared);
      mayBeDivided |= at.mayBeDivided;
    }
  }
  normals.reserve(points.size());
  for (PointNormal& at : atPoints) normals.emplace_back(at.sum.normalize(OlGeTol(0, 0)));

  if (!mayBeDivided) return;
  Divide(mesh, atPoints, *this);
  if (vertices.size() == points.size()) vertices = {}, indices = {};
  vertices.shrink_to_fit();
  normals.shrink_to_fit();
  texCoords.shrink_to_fit();
}
