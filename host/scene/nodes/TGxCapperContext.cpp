/*
 * Draws the cut faces and outlines of a section view from flat coordinate and index buffers, and
 * keeps the capper and slicing planes used for them. DrawFaces turns its buffers into points, has
 * CalculateVertexData derive normals and, with an image, texture coordinates, then draws one or
 * two passes under a pushed target state. The drawing functions are static and use no member of a
 * context, so callers can pass buffers of their own.
 */
#include "host/scene/nodes/TGxCapperContext.h"

#include "host/geometry/OlGePlane.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/targets/GRxLogicalContext.h"
#include "host/graphics/targets/GRxSlicerCapper.h"

#include <algorithm>
#include <mutex>

// Constructor and destructor are defined here because the header only declares GRxSlicerCapper,
// and the unique_ptr needs the full type to delete it.
TGxCapperContext::TGxCapperContext() = default;
TGxCapperContext::~TGxCapperContext() = default;

void TGxCapperContext::SlicerCapper(const GRxSlicerCapper& capper) {
  // The new copy replaces the old one, so a pointer that SlicerCapper() gave out earlier no longer
  // holds.
  m_slicerCapper = std::make_unique<GRxSlicerCapper>(capper);
}

void TGxCapperContext::ClearSlicerCapper() { m_slicerCapper.reset(); }

namespace {

// Depth priorities of what lies in the cut plane. Inner sides stay behind the geometry that ends there.
constexpr std::int32_t c_outerSide = 1, c_innerSide = -64, c_outline = 12;

void SetMaterial(GRxDrawTarget& target, const GRxMaterial& material) {
  target.SetMaterial(material);
  target.EnableTransparency(material.GetTransparency() < 1);
}

}  // namespace

void TGxCapperContext::SetGPUPlane(std::int32_t which, const OlGePoint3d& a, const OlGePoint3d& b, const OlGePoint3d& c,
                                   const OlGeVector3d& normal) {
  // The mutex is static, so writers of all contexts share it, and a plane's corners and normal are
  // replaced together.
  static std::mutex mutex;
  const std::lock_guard lock(mutex);
  // at() throws for any index but 0 and 1, negative ones included.
  m_gpuPlanes.at(which) = {{a, b, c}, normal};
}

void TGxCapperContext::DrawFaces(GRxDrawTarget& target, const GRxMaterial& material, GRxImage* image,
                                 std::span<const float> coordinates, std::span<const std::uint32_t> triangles,
                                 bool innerSidesShow, const DrawMesh& drawMesh) {
  const std::vector<GRxPoint3f> points = GRxPointsOf(coordinates);
  std::vector<GRxVector3f> normals;
  std::vector<GRxTexCoord2> texCoords;
  CalculateVertexData(points, triangles, normals, texCoords, image);
  {
    const GRxPushedState state(&target);
    target.EnableTexture(image, image, false);
    SetMaterial(target, material);
    target.ApplyLogicalContext(GRxOpensContent);
    const auto draw = [&](std::int32_t hiddenSide, std::int32_t priority) {
      target.SetFaceCulling(hiddenSide);
      target.SetDepthPriority(priority);
      if (drawMesh) drawMesh(points, triangles, normals, texCoords);
      else target.DrawTriMesh(points, triangles, normals, {}, texCoords);
    };
    // Each pass culls one side, so that the two sides can have different depth priorities.
    draw(1, c_outerSide);
    if (innerSidesShow) draw(2, c_innerSide);
  }
  target.ApplyLogicalContext(GRxClosesContent);
}

void TGxCapperContext::DrawOutline(GRxDrawTarget& target, const GRxMaterial& material,
                                   std::span<const float> coordinates, std::span<const std::uint32_t> segments) {
  const GRxPushedState state(&target);
  SetMaterial(target, material);
  target.SetDepthPriority(c_outline);
  target.DrawLineMesh(GRxPointsOf(coordinates), segments);
}

void TGxCapperContext::CalculateVertexData(std::span<const GRxPoint3f> points, std::span<const std::uint32_t> triangles,
                                           std::vector<GRxVector3f>& normals, std::vector<GRxTexCoord2>& texCoords,
                                           bool textured) {
  normals.assign(points.size(), {});
  texCoords.assign(textured ? points.size() : 0, {});
  std::vector<double> largest(points.size());  // triangle at each point, which decides: a sliver may look anywhere
  for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
    const std::uint32_t corners[] = {triangles[i], triangles[i + 1], triangles[i + 2]};
    // Checked before any point is read; one bad index drops the whole triangle.
    if (std::max({corners[0], corners[1], corners[2]}) >= points.size()) continue;
    const OlGePoint3d a = points[corners[0]], b = points[corners[1]], c = points[corners[2]];
    const OlGeVector3d normal = (b - a).crossProduct(c - a);
    // Twice the triangle's area: corners (0,0,0), (2,0,0) and (0,2,0) give 4. A point shared with
    // a triangle of size 0.1 takes its normal from this one, in whichever order they come.
    const double size = normal.length();
    // The plane goes through the origin, and positions are measured from there too, so triangles
    // in one cap plane share their axes and the texture runs on across their edges.
    const OlGePlane plane({}, normal);
    OlGePoint3d origin;
    OlGeVector3d u, v;
    plane.getCoordSystem(origin, u, v);
    for (const std::uint32_t corner : corners) {
      // Nothing is averaged; between equal sizes the later triangle wins.
      if (size < largest[corner]) continue;
      largest[corner] = size;
      normals[corner] = GRxVector3f(plane.normal());
      const OlGeVector3d position = OlGePoint3d(points[corner]).asVector();
      if (textured)
        texCoords[corner] = {static_cast<float>(position.dotProduct(u)), static_cast<float>(position.dotProduct(v))};
    }
  }
}
