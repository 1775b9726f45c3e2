/*
 * Multiplies line widths on their way to the base class and divides them on the way back, so
 * callers read the width they set, up to float rounding.
 */
#include "drawingviews/targets/DLxScaledLineWeightsDrawTarget.h"

#include "host/graphics/values/GRxCamera.h"

#include <cmath>

// A scale of zero, infinity or NaN becomes 1, which keeps the division in GetLineStyle defined.
DLxScaledLineWeightsDrawTarget::DLxScaledLineWeightsDrawTarget(double scale, const GRxCamera* camera, bool scaleOn)
    : m_scale(scaleOn && std::isnormal(scale) ? scale : 1), m_camera(camera) {}

void DLxScaledLineWeightsDrawTarget::SetLineStyle(const GRxLineStyle& style) {
  GRxLineStyle scaled = style;  // with its custom pattern
  scaled.width = static_cast<float>(style.width * m_scale);
  GRxDrawTargetSurrogate::SetLineStyle(scaled);
}

GRxLineStyle DLxScaledLineWeightsDrawTarget::GetLineStyle() {
  GRxLineStyle style = GRxDrawTargetSurrogate::GetLineStyle();
  style.width = static_cast<float>(style.width / m_scale);
  return style;
}

void DLxScaledLineWeightsDrawTarget::SetCamera(const GRxCamera& camera) {
  GRxDrawTargetSurrogate::SetCamera(m_camera ? *m_camera : camera);
}
