#pragma once

#include "host/geometry/OlGePoint3d.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/lists/TGxDLModelProxy.h"
#include "host/scene/lists/TGxDisplayList.h"

#include <array>
#include <functional>
#include <span>

class TGxDisplayListMesh;
class TGxDLNodePrimAttrStack;
class TGxRenderContext;

// The items that show planes and points, whichever node has them, and their colours.
namespace workglyph {

using List = RSeRef<TGxDisplayList>;
using Proxy = SmartPtr<TGxDLModelProxy>;  // may be null
using Corners = std::array<OlGePoint3d, 4>;

// Where the items of a plane stand in its list; these are their ids too.
enum EPlaneItem : std::int32_t { Fill = 0, FirstBorder = 1, FirstGrip = 5, Label = 9 };

// Priorities: what a node makes of the attributes in force wins over what its list has.
inline constexpr std::int32_t c_own = 1, c_translated = 3;

// Null when the item is missing or of another class.
template <class Item>
Item* ItemAt(const List& list, std::int32_t index) {
  return list.HasTarget() ? RSe::Cast<Item>(list->GetItem(index).GetTarget()) : nullptr;
}

// Makes the attribute beside the item and gives it to the item.
template <class A, class... X>
void Push(TGxDisplayListItem& item, X&&... arguments) {
  item.PushAttribute(RSe::New<A>(&item, std::forward<X>(arguments)...));
}

void PushSolidLines(TGxDisplayList& list, float width = 1);
void PushInFront(TGxDisplayList& list);  // of the model
void PushScreenSize(TGxDisplayList& list, const OlGePoint3d& centre = {});

// Makes the proxy the list's, and the list the proxy's.
void Tie(const List& list, const Proxy& proxy);

// Hot points with consecutive ids, which are shown and hidden together.
void AddGrips(const List& list, std::span<const OlGePoint3d> points, std::uint32_t firstId, bool visible,
              const Proxy& proxy);

Corners CornersOf(const OlGePoint3d& lowerLeft, const OlGePoint3d& upperRight);
BBox BoxOf(std::span<const OlGePoint3d> points);  // empty when one of them is no number
void BuildPlane(const List& list, const Corners& corners, const Proxy& proxy = nullptr);
void MovePlane(const List& list, const Corners& corners);
void BuildPoint(const List& list, const OlGePoint3d& position, const Proxy& proxy = nullptr);

// Calls `draw`, unless the plane is left out, while its list shows the fill or not.
void DrawPlane(const List& list, const TGxRenderContext* context, bool isFilled, const std::function<void()>& draw);
bool IsLeftOut(const TGxRenderContext* context);  // of the shadows that are being drawn

// The numbers are items of the colour scheme.
void ColorByScheme(TGxDLNodePrimAttrStack& stack, std::int32_t item);
void ColorPlaneByScheme(TGxDLNodePrimAttrStack& stack, TGxDisplayListMesh* fill, std::int32_t front, std::int32_t back);

}  // namespace workglyph
