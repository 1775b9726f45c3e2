#pragma once

#include "host/rtree/CRTreeTraverser.h"
#include "host/scene/lists/TGxPickRegion.h"

// The way of a pick through an index of boxes. The region outlives it.
class TGxPickReach : public TraverserContextBase {
 public:
  explicit TGxPickReach(const TGxPickRegion& region) : m_region(region) {}

  bool IntersectsBox(const BBox& box) override { return m_region.MayMeet(box); }

 private:
  const TGxPickRegion& m_region;
};
