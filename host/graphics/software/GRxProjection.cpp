/*
 * Takes points of a primitive from model space to samples on the screen, with their normals,
 * colours and texture coordinates. Corners are gathered in model space first and projected
 * afterwards, either all at once for a primitive or one by one while a triangle is cut. The last
 * number of a projected normal carries 1 / distance, and 0 there marks a point before the near
 * plane, which has no usable place on the screen.
 */
#include "host/graphics/software/GRxProjection.h"

#include "host/graphics/software/GRxThreads.h"
#include "host/utility/LargePages.h"

#include <algorithm>
#include <cmath>

GRxProjection::Corner GRxProjection::CornerOf(const GRxPrimitive& primitive, std::size_t point, GRxFloat4 color) {
  Corner corner;
  corner.point = primitive.points[point];
  corner.color = color;
  // Normals and texture coordinates may be fewer than the points; a corner beyond their end keeps
  // zeros.
  if (point < primitive.normals.size()) {
    const GRxVector3f& n = primitive.normals[point];
    corner.normal = GRxFloat4{n.x, n.y, n.z, 0};
  }
  if (point < primitive.texCoords.size()) {
    corner.u = primitive.texCoords[point].u;
    corner.v = primitive.texCoords[point].v;
  }
  return corner;
}

double GRxProjection::Distance(const OlGePoint3d& p) const {
  const auto& row = modelToDevice.entry[3];
  return row[0] * p.x + row[1] * p.y + row[2] * p.z + row[3];
}

GRxRasterVertex GRxProjection::Project(const Corner& corner) const {
  const OlGePoint3d& p = corner.point;
  const auto along = [&](int row) {
    const auto& m = modelToDevice.entry[row];
    return m[0] * p.x + m[1] * p.y + m[2] * p.z + m[3];
  };
  GRxRasterVertex vertex;
  const double distance = isPerspective ? along(3) : 1.0, weight = 1 / distance;
  vertex.x = along(0) * weight;
  vertex.y = along(1) * weight;
  vertex.z = along(2) * weight;
  vertex.u = corner.u;
  vertex.v = corner.v;
  vertex.normal = normalX * corner.normal[0] + normalY * corner.normal[1] + normalZ * corner.normal[2];
  // With the near plane at 1, a point at distance 4 gets 0.25 and one at 0.5 gets 0.
  vertex.normal[3] = distance >= nearest ? static_cast<float>(weight) : 0.0f;
  vertex.color = corner.color;
  return vertex;
}

void GRxProjection::ProjectPoints(const GRxPrimitive& primitive, const GRxRasterPaint& paint,
                                  std::vector<GRxRasterVertex>& vertices) const {
  constexpr std::size_t c_manyPoints = 50'000;  // are worth the start of several threads
  const bool pointColors = GRxHasPointColors(primitive);
  const std::size_t count = primitive.points.size();
  // Emptied first, so that growing has no old vertices to carry over.
  if (vertices.capacity() < count) {
    vertices = {};
    ReserveInLargePages(vertices, count);
  }
  vertices.resize(count);
  const auto project = [&](std::size_t from, std::size_t to) {
    for (std::size_t i = from; i < to; ++i) {
      const GRxFloat4 color = pointColors ? GRxColorAt(primitive, i, paint.diffuse[3]) : paint.diffuse;
      vertices[i] = Project(CornerOf(primitive, i, color));
    }
  };
  if (count < c_manyPoints) return project(0, count);
  const std::size_t parts = GRxThreadCount();
  // Neighbouring parts share a bound, so no point is missed or written twice: 50,000 points in 3
  // parts split at 16,666 and 33,333.
  GRxInParallel(parts, [&](std::size_t part) { project(count * part / parts, count * (part + 1) / parts); });
}

// Walks around the sides, so the order of corners stays. Distances 3, 1, 3 with the plane at 2
// leave four: the first corner, two crossings, the third corner.
int GRxProjection::Cut(const std::array<Corner, 3>& triangle, std::array<GRxRasterVertex, 4>& rest) const {
  int count = 0;
  for (int k = 0; k < 3; ++k) {
    const Corner &a = triangle[k], &b = triangle[(k + 1) % 3];
    const double atA = Distance(a.point) - nearest, atB = Distance(b.point) - nearest;
    if (atA >= 0) rest[count++] = Project(a);
    // Past this the signs differ, so the division below cannot be by zero.
    if ((atA < 0) == (atB < 0)) continue;
    const double t = atA / (atA - atB);
    const auto weight = static_cast<float>(t);
    Corner crossing;
    // Mixed before projecting, because perspective makes values change unevenly along the side.
    crossing.point = a.point + (b.point - a.point) * t;
    crossing.normal = a.normal + (b.normal - a.normal) * weight;
    crossing.color = a.color + (b.color - a.color) * weight;
    crossing.u = a.u + (b.u - a.u) * weight;
    crossing.v = a.v + (b.v - a.v) * weight;
    GRxRasterVertex& at = rest[count++] = Project(crossing);
    // Rounding may put the crossing just before the plane; its 0 would spoil later divisions by
    // this number.
    if (at.normal[3] <= 0) at.normal[3] = static_cast<float>(1 / nearest);
  }
  return count;
}

GRxFloat4 GRxWithOpacity(GRxFloat4 color, float opacity) {
  color[3] = std::min(std::abs(opacity), 1.0f);
  return color;
}

bool GRxHasPointColors(const GRxPrimitive& primitive) {
  return !primitive.colors.empty() && primitive.colors.size() == primitive.points.size();
}

GRxFloat4 GRxColorAt(const GRxPrimitive& primitive, std::size_t index, float opacity) {
  if (primitive.colors.empty()) return GRxFloat4{};
  const GRxColor& color = primitive.colors[std::min(index, primitive.colors.size() - 1)];
  // The smaller one counts: alpha -0.8 with opacity 0.5 gives 0.5.
  return GRxWithOpacity(GRxFloat4{color.red, color.green, color.blue, color.alpha},
                        std::min(std::abs(color.alpha), opacity));
}
