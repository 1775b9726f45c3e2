#pragma once

#include "bodydl/engine/BodyDLOperations.h"
#include "bodydl/solid/TGxBodyDLBuilder.h"
#include "bodydl/solid/TGxBodyDLEntityMap.h"
#include "bodydl/solid/TGxBodyDLFaceter.h"
#include "bodydl/solid/TGxBodyDLRenderer.h"
#include "bodydl/solid/TGxBodyDLSelector.h"
#include "host/runtime/RSeNotifier.h"

class FBxLayerStyle;
class TGxXMLContext;

// How a solid body is shown: an entity for each face, edge and vertex, with as many levels of detail as views ask for.
// Nodes embed one, fill it from the body and draw it. All parts are wired from the start; after loading the entities
// are passive until the list is activated.
class KWTG_API TGxBodyDisplayList : public RSeVMeta, public BodyDLOperations<TGxBodyDisplayList> {
  RSE_CLASS(TGxBodyDisplayList)
 public:
  TGxBodyDisplayList();
  explicit TGxBodyDisplayList(const RSeStream* stream);
  TGxBodyDisplayList(const TGxBodyDisplayList&) = delete;
  ~TGxBodyDisplayList() override;

  TGxBodyDLBuilder* GetBuilder() { return &m_builder; }
  BBox GetBoundingBox() const { return m_builder.GetIndexedBox(); }

  // --- Content: as in the builder -----------------------------------------------------------------------------------
  // Entities may come before their body: the first one, also after ClearAll, is only noted. Any other begins a new
  // content: what was there for the former, loaded or copied goes. Without one, now or before, everything stays.
  void SetBody(const MIxBODY& body);
  const MIxBODY& GetBody() const { return m_body; }

  void AddFace(const MIxFACE& face, TGxDLModelProxy* proxy, std::int32_t userData, bool needsTexture) {
    m_builder.AddFace(face, proxy, userData, needsTexture);
  }
  void AddEdge(const MIxEDGE& edge, TGxDLModelProxy* proxy, std::int32_t userData, bool isFaceted) {
    m_builder.AddEdge(edge, proxy, userData, isFaceted);
  }
  void AddVertex(const MIxVERTEX& vertex, TGxDLModelProxy* proxy, std::int32_t userData, bool isFaceted) {
    m_builder.AddVertex(vertex, proxy, userData, isFaceted);
  }
  void DeleteFace(const MIxFACE& face, bool keepSlot) { m_builder.DeleteFace(face, keepSlot); }
  void DeleteEdge(const MIxEDGE& edge, bool keepSlot) { m_builder.DeleteEdge(edge, keepSlot); }
  void DeleteVertex(const MIxVERTEX& vertex, bool keepSlot) { m_builder.DeleteVertex(vertex, keepSlot); }
  void ClearAll();
  void InvalidateEntity(const MIxDualCurrency& identity) { m_builder.InvalidateEntity(identity); }

  bool Activate(const RSeRef<MIxPartition>& partition) { return m_builder.Activate(partition); }
  bool ActivatePreR6(const MIxBODY& body) { return m_builder.ActivatePreR6(body); }
  bool Passivate(const RSeRef<MIxPartition>& partition) { return m_builder.Passivate(partition); }

  TGxBodyDLEntity* GetEntityItem(const MIxDualCurrency& identity) const { return m_builder.GetEntityItem(identity); }
  bool GetDLEntities(std::uint32_t bodyId, std::vector<TGxBodyDLEntity*>& entities) const {
    return m_builder.GetDLEntities(bodyId, entities);
  }

  // --- Looks --------------------------------------------------------------------------------------------------------
  using BodyDLOperations::GetAttributes;
  SmartPtr<TGxPrimAttrStack> GetAttributes(const MIxENTITY& entity, bool create) {
    return m_builder.GetAttributes(entity, create);
  }
  void SetFaceLayer(const RSeRef<FBxLayerStyle>& layer, std::int32_t priority);

  // --- Drawing and picking: as in renderer and selector -------------------------------------------------------------
  void Draw(std::int32_t mask, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, GRxSlicerCapper* capper) {
    m_renderer.Draw(mask, graphics, attributes, capper);
  }
  bool DrawFace(const MIxDualCurrency& face, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);
  bool DrawEdge(const MIxDualCurrency& edge, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);
  bool DrawSilhouettes(const MIxDualCurrency& face, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);
  bool Draw(const MIxDualCurrency& identity, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes,
            std::int32_t mode, bool populateItself = false) {
    return m_renderer.Draw(identity, graphics, attributes, mode, populateItself);
  }
  bool Draw(std::span<const MIxDualCurrency> identities, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes,
            std::int32_t mode = 0) {
    return m_renderer.Draw(identities, graphics, attributes, mode);
  }
  void EnableCulling(bool enable) { m_spatialDB.EnableCulling(enable); }

  void Select(TGxSelectionContextBase* selection, TGxDisplayListSelector* selector) {
    m_selector.Select(selection, selector);
  }
  bool Qualify(const MIxENTITY& entity, TGxDLSelectionContext* selection, OlGePoint3d& hit) {
    return m_selector.Qualify(entity, selection, hit);
  }

  // --- Levels of detail: as in the builder --------------------------------------------------------------------------
  bool GetRefacetAtWill() const { return m_builder.GetRefacetAtWill(); }
  void SetRefacetAtWill(bool refacet) { m_builder.SetRefacetAtWill(refacet); }
  void DeleteCribbedLODs() { m_builder.DeleteCribbedLODs(); }
  bool GetFixIncompleteLODs() const { return m_builder.GetFixIncompleteLODs(); }
  void GetMustBeSavedTolerances(TGxToleranceList& tolerances) const { m_builder.GetTolerancesToBeSaved(tolerances); }
  void SetMustBeSavedTolerances(const TGxToleranceList& tolerances) {
    if (m_builder.IsActive()) m_builder.SetTolerancesToBeSaved(tolerances);  // else nobody could fill them
  }
  void FillInRequiredDisplayLists();
  void FillForGood();  // the same for a node that never asks the modeller again: some level at least

  // The level that a cut body is capped at.
  static std::int32_t ChooseCappingLevel(TGxBodyDLBuilder& builder, TGxGraphicsContext* graphics);
  // Leaves the caps of the level that is shown in the buffers of the capper context, cut as its slicer capper says.
  // Several threads may do that at once, each for another body.
  static void CollectCaps(TGxRealizationContext* realization, TGxBodyDLBuilder& builder, TGxGraphicsContext* graphics,
                          TGxPrimAttrCtx* attributes, std::int32_t mask);

  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;
  virtual void AddToDump(CStringArray& lines);
  virtual void AddToXML(TGxXMLContext* xml) const;

  // The builder's, and what holds between the parts. For tests.
  bool IsConsistent() const;

 private:
  void Wire();
  void ObserveSaving();  // while levels have segments of their own
  void LoadMigrate(RSeStream& stream);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);

  RSeOwned<TGxDisplayList> m_top;
  CRTree m_spatialDB;
  TGxBodyDLEntityMap m_entityMap;
  TGxBodyDLSolidFaceter m_faceter;
  TGxBodyDLBuilder m_builder;
  TGxBodyDLRenderer m_renderer{m_builder};
  TGxBodyDLSelector m_selector{m_builder};
  MIxBODY m_body;                                // null until it is set
  bool m_isFilled = false;                       // for m_body, or for a former one: loaded or copied
  std::unique_ptr<RSeObjectObserver> m_preSave;  // may be null
};
