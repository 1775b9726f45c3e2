#pragma once

#include "framework/core/Export.h"
#include "host/graphics/values/GRxColor.h"
#include "host/runtime/RSeRef.h"

#include <cstdint>

class TGxDisplayListItem;
class TGxGraphicsContext;
class TGxTextStyleManager;

// What the nodes of a drawing ask of its document, and do to single items.
namespace DLxDisplayListUtils {

KWTG_API TGxTextStyleManager* GetTextStyleManager(RSeRef<RSeIDed> object);  // of its drawing; may be null

// Draws the item with its drawing's fonts; highlighted, all in that colour and in front of everything. `nested`: the
// caller sees to the depth test.
KWTG_API void DrawHilited(TGxGraphicsContext* graphics, RSeRef<TGxDisplayListItem> item, bool highlight,
                          GRxColor* color, bool nested);
// `reuse`: changes the item's visibility attribute where it has one.
KWTG_API void SetItemVisibility(RSeRef<TGxDisplayListItem> item, bool visible, std::int32_t priority, bool reuse);

KWTG_API GRxColor GetSheetBorderColor(RSeRef<RSeIDed> object);
KWTG_API GRxColor GetScreenColor(RSeRef<RSeIDed> object);
KWTG_API GRxColor GetPreSelectionColor(RSeRef<RSeIDed> object);  // outside a document that of selections
KWTG_API bool QueryDrawingOption(RSeRef<RSeIDed> object);
KWTG_API double GetCachedImageResolutionFactor(RSeRef<RSeIDed> object);

}  // namespace DLxDisplayListUtils
