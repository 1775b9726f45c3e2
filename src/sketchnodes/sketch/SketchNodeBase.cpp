/*
 * Decides how sketch nodes are realised and shows or hides their dimensions and glyphs. One test,
 * IsDrawnInEachFrame, steers both RealizeNode and Has2DComponent, so a node reports a 2D part only
 * while it is drawn anew in each frame. The constraint list is found by its id, and its visibility
 * is pushed on the stack of one occurrence, not stored in the node.
 */
#include "sketchnodes/sketch/SketchNodeBase.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/nodes/FlatDrawing.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/view/TGxDLNodePrimAttrStack.h"
#include "host/scene/view/TGxSVxClientContext.h"

static constexpr std::int32_t c_aboveTheItems = 10;  // priority

bool SketchNodeBase::GetConstraintsDL(RSeRef<TGxDisplayList>& list) const {
  const TGxDisplayList* all = GetDisplayList().GetTarget();
  // The search goes to any depth, so the first item with this id must be the right one. No display
  // list, no such item or an item that is no list all end in an empty reference and false.
  TGxDisplayListItem* item = all ? all->FindItem(c_constraintListId, TGxDisplayList::c_anyDepth).GetTarget() : nullptr;
  list = item ? item->AsList() : nullptr;
  return list.HasTarget();
}

// The sketch that a command is working on changes too often to be retained.
bool SketchNodeBase::IsDrawnInEachFrame() {
  if (!Retains2D()) return true;
  TGxSVxClientContext* command = TGxSVxClientContext::Get();
  // Being active counts only while there is a client context that answers for this node's
  // document.
  return command && command->QueryDocument(SVxDocUtil::DocumentOf(this)) && IsActive();
}

bool SketchNodeBase::Has2DComponent() const {
  // The cast is needed because IsActive, which the test may ask, is not const.
  return const_cast<SketchNodeBase*>(this)->IsDrawnInEachFrame() && TGxSpatialDLNode::Has2DComponent();
}

void SketchNodeBase::RealizeNode(TGxRealizationContext* context) {
  if (IsDrawnInEachFrame()) RealizeEveryFrame(context);
  else Realize2D(*this, context, {.marksView = true});
}

bool SketchNodeBase::PassesVisitFilter(TGxNodeVisitFilter* filter) {
  // Without a filter the node passes; a filter with the Sketches flag set keeps it out.
  return !filter || !filter->GetFilterFlag(TGxNodeVisitFilter::Sketches);
}

void SketchNodeBase::PushUserVisibility() { PushAttr<KWxUserVisibilityAttr>(*this, m_visibilityCache); }

RSe::Owner SketchNodeBase::ForOneOccurrence() const { return RSe::Unsaved(this); }

void SketchNodeBase::ShowConstraints(TGxDLNodePrimAttrStack& stack, TGxDisplayList& constraints, bool visible) {
  constraints.GetAttributes(true);
  stack.Push(RSe::New<TGxVisibilityPrimAttr>(ForOneOccurrence(), visible, c_aboveTheItems), &constraints);
}

void SketchNodeBase::ShowAndOfferConstraints(TGxDLNodePrimAttrStack& stack, TGxDisplayList& constraints, bool on) {
  // One value drives both attributes, so hidden glyphs cannot be picked.
  ShowConstraints(stack, constraints, on);
  stack.Push(RSe::New<TGxSelectablePrimAttr>(ForOneOccurrence(), on, c_aboveTheItems), &constraints);
}
