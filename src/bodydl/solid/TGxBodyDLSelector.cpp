/*
 * Answers picks on a solid body, either over all its entities through the spatial database or for
 * one given entity. Both methods choose a level for the view, fill it, announce the level to show,
 * and only then test for hits, so the test runs after missing items had their chance to be made.
 * An interrupt scope covers the filling and the test.
 */
#include "bodydl/solid/TGxBodyDLSelector.h"

#include "bodydl/engine/BodyDLDraw.h"
#include "bodydl/solid/TGxBodyDLBuilder.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "bodydl/solid/TGxBodyDLEntityMap.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"

static TGxGraphicsContext* ViewOf(TGxSelectionContextBase* selection) {
  return selection ? selection->GraphicsContext() : nullptr;
}

void TGxBodyDLSelector::Select(TGxSelectionContextBase* selection, TGxDisplayListSelector* selector) {
  TGxGraphicsContext* view = ViewOf(selection);
  // Without a view no level can be chosen, and an empty map has nothing to pick; the selector is
  // then left untouched.
  if (!view || !m_builder.GetEntityMap() || !m_builder.GetEntityMap()->Size()) return;
  const TGxBodyDLBuilder::InterruptScope interrupt(m_builder, view);
  const std::int32_t level = m_builder.ChooseLevel(*view);
  m_builder.PopulateLevelOfDetail(view, level);
  m_builder.ShowLevel(m_builder.LevelToShow(*view, level));
  PickEntities(*m_builder.GetSpatialDB(), selection, selector);
}

bool TGxBodyDLSelector::Qualify(const MIxENTITY& entity, TGxDLSelectionContext* pick, OlGePoint3d& hit) {
  TGxBodyDLEntity* found = m_builder.GetEntityItem({entity, MIxDualCurrency::c_anyType});
  TGxGraphicsContext* view = pick ? ViewOf(pick->GetSelectionContext()) : nullptr;
  // A false result leaves `hit` unwritten here.
  if (!found || !view) return false;
  const TGxBodyDLBuilder::InterruptScope interrupt(m_builder, view);
  const std::int32_t level = m_builder.ChooseLevel(*view);
  m_builder.PopulateLevelOfDetail(found, level, false);
  m_builder.ShowLevel(m_builder.LevelToShow(*view, level));
  return TGxDLSelectAction().QualifyInContext(found, pick, hit);
}
