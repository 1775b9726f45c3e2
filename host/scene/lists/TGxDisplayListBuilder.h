#pragma once

#include "host/graphics/values/GRxPoint3f.h"
#include "host/scene/lists/TGxDisplayList.h"

#include <span>

class OlGeCurve3d;
class TGxDisplayListLine;
class TGxDisplayListMesh;
class TGxDisplayListPoint;

// Makes items. Each lies in the list's segment and is appended to it with id 0; empty on failure.
class TGxDisplayListBuilder {
 public:
  static RSeRef<TGxDisplayListMesh> GenItemMesh(RSeRef<TGxDisplayList> list, std::span<const GRxPoint3f> points,
                                                std::span<const std::uint32_t> indices,
                                                std::span<const GRxVector3f> normals);
  static RSeRef<TGxDisplayListMesh> GenItemMesh(RSeRef<TGxDisplayList> list, std::span<const OlGePoint3d> points,
                                                std::span<const std::uint32_t> indices,
                                                std::span<const GRxVector3f> normals);
  static RSeRef<TGxDisplayListLine> GenItemLine(RSeRef<TGxDisplayList> list, const OlGePoint3d& start,
                                                const OlGePoint3d& end);
  static RSeRef<TGxDisplayListPoint> GenItemHotPoint(RSeRef<TGxDisplayList> list, const OlGePoint3d& position,
                                                     std::int32_t kind);

  // A line, or a polyline sampled from the curve, which stays the caller's.
  static RSeRef<TGxDisplayListItem> GenItem(RSeRef<TGxDisplayList> list, const OlGeCurve3d* curve, bool = false);
};
