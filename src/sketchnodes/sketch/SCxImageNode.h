#pragma once

#include "framework/core/Hook.h"
#include "framework/core/Observing.h"
#include "host/scene/nodes/TGxImageNode.h"

class FWxSceneDoc;
class RDxPicture;
class RDxPlanarSketch;
class TGxGraphicsContext;

// A picture placed in a planar sketch. It comes from a file or from an item of the document's container; without
// either the node draws nothing. The hook gives it its size, its place and its provider, which is not stored.
class KWTG_API SCxImageNode : public Observing<SCxImageNode, TGxImageNode> {
  RSE_CLASS(SCxImageNode)
 public:
  class Extra;

  SCxImageNode(RSeRef<RDxPlanarSketch> sketch, RSeRef<RDxPicture> picture);
  explicit SCxImageNode(const RSeStream* stream) : Observing(stream) {}
  ~SCxImageNode() override;

  // The hook's node for the picture; empty when it makes none.
  static RSeRef<SCxImageNode> BuildSceneNode(RSeRef<RDxPicture> picture, FWxSceneDoc* document, bool addsToScene);

  RSeRef<RDxPlanarSketch> GetSketch() const { return m_sketch; }
  RSeRef<RDxPicture> GetPicture() const { return m_picture; }
  std::uint32_t GetCntrItemID() const { return m_containerItem; }  // 0: none
  void SetCntrItem(std::uint32_t id);
  bool IsImageFile() const { return m_isImageFile; }
  void IsImageFile(bool is) { m_isImageFile = is; }

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  std::uint32_t GetNodeId() const override { return m_nodeId; }
  void SetNodeId(std::uint32_t id) override { m_nodeId = id; }
  void Invalidate(bool deep, std::int32_t code) override;
  const std::type_info& GetTypeId() const override { return typeid(SCxImageNode); }
  ENodeType NodeType() const override { return SketchImage; }
  bool GetLightingPreference() override { return true; }
  void OnSelect(TGxSelectionContextBase* context, OlGePoint3d& point) override;

 private:
  friend Observing;
  static HookHead<Extra> c_pExtra;
  RSeRef<RDxPicture> Model() const { return m_picture; }

  void LoadMigrate(RSeStream& stream);
  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  void RestorePicture();

  std::uint32_t m_containerItem = 0;
  RSeRef<RDxPlanarSketch> m_sketch;
  RSeRef<RDxPicture> m_picture;
  bool m_isImageFile = false;
  std::uint32_t m_nodeId = 0;
};

class KWTG_API SCxImageNode::Extra : public HookChain<SCxImageNode::Extra, SCxImageNode::c_pExtra> {
 public:
  virtual void OnInitialize(SCxImageNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(SCxImageNode*, RSeRef<RSeIDed>) {}
  virtual bool OnEvent(SCxImageNode*, const RSeEvent*) { return false; }
  virtual void Erased(SCxImageNode*, void*) {}
  virtual void Select(SCxImageNode*, TGxSelectionContextBase*) {}                  // before each pick
  virtual void OnSelect(SCxImageNode*, TGxSelectionContextBase*, OlGePoint3d&) {}  // it was met there, in world space
  virtual void SetCntrItem(SCxImageNode*, std::uint32_t) {}                        // also after loading
  virtual RSeRef<SCxImageNode> BuildSceneNode(RSeRef<RDxPicture>, FWxSceneDoc*, bool) { return {}; }
  virtual void Render(SCxImageNode*, TGxRenderContext*) {}  // before the picture is drawn
  virtual void BuildDisplayList(SCxImageNode*, TGxGraphicsContext*) {}
  virtual bool IsTessaly() const { return false; }
};
