/*
 * Tests boxes for a walk through the tree, against a space bounded by planes or against a line
 * segment with some width. A box can be tried roughly, tested for being met, or tested for lying
 * wholly inside. Planes are added first; the tests then read the filled part of the array and
 * change nothing. The last context tests as the segment's does, and passes visits on to a
 * traverser in one record of its own.
 */
#include "host/rtree/CRTreeTraverser.h"

#include "host/rtree/CRTree.h"

#include <algorithm>

namespace {

using Axis = double OlGePoint3d::*;
constexpr Axis c_axes[] = {&OlGePoint3d::x, &OlGePoint3d::y, &OlGePoint3d::z};

// Bits 0 to 2 choose the minimum of x, y and z. An empty box counts as the origin.
OlGePoint3d Corner(const BBox& box, int bits) {
  if (box.IsEmpty()) return {};
  return {(bits & 1 ? box.min : box.max).x, (bits & 2 ? box.min : box.max).y, (bits & 4 ? box.min : box.max).z};
}

// The corner that lies farthest against a direction; the opposite one has all bits changed.
int LowestCorner(const OlGeVector3d& normal) { return (normal.x > 0) | (normal.y > 0) << 1 | (normal.z > 0) << 2; }

bool IsWithin(const OlGePoint3d& p, const BBox& box, double slack = 0) {
  return std::all_of(std::begin(c_axes), std::end(c_axes),
                     [&](Axis axis) { return p.*axis >= box.min.*axis - slack && p.*axis <= box.max.*axis + slack; });
}

}  // namespace

bool FrustumTraverserContext::AddPlane(const OlGePoint3d& point, const OlGeVector3d& normal) {
  if (m_planeCount == static_cast<std::int32_t>(m_planes.size())) return false;
  // The normal keeps its length, so heights tell the side and serve for ratios, but are no
  // distances: with the normal (0, 0, 2) through (0, 0, 5) the offset is 10, and (0, 0, 7) has
  // height 4.
  m_planes[m_planeCount++] = {point, normal, normal.dotProduct(point.asVector())};
  return true;
}

// A box is inside when its lowest corner is not below any plane. For the normal (1, 0, -1) that is
// corner 1, with the least x and the greatest z; y adds nothing to the height.
bool FrustumTraverserContext::ContainsBox(const BBox& box) {
  return std::all_of(m_planes.begin(), m_planes.begin() + m_planeCount,
                     [&](const Plane& plane) { return plane.Height(Corner(box, LowestCorner(plane.normal))) >= 0; });
}

bool FrustumTraverserContext::AcceptBox(const BBox& box) {
  return std::all_of(m_planes.begin(), m_planes.begin() + m_planeCount, [&](const Plane& plane) {
    // Changing all bits gives the highest corner, so a box is turned down only when a single plane
    // has it wholly outside. One beyond an edge between two planes can still pass.
    return plane.Height(Corner(box, 7 ^ LowestCorner(plane.normal))) >= 0;
  });
}

bool FrustumTraverserContext::IntersectsBox(const BBox& box) {
  constexpr int c_triangles[12][3] = {{0, 1, 2}, {2, 1, 3}, {0, 1, 4}, {4, 1, 5}, {1, 3, 5}, {5, 3, 7},
                                      {3, 2, 7}, {7, 2, 6}, {2, 0, 6}, {6, 0, 4}, {4, 5, 6}, {6, 5, 7}};
  if (!AcceptBox(box)) return false;
  for (const auto& [a, b, c] : c_triangles)
    if (IsTriangleLeft({Corner(box, a), Corner(box, b), Corner(box, c)}, 0)) return true;
  return HasCornerIn(box);  // the box may hold the whole frustum
}

// Whether anything of the triangle is left when it is cut by this plane and all after it.
bool FrustumTraverserContext::IsTriangleLeft(const OlGePoint3d (&corners)[3], std::int32_t plane) const {
  if (plane == m_planeCount) return true;
  double height[3];
  int inside = 0;
  for (int i = 0; i < 3; ++i) inside += (height[i] = m_planes[plane].Height(corners[i])) >= 0;
  if (inside == 3) return IsTriangleLeft(corners, plane + 1);
  if (inside == 0) return false;

  int odd = 0;  // the corner that lies on the other side than the two after it
  while ((height[odd] >= 0) != (inside == 1)) ++odd;
  const int next = (odd + 1) % 3, last = (odd + 2) % 3;
  // One of the two heights is below 0 and the other is not, so the divisor is never 0. Heights of
  // 3 and -1 put the cut 3/4 of the way along.
  const auto cut = [&](int to) {
    return corners[odd] + (corners[to] - corners[odd]) * (height[odd] / (height[odd] - height[to]));
  };
  if (inside == 1) return IsTriangleLeft({corners[odd], cut(next), cut(last)}, plane + 1);
  // Two corners inside leave a four-sided piece, which goes on as two triangles.
  return IsTriangleLeft({corners[next], corners[last], cut(next)}, plane + 1) ||
         IsTriangleLeft({corners[last], cut(last), cut(next)}, plane + 1);
}

// Whether a corner of the frustum, where three of its planes meet, lies in the box.
bool FrustumTraverserContext::HasCornerIn(const BBox& box) const {
  for (int a = 0; a < m_planeCount; ++a)
    for (int b = a + 1; b < m_planeCount; ++b)
      for (int c = b + 1; c < m_planeCount; ++c) {
        const Plane &p = m_planes[a], &q = m_planes[b], &r = m_planes[c];
        const OlGeVector3d across = q.normal.crossProduct(r.normal);
        const double volume = p.normal.dotProduct(across);
        if (volume == 0) continue;
        // Cramer's rule: unit normals along x, y and z with the offsets 1, 2 and 3 give volume 1
        // and the corner (1, 2, 3).
        const OlGePoint3d corner = OlGePoint3d() + (across * p.offset + r.normal.crossProduct(p.normal) * q.offset +
                                                    p.normal.crossProduct(q.normal) * r.offset) /
                                                       volume;
        bool isCorner = IsWithin(corner, box);
        // The other planes must have the corner inside as well. Its own three are left out, as
        // rounding could put it just below them.
        for (int i = 0; i < m_planeCount && isCorner; ++i)
          isCorner = i == a || i == b || i == c || m_planes[i].Height(corner) >= 0;
        if (isCorner) return true;
      }
  return false;
}

bool FrustumTraverserContext::ContainsPoint(const OlGePoint3d& point) const {
  return std::all_of(m_planes.begin(), m_planes.begin() + m_planeCount,
                     [&](const Plane& plane) { return plane.Height(point) >= 0; });
}

bool FrustumTraverserContext::IntersectsSegment(OlGePoint3d start, OlGePoint3d end) const {
  if (ContainsPoint(start) || ContainsPoint(end)) return true;
  // Each plane cuts off the outer part, so the next one sees only what is left. Heights of -2 and
  // 6 move the start 2/8 of the way to the end.
  for (int i = 0; i < m_planeCount; ++i) {
    const double from = m_planes[i].Height(start), to = m_planes[i].Height(end);
    if (from < 0 && to < 0) return false;
    if (from < 0) start = start + (end - start) * (from / (from - to));
    else if (to < 0) end = end + (start - end) * (to / (to - from));
  }
  return true;
}

RayTraverserContext::RayTraverserContext(const OlGeLineSeg3d& segment, double tolerance)
    : m_start(segment.startPoint()),
      m_end(segment.endPoint()),
      m_direction(segment.direction()),
      m_line(m_start, m_direction),
      m_tolerance(tolerance) {
  m_direction.normalize();
}

bool RayTraverserContext::ContainsBox(const BBox& box) {
  // Mostly the ray is thin, and two sides of the box are longer than it is wide.
  const OlGeVector3d size = box.IsEmpty() ? OlGeVector3d() : box.max - box.min;
  const double width = 2 * m_tolerance;
  // A rectangle with both sides longer than the width fits into no beam that wide, however it is
  // turned. With the tolerance 0.5, a box of 3 by 2 by 0.1 ends here.
  if ((size.x > width) + (size.y > width) + (size.z > width) >= 2) return false;
  for (int i = 0; i < 8; ++i)
    if (m_line.distanceTo(Corner(box, i)) > m_tolerance) return false;
  return true;
}

bool RayTraverserContext::IntersectsBox(const BBox& box) {
  constexpr double c_slack = 1e-10;
  if (box.IsEmpty()) return false;
  const OlGeVector3d margin(m_tolerance, m_tolerance, m_tolerance);
  const OlGePoint3d low = box.min - margin, high = box.max + margin;

  // The segment can only come in through the last of the sides that its start lies outside of.
  int axesWithin = 0;
  double entry = 0;
  Axis entered = nullptr;
  for (Axis axis : c_axes) {
    const double from = m_start.*axis, to = m_end.*axis;
    if ((from < low.*axis && to < low.*axis) || (from > high.*axis && to > high.*axis)) return false;
    const bool startWithin = from >= low.*axis && from <= high.*axis;
    axesWithin += startWithin && to >= low.*axis && to <= high.*axis;
    if (startWithin) continue;
    // The ends are not both beyond the same side, so the divisor is not 0. From -2 to 6 with the
    // low side at 0 gives 2/8.
    const double part = ((from < low.*axis ? low : high).*axis - from) / (to - from);
    if (part <= entry) continue;
    entry = part;
    entered = axis;
  }
  const OlGePoint3d hit = m_start + (m_end - m_start) * entry;
  // With both ends within on two axes, the third is known to overlap from the check in the loop.
  // Otherwise the entry point decides; the entered axis is left out, since rounding may put the
  // point just off that side.
  return axesWithin >= 2 || std::all_of(std::begin(c_axes), std::end(c_axes), [&](Axis axis) {
           return axis == entered || (hit.*axis >= low.*axis - c_slack && hit.*axis <= high.*axis + c_slack);
         });
}

RTreeRayConnectorContext::RTreeRayConnectorContext(CRTreeTraverser& traverser, const OlGeLineSeg3d& segment,
                                                   double tolerance)
    : RayTraverserContext(segment, tolerance), m_traverser(traverser) {
  // The segment is filled in once, and visits change only the box and the item. A traverser that
  // wants to keep a record has to copy it.
  m_record.start = m_start;
  m_record.end = m_end;
  m_record.direction = m_direction;
  m_record.tolerance = tolerance;
}

std::int32_t RTreeRayConnectorContext::VisitEntry(const CRTreeNode& entry, void* item) {
  if (!m_traverser.Wants(CRTreeTraverser::Entries)) return 1;
  m_record.box = entry.box;
  m_record.item = item;
  return m_traverser.OnEntry(m_record);
}

std::int32_t RTreeRayConnectorContext::VisitNode(const CRTreeNode& node) {
  // 1 still leads into the node, so that its entries are reached.
  if (!m_traverser.Wants(CRTreeTraverser::Nodes)) return 1;
  m_record.box = node.box;
  m_record.item = nullptr;
  return m_traverser.OnNode(m_record);
}
