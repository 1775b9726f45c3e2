#pragma once

#include "framework/core/Export.h"
#include "host/scene/nodes/TGxDisplayListNode.h"

#include <type_traits>

struct OlGePoint3d;
struct OlGeVector3d;

// For display lists that the application fills when they are first drawn, picked or measured.

// Runs `fill` unless the mark is among the flags, and sets the mark afterwards.
template <class Flags, class Fill>
void PopulateOnce(Flags& flags, std::type_identity_t<Flags> mark, Fill fill) {
  if (flags & mark) return;
  fill();
  flags |= mark;
}

template <class Fill>
void PopulateOnce(bool& isFilled, Fill fill) {
  if (isFilled) return;
  fill();
  isFilled = true;
}

// A cone whose tip is at the point, and whose base lies so far back along the direction.
KWTG_API void AddArrowhead(RSeRef<TGxDisplayList> list, const OlGePoint3d& tip, const OlGeVector3d& direction,
                           double length, double radius);

// Of a glyph that keeps its size on the screen: the one point where the origin of its list stands.
KWTG_API BBox AnchorBox(const TGxDisplayListNode& node, const TGxSceneContext* context);
