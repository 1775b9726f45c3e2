/*
 * Takes two snapshots of a view, one of how it draws and one of where it looks from, so that a
 * later pair can be compared with them. The constructors copy plain values out and keep no
 * reference to the view, so its later changes do not reach a snapshot.
 */
#include "host/scene/walk/TGxViewState.h"

#include "host/graphics/values/GRxDevice.h"
#include "host/scene/view/TGxGraphicsContext.h"

TGxViewManner::TGxViewManner(const TGxGraphicsContext& view)
    : maxFacetLength(view.GetMaxFacetLength()),
      switches{view.GetOkToFacet(),         view.GetOkToUseGiftWrapped(),
               view.UseFinestCompleteLOD(), view.UsingGPUCapping(),
               view.UseRapidRT(),           view.GetDerivedDeviceTolerance() < 1} {
  if (const TGxVisualStyle* style = view.GetVisualStyle()) visualStyle = *style;
  // Nodes and the walk switch these themselves.
  styles = view.RenderStyles() & ~(TGxRenderStyle::TransparentContent | TGxRenderStyle::RecordingList);
  flags = view.Flags() & ~(TGxGraphicsContext::MayInterruptFaceting | TGxGraphicsContext::FacetingTimerArmed |
                           TGxGraphicsContext::LevelAttached);

  // Each answer takes the bit of its own number, so 32 of them compare as one integer: passes 0
  // and 2 alone give 5.
  for (std::int32_t bit = 0; bit < 32; ++bit) {
    printPasses |= std::uint32_t{view.IsDrawingPrintPass(1u << bit)} << bit;
    features |= std::uint32_t{view.IsFeatureEnabled(bit)} << bit;
  }
  GRxDevice* device = view.GetDrawTarget()->GetDevice();
  deviceKind = device ? device->GetKind() : 0;
}

TGxViewSight::TGxViewSight(const TGxGraphicsContext& view)
    : m_viewport(view.GetDrawTarget()->GetViewport()),
      m_isAnimating(view.GetIsAnimating()),
      m_tolerance(view.GetModelTolerance()),
      m_eye(view.GetCamera().GetPosition()),
      m_direction(view.GetCamera().GetViewDirection()) {
  const GRxCamera& camera = view.GetCamera();
  const OlGePoint3d& target = camera.GetTarget();
  const OlGeVector3d& up = camera.GetUpVector();
  m_camera = {m_eye.x, m_eye.y, m_eye.z, target.x, target.y, target.z, up.x, up.y, up.z};
  camera.GetFieldOfView(m_camera[9], m_camera[10], m_camera[11], m_camera[12]);
  camera.GetDepthLimits(m_camera[13], m_camera[14]);
  m_camera[15] = camera.GetProjectionType();

  if (camera.GetProjectionType() != GRxCamera::Perspective || !(camera.GetDistance() > 0)) return;
  // Depth limits are negative in front of the eye, whereas ToleranceAt measures depth as positive,
  // hence the sign. A tolerance of 0.01 at a target distance of 100 gives a growth of 0.0001, so a
  // sphere centred at depth 300 gets 0.03. Other views have returned above, and their zero growth
  // makes ToleranceAt answer the plain tolerance.
  m_near = -m_camera[13];
  m_growth = m_tolerance / camera.GetDistance();
}
