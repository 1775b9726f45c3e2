/*
 * Cuts a body by walking the triangles of its faces, meshed one at a time into a reused mesh, and
 * joining the two points where a triangle's edges cross the plane.
 */
#include "host/modeler/bodies/MIxSlice.h"

#include "host/modeler/bodies/MIxTessellate.h"

#include <utility>

namespace mix {

std::vector<std::array<OlGePoint3d, 2>> slice_body(const MIxBODY& body, const OlGePlane& plane, double tolerance) {
  std::vector<std::array<OlGePoint3d, 2>> chords;
  const MIxFound found(body);
  if (!found.Is(MIxKind::Body)) return chords;
  MIxFaceMesh mesh;
  for (const MIxShape::Face& face : found.shape->faces) {
    MIxTessellate(*found.shape, face, {.tolerance = tolerance}, mesh);
    for (std::size_t i = 0; i < mesh.triangles.size(); i += 3) {
      std::array<OlGePoint3d, 2> chord;
      std::size_t ends = 0;
      for (std::size_t k = 0; k < 3; ++k) {
        OlGePoint3d a = mesh.points[mesh.triangles[i + k]], b = mesh.points[mesh.triangles[i + (k + 1) % 3]];
        double heightA = plane.signedDistanceTo(a), heightB = plane.signedDistanceTo(b);
        // A triangle's corners change sides along two of its edges or none, so a chord gets both
        // ends or is dropped. Differing sides also mean differing heights, so the division below
        // is sound.
        if ((heightA > MIxRecipe::c_smallest) == (heightB > MIxRecipe::c_smallest)) continue;
        if (heightA > heightB) std::swap(a, b), std::swap(heightA, heightB);  // as the neighbour will see it
        chord[ends++] = a + (b - a) * ((MIxRecipe::c_smallest - heightA) / (heightB - heightA));
      }
      if (ends) chords.push_back(chord);
    }
  }
  return chords;
}

}  // namespace mix
