/*
 * Draws the section lines of a mesh: it collects the points where triangle edges cross the
 * capper's planes, two for a cut triangle, and sends them to the target as one line set. Without a
 * capper nothing is drawn.
 */
#include "host/scene/TGxSliceOutlineDT.h"

#include "host/geometry/OlGePlane.h"
#include "host/graphics/GRxSlicerCapper.h"

#include <algorithm>
#include <vector>

// Where each triangle crosses each plane, as loose lines in the outline's colour.
void TGxSliceOutlineDT::DrawIndexedMesh(Points points, Indices triangles, Normals, Colors, TexCoords, std::int32_t,
                                        std::int32_t, GRxGeometryResource*) {
  std::vector<GRxPoint3f> crossings;
  for (std::int32_t p = 0; m_capper && p < m_capper->GetPlaneCount(); ++p) {
    const OlGePlane& plane = m_capper->GetPlane(p);
    for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
      // The first corner is repeated at the end, so that side 2 closes the triangle.
      const std::uint32_t corners[] = {triangles[i], triangles[i + 1], triangles[i + 2], triangles[i]};
      if (std::max({corners[0], corners[1], corners[2]}) >= points.size()) continue;
      for (int side = 0; side < 3; ++side) {
        const OlGePoint3d a = points[corners[side]], b = points[corners[side + 1]];
        const double heightA = plane.signedDistanceTo(a), heightB = plane.signedDistanceTo(b);
        // A height of 0 counts as above, so a triangle gives no crossing or exactly two. Heights 3
        // and -1 put the point 3/4 of the way from a to b.
        if ((heightA >= 0) != (heightB >= 0)) crossings.emplace_back(a + (b - a) * (heightA / (heightA - heightB)));
      }
    }
  }
  if (crossings.empty()) return;
  std::vector<std::uint32_t> segments(crossings.size());
  // The crossings already lie in pairs, so the indices just count up.
  for (std::uint32_t i = 0; i < segments.size(); ++i) segments[i] = i;
  const GRxPushedState state(m_target, 0x10);
  m_target->SetColor(m_color);
  m_target->DrawLineSet(crossings, segments);
}
