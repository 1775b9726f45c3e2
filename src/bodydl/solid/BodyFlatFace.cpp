/*
 * Refills a flat face with finer edges from its border alone. The flagged sides of the source
 * triangles are linked into loops, each side is subdivided along its bends, and the loops are
 * triangulated anew in the plane, so inner edges of the source disappear. Fill must succeed before
 * its points and triangles are used, or TexturePlaces is called. It uses up the sides as it
 * follows them, so it can run only once for each object.
 */
#include "bodydl/solid/BodyFlatFace.h"

#include "host/geometry/OlGePlane.h"
#include "host/graphics/values/GRxEnhancedMeshUtils.h"
#include "host/modeler/shapes/MIxTriangulate.h"
#include "host/scene/lists/TGxDisplayListMesh.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <span>
#include <utility>

namespace {

double Cross(const OlGeVector2d& a, const OlGeVector2d& b) { return a.x * b.y - a.y * b.x; }
double Dot(const OlGeVector2d& a, const OlGeVector2d& b) { return a.x * b.x + a.y * b.y; }

// Puts the points of a loop exactly on one line where they are so but for the error. Otherwise a straight border that
// is bent by single precision would be lined with slivers.
void Straighten(std::span<OlGePoint2d> loop, double error) {
  // The index wraps round, so a run may end on the loop's first point.
  const auto at = [&](std::size_t i) -> OlGePoint2d& { return loop[i % loop.size()]; };
  const auto isStraight = [&](std::size_t from, std::size_t to) {
    const OlGeVector2d line = at(to) - at(from);
    const double length = std::sqrt(Dot(line, line));
    double before = 0;
    for (std::size_t i = from + 1; i < to; ++i) {
      const OlGeVector2d way = at(i) - at(from);
      const double along = Dot(way, line);
      // Points between must advance strictly from start to end, which keeps out doublings back and
      // zero lengths. The cross product is the distance from the line times its length, hence the
      // error is scaled likewise.
      if (!(along > before && along < length * length && std::abs(Cross(way, line)) <= error * length)) return false;
      before = along;
    }
    return true;
  };
  for (std::size_t from = 0; from + 1 < loop.size();) {
    std::size_t to = from + 1;
    while (to < loop.size() && isStraight(from, to + 1)) ++to;
    const OlGePoint2d start = at(from);
    const OlGeVector2d line = at(to) - start;
    for (std::size_t i = from + 1; i < to; ++i) {
      // Slides the point to its foot on the line: between (0,0) and (4,0), the point (1, 1e-7) has
      // part 4/16 = 0.25 and lands on (1,0). The division is reached only with points between, and
      // isStraight then guarantees a length above zero.
      const double part = Dot(at(i) - start, line) / Dot(line, line);
      at(i) = start + OlGeVector2d{line.x * part, line.y * part};
    }
    // The next run starts at the corner where this one ended, so corners that end a run do not
    // move before it begins.
    from = to;
  }
}

class FlatFace {
 public:
  // The first point and its normal define the plane for the whole face, so the source must have at
  // least one of each.
  explicit FlatFace(const TGxDisplayListEnhancedMesh& source) : m_source(source), m_sides(source.GetPoints().size()) {
    OlGePoint3d origin;
    OlGePlane(source.GetPoints().front(), source.GetNormals().front()).getCoordSystem(origin, m_u, m_v);
  }

  std::vector<GRxPoint3f> points;
  std::vector<std::int32_t> triangles;

  bool Fill(std::int32_t n) {
    std::vector<std::vector<GRxPoint3f>> loops;
    if (!FindSides() || !FollowLoops(n, loops)) return false;
    // The outer loop comes first; it alone runs counter-clockwise.
    const auto firstHole = std::partition(loops.begin(), loops.end(), [&](const auto& loop) { return Area(loop) > 0; });
    // Exactly one loop may have a positive area. None, or two separate outlines, make the face
    // fail.
    if (firstHole != loops.begin() + 1) return false;

    std::vector<std::int32_t> loopEnds;
    std::vector<OlGePoint2d> flat;
    for (const std::vector<GRxPoint3f>& loop : loops) {
      for (const GRxPoint3f& point : loop) flat.push_back(OnPlane(point));
      // The points of this loop are not yet appended, so points.size() is where it begins in flat;
      // the insertion has to come after. Only the flat copy is straightened, the points in space
      // stay as subdivided, and both keep the same indices.
      Straighten(std::span(flat).subspan(points.size()), Error());
      points.insert(points.end(), loop.begin(), loop.end());
      // Ends are cumulative: loops of 8 and 4 points give 8 and 12.
      loopEnds.push_back(static_cast<std::int32_t>(points.size()));
    }
    MIxTriangulate(flat, loopEnds, triangles);
    return true;
  }

  // All over the face the places of textures run as they do in its largest triangle.
  std::vector<GRxTexCoord2> TexturePlaces(std::span<const GRxTexCoord2> sourcePlaces) const {
    const TGxConnectivity corners = m_source.GetConnectivity();
    double doubleArea = 0;
    OlGePoint2d at;
    OlGeVector2d ab, ac;
    GRxTexCoord2 a, b, c;
    for (std::size_t i = 0; i + 2 < corners.size(); i += 3) {
      const OlGePoint2d p = OnPlane(m_source.GetPoints()[corners[i]]);
      const OlGeVector2d toB = OnPlane(m_source.GetPoints()[corners[i + 1]]) - p;
      const OlGeVector2d toC = OnPlane(m_source.GetPoints()[corners[i + 2]]) - p;
      // Triangles without area, or clockwise in the plane, are passed over. If none is left, all
      // points get the default place.
      if (!(Cross(toB, toC) > doubleArea)) continue;
      doubleArea = Cross(toB, toC);
      at = p, ab = toB, ac = toC;
      a = sourcePlaces[corners[i]], b = sourcePlaces[corners[i + 1]], c = sourcePlaces[corners[i + 2]];
    }
    std::vector<GRxTexCoord2> places(points.size(), a);
    for (std::size_t i = 0; doubleArea > 0 && i < points.size(); ++i) {
      const OlGeVector2d to = OnPlane(points[i]) - at;
      // Weights of corners b and c by area. With ab = (2,0), ac = (0,2) and to = (1,1), the double
      // area is 4 and both weights are 2/4 = 0.5, halfway between b and c. Points outside the
      // triangle get weights beyond 0 to 1 and are extrapolated.
      const double ofB = Cross(to, ac) / doubleArea, ofC = Cross(ab, to) / doubleArea;
      places[i] = {static_cast<float>(a.u + (b.u - a.u) * ofB + (c.u - a.u) * ofC),
                   static_cast<float>(a.v + (b.v - a.v) * ofB + (c.v - a.v) * ofC)};
    }
    return places;
  }

 private:
  struct Side {
    std::int32_t to = -1;  // -1: none begins here, or it was followed already
    std::array<GRxVector3f, 2> bends;
  };

  OlGePoint2d OnPlane(const OlGePoint3d& point) const {
    return {point.asVector().dotProduct(m_u), point.asVector().dotProduct(m_v)};
  }

  // How far points may be off: they were rounded twice.
  double Error() const {
    float farthest = 0;
    for (const GRxPoint3f& p : m_source.GetPoints())
      farthest = std::max({farthest, std::abs(p.x), std::abs(p.y), std::abs(p.z)});
    // The tolerance grows with the distance from the origin, as float rounding does: a largest
    // coordinate of 1000 gives about 0.0005.
    return 4 * std::numeric_limits<float>::epsilon() * farthest;
  }

  // A fan of signed triangles from the first point, positive for counter-clockwise loops. Fewer
  // than three points give 0, which Fill takes for a hole.
  double Area(const std::vector<GRxPoint3f>& loop) const {
    const OlGePoint2d first = OnPlane(loop.front());
    double doubleArea = 0;
    for (std::size_t i = 2; i < loop.size(); ++i)
      doubleArea += Cross(OnPlane(loop[i - 1]) - first, OnPlane(loop[i]) - first);
    return doubleArea / 2;
  }

  // The sides of triangles that lie on the border, by the points where they begin.
  bool FindSides() {
    const TGxConnectivity corners = m_source.GetConnectivity();
    const auto& flags = m_source.GetEdgeFlags();
    const auto& bends = m_source.GetEdgeNormals();
    if (flags.size() * 32 < corners.size()) return false;
    std::size_t bend = 0;
    for (std::size_t i = 0; i < corners.size(); ++i) {
      if (!(flags[i / 32] & 0x80000000u >> i % 32)) continue;
      const std::uint32_t from = corners[i], to = corners[i % 3 == 2 ? i - 2 : i + 1];
      // A point can begin only one side, so borders that touch themselves in a point are refused,
      // as are missing bends.
      if (std::max(from, to) >= m_sides.size() || m_sides[from].to >= 0 || bend + 2 > bends.size()) return false;
      m_sides[from] = {static_cast<std::int32_t>(to),
                       {TGxDisplayListEnhancedMesh::UnpackNormal(bends[bend]),
                        TGxDisplayListEnhancedMesh::UnpackNormal(bends[bend + 1])}};
      // Bends are stored for flagged sides only, so this index moves apart from the corner index,
      // in the order in which BodyFaceBorder::Mark writes them.
      bend += 2;
    }
    return true;
  }

  bool FollowLoops(std::int32_t n, std::vector<std::vector<GRxPoint3f>>& loops) {
    const auto ends = m_source.GetPoints();
    for (std::size_t start = 0; start < m_sides.size(); ++start) {
      if (m_sides[start].to < 0) continue;
      std::vector<GRxPoint3f>& loop = loops.emplace_back();
      std::size_t from = start;
      do {
        // Taking the side out marks it as followed. Meeting an empty one before the start is
        // reached means that the border does not close.
        const Side side = std::exchange(m_sides[from], {});
        if (side.to < 0) return false;
        std::vector<GRxPoint3f> pieces;
        GRxEnhancedMeshUtils::SubdivideAllEdges(n, std::array{ends[from], ends[side.to]}, side.bends, pieces);
        // The last point of a side is also the first of the next, so it is left out to avoid
        // doubles.
        loop.insert(loop.end(), pieces.begin(), pieces.end() - 1);
        from = side.to;
      } while (from != start);
    }
    return !loops.empty();
  }

  const TGxDisplayListEnhancedMesh& m_source;
  OlGeVector3d m_u, m_v;
  std::vector<Side> m_sides;
};

}  // namespace

bool SubdivideFlatFace(const TGxDisplayListEnhancedMesh& source, std::int32_t n, TGxDisplayListMesh& finer) {
  FlatFace face(source);
  // On failure the finer mesh has not been touched.
  if (!face.Fill(n)) return false;
  finer.SetPoints(face.points);
  finer.SetNormals(std::vector(face.points.size(), source.GetNormals().front()));
  finer.SetConnectivity(std::vector<std::uint32_t>(face.triangles.begin(), face.triangles.end()));
  if (const auto places = source.GetTextureCoordinates()) finer.SetTextureCoordinates(face.TexturePlaces(*places));
  return true;
}
