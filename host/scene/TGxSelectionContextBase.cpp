/*
 * Collects the selections that a pick finds, each with the path current when it is reported; a
 * null selection leaves no hit.
 */
#include "host/scene/TGxSelectionContextBase.h"

#include "host/scene/TGxSelection.h"

TGxSelectionContextBase::TGxSelectionContextBase(TGxGraphicsContext* graphicsContext)
    : TGxSceneContext(graphicsContext) {}

TGxSelectionContextBase::~TGxSelectionContextBase() = default;

void TGxSelectionContextBase::TakeHit(SmartPtr<TGxSelection> selection) {
  if (selection) m_hits.push_back({std::move(selection), Path()});
}
