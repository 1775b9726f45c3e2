/*
 * Turns a cage of quads into control points for bicubic patches. EdgesOf pairs the quads' sides
 * into edges; the constructor takes these, sharp flags included, and does all the placing, so that
 * later calls only read. Inner control points come from the cage, those on edges from the inner
 * ones or, where sharp, from the cage. Neighbouring patches read the same edge points, so their
 * borders match exactly.
 */
#include "host/modeler/shapes/MIxQuadPatches.h"

#include <algorithm>
#include <numeric>
#include <unordered_map>

namespace {

std::int32_t After(std::int32_t corner) { return corner % 4 == 3 ? corner - 3 : corner + 1; }
std::int32_t Before(std::int32_t corner) { return corner % 4 == 0 ? corner + 3 : corner - 1; }

OlGePoint3d Mean(const OlGePoint3d& a, const OlGePoint3d& b) { return a + (b - a) / 2; }

}  // namespace

std::vector<MIxQuadPatches::Edge> MIxQuadPatches::EdgesOf(std::span<const std::uint32_t> corners) {
  std::vector<Edge> edges;
  std::unordered_map<std::uint64_t, std::size_t> edgeBetween;
  for (std::int32_t side = 0; side < std::ssize(corners); ++side) {
    const std::uint32_t from = corners[side], to = corners[After(side)];
    const auto start = static_cast<std::int32_t>(from), end = static_cast<std::int32_t>(to);
    // The smaller point fills the upper half of the key, so that 5 to 2 and 2 to 5 find the same
    // edge. The size, taken before the push, is the new edge's index.
    const auto [known, isNew] =
        edgeBetween.try_emplace(std::uint64_t{std::min(from, to)} << 32 | std::max(from, to), edges.size());
    if (isNew) {
      edges.push_back({start, end, {side, -1}, true});
      if (start == end) return {};
      continue;
    }
    Edge& edge = edges[known->second];
    // Gives up on a third side too, not just on a second one in the same direction.
    if (edge.sides[1] >= 0 || edge.start == start) return {};
    edge.sides[1] = side;
    edge.isSharp = false;
  }
  return edges;
}

MIxQuadPatches::MIxQuadPatches(std::span<const OlGePoint3d> cage, std::span<const std::uint32_t> corners,
                               std::vector<Edge> edges)
    : m_corners(corners.begin(), corners.end()),
      m_edges(std::move(edges)),
      m_edgeAt(corners.size()),
      m_vertices(cage.size()) {
  for (const std::uint32_t corner : corners) ++m_vertices[corner].quads;
  for (std::size_t i = 0; i < m_edges.size(); ++i) {
    const Edge& edge = m_edges[i];
    for (const std::int32_t side : edge.sides)
      if (side >= 0) m_edgeAt[side] = static_cast<std::int32_t>(i);
    for (const std::int32_t point : {edge.start, edge.end}) m_vertices[point].sharpEdges += edge.isSharp;
  }
  // The order matters: inner points need the fans' sizes, edges the inner points, corners both,
  // and flattening the final corners.
  FindFans();
  PlaceInner(cage);
  PlaceOnEdges(cage);
  PlaceCorners(cage);
  FlattenAtCorners();
}

// The corner of the quad on that side (0 or 1) of the edge, at its start (0) or end (1).
std::int32_t MIxQuadPatches::CornerAt(const Edge& edge, int use, int end) {
  // The first side begins at the edge's start, the second at its end. A border has no second side,
  // so use 1 must not be asked for there.
  return use == end ? edge.sides[use] : After(edge.sides[use]);
}

void MIxQuadPatches::FindFans() {
  m_fans.resize(m_corners.size());
  std::iota(m_fans.begin(), m_fans.end(), 0);
  // Follows the links to the fan's first corner and shortens them on the way. The smaller number
  // wins each merge below, so this is the fan's lowest corner.
  const auto first = [&](std::int32_t corner) {
    while (m_fans[corner] != corner) corner = m_fans[corner] = m_fans[m_fans[corner]];
    return corner;
  };
  for (const Edge& edge : m_edges)
    for (int end = 0; end < 2 && !edge.isSharp; ++end) {
      const std::int32_t a = first(CornerAt(edge, 0, end)), b = first(CornerAt(edge, 1, end));
      m_fans[std::max(a, b)] = std::min(a, b);
    }
  m_sizes.resize(m_corners.size());
  // If 2, 5 and 9 form a fan, m_sizes[2] becomes 3 and the other two stay 0.
  for (std::int32_t i = 0; i < std::ssize(m_fans); ++i) ++m_sizes[m_fans[i] = first(i)];
}

// All else follows from these.
void MIxQuadPatches::PlaceInner(std::span<const OlGePoint3d> cage) {
  m_inner.reserve(m_corners.size());
  for (std::int32_t i = 0; i < std::ssize(m_corners); ++i) {
    const auto at = [&](std::int32_t corner) { return cage[m_corners[corner]].asVector(); };
    // As many quads as there would be if the surface went on beyond its sharp edges.
    const std::int32_t size = m_sizes[m_fans[i]];
    // On a sharp curve a fan of 3 counts as 6 quads, one of 2 as 4, and a single quad as 4 too.
    const double quads = m_vertices[m_corners[i]].IsInside() ? size : std::max(2 * size, 4);
    // For 4 quads the weights are 4, 2, 2 and 1, over 9. In a flat unit square the point for
    // corner (0, 0) lands at (1/3, 1/3).
    const OlGeVector3d sum = at(i) * quads + (at(After(i)) + at(Before(i))) * 2 + at(After(After(i)));
    m_inner.push_back(OlGePoint3d() + sum / (quads + 5));
  }
}

MIxQuadPatches::End MIxQuadPatches::EndOf(const Edge& edge, int which) const {
  const std::int32_t point = which ? edge.end : edge.start;
  // A sharp edge that is alone at a point ends there as if smooth. Borders never do: each quad
  // brings two sides to a point, so borders meet there in even numbers.
  return {edge, which, point, which ? edge.start : edge.end, edge.isSharp && !m_vertices[point].IsInside()};
}

template <class Visit>
void MIxQuadPatches::ForEachEnd(Visit visit) {
  for (std::size_t i = 0; i < m_edges.size(); ++i)
    for (int end : {0, 1}) visit(EndOf(m_edges[i], end), m_onEdge[i][end]);
}

void MIxQuadPatches::PlaceOnEdges(std::span<const OlGePoint3d> cage) {
  m_onEdge.resize(m_edges.size());
  ForEachEnd([&](const End& end, OlGePoint3d& control) {
    control = end.isSharp ? cage[end.point] + (cage[end.opposite] - cage[end.point]) / 3
                          : Mean(m_inner[CornerAt(end.edge, 0, end.which)], m_inner[CornerAt(end.edge, 1, end.which)]);
  });
}

void MIxQuadPatches::PlaceCorners(std::span<const OlGePoint3d> cage) {
  std::vector<OlGeVector3d> sums(cage.size());
  for (std::size_t i = 0; i < m_corners.size(); ++i)
    if (m_vertices[m_corners[i]].IsInside()) sums[m_corners[i]] += m_inner[i].asVector();
  ForEachEnd([&](const End& end, const OlGePoint3d& control) {
    if (end.isSharp) sums[end.point] += control.asVector();
  });
  m_points.assign(cage.begin(), cage.end());
  for (std::size_t i = 0; i < cage.size(); ++i) {
    const Vertex& vertex = m_vertices[i];
    // A point on a sharp curve has just two sharp ends and takes the mean of their control points,
    // which is (4 x itself + both neighbours) / 6. Corners and points without quads stay where the
    // cage has them.
    if (vertex.quads > 0 && !vertex.IsCorner())
      m_points[i] = OlGePoint3d() + sums[i] / (vertex.IsInside() ? vertex.quads : 2);
  }
}

// Where more than four quads meet, the control points about a corner need not lie in one plane yet. With a sharp curve
// through the corner each side of it has a plane of its own, which holds the curve's direction.
void MIxQuadPatches::FlattenAtCorners() {
  std::vector<OlGeVector3d> normals(m_corners.size()), curves(m_points.size());
  for (std::int32_t i = 0; i < std::ssize(m_corners); ++i) {
    const OlGePoint3d& corner = m_points[m_corners[i]];
    // All normals are summed before any control point moves, or the result would depend on the
    // order of the edges.
    normals[m_fans[i]] += (ControlAt(i, false) - corner).crossProduct(ControlAt(Before(i), true) - corner);
  }
  ForEachEnd([&](const End& end, const OlGePoint3d& control) {
    // The curve's point lies midway between its two control points, so their directions are
    // opposite. Either will do, since the sign cancels in the projection below.
    if (end.isSharp) curves[end.point] = (control - m_points[end.point]).normalize();
  });
  ForEachEnd([&](const End& end, OlGePoint3d& control) {
    if (end.isSharp || m_vertices[end.point].IsCorner()) return;
    const OlGeVector3d& curve = curves[end.point];
    OlGeVector3d normal = normals[m_fans[CornerAt(end.edge, 0, end.which)]];
    normal = (normal - curve * normal.dotProduct(curve)).normalize();
    control = control - normal * (control - m_points[end.point]).dotProduct(normal);
  });
}

bool MIxQuadPatches::IsUneven(std::int32_t edge) const {
  const auto isRegular = [&](const End& end) {
    const std::int32_t size = m_sizes[m_fans[CornerAt(end.edge, 0, end.which)]];
    const Vertex& vertex = m_vertices[end.point];
    return vertex.IsInside() ? size == 4 && vertex.sharpEdges == 0 : size == 2 && !vertex.IsCorner();
  };
  const Edge& there = m_edges[edge];
  return !there.isSharp && !(isRegular(EndOf(there, 0)) && isRegular(EndOf(there, 1)));
}

std::array<OlGePoint3d, 4> MIxQuadPatches::BorderOf(std::int32_t edge) const {
  return {m_points[m_edges[edge].start], m_onEdge[edge][0], m_onEdge[edge][1], m_points[m_edges[edge].end]};
}

MIxPatch::Net MIxQuadPatches::PatchOf(std::int32_t quad) const {
  const auto control = [&](int k, int i) {
    const std::int32_t side = 4 * quad + k;
    // Edges are stored from their start, so a side that runs against its edge reads them
    // backwards: its i = 0 is point 3.
    return BorderOf(m_edgeAt[side])[RunsAgainst(side) ? 3 - i : i];
  };
  MIxPatch::Net net;
  for (int k = 0; k < 4; ++k) {
    // Sides 0 and 1 run along u and v, sides 2 and 3 back against them. Each corner is written
    // twice, with the same point.
    net[k][0] = control(0, k);
    net[3][k] = control(1, k);
    net[3 - k][3] = control(2, k);
    net[0][3 - k] = control(3, k);
  }
  const OlGePoint3d* inner = &m_inner[4 * quad];
  net[1][1] = inner[0], net[2][1] = inner[1], net[2][2] = inner[2], net[1][2] = inner[3];
  return net;
}
