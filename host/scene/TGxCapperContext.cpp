/*
 * Keeps its own copy of a slicer capper, and computes flat normals and planar texture coordinates
 * for indexed triangles.
 */
#include "host/scene/TGxCapperContext.h"

#include "host/geometry/OlGePlane.h"
#include "host/graphics/GRxSlicerCapper.h"

#include <algorithm>

TGxCapperContext::TGxCapperContext() = default;
TGxCapperContext::~TGxCapperContext() = default;

void TGxCapperContext::SlicerCapper(const GRxSlicerCapper& capper) {
  m_slicerCapper = std::make_unique<GRxSlicerCapper>(capper);
}

void TGxCapperContext::ClearSlicerCapper() { m_slicerCapper.reset(); }

void TGxCapperContext::CalculateVertexData(std::int32_t, std::span<const GRxPoint3f> points,
                                           std::span<const std::uint32_t> triangles, std::vector<GRxVector3f>& normals,
                                           std::vector<GRxTexCoord2>& texCoords, bool textured) const {
  normals.assign(points.size(), {});
  texCoords.assign(textured ? points.size() : 0, {});
  // One or two indices left over at the end are ignored: 7 indices make two triangles.
  for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
    const std::uint32_t corners[] = {triangles[i], triangles[i + 1], triangles[i + 2]};
    if (std::max({corners[0], corners[1], corners[2]}) >= points.size()) continue;
    const OlGePoint3d a = points[corners[0]], b = points[corners[1]], c = points[corners[2]];
    // The plane goes through the coordinate origin, not the triangle, so triangles with equal
    // normals share one texture frame and a pattern runs on from one to the next.
    const OlGePlane plane({}, (b - a).crossProduct(c - a));
    OlGePoint3d origin;
    OlGeVector3d u, v;
    plane.getCoordSystem(origin, u, v);
    for (const std::uint32_t corner : corners) {
      // Nothing is averaged: a vertex that several triangles use keeps the values of the last one.
      normals[corner] = GRxVector3f(plane.normal());
      const OlGeVector3d position = OlGePoint3d(points[corner]).asVector();
      if (textured)
        texCoords[corner] = {static_cast<float>(position.dotProduct(u)), static_cast<float>(position.dotProduct(v))};
    }
  }
}
