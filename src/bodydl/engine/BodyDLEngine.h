#pragma once

#include "bodydl/engine/BodyBatches.h"
#include "bodydl/engine/BodyEntity.h"
#include "bodydl/engine/BodyLevelTable.h"
#include "bodydl/engine/LastColor.h"
#include "host/rtree/CRTree.h"
#include "host/runtime/RSeNew.h"

#include <array>

struct GRxColor;
class CStringArray;
class GRxMaterial;
class TGxDLModelProxy;
class TGxGraphicsContext;
class TGxRealizationContext;

// The entities of a body that share an attribute stack.
struct BodyGroup {
  enum EGroup : std::int32_t { Faces = 1, Edges = 2, Vertices = 4 };
};

// The half of a body's builder that solid and T-spline bodies share: the lists of the display list, and what happens
// to a whole level of detail.
//
//   top list ─┬─ face list ─── faces ──┐
//             ├─ edge list ─── edges ──┼── at each index the item of that level
//             └─ vertex list ─ vertices┘
//   coalesced faces ── at each index a list of groups that look alike, each with the merged mesh of its faces
//   coalesced edges ── at each index a list of merged line sets
//
// The owner of the builder owns the top list; the two coalesced lists belong to the builder, stand outside the top list
// and are never stored. Once a level is merged, its items are slices of the merged ones (TGxMeshArrays.h).
class KWTG_API BodyDLEngine {
 public:
  enum EAspects : std::uint32_t {
    FaceAspect = 1,  // which lists there are
    EdgeAspect = 2,
    VertexAspect = 4,
    CoalescedItemsAspect = 32,        // faces are merged by reference, when the caller wants that
    AnalysisAspect = 64,              // an analysis is being drawn
    NoGeometryResourcesAspect = 128,  // drawing takes no cached geometry
  };
  bool HasAspect(std::uint32_t aspects) const { return m_aspects & aspects; }
  void SetAspect(EAspects aspects, bool on) {
    m_aspects = static_cast<std::uint16_t>(on ? m_aspects | aspects : m_aspects & ~aspects);
  }

  // --- Lists; null until there is a top list ------------------------------------------------------------------------
  void SetDisplayList(TGxDisplayList* list);  // makes or empties the lists in it
  TGxDisplayList* GetDisplayList() const { return m_top.GetTarget(); }
  TGxDisplayList* GetFaceList() const { return m_faces.GetTarget(); }
  TGxDisplayList* GetEdgeList() const { return m_edges.GetTarget(); }
  TGxDisplayList* GetVertexList() const { return m_vertices.GetTarget(); }
  TGxDisplayList* GetCoalescedFaceDL() const { return m_coalescedFaces.get(); }  // null before the first merging
  TGxDisplayList* GetCoalescedEdgeDL() const { return m_coalescedEdges.get(); }
  // Takes over the list, emptied, in place of the one there was; levels are merged into it when they are next needed.
  void SetCoalescedFaceDL(TGxDisplayList* list) { ReplaceCoalescedDL(m_coalescedFaces, list); }
  void SetCoalescedEdgeDL(TGxDisplayList* list) { ReplaceCoalescedDL(m_coalescedEdges, list); }
  void CompactLists();

  // The owner's; may be null. Most bodies are only ever drawn, so it is filled, in bulk, when it is first asked for,
  // and kept up to date from then on.
  CRTree* GetSpatialDB() const;
  void SetSpatialDB(CRTree* index) {
    m_unindexedBox = GetIndexedBox();
    m_spatialDB = index;
    m_isIndexed = false;
  }
  BBox GetIndexedBox() const { return m_isIndexed ? m_spatialDB->Box() : m_unindexedBox; }  // without filling it

  // Of a BodyGroup; other numbers up to 7 name the whole list. Merged faces and edges share the stacks of their lists.
  SmartPtr<TGxPrimAttrStack> GetAttributes(std::int32_t group, bool create);
  void SetColor(std::int32_t group, const GRxColor& color, std::int32_t priority);
  void SetMaterial(std::int32_t group, const GRxMaterial& material, std::int32_t priority);
  LastColor& LastColorOf(std::int32_t group) { return m_lastColors[group == BodyGroup::Edges]; }  // of faces or edges

  // Of all entities; its diagonal is what tolerances are fractions of.
  BBox GetBBox() const;
  double GetDiagonal() const;  // 1 for a body without extent

  // The items of all levels go, of all entities or of those in one of the three lists; the next draw makes them again.
  void InvalidateAll();
  void InvalidateTypeSublist(TGxDisplayList* list);

  // --- Levels -------------------------------------------------------------------------------------------------------
  virtual BodyLevelTable& Levels() = 0;
  const BodyLevelTable& Levels() const { return const_cast<BodyDLEngine*>(this)->Levels(); }

  // The level that suits a view, made when there is none, but not filled; -1: nothing can be shown.
  virtual std::int32_t ChooseLevel(TGxGraphicsContext& view) = 0;
  // Fills it. True when items were added or merged.
  virtual bool PopulateLevelOfDetail(TGxGraphicsContext* view, std::int32_t level) = 0;
  // The items of one entity only, for drawing or picking it.
  virtual void PopulateEntity(BodyEntity* entity, std::int32_t level) = 0;

  // Once time has run out, coarser levels stand in for those that are asked for, until somebody forces the latter.
  virtual bool HasRunOutOfTime() const { return false; }
  virtual void SetForceRefaceting(bool /*force*/) {}

  // Those made by subdividing that were not chosen for a while. Their indices go into the context, which may be null.
  virtual void DeleteOldCribbedLODs(TGxRealizationContext* context) = 0;

  void ShowLevel(std::int32_t level);  // what draws and picks of the display list see from now on
  std::int32_t GetShownLevel() const;

  double GetToleranceForLevel(std::int32_t level) const { return Levels().SpecOf(level).tolerance; }
  double GetChordalToleranceForLevel(std::int32_t level) const;  // in model units
  double GetMaxFacetLengthForLevel(std::int32_t level) const { return Levels().SpecOf(level).maxFacetLength; }
  std::int32_t GetSpecialHandlerMaskForLevel(std::int32_t level) const { return Levels().SpecOf(level).handlerMask; }
  std::int32_t GetFinestCompleteLOD() const { return Levels().GetFinestCompleteLOD(); }
  bool IsLODComplete(std::int32_t level) const { return Levels().IsComplete(level); }
  std::int32_t NumberOfFacetsInLevel(std::int32_t level) const;  // triangles
  std::uint32_t GetIncFacetCount(std::int32_t level) const { return Levels().GetIncFacetCount(level); }

  std::int32_t AddLevel(const BodyLevelSpec& spec, bool mustBeSaved = false);
  void DeleteLevel(std::int32_t level);

  // Looks whether every face, and every edge that can be seen, has its item, and notes it.
  bool CheckCompleteness(std::int32_t level);
  void CheckAllLevels();  // after entities came that have items already

  // Merges the items of a level, or of all valid ones, so that it is drawn in a few calls. With `byReference`, and the
  // aspect for it, items are only collected.
  void BuildCoalescedDLs(std::int32_t level, bool byReference = false);
  void BuildCoalescedDLs();
  void InvalidateCoalesced();  // after any change of entities or of their attributes
  const BodyBatches& Batches() const { return m_batches; }
  virtual std::uint32_t MeshIdOf(const BodyEntity& entity) const = 0;  // by which picks find it in merged items

  // Where new items go that are not saved: the top list's segment, or the plain heap.
  RSe::Owner TransientPlace() const;
  // Where those of a level go.
  virtual RSe::Owner PlaceOfItems(std::int32_t /*level*/) { return TransientPlace(); }

  void AddLevelsToDump(CStringArray& lines) const;

  // Everything that must hold between calls. Tests call it after each step.
  bool IsConsistent() const;

 protected:
  explicit BodyDLEngine(std::uint32_t aspects) : m_aspects(static_cast<std::uint16_t>(aspects)) {}
  ~BodyDLEngine() = default;

  void InitializeDL();      // makes the lists that the aspects ask for, and empties those there are
  void TakeStock();         // of the entities in the lists, after they came or went all at once
  void EnsureShownLevel();  // the top list can say which level it shows; also after loading
  void InitializeCoalescedDL(TGxDisplayList* list);
  void ReplaceCoalescedDL(RSeOwned<TGxDisplayList>& held, TGxDisplayList* list);

  // All entities and merged lists lose their item at the level. Items that another level shows too stay.
  void ScrubLevel(std::int32_t level, bool destroy = true);
  static void RemoveItemAt(BodyEntity& entity, std::int32_t level, bool destroy = true);
  void MakeLevelUnsaved(std::int32_t level) { ScrubLevel(level); }  // it stays valid, but no items are stored
  std::int32_t MakeLevel(const BodyLevelSpec& spec);
  double AdjustToleranceRequest(double tolerance) const { return Levels().AdjustToleranceRequest(tolerance); }
  bool SimilarCosts(std::int32_t a, std::int32_t b) const;

  // Levels so coarse that a wrap of the body will do. They share their items with another level.
  std::int32_t FindSimplifiedLOD() const { return Levels().FindSimplifiedLOD(); }
  std::int32_t MakeSimplifiedLOD();
  bool TryPopulatingBySimplifying(std::int32_t level);
  bool GenerateSimplifiedLOD(std::int32_t level);

  // What a view asks of this body, and the level for it, made when there is none; for bodies at hand in the modeller.
  BodyLevelRequest RequestOf(const TGxGraphicsContext& view, const OlGeMatrix3d& modelToWorld, bool mayFacet) const;
  std::int32_t EnsureForView(const BodyLevelRequest& request);

  // Entities lost their items, or came or went.
  void EntitiesChanged();
  void InvalidateItemsOf(BodyEntity& entity);  // of all levels; the next draw makes them again

  // Calls `visit(entity)` for those below the item that may lack their item at the level.
  template <class Entity, class Visit>
  void ForEachToFill(TGxDisplayListItem* item, std::int32_t level, Visit visit) const {
    if (item != GetDisplayList()) return ForEachEntity<Entity>(item, visit);
    for (TGxDisplayList* list : {GetFaceList(), GetEdgeList(), GetVertexList()})
      m_batches.ForEachChanged<Entity>(list, level, visit);
  }

  // A new entity, its box set already, goes into its list and the spatial index. The proxy may be null.
  void AddToList(TGxDisplayList& list, BodyEntity& entity, std::uint32_t id, TGxDLModelProxy* proxy);
  void AddRemote(BodyEntity& entity);                              // one that stays another builder's
  void AddRemote(TGxDisplayList& entities, TGxDisplayList& list);  // a whole list of such, to one of the three
  // And ends it, unless it is another builder's. Kept slots are empty until CompactLists.
  void RemoveFromList(BodyEntity& entity, bool keepSlot = false);

  // Another builder's entities are shown here too, but only that one binds them and takes items away from them.
  bool Owns(const BodyEntity& entity) const;
  bool Borrows() const { return m_borrows; }

  bool HasSpatialDB() const { return m_spatialDB != nullptr; }
  void FillSpatialDB() const;  // there is one

  // --- What the families do in their own way ------------------------------------------------------------------------
  virtual std::int32_t FaceCullingMode() const { return 0; }  // of a new face list
  virtual void EntityListsChange() {}                         // what was made from the lists is stale
  virtual void ReleaseGeometry(TGxDisplayList& /*merged*/, std::int32_t /*level*/) {}  // its items are about to go

  // Stored, in this order and with what the families add.
  RSeRef<TGxDisplayList> m_top;
  std::uint16_t m_aspects;
  // These two tell how it was drawn last.
  std::uint16_t StoredAspects() const { return m_aspects & ~(CoalescedItemsAspect | AnalysisAspect); }
  RSeRef<TGxDisplayList> m_faces, m_edges, m_vertices;
  RSeOwned<TGxDisplayList> m_coalescedFaces, m_coalescedEdges;

 private:
  void DropMerged(TGxDisplayList* coalesced, std::int32_t level);
  void DropAllMerged();
  void InvalidateBatchOf(const BodyEntity& entity);
  void AddToIndex(BodyEntity& entity);
  void StartBorrowing();
  TGxDisplayList* NewCoalescedChild(RSeOwned<TGxDisplayList>& held, BodyItemId::EKind kind, std::int32_t group,
                                    std::int32_t level);

  std::array<LastColor, 2> m_lastColors;
  CRTree* m_spatialDB = nullptr;
  mutable bool m_isIndexed = false;
  BBox m_unindexedBox;
  BodyBatches m_batches;
  bool m_borrows = false;  // some entities are another builder's, which may change or end them without a word
};
