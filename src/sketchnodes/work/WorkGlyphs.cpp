/*
 * Makes, moves, draws and colours the display items of work planes and work points. BuildPlane
 * appends the fill, four borders and four grips in the order of EPlaneItem, and MovePlane and
 * DrawPlane find them again by those positions, so the order of creation must stay in step with
 * the enum. The fill is made hidden and DrawPlane decides its visibility for each drawing. Colours
 * go to the caller's attribute stack and not into the list.
 */
#include "sketchnodes/work/WorkGlyphs.h"

#include "framework/nodes/FlatDrawing.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxDLNodePrimAttrStack.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/utility/Held.h"

#include <cmath>

namespace workglyph {

using Builder = TGxDisplayListBuilder;

static constexpr std::int32_t c_markerStyle = 43000;
static constexpr std::int32_t c_fillPriority = 10;  // the render styles alone decide whether the fill shows
static constexpr double c_pixelsPerUnit = 50;
static constexpr double c_frontBand = 0.1;  // of the depth range
enum ECulling : std::int32_t { HideBack = 1, HideFront = 2 };

void PushSolidLines(TGxDisplayList& list, float width) {
  Push<TGxLineStylePrimAttr>(list, GRxLineStyle(GRxLineStyle::Solid, width), c_own);
}

// Maps the list to depths 0 to 0.1, which puts it before whatever is drawn deeper in the range.
void PushInFront(TGxDisplayList& list) { Push<TGxDepthRangePrimAttr>(list, 0.0, c_frontBand, c_own); }

void PushScreenSize(TGxDisplayList& list, const OlGePoint3d& centre) {
  Push<TGxNonScalablePrimAttr>(list, c_pixelsPerUnit, centre, 1.0, c_own);
}

static void PushMarkers(TGxDisplayList& list) {
  Push<TGxMarkerStylePrimAttr>(list, c_markerStyle, c_own);
  Push<TGxDepthPriorityPrimAttr>(list, 1, c_own);
}

void Tie(const List& list, const Proxy& proxy) {
  // The proxy is dereferenced on the next line, so it must not be null here, although BuildPlane
  // and BuildPoint default to a null one.
  list->SetModelProxy(proxy);
  proxy->SetDisplayListItem(list);
}

void AddGrips(const List& list, std::span<const OlGePoint3d> points, std::uint32_t firstId, bool visible,
              const Proxy& proxy) {
  // One attribute object is pushed to all the grips, so switching it switches them together. An
  // attribute for each grip would lose that.
  const SmartPtr<TGxVisibilityPrimAttr> visibility = RSe::New<TGxVisibilityPrimAttr>(list, visible, c_own);
  for (const OlGePoint3d& point : points) {
    const auto grip = Builder::GenItemHotPoint(list, point, TGxDisplayListPoint::HotPoint);
    // Four corners from FirstGrip take the ids 5 to 8, just below Label at 9.
    grip->SetId(firstId++);
    grip->PushAttribute(visibility);
    grip->SetModelProxy(proxy);
  }
}

Corners CornersOf(const OlGePoint3d& lowerLeft, const OlGePoint3d& upperRight) {
  // Goes round the rectangle, so that neighbours in the array share an edge, as the borders need.
  // (0, 0, 0) and (4, 2, 0) give (0, 0, 0), (0, 2, 0), (4, 2, 0), (4, 0, 0).
  return {lowerLeft, OlGePoint3d(lowerLeft.x, upperRight.y, upperRight.z), upperRight,
          OlGePoint3d(upperRight.x, lowerLeft.y, lowerLeft.z)};
}

BBox BoxOf(std::span<const OlGePoint3d> points) {
  BBox box;
  for (const OlGePoint3d& point : points) {
    // The sum is NaN or infinite as soon as one coordinate is, so one check covers all three. A
    // single such point empties the whole box.
    if (!std::isfinite(point.x + point.y + point.z)) return {};
    box.Extend(point);
  }
  return box;
}

void BuildPlane(const List& list, const Corners& corners, const Proxy& proxy) {
  if (!list.HasTarget()) return;
  // Both triangles run counter-clockwise seen from +z, in agreement with the normals: with corners
  // (0, 0), (0, 2), (4, 2), (4, 0) the first goes (0, 0), (4, 0), (0, 2).
  const std::uint32_t triangles[] = {0, 3, 1, 1, 3, 2};
  const GRxVector3f up{0, 0, 1}, normals[] = {up, up, up, up};
  TGxDisplayListMesh& fill = *Builder::GenItemMesh(list, corners, triangles, normals).GetTarget();
  // Hidden until DrawPlane switches this very attribute. Its priority of 10 is above both c_own
  // and c_translated.
  Push<TGxVisibilityPrimAttr>(fill, false, c_fillPriority);
  Push<TGxSelectablePrimAttr>(fill, false, c_own);
  for (std::uint32_t i = 0; i < 4; ++i) {
    // The remainder closes the outline: the last border runs from corner 3 back to corner 0.
    const auto border = Builder::GenItemLine(list, corners[i], corners[(i + 1) % 4]);
    border->SetId(FirstBorder + i);
    border->SetModelProxy(proxy);
  }
  AddGrips(list, corners, FirstGrip, false, proxy);
  PushMarkers(*list.GetTarget());
  PushSolidLines(*list.GetTarget());
}

void MovePlane(const List& list, const Corners& corners) {
  // Items are looked up by place and class, and one that is not there is skipped while the others
  // still move.
  if (auto* fill = ItemAt<TGxDisplayListMesh>(list, Fill)) fill->SetPoints(corners);
  for (std::int32_t i = 0; i < 4; ++i) {
    if (auto* border = ItemAt<TGxDisplayListLine>(list, FirstBorder + i)) {
      border->SetStart(corners[i]);
      border->SetEnd(corners[(i + 1) % 4]);
    }
    if (auto* grip = ItemAt<TGxDisplayListPoint>(list, FirstGrip + i)) grip->SetPosition(corners[i]);
  }
}

void BuildPoint(const List& list, const OlGePoint3d& position, const Proxy& proxy) {
  if (!list.HasTarget()) return;
  const auto point = Builder::GenItemHotPoint(list, position, TGxDisplayListPoint::WorkPoint);
  point->SetWeighted(true);
  point->SetModelProxy(proxy);
  // Lies at the same position as the point, but starts hidden and gets no proxy.
  const auto outline = Builder::GenItemHotPoint(list, position, TGxDisplayListPoint::WorkPointOutline);
  Push<TGxVisibilityPrimAttr>(*outline.GetTarget(), false, c_own);
  PushMarkers(*list.GetTarget());
}

bool IsLeftOut(const TGxRenderContext* context) {
  // A null context answers false, which is why DrawPlane checks for null separately.
  return context && IsLeftOutOfShadows(context->GraphicsContext(), TGxDisplayPreferences::WorkGeometryShadow);
}

void DrawPlane(const List& list, const TGxRenderContext* context, bool isFilled, const std::function<void()>& draw) {
  const auto* fill = ItemAt<TGxDisplayListMesh>(list, Fill);
  if (!fill || !context || IsLeftOut(context)) return;
  auto* visibility = RSe::Cast<TGxVisibilityPrimAttr>(fill->FindAttribute(TGxPrimitiveAttrType::Visibility).get());
  // With no attribute to switch, the list is drawn as it stands, whatever isFilled says.
  if (!visibility) return draw();
  // Has to be a named local: a temporary would end before draw() starts.
  const Held shown(visibility->IsOn(), isFilled, [&](bool isOn) { visibility->SetOn(isOn); });
  draw();
}

void ColorByScheme(TGxDLNodePrimAttrStack& stack, std::int32_t item) {
  stack.Push(RSe::New<TGxColorSchemeColorMaterialPrimAttr>(nullptr, GRxColor(0, 0, 0, 0), item, c_translated));
}

static SmartPtr<TGxPrimAttrStack> SidePass(ECulling culling, std::int32_t item) {
  const SmartPtr<TGxPrimAttrStack> pass = RSe::New<TGxPrimAttrStack>(nullptr);
  pass->Push(RSe::New<TGxFaceCullingPrimAttr>(nullptr, culling, c_own));
  pass->Push(RSe::New<TGxColorSchemeColorMaterialPrimAttr>(nullptr, GRxMaterial(), item, item, 0, 0, c_translated));
  return pass;
}

void ColorPlaneByScheme(TGxDLNodePrimAttrStack& stack, TGxDisplayListMesh* fill, std::int32_t front,
                        std::int32_t back) {
  ColorByScheme(stack, FWxColorScheme::WorkPlaneOutline);
  // The first pass hides the back faces and colours the front, the second does the reverse, so
  // each side of the one mesh gets its own colour. The passes go to the fill alone.
  const SmartPtr<TGxMultiPassPrimAttr> sides = RSe::New<TGxMultiPassPrimAttr>(nullptr, c_own);
  sides->AddPass(SidePass(HideBack, front));
  sides->AddPass(SidePass(HideFront, back));
  stack.Push(sides, fill);
}

}  // namespace workglyph
