#pragma once

#include "framework/core/Hook.h"
#include "host/framework/model/EmblemObjects.h"
#include "host/scene/nodes/TGxDisplayListNode.h"

class RSeEvent;

// Shows one symbol, dimension, note or table, in front of all else on a sheet. The hook fills its display list.
class KWTG_API DUxEmblemNode : public TGxDisplayListNode {
  RSE_CLASS(DUxEmblemNode)
 public:
  class Extra;

  DUxEmblemNode() = default;
  explicit DUxEmblemNode(RSeRef<DUxEmblem> emblem);
  explicit DUxEmblemNode(const RSeStream* stream) : TGxDisplayListNode(stream) {}
  ~DUxEmblemNode() override;

  RSeRef<DUxEmblem> Logical() const { return m_emblem; }
  RSeRef<DUxEmblem> GetEmblem() const { return m_emblem; }
  void SetEmblem(RSeRef<DUxEmblem> emblem) { m_emblem = emblem; }  // does not initialise the node again
  bool GetVisibility() const { return m_isVisible; }               // hidden, it keeps its box
  void SetVisibility(bool visible);
  void ReplaceDisplayList(RSeRef<TGxDisplayList> list);  // takes it over and destroys the former; tells nobody

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  void AddToXML(TGxXMLContext* xml) const override;
  const std::type_info& GetTypeId() const override;  // of this class, for all below it
  void OnInitialize(RSeRef<RSeIDed> model) override;
  void OnTerminate() override;
  void RealizeNode(TGxRealizationContext* context) override;
  BBox OnBoundingBox(TGxSceneContext* context, TGxPrimAttrCtx* attributes) override;  // never empty

 protected:
  virtual bool Is3DEntity() const { return false; }  // else its box lies flat on the sheet

 private:
  static HookHead<Extra> c_pExtra;

  void InitializeUnlessLoading();
  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  UTxResult PostClone(DUxEmblemNode* source, RSeCloneCommander* commander);

  RSeRef<DUxEmblem> m_emblem;
  bool m_isVisible = true;
};

class KWTG_API DUxEmblemNode::Extra : public HookChain<DUxEmblemNode::Extra, DUxEmblemNode::c_pExtra, true> {
 public:
  using HookChain::HookChain;

  // Builds the display list. It comes from the constructor, before the node has its own class, and again after loading
  // and cloning, when the list is full.
  virtual void OnInitialize(DUxEmblemNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(DUxEmblemNode*, RSeRef<DUxEmblem>) {}
  virtual bool OnEvent(DUxEmblemNode*, const RSeEvent*) { return false; }  // these three are the application's to call
  virtual void Erased(DUxEmblemNode*, void*) {}
  virtual void SetSelector(DUxEmblemNode*) {}
  virtual bool IsTessaly() const { return false; }  // only the application has old nodes without emblem destroyed
  virtual WString GetOnk(RSeRef<DUxEmblem>) { return {}; }  // the object's name in XML
};

// An emblem of a drawing, whose fonts its texts use.
class KWTG_API DLxEmblemNode : public DUxEmblemNode {
  RSE_CLASS(DLxEmblemNode)
 public:
  class Extra;

  using DUxEmblemNode::DUxEmblemNode;

  BBox BoundingBox(TGxSceneContext* context) override;  // without a context, the hook's
  void OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) override;

 private:
  static HookHead<Extra> c_pExtra;
};

class KWTG_API DLxEmblemNode::Extra : public HookChain<DLxEmblemNode::Extra, DLxEmblemNode::c_pExtra, true> {
 public:
  using HookChain::HookChain;

  virtual void SetSelector(DLxEmblemNode*) {}
  virtual bool IsTessaly() const { return false; }
  virtual BBox BoundingBox() const { return {}; }
};
