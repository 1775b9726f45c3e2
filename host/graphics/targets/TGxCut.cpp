/*
 * Decides whether a section spares, cuts or removes a box, and shifts its planes so that faces
 * lying in them are cut cleanly. Sort judges each active plane with a tolerance taken from the box
 * and joins the answers by mode; Through builds on the same judgement to choose which way a plane
 * moves. Changed sections are returned as copies.
 */
#include "host/graphics/targets/TGxCut.h"

#include <cmath>

static TGxCut::ESort SortBy(const OlGePlane& plane, const BBox& box, double width) {
  const OlGeVector3d &normal = plane.normal(), half = (box.max - box.min) * 0.5;
  const double reach = std::abs(normal.x) * half.x + std::abs(normal.y) * half.y + std::abs(normal.z) * half.z;
  const double height = plane.signedDistanceTo(box.min + half);
  // For a box from z 0 to 2 and a plane facing up, height and reach are 1 and 1 at z 0, so Kept; 0
  // and 1 at z 1, so Cut; -1 and 1 at z 2, so Gone. A flat box within the plane is Kept, as that
  // is asked first.
  return height - reach >= -width ? TGxCut::Kept : height + reach <= width ? TGxCut::Gone : TGxCut::Cut;
}

// To either side. More than what the mesh toolkit allows when it cuts the caps, and than what coordinates are rounded.
double TGxCut::WidthOfPlanes(const BBox& box) {
  constexpr double c_ofSize = 1.1e-6, c_ofPlace = 0x1p-23;
  double farthest = 0;
  for (const OlGePoint3d& corner : {box.min, box.max})
    farthest = std::max({farthest, std::abs(corner.x), std::abs(corner.y), std::abs(corner.z)});
  // The second part grows with the distance from the origin, so a small body far out gets a wider
  // plane.
  return c_ofSize * box.Diagonal() + c_ofPlace * farthest;
}

TGxCut::ESort TGxCut::Sort(const BBox& box, double width) const {
  if (Planes().empty()) return Kept;
  if (box.IsEmpty()) return Cut;
  const ESort first = SortBy(planes[0], box, width);
  if (mode == OnePlane) return first;
  const ESort second = SortBy(planes[1], box, width);
  // The order of ESort does the work: ByBoth is Gone only if both planes say so, otherwise one
  // Gone is enough.
  return mode == ByBoth ? std::max(first, second) : std::min(first, second);
}

// Caps lie so deep that nothing of the body's own faces lies in their plane either.
TGxCut TGxCut::Through(const BBox& box, EWhat what) const {
  TGxCut moved = *this;
  if (box.IsEmpty()) return moved;
  if (Sort(box) == Kept) moved.mode = Nothing;
  const double width = WidthOfPlanes(box), way = what == Caps ? 2 * width : width;
  for (OlGePlane& plane : moved.planes) {
    // Each plane is judged by itself, since one may only touch a body that the other cuts.
    const bool onlyTouches = SortBy(plane, box, width) == Kept;
    plane.set(plane.origin() + plane.normal() * (onlyTouches ? -way : way), plane.normal());
  }
  return moved;
}

bool TGxCut::Takes(const OlGePoint3d& point) const {
  const auto takes = [&](const OlGePlane& plane) { return plane.signedDistanceTo(point) < 0; };
  // A point exactly in a plane stays, and without active planes nothing is taken.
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
  // Planes that the mode leaves unused are not compared.
  return mode == other.mode && std::ranges::equal(Planes(), other.Planes(), {}, numbers, numbers);
}
