#pragma once

#include "annotations/imported/ImportedNode.h"
#include "host/framework/model/DrawingObjects.h"
#include "host/scene/nodes/TGxSceneTagMap.h"

// Content that a drawing has recovered from its model, under a transform of its own.
template <class Self, class M>
class KWTG_API RecoveredNode : public ImportedNode<Self, M> {
 public:
  RSeRef<M> Logical() const { return this->m_logical; }
  void SetTransform(const OlGeMatrix3d& transform) { m_transform = transform; }  // tells nobody

  const OlGeMatrix3d& Matrix(TGxSceneContext*) override { return m_transform; }
  void OnInitialize(RSeRef<RSeIDed> model) override { Self::c_pExtra->OnInitialize(static_cast<Self*>(this), model); }
  void OnTerminate() override {
    if (Logical().HasTarget()) TGxSceneTagMap::Get().DetachScene(Logical(), typeid(Self));
    this->SetSelector(nullptr);
  }

 protected:
  using ImportedNode<Self, M>::ImportedNode;

  UTxResult AddCloneToScene(Self*, RSeCloneCommander*) {
    if (!Logical().HasTarget()) return {};
    Self::c_pExtra->AddToScene(static_cast<Self*>(this), Logical());
    this->Initialize(Logical());
    return {};
  }

  OlGeMatrix3d m_transform;
};

template <class Node, class M, class Extra, HookHead<Extra>& Head>
class KWTG_API RecoveredHook : public HookChain<Extra, Head, true> {
 public:
  using HookChain<Extra, Head, true>::HookChain;

  virtual void SetSelector(Node*) {}
  virtual bool IsTessaly() const { return false; }
  virtual void OnInitialize(Node*, RSeRef<RSeIDed>) {}
  virtual void AddToScene(Node*, RSeRef<M>) {}  // a clone, before it is initialised
};

// An Orla file that underlies the model. Draws only within a document.
class KWTG_API DLxRecoveredOrlaUnderlayNode : public RecoveredNode<DLxRecoveredOrlaUnderlayNode, RSeIDed> {
  RSE_CLASS(DLxRecoveredOrlaUnderlayNode)
 public:
  class Extra;

  explicit DLxRecoveredOrlaUnderlayNode(RSeRef<RSeIDed> logical);
  explicit DLxRecoveredOrlaUnderlayNode(const RSeStream* stream) : RecoveredNode(stream) {}
  ~DLxRecoveredOrlaUnderlayNode() override;

  void Render(TGxRenderContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;
  void OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) override;

 private:
  friend RecoveredNode;
  static HookHead<Extra> c_pExtra;
};

class KWTG_API DLxRecoveredOrlaUnderlayNode::Extra
    : public RecoveredHook<DLxRecoveredOrlaUnderlayNode, RSeIDed, Extra, c_pExtra> {
 public:
  using RecoveredHook::RecoveredHook;
};

// A 3D sketch of the model.
class KWTG_API DLxRecovered3dSketchNode : public RecoveredNode<DLxRecovered3dSketchNode, DLxRecovered3dSketchInstance> {
  RSE_CLASS(DLxRecovered3dSketchNode)
 public:
  class Extra;

  explicit DLxRecovered3dSketchNode(RSeRef<DLxRecovered3dSketchInstance> sketch);
  explicit DLxRecovered3dSketchNode(const RSeStream* stream) : RecoveredNode(stream) {}
  ~DLxRecovered3dSketchNode() override;

  void Render(TGxRenderContext* context) override;

 private:
  friend RecoveredNode;
  static HookHead<Extra> c_pExtra;
};

class KWTG_API DLxRecovered3dSketchNode::Extra
    : public RecoveredHook<DLxRecovered3dSketchNode, DLxRecovered3dSketchInstance, Extra, c_pExtra> {
 public:
  using RecoveredHook::RecoveredHook;
};
