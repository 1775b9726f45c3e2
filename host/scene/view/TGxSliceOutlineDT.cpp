#include "host/scene/view/TGxSliceOutlineDT.h"

#include "host/geometry/OlGePlane.h"
#include "host/graphics/targets/GRxSlicerCapper.h"

#include <algorithm>
#include <vector>

namespace {

// Appends the part of a line that lies on the plane's positive side.
void AddClipped(OlGePoint3d a, OlGePoint3d b, const OlGePlane& plane, std::vector<GRxPoint3f>& ends) {
  const double heightA = plane.signedDistanceTo(a), heightB = plane.signedDistanceTo(b);
  if (heightA < 0 && heightB < 0) return;
  if (heightA < 0 || heightB < 0) (heightA < 0 ? a : b) = a + (b - a) * (heightA / (heightA - heightB));
  ends.emplace_back(a);
  ends.emplace_back(b);
}

}  // namespace

// Where each triangle crosses each plane, as loose lines in the outline's colour.
void TGxSliceOutlineDT::DrawIndexedMesh(Points points, Indices triangles, Normals, Colors, TexCoords, std::int32_t,
                                        std::int32_t, GRxGeometryResource*) {
  std::vector<GRxPoint3f> ends;
  for (std::int32_t p = 0; m_capper && p < m_capper->GetPlaneCount(); ++p) {
    const OlGePlane& plane = m_capper->GetPlane(p);
    for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
      const std::uint32_t corners[] = {triangles[i], triangles[i + 1], triangles[i + 2], triangles[i]};
      if (std::max({corners[0], corners[1], corners[2]}) >= points.size()) continue;
      OlGePoint3d crossings[2];
      int count = 0;
      for (int side = 0; side < 3; ++side) {
        const OlGePoint3d a = points[corners[side]], b = points[corners[side + 1]];
        const double heightA = plane.signedDistanceTo(a), heightB = plane.signedDistanceTo(b);
        if ((heightA >= 0) != (heightB >= 0)) crossings[count++] = a + (b - a) * (heightA / (heightA - heightB));
      }
      if (count < 2) continue;
      if (m_capper->GetPlaneCount() > 1) AddClipped(crossings[0], crossings[1], m_capper->GetLimit(p), ends);
      else ends.insert(ends.end(), {GRxPoint3f(crossings[0]), GRxPoint3f(crossings[1])});
    }
  }
  if (ends.empty()) return;
  std::vector<std::uint32_t> segments(ends.size());
  for (std::uint32_t i = 0; i < segments.size(); ++i) segments[i] = i;
  const GRxPushedState state(m_target, GRxState::Color);
  m_target->SetColor(m_color);
  m_target->DrawLineSet(ends, segments);
}
