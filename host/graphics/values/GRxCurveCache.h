#pragma once

#include "host/geometry/OlGePoint3d.h"

#include <span>
#include <vector>

class OlGeCurve3d;

// A curve sampled once for drawing it often. Kept and deleted by whoever keeps the map from curve to cache.
class GRxCurveCache {
 public:
  virtual ~GRxCurveCache() = default;
  std::span<const OlGePoint3d> Points() const { return m_points; }

 protected:
  std::vector<OlGePoint3d> m_points;
};

class GRxCurve : public GRxCurveCache {
 public:
  // A chord tolerance of 0 chooses one by the curve's size. The curve is not kept; null has no points.
  explicit GRxCurve(const OlGeCurve3d* curve, double chordTolerance = 0.0, bool = false);
};

// The points of a curve, close enough together for the screen.
std::vector<OlGePoint3d> GRxSampleCurve(const OlGeCurve3d& curve, double chordTolerance = 0.0);
