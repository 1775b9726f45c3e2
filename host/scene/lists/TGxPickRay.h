#pragma once

#include "host/rtree/CRTreeTraverser.h"
#include "host/scene/lists/TGxPickRegion.h"

// The ray of a pick on its way through an index of boxes: at each as wide as it is there.
class TGxPickRay : public RayTraverserContext {
 public:
  explicit TGxPickRay(const TGxPickRegion& region)
      : RayTraverserContext(region.Segment(), region.Aperture()), m_region(region) {}

  bool ContainsBox(const BBox& box) override { return At(box).RayTraverserContext::ContainsBox(box); }
  bool IntersectsBox(const BBox& box) override { return At(box).RayTraverserContext::IntersectsBox(box); }

 private:
  TGxPickRay& At(const BBox& box) {
    m_tolerance = m_region.ApertureIn(box);
    return *this;
  }

  const TGxPickRegion& m_region;
};
