/*
 * Draws and picks a T-spline body at the level of detail that suits the view. Each method first
 * checks its arguments and the entity map, then has the builder choose a level and fill it, and
 * only then draws or picks. Levels are filled on demand: whole for the body, or just for the items
 * of one entity.
 */
#include "bodydl/tspline/TGxTSBodyDLRenderer.h"

#include "bodydl/engine/BodyDLDraw.h"
#include "bodydl/tspline/TGxTSBodyDLBuilder.h"
#include "bodydl/tspline/TGxTSBodyDLEntity.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"

// False both without a map and with an empty one, so callers need not choose a level for nothing.
static bool HasEntities(const TGxTSBodyDLBuilder& builder) {
  return builder.GetEntityMap() && builder.GetEntityMap()->Size();
}

void TGxTSBodyDLRenderer::Draw(std::int32_t mask, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes,
                               GRxSlicerCapper* capper) {
  if (!HasEntities(m_builder) || !graphics || !attributes) return;
  const std::int32_t level = m_builder.ChooseLevel(*graphics);
  m_builder.PopulateLevelOfDetail(graphics, level);
  DrawBody(m_builder, level, mask, graphics, attributes, capper);
}

bool TGxTSBodyDLRenderer::Draw(const TSxENTITY& entity, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes,
                               std::int32_t mode) {
  if (!graphics || !attributes) return false;
  std::vector<TGxTSBodyDLEntity*> items;
  // An unknown entity returns false before any level is chosen or filled.
  if (!m_builder.GetEntityMap() || !m_builder.GetEntityMap()->Find(entity, items)) return false;
  const std::int32_t level = m_builder.ChooseLevel(*graphics);
  m_builder.ShowLevel(level);
  // An edge on the border of symmetry has two items, and both are drawn.
  for (TGxTSBodyDLEntity* item : items) {
    m_builder.PopulateEntity(item, level);
    DrawBodyEntity(m_builder, *item, mode, graphics, attributes);
  }
  return true;
}

void TGxTSBodyDLSelector::Select(TGxSelectionContextBase* selection, TGxDisplayListSelector* selector) {
  TGxGraphicsContext* view = selection ? selection->GraphicsContext() : nullptr;
  if (!HasEntities(m_builder) || !view) return;
  const std::int32_t level = m_builder.ChooseLevel(*view);
  m_builder.PopulateLevelOfDetail(view, level);
  m_builder.ShowLevel(level);
  // Picking goes through the spatial index, so it follows the filling of the level.
  if (CRTree* index = m_builder.GetSpatialDB()) PickEntities(*index, selection, selector);
}

bool TGxTSBodyDLSelector::Qualify(const TSxENTITY& entity, TGxDLSelectionContext* pick, OlGePoint3d& hit) {
  TGxTSBodyDLEntity* found = m_builder.GetEntityItem(entity);
  TGxSelectionContextBase* selection = pick ? pick->GetSelectionContext() : nullptr;
  TGxGraphicsContext* view = selection ? selection->GraphicsContext() : nullptr;
  if (!found || !view) return false;
  const std::int32_t level = m_builder.ChooseLevel(*view);
  // Only this entity's items need the level, so the rest of the body is not faceted for the test.
  // It works on the first item found, even if the entity has two.
  m_builder.PopulateEntity(found, level);
  m_builder.ShowLevel(level);
  return TGxDLSelectAction().QualifyInContext(found, pick, hit);
}
