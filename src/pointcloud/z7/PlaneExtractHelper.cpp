/*
 * Turns the planes detected around a picked point into candidates for a selection. Z7PickContext
 * first derives tolerances and the view's direction, starting from the size of a pixel at that
 * point. PlaneExtractHelper::Extract then gets the points from a subclass, has planes detected,
 * drops the small ones and sorts the rest by distance. ExtractedPlane::Build keeps those that the
 * pick meets within the box of their points, and FaceViewer can turn a result afterwards.
 */
#include "pointcloud/z7/PlaneExtractHelper.h"

#include "host/geometry/OlGeCurve3d.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "pointcloud/base/ViewPixels.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

double PixelSizeAt(GRxDrawTarget& target, const OlGePoint3d& world) {
  BBox onDevice;
  // The bits of i choose the corners of a cube of side 2: i = 5 is (1, -1, 1). If its device box
  // has a diagonal of 40, a pixel is 2 / 40 = 0.05 units.
  for (int i = 0; i < 8; ++i)
    onDevice.Extend(target.WorldToDevice3d(world + OlGeVector3d(i & 1 ? 1 : -1, i & 2 ? 1 : -1, i & 4 ? 1 : -1)));
  // A cube that shrinks to a dot gives 1 instead of a division by zero.
  return onDevice.Diagonal() < 1e-6 ? 1.0 : 2.0 / onDevice.Diagonal();
}

OlGePlane PlaneOf(const Plane& found) { return {found.origin, OlGePoint3d(found.normal).asVector().normalize()}; }

}  // namespace

Z7PickContext::Z7PickContext(KWxPointCloudZ7Node*, TGxSelectionContextBase* context, const OlGePoint3d* picked)
    : point(picked ? *picked : OlGePoint3d::kOrigin) {
  const TGxGraphicsContext& view = *context->GraphicsContext();
  const OlGeMatrix3d& toWorld = context->NetXform();
  // A scale of zero, infinity or NaN leaves the inverse at 1.
  if (std::isnormal(toWorld.scale())) inverseScale = 1 / toWorld.scale();
  pixelSize = PixelSizeAt(*view.GetDrawTarget(), toWorld * point);

  const double localPixel = pixelSize * inverseScale;
  // With a localPixel of 0.05 the precision is 0.05, the tolerance 0.1 and the radius 1 / 0.05 =
  // 20 pixels, which is one local unit. A quarter of the view's smaller side limits the radius,
  // but it is never below 8.
  precision = std::max(0.01, std::min(localPixel, 1.0));
  distanceTolerance = 2 * precision;
  const CRect pixels = PixelsOf(view);
  boxRadius = std::max(8.0, std::min(1 / localPixel, 0.25 * std::min(pixels.Width(), pixels.Height())));

  const GRxCamera& camera = view.GetCamera();
  direction = camera.GetProjectionType() == GRxCamera::Parallel
                  ? camera.GetViewDirection()
                  : (context->PickPoint() - camera.GetPosition()).normalize();
  if (direction.isZeroLength()) direction = context->PickDirection();  // its ray begins in the eye
  // The transform's scale changes the length, so the direction is normalized again.
  direction.transformBy(toWorld.inverse()).normalize();
}

// --- ExtractedPlane --------------------------------------------------------------------------------------------------

bool ExtractedPlane::Build(const Plane& found, const Z7PickContext& pick) {
  constexpr double c_offPlane = 1e-6, c_margin = 0.05f;
  plane = PlaneOf(found);
  // Needs the plane set above. A failed meeting gives the origin, which the test below rejects
  // unless it lies in the points' box.
  MeetPick(pick);

  const OlGeMatrix3d toPlane = ToPlane();
  BBox box;
  for (const OlGePoint3d own : found.points) box.Extend(toPlane * own);
  if (box.IsEmpty()) return false;
  box.min.z = box.max.z = 0;
  const OlGePoint3d at = toPlane * point;
  if (at.x < box.min.x || at.x > box.max.x || at.y < box.min.y || at.y > box.max.y || std::abs(at.z) > c_offPlane)
    return false;

  // Widened only after the test: a box 10 wide gets 0.5 on each side.
  const OlGeVector3d margin = (box.max - box.min) * c_margin;
  extent.Set(box.min - margin, box.max + margin);
  return true;
}

// A ray that runs nearly along the plane would meet it far away: its point beside the plane's origin is taken.
void ExtractedPlane::MeetPick(const Z7PickContext& pick) {
  const OlGeLine3d ray(pick.point, pick.direction);
  // With a tolerance of 5 degrees this is cos 85 = 0.087, so a ray within 5 degrees of the plane
  // counts as grazing.
  const double grazing = std::abs(std::cos((90 - pick.angleTolerance) * std::numbers::pi / 180));
  bool meets;
  if (grazing >= std::abs(pick.direction.dotProduct(plane.normal()))) {
    OlGePoint3d beside;
    meets = OlGePlane(plane.origin(), pick.direction).intersectWith(ray, beside) &&
            plane.intersectWith(OlGeLine3d(beside, plane.normal()), point);
  } else {
    meets = plane.intersectWith(ray, point);
  }
  if (!meets) point = OlGePoint3d::kOrigin;
}

OlGeMatrix3d ExtractedPlane::ToPlane() const {
  OlGePoint3d origin;
  OlGeVector3d u, v;
  plane.getCoordSystem(origin, u, v);
  return OlGeMatrix3d().setCoordSystem(origin, u, v, u.crossProduct(v)).inverse();
}

// The axes of a plane follow from its normal, so the extent is brought along to stay where it was.
void ExtractedPlane::FaceViewer(const Z7PickContext& pick) {
  if (plane.normal().dotProduct(pick.direction) <= 0) return;
  // Taken before the flip, while ToPlane still uses the old axes.
  const OlGeMatrix3d fromPlane = ToPlane().inverse();
  plane.set(plane.origin(), -plane.normal());
  extent = extent.TransformedBy(ToPlane() * fromPlane);
  if (!extent.IsEmpty()) extent.min.z = extent.max.z = 0;
}

// --- PlaneExtractHelper ----------------------------------------------------------------------------------------------

bool PlaneExtractHelper::Extract() {
  LVIPointCloudData* data = GetPointData();
  if (!data || !CheckPointData(data)) return false;
  m_pointCount = data->points.size();
  if (m_pointCount < m_pick.minimumPoints || !DetectPlanes(data, &m_planes)) return false;
  CollectPlanes(&m_planes, m_candidates);
  return !m_candidates.empty();
}

bool PlaneExtractHelper::DetectPlanes(LVIPointCloudData* data, LVBuffer<Plane>* planes) {
  if (!data || !planes) return false;
  const PlaneDetectOption option{
      .distance = m_pick.distanceTolerance, .angle = m_pick.angleTolerance, .mergeDistance = m_pick.distanceTolerance};
  return FeatureExtractionHelper::detectPlanes(data, planes, option) == FeatureExtractionHelper::Succeeded &&
         !planes->empty();
}

void PlaneExtractHelper::CollectPlanes(LVBuffer<Plane>* planes, std::vector<ExtractedPlane>& candidates) {
  if (!planes || planes->empty()) return;
  // 5000 points in 12 planes ask for 5000 / 100 = 50 points each. The limit is only ever raised.
  m_minimumPlanePoints = std::max(m_minimumPlanePoints, m_pointCount / std::max<std::uint64_t>(100, planes->size()));
  std::vector<const Plane*> large;
  for (const Plane& found : *planes)
    if (found.points.size() >= m_minimumPlanePoints) large.push_back(&found);
  // By distance to the unbounded plane; equal ones keep the detector's order.
  std::ranges::stable_sort(
      large, {}, [&](const Plane* found) { return std::abs(PlaneOf(*found).signedDistanceTo(m_pick.point)); });
  for (const Plane* found : large)
    if (ExtractedPlane candidate; candidate.Build(*found, m_pick)) candidates.push_back(candidate);
}
