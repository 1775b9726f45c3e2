#include "host/graphics/targets/GRxDrawTarget.h"

#include "host/graphics/targets/GRxLogicalContext.h"

#include <vector>

void GRxDrawTarget::ApplyLogicalContext(std::int32_t code) {
  ApplyLogicalContext(reinterpret_cast<GRxLogicalContext*>(static_cast<std::uintptr_t>(code)));
}

void GRxDrawTarget::DrawLineStrip(std::span<const OlGePoint3d> points) {
  std::vector<GRxPoint3f> single;
  single.reserve(points.size());
  for (const OlGePoint3d& point : points) single.emplace_back(point);
  DrawLineStrip(Points(single));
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
