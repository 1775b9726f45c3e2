#pragma once

#include "host/pointcloud/capture/LVValues.h"
#include "host/pointcloud/cells/OlHalfSpace.h"
#include "host/pointcloud/cells/OlPointFile.h"

#include <memory>
#include <span>

// Says which points stay. Filters that an operation answers belong to the caller, who ends them with `free`.
class ALVSpatialFilter {
 public:
  enum EResult : std::int32_t { Kept = 0, NotKept = 1 };  // of a voxel the latter means partly, or not at all

  virtual ~ALVSpatialFilter() = default;
  virtual std::int32_t checkVoxel(const double* low, const double* high) = 0;
  virtual std::int32_t checkPoint(const double* point) = 0;
  // Clears the marks of the points that do not stay; all lie in the box.
  virtual void checkPointList(const BBox& box, std::span<const CellPoint> points, std::uint8_t* marks);
  virtual ALVSpatialFilter* transformFilter(const LVTransform& transform) const = 0;  // moved with it
  virtual ALVSpatialFilter* clone() const = 0;
  virtual void free() { delete this; }

  // As checkVoxel, but filters made of planes also tell when nothing stays.
  virtual OlCover cover(const BBox& box);
  // Holds what stays of a box; theirs is a close one.
  virtual BBox crop(const BBox& box) { return box; }

  struct Free {
    void operator()(ALVSpatialFilter* filter) const { filter->free(); }
  };
};
using LVFilterPtr = std::unique_ptr<ALVSpatialFilter, ALVSpatialFilter::Free>;

// Base of the SDK's own filters, which answer everything by `cover`.
class LVCoveringFilter : public ALVSpatialFilter {
 public:
  std::int32_t checkVoxel(const double* low, const double* high) override;
  std::int32_t checkPoint(const double* point) override { return checkVoxel(point, point); }
  ALVSpatialFilter* clone() const override { return transformFilter({}); }
  OlCover cover(const BBox& box) override = 0;
};

// Keeps a x + b y + c z + d >= 0.
class LVPlaneSpatialFilter : public LVCoveringFilter {
 public:
  LVPlaneSpatialFilter(double a, double b, double c, double d) : m_kept{{a, b, c}, d} {}
  explicit LVPlaneSpatialFilter(const OlHalfSpace& kept) : m_kept(kept) {}

  void checkPointList(const BBox& box, std::span<const CellPoint> points, std::uint8_t* marks) override;
  ALVSpatialFilter* transformFilter(const LVTransform& transform) const override;
  OlCover cover(const BBox& box) override { return m_kept.Cover(box); }
  BBox crop(const BBox& box) override { return m_kept.Crop(box); }

 private:
  OlHalfSpace m_kept;
};

// Keeps what all its members keep, or what any of them keeps. Without members it keeps everything.
class LVMultiSpatialFilter : public LVCoveringFilter {
 public:
  enum EOperation : std::int32_t { KeptByAll = 0, KeptByAny = 1 };

  explicit LVMultiSpatialFilter(std::int32_t operation) : m_operation(operation) {}

  void addFilter(ALVSpatialFilter* filter);  // and owns it; null is left out
  std::int32_t operation() const { return m_operation; }
  std::size_t size() const { return m_members.size(); }

  void checkPointList(const BBox& box, std::span<const CellPoint> points, std::uint8_t* marks) override;
  ALVSpatialFilter* transformFilter(const LVTransform& transform) const override;
  OlCover cover(const BBox& box) override;
  BBox crop(const BBox& box) override;

 private:
  std::int32_t m_operation;
  std::vector<LVFilterPtr> m_members;
};
