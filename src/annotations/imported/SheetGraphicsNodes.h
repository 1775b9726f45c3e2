#pragma once

#include "annotations/imported/ImportedNode.h"
#include "host/framework/model/DrawingObjects.h"

// The marks of a weld along an edge.
class KWTG_API DLxAnnoWeldInstanceNode : public ImportedNode<DLxAnnoWeldInstanceNode, DLxAnnoWeldInstance> {
  RSE_CLASS(DLxAnnoWeldInstanceNode)
 public:
  class Extra;

  explicit DLxAnnoWeldInstanceNode(RSeRef<DLxAnnoWeldInstance> weld);
  explicit DLxAnnoWeldInstanceNode(const RSeStream* stream) : ImportedNode(stream) {}
  ~DLxAnnoWeldInstanceNode() override;

  RSeRef<DLxAnnoWeldInstance> GetLogical() const { return m_logical; }
  void SetVisibility(bool visible) { m_bVisibility = visible; }  // tells nobody; hidden, it still has its box

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;  // empty without a context
  void AddToXML(TGxXMLContext* xml) const override;
  void OnInitialize(RSeRef<RSeIDed> model) override;
  void OnTerminate() override;

 private:
  static HookHead<Extra> c_pExtra;

  UTxResult PostClone(DLxAnnoWeldInstanceNode* source, RSeCloneCommander* commander);

  bool m_bVisibility = false;
};

class KWTG_API DLxAnnoWeldInstanceNode::Extra : public HookChain<Extra, c_pExtra, true> {
 public:
  using HookChain::HookChain;

  virtual void OnInitialize(DLxAnnoWeldInstanceNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(DLxAnnoWeldInstanceNode*) {}
  virtual bool IsTessaly() const { return false; }
  virtual WString GetOnk(RSeRef<DLxAnnoWeldInstance>) { return {}; }  // the object's name key
};

// Graphics that were captured for a sheet. Drawn in every pass.
class KWTG_API DLxCapturedGraphicsNode : public TGxSpatialDLNode {
  RSE_CLASS(DLxCapturedGraphicsNode)
 public:
  class Extra;

  explicit DLxCapturedGraphicsNode(RSeRef<DLxSheetInstance> sheet);
  explicit DLxCapturedGraphicsNode(const RSeStream* stream) : TGxSpatialDLNode(stream) {}
  ~DLxCapturedGraphicsNode() override;

  RSeRef<DLxSheetInstance> SheetInstance() const { return m_sheetInstance; }
  RSeRef<RSeIDed> Logical() const { return m_sheetInstance; }

  void Render(TGxRenderContext* context) override;
  const std::type_info& GetTypeId() const override { return typeid(DLxCapturedGraphicsNode); }
  void OnInitialize(RSeRef<RSeIDed> model) override;
  void OnTerminate() override;
  void OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) override;

 private:
  static HookHead<Extra> c_pExtra;

  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult PostClone(DLxCapturedGraphicsNode* source, RSeCloneCommander* commander);

  RSeRef<DLxSheetInstance> m_sheetInstance;
};

class KWTG_API DLxCapturedGraphicsNode::Extra : public HookChain<Extra, c_pExtra, true> {
 public:
  using HookChain::HookChain;

  virtual void SetSelector(DLxCapturedGraphicsNode*) {}  // may come several times for one node
  virtual void OnInitialize(DLxCapturedGraphicsNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(DLxCapturedGraphicsNode*) {}
  virtual void AddToScene(DLxCapturedGraphicsNode*, RSeRef<RSeIDed>) {}
  virtual bool IsTessaly() const { return false; }
};
