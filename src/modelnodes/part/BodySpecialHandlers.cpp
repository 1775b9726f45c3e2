/*
 * Replaces or adds texture coordinates on the mesh of a face. For weld beads, the existing
 * coordinates are turned to their main axis and scaled by the width across it. For decals, the
 * passes of the entity's multi-pass attribute are walked, and each decal texture with a set number
 * of 1 or more gets coordinates in that set, through a flat map or by projection. Both handlers
 * are single shared instances without state between faces, and both answer true even when there is
 * nothing to do.
 */
#include "modelnodes/part/BodySpecialHandlers.h"

#include "bodydl/solid/TGxBodyDLEntity.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/attributes/TGxTexturePrimAttr.h"
#include "host/scene/lists/TGxDisplayListMesh.h"

#include <cmath>
#include <limits>
#include <memory>
#include <numbers>

using TexCoords = std::vector<GRxTexCoord2>;

// --- Weld beads ------------------------------------------------------------------------------------------------------

namespace {

// The angle of the line that the points lie along best. Faces of one bead agree on its direction, also where it runs
// almost straight up: there the answer stays on the side of -90 degrees.
double AxisAngle(std::span<const GRxTexCoord2> points) {
  // Divides by the number of points, so the span must not be empty; AlongBead sees to that.
  double u = 0, v = 0;
  for (const GRxTexCoord2& point : points) u += point.u, v += point.v;
  u /= static_cast<double>(points.size()), v /= static_cast<double>(points.size());
  double uu = 0, uv = 0, vv = 0;
  for (const GRxTexCoord2& point : points) {
    const double du = point.u - u, dv = point.v - v;
    uu += du * du, uv += du * dv, vv += dv * dv;
  }
  constexpr double c_almostUp = std::numbers::pi * 7 / 16;
  // Half the angle of the doubled terms gives the main axis of the scatter. For the points (0,0)
  // and (1,1), uu, uv and vv are all 0.5, so atan2(1, 0) / 2 is 45 degrees.
  const double angle = std::atan2(2 * uv, uu - vv) / 2;
  // The limit is 78.75 degrees. Two faces at 85 and -85 degrees would run in nearly opposite
  // directions; the first becomes -95 and they differ by 10.
  return angle < c_almostUp ? angle : angle - std::numbers::pi;
}

// v runs along the bead and u from 0 to 1 across it.
TexCoords AlongBead(std::span<const GRxTexCoord2> points) {
  if (points.empty()) return {};
  const double angle = AxisAngle(points), x = std::cos(angle), y = std::sin(angle);
  struct Place {
    double across, along;
  };
  std::vector<Place> places;
  places.reserve(points.size());
  double lowest = std::numeric_limits<double>::max(), highest = -lowest;
  for (const GRxTexCoord2& point : points) {
    places.push_back({point.u * y - point.v * x, point.u * x + point.v * y});
    lowest = std::min(lowest, places.back().across);
    highest = std::max(highest, places.back().across);
  }
  constexpr double c_noWidth = 1e-6;
  // Both directions share this factor, so the picture is not distorted: on a bead 4 wide, a
  // stretch of 20 along it becomes 5. Next to no width leaves the scale at 1 rather than dividing
  // by about zero.
  const double scale = highest - lowest > c_noWidth ? 1 / (highest - lowest) : 1;
  TexCoords result;
  result.reserve(points.size());
  for (const Place& place : places)
    result.push_back({static_cast<float>((place.across - lowest) * scale), static_cast<float>(place.along * scale)});
  return result;
}

}  // namespace

WeldBeadSpecialHandler* WeldBeadSpecialHandler::Get() {
  static WeldBeadSpecialHandler handler;
  return &handler;
}

bool WeldBeadSpecialHandler::ProcessFaceMesh(TGxBodyDLEntity&, TGxDisplayListItem* item) {
  auto* mesh = RSe::Cast<TGxDisplayListMesh>(item);
  if (!mesh) return true;
  if (const auto points = mesh->GetTextureCoordinates()) mesh->SetTextureCoordinates(AlongBead(*points));
  // These follow the coordinates as they were.
  if (auto* enhanced = RSe::Cast<TGxDisplayListEnhancedMesh>(mesh)) enhanced->SetInternalCurvatures({});
  return true;
}

// --- Decals ----------------------------------------------------------------------------------------------------------

namespace {

std::unique_ptr<MIxFlatMap> MakeFlatMap(const MIxFACE& face, const TGxDecalMappingData& decal) {
  MIxFlatMap* map = nullptr;
  // A decal that is not flat leaves the map null, and the caller then projects the picture.
  if (decal.isFlat)
    mix::MIxCreateFlatMap(mix::get_surface_equation(face), mix::is_ReverseFace(face), decal.origin, decal.size,
                          decal.placement, decal.secondOrigin, decal.secondSize, decal.firstFactor, decal.secondFactor,
                          mix::PartitionOf(face), true, map);
  return std::unique_ptr<MIxFlatMap>(map);
}

// The picture follows the surface, whose own coordinates lead to it.
TexCoords LaidOn(const TGxDisplayListMesh& mesh, std::span<const GRxTexCoord2> places, MIxFlatMap& map) {
  float scaleU = 1, scaleV = 1;
  mesh.GetTextureCoordinateScales(scaleU, scaleV);
  // The mesh holds its coordinates multiplied by these scales, and the map wants them without: 3
  // at a scale of 2 is 1.5 on the surface. A zero scale is taken as 1 to avoid the division.
  if (scaleU == 0) scaleU = 1;
  if (scaleV == 0) scaleV = 1;
  TexCoords result;
  result.reserve(places.size());
  for (const GRxTexCoord2& place : places) {
    double u = 0, v = 0;
    map.Map(place.u / scaleU, place.v / scaleV, u, v);
    result.push_back({static_cast<float>(u), static_cast<float>(v)});
  }
  return result;
}

// The picture falls straight onto the surface. What is turned away from it gets none.
TexCoords Projected(const TGxDisplayListMesh& mesh, const OlGeMatrix3d& placement) {
  constexpr GRxTexCoord2 c_outside{1e6f, 1e6f};
  // In the picture's own space x and y are the texture coordinates, and z only tells which way a
  // normal points.
  const OlGeMatrix3d toPicture = placement.inverse();
  const std::span normals = mesh.GetNormals();
  TexCoords result;
  result.reserve(mesh.GetPoints().size());
  for (std::size_t i = 0; i < mesh.GetPoints().size(); ++i) {
    // Points without a normal count as facing the picture.
    const bool isTurnedAway = i < normals.size() && (toPicture * OlGeVector3d(normals[i])).z < 0;
    const OlGePoint3d place = toPicture * OlGePoint3d(mesh.GetPoints()[i]);
    result.push_back(isTurnedAway ? c_outside : GRxTexCoord2{static_cast<float>(place.x), static_cast<float>(place.y)});
  }
  return result;
}

}  // namespace

DecalSpecialHandler* DecalSpecialHandler::Get() {
  static DecalSpecialHandler handler;
  return &handler;
}

bool DecalSpecialHandler::ProcessFaceMesh(TGxBodyDLEntity& entity, TGxDisplayListItem* item) {
  auto* mesh = RSe::Cast<TGxDisplayListMesh>(item);
  const auto found = entity.FindAttribute(TGxPrimitiveAttrType::MultiPass);
  const auto* passes = RSe::Cast<TGxMultiPassPrimAttr>(found.get());
  for (std::int32_t i = 0; mesh && passes && i < passes->Size(); ++i) {
    const auto texture = passes->At(i)->Find(TGxPrimitiveAttrType::Texture);
    const auto* decal = RSe::Cast<TGxDecalTexturePrimAttr>(texture.get());
    // Sets below 1 are left alone: LaidOn reads the face's own coordinates again for each further
    // decal.
    if (!decal || decal->GetTexCoordSet() < 1) continue;
    const TGxDecalMappingData& mapping = decal->GetMappingData();
    const std::unique_ptr<MIxFlatMap> map = MakeFlatMap(MIxFACE(entity.GetEntity().GetEntity()), mapping);
    const auto places = mesh->GetTextureCoordinates();
    // A flat map is of use only if the mesh has coordinates to start from; lacking either, the
    // picture is projected.
    mesh->SetTextureCoordinates(map && places ? LaidOn(*mesh, *places, *map) : Projected(*mesh, mapping.placement),
                                decal->GetTexCoordSet());
  }
  return true;
}
