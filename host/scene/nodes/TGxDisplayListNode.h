#pragma once

#include "host/scene/nodes/TGxGroupNode.h"

class GRxDrawTarget;
class TGxCompiledPrimAttribute;
class TGxDisplayList;
class TGxDisplayListSelector;
class TGxDLNodePrimAttrStack;
class TGxPrimAttrCtx;

// Draws, bounds and picks one display list, which it owns. It may have children too.
//
// Derived classes say how through the operations that begin with On: they run with the node's attributes in force and,
// when drawing, with the draw target's modeling matrix at the context's net transform.
class TGxDisplayListNode : public TGxGroupNode {
  RSE_CLASS(TGxDisplayListNode)
 public:
  explicit TGxDisplayListNode(bool = false);  // with an empty list
  explicit TGxDisplayListNode(const RSeStream* stream) : TGxGroupNode(stream) {}
  TGxDisplayListNode(const TGxDisplayListNode& other);             // with an empty list of its own
  TGxDisplayListNode& operator=(const TGxDisplayListNode& other);  // keeps its own list

  RSeRef<TGxDisplayList> GetDisplayList() const { return m_displayList; }  // may be empty
  void SetDisplayList(RSeRef<TGxDisplayList> list);                        // takes it over, and destroys the former
  void ClearDisplayList();                                                 // deletes the items only

  // Decides what a pick on the list means; not owned. Null: every item that is met counts.
  TGxDisplayListSelector* GetSelector() const { return m_selector; }
  void SetSelector(TGxDisplayListSelector* selector) { m_selector = selector; }

  // What the node makes of the attributes in force; adds it to the stack.
  void TranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) {
    OnTranslateAttributes(context, stack);
  }

  ESceneRole SceneRole() const override { return ESceneRole::Content; }
  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;
  void Compile(TGxCompileContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;
  void AddToXML(TGxXMLContext* context) const override;
  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;

  virtual void OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes);
  virtual void OnSelect(TGxSelectionContextBase* context, TGxDisplayList* list, TGxPrimAttrCtx* attributes);
  virtual void OnUpdateCompiledAttributes(TGxCompiledPrimAttribute*) {}  // before each draw with compiled attributes
  virtual void OnTranslateAttributes(TGxSceneContext*, TGxDLNodePrimAttrStack*) {}
  virtual BBox OnBoundingBox(TGxSceneContext* context, TGxPrimAttrCtx* attributes);  // under the net transform

 protected:
  // Derived classes exchange both during a draw.
  RSeOwningRef<TGxDisplayList> m_displayList;
  TGxDisplayListSelector* m_selector = nullptr;

 private:
  template <class Request>
  auto WithAttributes(TGxSceneContext* context, GRxDrawTarget* target, Request request);
};
