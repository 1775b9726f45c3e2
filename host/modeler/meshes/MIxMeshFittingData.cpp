/*
 * Fits a plane to picked triangles of a mesh and gathers the triangles around them that lie in it.
 * FitPlane starts from the plane of MeanPlane and tilts it by least squares; SpreadIn then
 * collects what lies near the result. QuickfittingMeshGeometry repeats these two steps until the
 * set of triangles settles. Its output is written only once a plane has been found.
 */
#include "host/modeler/meshes/MIxMeshFittingData.h"

#include "host/modeler/meshes/QMFacets.h"
#include "host/modeler/meshes/QMTxBlendrixBody.h"
#include "host/runtime/RSeRow.h"

#include <algorithm>
#include <cmath>
#include <optional>

template <>
struct RSeRow<MIxMeshFittingData> {
  using Parent = void;
  static constexpr UTxLiteralStr name = u"MIxMeshFittingData";
  static constexpr bool storesNothing = true;
};
RSE_REGISTER_VALUE(MIxMeshFittingData)

namespace {

using QMM::Facets;
using Triangles = std::span<const std::uint32_t>;

// Through their centre of area, across the sum of their normals. None when they have no area, or no side in common.
std::optional<OlGePlane> MeanPlane(const Facets& facets, Triangles triangles) {
  OlGeVector3d normal, moment;
  double weights = 0;
  for (const std::uint32_t triangle : triangles) {
    const OlGeVector3d own = facets.Normal(triangle);
    normal += own;
    // The length of a triangle's normal is its weight. It is counted once for each of three
    // corners, hence the 3 in the sum of weights.
    for (const OlGePoint3d& corner : facets.Corners(triangle)) moment += corner.asVector() * own.length();
    weights += 3 * own.length();
  }
  // Normals that cancel, as on two equal faces back to back, give no direction. Written with a
  // negation, the test also catches weights of 0 and NaN.
  if (!(normal.length() > 1e-6 * weights)) return {};
  return OlGePlane(OlGePoint3d() + moment / weights, normal / normal.length());
}

// That one, tilted so that the squares of the corners' heights are least.
std::optional<OlGePlane> FitPlane(const Facets& facets, Triangles triangles) {
  const std::optional<OlGePlane> mean = MeanPlane(facets, triangles);
  if (!mean) return {};
  OlGePoint3d centre;
  OlGeVector3d u, v;
  mean->getCoordSystem(centre, u, v);
  // Sums for heights taken as a * x + b * y, with no constant term because the plane keeps going
  // through the centre.
  double xx = 0, xy = 0, yy = 0, xh = 0, yh = 0;
  for (const std::uint32_t triangle : triangles) {
    const double weight = facets.Normal(triangle).length();
    for (const OlGePoint3d& corner : facets.Corners(triangle)) {
      const double x = (corner - centre).dotProduct(u), y = (corner - centre).dotProduct(v);
      const double height = mean->signedDistanceTo(corner);
      xx += weight * x * x, xy += weight * x * y, yy += weight * y * y;
      xh += weight * x * height, yh += weight * y * height;
    }
  }
  const double det = xx * yy - xy * xy;
  // The determinant lies between 0 and xx * yy. Near 0 the corners are almost on one line through
  // the centre, which leaves the tilt around that line open, so the mean plane stays.
  if (!(det > 1e-12 * xx * yy)) return mean;
  // Solves the two equations for a and b. If all heights are 0.1 * x, then a = 0.1 and b = 0, and
  // the normal leans by 0.1 against u.
  return OlGePlane(centre, mean->normal() - u * ((xh * yy - yh * xy) / det) - v * ((yh * xx - xh * xy) / det));
}

double Deviation(const Facets& facets, Triangles triangles, const OlGePlane& plane) {
  double most = 0;
  for (const std::uint32_t triangle : triangles) {
    // A triangle without area has no say, however far off its corners are.
    if (facets.Normal(triangle).length() == 0) continue;
    for (const OlGePoint3d& corner : facets.Corners(triangle))
      most = std::max(most, std::abs(plane.signedDistanceTo(corner)));
  }
  return most;
}

// The narrow triangles of a wall may lie near the plane too.
std::vector<std::uint32_t> SpreadIn(const OlGePlane& plane, double tolerance, Facets& facets, Triangles seeds) {
  constexpr double c_cosOfSteepest = 0.7;
  return facets.Spread(seeds, [&](std::uint32_t, std::uint32_t next) {
    const OlGeVector3d normal = facets.Normal(next);
    // Multiplying by the length avoids a division by 0. A triangle without area passes with 0 >= 0
    // and a deviation of 0, so it does not stop the spread.
    return normal.dotProduct(plane.normal()) >= c_cosOfSteepest * normal.length() &&
           Deviation(facets, {&next, 1}, plane) <= tolerance;
  });
}

}  // namespace

// A few rough triangles tell little of the plane: it is fitted again to all that lies in it, until that stays the same.
bool MIxMeshUtil::QuickfittingMeshGeometry(const RSeRef<MIxPartition>&, MIxMesh::MeshFittingType type, Triangles seeds,
                                           const OlGePoint3d& point, double tolerance, MIxBlendrixBody* body,
                                           MIxMeshFittingData& out) {
  // The seeds must not be empty, or the maximum taken below would be undefined.
  if (!body || !body->GetMesh() || seeds.empty() || (type != MIxMesh::Any && type != MIxMesh::Plane)) return false;
  Facets& facets = Facets::Of(*body->GetMesh());
  if (std::ranges::max(seeds) >= facets.Count()) return false;
  const auto fit = [&](Triangles triangles) {
    const std::optional<OlGePlane> plane = FitPlane(facets, triangles);
    // Measured at the seeds even when the plane is fitted to more triangles, so that it cannot
    // drift away from what was picked.
    return plane && Deviation(facets, seeds, *plane) <= tolerance ? plane : std::nullopt;
  };
  std::optional<OlGePlane> plane = fit(seeds);
  if (!plane) return false;

  constexpr int c_mostRounds = 8;
  std::vector<std::uint32_t> covered = SpreadIn(*plane, tolerance, facets, seeds), before;
  // The limit ends the search if the sets keep changing. However the loop ends, covered is what
  // was spread from the present plane: a failed fit leaves both as they were.
  for (int round = 0; round < c_mostRounds && covered != before; ++round) {
    const std::optional<OlGePlane> better = fit(covered);
    if (!better) break;
    plane = better;
    before = std::exchange(covered, SpreadIn(*plane, tolerance, facets, seeds));
  }
  // The type as asked for: Any stays Any, though a plane was fitted.
  out.type = type;
  out.closestPoint = plane->closestPointTo(point);
  out.plane = *plane;
  out.deviation = Deviation(facets, covered, *plane);
  out.triangles = std::move(covered);
  return true;
}
