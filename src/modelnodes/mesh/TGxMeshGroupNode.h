#pragma once

#include "host/framework/model/PartObjects.h"
#include "host/utility/WString.h"
#include "modelnodes/mesh/MeshBranchNode.h"

class FWxSceneDoc;
class GRxImage;
class RDxComponent;
class TGxPersistentImage;

// Stands above the features of one mesh folder, and keeps the pictures that their textures are made of. Its maker adds
// it to the node of the part.
class KWTG_API TGxMeshGroupNode : public MeshBranchNode<TGxMeshGroupNode, RDxMeshFolder, TGxMeshFeatureNode> {
  RSE_CLASS(TGxMeshGroupNode)
 public:
  class Extra;

  TGxMeshGroupNode();
  TGxMeshGroupNode(RSeRef<RDxComponent> component, RSeRef<RDxMeshFolder> folder);
  explicit TGxMeshGroupNode(const RSeStream* stream) : MeshBranchNode(stream) {}
  TGxMeshGroupNode(const TGxMeshGroupNode& other);  // uses its images, as long as it has them
  TGxMeshGroupNode& operator=(const TGxMeshGroupNode& other);
  ~TGxMeshGroupNode() override;

  static RSeRef<TGxMeshGroupNode> BuildSceneNode(RSeRef<RDxComponent> component, FWxSceneDoc* document,
                                                 RSeRef<RDxMeshFolder> folder, bool flag);

  RSeRef<RDxMeshFolder> GetMeshFolder() const { return m_subject; }
  void SetMeshFolder(RSeRef<RDxMeshFolder> folder) { SetModelOnce(folder); }  // only where there is none

  // Takes the pixels of an image file into the document. Answers their index; -1 when the file cannot be read. Modes of
  // the image are not stored: set them again after loading, before the first frame.
  std::int32_t PushTextureImage(const WString& path);
  GRxImage* GetTextureImage(std::int32_t index) const;                  // null where there is none
  void SetHandleTextureImageRelease(std::int32_t index, bool handles);  // false: a texture style has it too

  void AddToXML(TGxXMLContext* xml) const override;
  ENodeType NodeType() const override { return MeshGroup; }

  virtual void GetFeatureNodes(std::vector<RSeRef<TGxMeshFeatureNode>>& nodes) { AppendChildren(nodes); }
  virtual RSeRef<TGxMeshFeatureNode> GetFeatureNode(std::uint32_t id) { return LastChildWith(id); }

 private:
  friend MeshBranchNode;
  friend Observing;
  static HookHead<Extra> c_pMeshGroupExtra;
  static constexpr HookHead<Extra>& c_pExtra = c_pMeshGroupExtra;

  TGxPersistentImage* FilledImageAt(std::int32_t index) const;

  void LoadMigrate(RSeStream& stream);
  void FixPtrs(RSeMetaContext&) { m_ownImages = {m_images.begin(), m_images.end()}; }
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  UTxResult Clone(TGxMeshGroupNode* target, RSeCloneCommander* commander);

  std::vector<RSeRef<TGxPersistentImage>> m_images;
  std::vector<RSeOwningRef<TGxPersistentImage>> m_ownImages;  // made, loaded or cloned by this node
};

class KWTG_API TGxMeshGroupNode::Extra
    : public HookChain<TGxMeshGroupNode::Extra, TGxMeshGroupNode::c_pMeshGroupExtra> {
 public:
  virtual void OnInitialize(TGxMeshGroupNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(TGxMeshGroupNode*, RSeRef<RDxMeshFolder>) {}
  virtual RSeRef<TGxMeshGroupNode> BuildSceneNode(RSeRef<RDxComponent>, FWxSceneDoc*, RSeRef<RDxMeshFolder>, bool) {
    return {};
  }
  virtual void Invalidate(TGxMeshGroupNode*, const InvalidatedFaceDataMap&) {}
  virtual void AddToDump(TGxMeshGroupNode*, CStringArray&) {}
  virtual bool IsTessaly() const { return false; }
  virtual bool OnEvent(TGxMeshGroupNode*, const RSeEvent*) { return false; }
  virtual void Erased(TGxMeshGroupNode*, void*) {}
  virtual bool SetVisibility(TGxMeshGroupNode*, RDxNode*, bool /*visible*/, bool) { return true; }  // true: tell views
  virtual void CtorInit(TGxMeshGroupNode*, RSeRef<RDxMeshFolder>) {}  // attributes come later
};
