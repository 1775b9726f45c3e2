/*
 * Forwards voxel tests and requests for a moved filter to the node, through a reference whose
 * target is tested before each use.
 */
#include "pointcloud/z7/KWxPointCloudSpatialFilter.h"

#include "pointcloud/z7/KWxPointCloudZ7Node.h"

std::int32_t KWxPointCloudSpatialFilter::checkVoxel(const double* low, const double* high) {
  return !m_node.HasTarget() || m_node->checkVoxel(low, high) == ePCFilterKeepAll ? Kept : NotKept;
}

ALVSpatialFilter* KWxPointCloudSpatialFilter::transformFilter(const LVTransform& transform) const {
  double rowMajor[16];
  transform.toRowMajor(rowMajor);
  return transformFilter(rowMajor);
}

ALVSpatialFilter* KWxPointCloudSpatialFilter::transformFilter(const double* rowMajor) const {
  // An empty set under KeptByAll has no filter that could reject a point.
  return m_node.HasTarget() ? m_node->transformFilter(rowMajor)
                            : new LVMultiSpatialFilter(LVMultiSpatialFilter::KeptByAll);
}
