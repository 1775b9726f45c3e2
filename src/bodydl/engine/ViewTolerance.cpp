#include "bodydl/engine/ViewTolerance.h"

#include "host/geometry/OlGeStretch.h"
#include "host/rtree/CRTreeTraverser.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double c_finestTolerance = 0.0003;  // of a body's diagonal, at the usual magnification
constexpr double c_leastModelTolerance = 1e-5;
constexpr double c_levelForView = 0.5;  // a level lasts while the view comes nearer

double FinestOfViews() { return c_finestTolerance / DisplayPreferences().GetMaxFacetingMagnification(); }

// How much coarser things may be that lie as far away as the body, compared to those at the camera's target.
double DepthFactor(const GRxCamera& camera, const BBox& body, const OlGeMatrix3d& modelToWorld) {
  const double distance = camera.GetDistance();
  if (camera.GetProjectionType() != GRxCamera::Perspective || body.IsEmpty() || distance <= 0) return 1;
  double nearZ, farZ;
  camera.GetDepthLimits(nearZ, farZ);
  const BBox seen = body.TransformedBy(camera.GetViewingMatrix() * modelToWorld);
  return (std::min(nearZ, seen.min.z) + std::min(nearZ, seen.max.z)) / 2 / -distance;
}

}  // namespace

double FinestTolerance() {
  constexpr double c_finestOfApplications = 1e-5;  // for the levels that they have saved
  return std::min(c_finestOfApplications, c_levelForView * FinestOfViews());
}

double FinestFacetLength() {
  constexpr double c_finestFacet = 0.002;
  return LimitFacetLength(c_finestFacet);
}

double LimitFacetLength(double length) {
  const std::uint32_t options = DisplayPreferences().GetFacetingOptions();
  const std::uint32_t halvings = (options & TGxDisplayPreferences::FacetLength) >> 12;
  const double limit = std::ldexp(1.0, -static_cast<int>(halvings));
  return halvings && (length == 0 || length > limit) ? limit : length;
}

double FractionalTolerance(const TGxGraphicsContext& view, const BBox& body, const OlGeMatrix3d& modelToWorld) {
  const double tolerance = view.GetModelTolerance() * DepthFactor(view.GetCamera(), body, modelToWorld);
  const double placed = body.Diagonal() * OlGeMostStretch(modelToWorld);
  const double diagonal = placed > 0 ? placed : 1;
  return c_levelForView * std::max(FinestOfViews(), std::max(c_leastModelTolerance, tolerance) / diagonal);
}

ViewRay ComputeViewRay(const TGxGraphicsContext& view, const OlGeMatrix3d& modelToWorld) {
  const GRxCamera& camera = view.GetCamera();
  double left, right, bottom, top, nearZ, farZ;
  camera.GetFieldOfView(left, right, bottom, top);
  camera.GetDepthLimits(nearZ, farZ);

  // In the space of the eye. A perspective window lies at the target's distance, and the view widens with the depth.
  const double distance = camera.GetDistance();
  const bool widens = camera.GetProjectionType() == GRxCamera::Perspective && distance > 0;
  const auto centreAt = [&](double z) {
    const double widening = widens ? -z / distance : 1;
    return OlGePoint3d((left + right) / 2 * widening, (bottom + top) / 2 * widening, z);
  };
  const double radius = std::hypot(right - left, top - bottom) / 2 * (widens ? -farZ / distance : 1);

  const OlGeMatrix3d eyeToModel = (camera.GetViewingMatrix() * modelToWorld).inverse();
  return {OlGeLineSeg3d(eyeToModel * centreAt(nearZ), eyeToModel * centreAt(farZ)),
          radius * OlGeMostStretch(eyeToModel)};
}

bool RayMeetsBox(const ViewRay& ray, const BBox& box) {
  return !box.IsEmpty() && RayTraverserContext(ray.segment, ray.radius).IntersectsBox(box);
}
