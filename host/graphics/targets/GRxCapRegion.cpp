/*
 * Finds the polygon that a cap can fill in one slicing plane. A square around the box is laid into
 * the plane, and with two or more planes the limit belonging to this one cuts it.
 */
#include "host/graphics/targets/GRxCapRegion.h"

// What lies on the plane's positive side of a convex polygon.
static std::vector<OlGePoint3d> ClipPolygon(const std::vector<OlGePoint3d>& polygon, const OlGePlane& plane) {
  std::vector<OlGePoint3d> kept;
  for (std::size_t i = 0; i < polygon.size(); ++i) {
    const OlGePoint3d &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
    const double heightA = plane.signedDistanceTo(a), heightB = plane.signedDistanceTo(b);
    if (heightA >= 0) kept.push_back(a);
    // The signs differ here, so the divisor is never zero. Heights 3 and -1 put the new corner 3/4
    // of the way to b.
    if ((heightA >= 0) != (heightB >= 0)) kept.push_back(a + (b - a) * (heightA / (heightA - heightB)));
  }
  return kept;
}

GRxPlaneSquare::GRxPlaneSquare(const OlGePlane& plane, const BBox& box, double halfSide)
    : centre(plane.closestPointTo(box.Center())) {
  OlGePoint3d origin;
  plane.getCoordSystem(origin, u, v);
  u = u * halfSide, v = v * halfSide;
}

std::vector<OlGePoint3d> GRxCapRegion(const GRxSlicerCapper& capper, std::int32_t plane, const BBox& box) {
  const GRxSlicerCapper cuts = capper.Through(box, TGxCut::Caps);
  if (!cuts.IsEnabled()) return {};
  // The box reaches half a diagonal from its centre, so this half side leaves ample room.
  const auto [centre, u, v] = GRxPlaneSquare(cuts.GetPlane(plane), box, box.Diagonal());
  const std::vector<OlGePoint3d> square{centre - u - v, centre - u + v, centre + u + v, centre + u - v};
  return cuts.GetPlaneCount() < 2 ? square : ClipPolygon(square, cuts.GetLimit(plane));
}
