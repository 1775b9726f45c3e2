/*
 * Receives a query's points in batches: BeginScan and BeginNode store the properties that
 * VisitPoints then needs to read the records and place them, so they must come first. Subclasses
 * take single points in VisitPoint, or whole batches in VisitPoints.
 */
#pragma once

#include "framework/core/Export.h"
#include "host/pointcloud/capture/ILVVisiblePointVisitor.h"

// Is shown the visible points of a query, and hands them on one by one, in their place.
class KWTG_API KWxVisiblePointVisitorBase : public ILVVisiblePointVisitor {
 public:
  void BeginScan(const LVScanProperties& scan) override { m_scan = scan; }
  void ResetScan() override;
  void BeginNode(const LVNodeProperties& node) override { m_node = node; }
  std::int32_t Clear() override { return 0; }
  void VisitPoints(const void* points, std::uint32_t count) override;
  virtual void VisitPoint(const OlGePoint3d&) {}

 private:
  template <class Record>
  void VisitEach(const void* points, std::uint32_t count);

  LVScanProperties m_scan;
  LVNodeProperties m_node;
};

class KWTG_API KWxVisiblePointCountVisitor : public KWxVisiblePointVisitorBase {
 public:
  // Counts batches without reading the points, so their kind does not matter.
  void VisitPoints(const void*, std::uint32_t count) override { m_count += count; }
  std::uint64_t Count() const { return m_count; }

 private:
  std::uint64_t m_count = 0;
};
