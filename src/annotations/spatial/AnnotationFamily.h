#pragma once

#include "annotations/spatial/KWx3DAnnotationNode.h"
#include "framework/nodes/FilledOnce.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"

// What the kinds of 3D annotations are put together from.

class KWTG_API KWx3DNoteNode : public KWx3DAnnotationNode {
  RSE_CLASS(KWx3DNoteNode)
 public:
  using KWx3DAnnotationNode::KWx3DAnnotationNode;
};

class KWTG_API KWx3DDimensionNode : public KWx3DAnnotationNode {
  RSE_CLASS(KWx3DDimensionNode)
 public:
  using KWx3DAnnotationNode::KWx3DAnnotationNode;
};

class KWTG_API KWx3DSymbolNode : public KWx3DAnnotationNode {
  RSE_CLASS(KWx3DSymbolNode)
 public:
  using KWx3DAnnotationNode::KWx3DAnnotationNode;

  bool IsOnScreen() const;  // its list is fixed to the window, or the list that this begins with

  // What is on the screen shows only in its document's own windows, and in views that want it.
  bool IsAvailableInContext(TGxSceneContext* context) const;
};

// --- Nodes -----------------------------------------------------------------------------------------------------------

// Has the context's draw target stand at the node while it lives; for what is on the screen, without perspective.
class KWTG_API AnnotationDrawState {
 public:
  AnnotationDrawState(TGxRenderContext& context, bool isOnScreen);

 private:
  GRxPushedState m_state;
};

enum class Stands { InModel, AlsoOnScreen };

// Between an annotation class and its base: the class's hook fills the list when it is first needed and after each
// Invalidate, and draws it.
template <class Self, class Base, Stands where = Stands::InModel>
class FilledByHook : public Base {
 public:
  using Base::Base;

  void PopulateDL() override {  // even a valid list
    this->m_isListValid = false;
    Prepare();
  }

  BBox BoundingBox(TGxSceneContext* context) override {
    Prepare();
    BBox box = TGxDisplayListNode::BoundingBox(context);
    box.Extend(this->BoxOfFacesAndMarks(context));
    return box;
  }

  void Render(TGxRenderContext* context) override {
    if (!context || !context->GraphicsContext() || !IsAvailable(context)) return;
    if constexpr (requires { Self::c_pExtra->PreRender(this->Get3DAnnotation()); })
      Self::c_pExtra->PreRender(this->Get3DAnnotation());
    Prepare();
    const AnnotationDrawState state(*context, StandsOnScreen());
    Self::c_pExtra->Render(Node(), context);
    this->m_isListValid = true;  // though the hook may have told the views of something
  }

  void Select(TGxSelectionContextBase* context) override {
    if (!IsAvailable(context)) return;
    Self::c_pExtra->SetSelector(Node());
    TGxDisplayListNode::Select(context);
    this->SetSelector(nullptr);
  }

  void OnTranslateAttributes(TGxSceneContext*, TGxDLNodePrimAttrStack*) override {
    Self::c_pExtra->SetTextStyleManagerAttribute(Node());
  }

  void Invalidate(bool deep, std::int32_t code) override {
    this->m_isListValid = false;
    Base::Invalidate(deep, code);
  }

 private:
  Self* Node() { return static_cast<Self*>(this); }

  void Prepare() {
    Self::c_pExtra->SetTextStyleManagerAttribute(Node());
    PopulateOnce(this->m_isListValid, [this] { Self::c_pExtra->PopulateDL(Node()); });
  }
  bool StandsOnScreen() const {
    if constexpr (where == Stands::AlsoOnScreen) return this->IsOnScreen();
    else return false;
  }
  bool IsAvailable([[maybe_unused]] TGxSceneContext* context) const {
    if constexpr (where == Stands::AlsoOnScreen) return this->IsAvailableInContext(context);
    else return true;
  }
};

// --- Hooks -----------------------------------------------------------------------------------------------------------
// In layers, since some classes have operations of their own before or between them, and the order is fixed.

KWTG_API void DrawAnnotationList(const KWx3DAnnotationNode& node, TGxRenderContext* context);

template <class Node, class Below>
class FillingHook : public Below {
 public:
  virtual void SetSelector(Node* node) { node->SetSelector(nullptr); }  // for one pick
  virtual bool IsTessaly() const { return false; }
  virtual void PopulateDL(Node*) {}  // finds the list as it left it
};

template <class Node, class Below>
class DrawingHook : public Below {
 public:
  virtual void Render(Node* node, TGxRenderContext* context) { DrawAnnotationList(*node, context); }
  virtual void SetTextStyleManagerAttribute(Node*) {}  // before every box and draw
};

template <class Node, class Below>
using AnnotationHook = DrawingHook<Node, FillingHook<Node, Below>>;
