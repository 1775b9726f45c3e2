/*
 * Keeps the entities of a T-spline body in step across the display lists and the entity map, and
 * fills levels of detail on demand. Adding an entity puts it in the list of its kind, gives it its
 * look and enters it in the map. Drawing then goes through ChooseLevel and PopulateLevelOfDetail,
 * which walks the entities, lets the faceter make the missing items and merges the level. The
 * faceter finds its way back to the entities through the same map, so lists and map must change
 * together.
 */
#include "bodydl/tspline/TGxTSBodyDLBuilder.h"

#include "bodydl/engine/BodyDLWalk.h"
#include "bodydl/engine/FacetingRun.h"
#include "bodydl/tspline/EntityLooks.h"
#include "bodydl/tspline/NeverStored.h"
#include "bodydl/tspline/TGxBodyDLTSplineFaceter.h"
#include "bodydl/tspline/TGxTSBodyDLEntity.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"

KWTG_REGISTER_NEVER_STORED(TGxTSBodyDLBuilder, RSeVMeta, using Embedded = std::tuple<TGxTSBodyDLLODSet>;
                           static constexpr std::uint16_t version = 2)

// --- Entities --------------------------------------------------------------------------------------------------------

void TGxTSBodyDLBuilder::AddFace(const TSxENTITY& face, TGxDLModelProxy* proxy, std::int32_t userData,
                                 bool needsTexture) {
  const auto geometry = face.is_FACE() ? BodyEntity::SplineFace : BodyEntity::UnknownGeom;
  const std::uint32_t flags = needsTexture ? BodyItemId::c_needsTexture : 0;
  AddEntity(GetFaceList(), face, BodyItemId::Of(BodyItemId::Face, geometry, flags), userData, proxy);
}

void TGxTSBodyDLBuilder::AddEdge(const TSxEDGE& edge, TGxDLModelProxy* proxy, std::int32_t userData, bool isFaceted) {
  const std::uint32_t id = BodyItemId::Of(BodyItemId::Edge, 0, isFaceted ? BodyItemId::c_isFaceted : 0);
  // A symmetry edge gets two entities for the same live edge: the first carries border and crease
  // marks, or is hidden when it has none, the second carries the symmetry mark. AddEntity gives
  // null only without a list, which the check on the first one has already ruled out for the
  // second.
  TGxTSBodyDLEntity* entity = AddEntity(GetEdgeList(), edge, id, userData, proxy);
  if (!entity) return;
  const bool isMarked = MarkEdge(*entity, edge);
  if (!edge.is_on_symmetry_border()) return;
  if (!isMarked) Hide(*entity);  // only the line of symmetry shows
  MarkSymmetry(*AddEntity(GetEdgeList(), edge, id, userData, proxy));
}

void TGxTSBodyDLBuilder::AddVertex(const TSxVERTEX& vertex, TGxDLModelProxy* proxy, std::int32_t userData,
                                   bool isFaceted) {
  const std::uint32_t id = BodyItemId::Of(BodyItemId::Vertex, 0, isFaceted ? BodyItemId::c_isFaceted : 0);
  TGxTSBodyDLEntity* entity = AddEntity(GetVertexList(), vertex, id, userData, proxy);
  if (!entity) return;
  // A weight makes the vertex show even when points are not displayed. The others are hidden by an
  // attribute rather than left out, so they can still be found in the map.
  if (const double* weight = FindWeight(vertex)) MarkWeight(*entity, *weight);
  else if (!GetDisplayPoints()) Hide(*entity);
}

TGxTSBodyDLEntity* TGxTSBodyDLBuilder::AddEntity(TGxDisplayList* list, const TSxENTITY& live, std::uint32_t id,
                                                 std::int32_t userData, TGxDLModelProxy* proxy) {
  if (!list) return nullptr;
  auto* entity = RSe::New<TGxTSBodyDLEntity>(list, live, userData);
  if (m_faceter) entity->SetBoundingBox(m_faceter->GetBoundingBox(live));
  AddToList(*list, *entity, id, proxy);
  // Without this entry the faceter could not find the entity, and an item made for it would be
  // deleted for want of an owner.
  if (m_entityMap) m_entityMap->Add(live, entity);
  return entity;
}

void TGxTSBodyDLBuilder::AddRemoteDLEntities(std::span<TGxTSBodyDLEntity* const> entities) {
  for (TGxTSBodyDLEntity* entity : entities) {
    if (!entity) continue;
    AddRemote(*entity);
    // The map takes remote entities too, so look-ups, invalidation and faceting by live entity
    // reach them as they reach the builder's own.
    if (m_entityMap) m_entityMap->Add(entity->GetEntity(), entity);
  }
  EntitiesChanged();
}

void TGxTSBodyDLBuilder::DeleteEntity(const TSxENTITY& live) {
  std::vector<TGxTSBodyDLEntity*> entities;
  // The pointers are collected before the map entries go, since afterwards nothing could be found.
  // Find is also true when the entries have lost all their targets, so such leftovers are cleared
  // as well.
  if (!m_entityMap || !m_entityMap->Find(live, entities)) return;
  m_entityMap->Delete(live);
  for (TGxTSBodyDLEntity* entity : entities) RemoveFromList(*entity);
}

void TGxTSBodyDLBuilder::ClearAll() {
  InvalidateCoalesced();
  InitializeDL();
  if (m_entityMap) m_entityMap->DeleteAll();
}

void TGxTSBodyDLBuilder::InvalidateEntity(const TSxENTITY& live) {
  std::vector<TGxTSBodyDLEntity*> entities;
  if (!m_entityMap || !m_entityMap->Find(live, entities)) return;
  // List and map entries stay; only the items go, which makes the entity count as unfilled again.
  for (TGxTSBodyDLEntity* entity : entities) InvalidateItemsOf(*entity);
}

TGxTSBodyDLEntity* TGxTSBodyDLBuilder::GetEntityItem(const TSxENTITY& entity) const {
  return m_entityMap ? m_entityMap->FindFirst(entity) : nullptr;
}

std::int32_t TGxTSBodyDLBuilder::GetUserData(const TSxENTITY& entity) const {
  const TGxTSBodyDLEntity* found = GetEntityItem(entity);
  return found ? found->GetUserData() : 0;
}

bool TGxTSBodyDLBuilder::GetDLEntities(std::uint32_t bodyId, std::vector<TGxTSBodyDLEntity*>& entities) const {
  return AppendEntities(GetDisplayList(), bodyId, entities);
}

std::uint32_t TGxTSBodyDLBuilder::MeshIdOf(const BodyEntity& entity) const {
  return static_cast<const TGxTSBodyDLEntity&>(entity).GetEntity().GetEntityId();
}

void TGxTSBodyDLBuilder::SetVertexWeightVec(const VertexWeights& weights) {
  m_vertexWeights = weights;
  m_weightOf.clear();
  // emplace keeps the first weight of a repeated vertex: with 0.2 and then 0.7 for the same one,
  // 0.2 counts.
  for (const auto& [vertex, weight] : m_vertexWeights) m_weightOf.emplace(vertex.GetEntity(), weight);
}

const double* TGxTSBodyDLBuilder::FindWeight(const TSxVERTEX& vertex) const {
  const auto found = m_weightOf.find(vertex.GetEntity());
  // Points into the map, so it holds only until the weights are set again.
  return found == m_weightOf.end() ? nullptr : &found->second;
}

// --- Levels of detail ------------------------------------------------------------------------------------------------

std::int32_t TGxTSBodyDLBuilder::ChooseLevel(TGxGraphicsContext& view) {
  // The level for the view is ensured even when the finest complete one is answered instead.
  const std::int32_t level = EnsureForView(RequestOf(view, view.GetDrawTarget()->GetModelingMatrix(), m_refacetAtWill));
  return view.UseFinestCompleteLOD() ? GetFinestCompleteLOD() : level;
}

bool TGxTSBodyDLBuilder::PopulateLevelOfDetail(std::int32_t level) {
  if (TryPopulatingBySimplifying(level)) return true;
  const BodyLevel* there = m_lods.At(level);
  // A level that is complete but not merged passes this check: it skips the faceting below and is
  // only merged.
  if (!there || (there->isComplete && there->isCoalesced)) return false;
  const bool added = !there->isComplete && RunPopulateAction(GetDisplayList(), level);
  m_lods.SetComplete(level, true);
  // Nothing new came in and the merged lists exist, so they still fit. Once items were added, the
  // merge has to be built again.
  if (!added && m_lods.IsCoalesced(level)) return false;
  BuildCoalescedDLs(level);
  m_lods.FacetsAdded(level);
  return true;
}

void TGxTSBodyDLBuilder::PopulateEntity(BodyEntity* entity, std::int32_t level) {
  PopulateLevelOfDetail(static_cast<TGxTSBodyDLEntity*>(entity), level);
}

void TGxTSBodyDLBuilder::PopulateLevelOfDetail(TGxTSBodyDLEntity* entity, std::int32_t level) {
  // Fills one entity only. The level is not marked complete here, as other entities may still lack
  // their items, and nothing is merged.
  if (!entity || TryPopulatingBySimplifying(level) || !m_lods.At(level) || m_lods.IsComplete(level)) return;
  RunPopulateAction(entity, level);
}

bool TGxTSBodyDLBuilder::RunPopulateAction(TGxDisplayListItem* item, std::int32_t level) {
  if (!m_faceter) return false;
  // The run has to span the whole walk, because the faceter works on one level at a time and takes
  // its tolerance from it.
  const FacetingRun run(*m_faceter, level);
  bool added = false;
  ForEachToFill<TGxTSBodyDLEntity>(item, level, [&](TGxTSBodyDLEntity& entity) {
    // Also catches items that came by sharing: faceting the first entity of a symmetry edge gives
    // the second its line, and the second must not be faceted again.
    if (entity.ItemAt(level)) return;
    const TSxENTITY live = entity.GetEntity();
    // The compound assignment does not short-circuit, so every entity reached here is faceted even
    // after one has been added.
    added |= entity.IsFace()   ? m_faceter->FacetFace(live, entity.NeedsTexture())
             : entity.IsEdge() ? m_faceter->FacetEdge(live)
                               : m_faceter->FacetVertex(live, entity.IsFaceted());
  });
  return added;
}

// --- Settings --------------------------------------------------------------------------------------------------------

void TGxTSBodyDLBuilder::SetRefacetAtWill(bool refacet) {
  // The bit test binds tighter than the or: with the option set, even a false argument gives true.
  m_refacetAtWill = refacet || DisplayPreferences().GetFacetingOptions() & TGxDisplayPreferences::AlwaysRefacets;
}

std::int32_t TGxTSBodyDLBuilder::SetSpecialHandler(std::int32_t slot, TGxTSBodyDLSpecialHandler* handler) {
  if (slot >= SpecialHandlerSlots<TGxTSBodyDLSpecialHandler>::c_count) return -1;
  if (slot >= 0) m_handlers.Set(slot, handler);
  return slot;
}
