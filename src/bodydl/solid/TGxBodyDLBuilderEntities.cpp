/*
 * Fills a builder's face, edge and vertex lists with entities made from live modeller objects, and
 * keeps an optional map from modeller identity to entity in step with them. Adding goes through
 * AddEntity, which serves both list and map; lookup, deletion and invalidation start from the map,
 * so without one they find nothing. Entities of other builders can be listed here too, which is
 * why several steps ask Owns first. Since the map goes by identity, whatever makes an identity
 * active or passive must take the entry out before and enter it again afterwards.
 */
#include "bodydl/engine/BodyDLWalk.h"
#include "bodydl/solid/TGxBodyDLBuilder.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "bodydl/solid/TGxBodyDLEntityMap.h"
#include "bodydl/solid/TGxBodyDLFaceter.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/view/TGxDebugPreferences.h"
#include "host/scene/view/TGxToleranceList.h"

// The entities of a display list: how they come, are found again, change and go, and how they are bound to the
// modeller.

namespace {

// Uses c_anyType just as the constructor of TGxBodyDLEntity does, so that a lookup asks with the
// same kind of identity that AddEntity entered.
MIxDualCurrency IdentityOf(const MIxENTITY& entity) { return {entity, MIxDualCurrency::c_anyType}; }

BodyEntity::EGeomType GeometryOf(const MIxFACE& face) {
  // The first test that holds decides. A face that passes both cone tests becomes CirConicalFace,
  // so the stronger test has to stay ahead of the weaker one.
  return mix::is_PlanarFace(face)            ? BodyEntity::PlanarFace
         : mix::is_CylindricalFace(face)     ? BodyEntity::CircCylFace
         : mix::is_StronglyConicalFace(face) ? BodyEntity::CirConicalFace
         : mix::is_ConicalFace(face)         ? BodyEntity::EllipConicalFace
         : mix::is_SphericalFace(face)       ? BodyEntity::SphericalFace
         : mix::is_ToroidalFace(face)        ? BodyEntity::ToroidalFace
         : mix::is_SplineFace(face)          ? BodyEntity::SplineFace
                                             : BodyEntity::UnknownGeom;
}

BodyEntity::EGeomType GeometryOf(const MIxEDGE& edge) {
  return mix::is_LinearEdge(edge)       ? BodyEntity::LinearEdge
         : mix::is_CircularEdge(edge)   ? BodyEntity::CircularEdge
         : mix::is_EllipticalEdge(edge) ? BodyEntity::EllipticalEdge
         : mix::is_IntcurveEdge(edge)   ? BodyEntity::SplineEdge
                                        : BodyEntity::UnknownGeom;
}

}  // namespace

// --- Coming and going ------------------------------------------------------------------------------------------------

void TGxBodyDLBuilder::AddFace(const MIxFACE& face, TGxDLModelProxy* proxy, std::int32_t userData, bool needsTexture) {
  // Faces and edges do this before they are added and vertices do not: the lists by body that
  // SortByBody makes hold faces and edges only.
  ClearBodyIDFacesEdges();
  const std::uint32_t flags = needsTexture ? BodyItemId::c_needsTexture : 0;
  AddEntity(GetFaceList(), face, BodyItemId::Of(BodyItemId::Face, GeometryOf(face), flags), userData, proxy);
}

void TGxBodyDLBuilder::AddEdge(const MIxEDGE& edge, TGxDLModelProxy* proxy, std::int32_t userData, bool isFaceted) {
  // An edge without a curve gets no entity at all, so later lookups for it find nothing.
  if (!mix::is_CurveEdge(edge)) return;
  // Who adds each face's edges with the face adds most of them twice. Only the last one gets the line.
  if (TGxBodyDLEntity* former = GetEntityItem(IdentityOf(edge)); former && Owns(*former) && former->IsFaceted()) {
    // Say an edge is added as faceted with one face and as not faceted with the next. The first
    // entity gives up its flag here and the second takes it, whatever the caller passed, so the
    // line is neither lost nor drawn twice. An entity of another builder keeps its flag.
    former->SetFaceted(false);
    isFaceted = true;
  }
  ClearBodyIDFacesEdges();
  const std::uint32_t flags = isFaceted ? BodyItemId::c_isFaceted : 0;
  AddEntity(GetEdgeList(), edge, BodyItemId::Of(BodyItemId::Edge, GeometryOf(edge), flags), userData, proxy);
}

void TGxBodyDLBuilder::AddVertex(const MIxVERTEX& vertex, TGxDLModelProxy* proxy, std::int32_t userData,
                                 bool isFaceted) {
  const std::uint32_t flags = isFaceted ? BodyItemId::c_isFaceted : 0;
  AddEntity(GetVertexList(), vertex, BodyItemId::Of(BodyItemId::Vertex, 0, flags), userData, proxy);
}

void TGxBodyDLBuilder::AddEntity(TGxDisplayList* list, const MIxENTITY& live, std::uint32_t id, std::int32_t userData,
                                 TGxDLModelProxy* proxy) {
  // Without a list nothing is made, and the map stays as it is.
  if (!list) return;
  auto* entity = RSe::New<TGxBodyDLEntity>(list, live, userData);
  if (m_faceter) entity->SetBoundingBox(m_faceter->GetBoundingBox(live));
  AddToList(*list, *entity, id, proxy);
  // The key is the identity that the entity itself holds, so the entity has to exist before it can
  // be entered.
  if (m_entityMap) m_entityMap->Add(entity->GetEntity(), entity);
}

void TGxBodyDLBuilder::DeleteFace(const MIxFACE& face, bool keepSlot) { DeleteEntity(IdentityOf(face), keepSlot); }
void TGxBodyDLBuilder::DeleteEdge(const MIxEDGE& edge, bool keepSlot) { DeleteEntity(IdentityOf(edge), keepSlot); }
void TGxBodyDLBuilder::DeleteVertex(const MIxVERTEX& vertex, bool keepSlot) {
  DeleteEntity(IdentityOf(vertex), keepSlot);
}

// The entity must be looked up before its map entry goes, since the list still needs it. One that
// was found also proves that there is a map, hence no further test. With keepSlot both map and
// list keep an emptied place; otherwise both drop it.
void TGxBodyDLBuilder::DeleteEntity(const MIxDualCurrency& identity, bool keepSlot) {
  TGxBodyDLEntity* entity = GetEntityItem(identity);
  if (!entity) return;
  if (keepSlot) m_entityMap->SetToNull(identity);
  else m_entityMap->Delete(identity);
  RemoveFromList(*entity, keepSlot);
}

void TGxBodyDLBuilder::Compact() {
  if (m_entityMap) m_entityMap->Compact();
}

void TGxBodyDLBuilder::ClearAll() {
  // Read before any level is deleted, because the tolerances are taken from the levels themselves.
  // If the debug preferences name any, those replace the whole list.
  TGxToleranceList saved;
  GetTolerancesToBeSaved(saved);
  if (TGxDebugPreferences::GetOverrideSavedLODs().Size()) saved = TGxDebugPreferences::GetOverrideSavedLODs();

  // Merged lists go first, as they would hold on to items that they share with the levels deleted
  // below.
  InvalidateCoalesced();
  InitializeDL();
  if (m_entityMap) m_entityMap->DeleteAll();
  for (std::int32_t i = 0; i < m_lods.GetNumLevels(); ++i) DeleteLevel(i);
  // Brings the saved levels back, but empty: with 0.01 and 0.1 saved before, there are again two
  // levels with these tolerances and no items.
  SetTolerancesToBeSaved(saved);
}

// --- Changing --------------------------------------------------------------------------------------------------------

void TGxBodyDLBuilder::InvalidateVertex(const MIxVERTEX& vertex) { InvalidateEntity(IdentityOf(vertex)); }

void TGxBodyDLBuilder::InvalidateEntity(const MIxDualCurrency& identity) {
  TGxBodyDLEntity* entity = GetEntityItem(identity);
  // Items of an entity from another builder are left alone, even though the map finds it.
  if (entity && Owns(*entity)) InvalidateItemsOf(*entity);
}

// --- Questions -------------------------------------------------------------------------------------------------------

TGxBodyDLEntity* TGxBodyDLBuilder::GetEntityItem(const MIxDualCurrency& identity) const {
  return m_entityMap ? m_entityMap->Find(identity) : nullptr;
}

std::int32_t TGxBodyDLBuilder::GetUserData(const MIxENTITY& entity) const {
  const TGxBodyDLEntity* found = GetEntityItem(IdentityOf(entity));
  // 0 also stands for an entity that is not in the map, so a caller can't tell that from a stored
  // 0.
  return found ? found->GetUserData() : 0;
}

SmartPtr<TGxPrimAttrStack> TGxBodyDLBuilder::GetAttributes(const MIxENTITY& entity, bool create) {
  TGxBodyDLEntity* found = GetEntityItem(IdentityOf(entity));
  // Even with create set, an unknown entity yields an empty pointer: attributes are made only on
  // an entity that exists.
  return found ? found->GetAttributes(create) : SmartPtr<TGxPrimAttrStack>();
}

bool TGxBodyDLBuilder::GetDLEntities(std::uint32_t bodyId, std::vector<TGxBodyDLEntity*>& entities) const {
  return AppendEntities(GetDisplayList(), bodyId, entities);
}

std::uint32_t TGxBodyDLBuilder::MeshIdOf(const BodyEntity& entity) const {
  // The passive id is the same number whether the entity is active at the moment or not. The cast
  // is unchecked, so only a TGxBodyDLEntity may be passed.
  return static_cast<std::uint32_t>(static_cast<const TGxBodyDLEntity&>(entity).GetPassiveId());
}

// --- Entities of other builders --------------------------------------------------------------------------------------

void TGxBodyDLBuilder::AddRemoteDLEntities(std::span<TGxBodyDLEntity* const> entities) {
  for (TGxBodyDLEntity* entity : entities) {
    if (!entity) continue;
    AddRemote(*entity);
    if (m_entityMap) m_entityMap->Add(entity->GetEntity(), entity);
  }
  // Done once after the loop, for all the new entities together.
  InvalidateCoalesced();
  CheckAllLevels();
}

TGxBodyDLBuilder::BodyLists* TGxBodyDLBuilder::ListsOf(std::uint32_t bodyId) {
  // Binary search, which relies on the ascending order that SortByBody leaves. With bodies 3, 7
  // and 9, asking for 5 lands on 7, which does not match, so the result is null. The pointer leads
  // into the vector and is good only until m_bodyLists changes.
  auto found = std::lower_bound(m_bodyLists.begin(), m_bodyLists.end(), bodyId,
                                [](const BodyLists& lists, std::uint32_t id) { return lists.bodyId < id; });
  return found != m_bodyLists.end() && found->bodyId == bodyId ? &*found : nullptr;
}

void TGxBodyDLBuilder::SortByBody(std::span<const std::uint32_t> bodyIds) {
  // Sorted and rid of duplicates for the search in ListsOf: 7, 3, 7 becomes 3, 7, with one pair of
  // lists each.
  std::vector<std::uint32_t> ids(bodyIds.begin(), bodyIds.end());
  std::sort(ids.begin(), ids.end());
  ids.erase(std::unique(ids.begin(), ids.end()), ids.end());

  m_bodyLists.clear();
  for (const std::uint32_t id : ids)
    m_bodyLists.push_back({id, RSeOwned(RSe::New<TGxDisplayList>(TransientPlace())),
                           RSeOwned(RSe::New<TGxDisplayList>(TransientPlace()))});
  for (TGxDisplayList* list : {GetFaceList(), GetEdgeList()})
    ForEachEntity(list, [&](BodyEntity& entity) {
      // One walk deals out the entities of all bodies. Those whose body was not asked for are
      // passed over.
      BodyLists* lists = ListsOf(entity.GetBodyId());
      if (lists) (entity.IsFace() ? lists->faces : lists->edges)->AddRemoteItem(&entity);
    });
}

void TGxBodyDLBuilder::AddAsRemoteFacesEdges(std::uint32_t bodyId, std::span<const std::uint32_t> bodyIds,
                                             TGxBodyDLBuilder& target) {
  // Sorting is put off until a body is missing, and then done for all of bodyIds. A caller that
  // goes through the bodies one by one with the same ids thus pays for it at the first. A body
  // that is neither sorted nor in bodyIds leaves the target untouched.
  if (!ListsOf(bodyId) && std::find(bodyIds.begin(), bodyIds.end(), bodyId) != bodyIds.end()) SortByBody(bodyIds);
  const BodyLists* lists = ListsOf(bodyId);
  if (!lists) return;

  const auto show = [&](TGxDisplayList* entities, TGxDisplayList* source, TGxDisplayList* shown) {
    if (!shown || !source) return;
    target.AddRemote(*entities, *shown);
    // Attributes come from this builder's full list, not from the list by body, which was made
    // only to group entities.
    shown->SetAttributes(source->GetAttributes());
    ForEachEntity<TGxBodyDLEntity>(entities, [&](TGxBodyDLEntity& entity) {
      if (target.m_entityMap) target.m_entityMap->Add(entity.GetEntity(), &entity);
    });
  };
  show(lists->faces.get(), GetFaceList(), target.GetFaceList());
  show(lists->edges.get(), GetEdgeList(), target.GetEdgeList());
  target.InvalidateCoalesced();
  target.CheckAllLevels();
}

// --- Bound to the modeller -------------------------------------------------------------------------------------------

// Has every entity take another form and enters it in the map under what it is called now. True when all succeeded.
template <class Change>
bool TGxBodyDLBuilder::Rebind(Change change) {
  bool all = true;
  // Emptied before the first change, because the old identities are no longer known once the
  // entities have taken their new form.
  if (m_entityMap) m_entityMap->DeleteAll();
  ForEachEntity<TGxBodyDLEntity>(GetDisplayList(), [&](TGxBodyDLEntity& entity) {
    // No short circuit: after one failure the remaining entities are still changed. One that
    // failed is entered too, under the identity it has now.
    all &= change(entity);
    if (m_entityMap) m_entityMap->Add(entity.GetEntity(), &entity);
  });
  return all;
}

// Entities of other builders are only asked for their state, not activated. A single passive one
// among them makes this builder count as inactive.
bool TGxBodyDLBuilder::Activate(const RSeRef<MIxPartition>& partition) {
  m_isActive =
      Rebind([&](TGxBodyDLEntity& entity) { return Owns(entity) ? entity.Activate(partition) : entity.IsActive(); });
  return m_isActive;
}

bool TGxBodyDLBuilder::Passivate(const RSeRef<MIxPartition>& partition) {
  // Entities of other builders are skipped and count as done. If one of three own entities fails,
  // the result is false and m_isActive stays true, although the other two may be passive by then.
  const bool arePassive = Rebind([&](TGxBodyDLEntity& entity) { return !Owns(entity) || entity.Passivate(partition); });
  m_isActive = !arePassive;
  return arePassive;
}

bool TGxBodyDLBuilder::ActivatePreR6(const MIxBODY& body) {
  // One finder, made from the body, serves the whole walk. Unlike the activation by partition,
  // this one includes entities of other builders.
  MIxEntityFinder finder(body);
  m_isActive = Rebind([&](TGxBodyDLEntity& entity) { return entity.Activate(finder); });
  return m_isActive;
}

bool TGxBodyDLBuilder::Activate(const MIxDualCurrency& identity, const RSeRef<MIxPartition>& partition) {
  if (!m_entityMap || !partition.HasTarget()) return false;
  if (TGxBodyDLEntity* entity = m_entityMap->Find(identity)) return Activate(entity, partition);
  // With no entity to activate, an entry that may be left under this identity goes as well.
  m_entityMap->Delete(identity);
  return false;
}

bool TGxBodyDLBuilder::Activate(TGxBodyDLEntity* entity, const RSeRef<MIxPartition>& partition) {
  if (!entity || !m_entityMap || !partition.HasTarget()) return false;
  // Taken out by pointer while the old identity still holds, and entered again even if activation
  // fails, so the entity can still be found. m_isActive is not touched; CheckActivate works it out
  // anew.
  m_entityMap->Delete(entity);
  const bool isActive = entity->Activate(partition);
  m_entityMap->Add(entity->GetEntity(), entity);
  return isActive;
}

bool TGxBodyDLBuilder::Passivate(const MIxDualCurrency& identity, const RSeRef<MIxPartition>& partition) {
  TGxBodyDLEntity* entity = GetEntityItem(identity);
  // Comes after the lookup, which needs the entry. It goes even when no entity was found.
  if (m_entityMap) m_entityMap->Delete(identity);
  if (!entity) return false;
  const bool isPassive = entity->Passivate(partition);
  m_entityMap->Add(entity->GetEntity(), entity);
  return isPassive;
}

void TGxBodyDLBuilder::CheckActivate() {
  // An empty list counts as active; one passive entity, whoever owns it, is enough for false.
  m_isActive = true;
  ForEachEntity<TGxBodyDLEntity>(GetDisplayList(),
                                 [&](TGxBodyDLEntity& entity) { m_isActive = m_isActive && entity.IsActive(); });
}

bool TGxBodyDLBuilder::EntityTypesAreOK() {
  bool areOk = true;
  // Passive entities have nothing live to compare with, so an inactive builder passes unchecked.
  // Only face against non-face is told apart: an edge entity bound to a vertex would pass.
  if (m_isActive)
    ForEachEntity<TGxBodyDLEntity>(GetDisplayList(), [&](TGxBodyDLEntity& entity) {
      areOk = areOk && entity.IsFace() == mix::is_FACE(entity.GetEntity().GetEntity());
    });
  return areOk;
}

bool TGxBodyDLBuilder::BuildEntityMap() {
  if (!m_entityMap) return false;
  m_entityMap->DeleteAll();
  std::int32_t count = 0;
  // Room for every slot in the three lists: 6 faces, 12 edges and 8 vertices make 26. A missing
  // list adds 0.
  for (const TGxDisplayList* list : {GetFaceList(), GetEdgeList(), GetVertexList()}) count += list ? list->Size() : 0;
  m_entityMap->Reserve(count);
  // The change does nothing and reports success; Rebind is used just for entering each entity
  // under its present identity.
  Rebind([](TGxBodyDLEntity&) { return true; });
  return true;
}

bool TGxBodyDLBuilder::BuildSpatialDB() {
  // Fills an index that is there but makes none, so false means that there is none to fill.
  if (HasSpatialDB()) FillSpatialDB();
  return HasSpatialDB();
}
