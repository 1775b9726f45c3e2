/*
 * Cuts the triangles of each mesh with the capper's planes and draws the resulting lines in place
 * of the mesh. With several planes, each line is first clipped to the limit of its plane. Lines in
 * the second plane also leave their crossings with the first one in a list that grows from mesh to
 * mesh. DrawCrease sorts that list, pairs its points into lines and empties it, so it has to
 * follow the last mesh of a solid.
 */
#include "host/scene/view/TGxSliceOutlineDT.h"

#include "host/geometry/OlGePlane.h"
#include "host/graphics/targets/GRxSlicerCapper.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

namespace {

struct Segment {
  OlGePoint3d from, to;
};

// Named by its sides, a point has the same digits from whichever of two triangles it is found.
OlGePoint3d Meet(const OlGePoint3d& below, const OlGePoint3d& above, const OlGePlane& plane) {
  // Below is strictly negative and above is not, so the divisor is never zero. Distances of -1 and
  // 3 give -1 / (-1 - 3) = 0.25, a quarter of the way up.
  const double depth = plane.signedDistanceTo(below);
  return below + (above - below) * (depth / (depth - plane.signedDistanceTo(above)));
}

// Where a plane cuts a triangle: from the side that comes up through it to the one that goes down.
std::optional<Segment> Cut(const std::array<OlGePoint3d, 3>& corners, const OlGePlane& plane) {
  std::optional<Segment> cut;
  for (std::size_t side = 0; side < 3; ++side) {
    const OlGePoint3d &a = corners[side], &b = corners[(side + 1) % 3];
    // A corner on the plane counts as above, so either no side crosses or exactly two do, one up
    // and one down, and both ends get set. Distances -1, 1, 1: the first side sets from, the third
    // sets to.
    const bool startsBelow = plane.signedDistanceTo(a) < 0;
    if (startsBelow == (plane.signedDistanceTo(b) < 0)) continue;
    if (!cut) cut.emplace();
    (startsBelow ? cut->from : cut->to) = startsBelow ? Meet(a, b, plane) : Meet(b, a, plane);
  }
  return cut;
}

// Appends the part of a line that lies on the plane's positive side.
void AddClipped(Segment line, const OlGePlane& plane, std::vector<GRxPoint3f>& ends) {
  const bool startsBelow = plane.signedDistanceTo(line.from) < 0, endsBelow = plane.signedDistanceTo(line.to) < 0;
  if (startsBelow && endsBelow) return;
  if (startsBelow) line.from = Meet(line.from, line.to, plane);
  // At most one end is below here, so this never works from an end that was moved just before.
  if (endsBelow) line.to = Meet(line.to, line.from, plane);
  ends.insert(ends.end(), {GRxPoint3f(line.from), GRxPoint3f(line.to)});
}

}  // namespace

// Where each triangle crosses each plane, as loose lines in the outline's colour.
void TGxSliceOutlineDT::DrawIndexedMesh(Points points, Indices triangles, Normals, Colors, TexCoords, std::int32_t,
                                        std::int32_t, GRxGeometryResource*) {
  const std::int32_t planeCount = m_capper ? m_capper->GetPlaneCount() : 0;
  std::vector<GRxPoint3f> ends;
  for (std::int32_t p = 0; p < planeCount; ++p) {
    for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
      // Skips triangles that name points the mesh does not have.
      if (std::max({triangles[i], triangles[i + 1], triangles[i + 2]}) >= points.size()) continue;
      const std::optional<Segment> line =
          Cut({points[triangles[i]], points[triangles[i + 1]], points[triangles[i + 2]]}, m_capper->GetPlane(p));
      if (!line) continue;
      if (planeCount == 1) ends.insert(ends.end(), {GRxPoint3f(line->from), GRxPoint3f(line->to)});
      else AddClipped(*line, m_capper->GetLimit(p), ends);
      // Gets the whole line, since a clipped one might no longer reach across the first plane.
      if (p == 1) NoteCrossing(line->from, line->to);
    }
  }
  DrawLines(ends);
}

void TGxSliceOutlineDT::NoteCrossing(const OlGePoint3d& from, const OlGePoint3d& to) {
  const OlGePlane& first = m_capper->GetPlane(0);
  // The line's direction follows the winding of its triangle. With corners counterclockwise as
  // seen from outside, rising through the first plane means that the crease, followed along the
  // cross product below, enters the solid.
  const bool rises = first.signedDistanceTo(from) < 0;
  if (rises == (first.signedDistanceTo(to) < 0)) return;
  const OlGePoint3d point = rises ? Meet(from, to, first) : Meet(to, from, first);
  const OlGeVector3d along = first.normal().crossProduct(m_capper->GetPlane(1).normal());
  m_crossings.push_back({point.asVector().dotProduct(along), point, rises});
}

void TGxSliceOutlineDT::DrawCrease() {
  // Emptied even if nothing gets drawn, so that the next solid starts afresh.
  std::vector<Crossing> crossings = std::exchange(m_crossings, {});
  std::ranges::sort(crossings, {}, &Crossing::position);
  std::vector<GRxPoint3f> ends;
  std::int32_t depth = 0;  // some draw a face several times
  for (const Crossing& crossing : crossings) {
    // Only steps between depth 0 and 1 give points. A face drawn twice enters at 0 and 1 and
    // leaves at 2 and 1; the first and the last of these count.
    if (depth == (crossing.entersSolid ? 0 : 1)) ends.emplace_back(crossing.point);
    depth += crossing.entersSolid ? 1 : -1;
  }
  // Back at depth 0 the points come in pairs. Any other depth means the surface is not closed.
  if (depth == 0 && m_capper && m_capper->HasCaps()) DrawLines(ends);
}

void TGxSliceOutlineDT::DrawLines(const std::vector<GRxPoint3f>& ends) {
  if (ends.empty()) return;
  std::vector<std::uint32_t> segments(ends.size());
  for (std::uint32_t i = 0; i < segments.size(); ++i) segments[i] = i;
  const GRxPushedState state(m_target, GRxState::Color);
  m_target->SetColor(m_color);
  m_target->DrawLineSet(ends, segments);
}
