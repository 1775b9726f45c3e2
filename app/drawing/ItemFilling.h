#pragma once

#include "app/drawing/SheetItem.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxDisplayListNode.h"

// For hooks. Answers the item when it has filled the list.
inline const SheetItem* FillIfEmpty(TGxDisplayListNode& node, const RSeRef<RSeIDed>& model) {
  const SheetItem* item = SheetItem::Of(model);
  TGxDisplayList* list = node.GetDisplayList().GetTarget();
  if (!item || !list || list->Size() > 0) return nullptr;
  item->Fill(*list);
  return item;
}
