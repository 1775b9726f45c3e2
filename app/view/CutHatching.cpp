#include "app/view/CutHatching.h"

#include "app/drafting/Hatching.h"
#include "app/model/Review.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "framework/nodes/KWxClientFeatureNode.h"
#include "host/geometry/OlGeStretch.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/modeler/bodies/MIxSlice.h"
#include "host/modeler/meshes/MIxCut.h"
#include "host/modeler/meshes/QMTxBlendrixBody.h"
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
#include "modelnodes/mesh/MeshItems.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"
#include "modelnodes/part/PMxBodyNode.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>

namespace {

using Line = std::array<OlGePoint3d, 2>;

// Parallel lines within a border that closes up. A point's product with `rows` tells its line, that with `along` where
// on the line it lies.
std::vector<Line> Rule(const std::vector<Line>& border, const OlGeVector3d& along, const OlGeVector3d& rows) {
  const auto rowOf = [&](const OlGePoint3d& p) { return p.asVector().dotProduct(rows); };
  std::map<double, std::vector<OlGePoint3d>> crossings;  // by row
  for (const auto& [a, b] : border) {
    const double from = rowOf(a), to = rowOf(b);
    for (double row = std::ceil(std::min(from, to)); row < std::max(from, to); ++row)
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

// Where a plane meets what is known by its triangles alone. They may leave gaps, as those of a scan: only what closes
// is capped, and hatched.
class Triangles {
 public:
  void Add(std::span<const GRxPoint3f> points, std::span<const std::uint32_t> corners) {
    const auto first = static_cast<std::uint32_t>(m_values.size() / 3);
    for (const GRxPoint3f& point : points) m_values.insert(m_values.end(), {point.x, point.y, point.z});
    for (const std::uint32_t corner : corners) m_corners.push_back(first + corner);
  }

  std::vector<Line> Slice(const OlGePlane& plane) const {
    QMTxBlendrixBody body(nullptr);
    body.InitializeScan(m_values, m_corners);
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

 private:
  std::vector<float> m_values;
  std::vector<std::uint32_t> m_corners;
};

// A plane of a part, as it lies in the world. Its axes are unit vectors there, and lean as the part does.
struct PlacedPlane {
  OlGePoint3d origin;
  OlGeVector3d u, v;

  PlacedPlane(const OlGePlane& plane, const OlGeMatrix3d& place) {
    plane.getCoordSystem(origin, u, v);
    origin = place * origin;
    u = (place * u).normalize();
    v = place * v;
    v = (v - u * u.dotProduct(v)).normalize();
  }
};

// In world space. Where the line of sight meets the plane, if that is behind the camera's target. One that is seen
// nearly edge-on is met far beyond the part, or nowhere.
double PixelSizeOn(const PlacedPlane& plane, TGxGraphicsContext& view) {
  constexpr double c_leastSlope = 0.25;
  const GRxCamera& camera = view.GetCamera();
  const OlGeVector3d normal = plane.u.crossProduct(plane.v);
  const double slope = std::max(std::abs(normal.dotProduct(camera.GetViewDirection())), c_leastSlope);
  const double depth = std::abs(normal.dotProduct(plane.origin - camera.GetPosition())) / slope;
  return 1 / view.GetDrawTarget()->WorldToDevice(1.0, std::max(depth, camera.GetDistance()));
}

// The function answers the border of the cut with a plane, within a tolerance.
template <class BorderOf>
void Hatch(TGxGraphicsContext& view, const GRxSlicerCapper& cuts, std::int32_t number, BorderOf borderOf) {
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
  for (std::int32_t i = 0; i < cuts.GetPlaneCount(); ++i) {
    const PlacedPlane plane(cuts.GetPlane(i), place);
    const double pixel = PixelSizeOn(plane, view);
    const std::vector<Line> border = borderOf(cuts.GetPlane(i), pixel / 4 / OlGeMostStretch(place));
    const OlGeVector3d u = inPart(plane.u), v = inPart(plane.v);
    std::vector<OlGeVector2d> sides;
    for (const auto& [a, b] : border) sides.push_back({(b - a).dotProduct(u), (b - a).dotProduct(v)});
    const double angle = AngleOfHatching(sides, static_cast<std::size_t>(number));
    const OlGeVector3d along = u * std::cos(angle) + v * std::sin(angle);
    for (Line& line : Rule(border, along, (u * std::sin(angle) - v * std::cos(angle)) / (pixelsApart * pixel)))
      if (cuts.GetPlaneCount() == 1 || Clip(line, cuts.GetLimit(i))) target.DrawLineStrip(line);
  }
}

// Answers the border of a cut; empty for what is not solid, and for what no section cuts.
using Solid = std::function<std::vector<Line>(const OlGePlane& plane, double tolerance)>;

Solid SolidOf(const MIxBODY& body) {
  return [body](const OlGePlane& plane, double tolerance) { return mix::slice_body(body, plane, tolerance); };
}

Solid SolidOf(Triangles triangles) {
  return [triangles = std::move(triangles)](const OlGePlane& plane, double) { return triangles.Slice(plane); };
}

Solid SolidOf(const TGxCacheLeaf& leaf) {
  const auto type = (leaf.bodyFlags & TGxRealizationContext::BodyTypeBits) >> 1;
  const bool isSheet = leaf.kind == TGxSceneNode::Body && type == FBx::Surface;
  const bool isOfClient = leaf.kind == TGxSceneNode::CustomGraphicsGroup;
  if (leaf.ignoresSlicing || isSheet || !(TGxCacheLeaf::IsBody(leaf.kind) || isOfClient)) return {};
  Triangles triangles;
  for (const TGxCacheShape::Piece& piece : leaf.shape->Pieces())
    if (piece.kind == TGxCacheShape::Piece::Triangles) triangles.Add(piece.points, piece.indices);
  return SolidOf(std::move(triangles));
}

Solid SolidOf(const TGxMeshBodyNode& mesh) {
  Triangles triangles;
  for (const TGxDisplayListIndexedMesh* item : IndexedMeshesOf(mesh.GetDisplayList().GetTarget()))
    if (!item->IsLines() && item->GetCoordinateSet() && item->GetCoordinateIndexSet())
      triangles.Add(item->GetCoordinateSet()->Get(), item->GetCoordinateIndexSet()->Get());
  return SolidOf(std::move(triangles));
}

Solid SolidOf(TGxSceneNode& node, TGxRenderContext& context) {
  const auto* leaf = RSe::Cast<TGxCachedGraphicsSceneNode>(&node);
  if (leaf && leaf->ShownShape()) return SolidOf(*leaf->GetCacheLeaf());
  TGxSceneNode* shown = leaf ? leaf->ShownFullGfxNode() : &node;
  if (const auto* mesh = RSe::Cast<TGxMeshBodyNode>(shown)) return mesh->GetAllowSlicing() ? SolidOf(*mesh) : Solid();
  if (const auto* client = RSe::Cast<TGxCustomBodyNode>(shown))
    return client->GetAllowSlicing() ? SolidOf(client->GetBody()) : Solid();
  if (const auto* client = RSe::Cast<KWxClientFeatureNode>(shown)) {
    const auto* review = RSe::Cast<ReviewBody>(client->GetClientFeature().GetTarget());
    return review ? SolidOf(review->GetBody()) : Solid();
  }
  auto* body = RSe::Cast<PMxBodyNode>(shown);
  if (!body || body->GetType() == FBx::Surface) return {};
  PMxBodyNode* other = body->GetOverrideBodyNode(&context);
  return SolidOf((other && other->IsVisible() ? other : body)->GetModelerBody());
}

void HatchNode(TGxSceneNode& node, TGxRenderContext& context, std::int32_t& number) {
  TGxSceneSliceCapAttr* section = context.SliceAttribute();
  if (!section || !section->GetSlicingMode() || !context.IsNodeShown()) return;
  const Solid solid = SolidOf(node, context);
  if (!solid) return;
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
