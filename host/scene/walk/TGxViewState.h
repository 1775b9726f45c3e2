#pragma once

#include "host/geometry/BBox.h"
#include "host/graphics/values/GRxCamera.h"
#include "host/platform/CRect.h"
#include "host/scene/view/TGxVisualStyle.h"

#include <array>
#include <cstdint>
#include <limits>
#include <optional>

class TGxGraphicsContext;

// In which manner a view draws. Whatever nodes have compiled or recorded may depend on it.
struct TGxViewManner {
  explicit TGxViewManner(const TGxGraphicsContext& view);
  bool operator==(const TGxViewManner&) const = default;

  std::uint32_t styles, flags, printPasses = 0, features = 0;
  std::int32_t deviceKind;
  std::optional<TGxVisualStyle> visualStyle;  // a copy: its owner changes it at will
  double maxFacetLength;
  std::array<bool, 6> switches;
};

// From where a view looks, and how closely. Levels of detail depend on it by their choice alone, other lists in any
// way.
class TGxViewSight {
 public:
  explicit TGxViewSight(const TGxGraphicsContext& view);

  bool HasSamePlace(const TGxViewSight& other) const {
    return m_camera == other.m_camera && m_viewport == other.m_viewport;
  }
  // Some nodes draw otherwise while the camera is animated, wherever it stands.
  bool HasSameCamera(const TGxViewSight& other) const {
    return HasSamePlace(other) && m_isAnimating == other.m_isAnimating;
  }
  bool HasSameTolerance(const TGxViewSight& other) const { return m_tolerance == other.m_tolerance; }

  // How fine what lies within a sphere is wanted. In perspective that grows with its distance; where the sphere reaches
  // the eye it depends on what is in it, and the answer is no number.
  double ToleranceAt(const OlGePoint3d& centre, double radius) const {
    if (m_growth == 0) return m_tolerance;
    const double depth = (centre - m_eye).dotProduct(m_direction);
    return depth - radius < m_near ? std::numeric_limits<double>::quiet_NaN() : m_growth * depth;
  }

 private:
  std::array<double, 16> m_camera;
  CRect m_viewport;
  bool m_isAnimating;
  double m_tolerance;
  OlGePoint3d m_eye;
  OlGeVector3d m_direction;
  double m_near = 0, m_growth = 0;
};
