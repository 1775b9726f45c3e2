/*
 * Builds line, point, mesh and polyline items and hands them back by reference. The public methods
 * go through Append, which allocates in the list's segment and then adds to the list, so an item
 * that is returned is already a member. Meshes and polylines are appended empty and get their
 * arrays afterwards. Curves are reduced to a line or a polyline before they reach Append.
 */
#include "host/scene/lists/TGxDisplayListBuilder.h"

#include "host/geometry/OlGeCurve3d.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"

#include <cmath>

// Makes an item in the list's segment and appends it. Empty without a list.
template <class Item, class... Arguments>
static RSeRef<Item> Append(RSeRef<TGxDisplayList> list, Arguments&&... arguments) {
  // An unset list leaves both pointers null, and the null item turns into an empty reference on
  // return.
  TGxDisplayList* target = list.GetTarget();
  Item* item = target ? RSe::New<Item>(target, std::forward<Arguments>(arguments)...) : nullptr;
  if (item) target->Add(item, 0);
  return item;
}

template <class Point>
static RSeRef<TGxDisplayListMesh> AppendMesh(RSeRef<TGxDisplayList> list, std::span<const Point> points,
                                             std::span<const std::uint32_t> indices,
                                             std::span<const GRxVector3f> normals) {
  RSeRef<TGxDisplayListMesh> mesh = Append<TGxDisplayListMesh>(list);
  // The reference is empty without a list, and then the arrays have nowhere to go.
  if (mesh.HasTarget()) {
    mesh->SetPoints(points);
    mesh->SetConnectivity(indices);
    mesh->SetNormals(normals);
  }
  return mesh;
}

RSeRef<TGxDisplayListMesh> TGxDisplayListBuilder::GenItemMesh(RSeRef<TGxDisplayList> list,
                                                              std::span<const GRxPoint3f> points,
                                                              std::span<const std::uint32_t> indices,
                                                              std::span<const GRxVector3f> normals) {
  return AppendMesh(list, points, indices, normals);
}

RSeRef<TGxDisplayListMesh> TGxDisplayListBuilder::GenItemMesh(RSeRef<TGxDisplayList> list,
                                                              std::span<const OlGePoint3d> points,
                                                              std::span<const std::uint32_t> indices,
                                                              std::span<const GRxVector3f> normals) {
  return AppendMesh(list, points, indices, normals);
}

RSeRef<TGxDisplayListLine> TGxDisplayListBuilder::GenItemLine(RSeRef<TGxDisplayList> list, const OlGePoint3d& start,
                                                              const OlGePoint3d& end) {
  return Append<TGxDisplayListLine>(list, start, end);
}

RSeRef<TGxDisplayListPoint> TGxDisplayListBuilder::GenItemHotPoint(RSeRef<TGxDisplayList> list,
                                                                   const OlGePoint3d& position, std::int32_t kind) {
  return Append<TGxDisplayListPoint>(list, position, kind);
}

RSeRef<TGxDisplayListItem> TGxDisplayListBuilder::GenItem(RSeRef<TGxDisplayList> list, const OlGeCurve3d* curve, bool) {
  static constexpr double c_maxAngle = 5;  // degrees between two segments
  // Curves of type External are refused before they are measured or evaluated.
  if (!curve || curve->type() == OlGeCurve3d::External) return {};
  // At least one segment, since the count divides the parameter below.
  const std::int32_t segments = std::max(curve->segmentsFor(0, c_maxAngle, 0), 1);
  // One segment needs two points only, which a line item holds without an array.
  if (segments == 1) return GenItemLine(list, curve->evalPoint(0), curve->evalPoint(1));

  std::vector<OlGePoint3d> points;
  points.reserve(static_cast<std::size_t>(segments) + 1);
  // Dividing anew for each point, instead of adding up a step, makes the last parameter exactly 1,
  // so the end of the curve is hit. Four segments give five points, at 0, 0.25, 0.5, 0.75 and 1.
  for (std::int32_t i = 0; i <= segments; ++i) points.push_back(curve->evalPoint(static_cast<double>(i) / segments));
  RSeRef<TGxDisplayListPolyLine> polyline = Append<TGxDisplayListPolyLine>(list);
  if (polyline.HasTarget()) polyline->SetPoints(points);
  return polyline;
}
