/*
 * Works out in which direction an edge bends at each of its points, and keeps these directions for
 * the border of a face. AddEdge files every piece of an edge under its lower point index, so that
 * Mark can find it from either side while it walks the triangles. Calls to AddEdge come before
 * Mark, and Clear before the next face.
 */
#include "bodydl/solid/BodyEdgeBends.h"

#include "host/scene/lists/TGxDisplayListMesh.h"

#include <algorithm>
#include <utility>

// Two faces may meet an edge from its two ends. Every step below gives the same bits then, or exactly the opposite.

namespace {

// Square to the tangent of a curve, in the plane of two directions of it; 0 where these are as good as parallel.
GRxVector3f Bend(const OlGeVector3d& tangent, const OlGeVector3d& direction, const OlGeVector3d& next) {
  constexpr double c_parallel = 1e-6;  // what single-precision points can tell
  const OlGeVector3d across = direction.crossProduct(next);
  const double length = across.length();
  // Written as a negation so that zero lengths and NaN also end here, before the division below.
  if (!(length > c_parallel * (direction.length() * next.length()))) return {};
  return GRxVector3f(tangent.crossProduct(across) / (tangent.length() * length));
}

}  // namespace

GRxVector3f BendAtEnd(const OlGeVector3d& direction, const OlGeVector3d& chord) {
  return Bend(direction, direction, chord);
}

std::vector<GRxVector3f> BendsAlong(std::span<const GRxPoint3f> line, const GRxVector3f& start,
                                    const GRxVector3f& end) {
  std::vector<GRxVector3f> bends(line.size());
  if (line.empty()) return bends;
  for (std::size_t i = 1; i + 1 < line.size(); ++i) {
    const OlGePoint3d point = line[i];
    const OlGeVector3d before = point - line[i - 1], after = OlGePoint3d(line[i + 1]) - point;
    // Each direction is weighted with the length of the other, so the shorter piece counts more.
    // From (0,0,0) over (1,0,0) to (1,1,0) the tangent is (1,1,0) and the bend (1,-1,0)/√2, which
    // points away from the centre of the circle.
    bends[i] = Bend(before * after.length() + after * before.length(), before, after);  // as on the circle through them
  }
  bends.front() = start;
  bends.back() = end;
  return bends;
}

void BodyFaceBorder::Clear() {
  m_pieces.clear();
  m_first.clear();
}

void BodyFaceBorder::AddEdge(std::span<const std::uint32_t> points, std::span<const GRxVector3f> bends) {
  std::uint32_t packed = 0;
  for (std::size_t i = 0; i < points.size(); ++i) {
    // Packed holds the bend of the previous point, so each is packed once though two pieces use
    // it.
    const std::uint32_t before = std::exchange(packed, TGxDisplayListEnhancedMesh::PackNormal(bends[i]));
    if (i == 0) continue;
    const std::uint32_t low = std::min(points[i - 1], points[i]), high = std::max(points[i - 1], points[i]);
    if (m_first.size() <= low) m_first.resize(low + 1, -1);
    const auto piece = static_cast<std::int32_t>(m_pieces.size());
    // The new piece goes to the front of the chain of its lower point.
    m_pieces.push_back({high, {before, packed}, std::exchange(m_first[low], piece)});
    // Running from point 7 to 4 the bend of 7 comes first, but the lower point 4 must have place
    // 0.
    if (low == points[i]) std::swap(m_pieces.back().bends[0], m_pieces.back().bends[1]);
  }
}

const BodyFaceBorder::Piece* BodyFaceBorder::Find(std::uint32_t a, std::uint32_t b) const {
  const std::uint32_t low = std::min(a, b), high = std::max(a, b);
  std::int32_t piece = low < m_first.size() ? m_first[low] : -1;
  while (piece >= 0 && m_pieces[piece].high != high) piece = m_pieces[piece].next;
  return piece < 0 ? nullptr : &m_pieces[piece];
}

void BodyFaceBorder::Mark(std::span<const std::uint32_t> connectivity, TGxDisplayListEnhancedMesh& mesh) const {
  std::vector<std::uint32_t> flags((connectivity.size() + 31) / 32), bends;
  bends.reserve(2 * m_pieces.size());
  for (std::size_t i = 0; i < connectivity.size(); ++i) {
    const std::uint32_t from = connectivity[i], to = connectivity[i % 3 == 2 ? i - 2 : i + 1];
    const Piece* piece = Find(from, to);
    if (!piece) continue;
    // One bit a corner, highest first: corner 33 sets 0x40000000 in word 1.
    flags[i / 32] |= 0x80000000u >> i % 32;
    // Two bends for each flagged side and none for others, starting with the point where the side
    // begins in this triangle.
    bends.push_back(piece->bends[from > to]);
    bends.push_back(piece->bends[from < to]);
  }
  mesh.SetEdgeFlags(flags);
  mesh.SetEdgeNormals(bends);
}
