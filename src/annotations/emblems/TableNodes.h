#pragma once

#include "annotations/emblems/EmblemFamily.h"

// The tables of a drawing.

KWTG_EMBLEM(DLxTableNode, ThinNode, DLxTableInstance, DLxEmblemNode);
KWTG_EMBLEM(DLxRevisionTableNode, ThinNode, DLxRevisionTableInstance, DLxTableNode);

class KWTG_API DLxHoleTableNode : public ThinNode<DLxHoleTableNode, DLxHoleTableInstance, DLxTableNode> {
  KWTG_THIN_NODE(DLxHoleTableNode)

  RSeRef<DLxHoleTableInstance> Logical() const { return RSeRef<DLxHoleTableInstance>(GetEmblem()); }
};
KWTG_SET_UP_HOOK(DLxHoleTableNode);

// A table that is no emblem: it shows in every pass, and is left out where a target that can shade draws no faces.
// Only the application initialises it, also after loading and cloning.
class KWTG_API DUxTableNode : public TGxDisplayListNode {
  RSE_CLASS(DUxTableNode)
 public:
  class Extra;

  DUxTableNode() = default;
  explicit DUxTableNode(const RSeStream* stream) : TGxDisplayListNode(stream) {}
  ~DUxTableNode() override;

  RSeRef<DUxTableInstance> GetTableInstance() const { return m_table; }
  void SetTableInstance(RSeRef<DUxTableInstance> table) { m_table = table; }

  void Render(TGxRenderContext* context) override;
  const std::type_info& GetTypeId() const override;
  void OnInitialize(RSeRef<RSeIDed> model) override;
  void OnTerminate() override;
  BBox OnBoundingBox(TGxSceneContext* context, TGxPrimAttrCtx* attributes) override;  // flat, and never empty

 private:
  static HookHead<Extra> c_pExtra;

  RSeRef<DUxTableInstance> m_table;
};

class KWTG_API DUxTableNode::Extra : public SetUpHook<DUxTableNode, DUxTableNode::Extra, DUxTableNode::c_pExtra> {
 public:
  using SetUpHook::SetUpHook;

  virtual void OnInitialize(DUxTableNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(DUxTableNode*, RSeRef<DUxTableInstance>) {}
};
