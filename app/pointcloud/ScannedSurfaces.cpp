/*
 * Throws random points at painted surfaces. Sample picks a surface by its share of the area and
 * then a spot on it, and PointOn turns that spot into a point with a place, a lit colour and a
 * region. The random numbers start from a fixed seed, so the number and the order of the draws
 * decide where every point lies.
 */
#include "app/pointcloud/ScannedSurfaces.h"

#include <algorithm>
#include <numbers>
#include <random>

namespace scanned {

static double WidthOf(const Surface& surface) {
  return surface.across.length() * (surface.isRound ? 2 * std::numbers::pi : 1);
}

// u and v run from 0 to 1.
static CellPoint PointOn(const Surface& surface, double u, double v, double noise, double grain) {
  const OlGeVector3d &along = surface.along, &across = surface.across;
  OlGeVector3d normal = along.crossProduct(across).normalize(), aside = across * v;
  if (surface.isRound) {
    const double angle = 2 * std::numbers::pi * v;
    // A quarter turn, v = 0.25, leads from `across` to the normal at the length of the radius.
    // This is a circle only while `across` stands at a right angle to `along`.
    aside = across * std::cos(angle) + normal * (across.length() * std::sin(angle));
    normal = aside / across.length();
  }
  const OlGePoint3d point = surface.origin + along * u + aside + normal * noise;
  const double light = (0.66 + 0.36 * std::abs(normal.dotProduct({0.25, -0.55, 0.8}))) * grain;
  const Color color = surface.paint(u * along.length(), v * WidthOf(surface));
  const auto lit = [&](int shift) {
    // The light can reach about 1.07, which would make 273 of 255 and spill into the next channel
    // without the limit.
    return std::min(static_cast<Color>((color >> shift & 255) * light), 255u) << shift;
  };
  return {static_cast<float>(point.x), static_cast<float>(point.y), static_cast<float>(point.z),
          0xFF000000 | lit(16) | lit(8) | lit(0), surface.region};
}

void AddBlock(std::vector<Surface>& all, const OlGePoint3d& corner, const OlGeVector3d& size, const Paint& paint,
              std::uint32_t region) {
  const OlGeVector3d x(size.x, 0, 0), y(0, size.y, 0), z(0, 0, size.z);
  all.insert(all.end(), {{corner, x, z, paint, region},
                         {corner + y, x, z, paint, region},
                         {corner, y, z, paint, region},
                         {corner + x, y, z, paint, region},
                         {corner + z, x, y, paint, region}});
}

std::vector<CellPoint> Sample(const std::vector<Surface>& surfaces, std::size_t count, double noise,
                              const std::function<bool(const OlGePoint3d&)>& isSeen) {
  std::vector<double> areaUpTo;
  for (double sum = 0; const Surface& surface : surfaces)
    areaUpTo.push_back(sum += surface.along.length() * WidthOf(surface));

  std::mt19937 random(1);
  const auto next = [&] { return static_cast<double>(random()) / (std::mt19937::max() + 1.0); };
  std::vector<CellPoint> points;
  points.reserve(count);
  while (points.size() < count) {
    // Areas of 2 and 6 add up to 2 and 8: a draw of 0.2 gives 1.6 and the first surface, 0.5 gives
    // 4 and the second. As next() stays below 1, the search ends inside the list, which must hold
    // some area.
    const Surface& surface = surfaces[std::ranges::upper_bound(areaUpTo, next() * areaUpTo.back()) - areaUpTo.begin()];
    const double u = next(), v = next(), off = (2 * next() - 1) * noise, grain = 0.95 + 0.1 * next();
    const CellPoint point = PointOn(surface, u, v, off, grain);
    if (!isSeen || isSeen(point.Point())) points.push_back(point);
  }
  return points;
}

}  // namespace scanned
