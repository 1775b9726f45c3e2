/*
 * Swaps the meshes of a face group for one closed mesh of 20 points and 36 triangles that roughly
 * follows their extent. WrapGroups pairs face groups with edge sets by index, WrapGroup decides
 * whether a group qualifies, and FarthestPoints finds the new corners. All checks come before the
 * group is emptied, so a group that is refused keeps its items.
 */
#include "bodydl/engine/BodyDLMerge.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"

#include <array>

namespace {

constexpr std::int32_t c_leastTriangles = 80;  // simpler groups are drawn as they are

// The directions to the corners of a regular dodecahedron, one of each opposite pair. Points 2i and 2i + 1 of a wrap
// are what lies farthest against direction i and along it.
constexpr double c_phi = 1.6180339887498949, c_inverse = c_phi - 1;
// Both index tables below depend on this order: point 5, for example, lies farthest along {1, 1,
// -1}. The directions are of equal length but not unit vectors, so they are normalized where they
// serve as normals.
constexpr OlGeVector3d c_directions[] = {{1, 1, 1},
                                         {1, -1, 1},
                                         {1, 1, -1},
                                         {-1, 1, 1},
                                         {c_phi, 0, c_inverse},
                                         {c_inverse, c_phi, 0},
                                         {0, c_inverse, c_phi},
                                         {c_phi, 0, -c_inverse},
                                         {-c_inverse, c_phi, 0},
                                         {0, -c_inverse, c_phi}};
constexpr std::size_t c_pointCount = 2 * std::size(c_directions);

// Half of the triangles; the other half lies opposite.
constexpr std::uint32_t c_triangles[][3] = {{0, 2, 8},  {0, 4, 10},  {0, 6, 12},  {0, 8, 4},  {0, 10, 6},  {0, 12, 2},
                                            {2, 14, 8}, {4, 16, 10}, {6, 18, 12}, {8, 14, 4}, {10, 16, 6}, {12, 18, 2},
                                            {2, 7, 14}, {4, 3, 16},  {6, 5, 18},  {4, 14, 7}, {6, 16, 3},  {2, 18, 5}};

// A walk along all edges.
constexpr std::uint8_t c_outline[] = {0,  8, 2,  14, 4,  8,  14, 7, 4, 0,  10, 4,  16, 6,  10, 16, 3, 6, 0,
                                      12, 6, 18, 2,  12, 18, 5,  2, 7, 1,  13, 7,  19, 3,  13, 19, 4, 3, 1,
                                      9,  3, 15, 5,  9,  15, 6,  5, 1, 11, 5,  17, 7,  11, 17, 2,  0};

using WrapPoints = std::array<OlGePoint3d, c_pointCount>;

WrapPoints FarthestPoints(const std::vector<const TGxDisplayListMesh*>& meshes) {
  std::array<double, c_pointCount> reach;
  reach.fill(-1e9);
  WrapPoints points{};
  for (const TGxDisplayListMesh* mesh : meshes)
    for (const GRxPoint3f& vertex : mesh->GetPoints()) {
      const OlGePoint3d point(vertex);
      // Even points measure against the direction and odd ones along it. A vertex at (1, 0, 0)
      // reaches -1 for point 0 and 1 for point 1. One vertex may win several places, which makes
      // some triangles of the wrap collapse.
      for (std::size_t i = 0; i < c_pointCount; ++i) {
        const double along = c_directions[i / 2].dotProduct(point.asVector()) * (i % 2 ? 1 : -1);
        if (along <= reach[i]) continue;
        reach[i] = along;
        points[i] = point;
      }
    }
  return points;
}

// The lines may be null.
bool WrapGroup(TGxDisplayList& group, TGxDisplayListPolyLineSet* lines) {
  std::vector<const TGxDisplayListMesh*> meshes;
  std::int32_t triangles = 0, textureSets = 0;
  for (std::int32_t i = 0; i < group.Size(); ++i) {
    const auto* mesh = RSe::Cast<TGxDisplayListMesh>(group.GetItem(i).GetTarget());
    if (!mesh) continue;
    if (mesh->GetTransientSetCount()) return false;
    meshes.push_back(mesh);
    triangles += mesh->GetTriangleCount();
    textureSets = std::max(textureSets, mesh->GetSetCount());
  }
  // The sum over the group counts, so meshes of 30 and 50 triangles are wrapped together, while 79
  // in all are left alone. An empty group ends here too.
  if (triangles < c_leastTriangles) return false;
  // Has to come before RemoveAll, which may end the meshes that the vector points to.
  const WrapPoints points = FarthestPoints(meshes);
  group.RemoveAll(true);

  auto* wrap = RSe::New<TGxDisplayListMesh>(&group);
  wrap->SetCounts(c_pointCount, 6 * std::size(c_triangles));
  for (std::size_t i = 0; i < c_pointCount; ++i) {
    wrap->AddPoint(points[i]);
    wrap->AddNormal((c_directions[i / 2] * (i % 2 ? 1 : -1)).normalize());
    // Every set that one of the old meshes had gets coordinates again, taken from x and y of the
    // point, so a texture is laid on along z.
    for (std::int32_t set = 0; set < textureSets; ++set)
      wrap->AddTextureCoordinate(static_cast<float>(points[i].x), static_cast<float>(points[i].y), set);
  }
  // Flipping the lowest bit of an index gives the opposite point. Mirroring through the centre
  // reverses the winding, hence the different order of the two halves: {0, 2, 8} yields 0, 8, 2
  // and 1, 3, 9.
  for (const auto& [a, b, c] : c_triangles)
    for (const std::uint32_t vertex : {a, c, b, a ^ 1, b ^ 1, c ^ 1}) wrap->AddConnectivity(vertex);
  wrap->SetEnableSilhouettes(false);
  group.Add(wrap);

  if (!lines) return true;
  std::vector<GRxPoint3f> outline;
  for (const std::uint8_t point : c_outline) outline.emplace_back(points[point]);
  lines->Clear();
  lines->AddPolyline(outline);
  return true;
}

}  // namespace

bool WrapGroups(TGxDisplayList& faces, TGxDisplayList& edges) {
  bool any = false;
  // `|=` does not short-circuit, so the groups after the first wrapped one are still tried.
  for (std::int32_t i = 0; i < faces.Size(); ++i)
    if (TGxDisplayListItem* group = faces.GetItem(i).GetTarget())
      any |= WrapGroup(*group->AsList(), RSe::Cast<TGxDisplayListPolyLineSet>(edges.GetItem(i).GetTarget()));
  return any;
}
