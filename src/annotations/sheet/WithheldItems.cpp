#include "annotations/sheet/WithheldItems.h"

#include "host/graphics/values/GRxDevice.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"

bool ShowsOnlyTheDrawing(const TGxRenderContext* context) {
  const TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  GRxDevice* device = graphics ? graphics->GetDrawTarget()->GetDevice() : nullptr;
  return device && device->GetState() && device->GetState()->value != 0;
}

void WithheldItems::TakeFrom(TGxDisplayList& list) {
  for (std::int32_t i = 0; i < list.Size(); ++i) {
    TGxDisplayListItem* item = list.GetItem(i).GetTarget();
    if (!item) continue;
    if (item->GetId() != SheetItemId::Construction) {
      if (item->AsList()) TakeFrom(*item->AsList());
      continue;
    }
    const std::int32_t size = list.Size();
    m_taken.push_back({&list, item, i, item->GetParent().GetTarget() != &list});
    list.Remove(item, false);
    if (list.Size() < size) m_taken.back().slot = -1, --i;
  }
}

WithheldItems::~WithheldItems() {
  for (const Taken& taken : m_taken) {
    TGxDisplayList* list = taken.list.GetTarget();
    if (!list || !taken.item.HasTarget()) continue;
    const RSeRef<TGxDisplayList> owner = taken.item->GetParent();
    list->Add(taken.slot < 0 ? list->Size() : taken.slot, taken.item, SheetItemId::Construction);
    if (taken.isRemote) taken.item->SetParent(owner);
  }
}
