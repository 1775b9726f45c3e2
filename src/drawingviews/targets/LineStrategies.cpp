/*
 * Replaces the placeholder colour with a real one, and moves geometry into eye coordinates while
 * the camera goes to the origin. The filter takes the viewing matrix before the constructor's body
 * replaces the camera; read afterwards, it would no longer be that of the view.
 */
#include "drawingviews/targets/LineStrategies.h"

#include "drawingviews/targets/DeviceTiles.h"
#include "host/scene/view/FWxColorScheme.h"

void ForcedLineDrawTarget::ResolveForegroundColor() {
  if (m_color != GRxColor::specialColor2) return;
  m_color = CurrentScheme().GetKorvadForegroundColor();
  if (IsOnDevice(*this, GRxDevice::BlackLines)) m_color = {0, 0, 0, 1};
}

void TGxDrawingHSLSDrawTargetEX::SetModelingMatrix(const OlGeMatrix3d& matrix) {
  GRxDrawTargetSurrogate::SetModelingMatrix(m_viewing * matrix);
}

OlGeMatrix3d TGxDrawingHSLSDrawTargetEX::GetModelingMatrix() {
  // Takes the viewing factor out again, so that code which reads the matrix, multiplies it and
  // sets it back does not apply the view twice.
  return m_viewing.inverse() * GRxDrawTargetSurrogate::GetModelingMatrix();
}

TGxDrawingHSLSStrategyEX::TGxDrawingHSLSStrategyEX(GRxDrawTargetStack& stack, TGxGraphicsContext* view)
    : GRxStackedDrawStrategy(stack),
      m_filter(stack, view->GetCamera().GetViewingMatrix()),
      m_state(m_filter.get(), GRxState::Camera),
      m_camera(*view) {
  view->GetCamera() = AtOrigin(m_camera.Camera());
  m_filter->SetCamera(view->GetCamera());
}
