/*
 * Reads the raw points of a query as the record type that the current scan calls for, and passes
 * each to VisitPoint in its place.
 */
#include "pointcloud/z7/KWxVisiblePointVisitors.h"

#include <span>

void KWxVisiblePointVisitorBase::ResetScan() {
  m_scan = {.id = {m_scan.id[0], m_scan.id[1]}, .transform = m_scan.transform};
}

void KWxVisiblePointVisitorBase::VisitPoints(const void* points, std::uint32_t count) {
  // Points of other kinds are passed over.
  if (m_scan.pointKind == LVScanProperties::Lidar) VisitEach<LVPointLidar>(points, count);
  else if (m_scan.pointKind == LVScanProperties::Terrestrial) VisitEach<LVPointTerrestrial>(points, count);
}

template <class Record>
void KWxVisiblePointVisitorBase::VisitEach(const void* points, std::uint32_t count) {
  // Coordinates count from the node's offset, which is added before the scan's transform.
  const OlGeVector3d offset = OlGePoint3d(m_node.offset).asVector();
  for (const Record& record : std::span(static_cast<const Record*>(points), count))
    VisitPoint(m_scan.transform * (OlGePoint3d(record.GetCoord()) + offset));
}
