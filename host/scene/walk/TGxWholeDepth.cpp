#include "host/scene/walk/TGxWholeDepth.h"

#include "host/geometry/BBox.h"
#include "host/graphics/values/GRxCamera.h"

#include <algorithm>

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
  constexpr double c_front = 0.1;  // of the depth, before the scene
  auto& [nearZ, farZ] = limits;
  if (scene.IsEmpty() || !(nearZ > farZ)) return limits;
  const BBox seen = scene.TransformedBy(camera.GetViewingMatrix());
  const double depth = nearZ - farZ;
  if (camera.GetProjectionType() == GRxCamera::Perspective) {
    constexpr double c_nearest = 0.001;  // of the target's distance; nearer, what is drawn in front loses precision
    const double nearest = -c_nearest * camera.GetDistance();
    for (double step = depth; farZ > seen.min.z; step *= 2) farZ -= step;
    if (nearZ >= 0) nearZ = nearest;
    for (double step = depth; nearZ < std::min(seen.max.z, nearest); step *= 2) nearZ = std::min(nearZ + step, nearest);
    nearZ *= (1 - c_front) * farZ / (farZ - c_front * nearZ);
  } else {
    constexpr double c_largestStep = 2000;  // windows; here all depth costs precision
    double left, right, bottom, top;
    camera.GetFieldOfView(left, right, bottom, top);
    const double largest = std::max(c_largestStep * (right - left), depth);
    const auto growToScene = [&] {
      for (double step = depth; farZ > seen.min.z && step <= largest; step *= 2) farZ -= step;
      for (double step = depth; nearZ < seen.max.z && step <= largest; step *= 2) nearZ += step;
      return farZ <= seen.min.z && nearZ >= seen.max.z;
    };
    if (!growToScene()) {  // such an eye may stand anywhere, also far before what it looks at
      const double middle = std::clamp(-camera.GetDistance(), seen.min.z, seen.max.z);
      nearZ = middle + depth / 2, farZ = middle - depth / 2;
      growToScene();
    }
    nearZ += (nearZ - farZ) * c_front / (1 - c_front);
  }
  return limits;
}
