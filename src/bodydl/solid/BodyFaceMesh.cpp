/*
 * Gathers the triangles of a face and prepares their texture coordinates. MendTextureSeams
 * compares raw angles with half a turn, so it has to run before ScaleTextureCoordinates turns them
 * into lengths. Points, normals and places share one index, with two curvatures to each point
 * where there are any.
 */
#include "bodydl/solid/BodyFaceMesh.h"

#include "host/scene/lists/TGxDisplayListMesh.h"

#include <algorithm>
#include <map>
#include <numbers>
#include <optional>
#include <tuple>

void BodyFaceMesh::Clear() {
  points.clear();
  normals.clear();
  connectivity.clear();
  texCoords.clear();
  curvatures.clear();
  scaleU = scaleV = 1;
}

// Points a, b, c, d, e give abc, then acd, then ade: the third entry from the end is always the
// polygon's first point, and the last entry its latest.
void BodyFaceMesh::AddCorner(std::int32_t corner, std::uint32_t point) {
  if (corner > 2 && connectivity.size() > 2) {
    const std::uint32_t first = connectivity[connectivity.size() - 3], last = connectivity.back();
    connectivity.push_back(first);
    connectivity.push_back(last);
  }
  connectivity.push_back(point);
}

namespace {

struct Shift {
  int corner;
  float by;
};

// The corner that lies more than half a turn away from both others.
std::optional<Shift> FindCornerBeyond(const float (&angles)[3]) {
  constexpr float c_half = std::numbers::pi_v<float>;
  // First a corner that lies too low is sought, then one too high. Angles 0.1, 6.2 and 6.1 put
  // corner 0 more than π below both others, so it moves up by 2π to about 6.38.
  for (const float side : {1.0f, -1.0f})
    for (int k = 0; k < 3; ++k)
      if (std::min(side * (angles[(k + 1) % 3] - angles[k]), side * (angles[(k + 2) % 3] - angles[k])) > c_half)
        return Shift{k, side * 2 * c_half};
  return {};
}

}  // namespace

bool BodyFaceMesh::MendTextureSeams(float GRxTexCoord2::*angle) {
  std::map<std::pair<std::uint32_t, bool>, std::uint32_t> copies;  // of points, a turn on or back; triangles share them
  for (std::size_t i = 0; i + 2 < connectivity.size(); i += 3) {
    std::uint32_t* corners = &connectivity[i];
    const std::optional<Shift> shift =
        FindCornerBeyond({texCoords[corners[0]].*angle, texCoords[corners[1]].*angle, texCoords[corners[2]].*angle});
    if (!shift) continue;
    std::uint32_t& corner = corners[shift->corner];
    // The new index is the number of points before the push, which holds for normals and places
    // only while all have one entry a point.
    const auto [copy, isNew] = copies.try_emplace({corner, shift->by > 0}, static_cast<std::uint32_t>(points.size()));
    if (isNew) {
      points.push_back(GRxPoint3f(points[corner]));
      normals.push_back(GRxVector3f(normals[corner]));
      texCoords.push_back(GRxTexCoord2(texCoords[corner]));
      texCoords.back().*angle += shift->by;
      if (!curvatures.empty())
        for (std::size_t k = 0; k < 2; ++k) curvatures.push_back(std::uint32_t{curvatures[2 * corner + k]});
    }
    // This reference points into the connectivity, so only this triangle is moved to the copy;
    // until here it still names the original.
    corner = copy->second;
  }
  return !copies.empty();
}

void BodyFaceMesh::ScaleTextureCoordinates(float u, float v) {
  scaleU = u;
  scaleV = v;
  for (GRxTexCoord2& place : texCoords) place = {place.u * u, place.v * v};

  using Packed = TGxDisplayListEnhancedMesh;
  for (std::size_t i = 0; i + 1 < curvatures.size(); i += 2) {
    const OlGeVector3d du = OlGeVector3d(Packed::UnpackUV(curvatures[i])) / u;
    const OlGeVector3d dv = OlGeVector3d(Packed::UnpackUV(curvatures[i + 1])) / v;
    // Only direction and ratio are kept, the longer becoming 1. Unit vectors with u = 2 and v = 4
    // shrink to 0.5 and 0.25, then are stored as 1 and 0.5.
    const double longest = std::max(du.length(), dv.length());
    if (longest == 0) continue;
    curvatures[i] = Packed::PackUV(GRxVector3f(du / longest));
    curvatures[i + 1] = Packed::PackUV(GRxVector3f(dv / longest));
  }
}

bool BodyFaceMesh::CheckInternalCurvatures() const {
  struct Seen {
    GRxTexCoord2 place;
    bool inSeveral;
  };
  std::map<std::tuple<float, float, float>, Seen> seen;
  for (std::size_t i = 0; i < texCoords.size(); ++i) {
    const auto [found, isNew] = seen.try_emplace({points[i].x, points[i].y, points[i].z}, Seen{texCoords[i], false});
    if (isNew) continue;
    // A position must be met at least three times: the second meeting with another place sets the
    // mark, the next one returns true. Two places alone, as along a mended seam, do not suffice.
    if (found->second.inSeveral) return true;
    found->second.inSeveral = found->second.place != texCoords[i];
  }
  return false;
}
