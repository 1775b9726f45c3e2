#pragma once

#include "framework/core/Export.h"
#include "host/pointcloud/capture/ALVSpatialFilter.h"
#include "host/runtime/RSeRef.h"

class KWxPointCloudZ7Node;

// Answers the SDK from a node's crops as they are at that moment. Without the node it keeps everything.
class KWTG_API KWxPointCloudSpatialFilter : public ALVSpatialFilter {
 public:
  explicit KWxPointCloudSpatialFilter(RSeRef<KWxPointCloudZ7Node> node) : m_node(node) {}

  std::int32_t checkVoxel(const double* low, const double* high) override;
  std::int32_t checkPoint(const double* point) override { return checkVoxel(point, point); }
  ALVSpatialFilter* transformFilter(const LVTransform& transform) const override;
  ALVSpatialFilter* clone() const override { return new KWxPointCloudSpatialFilter(m_node); }
  virtual ALVSpatialFilter* transformFilter(const double* rowMajor) const;

 private:
  RSeRef<KWxPointCloudZ7Node> m_node;
};
