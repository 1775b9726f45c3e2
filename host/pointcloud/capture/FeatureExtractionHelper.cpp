#include "host/pointcloud/capture/FeatureExtractionHelper.h"

#include "host/geometry/OlGePlane.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <random>

namespace {

using Points = LVBuffer<LVVector3T<double>>;

constexpr int c_mostPlanes = 8;
constexpr int c_trials = 200;  // find a plane that holds a third of the points in all but one of 2,000 searches
constexpr int c_refits = 3;
constexpr std::size_t c_leastPoints = 10;

auto Near(const OlGePlane& plane, double distance) {
  return [=](const OlGePoint3d& point) { return std::abs(plane.signedDistanceTo(point)) <= distance; };
}

// Of planes through three of the points, the one that has most.
std::optional<OlGePlane> BestTrial(const Points& points, double distance, std::minstd_rand& random) {
  const auto any = [&]() -> OlGePoint3d { return points[random() % points.size()]; };
  std::optional<OlGePlane> best;
  std::ptrdiff_t most = 0;
  for (int trial = 0; trial < c_trials && most < std::ssize(points); ++trial) {
    const OlGePoint3d a = any(), b = any(), c = any();
    const OlGeVector3d normal = (b - a).crossProduct(c - a);
    if (!(normal.length() > 0)) continue;
    const OlGePlane plane(a, normal / normal.length());
    if (const std::ptrdiff_t count = std::ranges::count_if(points, Near(plane, distance)); count > most)
      best = plane, most = count;
  }
  return best;
}

// By least squares, to the points near it. The normal is where they scatter least, which is where the adjugate of
// their scatter matrix stretches most: multiplying by it turns the rough normal there.
OlGePlane Refitted(const OlGePlane& rough, const Points& all, double distance) {
  Points points;
  std::ranges::copy_if(all, std::back_inserter(points), Near(rough, distance));
  if (points.size() < 3) return rough;
  OlGeVector3d sum;
  for (const OlGePoint3d point : points) sum += point - rough.origin();
  const OlGePoint3d centre = rough.origin() + sum / static_cast<double>(points.size());

  OlGeVector3d x, y, z;
  for (const OlGePoint3d point : points) {
    const OlGeVector3d d = point - centre;
    x += d * d.x, y += d * d.y, z += d * d.z;
  }
  OlGeVector3d normal = rough.normal();
  for (int step = 0; step < 8; ++step) {
    const OlGeVector3d next =
        y.crossProduct(z) * normal.x + z.crossProduct(x) * normal.y + x.crossProduct(y) * normal.z;
    if (next.length() > 0) normal = next / next.length();
  }
  return {centre, normal};
}

// The noise of a wall reaches beyond the distance, and would make further planes beside it.
bool Repeats(const OlGePlane& plane, const Plane& found, const PlaneDetectOption& option) {
  const OlGePlane known(found.origin, OlGePoint3d(found.normal).asVector());
  return std::abs(known.normal().dotProduct(plane.normal())) >= std::cos(option.angle * std::numbers::pi / 180) &&
         Near(known, option.distance + option.mergeDistance)(plane.origin());
}

}  // namespace

std::int32_t FeatureExtractionHelper::detectPlanes(LVIPointCloudData* data, LVBuffer<Plane>* planes,
                                                   const PlaneDetectOption& option) {
  if (!data || !planes || !(option.distance > 0)) return Failed;
  planes->clear();
  Points left = data->points;
  const std::size_t least = std::max(c_leastPoints, left.size() / 50);
  std::minstd_rand random(1);
  for (int round = 0; round < c_mostPlanes && left.size() >= least; ++round) {
    std::optional<OlGePlane> plane = BestTrial(left, option.distance, random);
    if (!plane) break;
    for (int refit = 0; option.refits && refit < c_refits; ++refit) plane = Refitted(*plane, left, option.distance);

    const auto others = std::ranges::stable_partition(left, Near(*plane, option.distance)).begin();
    Points own(left.begin(), others);
    left.erase(left.begin(), others);
    if (own.size() < least) break;
    if (std::ranges::none_of(*planes, [&](const Plane& found) { return Repeats(*plane, found, option); }))
      planes->push_back({plane->origin(), OlGePoint3d::kOrigin + plane->normal(), std::move(own)});
  }
  return Succeeded;
}
