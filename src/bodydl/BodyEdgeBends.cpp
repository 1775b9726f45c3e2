#include "bodydl/BodyEdgeBends.h"

#include "host/scene/TGxDisplayListMesh.h"

#include <algorithm>
#include <tuple>

// Two faces may meet an edge from its two ends. Every step below gives the same bits then, or exactly the opposite.

namespace {

// Square to the tangent of a curve, in the plane of two directions of it; 0 where these are as good as parallel.
GRxVector3f Bend(const OlGeVector3d& tangent, const OlGeVector3d& direction, const OlGeVector3d& next) {
  constexpr double c_parallel = 1e-6;  // what single-precision points can tell
  const OlGeVector3d across = direction.crossProduct(next);
  const double length = across.length();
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
    bends[i] = Bend(before * after.length() + after * before.length(), before, after);  // as on the circle through them
  }
  bends.front() = start;
  bends.back() = end;
  return bends;
}

bool BodyFaceBorder::Piece::IsBefore(const Piece& a, const Piece& b) {
  return std::tie(a.points[0], a.points[1]) < std::tie(b.points[0], b.points[1]);
}

void BodyFaceBorder::AddEdge(std::span<const std::uint32_t> points, std::span<const GRxVector3f> bends) {
  for (std::size_t i = 1; i < points.size(); ++i) {
    const std::size_t low = points[i - 1] < points[i] ? i - 1 : i, high = 2 * i - 1 - low;
    m_pieces.push_back(
        {{points[low], points[high]},
         {TGxDisplayListEnhancedMesh::PackNormal(bends[low]), TGxDisplayListEnhancedMesh::PackNormal(bends[high])}});
  }
}

void BodyFaceBorder::Mark(std::span<const std::uint32_t> connectivity, TGxDisplayListEnhancedMesh& mesh) {
  std::sort(m_pieces.begin(), m_pieces.end(), Piece::IsBefore);
  std::vector<std::uint32_t> flags((connectivity.size() + 31) / 32), bends;
  for (std::size_t i = 0; i < connectivity.size(); ++i) {
    const std::uint32_t from = connectivity[i], to = connectivity[i % 3 == 2 ? i - 2 : i + 1];
    const Piece wanted{{std::min(from, to), std::max(from, to)}, {}};
    const auto piece = std::lower_bound(m_pieces.begin(), m_pieces.end(), wanted, Piece::IsBefore);
    if (piece == m_pieces.end() || Piece::IsBefore(wanted, *piece)) continue;
    flags[i / 32] |= 0x80000000u >> i % 32;
    bends.insert(bends.end(), {piece->bends[from > to], piece->bends[from < to]});
  }
  mesh.SetEdgeFlags(flags);
  mesh.SetEdgeNormals(bends);
}
