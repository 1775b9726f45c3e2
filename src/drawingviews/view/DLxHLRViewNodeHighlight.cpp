// What a drawing view draws on request: highlights, and the gaps of a broken view.

#include "annotations/sheet/ContextInterface.h"
#include "annotations/sheet/DLxDisplayListUtils.h"
#include "drawingviews/targets/BrokenZoneBand.h"
#include "drawingviews/targets/DeviceTiles.h"
#include "drawingviews/view/DLxBodyDisplayList.h"
#include "drawingviews/view/DLxHLRViewNodeExtra.h"
#include "drawingviews/view/DLxHLRViewPassContext.h"
#include "host/modeler/bodies/MIxDualCurrency.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/retained/TGxPreviewContext.h"

#include <algorithm>
#include <cmath>
#include <utility>

// Of what is highlighted by itself: it wins against the lines that it lies on.
static constexpr std::int32_t c_priorityOfHighlight = 100;

// --- Of the model ----------------------------------------------------------------------------------------------------

void DLxHLRViewNode::DrawBodies(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, const BodyLists& lists,
                                const OlGeMatrix3d& transform, bool clip) {
  // A null graphics context draws nothing. No clip rectangle comes with the lists, so an empty one
  // goes to the pass context beside the clip flag.
  if (graphics) DLxHLRViewPassContext(this, graphics, attributes, transform, {}, clip).HighlightBodies(lists);
}

void DLxHLRViewNode::DrawBodies(TGxRenderContext* context, TGxPrimAttrCtx* attributes, const BodyLists& lists,
                                const OlGeMatrix3d& transform, bool clip) {
  // Only the render context is tested here; a null graphics context inside it is caught by the
  // overload that this calls.
  if (context) DrawBodies(context->GraphicsContext(), attributes, lists, transform, clip);
}

void DLxHLRViewNode::DrawEdges(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes,
                               RSeRef<DLxBodyDisplayList> list, RSeRef<PMxBodyNode> body,
                               std::vector<MIxDualCurrency>& edges, const OlGeMatrix3d& transform, bool clip) {
  if (!graphics) return;
  const bool heedsClip = !clip;  // a piece comes without its rectangle, which the draw target has
  // The pass context is a temporary that lasts until this statement ends, and the callback
  // captures by reference, so neither may be kept for use after DrawHighlight returns.
  DLxHLRViewPassContext(this, graphics, attributes, transform, {}, clip).DrawHighlight(heedsClip, [&] {
    // The list and each edge are tested inside the loop, so a null edge is passed over and the
    // ones after it are still drawn.
    for (const MIxDualCurrency& edge : edges)
      if (list.GetTarget() && !edge.IsNULL()) list->DrawHighlightedEdge(graphics, attributes, body, edge);
  });
}

void DLxHLRViewNode::DrawFaces(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes,
                               RSeRef<DLxBodyDisplayList> list, RSeRef<PMxBodyNode> body,
                               std::vector<MIxDualCurrency>& faces, const OlGeMatrix3d& transform, bool clip) {
  if (!graphics) return;
  // Faces pass false whatever the clip flag says, unlike edges, which pass its opposite.
  DLxHLRViewPassContext(this, graphics, attributes, transform, {}, clip).DrawHighlight(false, [&] {
    for (const MIxDualCurrency& face : faces)
      if (list.GetTarget() && !face.IsNULL()) list->DrawHighlightedFace(graphics, attributes, body, face);
  });
}

void DLxHLRViewNode::DrawEdge(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, RSeRef<DLxBodyDisplayList> list,
                              RSeRef<PMxBodyNode> body, const MIxDualCurrency& edge, const OlGeMatrix3d& transform,
                              const CRect& clipRect, bool clip) {
  if (!graphics) return;
  // The push has to come before SetDepthPriority, or the raised priority would be the one that is
  // saved. The pass context is destroyed at the end of its own statement, so it is gone before
  // this state is given back.
  const GRxPushedState state(graphics->GetDrawTarget(), GRxState::DepthPriority);
  graphics->GetDrawTarget()->SetDepthPriority(c_priorityOfHighlight);
  // This form is given its clip rectangle, so it passes true where DrawEdges has to derive the
  // value from the clip flag.
  DLxHLRViewPassContext(this, graphics, attributes, transform, clipRect, clip).DrawHighlight(true, [&] {
    if (list.GetTarget() && !edge.IsNULL()) list->DrawHighlightedEdge(graphics, attributes, body, edge);
  });
}

void DLxHLRViewNode::DrawCurve(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, OlGeCurve3d* curve,
                               const OlGeMatrix3d& transform, const CRect& clipRect, bool clip) {
  if (!graphics) return;
  const GRxPushedState state(graphics->GetDrawTarget(), GRxState::DepthPriority);
  graphics->GetDrawTarget()->SetDepthPriority(c_priorityOfHighlight);
  // A curve needs no display list: it goes straight to the draw target. With a null curve the pass
  // is still set up and left again, but nothing is drawn in it.
  DLxHLRViewPassContext(this, graphics, attributes, transform, clipRect, clip).DrawHighlight(true, [&] {
    if (curve) graphics->GetDrawTarget()->DrawCurve(curve, 0.0, nullptr);
  });
}

void DLxHLRViewNode::DrawCachedItem(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes,
                                    RSeRef<DLxBodyDisplayList> list, RSeRef<TGxOccurrenceTree> tree,
                                    TGxCachedRenderItem* item, const OlGeMatrix3d& transform, const CRect& clipRect,
                                    bool clip, bool content) {
  if (!graphics) return;
  graphics->GetDrawTarget()->Push(GRxState::DepthPriority);
  graphics->GetDrawTarget()->SetDepthPriority(c_priorityOfHighlight);
  // Written before the list draws the item, and for false as well as true, so that a value from an
  // earlier call does not linger.
  if (item) item->SetFlag(TGxCachedRenderItem::Content, content);
  DLxHLRViewPassContext(this, graphics, attributes, transform, clipRect, clip).DrawHighlight(true, [&] {
    if (list.GetTarget()) list->DrawHighlightedCachedItem(graphics, attributes, tree, item);
  });
}

// --- Of the view's own lines -----------------------------------------------------------------------------------------

static void ClipTo(GRxDrawTarget& target, const OlGePoint2d& lowerLeft, const OlGePoint2d& upperRight) {
  // The corners are points of the flat sheet, hence z = 0. Device corners (10.3, 20.7) and (30.2,
  // 40.1) give the rectangle 10, 41, 31, 20: the rounding moves each side outwards where device y
  // rises with sheet y, so pixels that are partly covered stay in.
  const OlGePoint2d from = target.WorldToDevice(OlGePoint3d(lowerLeft.x, lowerLeft.y, 0));
  const OlGePoint2d to = target.WorldToDevice(OlGePoint3d(upperRight.x, upperRight.y, 0));
  // Neither the switch nor the region is put back here. The caller has to have pushed the clipping
  // state first, as DrawEdge does.
  target.EnableClipping(true);
  target.SetClipRegion(
      InCurrentTile(target, {std::floor(from.x), std::ceil(to.y), std::ceil(to.x), std::floor(from.y)}));
}

// Draws one edge of the view's own lines as highlighted, or takes the highlight back. An unshaded
// view leaves the work to the base class; a shaded one fetches the display items of the edge and
// draws them itself, since taking a highlight back there means painting over it.
void DLxHLRViewNode::DrawEdge(TGxGraphicsContext* graphics, DLxEdgeProxy* edge, bool highlight, std::int32_t index) {
  if (!graphics) return;
  GRxDrawTarget& target = *graphics->GetDrawTarget();
  const GRxPushedState state(&target,
                             GRxState::DepthRange | GRxState::Clipping | GRxState::DepthTest | GRxState::LineStyle);
  // The corners are read only if the call returns true. This stands before the test for shading,
  // so the crop holds for the base class's drawing too.
  if (OlGePoint2d lowerLeft, upperRight; c_pExtra->GetCropRegionCorners(this, &lowerLeft, &upperRight))
    ClipTo(target, lowerLeft, upperRight);
  if (!IsShaded(graphics)) return DLxViewNode::DrawEdge(graphics, edge, highlight, index);

  std::vector<RSeRef<TGxDisplayListItem>> items;
  c_pExtra->GetEdgeItems(this, edge, &items);
  const auto draw = [&](std::span<const RSeRef<TGxDisplayListItem>> some, GRxColor color, bool keepsDepthTest) {
    for (const RSeRef<TGxDisplayListItem>& item : some) {
      // An item whose target is gone is skipped; the rest of the span is still drawn.
      if (!item.HasTarget()) continue;
      // Has to exist before the colour is set and the item drawn, and ends with each round, so
      // that one item's placement does not reach the next.
      const InItsLists placed(*graphics, *item.GetTarget());
      target.SetColor(color);
      DLxDisplayListUtils::DrawHilited(graphics, item, highlight, &color, keepsDepthTest);
    }
  };
  // The index counts from 1. With five items, index 2 gives only the second one, while 0, -1 or 6
  // gives all five. The cmp function compares signed with unsigned by value.
  const bool isOne = index >= 1 && std::cmp_less_equal(index, items.size());
  // Both spans look into the items vector and own nothing, so it must not grow or shrink from here
  // on.
  const std::span<const RSeRef<TGxDisplayListItem>> all(items),
      asked = isOne ? all.subspan(std::size_t(index) - 1, 1) : all;
  // Off when a highlight is taken back, so that strokes in the screen colour are not rejected for
  // lying behind what is already there.
  target.EnableDepthTest(highlight);
  if (highlight) {
    target.SetDepthRange(c_nearestOfLines, c_farthestOfLines);
    return draw(asked, GetHighlightColor(), true);
  }

  // Takes a highlight back: rubs it out, then draws the lines as they are over shaded faces.
  draw(asked, DLxDisplayListUtils::GetScreenColor(this), isOne);
  // All items are drawn again even if only one was rubbed out, because the strokes in the screen
  // colour may also have wiped parts of the others. With index 2 of five, one is rubbed out and
  // five are redrawn. The strategy is created after the rubbing out and so applies to the redraw
  // alone.
  const GRxVisibleLineStrategy visible(&target);
  draw(all, DimmedBorderColor(), true);
}

// --- Broken views ----------------------------------------------------------------------------------------------------

std::int32_t DLxHLRViewNode::DrawClipBrokenShadedZones(TGxRenderContext* context, TGxGraphicsContext* graphics,
                                                       TGxPrimAttrCtx* attributes, bool isShaded, bool isOffScreen,
                                                       RSeRef<DLxBodyDisplayList> list, RSeRef<TGxSceneNode> node,
                                                       const MIxDualCurrency& entity, OlGeCurve3d* curve,
                                                       RSeRef<TGxOccurrenceTree> tree, TGxCachedRenderItem* item,
                                                       EDrawMethod method) {
  return c_pExtra->DrawClipBrokenShadedZones(this, context, graphics, attributes, isShaded, isOffScreen, list, node,
                                             entity, curve, tree, item, method);
}

TGxCachedBrokenZoneItem* DLxHLRViewNode::GetCachedBrokenZone() {
  // Points at the view's own member: the caller owns nothing, and a later CacheBrokenZone changes
  // what an earlier caller sees. Null says that the view has no zones, not that nothing has been
  // cached yet.
  return c_pExtra->HasZones(*this) ? &m_cachedBrokenZone : nullptr;
}

void DLxHLRViewNode::CacheBrokenZone(const OlGePoint2d& first, const OlGePoint2d& second, const OlGeMatrix3d& transform,
                                     const CRect& clipRect, bool clip, const OlGePoint3d& corner1,
                                     const OlGePoint3d& corner2, std::int32_t zoneIndex) {
  // Replaces the whole item, so nothing of the former zone survives. The values stand in the order
  // in which the item takes them, which is not that of the parameters.
  m_cachedBrokenZone = {transform, clipRect, clip, first, second, corner1, corner2, zoneIndex};
}

void DLxHLRViewNode::CacheBrokenZoneForEdgeSelection(const OlGePoint3d& corner1, const OlGePoint3d& corner2,
                                                     std::int32_t zoneIndex) {
  // Only the corners and the index change. The transform, the clip rectangle and the two points
  // stay as the last CacheBrokenZone left them.
  m_cachedBrokenZone.corner1 = corner1;
  m_cachedBrokenZone.corner2 = corner2;
  m_cachedBrokenZone.zoneIndex = zoneIndex;
}

static void DrawBand(GRxDrawTarget* target, GRxLogicalContext& subject, const BrokenZoneBand& band,
                     const DLxHLRViewNode::Profile& profile, bool alongX) {
  if (!target) return;
  // The band is worked out as if it ran along x; for the other axis x and y are swapped on the way
  // in and again on the way out. The swap undoes itself: (3, 7) becomes (7, 3) and then (3, 7).
  const auto turned = [alongX](double x, double y) { return alongX ? OlGePoint2d{x, y} : OlGePoint2d{y, x}; };
  std::vector<OlGePoint2d> line;
  for (const OlGePoint3d& point : profile) line.push_back(turned(point.x, point.y));

  constexpr double c_depthOfBand = 0.01;
  // One fixed device depth, turned into model z, serves all corners, so the whole band lies in one
  // plane whatever the z of the profile.
  const double z = target->DeviceToModel({0, 0, c_depthOfBand}).z;
  for (const BrokenZoneBand::Quad& quad : band.Under(line)) {
    std::array<GRxPoint3f, 4> fan;
    // The corners keep the order of the quad, which is the order that the triangle fan needs.
    std::ranges::transform(quad, fan.begin(), [&](const OlGePoint2d& corner) {
      const OlGePoint2d point = turned(corner.x, corner.y);
      return GRxPoint3f(OlGePoint3d(point.x, point.y, z));
    });
    const AppliedLogicalContext applied(target, subject);
    target->DrawTriFan(fan);
  }
}

// The band of the forms that are told their axis.
static BrokenZoneBand BandAlong(bool alongX, const OlGePoint3d& first, const OlGePoint3d& second, double gapX,
                                double gapY) {
  if (alongX) return {.begin = first.x, .end = second.x, .innerEnd = second.x, .edge = second.y + gapX};
  // Along y both ends are widened by gapY, while the form along x leaves them alone. With first
  // (2, 1), second (10, 5), gapX 0.5 and gapY 0.25, the band runs from 0.75 to 5.25, with innerEnd
  // 5 and edge 10.5.
  return {.begin = first.y - gapY, .end = second.y + gapY, .innerEnd = second.y, .edge = second.x + gapX};
}

void DLxHLRViewNode::DrawZonesIsRemovedEndTreatment(GRxDrawTarget* target, Profile profile, OlGePoint3d first,
                                                    OlGePoint3d second, double gapX, double gapY) {
  // With first.x 2, second (10, 5), gapX 0.5 and gapY 0.25, the band runs from 1.5 to 10.5,
  // innerEnd stays at 10 and the edge lies at 5.25, beyond the second corner.
  const BrokenZoneBand band{
      .begin = first.x - gapX, .end = second.x + gapX, .innerEnd = second.x, .edge = second.y + gapY};
  DrawBand(target, m_shaderContext, band, profile, true);
}

void DLxHLRViewNode::DrawZonesIsRemovedEndTreatment(GRxDrawTarget* target, Profile profile, OlGePoint3d first,
                                                    OlGePoint3d second, double gapX, double gapY, bool alongX) {
  DrawBand(target, m_shaderContext, BandAlong(alongX, first, second, gapX, gapY), profile, alongX);
}

void DLxHLRViewNode::DrawZonesNoRemovedEndTreatment(GRxDrawTarget* target, Profile profile, OlGePoint3d first,
                                                    OlGePoint3d second, double gapX, double gapY) {
  const double end = second.x + gapX;
  // The edge is now on the side of the first corner, and the profile is run through backwards to
  // go with it. It came by value, so the caller's order is untouched.
  std::ranges::reverse(profile);
  DrawBand(target, m_shaderContext, {.begin = first.x - gapX, .end = end, .innerEnd = end, .edge = first.y - gapY},
           profile, true);
}

void DLxHLRViewNode::DrawZonesNoRemovedEndTreatment(GRxDrawTarget* target, Profile profile, OlGePoint3d first,
                                                    OlGePoint3d second, double gapX, double gapY, bool alongX) {
  BrokenZoneBand band = BandAlong(alongX, first, second, gapX, gapY);
  // Drops the difference that BandAlong makes between the two ends. Along y, an end of 5.25 with
  // an innerEnd of 5 becomes 5.25 for both; along x they are equal already.
  band.innerEnd = band.end;
  std::ranges::reverse(profile);
  DrawBand(target, m_shaderContext, band, profile, alongX);
}
