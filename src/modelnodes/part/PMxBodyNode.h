#pragma once

#include "bodydl/solid/TGxBodyDisplayList.h"
#include "framework/outlines/KWxComponentNode.h"
#include "host/framework/model/ModelObjects.h"
#include "host/framework/styles/FBx.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "modelnodes/body/BodyAnalyses.h"
#include "modelnodes/part/FaceEdgeIndex.h"

class BodyCut;
class FWxRenderingStyle;
class PMxBodyOutline;
class PMxPartDrawAttr;
class PMxPartNode;
class PMxPartRoleAttr;
class RDxBody;
class TGxCompiledAttribute;
class TGxSceneSliceCapAttr;
struct BodyKind;
struct BodyLook;
struct NMxThreadData;

// Lets the identities of a body's entities turn active and passive with its node.
class KWTG_API PMxBodyNodeDualCurrencySynchronizer : public MIxDualCurrencySynchronizer {
 public:
  explicit PMxBodyNodeDualCurrencySynchronizer(PMxBodyNode* node) : m_node(node) {}
  MIxBODY Body() override;
  bool IsActive() override;
  void* BodyNode() override { return m_node; }

 private:
  PMxBodyNode* m_node;
};

// Shows one body of a part, or several that share a display list. Stands below the part's node. The hook fills the
// display list from the modeller, when the node is first drawn or bounded and again after each full invalidation.
//
// An active node holds entities of the live modeller. A loaded one is passive and draws what was stored, until somebody
// needs the modeller and activates it.
//
// In the sources:
//   PMxBodyNode.cpp         making one, what it knows, what it asks the hook
//   PMxBodyNodeEntities.cpp activation, identities, edges of faces
//   PMxBodyNodeUpdate.cpp   invalidation, visibility, overrides
//   PMxBodyNodeRealize.cpp  drawing into render lists
//   PMxBodyNodeRender.cpp   drawing at once, picking
//   PMxBodyNodeAnalyses.cpp what analyses add to both
//   PMxBodyNodeSharing.cpp  one retained drawing for many occurrences
//   PMxBodyNodeStorage.cpp  what documents hold
class KWTG_API PMxBodyNode : public Observing<PMxBodyNode, TGxSceneNode>, public ActivatableBody {
  RSE_CLASS(PMxBodyNode)
 public:
  class Extra;
  enum EBodySubType : std::int32_t { None = 0, Weldment = 1, Simulation = 2 };

  // The body of the model; `init`: the hook is asked for its id and flags.
  PMxBodyNode(RSeRef<PMxPartNode> part, RSeRef<RDxBody> body, bool init, EBodySubType subType);
  // A body that only the modeller has, shown as a construction surface.
  PMxBodyNode(RSeRef<PMxPartNode> part, const MIxBODY& modelerBody);
  PMxBodyNode(RSeRef<PMxPartNode> part, RSeRef<RDxBody> body, const MIxBODY& modelerBody);
  // These bodies in the way that the source shows its own.
  PMxBodyNode(RSeRef<PMxPartNode> part, RSeRef<PMxBodyNode> source, const std::vector<MIxBODY>& modelerBodies,
              EBodySubType subType);
  PMxBodyNode(RSeRef<PMxPartNode> part, RSeRef<PMxBodyNode> source, const MIxBODY& modelerBody, EBodySubType subType);
  explicit PMxBodyNode(const RSeStream* stream);
  PMxBodyNode(const PMxBodyNode&) = delete;
  PMxBodyNode& operator=(const PMxBodyNode&) = delete;
  ~PMxBodyNode() override;

  // --- What it shows ------------------------------------------------------------------------------------------------
  RSeRef<PMxPartNode> GetPartNode() const { return m_partNode; }
  RSeRef<RDxBody> GetBody() const { return m_body; }
  TGxBodyDisplayList* GetBodyDL() { return &m_bodyDL; }
  EBodySubType GetSubType() const { return m_subType; }

  FBx::BodyUse GetUse() const { return static_cast<FBx::BodyUse>(m_flags & c_use); }
  void SetUse(FBx::BodyUse use) { m_flags = static_cast<std::uint8_t>((m_flags & ~c_use) | (use & c_use)); }
  FBx::BodyType GetType() const { return static_cast<FBx::BodyType>((m_flags & c_type) >> 1); }
  void SetType(FBx::BodyType type) { m_flags = static_cast<std::uint8_t>((m_flags & ~c_type) | (type << 1 & c_type)); }
  void SetTypeAndCullMode(FBx::BodyType type);  // surfaces show both their sides
  bool IsConstructionSurface() const { return GetUse() == FBx::Construction && GetType() == FBx::Surface; }
  bool IsWireWeld() const { return m_subType == Weldment && GetType() == FBx::Weldment; }

#define BODY_FLAG(Name, bit)                                \
  static constexpr std::uint8_t Name##Bit() { return bit; } \
  bool Is##Name() const { return m_flags & bit; }           \
  void Set##Name##Flag(bool on) { m_flags = static_cast<std::uint8_t>(on ? m_flags | bit : m_flags & ~bit); }
  BODY_FLAG(ModelerBodyNull, 0x08)
  BODY_FLAG(MultiBody, 0x10)
  BODY_FLAG(ShrinkWrap, 0x20)
  BODY_FLAG(Q2V, 0x40)
  BODY_FLAG(RealisticPreview, 0x80)
#undef BODY_FLAG

  // --- The modeller's bodies: kept once the hook has found them -----------------------------------------------------
  const MIxBODY& GetModelerBody();
  MIxBODY GetModelerBody(std::uint32_t nodeId);  // of several; null without
  void GetModelerBodies(std::vector<MIxBODY>& bodies);
  std::uint32_t GetNodeId(const MIxBODY& body);  // 0 without

  bool Shows(const MIxBODY& body);
  bool Shows(std::uint32_t nodeId) const;

  const MIxBODY& GetStoredModelerBody() const { return m_modelerBody; }  // asks no hook, as the next
  void GetStoredModelerBodies(std::vector<MIxBODY>& bodies) const { bodies = m_modelerBodies; }
  void SetStoredModelerBody(const MIxBODY& body) { m_modelerBody = body; }
  void SetStoredModelerBodies(const std::vector<MIxBODY>& bodies) { m_modelerBodies = bodies; }

  // Of several bodies, in the order of the modeller's.
  void GetNodeIds(std::vector<std::uint32_t>& ids) const { ids = m_nodeIds; }
  void SetNodeIds(const std::vector<std::uint32_t>& ids) { m_nodeIds = ids; }
  std::int32_t GetPassivatedBodyId() const { return m_passivatedBodyId; }
  void GetPassivatedBodyId(std::vector<std::int32_t>& ids) const { ids = m_passivatedBodyIds; }

  // --- Entities -----------------------------------------------------------------------------------------------------
  bool IsActive() const override { return m_isActive; }
  void Activate() override;
  MIxENTITY Activate(const MIxDualCurrency& identity);  // activates the node too; null for what the body has not
  MIxFACE ActivateFace(const MIxDualCurrency& face) { return Activate(face); }
  MIxEDGE ActivateEdge(const MIxDualCurrency& edge) { return Activate(edge); }
  bool ActivatedEntitiesAreOK();

  MIxSynchronizedDualCurrency Currency();  // of the body
  MIxDualCurrencySynchronizer* DualCurrencySynchronizer() const { return &m_synchronizer; }

  // The edges of a face are appended, in the form that the node is in.
  void GetEdgeList(const MIxDualCurrency& face, std::vector<MIxDualCurrency>& edges);
  void GetEdgeList(const MIxDualCurrency& face, std::vector<MIxSynchronizedDualCurrency>& edges);
  void GetPassivatedEdgeList(const MIxDualCurrency& face, std::vector<MIxDualCurrency>& edges);
  FaceEdgeIndex& FaceEdges() { return m_faceEdges; }  // for the hook
  void ClearPassiveFaceEdgeMap() { m_faceEdges.Passive() = {}; }

  // Of the body with that id; false when the node does not show it.
  bool GetDLEntities(std::uint32_t nodeId, std::vector<TGxBodyDLEntity*>& entities) const;

  // --- Changes ------------------------------------------------------------------------------------------------------
  // Code Rebuild drops the display list, and the next draw has the hook fill it anew.
  void Invalidate(bool deep, std::int32_t code) override;
  // Renews only what a change of the model touched. The first list has all faces there are now. Whatever has a new
  // neighbour counts as modified.
  void Invalidate(const std::vector<MIxFACE>& all, const std::vector<MIxFACE>& deleted,
                  const std::vector<MIxFACE>& modified, const std::vector<MIxFACE>& added);
  static bool c_bColorTagChanges;  // the last such change also drops the colours that tell faces apart

  virtual void ReFacetBeforeSaving();
  virtual void PrepareForProgramaticSave();
  virtual void PopulateBodyDL();  // has the hook fill the display list
  void PopulateWhenNeeded();
  bool IsDisplayListValid() const { return m_isDisplayListValid; }
  void SetMustBeSavedTolerances(const TGxToleranceList& tolerances) { m_bodyDL.SetMustBeSavedTolerances(tolerances); }
  void GetMustBeSavedTolerances(TGxToleranceList& tolerances) const { m_bodyDL.GetMustBeSavedTolerances(tolerances); }

  bool InvalidateSharingMesh() { return m_bodyDL.GetBuilder()->DirtyCachedQVRNodeAndSourceMesh(); }
  bool UseGeometrySharing() { return m_bodyDL.GetBuilder()->HasCachedQVRNode(); }

  // --- Looks --------------------------------------------------------------------------------------------------------
  // Show and hide the body, whatever the flag: that is for the hook. Nothing for a body that a later feature has
  // consumed.
  void SetVisible(RDxNode* model, bool flag);
  void SetInvisible(RDxNode* model, bool flag);
  bool IsVisible() const;  // as the user chose
  bool IsVisible(TGxSceneContext* context) override;
  void SetOpaque(bool opaque);
  bool IsOpaque() const;

  RSeRef<FWxRenderingStyle> GetColor() const;  // of its own; empty without
  void SetColor(RSeRef<FWxRenderingStyle> style);
  // Changes no pixel: every draw puts the look of the part in its place. SetColor gives a body a colour.
  void SetMaterial(const GRxMaterial& material) { m_bodyDL.SetFaceMaterial(material, 0); }

  // The wireframe of a body that a later feature has consumed, in place of its edges.
  TGX_IS(bool, Consumed, false)
  PMxBodyOutline* GetBodyOutline() const { return m_outline.get(); }  // may be null
  void SetBodyOutline(RSeOwned<PMxBodyOutline> outline);
  virtual void PopulateBodyOutline(bool flag);
  virtual bool ShouldDrawBodyOutline() const { return IsConsumed() && !m_isSurrogate; }

  // --- Another node that stands in for this one while the part is rolled back ---------------------------------------
  RSeRef<PMxBodyNode> GetSurrogateNode() const { return m_surrogateNode; }
  bool HasSurrogateNode() const { return m_hasSurrogate; }
  void SetSurrogateNode(const RSeRef<PMxBodyNode>& surrogate);
  void ClearSurrogateNode();
  bool IsSurrogate() const { return m_isSurrogate; }
  void SetSurrogate() { m_isSurrogate = true; }
  void SetSurrogateBodyDL(const std::vector<MIxBODY>& bodies);
  void SetSurrogateBodyDL(const MIxBODY& body);

  // The node that an assembly has for the place of this one where the context stands, hidden or not; null without.
  PMxBodyNode* GetOverrideBodyNode(TGxSceneContext* context);
  // The one that shows there instead; null: this node itself.
  PMxBodyNode* ShownInstead(TGxSceneContext& context);

  // --- Drawing and picking ------------------------------------------------------------------------------------------
  void Compile(TGxCompileContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;
  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;
  std::int32_t GetDrawHints(TGxRenderContext* context) override;

  // Both draw as the context's occurrence looks, the first into a new render list, and answer the level drawn; -1 for
  // none. In a pass that only sees to the caps, the first draws nothing.
  std::int32_t DoRealization(TGxRealizationContext* context);
  std::int32_t _Realize(TGxRealizationContext* context);
  static bool IsMTRealization(TGxRealizationContext::ERealizeAction action);

  // Whether they have dealt with the action: to offer the drawing that occurrences share, or to keep a new one.
  bool ShareGeometryForDrawing(TGxRealizationContext::ERealizeAction action, TGxRealizationContext* context);
  bool ShareGeometryForModeling(TGxRealizationContext::ERealizeAction action, TGxRealizationContext* context);

  // Whether the viewer has come to see other cuts than those that a body with this box was last closed at.
  static bool IsSCAttrChanged(TGxRealizationContext* context, FBx::BodyType type, const BBox& box);

  void DrawFaces(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) { m_bodyDL.DrawFaces(graphics, attributes); }
  void DrawEdges(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);  // or the outline
  bool DrawFace(const MIxDualCurrency& face, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
    return m_bodyDL.DrawFace(face, graphics, attributes);
  }
  bool DrawEdge(const MIxDualCurrency& edge, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
    return m_bodyDL.DrawEdge(edge, graphics, attributes);
  }
  bool DrawEdges(const MIxDualCurrency& face, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);
  bool DrawSilhouettes(const MIxDualCurrency& face, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);
  bool IsSeenThrough(const TGxSceneContext& occurrence);  // what lies behind its faces shows
  // Which sides of its faces (GRxCulling) a highlight of some of them has to hide: those that the body hides, unless it
  // can be seen through and the eye stands outside its box.
  std::int32_t HiddenSidesOfHighlight(const TGxSceneContext& occurrence);

  // Threads of cylindrical and conical faces: see BodyThreads.h.
  static bool GetThreadData(std::int32_t index, const MIxFACE& face, NMxThreadData* thread, bool);
  static void ProcessThreadData(const MIxFACE& face, TGxBodyDisplayList& list);
  bool DrawThreadedFace(const MIxDualCurrency& face, const NMxThreadData* thread, TGxGraphicsContext* graphics,
                        TGxPrimAttrCtx* attributes);

  // --- As a scene node ----------------------------------------------------------------------------------------------
  std::uint32_t GetNodeId() const override { return m_nodeId; }  // of the body, within the part
  void SetNodeId(std::uint32_t id) override { m_nodeId = id; }
  void FillNodeScenePath(std::uint32_t id, TGxScenePath& path) override;
  ENodeType NodeType() const override { return Body; }
  std::int32_t SecondaryNodeType() const override;
  std::uint8_t GetFlags() const override { return m_flags; }
  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void AddToDump(CStringArray& lines) override;
  void AddToXML(TGxXMLContext* xml) const override;

  // Marks of the hook, shown in dumps.
  TGX_IS(bool, Observing, false)
  TGX_IS(bool, Destroy, false)

 protected:
  static HookHead<Extra> c_pExtra;

  virtual void SetBodyDLSpecialHandlers();

  // --- Steps of drawing; attributes may be null ---------------------------------------------------------------------
  // `other`: the override, by the compiled attribute when there is one. True when it shows in this node's place.
  bool IsOverrideBody(TGxRenderContext* render, TGxCompiledAttribute* compiled, PMxBodyNode*& other);
  void RefacetAtwill(TGxRenderContext* render, PMxPartRoleAttr* role);
  std::int32_t GenerateFilter(TGxGraphicsContext* graphics, PMxPartRoleAttr* role);  // BodyDrawMask
  bool DoBlankFace(TGxGraphicsContext* graphics, PMxPartRoleAttr* role);
  void _RealizeCappingPlanes(TGxRealizationContext* context, TGxRenderContext* render, TGxGraphicsContext* graphics,
                             bool withCapper);

  // Before and after the body is drawn. Between the two the caller pops the attributes of the faces.
  void BeginAnalysisHandling(TGxGraphicsContext* graphics, BodyAnalyses& analyses);
  void EndAnalysisHandling(TGxRenderContext* render, BodyAnalyses& analyses, TGxSceneSliceCapAttr* section,
                           GRxMaterial& faces, TGxSectionViewAttr* sectionView);
  // While a part is edited within an assembly: colours the faces that have tolerances by their state.
  void ToleranceAnalysisHandling(TGxRenderContext* render, TGxSceneSliceCapAttr*, GRxMaterial&, TGxSectionViewAttr*);

 private:
  friend Observing;
  friend class PMxBodyNodeWrapper;
  friend class PMxPartNode;  // for bodies that old parts hold inside them

  static constexpr std::uint8_t c_use = 0x1, c_type = 0x6;
  // Scene flags. Whoever counts the instances may have the node drawn.
  static constexpr std::uint32_t c_isBeingCounted = 0x80000, c_hasFewInstances = 0x40000000,
                                 c_hasManyInstances = 0x80000000;

  PMxBodyNode();
  explicit PMxBodyNode(RSeRef<PMxBodyNode> source);  // without its bodies

  RSeRef<RDxBody> Model() const { return m_body; }
  void FetchModelerBody();
  void ShowLike(const PMxBodyNode& source);
  void DropDisplayList();
  bool CanRenewFaces();  // some by themselves
  bool KnowsEdgesOf(const std::vector<MIxFACE>& faces) const;
  void RemoveFaces(const std::vector<MIxFACE>& faces);  // with their edges, as the next
  void AddFaces(const std::vector<MIxFACE>& faces);

  // PMxBodyNodeRealize.cpp
  SmartPtr<PMxCompiledBodyAttribute> GatherInputs(TGxSceneContext& context);
  SmartPtr<PMxCompiledBodyAttribute> Inputs(TGxSceneContext& context);  // as compiled, else gathered now
  BodyKind Kind() const;
  void HandOver(PMxBodyNode& other, TGxRealizationContext& context);
  void RealizeInPlace(TGxRealizationContext& context);
  void RealizeLevel(TGxRealizationContext& context);
  void RealizeWhenChanged(TGxRealizationContext& context);
  void RealizeForCaps(TGxRealizationContext& context);
  bool TakeCappingPass(TGxRealizationContext& context);  // false: this is none, the body is to be drawn
  void RealizeCappingMaterial(TGxRealizationContext& context);

  // PMxBodyNodeRender.cpp
  class DrawingSettingsKept {  // puts back what the steps of one drawing switch
   public:
    DrawingSettingsKept(PMxBodyNode& node, TGxGraphicsContext& view);
    ~DrawingSettingsKept();

   private:
    TGxBodyDisplayList& m_list;
    TGxGraphicsContext& m_view;
    AnalysisSettingsKept m_analysis;
    bool m_refacetsAtWill;
  };
  PMxBodyNode* ShownInstead(TGxSceneContext* context, TGxCompiledAttribute* compiled, PMxBodyNode*& found);
  void DrawInLook(TGxRenderContext& render, const BodyLook& look, BodyCut* cut, BodyAnalyses& analyses);
  bool RenderInLook(TGxRenderContext& render, const PMxCompiledBodyAttribute& inputs, const BodyLook& look,
                    BodyAnalyses& analyses);

  // PMxBodyNodeAnalyses.cpp
  bool HasToleranceAnalysis() const;

  // PMxBodyNodeSharing.cpp
  enum class Sharers { None, OwnLook, OneLook };  // those that look as their part does, or have one look laid over it
  Sharers SharersOf(const TGxRealizationContext& context, const PMxPartDrawAttr& look) const;
  Sharers JoinSharers(TGxRealizationContext& context, const PMxCompiledBodyAttribute& inputs);
  Sharers JoinSharersAsDrawn(TGxRealizationContext& context);
  void DetectInstancing(TGxRealizationContext& context);

  // PMxBodyNodeStorage.cpp
  void PassivateIds();
  void Save(RSeStream& stream);
  void Load(RSeStream& stream);
  void FixPtrs(RSeMetaContext& context);
  void SeedPtrs(RSeAddrMap& map, std::uint32_t count);
  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult Clone(PMxBodyNode* target, RSeCloneCommander* commander);
  UTxResult PostClone(PMxBodyNode* source, RSeCloneCommander* commander);

  RSeRef<PMxPartNode> m_partNode;
  std::uint32_t m_nodeId = 0;
  std::uint8_t m_flags = 0;  // use, type and the five flags above
  RSeRef<RDxBody> m_body;
  TGxBodyDisplayList m_bodyDL;
  FaceEdgeIndex m_faceEdges;
  EBodySubType m_subType = None;
  std::int32_t m_passivatedBodyId = -1;
  std::vector<std::int32_t> m_passivatedBodyIds;  // this and the ids: of several bodies
  std::vector<std::uint32_t> m_nodeIds;
  RSeOwned<PMxBodyOutline> m_outline;

  MIxBODY m_modelerBody;  // null until it is needed
  std::vector<MIxBODY> m_modelerBodies;
  bool m_isActive = false;
  bool m_isDisplayListValid = false;
  bool m_hasSurrogate = false;
  bool m_isSurrogate = false;
  RSeRef<PMxBodyNode> m_surrogateNode;
  mutable PMxBodyNodeDualCurrencySynchronizer m_synchronizer{this};
};

// What the application does for its body nodes. A hook that shall serve them hands `true` to the constructor.
class KWTG_API PMxBodyNode::Extra : public HookChain<PMxBodyNode::Extra, PMxBodyNode::c_pExtra, true> {
 public:
  explicit Extra(bool force) : HookChain(force) {}

  // Both answer whether anything changed. By default visibility is what the node's user visibility attribute says.
  virtual bool SetVisibility(PMxBodyNode* node, RDxNode* model, bool visible, bool flag);
  virtual bool SetOpaque(PMxBodyNode*, bool /*opaque*/) { return false; }

  // Finds the modeller's body and stores it in the node (SetStoredModelerBody, or …Bodies for several).
  virtual void GetModelerBody(PMxBodyNode*, RSeRef<RDxBody>) {}

  // A step of filling, for the application's own use.
  virtual void ProcessFaceColorData(PMxBodyNode*, const MIxFACE&, TGxBodyDisplayList&) {}

  // Fill the display list from the modeller: all of it, in place of what it holds, or one face or edge after a change.
  // Without the modeller the first leaves it as it is. The last one fills the node's FaceEdges.
  virtual void PopulateBodyDL(PMxBodyNode*) {}
  virtual void PopulateBodyDLFace(PMxBodyNode*, const MIxFACE&) {}
  virtual void PopulateBodyDLEdge(PMxBodyNode*, const MIxEDGE&) {}
  virtual void PopulateFaceEdgeMap(PMxBodyNode*, const MIxFACE&) {}

  // Further steps of filling.
  virtual void ClearDecalCache() {}
  virtual TGxDLModelProxy* MakeFaceProxy(PMxBodyNode*, const MIxFACE&) { return nullptr; }

  virtual void CtorInit(PMxBodyNode*, RSeRef<RDxBody>) {}  // a node is being made for a body: what id and flags has it?
  virtual void OnInitialize(PMxBodyNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(PMxBodyNode*, RSeRef<RDxBody>) {}
  virtual bool OnEvent(PMxBodyNode*, const RSeEvent*) { return false; }
  virtual void Erased(PMxBodyNode*, void*) {}

  virtual void Select(PMxBodyNode*, TGxSelectionContextBase*) {}
  virtual bool IsTessaly() const { return false; }
  virtual std::uint32_t GetNodeId(RSeRef<RDxBody>) { return 0; }        // of a copy
  virtual bool GetEditTargetScenePath(TGxScenePath&) { return false; }  // while a part is edited in place
  virtual void OpacityInit(PMxBodyNode*) {}  // a construction surface is being made: is it opaque?
  virtual void PopulateBodyOutline(PMxBodyNode*, bool /*flag*/) {}

 protected:
  Extra() : HookChain(Aside()) {}  // serves nobody
};
