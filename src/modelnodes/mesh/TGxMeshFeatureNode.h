#pragma once

#include "host/framework/model/PartObjects.h"
#include "modelnodes/mesh/MeshBranchNode.h"

class FWxRenderingStyle;
class FWxSceneDoc;

// Stands above the bodies of one mesh feature, and holds their colour and texture. Its maker adds it to its parent.
class KWTG_API TGxMeshFeatureNode : public MeshBranchNode<TGxMeshFeatureNode, RDxMeshFeature, TGxMeshBodyNode> {
  RSE_CLASS(TGxMeshFeatureNode)
 public:
  class Extra;
  static constexpr std::int32_t c_noTexture = -1;

  TGxMeshFeatureNode();
  TGxMeshFeatureNode(RSeRef<TGxMeshGroupNode> parent, RSeRef<RDxMeshFeature> feature);
  explicit TGxMeshFeatureNode(const RSeStream* stream) : MeshBranchNode(stream), m_textureImageId(0) {}
  TGxMeshFeatureNode(const TGxMeshFeatureNode&) = default;
  TGxMeshFeatureNode& operator=(const TGxMeshFeatureNode&) = default;
  ~TGxMeshFeatureNode() override;

  static RSeRef<TGxMeshFeatureNode> BuildSceneNode(RSeRef<TGxMeshGroupNode> parent, FWxSceneDoc* document,
                                                   RSeRef<RDxMeshFeature> feature, bool flag);

  RSeRef<TGxMeshGroupNode> GetParent() const { return m_parent; }
  void SetParent(RSeRef<TGxMeshGroupNode> parent) { m_parent = parent; }
  RSeRef<RDxMeshFeature> GetMeshFeature() const { return m_subject; }
  void SetMeshFeature(RSeRef<RDxMeshFeature> feature) { SetModelOnce(feature); }  // only where there is none

  // "As a mesh feature" its facets give up their colours for that of the part; this takes a KWxMeshFeatureAttr on the
  // node. Otherwise the style, which may be empty, is for those that have none.
  void SetColor(RSeRef<FWxRenderingStyle> style, bool asMeshFeature);
  RSeRef<FWxRenderingStyle> GetColor(bool& asMeshFeature) const;
  bool IsStyleAsMeshFeature() const;
  bool HasDifferentFacetColor() const;  // of its first body

  // The index of one of the parent's texture images, for all its bodies.
  std::int32_t GetTextureImageId() const { return m_textureImageId; }
  void SetTextureImageId(std::int32_t index) { m_textureImageId = index; }

  void AddToXML(TGxXMLContext* xml) const override;
  ENodeType NodeType() const override { return MeshFeature; }

  virtual void GetBodyNodes(std::vector<RSeRef<TGxMeshBodyNode>>& nodes) { AppendChildren(nodes); }
  virtual RSeRef<TGxMeshBodyNode> GetBodyNode(std::uint32_t id) { return LastChildWith(id); }

 private:
  friend MeshBranchNode;
  friend Observing;
  static HookHead<Extra> c_pMeshFeatureExtra;
  static constexpr HookHead<Extra>& c_pExtra = c_pMeshFeatureExtra;

  void LoadMigrate(RSeStream& stream);

  RSeRef<TGxMeshGroupNode> m_parent;
  std::int32_t m_textureImageId = c_noTexture;
};

class KWTG_API TGxMeshFeatureNode::Extra
    : public HookChain<TGxMeshFeatureNode::Extra, TGxMeshFeatureNode::c_pMeshFeatureExtra> {
 public:
  virtual void OnInitialize(TGxMeshFeatureNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(TGxMeshFeatureNode*, RSeRef<RDxMeshFeature>) {}
  virtual RSeRef<TGxMeshFeatureNode> BuildSceneNode(RSeRef<TGxMeshGroupNode>, FWxSceneDoc*, RSeRef<RDxMeshFeature>,
                                                    bool) {
    return {};
  }
  virtual void Invalidate(TGxMeshFeatureNode*, const InvalidatedFaceDataMap&) {}
  virtual void AddToDump(TGxMeshFeatureNode*, CStringArray&) {}
  virtual bool IsTessaly() const { return false; }
  virtual bool OnEvent(TGxMeshFeatureNode*, const RSeEvent*) { return false; }
  virtual void Erased(TGxMeshFeatureNode*, void*) {}
  virtual bool SetVisibility(TGxMeshFeatureNode*, RDxNode*, bool /*visible*/, bool) {
    return true;
  }                                                                      // true: tell views
  virtual void CtorInit(TGxMeshFeatureNode*, RSeRef<RDxMeshFeature>) {}  // attributes come later
};
