#pragma once

#include "bodydl/engine/BodyDLOperations.h"
#include "bodydl/tspline/TGxBodyDLTSplineFaceter.h"
#include "bodydl/tspline/TGxTSBodyDLBuilder.h"
#include "bodydl/tspline/TGxTSBodyDLEntity.h"
#include "bodydl/tspline/TGxTSBodyDLRenderer.h"

class CStringArray;
class TGxXMLContext;

// How a T-spline body is shown: an entity for each face, edge and vertex, with as many levels of detail as views ask
// for. Nodes embed one, fill it from the body and draw it. Never stored.
class KWTG_API TGxTSBodyDisplayList : public RSeVMeta, public BodyDLOperations<TGxTSBodyDisplayList> {
  RSE_CLASS(TGxTSBodyDisplayList)
 public:
  explicit TGxTSBodyDisplayList(bool faceterMode = false);
  explicit TGxTSBodyDisplayList(const RSeStream* stream);
  TGxTSBodyDisplayList(const TGxTSBodyDisplayList&) = delete;
  ~TGxTSBodyDisplayList() override;

  TGxTSBodyDLBuilder* GetBuilder() { return &m_builder; }
  BBox GetBoundingBox() const { return m_builder.GetIndexedBox(); }

  // --- Content: as in the builder -----------------------------------------------------------------------------------
  // The first body is only noted; another one empties the list.
  void SetBody(const TSxBODY& body);
  const TSxBODY& GetBody() const { return m_body; }

  void AddFace(const TSxENTITY& face, TGxDLModelProxy* proxy, std::int32_t userData, bool needsTexture) {
    m_builder.AddFace(face, proxy, userData, needsTexture);
  }
  void AddEdge(const TSxEDGE& edge, TGxDLModelProxy* proxy, std::int32_t userData, bool isFaceted) {
    m_builder.AddEdge(edge, proxy, userData, isFaceted);
  }
  void AddVertex(const TSxVERTEX& vertex, TGxDLModelProxy* proxy, std::int32_t userData, bool isFaceted) {
    m_builder.AddVertex(vertex, proxy, userData, isFaceted);
  }
  void DeleteFace(const TSxENTITY& face) { m_builder.DeleteFace(face); }
  void DeleteEdge(const TSxENTITY& edge) { m_builder.DeleteEdge(edge); }
  void DeleteVertex(const TSxENTITY& vertex) { m_builder.DeleteVertex(vertex); }
  void ClearAll() { m_builder.ClearAll(); }
  TGxTSBodyDLEntity* GetEntityItem(const TSxENTITY& entity) const { return m_builder.GetEntityItem(entity); }

  // --- Drawing and picking: as in renderer and selector -------------------------------------------------------------
  void Draw(std::int32_t mask, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, GRxSlicerCapper* capper) {
    m_renderer.Draw(mask, graphics, attributes, capper);
  }
  bool DrawFace(const TSxENTITY& face, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);
  bool DrawEdge(const TSxENTITY& edge, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);
  bool DrawSilhouettes(const TSxENTITY& face, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);

  void Select(TGxSelectionContextBase* selection, TGxDisplayListSelector* selector) {
    m_selector.Select(selection, selector);
  }
  bool Qualify(const TSxENTITY& entity, TGxDLSelectionContext* selection, OlGePoint3d& hit) {
    return m_selector.Qualify(entity, selection, hit);
  }

  // --- Levels of detail: as in the builder --------------------------------------------------------------------------
  bool GetRefacetAtWill() const { return m_builder.GetRefacetAtWill(); }
  void SetRefacetAtWill(bool refacet) { m_builder.SetRefacetAtWill(refacet); }

  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;
  virtual void AddToDump(CStringArray& lines);
  virtual void AddToXML(TGxXMLContext* xml) const;

  // The builder's, and what holds between the parts. For tests.
  bool IsConsistent() const;

 private:
  void Wire();

  RSeOwned<TGxDisplayList> m_top;
  CRTree m_spatialDB;
  TGxTSBodyDLEntityMap m_entityMap;
  TGxBodyDLTSplineFaceter m_faceter;
  TGxTSBodyDLBuilder m_builder;
  TGxTSBodyDLRenderer m_renderer{m_builder};
  TGxTSBodyDLSelector m_selector{m_builder};
  TSxBODY m_body;  // null until it is set
};
