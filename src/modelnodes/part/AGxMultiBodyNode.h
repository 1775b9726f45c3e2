#pragma once

#include "bodydl/solid/TGxBodyDisplayList.h"
#include "framework/core/Hook.h"
#include "framework/core/Observing.h"
#include "host/framework/styles/FBx.h"
#include "host/scene/nodes/TGxSceneNode.h"
#include "modelnodes/body/BodyAnalyses.h"
#include "modelnodes/body/PMxBodyNodeUtil.h"

#include <map>
#include <vector>

class EExCollector;
class EExRef;
class PMxPartNode;
struct BodyLook;

// Shows the bodies that a collector has gathered of a part, all in one display list, in the colours of construction
// geometry. Stands in the group that an AGxInstanceNode places in the part. The application gives it its partition and
// its bodies; the hook fills the list when the node is first drawn or bounded, and again after each Rebuild.
//
// A loaded node is passive and draws what was stored, until somebody needs the modeller and activates it.
class KWTG_API AGxMultiBodyNode : public Observing<AGxMultiBodyNode, TGxSceneNode> {
  RSE_CLASS(AGxMultiBodyNode)
 public:
  class Extra;
  using FaceMatAndEdgeCol = ::FaceMatAndEdgeCol;

  AGxMultiBodyNode(RSeRef<PMxPartNode> part, RSeRef<EExCollector> collector);
  explicit AGxMultiBodyNode(const RSeStream* stream) : Observing(stream), m_bodyDL(stream) {}

  // --- What it shows ------------------------------------------------------------------------------------------------
  RSeRef<EExCollector> GetCollector() const { return m_collector; }
  RSeRef<PMxPartNode> GetPartNode() const { return m_partNode; }
  RSeRef<MIxPartition> GetPartition() const { return m_partition; }
  void SetPartition(const RSeRef<MIxPartition>& partition) { m_partition = partition; }  // before the first body
  TGxBodyDisplayList* GetBodyDL() { return &m_bodyDL; }

  FBx::BodyUse GetUse() const { return static_cast<FBx::BodyUse>(m_flags & c_use); }
  void SetUse(FBx::BodyUse use) { m_flags = static_cast<std::uint8_t>((m_flags & ~c_use) | (use & c_use)); }
  // Surfaces, as it starts with, always show their edges and are never capped.
  FBx::BodyType GetType() const { return static_cast<FBx::BodyType>((m_flags & c_type) >> 1); }
  void SetType(FBx::BodyType type) { m_flags = static_cast<std::uint8_t>((m_flags & ~c_type) | (type << 1 & c_type)); }

  // Its bodies, each with the collector's reference to it, which stays the collector's. None of these changes the list.
  void InsertEERef(MIxBODY body, EExRef* reference);  // a body that is there keeps its own
  void GetEERef(MIxBODY body, EExRef*& reference) const;
  void GetAllEERefs(std::vector<EExRef*>& references) const;  // appends
  void RemoveEERef(MIxBODY body, void (*release)(EExRef*));
  void RemoveAllEERefs(void (*release)(EExRef*));  // tells the hook of each body first

  // --- Entities -----------------------------------------------------------------------------------------------------
  bool IsActive() const { return m_isActive; }
  void Activate();
  MIxENTITY Activate(const MIxDualCurrency& identity);  // activates the node too; null for what the partition has not
  MIxFACE ActivateFace(const MIxDualCurrency& face) { return Activate(face); }
  MIxEDGE ActivateEdge(const MIxDualCurrency& edge) { return Activate(edge); }
  bool ActivatedEntitiesAreOK() { return !m_isActive || m_bodyDL.GetBuilder()->EntityTypesAreOK(); }

  // --- Changes ------------------------------------------------------------------------------------------------------
  bool IsDisplayListValid() const { return m_isDisplayListValid; }
  void PopulateBodyDL();  // only while the node is active and its list is not valid
  void PopulateBodyDL(MIxBODY body);
  void Invalidate(bool deep, std::int32_t code) override;

  // The hook colours these anew. Whoever calls tells the scene.
  void InvalidateAppearance(const std::vector<MIxFACE>& faces);
  void InvalidateAppearance(const std::vector<MIxBODY>& bodies);
  void InvalidateAppearance(const std::vector<MIxEDGE>& edges);

  void ReFacetBeforeSaving();
  void PrepareForProgramaticSave();
  void SetMustBeSavedTolerances(const TGxToleranceList& tolerances) { m_bodyDL.SetMustBeSavedTolerances(tolerances); }

  // --- Looks --------------------------------------------------------------------------------------------------------
  using Observing::IsVisible;
  bool IsVisible() const;
  void SetVisible();
  void SetInvisible();
  bool IsOpaque() const;
  void SetOpaque(bool opaque);
  void SetMaterial(const GRxMaterial& material) { m_bodyDL.SetFaceMaterial(material, 0); }  // until the next draw

  // --- Drawing and picking (AGxMultiBodyNodeRender.cpp) -------------------------------------------------------------
  void Compile(TGxCompileContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;
  void DoRealization(TGxRealizationContext* context);  // into a new render list
  void _Realize(TGxRealizationContext* context);       // into the one that is open
  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;

  void DrawFaces(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) { m_bodyDL.DrawFaces(graphics, attributes); }
  void DrawEdges(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) { m_bodyDL.DrawEdges(graphics, attributes); }
  bool DrawFace(const MIxDualCurrency& face, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
    return m_bodyDL.DrawFace(face, graphics, attributes);
  }
  bool DrawEdge(const MIxDualCurrency& edge, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
    return m_bodyDL.DrawEdge(edge, graphics, attributes);
  }
  bool DrawEdges(const MIxDualCurrency& entity, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);
  bool DrawSilhouettes(const MIxDualCurrency& face, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);

  // --- As a scene node ----------------------------------------------------------------------------------------------
  std::uint8_t GetFlags() const override { return m_flags; }
  const std::type_info& GetTypeId() const override { return typeid(AGxMultiBodyNode); }
  void AddToDump(CStringArray& lines) override;
  void AddToXML(TGxXMLContext* xml) const override;

 protected:
  // Steps of drawing; attributes may be null.
  std::int32_t GenerateFilter(TGxGraphicsContext* graphics, PMxPartRoleAttr* role);  // BodyDrawMask
  bool DoBlankFace(TGxGraphicsContext* graphics, PMxPartRoleAttr* role);
  FaceMatAndEdgeCol GenerateMaterial(PMxPartRoleAttr* role, PMxPartDrawAttr* draw, bool opaque);
  void BeginAnalysisHandling(TGxGraphicsContext* graphics, BodyAnalyses& analyses);
  void EndAnalysisHandling(TGxRenderContext* render, BodyAnalyses& analyses, TGxSceneSliceCapAttr* section,
                           GRxMaterial& faces);
  bool IsSCAttrChanged(TGxRealizationContext* context);

 private:
  friend Observing;
  static HookHead<Extra> c_pExtra;
  static constexpr std::uint8_t c_use = 0x1, c_type = 0x6;

  RSeRef<EExCollector> Model() const { return m_collector; }
  std::int32_t TagOf(const MIxBODY& body) const;
  MIxBODY BodyOf(std::int32_t tag) const;  // null when it is gone

  BodyLook PlainLook(const PMxCompiledBodyAttribute& inputs, TGxGraphicsContext& view);
  BodyLook LookInList(const PMxCompiledBodyAttribute& inputs, TGxGraphicsContext& view, bool isSliced);
  BodyLook LookInView(const PMxCompiledBodyAttribute& inputs, TGxGraphicsContext& view);
  // The section and the realization may be null. True when analyses were drawn too.
  bool DrawInLook(TGxRenderContext& render, const PMxCompiledBodyAttribute& inputs, BodyLook look,
                  TGxSceneSliceCapAttr* section, TGxRealizationContext* realization);

  void Save(RSeStream& stream);
  void Load(RSeStream& stream);
  void FixPtrs(RSeMetaContext& context);
  UTxResult Clone(AGxMultiBodyNode* copy, RSeCloneCommander* commander);

  RSeRef<EExCollector> m_collector;
  RSeRef<PMxPartNode> m_partNode;
  RSeRef<MIxPartition> m_partition;
  std::uint8_t m_flags = 0;  // use and type
  bool m_isActive = false;
  bool m_isDisplayListValid = false;
  TGxBodyDisplayList m_bodyDL;
  std::map<std::int32_t, RSeRef<EExRef>> m_bodies;  // by their tags in the partition
};

// What the application does for its multi-body nodes.
class KWTG_API AGxMultiBodyNode::Extra : public HookChain<AGxMultiBodyNode::Extra, AGxMultiBodyNode::c_pExtra> {
 public:
  // Answers whether anything changed. By default visibility is what the node's AGxVisibilityAttr says.
  virtual bool SetVisibility(AGxMultiBodyNode* node, bool visible);

  virtual void ProcessFaceColorData(AGxMultiBodyNode*, MIxFACE, TGxBodyDisplayList&) {}
  virtual void ProcessEdgeColorData(AGxMultiBodyNode*, MIxEDGE, TGxBodyDisplayList&) {}

  // Adds one body to the display list. That keeps the others, so SetBody is not for it.
  virtual void PopulateBodyDL(AGxMultiBodyNode*, MIxBODY) {}
  // These three are for the application's own use.
  virtual void PopulateBodyDLFace(AGxMultiBodyNode*, MIxFACE) {}
  virtual void PopulateBodyDLEdge(AGxMultiBodyNode*, MIxEDGE) {}
  virtual void AddBody(AGxMultiBodyNode*, MIxBODY) {}
  virtual void RemoveBody(AGxMultiBodyNode*, MIxBODY) {}
  virtual void ClearDisplayList(AGxMultiBodyNode*) {}

  virtual void CtorInit(AGxMultiBodyNode*) {}
  virtual void OpacityInit(AGxMultiBodyNode*) {}

  virtual void OnInitialize(AGxMultiBodyNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(AGxMultiBodyNode*, RSeRef<EExCollector>) {}
  virtual bool OnEvent(AGxMultiBodyNode*, const RSeEvent*) { return false; }
  virtual void Erased(AGxMultiBodyNode*, void*) {}
  virtual void Select(AGxMultiBodyNode*, TGxSelectionContextBase*) {}
  virtual bool IsTessaly() const { return false; }
};
