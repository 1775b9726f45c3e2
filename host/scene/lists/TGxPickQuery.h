#pragma once

#include "host/graphics/targets/TGxCut.h"
#include "host/scene/view/TGxValue.h"

#include <cstdint>
#include <optional>

class TGxFrustumContext;
class TGxGraphicsContext;
class TGxSelectionContextBase;

// What a pick asks: a ray through a point of the screen, or a frustum through a rectangle. Display lists know no more
// of a selection context than this.
class TGxPickQuery {
 public:
  virtual TGxGraphicsContext* PickedView() const = 0;  // may be null
  virtual TGxSelectionContextBase* SelectionContext() = 0;

  // In world space. The direction is a unit vector, the aperture a radius around the ray.
  TGX_BOTH(OlGePoint3d, PickPoint)
  TGX_BOTH(OlGeVector3d, PickDirection, 0, 0, -1)
  TGX_BOTH(double, Aperture, 0)

  // In perspective the aperture is as wide in pixels everywhere: it counts at the pick point, or when the ray begins in
  // the eye, where that meets the plane of the camera's target, and grows with the distance from the eye.
  double ApertureAt(const OlGePoint3d& point) const;
  double ApertureGrowth() const;           // for each unit of that distance; 0 in parallel views
  std::optional<OlGePoint3d> Eye() const;  // none in parallel views
  bool IsBehindEye(const OlGePoint3d& point) const;

  // Then nodes that begin more than four apertures behind a hit are not asked: enough for what lies under a cursor.
  TGX_BOTH(bool, OnlyForemost, false)

  // In device pixels.
  void PickPosition(double& x, double& y) const { x = m_pixelX, y = m_pixelY; }
  void SetPickPosition(double x, double y) { m_pixelX = x, m_pixelY = y; }
  TGX_BOTH(double, PixelAperture, 0)

  // Not owned. With a frustum the pick is about an area, and the ray does not count.
  TGX_BOTH(TGxFrustumContext*, Frustum, nullptr)
  bool IsAreaPick() const { return Frustum() != nullptr; }

  // What a section takes away from the node that is asked, in world space. Nothing is hit there.
  TGX_BOTH(TGxCut, Cut)

  TGX_GET(bool, Flag, false)  // for selectors, which read it from the display list's context
  TGX_BOTH(std::int32_t, PickState, 0)

 protected:
  ~TGxPickQuery() = default;

 private:
  double m_pixelX = 0, m_pixelY = 0;
};
