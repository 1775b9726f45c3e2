#pragma once

#include "host/scene/lists/TGxDisplayListItem.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"

// The ray has met a glyph. That shows in front of all bodies, so its hit lies where the ray begins. Areas take none.
inline void PickGlyph(TGxSelectionContextBase& pick) {
  if (!pick.IsAreaPick()) pick.TakeHit(new TGxSelection({}, pick.PickPoint()));
}
