#pragma once

#include "framework/outlines/KWxComponentNode.h"
#include "host/framework/model/ModelObjects.h"
#include "host/graphics/values/GRxMaterial.h"

class AGxInstanceNode;
class InvalidatedFaceDataMap;
class PMxBodyNode;
class RDxPart;
class TGxGraphicsContext;
class TGxMeshGroupNode;
class TGxPrimAttrCtx;
class TGxToleranceList;

// Stands for a part document. Groups the nodes of its bodies, meshes, sketches and work features, which draw
// themselves, and says how they look: its attribute stack has a PMxPartDrawAttr from the start.
class KWTG_API PMxPartNode : public KWxComponentNode {
  RSE_CLASS(PMxPartNode)
 public:
  class Extra;

  explicit PMxPartNode(RSeRef<RDxPart> part);
  // A surrogate, which shows the part of the source as it was at an earlier feature. The hook makes its bodies from the
  // data, which it alone knows.
  PMxPartNode(RSeRef<PMxPartNode> source, const BodyDataMap& data, SetOfBodyRefs* bodies);
  explicit PMxPartNode(const RSeStream* stream) : KWxComponentNode(stream) {}

  RSeRef<RDxPart> GetPart() const;
  GRxMaterial GetFaceMaterial() const { return m_material; }
  // Changes no pixel. The colour of a part is PMxPartDrawAttr::SetPartMaterial, then Invalidate(true, Appearance).
  void SetMaterial(const GRxMaterial& material);  // of all bodies there are

  // --- Bodies: the last child that fits is the answer, empty without ------------------------------------------------
  using KWxComponentNode::GetBodyNode;
  void GetBodyNodes(std::vector<RSeRef<PMxBodyNode>>& nodes) override;
  void GetModelerBodies(std::vector<MIxBODY>& bodies) override;
  RSeRef<PMxBodyNode> GetBodyNode(MIxENTITY entity, bool) override;  // of the body that the entity belongs to
  RSeRef<PMxBodyNode> GetBodyNode(std::uint32_t id, bool) override;
  RSeRef<PMxBodyNode> GetSurrogateBodyNode(const MIxENTITY& entity);

  void GetSolidBodyNodes(std::vector<RSeRef<PMxBodyNode>>& nodes, bool otherTypes);  // the last first, as the next
  void GetSolidModelerBodies(std::vector<MIxBODY>& bodies);
  bool HasModelerBody();
  bool IsBaseFeature();  // there is nothing solid yet

  // --- Other nodes of the part --------------------------------------------------------------------------------------
  RSeRef<TGxMeshBodyNode> GetMeshBodyNode(std::uint32_t id) override;
  RSeRef<TGxMeshFeatureNode> GetMeshFeatureNode(std::uint32_t id) override;
  virtual RSeRef<TGxMeshGroupNode> GetMeshGroupNode(std::uint32_t id);
  virtual void GetMeshBodyNodes(std::vector<RSeRef<TGxMeshBodyNode>>& nodes);
  TGxScenePath GetNodeScenePath(std::uint32_t id) override;  // of a sketch or work feature
  RSeRef<AGxInstanceNode> GetEEInstanceNode();               // shows all bodies at once

  // --- For all bodies -----------------------------------------------------------------------------------------------
  void Invalidate(bool deep, std::int32_t code) override;
  void Invalidate(const InvalidatedFaceDataMap& faces);
  void DrawFaces(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);
  void DrawEdges(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);
  bool ActivatedEntitiesAreOK();
  void PrepareForProgramaticSave();
  // How fine the triangles are that a program without the modeller will find in the document, and making them. Once the
  // first is set, nothing else is saved of a body, so the second is due before each save.
  void SetMustBeSavedTolerances(const TGxToleranceList& tolerances);  // of the active bodies that there are
  void ReFacetBeforeSaving();

  // --- Rolling back: the hook does it -------------------------------------------------------------------------------
  RSeRef<PMxPartNode> GetSurrogateNode() const { return m_surrogateNode; }
  bool HasSurrogateNode() const { return m_hasSurrogate; }
  void SetSurrogateNode(const RSeRef<PMxPartNode>& surrogate);  // pairs the bodies by their ids; empty clears
  void ClearSurrogateNode();
  void SetSurrogateBodyDL(const BodyDataMap& data);
  bool CreateRollBodyNodes(RSeSegment* segment, const BodyDataMap& data, SetOfBodyRefs* bodies,
                           RSeRef<KWxComponentNode>& result) override;
  bool DeleteRollBodyNodes(bool flag) override;
  bool ApplyRollToScene(RSeSegment* segment, RSeRef<KWxComponentNode> rolled, const RSeRef<RDxNode>& model,
                        TGxScenePath path, bool flag) override;
  bool ClearRollFromScene() override;

  void AddChild(RSeRef<TGxSceneNode> child) override;  // to the surrogate too
  bool IsRoot() const override { return true; }
  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void AddToDump(CStringArray& lines) override;
  void AddToXML(TGxXMLContext* xml) const override;

 protected:
  static HookHead<Extra> c_pPartExtra;

  void SetLogicalComponentInLoad() override;

 private:
  // PMxPartNodeStorage.cpp: what older documents hold.
  static PMxBodyNode* m_pBodyNode;  // the latest that was made for an old part; may have died. Each part finds its own
  void LoadMigrate(RSeStream& stream);
  void FixPtrsMigrate(RSeMetaContext& context);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);

  GRxMaterial m_material;
  bool m_hasSurrogate = false;
  RSeRef<PMxPartNode> m_surrogateNode;
};

class KWTG_API PMxPartNode::Extra : public HookChain<PMxPartNode::Extra, PMxPartNode::c_pPartExtra> {
 public:
  virtual void BuildBodyNodes(PMxPartNode*, RSeRef<PMxPartNode> /*source*/, const BodyDataMap&, SetOfBodyRefs*) {}
  virtual void SetSurrogateBodyDL(PMxPartNode*, const BodyDataMap&) {}
  virtual void Invalidate(PMxPartNode*, const InvalidatedFaceDataMap&) {}
  virtual void AddToDump(PMxPartNode*, CStringArray&) {}
  virtual bool CreateRollBodyNodes(PMxPartNode*, RSeSegment*, const BodyDataMap&, SetOfBodyRefs*,
                                   RSeRef<KWxComponentNode>&) {
    return false;
  }
  virtual bool DeleteRollBodyNodes(PMxPartNode*, bool) { return false; }
  virtual bool ApplyRollToScene(PMxPartNode*, RSeSegment*, RSeRef<KWxComponentNode>, const RSeRef<RDxNode>&,
                                TGxScenePath, bool) {
    return false;
  }
  virtual bool ClearRollFromScene(PMxPartNode*) { return false; }
  virtual bool IsTessaly() const { return false; }
};
