#pragma once

#include "host/pointcloud/capture/ALVSpatialFilter.h"
#include "host/pointcloud/cells/OlCellQuery.h"

#include <set>

// What one operation of the SDK lets through: a spatial filter as it stood when the operation began, the regions that
// are not hidden, and perhaps only what a view sees. For one thread.
class LVSieve : public OlSieve {
 public:
  explicit LVSieve(const ALVSpatialFilter* filter, const std::set<std::uint32_t>& hiddenRegions = {});

  // Keeps what the matrix brings into a part of the cube from -1 to 1.
  void Narrow(const OlGeMatrix3d& toCube, const BBox& part, bool withDepth);

  OlCover Cover(const BBox& box, std::uint64_t regions) const;  // regions: as of OlCell
  OlCover Cover(const OlCell& cell) const override { return Cover(cell.Box(), cell.regions); }
  void Sift(const OlCell& cell, std::vector<CellPoint>& points) const override;
  BBox Crop(const BBox& box) const { return m_filter.crop(box); }  // holds what the filter keeps of it

  // As far as their bits tell, which some regions share.
  bool HidesAll(std::uint64_t regions) const { return !(regions & ~m_hiddenBits); }

  // For each point of a cell, 1 when it passes and else 0.
  void Mark(const OlCell& cell, std::span<const CellPoint> points, std::vector<std::uint8_t>& marks) const;

 private:
  mutable LVMultiSpatialFilter m_filter{LVMultiSpatialFilter::KeptByAll};  // asking it changes nothing
  std::set<std::uint32_t> m_hiddenRegions;
  std::uint64_t m_hiddenBits = 0;
};
