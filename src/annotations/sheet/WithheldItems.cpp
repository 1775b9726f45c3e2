/*
 * Tells whether a device wants the bare drawing, and takes construction items out of display lists
 * for a while. TakeFrom walks a list and those inside it and records what it removed; the
 * destructor puts the items back.
 */
#include "annotations/sheet/WithheldItems.h"

#include "host/graphics/values/GRxDevice.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"

bool ShowsOnlyTheDrawing(const TGxRenderContext* context) {
  const TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  GRxDevice* device = graphics ? graphics->GetDrawTarget()->GetDevice() : nullptr;
  return device && device->GetState() && device->GetState()->value != 0;
}

void WithheldItems::TakeFrom(TGxDisplayList& list) {
  m_taken.push_back({&list, {}});
  m_taken.back().items = list.TakeAll(SheetItemId::Construction);
  if (m_taken.back().items.empty()) m_taken.pop_back();
  // Comes after the removal, so a list that was itself taken is not entered.
  for (std::int32_t i = 0; i < list.Size(); ++i)
    if (TGxDisplayListItem* item = list.GetItem(i).GetTarget(); item && item->AsList()) TakeFrom(*item->AsList());
}

WithheldItems::~WithheldItems() {
  for (const auto& [from, items] : m_taken)
    for (const auto& [item, slot, isOwn] : items) {
      TGxDisplayList* list = from.GetTarget();
      if (!list || !item.HasTarget()) continue;
      // Read before Add, so that an item that is not the list's own can be given its former parent
      // again.
      const RSeRef<TGxDisplayList> owner = item->GetParent();
      list->Add(slot < 0 ? list->Size() : slot, item, SheetItemId::Construction);
      if (!isOwn) item->SetParent(owner);
    }
}
