#include "host/scene/walk/TGxWholeDepth.h"

#include "host/geometry/BBox.h"
#include "host/graphics/values/GRxCamera.h"

TGxWholeDepth::TGxWholeDepth(GRxCamera& camera, const BBox& scene)
    : m_camera(camera), m_before(LimitsOf(camera)), m_whole(Apart(m_before, camera, scene)) {
  m_camera.SetDepthLimits(m_whole.nearZ, m_whole.farZ);
}

TGxWholeDepth::~TGxWholeDepth() {
  if (LimitsOf(m_camera) == m_whole) m_camera.SetDepthLimits(m_before.nearZ, m_before.farZ);
}

TGxWholeDepth::Limits TGxWholeDepth::LimitsOf(const GRxCamera& camera) {
  Limits limits;
  camera.GetDepthLimits(limits.nearZ, limits.farZ);
  return limits;
}

// They double their distance, so that hardly an edit changes the camera.
TGxWholeDepth::Limits TGxWholeDepth::Apart(Limits limits, const GRxCamera& camera, const BBox& scene) {
  constexpr double c_nearest = 1.0 / 16;  // of the target's distance; in perspective nearness costs precision
  auto& [nearZ, farZ] = limits;
  if (scene.IsEmpty() || !(nearZ > farZ)) return limits;
  const BBox seen = scene.TransformedBy(camera.GetViewingMatrix());
  const double depth = nearZ - farZ;
  for (double step = depth; farZ > seen.min.z; step *= 2) farZ -= step;
  if (camera.GetProjectionType() == GRxCamera::Perspective) {
    while (nearZ < seen.max.z && nearZ < -2 * c_nearest * camera.GetDistance()) nearZ /= 2;
  } else {
    for (double step = depth; nearZ < seen.max.z; step *= 2) nearZ += step;
  }
  return limits;
}
