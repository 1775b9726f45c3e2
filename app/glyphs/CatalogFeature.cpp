/*
 * Makes the outline of a slot and hangs a catalog feature's edges in a part's scene, with one
 * child node for each place. The outline is a closed ring of points without a repeated end, on
 * which AddEdges relies.
 */
#include "app/glyphs/CatalogFeature.h"

#include "app/model/Part.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"

#include <cmath>
#include <numbers>

CatalogFeature CatalogFeature::Slot(double length, double width, double depth) {
  constexpr std::int32_t c_segments = 12;
  // A length of 4 and a width of 2 give radius 1 and centre 1. The first half circle then runs
  // from (1, -1) over (2, 0) to (1, 1), the second from (-1, 1) over (-2, 0) back to (-1, -1).
  const double radius = width / 2, centre = length / 2 - radius;
  CatalogFeature slot{{}, depth};
  for (const double side : {1, -1})
    for (std::int32_t i = 0; i <= c_segments; ++i) {
      const double angle = std::numbers::pi * i / c_segments;
      slot.outline.push_back({side * (centre + radius * std::sin(angle)), -side * radius * std::cos(angle)});
    }
  return slot;
}

// Mouth and floor, and what joins them at either end of the longer sides.
static void AddEdges(TGxDisplayList& list, const std::vector<OlGePoint2d>& outline, double depth) {
  // The index wraps round, so that the point after the last is the first and the rim closes.
  const auto corner = [&](std::size_t i, double z) {
    return OlGePoint3d(outline[i % outline.size()].x, outline[i % outline.size()].y, z);
  };
  for (const double z : {0.0, -depth}) {
    auto* rim = RSe::New<TGxDisplayListPolyLine>(&list);
    for (std::size_t i = 0; i <= outline.size(); ++i) rim->AddPoint(corner(i, z));
    list.Add(rim);
  }
  // In a slot of 4 by 2 with depth 1, the chords of the arcs are about 0.26 long and get no
  // upright lines; the two straight sides do, which makes four.
  for (std::size_t i = 0; i < outline.size(); ++i)
    if (corner(i, 0).distanceTo(corner(i + 1, 0)) > depth / 2)
      for (const std::size_t end : {i, i + 1})
        TGxDisplayListBuilder::GenItemLine(&list, corner(end, 0), corner(end, -depth));
}

PMxCatalogIntermediateNode& CatalogFeature::ShowOn(Part& part, const OlGeMatrix3d& place) const {
  auto* whole = RSe::New<PMxCatalogIntermediateNode>(&part.Node());
  whole->SetMatrix(place);
  for (const OlGeMatrix3d& within : places) {
    auto* pocket = RSe::New<PMxCatalogFeatureNode>(whole);
    pocket->SetMatrix(within);
    TGxDisplayList& list = *pocket->GetDisplayList().GetTarget();
    list.PushAttribute(RSe::New<TGxDepthRangePrimAttr>(pocket, 0.0, 0.1, 1));
    list.PushAttribute(RSe::New<TGxColorMaterialPrimAttr>(pocket, GRxColor(0.75f, 0.1f, 0.55f, 1), 1));
    // AddEdges takes an index modulo the number of points, which must not be zero.
    if (!outline.empty()) AddEdges(list, outline, depth);
    whole->AddChild(pocket);
  }
  part.Node().AddChild(whole);
  return *whole;
}
