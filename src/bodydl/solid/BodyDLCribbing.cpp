/*
 * Makes a level of detail of a body by cutting up the triangles and lines of a level that it
 * already has, instead of computing facets from the geometry. Crib adds the new items, and
 * CostOfCribbing estimates their bytes without making any. Both find their work through
 * ForEachMissing and take the same number of subdivisions, so the estimate is about the same
 * entities as long as the list does not change between the calls.
 */
#include "bodydl/solid/BodyDLCribbing.h"

#include "bodydl/engine/BodyDLWalk.h"
#include "bodydl/solid/BodyEdgeBends.h"
#include "bodydl/solid/BodyFlatFace.h"
#include "host/graphics/values/GRxEnhancedMeshUtils.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"

#include <cmath>

// The deviation of a chord shrinks with the square of its length, so cutting each side into n
// parts makes it about n * n times smaller. A ratio of 0.04 gives 1 / 0.2 = 5 parts; 0.3 gives
// 1.83, rounded to 2.
std::int32_t Cribbing::Subdivisions() const {
  constexpr double c_most = 10;
  // Written as a negation so that NaN ends here too, along with zero and negative ratios.
  if (!(toleranceRatio > 0)) return 1;
  // Clamped while still a double: a ratio of 1e-30 gives 1e15, which would not fit the integer.
  return static_cast<std::int32_t>(std::clamp(std::trunc(1 / std::sqrt(toleranceRatio) + 0.5), 1.0, c_most));
}

namespace {

template <class Unpack>
std::vector<GRxVector3f> UnpackAll(const std::vector<std::uint32_t>& packed, Unpack unpack) {
  std::vector<GRxVector3f> vectors(packed.size());
  std::transform(packed.begin(), packed.end(), vectors.begin(), unpack);
  return vectors;
}

void Subdivide(const TGxDisplayListMesh& source, std::int32_t n, bool isCurved, TGxDisplayListMesh& finer) {
  finer.SetEnableSilhouettes(source.GetEnableSilhouettes());
  // The finer mesh already belongs to its face by now, so an empty source leaves an empty mesh at
  // the new level.
  if (source.GetPoints().empty() || source.GetNormals().empty() || source.GetConnectivity().empty()) return;
  float u, v;
  source.GetTextureCoordinateScales(u, v);
  finer.SetTextureCoordinateScales(u, v);

  // Lends its edge normals, flags and curvatures to sources that are not enhanced meshes, so that
  // one call below serves both kinds.
  static const TGxDisplayListEnhancedMesh c_plain;
  const auto* asEnhanced = RSe::Cast<TGxDisplayListEnhancedMesh>(&source);
  // Flat faces get a way of their own first; if that declines, they are cut up like the others.
  if (asEnhanced && !isCurved && SubdivideFlatFace(*asEnhanced, n, finer)) return;
  const TGxDisplayListEnhancedMesh& enhanced = asEnhanced ? *asEnhanced : c_plain;
  const auto places = source.GetTextureCoordinates();

  std::vector<std::uint32_t> connectivity;
  std::vector<GRxPoint3f> points;
  std::vector<GRxVector3f> normals;
  std::vector<GRxTexCoord2> newPlaces;
  GRxEnhancedMeshUtils::SubdivideAllTriangles(
      n, false, isCurved, source.GetConnectivity().ToVector(), source.GetPoints(), source.GetNormals(),
      UnpackAll(enhanced.GetEdgeNormals(), TGxDisplayListEnhancedMesh::UnpackNormal), enhanced.GetEdgeFlags(),
      UnpackAll(enhanced.GetInternalCurvatures(), TGxDisplayListEnhancedMesh::UnpackUV),
      places.value_or(std::span<const GRxTexCoord2>()), connectivity, points, normals, newPlaces);
  finer.SetConnectivity(connectivity);
  finer.SetPoints(points);
  finer.SetNormals(normals);
  // A source without texture coordinates gives a mesh without them, rather than one with an empty
  // set.
  if (places) finer.SetTextureCoordinates(newPlaces);
}

// Lines that do not know how they are bent keep their points.
void Subdivide(const TGxDisplayListPolyLine& source, std::int32_t n, TGxDisplayListPolyLine& finer) {
  const auto* enhanced = RSe::Cast<TGxDisplayListEnhancedPolyline>(&source);
  if (!enhanced) return finer.SetPoints(source.GetPoints());
  std::vector<GRxPoint3f> points;
  GRxEnhancedMeshUtils::SubdivideAllEdges(
      n, source.GetPoints(), BendsAlong(source.GetPoints(), enhanced->GetStartVector(), enhanced->GetEndVector()),
      points);
  finer.SetPoints(points);
}

template <class Item>
Item* AddItem(BodyEntity& entity, std::int32_t level) {
  auto* item = RSe::New<Item>(RSe::Unsaved(&entity));
  entity.Add(level, item, 0);
  // The new item gets the entity's proxy, so that it leads back to the same face or edge of the
  // model.
  item->SetModelProxy(entity.GetModelProxy());
  return item;
}

// Calls `onMesh(face, mesh)` and `onLine(edge, line)` for what the level lacks and its source has.
template <class OnMesh, class OnLine>
void ForEachMissing(TGxDisplayListItem* item, const Cribbing& cribbing, OnMesh onMesh, OnLine onLine) {
  ForEachEntity(item, [&](BodyEntity& entity) {
    TGxDisplayListItem* source = entity.ItemAt(cribbing.source);
    // An entity that has the level keeps its item, so levels that are partly there can be
    // completed.
    if (!source || entity.ItemAt(cribbing.level)) return;
    if (const auto* mesh = RSe::Cast<TGxDisplayListMesh>(source)) onMesh(entity, *mesh);
    else if (const auto* line = RSe::Cast<TGxDisplayListPolyLine>(source)) onLine(entity, *line);
  });
}

}  // namespace

bool Crib(TGxDisplayListItem* item, const Cribbing& cribbing) {
  const std::int32_t n = cribbing.Subdivisions();
  bool added = false;
  ForEachMissing(
      item, cribbing,
      [&](BodyEntity& face, const TGxDisplayListMesh& source) {
        // Whatever is not known to be planar counts as curved.
        const bool isCurved = face.GetGeomType() != BodyEntity::PlanarFace;
        Subdivide(source, n, isCurved, *AddItem<TGxDisplayListMesh>(face, cribbing.level));
        added = true;
      },
      [&](BodyEntity& edge, const TGxDisplayListPolyLine& source) {
        Subdivide(source, n, *AddItem<TGxDisplayListPolyLine>(edge, cribbing.level));
        added = true;
      });
  return added;
}

std::uint64_t CostOfCribbing(TGxDisplayListItem* item, const Cribbing& cribbing) {
  const auto n = static_cast<std::uint64_t>(cribbing.Subdivisions());
  std::uint64_t bytes = 0;
  ForEachMissing(
      item, cribbing,
      [&](BodyEntity&, const TGxDisplayListMesh& source) {
        const std::uint64_t triangles = source.GetTriangleCount(), half = n / 2;
        // Comes to (n + 2)(n + 3) / 2 for even and odd n alike: 10 for 2, 15 for 3. A triangle
        // with its sides cut into n has (n + 1)(n + 2) / 2 points, here 6 and 10, so the estimate
        // is on the high side.
        const std::uint64_t pointsEach = 2 * half * half + 5 * half + (2 * half >= n ? 3 : 2 * half + 6);
        const std::uint64_t pointSize =
            sizeof(GRxPoint3f) + sizeof(GRxVector3f) + sizeof(GRxTexCoord2) * source.GetSetCount();
        // Each triangle becomes n * n, with three indices each: for n = 3 that is 27 indices.
        bytes += triangles * (pointsEach * pointSize + n * n * 3 * sizeof(std::uint32_t));
      },
      [&](BodyEntity&, const TGxDisplayListPolyLine& source) {
        const std::uint64_t points = source.GetPoints().size();
        // Five points and n = 3 count as 3 * 4 + 5 = 17. Without the test, no points at all would
        // make the unsigned points - 1 wrap round to a huge number.
        if (points > 0) bytes += sizeof(GRxPoint3f) * (n * (points - 1) + points);
      });
  return bytes;
}
