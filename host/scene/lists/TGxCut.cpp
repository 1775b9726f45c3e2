/*
 * Tells what a section removes, for whole boxes and for single points. Sort judges a box against
 * each plane in use and joins the two answers by their order, Gone below Cut below Kept; Takes
 * does the same for a point with any and all.
 */
#include "host/scene/lists/TGxCut.h"

#include <cmath>

namespace {

constexpr double c_inPlane = 1e-9;  // what lies in a plane stays, whatever rounding made of it

// A box that only touches the plane counts as cut: the face that lies in it may need a cap.
TGxCut::ESort SortBy(const OlGePlane& plane, const BBox& box) {
  const OlGeVector3d &normal = plane.normal(), half = (box.max - box.min) * 0.5;
  const double reach = std::abs(normal.x) * half.x + std::abs(normal.y) * half.y + std::abs(normal.z) * half.z;
  // Compares the height of the box's centre with its half extent along the normal. For z from 2 to
  // 4 and a normal of +z the reach is 1: a plane at z = 0 gives height 3, Kept; at 2 or 4 it gives
  // 1 or -1, Cut; at 5 it gives -2, Gone.
  const double height = plane.signedDistanceTo(box.min + half);
  return height > reach ? TGxCut::Kept : height < -reach - c_inPlane ? TGxCut::Gone : TGxCut::Cut;
}

}  // namespace

TGxCut::ESort TGxCut::Sort(const BBox& box) const {
  if (Planes().empty()) return Kept;
  if (box.IsEmpty()) return Cut;
  const ESort first = SortBy(planes[0], box);
  if (mode == OnePlane) return first;
  const ESort second = SortBy(planes[1], box);
  // With Gone and Kept, ByBoth answers Kept, since both planes must take the box, and ByEither
  // answers Gone.
  return mode == ByBoth ? std::max(first, second) : std::min(first, second);
}

bool TGxCut::Takes(const OlGePoint3d& point) const {
  const auto takes = [&](const OlGePlane& plane) { return plane.signedDistanceTo(point) < -c_inPlane; };
  return mode == ByBoth ? std::ranges::all_of(planes, takes) : std::ranges::any_of(Planes(), takes);
}

TGxCut TGxCut::TransformedBy(const OlGeMatrix3d& matrix) const {
  TGxCut moved = *this;
  for (OlGePlane& plane : moved.planes) plane.transformBy(matrix);
  return moved;
}

bool TGxCut::IsSameAs(const TGxCut& other) const {
  const auto numbers = [](const OlGePlane& plane) {
    const OlGePoint3d& origin = plane.origin();
    return std::array{origin.x, origin.y, origin.z, plane.normal().x, plane.normal().y, plane.normal().z};
  };
  // Only planes that the mode uses are compared. The same plane given by another origin counts as
  // different.
  return mode == other.mode && std::ranges::equal(Planes(), other.Planes(), {}, numbers, numbers);
}
