#pragma once

#include "host/scene/lists/TGxDisplayListItem.h"

#include <bit>

// What a spatial index holds for an item of a display list: no address, but the bytes of a reference, since the item
// may be another list's and go without a word.
inline void* TGxIndexKey(RSeRef<TGxDisplayListItem> item) { return std::bit_cast<void*>(item); }

// Null when it has gone.
inline TGxDisplayListItem* TGxItemOfKey(void* key) {
  return std::bit_cast<RSeRef<TGxDisplayListItem>>(key).GetTarget();
}
