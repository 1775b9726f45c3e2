#pragma once

#include "host/pointcloud/capture/LVValues.h"
#include "host/pointcloud/cells/OlPointFile.h"

#include <array>

struct LVPointLidar : CellPoint {
  LVVector3T<double> GetCoord() const { return Point(); }
};

struct LVPointTerrestrial {
  float x = 0, y = 0, z = 0;
  LVVector3T<double> GetCoord() const { return {x, y, z}; }
};

struct LVScanProperties {
  enum EKind : std::int32_t { Lidar = 0, Terrestrial = 1, None = 2 };

  std::uint64_t id[2] = {};
  std::uint32_t index = 0;  // among the scans of the data
  LVTransform transform;    // of its points
  std::array<std::uint8_t, 512> name{};
  EKind pointKind = None;
  std::int32_t group = -1;
  bool visible = true;
};

struct LVNodeProperties {
  LVVector3T<double> offset;  // added to every point
};

// Is shown the points of a query: scan by scan, and within a scan node by node.
class ILVVisiblePointVisitor {
 public:
  virtual void BeginScan(const LVScanProperties& scan) = 0;
  virtual void ResetScan() = 0;  // at its end
  virtual void BeginNode(const LVNodeProperties& node) = 0;
  virtual std::int32_t Clear() = 0;                                       // at its end
  virtual void VisitPoints(const void* points, std::uint32_t count) = 0;  // of the scan's kind
  virtual ~ILVVisiblePointVisitor() = default;
};
