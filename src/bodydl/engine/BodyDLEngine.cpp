/*
 * Keeps the display lists of a body: a top list with lists of faces, edges and vertices, whose
 * entities hold one item for each level of detail. A level is made, scrubbed of old items, checked
 * for completeness and merged into the coalesced lists. Edits undo this: they drop the merged
 * lists, setting complete batched levels aside where they can, and clear the marks that no longer
 * hold. Entities with a parent other than these three lists are borrowed: they are shown and
 * indexed, but their items are left alone, and while there are such entities no level is batched.
 */
#include "bodydl/engine/BodyDLEngine.h"

#include "bodydl/engine/BodyDLMerge.h"
#include "bodydl/engine/BodyDLWalk.h"
#include "bodydl/engine/ViewTolerance.h"
#include "host/platform/CStringArray.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxIndexKey.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <algorithm>
#include <utility>

namespace {

constexpr std::int32_t c_smallBody = 180;  // triangles by which bodies cost something even when they are simple

// An edge without extent, or one that is not to be seen, needs no item.
bool LacksItem(BodyEntity& entity, std::int32_t level) {
  // A face without an item is always lacking. An edge is lacking only if all the conditions below
  // hold, and a vertex never is, so neither vertices nor edges shrunk to a point keep a level from
  // being complete.
  if (entity.ItemAt(level)) return false;
  if (entity.IsFace()) return true;
  const BBox box = entity.BoundingBox();
  return entity.IsEdge() && entity.IsFaceted() && entity.GetGeomType() != BodyEntity::UnknownGeom && !box.IsEmpty() &&
         !(box.min == box.max);
}

}  // namespace

// --- Lists -----------------------------------------------------------------------------------------------------------

void BodyDLEngine::SetDisplayList(TGxDisplayList* list) {
  m_top = list;
  InitializeDL();
}

void BodyDLEngine::InitializeDL() {
  TGxDisplayList* top = GetDisplayList();
  if (!top) return;
  EntityListsChange();
  EnsureShownLevel();

  // A list that is already there is found by its id. If the body has the aspect, the list is
  // emptied but keeps its attributes; if not, it is only referred to, with its contents. A new
  // list gets its id and attributes here, and the culling attribute goes to faces alone.
  const auto initialize = [&](EAspects aspect, BodyItemId::EKind kind, RSeRef<TGxDisplayList>& held) {
    held = RSeRef<TGxDisplayList>(top->FindItem(BodyItemId::Of(kind)));
    if (!HasAspect(aspect)) return;
    if (held.HasTarget()) return held->RemoveAll(true);
    held = RSe::New<TGxDisplayList>(top);
    top->Add(held, BodyItemId::Of(kind));
    held->GetAttributes(true);
    if (kind == BodyItemId::FaceList) held->PushAttribute(RSe::New<TGxFaceCullingPrimAttr>(top, FaceCullingMode(), 1));
  };
  initialize(FaceAspect, BodyItemId::FaceList, m_faces);
  initialize(EdgeAspect, BodyItemId::EdgeList, m_edges);
  initialize(VertexAspect, BodyItemId::VertexList, m_vertices);
  TakeStock();
}

// Works out anew what the lists do not hold themselves: the box, the batches and whether anything
// is borrowed. It starts from nothing, since Join hands out batch numbers in the order of its
// calls. That is why InitializeDL runs it last, when the lists are settled.
void BodyDLEngine::TakeStock() {
  if (m_spatialDB) m_spatialDB->Clear();
  m_isIndexed = m_borrows = false;
  m_unindexedBox = {};
  m_batches = {};
  ForEachEntity(GetDisplayList(), [&](BodyEntity& entity) {
    m_unindexedBox.Extend(entity.BoundingBox());
    if (Owns(entity)) m_batches.Join(entity);
    else m_borrows = true;
  });
  if (m_borrows) StartBorrowing();
}

// ShowLevel and GetShownLevel count on this attribute being there, so it has to be in place before
// either is called on a new top list.
void BodyDLEngine::EnsureShownLevel() {
  TGxDisplayList* top = GetDisplayList();
  if (top && !top->FindAttribute(TGxPrimitiveAttrType::SwitchCase))
    top->PushAttribute(RSe::New<TGxSwitchCasePrimAttr>(top, 0, 1));
}

void BodyDLEngine::InitializeCoalescedDL(TGxDisplayList* list) {
  if (!list) return;
  // Level by level first, because DropMerged releases the geometry of each merged list before that
  // list goes.
  for (std::int32_t level = 0; level < list->Size(); ++level) DropMerged(list, level);
  list->RemoveAll(true);
  list->GetAttributes(true);
}

void BodyDLEngine::ReplaceCoalescedDL(RSeOwned<TGxDisplayList>& held, TGxDisplayList* list) {
  // Giving the list that is already held must not empty it. Another list is emptied on arrival,
  // and the marks of all levels are cleared, since they speak for the faces and edges together.
  if (list == held.get()) return;
  InitializeCoalescedDL(held.get());
  Levels().ClearAllCoalesced();
  held.reset(list);
  InitializeCoalescedDL(list);
}

void BodyDLEngine::CompactLists() {
  for (TGxDisplayList* list : {GetFaceList(), GetEdgeList(), GetVertexList()})
    if (list) list->Compact();
}

SmartPtr<TGxPrimAttrStack> BodyDLEngine::GetAttributes(std::int32_t group, bool create) {
  // Of the groups 0 to 7, those that are not faces, edges or vertices mean the whole body and so
  // the top list. Numbers outside this range give null, which SetLook ignores.
  if (group < 0 || group > 7) return {};
  TGxDisplayList* list = group == BodyGroup::Faces      ? GetFaceList()
                         : group == BodyGroup::Edges    ? GetEdgeList()
                         : group == BodyGroup::Vertices ? GetVertexList()
                                                        : GetDisplayList();
  return list ? list->GetAttributes(create) : SmartPtr<TGxPrimAttrStack>();
}

namespace {

template <class Look>
void SetLook(const SmartPtr<TGxPrimAttrStack>& stack, void (TGxColorMaterialPrimAttr::*set)(const Look&),
             const Look& look, std::int32_t priority) {
  if (!stack) return;
  // An attribute that is there is changed in place, so repeated calls do not pile up several
  // colours with rival priorities.
  if (const auto found = stack->Find(TGxPrimitiveAttrType::ColorMaterial)) {
    (static_cast<TGxColorMaterialPrimAttr&>(*found).*set)(look);
    found->SetPriority(priority);
  } else {
    stack->Push(RSe::New<TGxColorMaterialPrimAttr>(stack.get(), look, priority));
  }
}

}  // namespace

void BodyDLEngine::SetColor(std::int32_t group, const GRxColor& color, std::int32_t priority) {
  SetLook(GetAttributes(group, true), &TGxColorMaterialPrimAttr::SetColor, color, priority);
}

void BodyDLEngine::SetMaterial(std::int32_t group, const GRxMaterial& material, std::int32_t priority) {
  SetLook(GetAttributes(group, true), &TGxColorMaterialPrimAttr::SetMaterial, material, priority);
}

BBox BodyDLEngine::GetBBox() const {
  // The first box that is not empty wins; the merged faces and then the top list are asked only
  // while there is none.
  BBox box = GetIndexedBox();
  for (TGxDisplayList* list : {GetCoalescedFaceDL(), GetDisplayList()})
    if (box.IsEmpty() && list) box = list->BoundingBox();
  return box;
}

double BodyDLEngine::GetDiagonal() const {
  const double diagonal = GetBBox().Diagonal();
  // An empty body or a single point counts as having size 1. Otherwise a fractional tolerance of
  // 0.01 would become a chordal tolerance of 0 instead of 0.01.
  return diagonal > 0 ? diagonal : 1;
}

RSe::Owner BodyDLEngine::TransientPlace() const { return RSe::Unsaved(RSe::SegmentOf(m_top)); }

// --- Spatial index ---------------------------------------------------------------------------------------------------

CRTree* BodyDLEngine::GetSpatialDB() const {
  // Filled on first demand. Until then AddToIndex only widens a box, and an entity enters the
  // index later by being found in its list.
  if (m_spatialDB && !m_isIndexed) FillSpatialDB();
  return m_spatialDB;
}

void BodyDLEngine::FillSpatialDB() const {
  std::vector<CRTree::Item> items;
  ForEachEntity(GetDisplayList(), [&](BodyEntity& entity) {
    items.push_back({entity.BoundingBox(), TGxIndexKey(&entity)});
  });
  m_spatialDB->Fill(items);
  m_isIndexed = true;
}

void BodyDLEngine::AddToIndex(BodyEntity& entity) {
  if (m_isIndexed) m_spatialDB->Insert(entity.BoundingBox(), TGxIndexKey(&entity));
  else m_unindexedBox.Extend(entity.BoundingBox());
}

// --- Entities --------------------------------------------------------------------------------------------------------

void BodyDLEngine::AddToList(TGxDisplayList& list, BodyEntity& entity, std::uint32_t id, TGxDLModelProxy* proxy) {
  entity.SetModelProxy(proxy);
  if (proxy) proxy->SetDisplayListItem(&entity);
  list.Add(&entity, id);
  // Joining comes first because the next steps need the entity's batch number. InvalidateBatchOf
  // in turn precedes the clearing of the complete marks, as it sets aside only levels that are
  // still marked complete.
  m_batches.Join(entity);
  AddToIndex(entity);
  InvalidateBatchOf(entity);
  Levels().ClearAllComplete();
}

// The index is filled now: which entities there are must not depend on when it is asked.
void BodyDLEngine::StartBorrowing() {
  m_borrows = true;
  m_batches.ForgetAll();
  GetSpatialDB();
}

void BodyDLEngine::AddRemote(BodyEntity& entity) {
  // An existing index is filled before the newcomer is in the list, and then receives it through
  // AddToIndex. With the two steps swapped it would be found during the filling and entered a
  // second time.
  StartBorrowing();
  TGxDisplayList* list = entity.IsFace() ? GetFaceList() : entity.IsEdge() ? GetEdgeList() : nullptr;
  if (list) list->AddRemoteItem(&entity);
  AddToIndex(entity);
}

void BodyDLEngine::AddRemote(TGxDisplayList& entities, TGxDisplayList& list) {
  StartBorrowing();
  list.AddRemoteItem(&entities);
  ForEachEntity(&entities, [this](BodyEntity& entity) { AddToIndex(entity); });
}

void BodyDLEngine::RemoveFromList(BodyEntity& entity, bool keepSlot) {
  // Needs the entity's batch, and the index below needs its box, so both come before the entity is
  // removed. The complete marks may stay: taking an entity away leaves no other one without its
  // item.
  InvalidateBatchOf(entity);
  if (Owns(entity)) m_batches.Leave(entity);
  if (CRTree* index = GetSpatialDB()) {  // only it can tell the box of what remains
    const void* item = TGxIndexKey(&entity);
    const BBox box = entity.BoundingBox();
    // The box narrows the search. If the entity was entered under a different box, the second try
    // looks for it without one.
    if (!index->Remove(item, &box)) index->Remove(item);
  }
  TGxDisplayList* list = entity.IsFace() ? GetFaceList() : entity.IsEdge() ? GetEdgeList() : GetVertexList();
  // Deleting the entity without removing it from the list keeps the numbering of the other slots;
  // FirstSlotOf copes with the gap. The entity must not be used after this line.
  if (keepSlot && Owns(entity)) delete &entity;
  else if (list) list->Remove(&entity, true);
}

bool BodyDLEngine::Owns(const BodyEntity& entity) const {
  const TGxDisplayList* list = entity.GetParent().GetTarget();
  return list && (list == GetFaceList() || list == GetEdgeList() || list == GetVertexList());
}

void BodyDLEngine::InvalidateTypeSublist(TGxDisplayList* list) {
  if (!list) return;
  EntityListsChange();
  EntitiesChanged();
  ForEachEntity(list, [this](BodyEntity& entity) {
    if (Owns(entity)) entity.RemoveAll(true);
  });
}

void BodyDLEngine::InvalidateAll() {
  for (TGxDisplayList* list : {GetFaceList(), GetEdgeList(), GetVertexList()}) InvalidateTypeSublist(list);
}

void BodyDLEngine::EntitiesChanged() {
  Levels().ClearAllComplete();
  InvalidateCoalesced();
}

void BodyDLEngine::InvalidateItemsOf(BodyEntity& entity) {
  // Has to come before the marks are cleared: with no level complete, nothing would be set aside
  // and all batches would have to be merged again.
  InvalidateBatchOf(entity);
  Levels().ClearAllComplete();
  if (Owns(entity)) entity.RemoveAll(true);
}

// --- Levels ----------------------------------------------------------------------------------------------------------

static TGxSwitchCasePrimAttr& ShownLevel(const TGxDisplayList& top) {
  return static_cast<TGxSwitchCasePrimAttr&>(*top.FindAttribute(TGxPrimitiveAttrType::SwitchCase));
}

void BodyDLEngine::ShowLevel(std::int32_t level) {
  if (TGxDisplayList* top = GetDisplayList()) ShownLevel(*top).SetCase(level);
}

std::int32_t BodyDLEngine::GetShownLevel() const {
  const TGxDisplayList* top = GetDisplayList();
  return top ? ShownLevel(*top).GetCase() : -1;
}

BodyLevelRequest BodyDLEngine::RequestOf(const TGxGraphicsContext& view, const OlGeMatrix3d& modelToWorld,
                                         bool mayFacet) const {
  // The tolerance is a fraction of the body's size in this view, so one level can serve bodies of
  // different scale. Wraps are ruled out as soon as the view has a special handler mask.
  return {.spec = {.tolerance = FractionalTolerance(view, GetBBox(), modelToWorld),
                   .maxFacetLength = view.GetMaxFacetLength(),
                   .handlerMask = view.GetSpecialHandlerMask()},
          .mayFacet = mayFacet,
          .mayWrap = view.GetOkToUseGiftWrapped() && !view.GetSpecialHandlerMask()};
}

std::int32_t BodyDLEngine::EnsureForView(const BodyLevelRequest& request) {
  std::int32_t level = Levels().FindForView(request);
  // A request for a wrap ends here, with the level found or a new one, and does not mark it as
  // used.
  if (request.WantsWrap()) return level >= 0 ? level : MakeSimplifiedLOD();
  if (level < 0) level = MakeLevel(request.spec);
  Levels().MarkUsed(level);
  return level;
}

double BodyDLEngine::GetChordalToleranceForLevel(std::int32_t level) const {
  return GetToleranceForLevel(level) * GetDiagonal();
}

std::int32_t BodyDLEngine::AddLevel(const BodyLevelSpec& spec, bool mustBeSaved) {
  const std::int32_t level = Levels().AddLevel(spec, mustBeSaved);
  ScrubLevel(level);
  return level;
}

std::int32_t BodyDLEngine::MakeLevel(const BodyLevelSpec& spec) {
  const std::int32_t level = Levels().MakeLevel(spec);
  // The table may give out a place that had been in use, so whatever entities and merged lists
  // still hold at that index is cleared before the level is filled.
  ScrubLevel(level);
  return level;
}

void BodyDLEngine::DeleteLevel(std::int32_t level) {
  // Items go while the level is still valid, because IsConsistent allows none at a level that is
  // not.
  ScrubLevel(level);
  Levels().ClearValid(level);
}

void BodyDLEngine::ScrubLevel(std::int32_t level, bool destroy) {
  for (TGxDisplayList* list : {GetCoalescedFaceDL(), GetCoalescedEdgeDL()}) DropMerged(list, level);
  // Lists set aside must go too, or the next merge would bring back groups made from the old
  // items.
  m_batches.Forget(level);
  Levels().SetCoalesced(level, false);
  Levels().SetComplete(level, false);

  ForEachEntity(GetDisplayList(), [&](BodyEntity& entity) {
    if (Owns(entity)) RemoveItemAt(entity, level, destroy);
  });
}

// An item that the entity shows at another level too stays there.
void BodyDLEngine::RemoveItemAt(BodyEntity& entity, std::int32_t level, bool destroy) {
  const TGxDisplayListItem* item = entity.ItemAt(level);
  if (!item) return;
  bool isShared = false;
  // GenerateSimplifiedLOD creates such sharing. If one item stands at levels 0 and 3, scrubbing
  // level 3 clears only that slot, and the item lives on for level 0.
  for (std::int32_t i = 0; i < entity.Size(); ++i) isShared = isShared || (i != level && entity.ItemAt(i) == item);
  entity.RemoveAt(level, destroy && !isShared);
}

bool BodyDLEngine::CheckCompleteness(std::int32_t level) {
  bool isComplete = true;
  // While a level is set aside only its changed batches are looked at, since it was complete
  // before the edit. Vertices are not checked, and a body without faces and edges counts as
  // complete.
  for (TGxDisplayList* list : {GetFaceList(), GetEdgeList()})
    m_batches.ForEachChanged(list, level,
                             [&](BodyEntity& entity) { isComplete = isComplete && !LacksItem(entity, level); });
  Levels().SetComplete(level, isComplete);
  return isComplete;
}

void BodyDLEngine::CheckAllLevels() {
  for (std::int32_t i = 0; i < Levels().GetNumLevels(); ++i)
    if (Levels().IsValid(i)) CheckCompleteness(i);
}

std::int32_t BodyDLEngine::NumberOfFacetsInLevel(std::int32_t level) const {
  std::int32_t count = 0;
  ForEachEntity(GetFaceList(), [&](BodyEntity& face) {
    // Only items that are themselves meshes count; a face with no item, or with one of another
    // kind, adds nothing.
    if (const auto* mesh = RSe::Cast<TGxDisplayListMesh>(face.ItemAt(level))) count += mesh->GetTriangleCount();
  });
  return count;
}

bool BodyDLEngine::SimilarCosts(std::int32_t a, std::int32_t b) const {
  const std::int32_t costA = NumberOfFacetsInLevel(a) + c_smallBody;
  const std::int32_t costB = NumberOfFacetsInLevel(b) + c_smallBody;
  // The question is one-sided: a cheaper level a always passes, a dearer one up to half as much
  // again. The constant softens this for small bodies: 90 triangles against none give 270 and 180,
  // and 270 just passes, while 91 do not.
  return costA < costB || costA <= static_cast<std::int32_t>(1.5 * costB);
}

// --- Simplified levels -----------------------------------------------------------------------------------------------

std::int32_t BodyDLEngine::MakeSimplifiedLOD() {
  BodyLevelSpec spec;
  spec.tolerance = DisplayPreferences().GetMinIcosaWrapTolerance();
  return MakeLevel(spec);
}

bool BodyDLEngine::TryPopulatingBySimplifying(std::int32_t level) {
  // False means that nothing was done here, which includes the case of a level that was already
  // complete.
  return !Levels().IsComplete(level) && GenerateSimplifiedLOD(level);
}

bool BodyDLEngine::GenerateSimplifiedLOD(std::int32_t level) {
  // No new facets are made: the entities share the items of the source level, and the difference
  // lies in the merging that follows. Without a source the level is left as it was.
  const std::int32_t source = Levels().FindWrapSource(level);
  if (source < 0) return false;
  for (TGxDisplayList* list : {GetFaceList(), GetEdgeList()})
    ForEachEntity(list, [&](BodyEntity& entity) {
      if (TGxDisplayListItem* item = entity.ItemAt(source)) entity.ShareItem(level, item);
    });
  BuildCoalescedDLs(level);
  Levels().SetComplete(level, true);
  Levels().FacetsAdded(level);
  return true;
}

// --- Merged lists ----------------------------------------------------------------------------------------------------

void BodyDLEngine::DropMerged(TGxDisplayList* coalesced, std::int32_t level) {
  // A null list or an empty slot is fine, so callers need not ask whether the level was ever
  // merged.
  TGxDisplayListItem* merged = coalesced ? coalesced->GetItem(level).GetTarget() : nullptr;
  if (!merged) return;
  if (TGxDisplayList* list = merged->AsList()) ReleaseGeometry(*list, level);
  coalesced->RemoveAt(level, true);
}

TGxDisplayList* BodyDLEngine::NewCoalescedChild(RSeOwned<TGxDisplayList>& held, BodyItemId::EKind kind,
                                                std::int32_t group, std::int32_t level) {
  // The holder is made when the first level is merged, in a place that is not saved. Whatever was
  // merged for this level before is dropped, so a level has one child at most.
  if (!held) {
    ReplaceCoalescedDL(held, RSe::New<TGxDisplayListLOD>(TransientPlace()));
    held->SetId(BodyItemId::Of(kind));
  }
  DropMerged(held.get(), level);
  held->SetAttributes(GetAttributes(group, true));
  auto* merged = RSe::New<TGxDisplayList>(TransientPlace());
  // The list takes over the child only if it accepts it; otherwise it is deleted here, and null
  // tells the caller to stop.
  if (held->Add(level, merged, 0)) return merged;
  delete merged;
  return nullptr;
}

void BodyDLEngine::BuildCoalescedDLs(std::int32_t level, bool byReference) {
  TGxDisplayList* faces = NewCoalescedChild(m_coalescedFaces, BodyItemId::CoalescedFaces, BodyGroup::Faces, level);
  TGxDisplayList* edges = NewCoalescedChild(m_coalescedEdges, BodyItemId::CoalescedEdges, BodyGroup::Edges, level);
  if (!faces || !edges) return;
  const bool collects = byReference && HasAspect(CoalescedItemsAspect);
  // A wrap goes around a whole group, and is made of items that belong to another level.
  const bool isBatched = !collects && !m_borrows && !BodyLevelTable::IsInWrapRange(Levels().SpecOf(level));
  Levels().SetBatched(level, isBatched);
  // Groups that were set aside fit only a level merged by batches. With them forgotten, BringBack
  // finds nothing and the merge covers all entities.
  if (!isBatched) m_batches.Forget(level);
  if (collects) CollectItems(*this, level, faces, edges);
  else RunCoalesceAction(*this, level, faces, edges);
  // The merge has to be finished by now: it reads from the same entry which batches changed, and
  // this call removes that entry.
  m_batches.BringBack(level, *faces, *edges);
  Levels().SetCoalesced(level, true);
  const bool isWrapped = !collects && Levels().BecomesWrap(level);
  Levels().SetSimplified(level, isWrapped);
  // Being simplified and having wraps are kept apart: WrapGroups runs only for a level that
  // becomes a wrap, and its answer decides the second mark.
  Levels().SetHasWraps(level, isWrapped && WrapGroups(*faces, *edges));
}

void BodyDLEngine::BuildCoalescedDLs() {
  for (std::int32_t i = 0; i < Levels().GetNumLevels(); ++i)
    if (Levels().IsValid(i)) BuildCoalescedDLs(i);
}

void BodyDLEngine::InvalidateCoalesced() {
  // For changes that cannot be pinned to single entities. With nothing set aside, the next merge
  // of each level starts from scratch.
  m_batches.ForgetAll();
  DropAllMerged();
}

void BodyDLEngine::InvalidateBatchOf(const BodyEntity& entity) {
  // Takes the child out without destroying it. Its geometry for the level is released, and the
  // caller becomes the owner until PutAside takes it over.
  const auto takeOut = [this](TGxDisplayList& coalesced, std::int32_t level) {
    TGxDisplayList* merged = coalesced.GetItem(level)->AsList();
    ReleaseGeometry(*merged, level);
    coalesced.RemoveAt(level, false);
    return merged;
  };
  const BodyLevelTable& levels = Levels();
  // In a series of edits only the first one gets past this test, as it ends by clearing the
  // coalesced marks. Later ones just add their batch to those noted, so the lists first set aside
  // are not replaced.
  for (std::int32_t i = 0; i < levels.GetNumLevels(); ++i)
    if (levels.IsCoalesced(i) && levels.IsBatched(i) && levels.IsComplete(i) && !m_borrows)
      m_batches.PutAside(i, takeOut(*m_coalescedFaces, i), takeOut(*m_coalescedEdges, i));
  // In a body of 6000 entities added in one go, a change to number 5000, counted from 0, notes
  // batch 2 alone. Batches 0 and 1 keep their merged groups.
  m_batches.Changed(entity);
  DropAllMerged();
}

void BodyDLEngine::DropAllMerged() {
  // A wrap ends with what it went around: its level would keep the items of the fine one.
  for (std::int32_t i = 0; i < Levels().GetNumLevels(); ++i) {
    if (!Levels().IsValid(i) || !Levels().At(i)->isSimplified) continue;
    // Scrubbing clears the complete mark as well, so a simplified level has to be generated again
    // after every edit.
    ScrubLevel(i);
    Levels().SetSimplified(i, false);
  }
  Levels().ClearAllCoalesced();
  // Children that were set aside have left these lists by now and are spared; all others end here.
  InitializeCoalescedDL(GetCoalescedFaceDL());
  InitializeCoalescedDL(GetCoalescedEdgeDL());
}

void BodyDLEngine::AddLevelsToDump(CStringArray& lines) const {
  const BodyLevelTable& levels = Levels();
  const double diagonal = GetBBox().Diagonal();
  lines.Add(u"lods:  fracTol  modelTol  fracMFL  modelMFL  specHndlrMask");
  lines.Add(u"");
  for (const BodyLevel& level : levels.Levels()) {
    if (!level.isValid) {
      lines.Add(u"...  <unused>");
      lines.Add(u"valid 0");
      continue;
    }
    // The binding goes by position, so the members of the level's specification have to stay three
    // and in this order.
    const auto& [tolerance, facetLength, handlers] = level.spec;
    const RSeSegment* segment = level.segment ? level.segment : RSe::SegmentOf(m_top);
    // Each size is given twice, as a fraction and in model units: 0.001 with a diagonal of 200
    // gives 0.2. The plain diagonal is used here, so an empty body shows 0.
    WString size = Format(u"...  %f %f  %f %f", tolerance, tolerance * diagonal, facetLength, facetLength * diagonal);
    WString state = Format(u"valid %d, complete %d, ", level.isValid, level.isComplete);
    if (levels.SavesLevels()) {
      size += Format(u"  %08x", static_cast<std::uint32_t>(handlers));
      state += Format(u"to be saved %d, ", level.isMustBeSaved);
    }
    lines.Add(size);
    // Only the lower 32 bits of the segment's address are printed, enough to tell segments apart
    // in most dumps but not to find one.
    lines.Add(state + Format(u"seg %08x, enhanced %d, cribSrc %d",
                             static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(segment)), level.isEnhanced,
                             level.source));
  }
  lines.Add(u"-- end lods");
  lines.Add(u"");
}

// --- Invariants ------------------------------------------------------------------------------------------------------

bool BodyDLEngine::IsConsistent() const {
  TGxDisplayList* top = GetDisplayList();
  // Without a top list the body is sound only if it has none of the three lists either.
  if (!top) return !GetFaceList() && !GetEdgeList() && !GetVertexList();

  std::int32_t entities = 0;
  ForEachEntity(top, [&](BodyEntity&) { ++entities; });
  // An index not yet filled must be empty; a filled one must hold each entity once, borrowed ones
  // included.
  bool isSound = top->IsConsistent() && (!m_spatialDB || m_spatialDB->ItemCount() == (m_isIndexed ? entities : 0));
  const auto check = [&](TGxDisplayList* list, BodyItemId::EKind kind, BodyItemId::EKind member) {
    if (!list) return;
    isSound = isSound && top->FindItem(BodyItemId::Of(kind)).GetTarget() == list;
    std::uint32_t batch = 0;
    ForEachEntity(list, [&](BodyEntity& entity) {
      isSound = isSound && BodyItemId::KindOf(entity) == member;
      if (!Owns(entity)) return;
      // The exchange returns the previous entity's batch and stores this one's, so the test fails
      // when numbers fall: 0, 0, 1 passes, 1, 0 does not. FirstSlotOf depends on this order.
      isSound = isSound && std::exchange(batch, entity.GetBatch()) <= entity.GetBatch();
      for (std::int32_t i = 0; i < entity.Size(); ++i) isSound = isSound && (!entity.ItemAt(i) || Levels().IsValid(i));
    });
  };
  check(GetFaceList(), BodyItemId::FaceList, BodyItemId::Face);
  check(GetEdgeList(), BodyItemId::EdgeList, BodyItemId::Edge);
  check(GetVertexList(), BodyItemId::VertexList, BodyItemId::Vertex);

  for (std::int32_t i = 0; i < Levels().GetNumLevels(); ++i) {
    const BodyLevel& level = *Levels().At(i);
    if (level.isComplete) {
      // A complete level must be valid, and the whole body is searched for missing items, not just
      // the changed batches.
      isSound = isSound && level.isValid;
      ForEachEntity(top, [&](BodyEntity& entity) { isSound = isSound && !LacksItem(entity, i); });
    }
    for (TGxDisplayList* merged : {GetCoalescedFaceDL(), GetCoalescedEdgeDL()}) {
      // The coalesced mark must agree with both lists at once: either each has a child for the
      // level or neither has. A list that was never made counts as having none.
      const bool hasChild = merged && merged->GetItem(i).HasTarget();
      isSound = isSound && hasChild == level.isCoalesced && (!merged || merged->IsConsistent());
    }
  }
  return isSound;
}
