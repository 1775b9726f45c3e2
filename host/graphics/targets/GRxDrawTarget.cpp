/*
 * Reduces convenience overloads to the virtual calls that each target implements.
 */
#include "host/graphics/targets/GRxDrawTarget.h"

#include "host/graphics/targets/GRxLogicalContext.h"
#include "host/graphics/targets/GRxRoundedPoints.h"

void GRxDrawTarget::ApplyLogicalContext(std::int32_t code) {
  // The number itself becomes the pointer's value; no context lies at that address.
  ApplyLogicalContext(reinterpret_cast<GRxLogicalContext*>(static_cast<std::uintptr_t>(code)));
}

void GRxDrawTarget::DrawLineStrip(std::span<const OlGePoint3d> points) {
  const GRxRoundedPoints rounded(points);
  if (!rounded.AreFar()) return DrawLineStrip(Points(rounded.points));
  // Saved before the matrix changes, so that the caller's matrix is back after the strip, which is
  // drawn under the one that Placed derives.
  const GRxPushedState state(this, GRxState::ModelingMatrix);
  SetModelingMatrix(rounded.Placed(GetModelingMatrix()));
  DrawLineStrip(Points(rounded.points));
}

OlGePoint2d GRxDrawTarget::WorldToDevice(const OlGePoint3d& world) {
  const OlGePoint3d device = WorldToDevice3d(world);
  return {device.x, device.y};
}

OlGePoint2d GRxDrawTarget::WorldToDevice(const OlGePoint3d& world, double& depth) {
  const OlGePoint3d device = WorldToDevice3d(world);
  depth = device.z;
  return {device.x, device.y};
}
