/*
 * Gets a plane for a pick in two ways. One crops a cube around the picked point, turned to the
 * view, and leaves the detection to the base class. The other asks the query for the segment under
 * the pixel and fits a plane to its points, unless the engine already holds one that passes near
 * enough to the pick. Both release the points they hold when they are destroyed.
 */
#include "pointcloud/z7/PlaneExtractHelperZ7.h"

#include "pointcloud/z7/KWxPointCloudZ7Node.h"
#include "pointcloud/z7/TesPointCloudZ7Engine.h"

#include <cmath>

PlaneExtractHelperZ7::~PlaneExtractHelperZ7() {
  if (m_buffer) m_buffer->release();
}

LVIPointCloudData* PlaneExtractHelperZ7::GetPointData() {
  if (m_buffer) return m_buffer->GetPointCloudData();
  // Half the cube's edge in local units: a pixel of 0.05, a radius of 20 and an inverse scale of 1
  // give 1.
  const double half = m_pick.pixelSize * m_pick.boxRadius * m_pick.inverseScale;
  OlGePoint3d centre;
  OlGeVector3d u, v;
  OlGePlane(m_pick.point, m_pick.direction).getCoordSystem(centre, u, v);
  const OlGeVector3d w = u.crossProduct(v);
  // The system starts in a corner of the cube, so its axes are two halves long.
  KWxPointCloudCropFrustum cube(
      OlGeMatrix3d().setCoordSystem(centre - (u + v + w) * half, u * 2 * half, v * 2 * half, w * 2 * half));

  const LVFilterPtr filter(m_node.CreateSpatialFilterByFrustum(cube, true, true));
  const bool hasPoints =
      m_node.GetPointsBySpatialFilter(filter.get(), m_buffer, m_pick.scan.c_str(), m_pick.precision, m_pick.maxPoints);
  return hasPoints ? m_buffer->GetPointCloudData() : nullptr;
}

PlaneExtractHelperZ7Segmentation::~PlaneExtractHelperZ7Segmentation() {
  if (m_segmentPoints) m_segmentPoints->DecRefCount();
}

bool PlaneExtractHelperZ7Segmentation::Extract() {
  constexpr std::uint32_t c_lastSegment = 65534;
  ALVQuery* query = m_engine.Query();
  // m_segment starts at 0xFFFFFFFF, so a number that was never set is refused by the limit too.
  if (!query || !query->GetPixelSegment(&m_pixel, m_segment, m_pick.scan) || m_segment > c_lastSegment) return false;
  if (m_segmentBox.isEmpty() || !FindPlane()) return false;
  const BBox inPlane = BBox(m_segmentBox.getMin(), m_segmentBox.getMax()).TransformedBy(m_result.ToPlane());
  m_result.extent.Set({inPlane.min.x, inPlane.min.y, 0}, {inPlane.max.x, inPlane.max.y, 0});
  m_result.MeetPick(m_pick);
  return true;
}

bool PlaneExtractHelperZ7Segmentation::FindPlane() {
  const auto segment = static_cast<std::int32_t>(m_segment);
  std::map<std::int32_t, OlGePlane>& fitted = m_engine.SegmentPlanes(m_pick.scan);
  if (const auto known = fitted.find(segment); known != fitted.end()) {
    m_result.plane = known->second;
    // A plane fitted at another point of the segment may miss this one; then a new fit replaces
    // it.
    if (PassesPick()) return true;
  }

  ALVQuery& query = *m_engine.Query();
  // Cleared before the count drops, so that the destructor cannot drop it twice.
  if (m_segmentPoints) std::exchange(m_segmentPoints, nullptr)->DecRefCount();
  if (!query.GetSegmentPoints(m_pick.scan, segment, m_segmentPoints) || !m_segmentPoints) return false;
  OlGePoint3d origin;
  OlGeVector3d normal;
  if (!query.FitSegmentPlane(m_segmentPoints, m_pick.point, origin, normal)) return false;
  m_result.plane.set(origin, normal.normalize());
  if (!PassesPick()) return false;
  fitted[segment] = m_result.plane;
  return true;
}

bool PlaneExtractHelperZ7Segmentation::PassesPick() const {
  return std::abs(m_result.plane.signedDistanceTo(m_pick.point)) <= m_pick.acceptanceDistance;
}
