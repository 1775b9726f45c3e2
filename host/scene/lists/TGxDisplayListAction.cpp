/*
 * Walks a display list depth first in item order, over one attribute context that the whole walk
 * shares. A visit opens a scope on it and adds the item's attributes.
 */
#include "host/scene/lists/TGxDisplayListAction.h"

#include "host/scene/lists/TGxDLContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"

void TGxDisplayListAction::Apply(TGxDisplayList* list, TGxDLContext* context) {
  if (!list) return;
  TGxPrimAttrCtx own;
  TGxPrimAttrCtx* attributes = context ? context->GetPrimAttrCtx() : nullptr;
  // The context points to own when the caller brings no attributes, so own is declared first and
  // outlives it.
  TGxDLContext inForce(context ? context->GetGraphicsContext() : nullptr, attributes ? attributes : &own);
  Visit(*list, inForce, false);
}

void TGxDisplayListAction::Visit(TGxDisplayListItem& item, TGxDLContext& context, bool isNested) {
  TGxPrimAttrCtx::Scope scope(*context.GetPrimAttrCtx(), nullptr);
  scope.ApplyNodeAttributes(item);
  scope.Apply(item.GetAttributes().get());
  TGxDisplayList* list = item.AsList();
  if (!list) return OnItem(&item, &context);

  if (isNested) OnEnter(list, &context);
  for (std::int32_t i = 0; i < list->Size(); ++i)
    if (TGxDisplayListItem* child = list->GetItem(i).GetTarget()) Visit(*child, context, true);
  if (isNested) OnLeave(list, &context);
}
