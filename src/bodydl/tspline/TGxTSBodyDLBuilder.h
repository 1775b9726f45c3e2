#pragma once

#include "bodydl/engine/BodyDLEngine.h"
#include "bodydl/engine/TGxBodyDLSpecialHandler.h"
#include "bodydl/tspline/TGxTSBodyDLLODSet.h"
#include "host/modeler/bodies/TSxENTITY.h"
#include "host/scene/view/TGxValue.h"

#include <map>
#include <span>

class TGxBodyDLTSplineFaceter;
class TGxTSBodyDLEntity;
class TGxTSBodyDLEntityMap;

// The engine of a T-spline body's display list: knows its entities and how they are marked, chooses the level of detail
// that suits a view, fills and merges it. Embedded in a TGxTSBodyDisplayList, which owns what the builder only points
// at: top list, spatial index, entity map, faceter.
class KWTG_API TGxTSBodyDLBuilder : public RSeVMeta, public BodyDLEngine {
  RSE_CLASS(TGxTSBodyDLBuilder)
 public:
  explicit TGxTSBodyDLBuilder(std::uint32_t aspects = FaceAspect | EdgeAspect | VertexAspect) : BodyDLEngine(aspects) {}
  explicit TGxTSBodyDLBuilder(const RSeStream* stream) : RSeVMeta(stream), BodyDLEngine(0), m_refacetAtWill(false) {}
  TGxTSBodyDLBuilder(const TGxTSBodyDLBuilder&) = delete;

  // Null only before the owner has wired the builder.
  TGxTSBodyDLEntityMap* GetEntityMap() const { return m_entityMap; }
  void SetEntityMap(TGxTSBodyDLEntityMap* map) { m_entityMap = map; }
  TGxBodyDLTSplineFaceter* GetFaceter() const { return m_faceter; }
  void SetFaceter(TGxBodyDLTSplineFaceter* faceter) { m_faceter = faceter; }

  TGxTSBodyDLLODSet& GetLODs() { return m_lods; }
  BodyLevelTable& Levels() override { return m_lods; }
  using BodyDLEngine::Levels;

  // --- Entities -----------------------------------------------------------------------------------------------------
  // The proxy may be null. A whole body may be added as one face.
  void AddFace(const TSxENTITY& face, TGxDLModelProxy* proxy, std::int32_t userData, bool needsTexture);
  void AddEdge(const TSxEDGE& edge, TGxDLModelProxy* proxy, std::int32_t userData, bool isFaceted);
  void AddVertex(const TSxVERTEX& vertex, TGxDLModelProxy* proxy, std::int32_t userData, bool isFaceted);
  // Entities that stay another builder's. Both number their levels apart, so the level shown may be a coarser one.
  void AddRemoteDLEntities(std::span<TGxTSBodyDLEntity* const> entities);

  void DeleteFace(const TSxENTITY& face) { DeleteEntity(face); }
  void DeleteEdge(const TSxENTITY& edge) { DeleteEntity(edge); }
  void DeleteVertex(const TSxENTITY& vertex) { DeleteEntity(vertex); }
  void DeleteEntity(const TSxENTITY& entity);
  void ClearAll();  // levels stay, empty

  // The items of all levels go; the next draw makes them again.
  void InvalidateFace(const TSxENTITY& face) { InvalidateEntity(face); }
  void InvalidateEdge(const TSxENTITY& edge) { InvalidateEntity(edge); }
  void InvalidateVertex(const TSxENTITY& vertex) { InvalidateEntity(vertex); }
  void InvalidateEntity(const TSxENTITY& entity);

  TGxTSBodyDLEntity* GetEntityItem(const TSxENTITY& entity) const;  // the first one; null when there is none
  std::int32_t GetUserData(const TSxENTITY& entity) const;          // 0 when there is none
  // Appends the entities of a body, or all for 0. True when there are any in the vector.
  bool GetDLEntities(std::uint32_t bodyId, std::vector<TGxTSBodyDLEntity*>& entities) const;
  std::uint32_t MeshIdOf(const BodyEntity& entity) const override;

  // Vertices with a weight, from 0 to 1, show it by their colour; the others show only when points are displayed. Both
  // count for vertices that are added afterwards.
  using VertexWeights = std::vector<std::pair<TSxVERTEX, double>>;
  const VertexWeights& GetVertexWeightVec() const { return m_vertexWeights; }
  void SetVertexWeightVec(const VertexWeights& weights);
  const double* FindWeight(const TSxVERTEX& vertex) const;  // null: none
  TGX_GET(bool, DisplayPoints, false)

  // --- Levels of detail ---------------------------------------------------------------------------------------------
  std::int32_t ChooseLevel(TGxGraphicsContext& view) override;
  std::int32_t EnsureLevelOfDetail(TGxGraphicsContext* view) { return view ? ChooseLevel(*view) : -1; }
  bool PopulateLevelOfDetail(TGxGraphicsContext*, std::int32_t level) override { return PopulateLevelOfDetail(level); }
  bool PopulateLevelOfDetail(std::int32_t level);
  void PopulateLevelOfDetail(TGxTSBodyDLEntity* entity, std::int32_t level);
  void PopulateEntity(BodyEntity* entity, std::int32_t level) override;

  bool GetRefacetAtWill() const { return m_refacetAtWill; }
  void SetRefacetAtWill(bool refacet);  // the user's setting may force it on
  TGX_GET(bool, FixIncompleteLODs, false)

  // Nothing of it is saved with a document, and no level is ever made by subdividing another one.
  void CreateLODSegments() {}
  void DetectLODSegmentsInUse() {}
  void FillInRequiredDisplayLists() {}
  void ReallocateLODs() {}
  void DeleteCribbedLODs() {}
  void DeleteOldCribbedLODs(TGxRealizationContext*) override {}

  // Answers the slot, -1 for one beyond the last. Nothing is installed at a negative one.
  std::int32_t SetSpecialHandler(std::int32_t slot, TGxTSBodyDLSpecialHandler* handler);
  TGxTSBodyDLSpecialHandler* GetSpecialHandler(std::int32_t slot) const { return m_handlers.Get(slot); }
  const SpecialHandlerSlots<TGxTSBodyDLSpecialHandler>& SpecialHandlers() const { return m_handlers; }

 protected:
  // The step of choosing that needs no view. Lengths are fractions of the body's diagonal.
  std::int32_t EnsureLevelOfDetail(double tolerance, double maxFacetLength, std::int32_t handlerMask, bool mayFacet,
                                   bool mayWrap) {
    return EnsureForView({{tolerance, maxFacetLength, handlerMask}, mayFacet, mayWrap});
  }

 private:
  TGxTSBodyDLEntity* AddEntity(TGxDisplayList* list, const TSxENTITY& live, std::uint32_t id, std::int32_t userData,
                               TGxDLModelProxy* proxy);
  bool RunPopulateAction(TGxDisplayListItem* item, std::int32_t level);

  TGxTSBodyDLLODSet m_lods;
  TGxTSBodyDLEntityMap* m_entityMap = nullptr;
  TGxBodyDLTSplineFaceter* m_faceter = nullptr;
  bool m_refacetAtWill = true;
  VertexWeights m_vertexWeights;
  std::map<MIxENTITY, double> m_weightOf;  // the first of each vertex; a soft selection has thousands
  SpecialHandlerSlots<TGxTSBodyDLSpecialHandler> m_handlers;
};
