#pragma once

#include "framework/core/Export.h"
#include "host/geometry/OlGeMatrix3d.h"
#include "host/scene/nodes/TGxDisplayListNode.h"

#include <optional>
#include <type_traits>
#include <utility>

struct OlGePoint3d;
struct OlGeVector3d;

// For display lists that the application fills when they are first drawn, picked or measured.

// The application may ask the node for its box while it fills it. So the marks that tell what is done are set before it
// is called, and taken back when the call fails.
template <class Call, class TakeBack>
void CallOrTakeBack(Call call, TakeBack takeBack) {
  try {
    call();
  } catch (...) {
    takeBack();
    throw;
  }
}

// Sets the mark among the flags and runs `fill`, unless it was there. Who invalidates the node amid that, to tell the
// views, does not mean what is just being filled: the mark is there afterwards.
template <class Flags, class Fill>
void PopulateOnce(Flags& flags, std::type_identity_t<Flags> mark, Fill fill) {
  if (flags & mark) return;
  flags |= mark;
  CallOrTakeBack(fill, [&] { flags &= ~mark; });
  flags |= mark;
}

template <class Fill>
void PopulateOnce(bool& isFilled, Fill fill) {
  if (std::exchange(isFilled, true)) return;
  CallOrTakeBack(fill, [&] { isFilled = false; });
  isFilled = true;
}

// While it lives, whoever fills the node's list and places it does the latter for this session alone: documents keep
// the place of before, and so no trace of a look.
class KWTG_API StoredPlaceKept {
 public:
  explicit StoredPlaceKept(const TGxDisplayListNode& node);
  ~StoredPlaceKept();
  StoredPlaceKept(const StoredPlaceKept&) = delete;
  StoredPlaceKept& operator=(const StoredPlaceKept&) = delete;

 private:
  const TGxDisplayListNode& m_node;
  std::optional<OlGeMatrix3d> m_place;
};

// A cone whose tip is at the point, and whose base lies so far back along the direction.
KWTG_API void AddArrowhead(RSeRef<TGxDisplayList> list, const OlGePoint3d& tip, const OlGeVector3d& direction,
                           double length, double radius);

// Of a glyph that keeps its size on the screen: the one point where the origin of its list stands.
KWTG_API BBox AnchorBox(const TGxDisplayListNode& node, const TGxSceneContext* context);
