#pragma once

#include "app/drawing/SheetAnnotations.h"
#include "app/drawing/SheetItem.h"
#include "app/drawing/SheetStructure.h"
#include "host/framework/model/EmblemObjects.h"

namespace sheet {

#define SHEET_ITEM(T, ModelClass, NodeClass, ContentClass)             \
  class T : public ItemOf<ModelClass, ContentClass> {                  \
    RSE_CLASS(T)                                                       \
   public:                                                             \
    using ItemOf::ItemOf;                                              \
    TGxSceneNode* MakeNode(); /* null when there is nothing to show */ \
  };
#include "app/drawing/SheetItems.def"
#undef SHEET_ITEM

// The node of a view or the sheet, as the parent of further items.
template <class Item>
TGxGroupNode& Inside(const Item& item) {
  return static_cast<TGxGroupNode&>(*item.Node());
}

}  // namespace sheet
