#include "host/graphics/targets/GRxSlicerCapper.h"

#include "host/graphics/targets/GRxDrawTargetStack.h"
#include "host/graphics/targets/GRxSliceCapObject.h"
#include "host/graphics/targets/GRxUtil.h"

#include <algorithm>

void GRxSlicerCapper::Draw(GRxDrawTargetStack& targets, GRxSliceCapObject& object) {
  GRxDrawTarget* target = targets.Top();
  if (!target || TestBox(object.GetBoundingBox()) < 0) return;
  const GRxPushedState restored(target);
  if (IsEnabled()) {
    const std::span<const OlGePlane> planes(m_worldPlanes.data(), static_cast<std::size_t>(GetPlaneCount()));
    target->AddSlicingPlanes(planes, m_mode == ThreeQuartersStay);
  }
  object.Draw(target);
}

std::int32_t GRxSlicerCapper::TestBox(const BBox& box) const {
  if (!IsEnabled()) return 1;
  const std::int32_t first = GRxUtil::TestExtentVsPlane(box, GetPlane(0));
  const std::int32_t second = GetPlaneCount() > 1 ? GRxUtil::TestExtentVsPlane(box, GetPlane(1)) : first;
  return m_mode == ThreeQuartersStay ? std::max(first, second) : std::min(first, second);
}

OlGePlane GRxSlicerCapper::GetLimit(std::int32_t index) const {
  const OlGePlane& other = m_planes[1 - index];
  return {other.origin(), m_mode == ThreeQuartersStay ? -other.normal() : other.normal()};
}

bool GRxSlicerCapper::WantsCaps(GRxSliceCapObject& object) const {
  return m_caps && object.IsCappable() && object.DrawsCapFaces() && TestBox(object.GetBoundingBox()) == 0;
}

void GRxSlicerCapper::GetCapMaterial(GRxSliceCapObject* object, GRxMaterial& material, GRxImage*& image) const {
  const GRxMaterial own = object ? object->GetCapMaterial() : GRxMaterial::notAMaterial;
  if (m_capMaterial != GRxMaterial::notAMaterial) material = m_capMaterial;
  else if (own != GRxMaterial::notAMaterial) material = own;
  else material = GRxMaterial();
  image = m_textured && object ? object->GetCapTexture() : nullptr;
}

void GRxSlicerCapper::GetOutlineMaterial(GRxSliceCapObject*, void*, GRxMaterial& material) const {
  material = m_outlineMaterial;
}

void GRxSlicerCapper1Q1H3Q::SetPlanes(std::int32_t mode, std::span<const OlGePlane> worldPlanes,
                                      const OlGeMatrix3d& modelToWorld) {
  m_mode = mode >= None && mode <= ThreeQuartersStay ? mode : None;
  if (static_cast<std::int32_t>(worldPlanes.size()) < GetPlaneCount()) m_mode = None;
  const OlGeMatrix3d worldToModel = modelToWorld.inverse();
  for (std::int32_t i = 0; i < GetPlaneCount(); ++i) {
    const OlGePlane& plane = worldPlanes[i];
    m_worldPlanes[i].set(plane.origin() + plane.normal() * m_offset, plane.normal());
    m_planes[i] = OlGePlane(m_worldPlanes[i]).transformBy(worldToModel);
  }
}
