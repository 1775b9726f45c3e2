/*
 * Keeps a cut in the space of the geometry and lends it to the target for one draw. SetPlanes()
 * brings world planes into that space, where boxes can be tested directly; Draw() takes them back
 * to the world, slices and lets the object draw itself.
 */
#include "host/graphics/targets/GRxSlicerCapper.h"

#include "host/graphics/targets/GRxDrawTargetStack.h"
#include "host/graphics/targets/GRxSliceCapObject.h"

void GRxSlicerCapper::Draw(GRxDrawTargetStack& targets, GRxSliceCapObject& object) {
  GRxDrawTarget* target = targets.Top();
  const BBox box = object.GetBoundingBox();
  if (!target || TestBox(box) < 0) return;
  const GRxPushedState restored(target);
  // Restores the target at the end of the scope, so the planes do not cut what is drawn next.
  if (IsEnabled()) {
    const TGxCut cut = m_cut.Through(box).TransformedBy(m_modelToWorld);
    target->AddSlicingPlanes(cut.Planes(), cut.mode == TGxCut::ByBoth);
  }
  object.Draw(target);
}

std::int32_t GRxSlicerCapper::TestBox(const BBox& box) const { return box.IsEmpty() ? 1 : m_cut.Sort(box); }

GRxSlicerCapper GRxSlicerCapper::Through(const BBox& box, TGxCut::EWhat what) const {
  GRxSlicerCapper moved = *this;
  moved.m_cut = m_cut.Through(box, what);
  return moved;
}

// The index must be 0 or 1; 0 answers plane 1, and 1 answers plane 0.
OlGePlane GRxSlicerCapper::GetLimit(std::int32_t index) const {
  const OlGePlane& other = GetPlane(1 - index);
  return {other.origin(), GetSlicingMode() == ThreeQuartersStay ? -other.normal() : other.normal()};
}

bool GRxSlicerCapper::WantsCaps(GRxSliceCapObject& object) const {
  // A box that is empty or not cut has no open cut, so it wants no caps.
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
  m_modelToWorld = modelToWorld;
  m_cut = {mode >= None && mode <= ThreeQuartersStay ? mode : None, {}};
  // The count follows from the mode, which is therefore set first. Clearing the mode also keeps
  // the loop from reading planes that were not given.
  if (static_cast<std::int32_t>(worldPlanes.size()) < GetPlaneCount()) m_cut.mode = TGxCut::Nothing;
  for (std::int32_t i = 0; i < GetPlaneCount(); ++i) {
    const OlGePlane& plane = worldPlanes[i];
    // The offset counts in world units, so it is applied before the change of space: with 2, a
    // plane at height 5 with normal (0, 0, 1) moves to 7.
    m_cut.planes[i].set(plane.origin() + plane.normal() * m_offset, plane.normal());
  }
  m_cut = m_cut.TransformedBy(modelToWorld.inverse());
}
