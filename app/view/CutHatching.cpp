#include "app/view/CutHatching.h"

#include "app/drafting/Hatching.h"
#include "app/model/Review.h"
#include "bodydl/engine/ViewTolerance.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "framework/nodes/KWxClientFeatureNode.h"
#include "host/framework/services/IFxMeshUtil.h"
#include "host/geometry/OlGeStretch.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/modeler/bodies/MIxSlice.h"
#include "host/modeler/bodies/mix.h"
#include "host/modeler/meshes/MIxCut.h"
#include "host/modeler/meshes/QMTxBlendrixBody.h"
#include "host/platform/CRect.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/retained/TGxCacheItems.h"
#include "host/scene/retained/TGxCacheShape.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "modelnodes/custom/TGxCustomBodyNode.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"
#include "modelnodes/part/PMxBodyNode.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>

namespace {

using Line = std::array<OlGePoint3d, 2>;

// The corners of a convex piece of a plane, in turn.
using Area = std::vector<OlGePoint3d>;

// Parallel lines within a border that closes up, as far as they cross what is seen of it. A point's product with `rows`
// tells its line, that with `along` where on the line it lies.
std::vector<Line> Rule(const std::vector<Line>& border, const Area& seen, const OlGeVector3d& along,
                       const OlGeVector3d& rows) {
  const auto rowOf = [&](const OlGePoint3d& p) { return p.asVector().dotProduct(rows); };
  const auto [least, most] = std::ranges::minmax(seen, {}, rowOf);
  const double first = rowOf(least), last = rowOf(most);
  std::map<double, std::vector<OlGePoint3d>> crossings;  // by row
  for (const auto& [a, b] : border) {
    const double from = rowOf(a), to = rowOf(b);
    for (double row = std::ceil(std::max(std::min(from, to), first)); row < std::max(from, to) && row <= last; ++row)
      crossings[row].push_back(a + (b - a) * ((row - from) / (to - from)));
  }
  std::vector<Line> lines;
  for (auto& [row, points] : crossings) {
    std::ranges::sort(points, {}, [&](const OlGePoint3d& p) { return p.asVector().dotProduct(along); });
    for (std::size_t i = 1; i < points.size(); i += 2) lines.push_back({points[i - 1], points[i]});
  }
  return lines;
}

// To what lies on the plane's positive side. False when nothing does.
bool Clip(Line& line, const OlGePlane& plane) {
  const double first = plane.signedDistanceTo(line[0]), second = plane.signedDistanceTo(line[1]);
  if ((first < 0) != (second < 0)) line[second < 0] = line[0] + (line[1] - line[0]) * (first / (first - second));
  return first >= 0 || second >= 0;
}

Area Clip(const Area& area, const OlGePlane& plane) {
  Area left;
  for (std::size_t i = 0; i < area.size(); ++i) {
    const OlGePoint3d &a = area[i], &b = area[(i + 1) % area.size()];
    const double first = plane.signedDistanceTo(a), second = plane.signedDistanceTo(b);
    if (first >= 0) left.push_back(a);
    if ((first < 0) != (second < 0)) left.push_back(a + (b - a) * (first / (first - second)));
  }
  return left;
}

Area Section(const BBox& box, const OlGePlane& plane) {
  if (box.IsEmpty()) return {};
  OlGePoint3d origin;
  OlGeVector3d u, v;
  plane.getCoordSystem(origin, u, v);
  const OlGePoint3d centre = plane.closestPointTo(box.Center());
  u *= box.Diagonal(), v *= box.Diagonal();
  Area area{centre + u + v, centre - u + v, centre - u - v, centre + u - v};
  for (const OlGeVector3d& axis : {OlGeVector3d::kXAxis, OlGeVector3d::kYAxis, OlGeVector3d::kZAxis}) {
    area = Clip(area, OlGePlane(box.min, axis));
    area = Clip(area, OlGePlane(box.max, -axis));
  }
  return area;
}

// Of a mesh that may have gaps, as that of a scan: only what closes is capped, and hatched.
std::vector<Line> Slice(const QMTxBlendrixBody& body, const OlGePlane& plane) {
  if (!body.GetMesh()) return {};
  std::vector<MIxLoop> loops;
  std::vector<OlGePoint3d> outline;
  MIxIntersectScan(*body.GetMesh(), plane, loops, outline);

  OlGePoint3d origin;
  OlGeVector3d u, v;
  plane.getCoordSystem(origin, u, v);
  std::vector<Line> border;
  for (const MIxLoop& loop : loops)
    for (std::size_t i = 0, last = loop.size() - 1; i < loop.size(); last = i++)
      border.push_back({origin + u * loop[last].x + v * loop[last].y, origin + u * loop[i].x + v * loop[i].y});
  return border;
}

// A plane of a part, as it lies in the world. Its axes are unit vectors there, and lean as the part does.
struct PlacedPlane {
  OlGePoint3d origin;
  OlGeVector3d u, v, normal;

  PlacedPlane(const OlGePlane& plane, const OlGeMatrix3d& place) {
    plane.getCoordSystem(origin, u, v);
    origin = place * origin;
    u = (place * u).normalize();
    v = place * v;
    v = (v - u * u.dotProduct(v)).normalize();
    normal = u.crossProduct(v);
  }
};

// In world space. Where the line of sight meets the plane, if that is behind the camera's target. One that is seen
// nearly edge-on is met far beyond the part, or nowhere.
double PixelSizeOn(const PlacedPlane& plane, TGxGraphicsContext& view) {
  constexpr double c_leastSlope = 0.25;
  const GRxCamera& camera = view.GetCamera();
  const double slope = std::max(std::abs(plane.normal.dotProduct(camera.GetViewDirection())), c_leastSlope);
  const double depth = std::abs(plane.normal.dotProduct(plane.origin - camera.GetPosition())) / slope;
  return 1 / view.GetDrawTarget()->WorldToDevice(1.0, std::max(depth, camera.GetDistance()));
}

// In world space. What is seen of the plane lies on their positive sides. Towards its horizon, and in a parallel view
// along it, the plane is no more than a line.
std::array<OlGePlane, 5> LimitsOfView(const PlacedPlane& plane, TGxGraphicsContext& view) {
  constexpr double c_margin = 1;  // pixels: lines have a width
  constexpr double c_leastSlope = 0.01;
  const CRect window = view.GetDrawTarget()->GetViewport();
  const double left = window.left - c_margin, right = window.right + c_margin;
  const double top = window.top - c_margin, bottom = window.bottom + c_margin;
  const auto through = [&](double x, double y) { return view.GetCamera().GetRayThrough(x, y, window); };
  const std::array corners{through(left, top), through(left, bottom), through(right, bottom), through(right, top)};
  std::array<OlGePlane, 5> limits;
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const GRxCamera::Ray &ray = corners[i], &next = corners[(i + 1) % corners.size()];
    const OlGeVector3d aside = next.origin + next.direction - (ray.origin + ray.direction);
    limits[i].set(ray.origin, aside.crossProduct(ray.direction));
  }
  const auto [eye, sight] = through((left + right) / 2, (top + bottom) / 2);
  const double farthest = std::abs(plane.normal.dotProduct(plane.origin - eye)) / c_leastSlope;
  limits.back().set(eye + sight * farthest, -sight);
  return limits;
}

// What a node shows, in its own space, while it shows that. The function answers the border of a cut; it is empty for
// what is not solid, and for what no section cuts.
struct Solid {
  BBox box;
  std::function<std::vector<Line>(const OlGePlane& plane, double tolerance)> borderOf;
};

void Hatch(TGxGraphicsContext& view, const GRxSlicerCapper& section, std::int32_t number, const Solid& solid) {
  const GRxSlicerCapper cuts = section.Through(solid.box, TGxCut::Caps);
  const double pixelsApart = number / 2 % 2 ? 4.5 : 7;
  GRxDrawTarget& target = *view.GetDrawTarget();
  const OlGeMatrix3d place = target.GetModelingMatrix();
  OlGePoint3d origin;
  OlGeVector3d x, y, z;
  place.getCoordSystem(origin, x, y, z);
  // Its product with a vector of the part is that of `v` with the vector's image in the world.
  const auto inPart = [&](const OlGeVector3d& v) {
    return OlGeVector3d(x.dotProduct(v), y.dotProduct(v), z.dotProduct(v));
  };
  const auto depthOf = [&](const OlGePoint3d& p) {
    return (place * p - view.GetCamera().GetPosition()).dotProduct(view.GetCamera().GetViewDirection());
  };
  for (std::int32_t i = 0; i < cuts.GetPlaneCount(); ++i) {
    Area seen = Section(solid.box, cuts.GetPlane(i));
    if (seen.empty()) continue;
    const PlacedPlane plane(cuts.GetPlane(i), place);
    for (OlGePlane& limit : LimitsOfView(plane, view)) seen = Clip(seen, limit.transformBy(place.inverse()));
    if (seen.empty()) continue;

    const double pixelThere = 1 / target.WorldToDevice(1.0, depthOf(std::ranges::min(seen, {}, depthOf)));
    const double finest = FinestTolerance() * solid.box.Diagonal();
    const std::vector<Line> border =
        solid.borderOf(cuts.GetPlane(i), std::max(pixelThere / 4 / OlGeMostStretch(place), finest));
    const OlGeVector3d u = inPart(plane.u), v = inPart(plane.v);
    std::vector<OlGeVector2d> sides;
    for (const auto& [a, b] : border) sides.push_back({(b - a).dotProduct(u), (b - a).dotProduct(v)});
    const double angle = AngleOfHatching(sides, static_cast<std::size_t>(number));
    const OlGeVector3d along = u * std::cos(angle) + v * std::sin(angle);
    const OlGeVector3d rows = (u * std::sin(angle) - v * std::cos(angle)) / (pixelsApart * PixelSizeOn(plane, view));
    for (Line& line : Rule(border, seen, along, rows))
      if (cuts.GetPlaneCount() == 1 || Clip(line, cuts.GetLimit(i))) target.DrawLineStrip(line);
  }
}

Solid SolidOf(const MIxBODY& body) {
  return {mix::get_entity_box(body),
          [body](const OlGePlane& plane, double tolerance) { return mix::slice_body(body, plane, tolerance); }};
}

Solid SolidOf(const TGxCacheLeaf& leaf) {
  const auto type = (leaf.bodyFlags & TGxRealizationContext::BodyTypeBits) >> 1;
  const bool isSheet = leaf.kind == TGxSceneNode::Body && type == FBx::Surface;
  const bool isOfClient = leaf.kind == TGxSceneNode::CustomGraphicsGroup;
  if (leaf.ignoresSlicing || isSheet || !(TGxCacheLeaf::IsBody(leaf.kind) || isOfClient)) return {};
  return {leaf.shape->Box(),
          [&leaf](const OlGePlane& plane, double) { return Slice(leaf.shape->ForToolkit(), plane); }};
}

Solid SolidOf(TGxMeshBodyNode& node) {
  IFxMeshUtil* meshes = IFxMeshUtil::Find();
  const MIxBlendrixBody* body = meshes ? meshes->GetMeshBody(&node) : nullptr;
  if (!body) return {};
  return {node.BoundingBox(nullptr), [body](const OlGePlane& plane, double) { return Slice(*body, plane); }};
}

Solid SolidOf(TGxSceneNode& node, TGxRenderContext& context) {
  const auto* leaf = RSe::Cast<TGxCachedGraphicsSceneNode>(&node);
  if (leaf && leaf->ShownShape()) return SolidOf(*leaf->GetCacheLeaf());
  TGxSceneNode* shown = leaf ? leaf->ShownFullGfxNode() : &node;
  if (auto* mesh = RSe::Cast<TGxMeshBodyNode>(shown)) return mesh->GetAllowSlicing() ? SolidOf(*mesh) : Solid();
  if (const auto* client = RSe::Cast<TGxCustomBodyNode>(shown))
    return client->GetAllowSlicing() ? SolidOf(client->GetBody()) : Solid();
  if (const auto* client = RSe::Cast<KWxClientFeatureNode>(shown)) {
    const auto* review = RSe::Cast<ReviewBody>(client->GetClientFeature().GetTarget());
    return review ? SolidOf(review->GetBody()) : Solid();
  }
  auto* body = RSe::Cast<PMxBodyNode>(shown);
  if (!body || body->GetType() == FBx::Surface) return {};
  PMxBodyNode* other = body->ShownInstead(context);
  return SolidOf((other ? other : body)->GetModelerBody());
}

void HatchNode(TGxSceneNode& node, TGxRenderContext& context, std::int32_t& number) {
  TGxSceneSliceCapAttr* section = context.SliceAttribute();
  if (!section || !section->GetSlicingMode() || !context.IsNodeShown()) return;
  const Solid solid = SolidOf(node, context);
  if (!solid.borderOf) return;
  TGxGraphicsContext& view = *context.GraphicsContext();
  GRxSlicerCapper1Q1H3Q cuts;
  TGxDataUtil::InitSlicerCapper(cuts, section, &context, GRxMaterial::notAMaterial, true);
  view.GetDrawTarget()->SetModelingMatrix(context.NetXform());
  Hatch(view, cuts, number++, solid);
}

// Of what shows there, and below. What is not in memory has not been drawn either. In a light-weight view nothing has
// but the cached scene, and in others all but that.
void HatchOccurrence(const RSeRef<TGxSceneNode>& node, TGxRenderContext& context, std::int32_t& number) {
  if (!node.IsLoaded()) return;
  const bool isLightWeight = context.GraphicsContext()->TestFlagAny(TGxGraphicsContext::LightWeight);
  if (isLightWeight && !context.Path().Empty() && !node->IsCachedNode()) return;
  if (!isLightWeight && RSe::Cast<AMxCachedGraphicsInstanceNode>(node.GetTarget())) return;
  const TGxVisitedNode visited(&context, node);
  if (context.HidesAllBelow()) return;
  if (const auto* group = RSe::Cast<TGxGroupNode>(node.GetTarget()))
    for (const RSeRef<TGxSceneNode>& child : group->GetChildren()) HatchOccurrence(child, context, number);
  if (const auto* instance = RSe::Cast<TGxInstanceNode>(node.GetTarget()))
    HatchOccurrence(instance->InstancedNode(), context, number);
  HatchNode(*node.GetTarget(), context, number);
}

}  // namespace

void CutHatching::OnRenderScene(TGxGraphicsContext* view) {
  if (!view->IsRenderStyleOn(TGxRenderStyle::Faces)) return;
  GRxDrawTarget& target = *view->GetDrawTarget();
  const GRxPushedState state(&target);
  target.EnableLighting(false);
  target.SetColor(GRxColor(0.12f, 0.12f, 0.14f, 1));
  target.SetLineStyle(GRxLineStyle(GRxLineStyle::Solid, 0.6f));

  TGxRenderContext context(view);
  std::int32_t number = 0;
  HatchOccurrence(Root(), context, number);
}
