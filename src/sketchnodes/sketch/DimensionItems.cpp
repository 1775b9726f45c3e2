/*
 * Registers the dimension items with the runtime and draws them. Each item class gets a row for
 * its model and a hook for its own kind. Both Draw methods end in BuildAndDraw, which has an
 * invalid list built before the base class draws the children.
 */
#include "sketchnodes/sketch/DimensionItems.h"

#include "framework/core/Registry.h"
#include "framework/nodes/FlatDrawing.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"

RSE_REGISTER_PLAIN(KWxBaseStateDimensionItem, TGxDisplayListMask)

// The last stored field is the parent's member, so it has steps of its own.
#define REGISTER_ITEM(Item, ...)                                  \
  template <>                                                     \
  struct RSeRow<Item> {                                           \
    using Parent = KWxBaseStateDimensionItem;                     \
    static constexpr UTxLiteralStr name = u"" #Item;              \
    static constexpr std::tuple fields{RSeField(&Item::m_model)}; \
    static constexpr auto Save = &Item::Save;                     \
    static constexpr auto Load = &Item::Load;                     \
    static constexpr auto Clone = &Item::Clone;                   \
  };                                                              \
  RSE_REGISTER(Item)                                              \
  KWTG_HOOK(Item, c_pExtra)

KWTG_PLANAR_DIMENSION_ITEMS(REGISTER_ITEM)
REGISTER_ITEM(KWxConstraint3DimensionItem)

void KWxBaseStateDimensionItem::BuildAndDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  // Without a draw target nothing is built either, so an invalid list waits for a draw that has
  // one.
  if (!graphics || !graphics->GetDrawTarget()) return;
  if (!IsValid()) BuildDisplayList(graphics);
  TGxDisplayList::Draw(graphics, attributes);
}

// The shadow test comes first: an item that is left out is neither built nor drawn.
void KWxConstraint3DimensionItem::Draw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  if (!IsLeftOutOfShadows(graphics, TGxDisplayPreferences::DimensionShadow)) BuildAndDraw(graphics, attributes);
}
