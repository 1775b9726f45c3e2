#include "host/scene/lists/TGxShading.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr std::uint32_t c_none = ~0u;
constexpr double c_cosOfSharp = 0.82;  // 35 degrees

// The first vertices are the points themselves; further ones hang on these.
class Vertices {
 public:
  struct Vertex {
    OlGeVector3d sum;  // of the normals around it; large triangles count more
    GRxTexCoord2 texCoord;
    std::uint32_t point = c_none;  // while no triangle has it
    std::uint32_t next = c_none;   // of the same point
  };

  explicit Vertices(std::size_t points) : all(points) {}

  // The point's vertex for a triangle with that normal.
  std::uint32_t Take(std::uint32_t point, const OlGeVector3d& normal, const GRxTexCoord2& texCoord) {
    constexpr int c_mostToTry = 16;  // the tip of a fan may have thousands
    if (all[point].point == c_none) {
      all[point] = {normal, texCoord, point};
      return point;
    }
    std::uint32_t at = point;
    for (int tried = 0; at != c_none && tried < c_mostToTry; ++tried, at = all[at].next) {
      if (all[at].texCoord != texCoord || IsSharp(all[at].sum, normal)) continue;
      all[at].sum += normal;
      return at;
    }
    all.push_back({normal, texCoord, point, all[point].next});
    return all[point].next = static_cast<std::uint32_t>(all.size() - 1);
  }

  std::vector<Vertex> all;

 private:
  static bool IsSharp(const OlGeVector3d& a, const OlGeVector3d& b) {
    return a.dotProduct(b) < c_cosOfSharp * std::sqrt(a.dotProduct(a) * b.dotProduct(b));
  }
};

}  // namespace

TGxShading::TGxShading(GRxDrawTarget::Points points, GRxDrawTarget::Indices triangles,
                       GRxDrawTarget::TexCoords ofCorners) {
  const bool isTextured = ofCorners.size() >= triangles.size();
  Vertices made(points.size());
  indices.assign(triangles.size(), c_none);
  for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
    if (std::max({triangles[i], triangles[i + 1], triangles[i + 2]}) >= points.size()) continue;
    const OlGePoint3d a = points[triangles[i]], b = points[triangles[i + 1]], c = points[triangles[i + 2]];
    const OlGeVector3d normal = (b - a).crossProduct(c - a);
    if (!std::isfinite(normal.x + normal.y + normal.z)) continue;
    for (std::size_t k = i; k < i + 3; ++k)
      indices[k] = made.Take(triangles[k], normal, isTextured ? ofCorners[k] : GRxTexCoord2());
  }

  normals.reserve(made.all.size());
  for (Vertices::Vertex& vertex : made.all) normals.emplace_back(vertex.sum.normalize(OlGeTol(0, 0)));
  if (isTextured)
    for (const Vertices::Vertex& vertex : made.all) texCoords.push_back(vertex.texCoord);
  if (made.all.size() == points.size()) {
    indices = std::vector<std::uint32_t>();
    return;
  }
  vertices.reserve(made.all.size());
  vertices.assign(points.begin(), points.end());
  for (std::size_t i = points.size(); i < made.all.size(); ++i) vertices.push_back(points[made.all[i].point]);
}
