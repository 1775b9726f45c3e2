/*
 * Turns a cage of quads into the control points of bicubic patches. The constructor does the
 * placing, and its steps build on each other: counts of sharp edges and fans decide the weights of
 * the inner points, these give the points on smooth edges, and both give the surface points at the
 * corners. Flattening comes last because it needs corners and edge points in place. Afterwards
 * borders and patches are merely put together from the stored points.
 */
#include "host/modeler/MIxQuadPatches.h"

#include <algorithm>
#include <numeric>

namespace {

// Corners are numbered four to a quad: after 7 comes 4, and before 4 comes 7.
std::int32_t After(std::int32_t corner) { return corner % 4 == 3 ? corner - 3 : corner + 1; }
std::int32_t Before(std::int32_t corner) { return corner % 4 == 0 ? corner + 3 : corner - 1; }

OlGePoint3d Mean(const OlGePoint3d& a, const OlGePoint3d& b) { return a + (b - a) / 2; }

}  // namespace

MIxQuadPatches::MIxQuadPatches(std::span<const OlGePoint3d> cage, std::span<const std::uint32_t> corners,
                               std::vector<Edge> edges)
    : m_corners(corners), m_edges(std::move(edges)), m_vertices(cage.size()), m_edgeOf(corners.size()) {
  for (const std::uint32_t corner : corners) ++m_vertices[corner].quads;
  for (std::size_t i = 0; i < m_edges.size(); ++i) {
    const Edge& edge = m_edges[i];
    for (const std::int32_t side : edge.sides)
      if (side >= 0) m_edgeOf[side] = static_cast<std::int32_t>(i);
    if (edge.isSharp)
      for (const std::int32_t point : {edge.start, edge.end}) ++m_vertices[point].sharpEdges;
  }
  FindFans();
  PlaceInner(cage);
  PlaceOnEdges(cage);
  PlaceCorners(cage);
  FlattenAtCorners();
}

// The corner of the quad on that side (0 or 1) of the edge at its start (0) or end (1).
std::int32_t MIxQuadPatches::CornerAt(const Edge& edge, int use, int end) const {
  // The first side runs with the edge, so its own corner lies at the start; the second runs
  // against it, so its corner lies at the end. The side must exist, which a border's second one
  // does not.
  return use == end ? edge.sides[use] : After(edge.sides[use]);
}

OlGePoint3d& MIxQuadPatches::Near(std::int32_t side, bool atItsEnd) {
  const std::int32_t edge = m_edgeOf[side];
  const bool runsAgainst = m_edges[edge].sides[1] == side;
  // Controls are stored in the edge's direction, so start and end swap for the side that runs
  // against it.
  return m_onEdge[edge][atItsEnd != runsAgainst];
}

void MIxQuadPatches::FindFans() {
  m_fans.resize(m_corners.size());
  std::iota(m_fans.begin(), m_fans.end(), 0);
  const auto first = [&](std::int32_t corner) {
    while (m_fans[corner] != corner) corner = m_fans[corner] = m_fans[m_fans[corner]];
    return corner;
  };
  for (const Edge& edge : m_edges)
    for (int end = 0; end < 2 && !edge.isSharp; ++end) {
      const std::int32_t a = first(CornerAt(edge, 0, end)), b = first(CornerAt(edge, 1, end));
      // The lower corner becomes the root, so a fan ends up named by its first corner.
      m_fans[std::max(a, b)] = std::min(a, b);
    }
  m_sizes.resize(m_corners.size());
  for (std::int32_t i = 0; i < std::ssize(m_fans); ++i) ++m_sizes[m_fans[i] = first(i)];
}

// All else follows from these.
void MIxQuadPatches::PlaceInner(std::span<const OlGePoint3d> cage) {
  m_inner.reserve(m_corners.size());
  for (std::int32_t i = 0; i < std::ssize(m_corners); ++i) {
    const auto at = [&](std::int32_t corner) { return cage[m_corners[corner]].asVector(); };
    // As many quads as there would be if the surface went on beyond its sharp edges.
    const std::int32_t size = m_sizes[m_fans[i]];
    const double quads = m_vertices[m_corners[i]].IsInside() ? size : std::max(2 * size, 4);
    // The weights add up to quads + 5. With four quads they are 4/9 for the point itself, 2/9 for
    // each of its two neighbours and 1/9 for the opposite corner.
    const OlGeVector3d sum = at(i) * quads + (at(After(i)) + at(Before(i))) * 2 + at(After(After(i)));
    m_inner.push_back(OlGePoint3d() + sum / (quads + 5));
  }
}

void MIxQuadPatches::PlaceOnEdges(std::span<const OlGePoint3d> cage) {
  m_onEdge.reserve(m_edges.size());
  for (const Edge& edge : m_edges) {
    auto& controls = m_onEdge.emplace_back();
    for (int end = 0; end < 2; ++end) {
      const std::int32_t here = end ? edge.end : edge.start, there = end ? edge.start : edge.end;
      const bool endsInside = edge.sides[1] >= 0 && m_vertices[here].IsInside();  // a sharp edge that fades out
      // Along a sharp edge the cage's two points alone count, so the curve does not depend on the
      // quads beside it.
      controls[end] = edge.isSharp && !endsInside
                          ? cage[here] + (cage[there] - cage[here]) / 3
                          : Mean(m_inner[CornerAt(edge, 0, end)], m_inner[CornerAt(edge, 1, end)]);
    }
  }
}

void MIxQuadPatches::PlaceCorners(std::span<const OlGePoint3d> cage) {
  std::vector<OlGeVector3d> sums(cage.size());
  for (std::size_t i = 0; i < m_corners.size(); ++i)
    if (m_vertices[m_corners[i]].IsInside()) sums[m_corners[i]] += m_inner[i].asVector();
  for (std::size_t i = 0; i < m_edges.size(); ++i)
    for (int end = 0; end < 2 && m_edges[i].isSharp; ++end)
      if (const std::int32_t point = end ? m_edges[i].end : m_edges[i].start; !m_vertices[point].IsInside())
        sums[point] += m_onEdge[i][end].asVector();

  m_points.assign(cage.begin(), cage.end());
  for (std::size_t i = 0; i < cage.size(); ++i) {
    const Vertex& vertex = m_vertices[i];
    // On a sharp curve the two controls beside the point are averaged: neighbours at 0 and 9 of a
    // point at 3 give controls at 2 and 5, hence 3.5. Corners and points without quads keep their
    // place in the cage.
    if (vertex.quads > 0 && !vertex.IsCorner())
      m_points[i] = OlGePoint3d() + sums[i] / (vertex.IsInside() ? vertex.quads : 2);
  }
}

// Where more or less than four quads meet, the control points about a corner need not lie in one plane yet. With a
// sharp curve through the corner each side of it has a plane of its own, which holds the curve's direction.
void MIxQuadPatches::FlattenAtCorners() {
  // A curve's direction stays zero at inside points, so taking it out of the normal below changes
  // nothing there.
  std::vector<OlGeVector3d> normals(m_corners.size()), curves(m_points.size());
  for (std::size_t i = 0; i < m_edges.size(); ++i)
    for (int end = 0; end < 2 && m_edges[i].isSharp; ++end)
      if (const std::int32_t point = end ? m_edges[i].end : m_edges[i].start; !m_vertices[point].IsInside())
        curves[point] = (m_onEdge[i][end] - m_points[point]).normalize();
  // The normals are summed in full before a control moves; otherwise the result would depend on
  // the order of the edges.
  for (std::int32_t i = 0; i < std::ssize(m_corners); ++i) {
    const OlGePoint3d& corner = m_points[m_corners[i]];
    normals[m_fans[i]] += (Near(i, false) - corner).crossProduct(Near(Before(i), true) - corner);
  }
  for (std::size_t i = 0; i < m_edges.size(); ++i)
    for (int end = 0; end < 2 && !m_edges[i].isSharp; ++end) {
      const std::int32_t point = end ? m_edges[i].end : m_edges[i].start;
      if (m_vertices[point].IsCorner()) continue;
      // Either side would do, since a smooth edge puts the corners on both sides of it in the same
      // fan.
      OlGeVector3d normal = normals[m_fans[CornerAt(m_edges[i], 0, end)]];
      normal = (normal - curves[point] * normal.dotProduct(curves[point])).normalize();
      OlGePoint3d& control = m_onEdge[i][end];
      control = control - normal * (control - m_points[point]).dotProduct(normal);
    }
}

std::array<OlGePoint3d, 4> MIxQuadPatches::BorderOf(std::int32_t edge) const {
  return {m_points[m_edges[edge].start], m_onEdge[edge][0], m_onEdge[edge][1], m_points[m_edges[edge].end]};
}

MIxPatch::Net MIxQuadPatches::PatchOf(std::int32_t quad) const {
  const auto control = [&](int side, int k) {
    const std::int32_t edge = m_edgeOf[4 * quad + side];
    return BorderOf(edge)[m_edges[edge].sides[1] == 4 * quad + side ? 3 - k : k];
  };
  MIxPatch::Net net;
  // The sides run round the net, so corners 0 to 3 land at [0][0], [3][0], [3][3] and [0][3].
  // These four entries are written twice, with the same point.
  for (int k = 0; k < 4; ++k) {
    net[k][0] = control(0, k);
    net[3][k] = control(1, k);
    net[3 - k][3] = control(2, k);
    net[0][3 - k] = control(3, k);
  }
  const OlGePoint3d* inner = &m_inner[4 * quad];
  net[1][1] = inner[0], net[2][1] = inner[1], net[2][2] = inner[2], net[1][2] = inner[3];
  return net;
}
