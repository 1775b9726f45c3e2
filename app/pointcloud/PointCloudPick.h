#pragma once

#include "app/view/Picking.h"
#include "host/geometry/OlGePlane.h"
#include "pointcloud/base/KWxPointCloudBaseNode.h"

// A pick that says what it wants of point clouds. Any other pick under a cursor gets a point of them.
class PointCloudPick : public TGxSelectionContextBase {
 public:
  // `wanted` holds bits of EPointCloudFilterType.
  PointCloudPick(TGxGraphicsContext* view, std::uint32_t wanted) : TGxSelectionContextBase(view), wanted(wanted) {}

  const std::uint32_t wanted;
};

// What a pick found of a cloud, in world space.
class PointCloudHit : public TGxSelection {
 public:
  PointCloudHit(KWxPointCloudBaseNode::EPointCloudFilterType kind, const OlGePoint3d& point)
      : TGxSelection({}, point), kind(kind) {}

  KWxPointCloudBaseNode::EPointCloudFilterType kind;
  OlGePlane plane;                     // of a plane: facing the viewer,
  std::array<OlGePoint3d, 4> corners;  // and once around the points that were found in it
};

std::vector<SmartPtr<PointCloudHit>> PickCloudAt(CanvasView& view, const Place& place, std::uint32_t wanted);
