#include "host/scene/lists/TGxDisplayListAction.h"

#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeSegment.h"
#include "host/scene/lists/TGxDLContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"

#include <algorithm>

void TGxDisplayListAction::Apply(TGxDisplayList* list, TGxDLContext* context) {
  if (!list) return;
  TGxPrimAttrCtx own;
  TGxPrimAttrCtx* attributes = context ? context->GetPrimAttrCtx() : nullptr;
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

// Items that belong to lists elsewhere are copied by name: otherwise the copy would share them.
static void CollectRemote(const TGxDisplayList& list, std::vector<RSeVMeta*>& sources) {
  for (std::int32_t i = 0; i < list.Size(); ++i) {
    TGxDisplayListItem* item = list.GetItem(i).GetTarget();
    if (!item) continue;
    if (item->GetParent().GetTarget() != &list && std::find(sources.begin(), sources.end(), item) == sources.end())
      sources.push_back(item);
    if (item->AsList()) CollectRemote(*item->AsList(), sources);
  }
}

// Their copies belong to the first list that shows them.
static void AdoptAll(TGxDisplayList& list) {
  for (std::int32_t i = 0; i < list.Size(); ++i) {
    TGxDisplayListItem* item = list.GetItem(i).GetTarget();
    if (!item) continue;
    if (!item->GetParent().HasTarget()) item->SetParent(&list);
    if (item->AsList()) AdoptAll(*item->AsList());
  }
}

RSeRef<TGxDisplayList> TGxDisplayListOptimizer::Apply(const std::int32_t*) {
  if (!m_source) return {};
  std::vector<RSeVMeta*> sources{m_source};
  CollectRemote(*m_source, sources);
  const std::vector<RSeVMeta*> copies = RSeCloneCommander().Copy(sources, RSe::TransientSegment());
  auto* copy = copies.empty() ? nullptr : static_cast<TGxDisplayList*>(copies.front());
  if (copy) AdoptAll(*copy);
  return copy;
}
