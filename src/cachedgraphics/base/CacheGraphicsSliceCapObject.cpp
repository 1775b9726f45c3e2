/*
 * Passes a modify list through the draw target to read the body's colours and to slice it. Each
 * request is a change record whose operation says what the target has to do. ReadBodyColors mixes
 * the cap's material; ApplySlicing picks its sequence of operations by the target's slicing state.
 */
#include "cachedgraphics/base/CacheGraphicsSliceCapObject.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/values/GRxChangeData.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "modelnodes/body/PMxBodyNodeUtil.h"

void CacheGraphicsSliceCapObject::ReadBodyColors() {
  GRxDrawTarget* target = m_graphics ? m_graphics->GetDrawTarget() : nullptr;
  if (!target) return;
  GRxChangeData changes;
  changes.slicingOp = GRxChangeData::ReadColors;
  changes.modifyList = m_modifyList;
  target->ApplyRealizationList(changes);
  if (!m_section) return;
  m_bodyMaterial = changes.colors;
  const GRxMaterial& ofSection = m_section->GetCapMaterial();
  // The section's opacity is taken from 1: at 0.3 the mixing weight is 0.7.
  m_capMaterial = PMxBodyNodeUtil::MixMaterials(m_bodyMaterial, ofSection, 1 - ofSection.GetTransparency());
}

void CacheGraphicsSliceCapObject::ApplySlicing(GRxDrawTarget* target) {
  if (!target) return;
  GRxChangeData changes;
  changes.modifyList = m_modifyList;
  const auto apply = [&](GRxChangeData::ESlicingOp operation, std::int32_t list) {
    changes.slicingOp = operation;
    changes.list = list;
    target->ApplyRealizationList(changes);
  };

  // These two draws leave m_result as it was; only the last branch sets it.
  if (target->SecondDrawIn3QSlice()) {
    apply(GRxChangeData::AttachCaps, m_newList);
    apply(GRxChangeData::SecondDraw, m_newList);
    apply(GRxChangeData::EndOfDraws, 0);
  } else if (target->StencilDrawIn1QSlice()) {
    apply(GRxChangeData::StencilDraw, m_newList);
    apply(GRxChangeData::EndOfDraws, 0);
  } else {
    m_result = target->GetActiveSlicingPlanes() ? Sliced : Whole;
    // Caps are attached only when planes are active and cap faces are wanted, and before
    // TakePlanes, which is applied either way.
    if (m_result == Sliced && m_drawsCapFaces) apply(GRxChangeData::AttachCaps, m_newList);
    apply(GRxChangeData::TakePlanes, 0);
  }
}
