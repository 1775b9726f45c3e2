#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/geometry/OlGePoint2d.h"
#include "host/platform/CRect.h"

#include <cstdint>

// The piece of a broken view that was drawn last.
struct TGxCachedBrokenZoneItem {
  OlGeMatrix3d transform;  // moves the piece to its place
  CRect clipRect;
  bool isClipped = false;
  OlGePoint2d first, second;     // on the sheet: a corner of the view's box, and its centre
  OlGePoint3d corner1, corner2;  // of the piece
  std::int32_t zoneIndex = -1;
};
