#pragma once

#include "bodydl/engine/BodyDLEngine.h"
#include "bodydl/engine/TGxBodyDLSpecialHandler.h"
#include "bodydl/solid/TGxBodyDLLODSet.h"
#include "host/graphics/values/GRxTransactedNonRSeData.h"
#include "host/modeler/bodies/MIxENTITY.h"
#include "host/scene/view/TGxValue.h"

#include <span>

class BLxSourceMeshMap;
class GRxGeometryResourceList;
class MIxDualCurrency;
class MIxPartition;
class TGxBodyDLEntity;
class TGxBodyDLEntityMap;
class TGxBodyDLFaceter;
class TGxDLModelProxy;
class TGxRealizationContext;
class TGxToleranceList;
struct Cribbing;

// The engine of a solid body's display list: knows its entities, chooses the level of detail that suits a view, fills
// and merges it. Embedded in a TGxBodyDisplayList, which owns what the builder only points at: top list, spatial index,
// entity map, faceter.
//
// Whoever draws or picks:
//   TGxBodyDLBuilder::InterruptScope interrupt(builder, view);   when the view may interrupt faceting
//   level = builder.ChooseLevel(view);                          a draw: TakeLevel
//   builder.PopulateLevelOfDetail(view, level);
//   builder.ShowLevel(builder.LevelToShow(view, level));
class KWTG_API TGxBodyDLBuilder : public RSeVMeta, public BodyDLEngine {
  RSE_CLASS(TGxBodyDLBuilder)
 public:
  explicit TGxBodyDLBuilder(std::uint32_t aspects = FaceAspect | EdgeAspect | VertexAspect);
  explicit TGxBodyDLBuilder(const RSeStream* stream);
  TGxBodyDLBuilder(const TGxBodyDLBuilder&) = delete;
  ~TGxBodyDLBuilder() override;

  // Null only before the owner has wired the builder.
  TGxBodyDLEntityMap* GetEntityMap() const { return m_entityMap; }
  void SetEntityMap(TGxBodyDLEntityMap* map) { m_entityMap = map; }
  TGxBodyDLFaceter* GetFaceter() const { return m_faceter; }
  void SetFaceter(TGxBodyDLFaceter* faceter) { m_faceter = faceter; }

  TGxBodyDLLODSet& GetLODs() { return m_lods; }
  const TGxBodyDLLODSet& GetLODs() const { return m_lods; }
  BodyLevelTable& Levels() override { return m_lods; }
  using BodyDLEngine::Levels;

  // --- Entities (TGxBodyDLBuilderEntities.cpp) ----------------------------------------------------------------------
  // The proxy may be null. Edges without a curve are left out.
  void AddFace(const MIxFACE& face, TGxDLModelProxy* proxy, std::int32_t userData, bool needsTexture);
  void AddEdge(const MIxEDGE& edge, TGxDLModelProxy* proxy, std::int32_t userData, bool isFaceted);
  void AddVertex(const MIxVERTEX& vertex, TGxDLModelProxy* proxy, std::int32_t userData, bool isFaceted);

  // Who deletes many keeps their slots and calls Compact and CompactLists afterwards.
  void DeleteFace(const MIxFACE& face, bool keepSlot);
  void DeleteEdge(const MIxEDGE& edge, bool keepSlot);
  void DeleteVertex(const MIxVERTEX& vertex, bool keepSlot);
  void DeleteEntity(const MIxDualCurrency& identity, bool keepSlot);
  void Compact();
  void ClearAll();  // all entities and levels; levels to be saved are made again, empty

  // The items of all levels go; the next draw makes them again.
  void InvalidateFace(const MIxDualCurrency& face) { InvalidateEntity(face); }
  void InvalidateEdge(const MIxDualCurrency& edge) { InvalidateEntity(edge); }
  void InvalidateVertex(const MIxVERTEX& vertex);
  void InvalidateEntity(const MIxDualCurrency& identity);
  std::uint32_t MeshIdOf(const BodyEntity& entity) const override;

  TGxBodyDLEntity* GetEntityItem(const MIxDualCurrency& identity) const;  // null when there is none
  std::int32_t GetUserData(const MIxENTITY& entity) const;                // 0 when there is none
  using BodyDLEngine::GetAttributes;
  SmartPtr<TGxPrimAttrStack> GetAttributes(const MIxENTITY& entity, bool create);
  // Appends the entities of a body, or all for 0. True when there are any in the vector.
  bool GetDLEntities(std::uint32_t bodyId, std::vector<TGxBodyDLEntity*>& entities) const;

  // Entities that stay another builder's. Both number their levels apart: take over its level set first, or the level
  // shown may be a coarser one.
  void AddRemoteDLEntities(std::span<TGxBodyDLEntity* const> entities);
  // Shows in the target the faces and edges of one of the bodies that this builder holds.
  void AddAsRemoteFacesEdges(std::uint32_t bodyId, std::span<const std::uint32_t> bodyIds, TGxBodyDLBuilder& target);

  // Binding identities to the live modeller, and letting go of it. The builder is active while all entities are.
  bool IsActive() const { return m_isActive; }
  bool Activate(const RSeRef<MIxPartition>& partition);
  bool Activate(const MIxDualCurrency& identity, const RSeRef<MIxPartition>& partition);
  bool Activate(TGxBodyDLEntity* entity, const RSeRef<MIxPartition>& partition);
  bool ActivatePreR6(const MIxBODY& body);  // also what the oldest documents name by its place in the body
  bool Passivate(const RSeRef<MIxPartition>& partition);
  bool Passivate(const MIxDualCurrency& identity, const RSeRef<MIxPartition>& partition);
  void CheckActivate();
  bool EntityTypesAreOK();
  std::int32_t GetPassivationVersion() const { return m_isActive ? c_idsOfPartition : m_passivationVersion; }
  bool KnowsPlaces() const { return GetPassivationVersion() < c_idsOfPartition; }  // in place of ids

  bool BuildEntityMap();
  bool BuildSpatialDB();

  // --- Levels of detail (TGxBodyDLBuilder.cpp) ----------------------------------------------------------------------
  std::int32_t ChooseLevel(TGxGraphicsContext& view) override;
  // For a draw: the level that its realization has left in the view (LevelToRealize), where it is used up; else as
  // above.
  std::int32_t TakeLevel(TGxGraphicsContext& view);
  std::int32_t EnsureLevelOfDetail(TGxGraphicsContext* view) { return view ? TakeLevel(*view) : -1; }
  std::int32_t GetLevelOfDetail(TGxGraphicsContext* view) { return EnsureLevelOfDetail(view); }

  // The same choice without making anything; several threads may ask at once. -1: a level would have to be made.
  std::int32_t QueryLevelOfDetail(TGxRealizationContext* context) const;

  std::int32_t FindSuitableSavedLOD(double tolerance, double maxFacetLength, std::int32_t handlerMask) const;

  // What is drawn and picked once the level chosen has been filled: where views make do with saved triangles, the
  // finest saved level stands in for one that is not all there.
  std::int32_t LevelToShow(const TGxGraphicsContext& view, std::int32_t level) const;

  // The second form fills a level whoever looks at it.
  bool PopulateLevelOfDetail(TGxGraphicsContext* view, std::int32_t level) override;
  bool PopulateLevelOfDetail(std::int32_t level);
  void PopulateLevelOfDetail(TGxBodyDLEntity* entity, std::int32_t level, bool skipCoalesce);
  void PopulateEntity(BodyEntity* entity, std::int32_t level) override;
  RSe::Owner PlaceOfItems(std::int32_t level) override;

  bool GetRefacetAtWill() const { return m_refacetAtWill; }
  void SetRefacetAtWill(bool refacet);  // the user's setting may force it on
  bool HasRunOutOfTime() const override { return OnceBeenInterrupted(); }
  void SetForceRefaceting(bool force) override;  // also forgets an interruption

  // Levels made without the modeller, by subdividing the items of a coarser one.
  bool IsCribbedLevel(std::int32_t level) const { return m_lods.GetSourceLOD(level) >= 0; }
  bool CheckingCribbedLevelForCapping(std::int32_t) const { return false; }
  bool CanCribWithinMemory() const;
  static bool WouldExceedMemoryLimit(float limit, std::uint32_t megabytes);
  void DeleteCribbedLODs();
  void DeleteOldCribbedLODs(TGxRealizationContext* context) override;

  // A view's time limit for faceting. Requested, then decided for the level that was chosen; what became of it goes
  // back into the view. InterruptScope does both ends.
  void UsingZSKInterruptMode() { m_interruptMode = Requested; }
  void SetZSKInterruptMode(const TGxGraphicsContext* view, std::int32_t level);
  void ResetZSKInterruptMode(TGxGraphicsContext* view);
  class InterruptScope {
   public:
    InterruptScope(TGxBodyDLBuilder& builder, TGxGraphicsContext* view) : m_builder(builder), m_view(view) {
      m_builder.UsingZSKInterruptMode();
    }
    ~InterruptScope() { m_builder.ResetZSKInterruptMode(m_view); }
    InterruptScope(const InterruptScope&) = delete;

   private:
    TGxBodyDLBuilder& m_builder;
    TGxGraphicsContext* m_view;
  };

  TGX_BOTH(bool, OnceBeenInterrupted, false)  // from then on saved levels come first
  TGX_BOTH(bool, NeedAlwaysClearCachedMesh, false)
  TGX_BOTH(bool, SuppressFrustumCulling, false)  // bodies out of view are subdivided too
  TGX_GET(bool, FixIncompleteLODs, false)        // found while loading: the owner fills the list anew

  // Slot -1 takes a free one. Answers the slot, -1 when there is none.
  std::int32_t SetSpecialHandler(std::int32_t slot, TGxBodyDLSpecialHandler* handler);
  TGxBodyDLSpecialHandler* GetSpecialHandler(std::int32_t slot) const { return m_handlers.Get(slot); }
  std::int32_t GetAvailableSpecialHandler() const { return m_handlers.FirstFree(); }
  const SpecialHandlerSlots<TGxBodyDLSpecialHandler>& SpecialHandlers() const { return m_handlers; }

  // --- What is saved with the document (TGxBodyDLBuilderStorage.cpp) ------------------------------------------------
  void GetTolerancesToBeSaved(TGxToleranceList& tolerances) const;
  void SetTolerancesToBeSaved(const TGxToleranceList& tolerances);
  void FillInRequiredDisplayLists();  // before a save
  void CreateLODSegments();
  void DetectLODSegmentsInUse();
  void ReallocateLODs();  // moves items into the segments of their levels

  // --- Data for drawing that outlives a frame (BLxSourceMeshMap.cpp) ------------------------------------------------
  using BodyDLEngine::SetCoalescedEdgeDL;  // the second forms name this builder's map, which is found anyway
  using BodyDLEngine::SetCoalescedFaceDL;
  void SetCoalescedFaceDL(TGxDisplayList* list, BLxSourceMeshMap*) { SetCoalescedFaceDL(list); }
  void SetCoalescedEdgeDL(TGxDisplayList* list, BLxSourceMeshMap*) { SetCoalescedEdgeDL(list); }
  BLxSourceMeshMap& CachedSourceMesh();           // made when there is none
  BLxSourceMeshMap* GetCachedSourceMesh() const;  // null when there is none
  GRxTransactedNonRSeDataPtrBase* CachedSourceMeshPtr() { return &m_sourceMesh; }
  void ClearCachedSourceMesh();
  void ClearCachedQMTSourceMesh();
  void CleanupCachedQMTSourceMesh();
  bool HasCachedQVRNode() const;
  bool HasCachedPatternQVRNode() const;
  void ClearCachedQVRNode(bool keepNode);
  // After changes of the body: what was cached is stale. True when there was anything; the cache then follows undo and
  // redo again.
  bool DirtyCachedQVRNodeAndSourceMesh();

  // Releases the cached geometry of all items below a list, which is a coalesced list (depth 0), one of its levels (1)
  // or a group in that (2). The resources of the list stand at its depth, may be null, and those behind are
  // overwritten.
  using ResourcePath = std::span<GRxGeometryResourceList*, 3>;
  static void CleanupGeometryResource(TGxDisplayList* list, ResourcePath resources, std::int32_t depth);

 protected:
  // The steps of choosing that need no view. Lengths are fractions of the body's diagonal.
  std::int32_t EnsureLevelOfDetail(double tolerance, double maxFacetLength, std::int32_t handlerMask, bool mayFacet,
                                   bool mayWrap) {
    return EnsureLevel({{tolerance, maxFacetLength, handlerMask}, mayFacet, mayWrap});
  }
  std::int32_t QueryLevelOfDetail(double tolerance, double maxFacetLength, std::int32_t handlerMask, bool mayFacet,
                                  bool mayWrap) const {
    return QueryLevel({{tolerance, maxFacetLength, handlerMask}, mayFacet, mayWrap});
  }
  bool NeedMakeFineLevel(const BodyLevelSpec& spec, std::int32_t& level) const;  // false: the saved `level` will do

  std::int32_t FaceCullingMode() const override { return 1; }
  void ReleaseGeometry(TGxDisplayList& merged, std::int32_t level) override;
  void EntityListsChange() override { ClearBodyIDFacesEdges(); }

 private:
  enum EInterruptMode : std::uint8_t {
    Off = 0,
    Requested = 1,
    FacetsToTheEnd = 2,
    Forced = 4,
    MayInterrupt = 16,
    TimerArmed = 32,  // in a view; here: the time ran out
    HasTimer = 0xF0,  // any of these bits
  };
  // TGxBodyDLBuilder.cpp
  bool MayFacet(const TGxGraphicsContext& view) const;
  std::int32_t EnsureLevel(const BodyLevelRequest& request);
  std::int32_t QueryLevel(const BodyLevelRequest& request) const;
  std::int32_t FindPassive(const BodyLevelRequest& request, bool maySubdivide) const;
  std::int32_t FindSubdivided(const BodyLevelRequest& request) const;
  bool MaySubdivide() const { return !Borrows() && CanCribWithinMemory() && m_lods.HasEnhancedLevel(); }
  std::int32_t FindSavedInstead(const BodyLevelSpec& spec) const;
  bool HasNoTimeToFill(const TGxGraphicsContext& view) const;
  std::int32_t TryCribbing(const BodyLevelSpec& spec);
  Cribbing CribbingOf(std::int32_t level) const;
  template <class Drops>
  void DropCribbedLevels(Drops drops);
  bool IsFilledBySubdividing(std::int32_t level) const;
  bool FillsForView(const TGxGraphicsContext& view) const;
  bool IsOutOfView(const TGxGraphicsContext* view) const;
  bool Populate(const TGxGraphicsContext* view, std::int32_t level);
  bool AddItems(TGxDisplayListItem* item, std::int32_t level, bool subdivides, bool& isOutOfTime);
  bool RunPopulateAction(TGxDisplayListItem* item, std::int32_t level);

  // TGxBodyDLBuilderEntities.cpp
  void AddEntity(TGxDisplayList* list, const MIxENTITY& entity, std::uint32_t id, std::int32_t userData,
                 TGxDLModelProxy* proxy);
  template <class Change>
  bool Rebind(Change change);
  struct BodyLists;
  BodyLists* ListsOf(std::uint32_t bodyId);
  void SortByBody(std::span<const std::uint32_t> bodyIds);
  void ClearBodyIDFacesEdges() { m_bodyLists.clear(); }

  // TGxBodyDLBuilderStorage.cpp
  void SetRequiredTolerances(const TGxToleranceList& tolerances);
  std::int32_t AddMissingSavedLevel(double tolerance, double factor);
  void DropCostlyTwins(std::int32_t count);
  void Load(RSeStream& stream);
  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  void AfterRestore();
  UTxResult Clone(TGxBodyDLBuilder* target, RSeCloneCommander* commander);

  // The faces and edges of one body among several, for AddAsRemoteFacesEdges; they refer to the entities.
  struct BodyLists {
    std::uint32_t bodyId;
    RSeOwned<TGxDisplayList> faces, edges;
  };

  static constexpr std::int32_t c_idsOfPartition = 2;  // from this version on, entities are known by them

  TGxBodyDLLODSet m_lods;
  double m_storedScale = 0, m_storedFactor = 3;  // documents have them; nothing else reads them

  TGxBodyDLEntityMap* m_entityMap = nullptr;
  TGxBodyDLFaceter* m_faceter = nullptr;
  bool m_isActive = true;
  bool m_refacetAtWill = true;
  bool m_forceRefaceting = false;
  std::uint8_t m_interruptMode = Off;
  std::int32_t m_passivationVersion = c_idsOfPartition;
  std::vector<BodyLists> m_bodyLists;  // sorted by body id; empty until they are asked for
  SpecialHandlerSlots<TGxBodyDLSpecialHandler> m_handlers;
  mutable GRxTransactedNonRSeDataPtrBase m_sourceMesh;  // is validated when it is read
};
