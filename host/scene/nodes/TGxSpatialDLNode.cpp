/*
 * Picks from a display list by way of a spatial index, which is made on first use. A pick brings
 * the index up to date, lends it to the selector and hands the result to the context. Drawing ends
 * in the base class with or without the index.
 */
#include "host/scene/nodes/TGxSpatialDLNode.h"

#include "host/runtime/RSeRow.h"
#include "host/scene/lists/TGxDLContext.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxItemIndex.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"

RSE_REGISTER_PLAIN(TGxSpatialDLNode, TGxDisplayListNode)

TGxSpatialDLNode::TGxSpatialDLNode(bool) {}
TGxSpatialDLNode::TGxSpatialDLNode(const RSeStream* stream) : TGxDisplayListNode(stream) {}
// The index stays behind: the copy makes its own when it needs one.
TGxSpatialDLNode::TGxSpatialDLNode(const TGxSpatialDLNode& other)
    : TGxDisplayListNode(other), m_useSpatialIndex(other.m_useSpatialIndex) {}
TGxSpatialDLNode& TGxSpatialDLNode::operator=(const TGxSpatialDLNode& other) {
  TGxDisplayListNode::operator=(other);
  m_useSpatialIndex = other.m_useSpatialIndex;
  return *this;
}
// Defined here because the header only declares TGxItemIndex, and its owner needs the complete
// type to delete it.
TGxSpatialDLNode::~TGxSpatialDLNode() = default;

TGxItemIndex& TGxSpatialDLNode::Index() {
  if (!m_index) m_index = std::make_unique<TGxItemIndex>();
  return *m_index;
}

void TGxSpatialDLNode::Invalidate(bool deep, std::int32_t code) {
  if (m_index) m_index->Invalidate();
  TGxDisplayListNode::Invalidate(deep, code);
}

void TGxSpatialDLNode::NotifyFilledByDraw() {
  if (m_index) m_index->Invalidate();
  NotifyBoxChanged();
}

void TGxSpatialDLNode::OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes) {
  TGxDisplayList* list = GetDisplayList().GetTarget();
  // The tree goes over without an update, so it may lag behind the list.
  if (list && m_useSpatialIndex) OnRender(Index().Tree(), list, context, attributes);
  else TGxDisplayListNode::OnRender(context, attributes);
}

void TGxSpatialDLNode::OnRender(CRTree&, TGxDisplayList*, TGxRenderContext* context, TGxPrimAttrCtx* attributes) {
  TGxDisplayListNode::OnRender(context, attributes);  // a recorded list serves every view, so nothing is left out
}

void TGxSpatialDLNode::OnSelect(TGxSelectionContextBase* context, TGxDisplayList* list, TGxPrimAttrCtx* attributes) {
  // The index covers the node's own list alone; another list goes to the base class.
  if (!context || !m_useSpatialIndex || list != GetDisplayList().GetTarget())
    return TGxDisplayListNode::OnSelect(context, list, attributes);
  CheckSpatialDB(context->GraphicsContext(), attributes);
  OnSelect(context, &Index().Tree(), attributes);
}

void TGxSpatialDLNode::OnSelect(TGxSelectionContextBase* context, CRTree*, TGxPrimAttrCtx*) {
  if (!context) return;
  TGxDisplayListSelector plain;
  // Without a selector of its own the node uses a plain one that lasts for this call.
  TGxDisplayListSelector& selector = m_selector ? *m_selector : plain;
  const std::int32_t state = context->PickState();
  if (!selector.Accept(state, context->Path())) return;
  // Named so that it lives through the test below; a temporary would be gone before it.
  const Held index = selector.UseIndex(Index());
  // Finding nothing is fine, since TakeHit ignores null.
  context->TakeHit(selector.Test(GetDisplayList().GetTarget(), context, context->Path(), state));
}

void TGxSpatialDLNode::CheckSpatialDB(TGxGraphicsContext* context, TGxPrimAttrCtx* attributes) {
  TGxDLContext request(context, attributes);
  Index().Update(GetDisplayList().GetTarget(), request);
}
