#pragma once

#include "bodydl/engine/LastColor.h"
#include "framework/core/Observing.h"
#include "host/graphics/values/GRxColor.h"
#include "host/modeler/meshes/MIxMeshUtil.h"
#include "host/runtime/RSeTransactions.h"
#include "host/scene/nodes/TGxDisplayListNode.h"

class FWxSceneDoc;
class GRxSlicerCapper;
class KWxBodyTransparencyAttr;
struct MIxFacetSelectorData;
class MIxMeshFacetSelector;
class PMxPartDrawAttr;
class RDxMeshBody;
class RDxNode;
class TGxDisplayListItem;
class TGxGraphicsContext;
class TGxMeshFeatureNode;
class TGxMeshSelectData;

// What a mesh that is cut needs beside the capper.
struct TGxMeshSlicerCapperContext {
  KWxBodyTransparencyAttr* transparency = nullptr;  // may be null
  GRxColor edgeColor{0, 0, 0, 1};
};

// Shows one mesh body, below the node of its feature. The application fills it with indexed meshes, and gives it a
// second list with the edges.
class KWTG_API TGxMeshBodyNode : public Observing<TGxMeshBodyNode, TGxDisplayListNode> {
  RSE_CLASS(TGxMeshBodyNode)
 public:
  class Extra;

  TGxMeshBodyNode();
  TGxMeshBodyNode(RSeRef<TGxMeshFeatureNode> parent, RSeRef<RDxMeshBody> body);  // adds itself to the parent
  explicit TGxMeshBodyNode(const RSeStream* stream);
  TGxMeshBodyNode(const TGxMeshBodyNode&) = delete;
  TGxMeshBodyNode& operator=(const TGxMeshBodyNode&) = delete;
  ~TGxMeshBodyNode() override;

  static RSeRef<TGxMeshBodyNode> BuildSceneNode(RSeRef<TGxMeshFeatureNode> parent, RSeRef<RDxMeshBody> body,
                                                FWxSceneDoc* document, bool flag);

  // --- What it shows; none of these tells a view ---------------------------------------------------------------------
  RSeRef<TGxMeshFeatureNode> GetParent() const { return m_parent; }
  void SetParent(RSeRef<TGxMeshFeatureNode> parent) { m_parent = parent; }
  RSeRef<RDxMeshBody> GetMeshBody() const;
  void SetMeshBody(RSeRef<RDxMeshBody> body);  // only of a migrated node that has none

  // With the index of one of the group node's texture images; negative: none.
  void Add(RSeRef<TGxDisplayListItem> item, std::int32_t textureImage);
  bool HasDifferentFacetColor() const;

  // Drawn with the whole mesh; lines that shall show on a cut one too are items of the display list. This list goes
  // with the node, which does not store it: so it should be transient. May be empty. The former list is the caller's,
  // who may put it back.
  RSeRef<TGxDisplayList> GetEdgeDL() const { return m_edges; }
  void SetEdgeDL(RSeRef<TGxDisplayList> edges) { m_edges.Exchange(edges); }
  bool IgnoreEdge() const { return TestSceneFlag(c_ignoresEdges); }
  void IgnoreEdge(bool ignore) { SetSceneFlag(c_ignoresEdges, ignore); }

  // On from the start. A section of priority 2000 cuts the mesh also when it is off.
  bool GetAllowSlicing() const { return m_allowsSlicing; }
  void SetAllowSlicing(bool allow) { m_allowsSlicing = allow; }

  using Observing::IsVisible;
  bool IsVisible() const;  // as the user chose
  void SetVisible(bool visible, RDxNode* model);

  // --- Of old documents ----------------------------------------------------------------------------------------------
  bool IsSceneMigrated() const { return TestSceneFlag(c_isSceneMigrated); }
  void SceneMigrated(bool migrated = true) { SetSceneFlag(c_isSceneMigrated, migrated); }
  bool HasDuplicateVerticesRemoved() const { return TestSceneFlag(c_hasNoDuplicates); }
  void DuplicateVerticesRemoved(bool removed) { SetSceneFlag(c_hasNoDuplicates, removed); }
  bool ForceMigrateLoadDCNode() const;  // has the model of a migrated node loaded; false when there was no need

  // --- Picking triangles, along a ray in the node's frame (TGxMeshSelectData.h) --------------------------------------
  bool GetHitMeshIndice(const OlGePoint3d& from, const OlGeVector3d& direction, std::vector<std::uint32_t>& triangles);
  bool GetSelectedMeshIndex(const OlGePoint3d& from, const OlGeVector3d& direction, std::uint32_t& triangle);
  bool GetSelectedMeshIndice(const MIxFacetSelectorData& brush, const OlGePoint3d& from, const OlGeVector3d& direction,
                             std::vector<std::uint32_t>& triangles);  // false only without a selector
  bool FittingMeshGeometry(MIxMesh::MeshFittingType type, const std::vector<std::uint32_t>& seeds,
                           const OlGePoint3d& point, double tolerance, MIxMeshFittingData& fit);
  void SetSelectData(TGxMeshSelectData* data);  // for the hook; takes it over

  // --- As a scene node -----------------------------------------------------------------------------------------------
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override { return OnBoundingBox(context, nullptr); }
  void Compile(TGxCompileContext* context) override;
  std::uint32_t GetNodeId() const override;
  void SetNodeId(std::uint32_t id) override { m_nodeId = id; }
  bool Has2DComponent() const override { return false; }
  const std::type_info& GetTypeId() const override { return typeid(TGxMeshBodyNode); }
  void OnTerminate() override;
  void RealizeNode(TGxRealizationContext* context) override;
  ENodeType NodeType() const override { return MeshBody; }
  bool GetOnlyVisibleInEditTarget() const override { return false; }
  void OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes) override;

  virtual void CtorInit();
  virtual MIxMeshFacetSelector* CreateFacetSelector();  // the caller owns it; may be null

  // The triangles alone, as they were last coloured; cut and closed when both of the last two are given.
  void Draw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, GRxSlicerCapper* capper,
            TGxMeshSlicerCapperContext* cut);

 private:
  friend Observing;
  static HookHead<Extra> c_pMeshGraphicsExtra;
  static constexpr HookHead<Extra>& c_pExtra = c_pMeshGraphicsExtra;
  static constexpr std::uint32_t c_isSceneMigrated = 0x4, c_hasNoDuplicates = 0x10, c_ignoresEdges = 0x20;

  RSeRef<RDxMeshBody> Model() const { return m_body; }
  TGxMeshSelectData* SelectData();  // null when the hook makes none
  TGxMeshSelectData* Selecting();   // the same with its selector ready; null without one

  void BindColors(TGxDisplayList& list, PMxPartDrawAttr* look);
  bool IsColoredAsFeature(PMxPartDrawAttr* look) const;
  void SetTextures(TGxDisplayList& list);
  void SetTexture(TGxDisplayListItem& item, std::int32_t imageIndex);  // none without an image of that index
  std::int32_t TextureOf(std::int32_t imageIndex);
  void ReleaseTextures();
  void DrawWhole(TGxRenderContext& context, TGxPrimAttrCtx* attributes);

  void LoadMigrate(RSeStream& stream);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);

  RSeRef<TGxMeshFeatureNode> m_parent;
  RSeRef<RDxMeshBody> m_body;
  RSeOwningRef<TGxDisplayList> m_edges;
  bool m_reserved = false;  // only kept
  bool m_allowsSlicing = false;
  std::uint32_t m_nodeId = 0;
  std::vector<std::int32_t> m_itemTextures;
  std::vector<std::int32_t> m_registeredTextures;  // that this node has added to the texture style
  LastColor m_lastColor;
  RSeTransactedPtr<TGxMeshSelectData> m_selectData;
};

class KWTG_API TGxMeshBodyNode::Extra
    : public HookChain<TGxMeshBodyNode::Extra, TGxMeshBodyNode::c_pMeshGraphicsExtra> {
 public:
  virtual void InitializeData(TGxMeshBodyNode*) {}  // calls SetSelectData
  virtual bool IsTessaly() const { return false; }
  virtual void SetSelector(TGxMeshBodyNode*) {}                                                    // for one pick
  virtual bool SetVisibility(TGxMeshBodyNode*, RDxNode*, bool /*visible*/, bool) { return true; }  // true: tell views
  virtual void OnInitialize(TGxMeshBodyNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(TGxMeshBodyNode*, RSeRef<RDxMeshBody>) {}
  virtual bool OnEvent(TGxMeshBodyNode*, const RSeEvent*) { return false; }
  virtual void Erased(TGxMeshBodyNode*, void*) {}
  virtual RSeRef<TGxMeshBodyNode> BuildSceneNode(RSeRef<TGxMeshFeatureNode>, RSeRef<RDxMeshBody>, FWxSceneDoc*, bool) {
    return {};
  }
  virtual MIxMeshFacetSelector* CreateFacetSelector(TGxMeshBodyNode*) { return nullptr; }
  virtual void CtorInit(TGxMeshBodyNode*, RSeRef<RDxMeshBody>) {}
};
