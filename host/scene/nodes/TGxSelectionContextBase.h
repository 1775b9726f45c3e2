#pragma once

#include "host/scene/lists/TGxSelection.h"
#include "host/scene/nodes/TGxSceneContext.h"

class TGxFrustumContext;

// The context of a pick: a ray through a point of the screen, or a frustum through a rectangle.
class TGxSelectionContextBase : public TGxSceneContext {
 public:
  using TGxSceneContext::TGxSceneContext;

  // In world space. The direction is a unit vector, the aperture a radius around the ray.
  TGX_BOTH(OlGePoint3d, PickPoint)
  TGX_BOTH(OlGeVector3d, PickDirection, 0, 0, -1)
  TGX_BOTH(double, Aperture, 0)

  // In device pixels.
  void PickPosition(double& x, double& y) const { x = m_pixelX, y = m_pixelY; }
  void SetPickPosition(double x, double y) { m_pixelX = x, m_pixelY = y; }
  TGX_BOTH(double, PixelAperture, 0)

  // Not owned. With a frustum the pick is about an area, and the ray does not count.
  TGX_BOTH(TGxFrustumContext*, Frustum, nullptr)
  bool IsAreaPick() const { return Frustum() != nullptr; }

  TGX_GET(bool, Flag, false)  // for selectors, which read it from the display list's context
  TGX_BOTH(std::int32_t, PickState, 0)

  // What nodes hand over, in the order found, each with the occurrence it belongs to.
  struct Hit {
    SmartPtr<TGxSelection> selection;
    TGxScenePath path;
  };
  void TakeHit(SmartPtr<TGxSelection> selection) {
    if (selection) m_hits.push_back({selection, Path()});
  }
  const std::vector<Hit>& Hits() const { return m_hits; }

 private:
  double m_pixelX = 0, m_pixelY = 0;
  std::vector<Hit> m_hits;
};
