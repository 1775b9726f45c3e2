#include "host/graphics/values/GRxCurveCache.h"

#include "host/geometry/OlGeCurve3d.h"

#include <algorithm>

GRxCurve::GRxCurve(const OlGeCurve3d* curve, double chordTolerance, bool) {
  if (curve) m_points = GRxSampleCurve(*curve, chordTolerance);
}

std::vector<OlGePoint3d> GRxSampleCurve(const OlGeCurve3d& curve, double chordTolerance) {
  constexpr double c_degrees = 5;  // between neighbouring segments: round at any size that a screen has room for
  constexpr std::int32_t c_mostSegments = 2048;  // a circle is then round to a millionth of its radius
  const std::int32_t segments =
      std::clamp(curve.segmentsFor(chordTolerance, chordTolerance > 0 ? 0 : c_degrees, 0), 1, c_mostSegments);
  std::vector<OlGePoint3d> points(segments + 1);
  for (std::int32_t i = 0; i <= segments; ++i) points[i] = curve.evalPoint(static_cast<double>(i) / segments);
  return points;
}
