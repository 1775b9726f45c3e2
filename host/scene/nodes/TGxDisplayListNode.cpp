/*
 * Puts one display list into the scene: drawing, picking and bounding each run a request on it
 * with the node's attributes in force. The public operations check their input and go through
 * WithAttributes, which finds or makes the attributes, opens a scope for them and calls the
 * matching On operation inside it. Compile prepares those attributes ahead, so that a context
 * which offers them spares the node the translation. The attribute context belongs to the view
 * where there is one, so nested nodes work on the same one.
 */
#include "host/scene/nodes/TGxDisplayListNode.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/lists/TGxDLContext.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxCompiledAttribute.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxXMLContext.h"

RSE_REGISTER_FIELDS(TGxDisplayListNode, TGxGroupNode, RSeField(&Self::m_displayList))

TGxDisplayListNode::TGxDisplayListNode(bool) : m_displayList(RSe::New<TGxDisplayList>(this)) {}

// The base copy shares the children, but the list starts empty and the selector null: a list is
// made for one node and cannot serve two.
TGxDisplayListNode::TGxDisplayListNode(const TGxDisplayListNode& other)
    : TGxGroupNode(other), m_displayList(RSe::New<TGxDisplayList>(this)) {}

TGxDisplayListNode& TGxDisplayListNode::operator=(const TGxDisplayListNode& other) {
  // Only the group's part is taken over. The list and the selector stay as they were.
  TGxGroupNode::operator=(other);
  return *this;
}

void TGxDisplayListNode::SetDisplayList(RSeRef<TGxDisplayList> list) { m_displayList.Reset(list); }

// Whoever fills a node anew begins here and counts on its list, which a stored node may lack.
void TGxDisplayListNode::ClearDisplayList() {
  if (TGxDisplayList* list = m_displayList.GetTarget()) list->RemoveAll(true);
  else m_displayList.Reset(RSe::New<TGxDisplayList>(this));
}

// Runs a request on the list with the node's attributes in force: those compiled for this occurrence, else made now.
// Without a draw target only the attribute context is touched.
template <class Request>
auto TGxDisplayListNode::WithAttributes(TGxSceneContext* context, GRxDrawTarget* target, Request request) {
  // Without a view there is no shared attribute context, so a local one stands in. That lets a
  // bounding box be asked for even with a null context.
  TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  TGxPrimAttrCtx own;
  TGxPrimAttrCtx& inForce = graphics ? *graphics->GetPrimAttrCtx() : own;

  // Declared before the scope, and so destroyed after it: the scope is handed a pointer to this
  // stack. With a null context it stays empty.
  TGxDLNodePrimAttrStack made;
  const TGxDLNodePrimAttrStack* attributes = &made;
  auto* compiled = context ? RSe::Cast<TGxCompiledPrimAttribute>(context->CompiledAttribute()) : nullptr;
  if (compiled) {
    // The derived class gets its chance to bring the compiled attributes up to date before their
    // stack is read.
    OnUpdateCompiledAttributes(compiled);
    attributes = compiled->GetAttributeStack();
  } else if (context) {
    OnTranslateAttributes(context, &made);
  }
  // The scope lasts until the request has returned its result, so whatever the request computes is
  // computed under these attributes.
  const TGxPrimAttrCtx::NodeScope scope(inForce, target, attributes);
  return request(&inForce);
}

// Does the translation of WithAttributes once and leaves the result with the context. It goes into
// a transient segment.
void TGxDisplayListNode::Compile(TGxCompileContext* context) {
  if (!context) return;
  TGxDLNodePrimAttrStack attributes;
  OnTranslateAttributes(context, &attributes);
  context->SetCompiledAttribute(RSe::New<TGxCompiledPrimAttribute>(RSe::TransientSegment(0), attributes));
}

void TGxDisplayListNode::Render(TGxRenderContext* context) {
  TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  if (!graphics) return;
  GRxDrawTarget* target = graphics->GetDrawTarget();
  // Pushed before the matrix is set, so the matrix does not outlive this call. The attribute scope
  // inside WithAttributes closes first, while the pushed state still holds.
  const GRxPushedState state(target);
  target->SetModelingMatrix(context->NetXform());
  WithAttributes(context, target, [&](TGxPrimAttrCtx* attributes) { OnRender(context, attributes); });
}

void TGxDisplayListNode::Select(TGxSelectionContextBase* context) {
  // Checked before any attributes are translated, as a node without a list has nothing to pick.
  TGxDisplayList* list = m_displayList.GetTarget();
  if (!context || !list) return;
  WithAttributes(context, nullptr, [&](TGxPrimAttrCtx* attributes) { OnSelect(context, list, attributes); });
}

BBox TGxDisplayListNode::BoundingBox(TGxSceneContext* context) {
  return WithAttributes(context, nullptr,
                        [&](TGxPrimAttrCtx* attributes) { return OnBoundingBox(context, attributes); });
}

// Goes past TGxGroupNode::RealizeNode, which realizes a node without a list. This node has one.
void TGxDisplayListNode::RealizeNode(TGxRealizationContext* context) { TGxSceneNode::RealizeNode(context); }

void TGxDisplayListNode::OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes) {
  TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  if (TGxDisplayList* list = graphics ? m_displayList.GetTarget() : nullptr) list->Draw(graphics, attributes);
}

void TGxDisplayListNode::OnSelect(TGxSelectionContextBase* context, TGxDisplayList* list, TGxPrimAttrCtx*) {
  if (!context || !list) return;
  // Stands in when no selector is set, so both steps below run the same way with or without one.
  TGxDisplayListSelector plain;
  TGxDisplayListSelector& selector = m_selector ? *m_selector : plain;
  const std::int32_t state = context->PickState();
  // Accept needs only the state and the path, so a refusal spares the test of the list's items.
  if (!selector.Accept(state, context->Path())) return;
  if (SmartPtr<TGxSelection> hit = selector.Test(list, context, context->Path(), state)) context->TakeHit(hit);
}

// Covers the list alone, children left out; NetBoundingBox adds those. The list answers in the
// node's frame, and the net transform is applied afterwards. No list gives the empty box.
BBox TGxDisplayListNode::OnBoundingBox(TGxSceneContext* context, TGxPrimAttrCtx* attributes) {
  TGxDisplayList* list = m_displayList.GetTarget();
  if (!list) return {};
  TGxDLContext request(context ? context->GraphicsContext() : nullptr, attributes);
  const BBox box = list->BoundingBox(&request);
  return context ? box.TransformedBy(context->NetXform()) : box;
}

void TGxDisplayListNode::AddToXML(TGxXMLContext* context) const {
  context->Level(u"node", u"TGxDisplayListNode", [&] {
    TGxGroupNode::AddToXML(context);
    if (const TGxDisplayList* list = m_displayList.GetTarget()) list->AddToXML(context);
  });
}

void TGxDisplayListNode::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  TGxGroupNode::Dump_Children(kind, name, children);
  if (TGxDisplayList* list = kind == AllChildren ? m_displayList.GetTarget() : nullptr) children.push_back(list);
}
