#include "host/graphics/values/GRxEnhancedMeshUtils.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <unordered_map>

namespace {

constexpr int c_steps = 8191;  // of a packed direction, from the middle of a side to its edge

// What a direction is once it has been packed. Faces keep theirs packed and lines do not, yet both must agree.
OlGeVector3d AsPacked(const GRxVector3f& direction) {
  return GRxEnhancedMeshUtils::UnpackDirection(GRxEnhancedMeshUtils::PackDirection(direction));
}

// A curve from one point to another, bent in the plane of its chord and the directions given at its ends; it follows
// circles closely. Which end comes first, and which way a direction points, changes no bit of its points.
class EdgeCurve {
 public:
  EdgeCurve() = default;
  EdgeCurve(const GRxPoint3f& a, const OlGeVector3d& bendA, const GRxPoint3f& b, const OlGeVector3d& bendB) {
    m_swapped = std::tie(b.x, b.y, b.z) < std::tie(a.x, a.y, a.z);
    m_start = OlGePoint3d(m_swapped ? b : a).asVector();
    m_end = OlGePoint3d(m_swapped ? a : b).asVector();
    const OlGeVector3d chord = m_end - m_start;
    m_afterStart = m_start + Tangent(chord, m_swapped ? bendB : bendA);
    m_beforeEnd = m_end - Tangent(chord, m_swapped ? bendA : bendB);
  }

  // The i-th of the points that cut the curve into n pieces, counted from the end that was named first.
  OlGeVector3d At(std::int32_t i, std::int32_t n) const {
    const double t = static_cast<double>(m_swapped ? n - i : i) / n, s = 1 - t;
    return m_start * (s * s * s) + m_afterStart * (3 * s * s * t) + m_beforeEnd * (3 * s * t * t) + m_end * (t * t * t);
  }

 private:
  // From an end to its control point: the chord without its part along the bend, as long as it is for a circle.
  static OlGeVector3d Tangent(const OlGeVector3d& chord, const OlGeVector3d& bend) {
    constexpr double c_straight = 2e-4;  // what packed directions may be off
    constexpr double c_steepest = 0.97;  // beyond, the direction says nothing about a curve along this chord
    const double length = chord.length();
    const double along = chord.dotProduct(bend);
    if (std::abs(along) <= c_straight * length || std::abs(along) > c_steepest * length) return chord / 3;
    const double sine = along / length, cosine = std::sqrt(1 - sine * sine);
    return (chord - bend * along) * (2 / (3 * cosine * (1 + cosine)));
  }

  bool m_swapped = false;
  OlGeVector3d m_start, m_afterStart, m_beforeEnd, m_end;  // control points of a cubic
};

GRxPoint3f ToPoint(const OlGeVector3d& v) { return GRxPoint3f(OlGePoint3d() + v); }

}  // namespace

void GRxEnhancedMeshUtils::SubdivideAllEdges(std::int32_t n, std::span<const GRxPoint3f> points,
                                             std::span<const GRxVector3f> directions,
                                             std::vector<GRxPoint3f>& newPoints) {
  std::vector<GRxPoint3f> made(points.begin(), points.end());
  if (n > 1 && points.size() > 1 && directions.size() == points.size()) {
    made.resize(1);
    made.reserve((points.size() - 1) * n + 1);
    for (std::size_t i = 1; i < points.size(); ++i) {
      const EdgeCurve curve(points[i - 1], AsPacked(directions[i - 1]), points[i], AsPacked(directions[i]));
      for (std::int32_t step = 1; step < n; ++step) made.push_back(ToPoint(curve.At(step, n)));
      made.push_back(points[i]);
    }
  }
  newPoints = std::move(made);
}

namespace {

// Cuts the triangles of a mesh one after the other; neighbours share the points between them.
class TriangleCutter {
 public:
  struct Edge {
    bool border = false;
    OlGeVector3d bends[2];  // at its two ends
  };

  TriangleCutter(std::int32_t n, std::span<const GRxPoint3f> points, std::span<const GRxVector3f> normals,
                 std::span<const GRxTexCoord2> texCoords)
      : newPoints(points.begin(), points.end()),
        newNormals(normals.begin(), normals.end()),
        newTexCoords(texCoords.begin(), texCoords.end()),
        m_n(n),
        m_points(points),
        m_normals(normals),
        m_texCoords(texCoords),
        m_across(3 * n),
        m_grid((n + 1) * (n + 2) / 2) {}

  std::vector<std::uint32_t> newConnectivity;
  std::vector<GRxPoint3f> newPoints;  // the old ones first
  std::vector<GRxVector3f> newNormals;
  std::vector<GRxTexCoord2> newTexCoords;

  // Room for that many triangles of a closed mesh.
  void Reserve(std::size_t triangles) {
    const std::size_t steps = m_n - 1;
    const std::size_t count = newPoints.size() + triangles * steps * 3 / 2 + triangles * steps * (steps - 1) / 2;
    newConnectivity.reserve(3 * triangles * m_n * m_n);
    newPoints.reserve(count);
    if (!m_normals.empty()) newNormals.reserve(count);
    if (!m_texCoords.empty()) newTexCoords.reserve(count);
    m_edges.reserve(triangles * 3 / 2);
  }

  void Cut(const std::uint32_t* triangle, const Edge (&edges)[3], bool smooth) {
    m_corners = triangle;
    for (int k = 0; k < 3; ++k) {
      OnEdge(k, 0) = triangle[k];
      AddEdge(k, edges[k]);
    }
    AddInside(smooth);
    for (std::int32_t row = 0; row < m_n; ++row)
      for (std::int32_t i = 0; i <= row; ++i) {
        AddTriangle(At(row, i), At(row + 1, i), At(row + 1, i + 1));
        if (i < row) AddTriangle(At(row, i), At(row + 1, i + 1), At(row, i + 1));
      }
  }

 private:
  // The new points of the triangle stand in rows: the first is corner 0, the last leads from corner 1 to corner 2.
  std::uint32_t& At(std::int32_t row, std::int32_t i) { return m_grid[row * (row + 1) / 2 + i]; }

  // The i-th point of edge k, which leads from corner k to the next.
  std::uint32_t& OnEdge(int k, std::int32_t i) {
    return k == 0 ? At(i, 0) : k == 1 ? At(m_n, i) : At(m_n - i, m_n - i);
  }

  void AddEdge(int k, const Edge& edge) {
    const int next = (k + 1) % 3;
    const std::uint64_t low = std::min(m_corners[k], m_corners[next]), high = std::max(m_corners[k], m_corners[next]);
    const auto [first, isNew] =
        m_edges.try_emplace(low << 33 | high << 1 | edge.border, static_cast<std::uint32_t>(newPoints.size()));
    const EdgeCurve curve(m_points[m_corners[k]], edge.bends[0], m_points[m_corners[next]], edge.bends[1]);
    for (std::int32_t i = 1; i < m_n; ++i) {  // from the lower corner to the higher, whichever triangle comes first
      const std::int32_t step = m_corners[k] == low ? i : m_n - i;
      OnEdge(k, step) = first->second + i - 1;
      if (!isNew) continue;
      double weights[3] = {};
      weights[next] = static_cast<double>(step) / m_n;
      weights[k] = 1 - weights[next];
      AddPoint(curve.At(step, m_n), weights);
    }
  }

  // Curves cross the triangle in three directions, each parallel to an edge. A point inside lies between the three
  // that meet in it; near an edge the two that end there count.
  void AddInside(bool smooth) {
    if (m_n < 3) return;
    const auto bend = [&](std::uint32_t point) { return smooth ? OlGeVector3d(newNormals[point]) : OlGeVector3d(); };
    for (int k = 0; k < 3; ++k)
      for (std::int32_t row = 2; row < m_n; ++row) {
        const std::uint32_t from = OnEdge(k, row), to = OnEdge((k + 2) % 3, m_n - row);
        Across(k, row) = EdgeCurve(newPoints[from], bend(from), newPoints[to], bend(to));
      }
    for (std::int32_t row = 2; row < m_n; ++row)
      for (std::int32_t i = 1; i < row; ++i) {
        const std::int32_t parts[3] = {m_n - row, row - i, i};  // of the corners
        double weights[3];
        OlGeVector3d point;
        for (int k = 0; k < 3; ++k) {
          weights[k] = static_cast<double>(parts[k]) / m_n;
          point += Across(k, m_n - parts[k]).At(parts[(k + 2) % 3], m_n - parts[k]) * weights[k];
        }
        At(row, i) = static_cast<std::uint32_t>(newPoints.size());
        AddPoint(point, weights);
      }
  }

  // The curve that is `row` steps away from corner k.
  EdgeCurve& Across(int k, std::int32_t row) { return m_across[k * m_n + row]; }

  void AddPoint(const OlGeVector3d& point, const double (&weights)[3]) {
    newPoints.push_back(ToPoint(point));
    if (!m_normals.empty()) {
      OlGeVector3d normal;
      for (int k = 0; k < 3; ++k) normal += OlGeVector3d(m_normals[m_corners[k]]) * weights[k];
      newNormals.emplace_back(normal.normalize());
    }
    if (!m_texCoords.empty()) {
      double u = 0, v = 0;
      for (int k = 0; k < 3; ++k) {
        u += m_texCoords[m_corners[k]].u * weights[k];
        v += m_texCoords[m_corners[k]].v * weights[k];
      }
      newTexCoords.push_back({static_cast<float>(u), static_cast<float>(v)});
    }
  }

  void AddTriangle(std::uint32_t a, std::uint32_t b, std::uint32_t c) {
    newConnectivity.insert(newConnectivity.end(), {a, b, c});
  }

  std::int32_t m_n;
  std::span<const GRxPoint3f> m_points;
  std::span<const GRxVector3f> m_normals;     // none, or one a point
  std::span<const GRxTexCoord2> m_texCoords;  // the same
  const std::uint32_t* m_corners = nullptr;   // of the triangle at work
  std::vector<EdgeCurve> m_across;
  std::vector<std::uint32_t> m_grid;                         // its new points
  std::unordered_map<std::uint64_t, std::uint32_t> m_edges;  // the first new point of each edge
};

}  // namespace

void GRxEnhancedMeshUtils::SubdivideAllTriangles(
    std::int32_t n, bool, bool smooth, std::span<const std::uint32_t> connectivity, std::span<const GRxPoint3f> points,
    std::span<const GRxVector3f> normals, std::span<const GRxVector3f> edgeNormals,
    std::span<const std::uint32_t> edgeFlags, std::span<const GRxVector3f>, std::span<const GRxTexCoord2> texCoords,
    std::vector<std::uint32_t>& newConnectivity, std::vector<GRxPoint3f>& newPoints,
    std::vector<GRxVector3f>& newNormals, std::vector<GRxTexCoord2>& newTexCoords) {
  if (normals.size() != points.size()) normals = {};
  if (texCoords.size() != points.size()) texCoords = {};
  TriangleCutter cutter(std::max(n, 1), points, normals, texCoords);
  if (n < 2) cutter.newConnectivity.assign(connectivity.begin(), connectivity.end());
  else cutter.Reserve(connectivity.size() / 3);

  const bool bends = edgeFlags.size() * 32 >= connectivity.size();
  smooth = smooth && bends && !normals.empty();
  for (std::size_t corner = 0; n > 1 && corner + 3 <= connectivity.size(); corner += 3) {
    const std::uint32_t* triangle = &connectivity[corner];
    const bool exists = std::all_of(triangle, triangle + 3, [&](std::uint32_t i) { return i < points.size(); });
    TriangleCutter::Edge edges[3];
    for (std::size_t k = 0; k < 3 && bends; ++k) {
      TriangleCutter::Edge& edge = edges[k];
      edge.border = edgeFlags[(corner + k) / 32] & 0x80000000u >> (corner + k) % 32;
      if (edge.border && edgeNormals.size() >= 2) {
        edge.bends[0] = AsPacked(edgeNormals[0]);
        edge.bends[1] = AsPacked(edgeNormals[1]);
        edgeNormals = edgeNormals.subspan(2);
      } else if (!edge.border && smooth && exists) {
        edge.bends[0] = normals[triangle[k]];
        edge.bends[1] = normals[triangle[(k + 1) % 3]];
      }
    }
    if (exists) cutter.Cut(triangle, edges, smooth);
  }
  newConnectivity = std::move(cutter.newConnectivity);
  newPoints = std::move(cutter.newPoints);
  newNormals = std::move(cutter.newNormals);
  newTexCoords = std::move(cutter.newTexCoords);
}

// A direction is a point on the cube around the origin: the side in the upper three bits (0 for no direction), the
// place on it in two times 14, each counted both ways from the middle.
std::uint32_t GRxEnhancedMeshUtils::PackDirection(const GRxVector3f& direction) {
  const float d[3] = {direction.x, direction.y, direction.z};
  int axis = 0;
  for (int i = 1; i < 3; ++i)
    if (std::abs(d[i]) > std::abs(d[axis])) axis = i;
  if (!(std::abs(d[axis]) > 0) || !std::isfinite(d[axis])) return 0;
  const auto place = [&](float along) {
    return static_cast<std::uint32_t>(std::lround(along / std::abs(d[axis]) * c_steps)) & 0x3fff;
  };
  const std::uint32_t side = 1 + 2 * axis + (d[axis] < 0);
  return side << 28 | place(d[(axis + 1) % 3]) << 14 | place(d[(axis + 2) % 3]);
}

GRxVector3f GRxEnhancedMeshUtils::UnpackDirection(std::uint32_t packed) {
  const std::uint32_t side = packed >> 28;
  if (side == 0 || side > 6) return {};
  const auto place = [](std::uint32_t bits) {
    return (static_cast<std::int32_t>(bits << 18) >> 18) / static_cast<double>(c_steps);
  };
  const int axis = (side - 1) / 2;
  double d[3];
  d[axis] = side % 2 ? 1 : -1;
  d[(axis + 1) % 3] = place(packed >> 14);
  d[(axis + 2) % 3] = place(packed);
  const double length = std::sqrt(d[0] * d[0] + d[1] * d[1] + d[2] * d[2]);
  return GRxVector3f(OlGeVector3d(d[0], d[1], d[2]) / length);
}
