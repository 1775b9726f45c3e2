/*
 * Makes sample scans of two kinds. For a casting, the modeller's facets are gathered face by face,
 * joined at equal points and evened out by turning diagonals and halving long sides in
 * alternation; then the triangles are coloured, and last the points are moved. A sheet is computed
 * directly as a grid of squares with texture coordinates. Both hand back a Scan whose triangles
 * are triples of indices into its points.
 */
#include "app/mesh/Scanner.h"

#include "host/framework/services/IFxMeshUtil.h"
#include "host/graphics/targets/GRxUtil.h"
#include "host/modeler/bodies/MIxFACET.h"
#include "host/modeler/bodies/mix.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <unordered_map>

namespace {

// Takes the triangles of all faces, each with points of its own.
class Collector : public mix::MixTriMesh {
 public:
  Scan scan;

  // Indices start from 0 again in each face, so the number of points gathered so far is added to
  // them: after a face of 10 points, index 3 of the next becomes 13. The points of a face must
  // arrive in the order of their indices, as only their place in the list counts.
  void OnBeginFace(const MIxFACE&) override { m_first = static_cast<std::uint32_t>(scan.points.size()); }
  bool OnCounts(std::int32_t, std::int32_t, std::int32_t) override { return true; }
  std::int32_t OnPoint(std::int32_t index, const OlGePoint3d& point, const OlGeVector3d&, const OlGePoint2d&) override {
    scan.points.emplace_back(point);
    return index;
  }
  void OnIndex(std::int32_t, std::int32_t, std::int32_t point) override {
    scan.triangles.push_back(m_first + static_cast<std::uint32_t>(point));
  }
  void OnEdge(const MIxEDGE&, std::int32_t, std::int32_t, std::int32_t, std::int32_t) override {}
  void OnEndFace() override {}

 private:
  std::uint32_t m_first = 0;
};

using Index = std::uint32_t;
// The direction counts: 1 to 2 and 2 to 1 have different keys. TurnDiagonals finds the neighbour
// by the reversed key, while HalveLongSides sorts the ends so that both neighbours share one.
std::uint64_t SideKey(Index from, Index to) { return std::uint64_t{from} << 32 | to; }

// Halves the sides that are too long, once each; both their triangles do so alike. False when none was.
bool HalveLongSides(Scan& scan, double limit) {
  std::unordered_map<std::uint64_t, Index> middles;
  const auto points = static_cast<Index>(scan.points.size());
  const auto lengthOf = [&](Index a, Index b) {
    // Sides that end in a middle made during this pass count as 0 and wait for the next one, as do
    // those with an index that leads nowhere.
    return std::max(a, b) < points ? OlGePoint3d(scan.points[a]).distanceTo(scan.points[b]) : 0;
  };
  // After a halving, i stays where it is and the other half goes to the end of the list, so both
  // are looked at again. A triangle with three sides over the limit thus becomes four in one pass.
  for (std::size_t i = 0; i < scan.triangles.size();) {
    std::array corners{scan.triangles[i], scan.triangles[i + 1], scan.triangles[i + 2]};
    const std::array sides{lengthOf(corners[0], corners[1]), lengthOf(corners[1], corners[2]),
                           lengthOf(corners[2], corners[0])};
    const auto longest = std::ranges::max_element(sides);
    if (*longest <= limit) {
      i += 3;
      continue;
    }
    // Turning the corners round brings the longest side to the front, from a to b, and keeps the
    // way the triangle faces.
    std::ranges::rotate(corners, corners.begin() + (longest - sides.begin()));
    const auto [a, b, c] = corners;
    // The index offered counts only if the side is new; otherwise the middle that the neighbour
    // made is used, and no crack opens between them.
    const auto [middle, isNew] =
        middles.emplace(SideKey(std::min(a, b), std::max(a, b)), static_cast<Index>(scan.points.size()));
    const OlGePoint3d from = scan.points[a], to = scan.points[b];
    if (isNew) scan.points.emplace_back(from + (to - from) / 2);
    std::ranges::copy(std::array{a, middle->second, c}, &scan.triangles[i]);
    scan.triangles.insert(scan.triangles.end(), {middle->second, b, c});
  }
  return !middles.empty();
}

// Where two triangles in one plane would be plumper with the other diagonal, takes that. False when none would.
bool TurnDiagonals(Scan& scan) {
  std::vector<Index>& corners = scan.triangles;
  const auto after = [](std::size_t corner) { return corner % 3 == 2 ? corner - 2 : corner + 1; };
  const auto at = [&](std::size_t corner) { return OlGePoint3d(scan.points[corners[corner]]); };
  std::unordered_map<std::uint64_t, std::size_t> sides;  // the corner that each begins at
  std::vector<bool> isTurned(scan.TriangleCount());
  for (std::size_t i = 0; i < corners.size(); ++i) {
    // The entries for the sides of a turned triangle no longer hold, so it is left alone until the
    // next pass.
    if (isTurned[i / 3]) continue;
    sides.emplace(SideKey(corners[i], corners[after(i)]), i);
    const auto beyond = sides.find(SideKey(corners[after(i)], corners[i]));
    if (beyond == sides.end() || isTurned[beyond->second / 3]) continue;
    const std::size_t j = beyond->second;
    // The common side runs from a to b in one triangle and back in the other; c and d are the
    // corners facing it.
    const OlGePoint3d a = at(i), b = at(j), c = at(after(after(i))), d = at(after(after(j)));
    const OlGeVector3d atC = (a - c).crossProduct(b - c), atD = (b - d).crossProduct(a - d);
    // Normals up to about a quarter of a degree apart pass as flat, so that a turn does not change
    // the shape noticeably.
    const bool isFlat = atC.dotProduct(atD) >= 0.99999 * atC.length() * atD.length();
    const double facing =
        std::atan2(atC.length(), (a - c).dotProduct(b - c)) + std::atan2(atD.length(), (b - d).dotProduct(a - d));
    // The angles at c and d together must exceed 180 degrees. With 120 each, the turn leaves 120
    // for the other two together. In a square they make exactly 180, and the margin of 0.01 keeps
    // such pairs from being turned back and forth.
    if (!isFlat || facing < std::numbers::pi + 0.01) continue;
    // Triangles a, b, c and b, a, d become a, d, c and b, c, d, facing the same way as before.
    corners[after(i)] = corners[after(after(j))];
    corners[after(j)] = corners[after(after(i))];
    isTurned[i / 3] = isTurned[j / 3] = true;
  }
  return std::find(isTurned.begin(), isTurned.end(), true) != isTurned.end();
}

// The modeller leaves flat faces in a few long triangles; a scanner covers them with small ones.
void CoverEvenly(Scan& scan, double longestSide) {
  constexpr int c_turns = 6;
  // A turn can make a side that is too long, so the halving has the last word: the loop ends only
  // when it finds nothing to halve.
  do {
    for (int turn = 0; turn < c_turns && TurnDiagonals(scan);) ++turn;
  } while (HalveLongSides(scan, longestSide));
}

// How far a point has moved as the casting cooled; at most 1 along each axis.
OlGeVector3d WarpAt(const OlGePoint3d& p) {
  return {std::sin(0.5 * p.y + 0.3 * p.z + 0.4) * std::cos(0.3 * p.x), std::sin(0.7 * p.x + 0.5) * std::cos(0.4 * p.z),
          std::cos(0.55 * p.x - 0.8) * std::cos(0.45 * p.y + 0.3)};
}

}  // namespace

Scan ScanCasting(const MIxBODY& body, double pitch, double warp) {
  Collector collector;
  mix::MIxFACET faceter(&collector);
  faceter.set_refinement(body, pitch / 20, 15, 0, pitch, true);
  faceter.compute(mix::get_all_faces(body));
  Scan scan = std::move(collector.scan);
  // Faces come with points of their own along common edges. Unless these are joined, neighbours
  // across an edge share no indices and the casting is not closed.
  FWxMeshUtil::Get().RemoveDuplicateVertices(scan.points, scan.triangles, IFxMeshUtil::c_usualDecimals);
  CoverEvenly(scan, 1.5 * pitch);

  for (std::size_t i = 0; i < scan.triangles.size(); i += 3) {
    const OlGePoint3d a = scan.points[scan.triangles[i]];
    const OlGeVector3d ab = OlGePoint3d(scan.points[scan.triangles[i + 1]]) - a;
    const OlGeVector3d ac = OlGePoint3d(scan.points[scan.triangles[i + 2]]) - a;
    // Measured at the centre of the triangle and along its normal, before the points move. The
    // three parts of the warp can add up to more than 1 here, which DeviationColor cuts off.
    scan.colors.push_back(DeviationColor(WarpAt(a + (ab + ac) / 3).dotProduct(ab.crossProduct(ac).normalize())));
  }
  for (GRxPoint3f& point : scan.points) point = GRxPoint3f(OlGePoint3d(point) + WarpAt(point) * warp);
  return scan;
}

GRxColor DeviationColor(double share) {
  GRxColor color{0, 0, 0, 1};
  // A share of -1 gives hue 2/3, 0 gives 1/3 and 1 gives 0.
  const auto hue = static_cast<float>((1 - std::clamp(share, -1.0, 1.0)) / 3);
  GRxUtil::HLStoRGB(hue, 0.55f, 0.8f, color.red, color.green, color.blue);
  return color;
}

Scan ScanSheet(double width, double depth, double bulge, std::uint32_t steps) {
  const std::uint32_t row = steps + 1;
  // Works from the number alone, so it also serves points not yet added. With 2 steps a row has 3
  // points, and point 5 lies at (1, 0.5). There must be at least one step.
  const auto placeOf = [&](std::uint32_t point) {
    return GRxTexCoord2{static_cast<float>(point % row) / static_cast<float>(steps),
                        static_cast<float>(point / row) / static_cast<float>(steps)};
  };
  Scan scan;
  for (std::uint32_t point = 0; point < row * row; ++point) {
    const auto [u, v] = placeOf(point);
    // Zero along the sides u = 0 and u = 1, and the full bulge in the middle; the ends v = 0 and v
    // = 1 still arch to 0.7 of it.
    const double height = bulge * std::sin(std::numbers::pi * u) * (0.7 + 0.3 * std::sin(std::numbers::pi * v));
    scan.points.emplace_back(OlGePoint3d(width * u, depth * v, height));
    // The last point of a row and the whole last row begin no square.
    if (point % row == steps || point / row == steps) continue;
    // Two triangles to a square, facing +z: with 2 steps, point 0 begins 0, 1, 4 and 0, 4, 3.
    for (const std::uint32_t step : {0u, 1u, row + 1, 0u, row + 1, row}) {
      scan.triangles.push_back(point + step);
      scan.texCoords.push_back(placeOf(point + step));
    }
  }
  return scan;
}
