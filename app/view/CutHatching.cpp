#include "app/view/CutHatching.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/modeler/bodies/MIxSlice.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/retained/TGxCacheItems.h"
#include "host/scene/retained/TGxCacheShape.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "modelnodes/part/PMxBodyNode.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace {

using Line = std::array<OlGePoint3d, 2>;

// Parallel lines within a border that closes up. They run along one unit vector, and step by the other vector.
std::vector<Line> Rule(const std::vector<Line>& border, const OlGeVector3d& along, const OlGeVector3d& step) {
  const auto rowOf = [&](const OlGePoint3d& p) { return p.asVector().dotProduct(step) / step.dotProduct(step); };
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

// As mix::slice_body, for a body that is known by its triangles alone.
std::vector<Line> Slice(const TGxCacheShape& shape, const OlGePlane& plane) {
  std::vector<Line> border;
  for (const TGxCacheShape::Piece& piece : shape.Pieces())
    for (std::size_t i = 0; piece.kind == TGxCacheShape::Piece::Triangles && i < piece.indices.size(); i += 3) {
      const auto corner = [&](std::size_t which) {
        const GRxPoint3f& point = piece.points[piece.indices[i + which % 3]];
        return OlGePoint3d(point.x, point.y, point.z);
      };
      Line chord;
      std::size_t ends = 0;
      for (std::size_t side = 0; side < 3; ++side) {
        OlGePoint3d behind = corner(side), before = corner(side + 1);
        if (plane.signedDistanceTo(behind) > 0) std::swap(behind, before);
        const double from = plane.signedDistanceTo(behind), to = plane.signedDistanceTo(before);
        if (from <= 0 && to > 0) chord[ends++] = behind + (before - behind) * (from / (from - to));
      }
      if (ends == 2) border.push_back(chord);
    }
  return border;
}

// The function answers the border of the cut with a plane, within a tolerance.
template <class BorderOf>
void Hatch(TGxGraphicsContext& view, const GRxSlicerCapper& cuts, std::int32_t number, BorderOf borderOf) {
  const double pixelsApart = number / 2 % 2 ? 4.5 : 7;
  GRxDrawTarget& target = *view.GetDrawTarget();
  const double pixel = 1 / target.WorldToDevice(1.0, view.GetCamera().GetDistance());
  for (std::int32_t i = 0; i < cuts.GetPlaneCount(); ++i) {
    OlGePoint3d origin;
    OlGeVector3d u, v;
    cuts.GetPlane(i).getCoordSystem(origin, u, v);
    if (number % 2) v = -v;
    const std::vector<Line> border = borderOf(cuts.GetPlane(i), pixel / 4);
    for (Line& line : Rule(border, (u + v).normalize(), (u - v).normalize() * (pixelsApart * pixel)))
      if (cuts.GetPlaneCount() == 1 || Clip(line, cuts.GetLimit(i))) target.DrawLineStrip(line);
  }
}

void HatchBody(TGxSceneNode& node, TGxRenderContext& context, std::int32_t& number) {
  TGxSceneSliceCapAttr* section = context.SliceAttribute();
  if (!section || !section->GetSlicingMode() || !context.IsNodeShown()) return;
  const auto* leaf = RSe::Cast<TGxCachedGraphicsSceneNode>(&node);
  const TGxCacheShape* shape = leaf ? leaf->ShownShape() : nullptr;
  auto* body = RSe::Cast<PMxBodyNode>(leaf ? leaf->ShownFullGfxNode() : &node);
  const auto typeOfShape = [&] { return (leaf->GetCacheLeaf()->bodyFlags & TGxRealizationContext::BodyTypeBits) >> 1; };
  if (shape ? typeOfShape() == FBx::Surface : !body || body->GetType() == FBx::Surface) return;

  TGxGraphicsContext& view = *context.GraphicsContext();
  GRxSlicerCapper1Q1H3Q cuts;
  TGxDataUtil::InitSlicerCapper(cuts, section, &context, GRxMaterial::notAMaterial, true);
  view.GetDrawTarget()->SetModelingMatrix(context.NetXform());
  if (shape) return Hatch(view, cuts, number++, [&](const OlGePlane& plane, double) { return Slice(*shape, plane); });
  if (PMxBodyNode* other = body->GetOverrideBodyNode(&context); other && other->IsVisible()) body = other;
  HatchCuts(view, body->GetModelerBody(), cuts, number++);
}

// Of what shows there, and below. What is not in memory has not been drawn either, and in a light-weight view nothing
// has but the cached scene.
void HatchOccurrence(const RSeRef<TGxSceneNode>& node, TGxRenderContext& context, std::int32_t& number) {
  if (!node.IsLoaded()) return;
  const bool isLightWeight = context.GraphicsContext()->TestFlagAny(TGxGraphicsContext::LightWeight);
  if (isLightWeight && !context.Path().Empty() && !node->IsCachedNode()) return;
  const TGxVisitedNode visited(&context, node);
  if (context.HidesAllBelow()) return;
  if (const auto* group = RSe::Cast<TGxGroupNode>(node.GetTarget()))
    for (const RSeRef<TGxSceneNode>& child : group->GetChildren()) HatchOccurrence(child, context, number);
  if (const auto* instance = RSe::Cast<TGxInstanceNode>(node.GetTarget()))
    HatchOccurrence(instance->InstancedNode(), context, number);
  if (node->NodeType() == TGxSceneNode::Body) HatchBody(*node.GetTarget(), context, number);
}

}  // namespace

void HatchCuts(TGxGraphicsContext& view, const MIxBODY& body, const GRxSlicerCapper& cuts, std::int32_t number) {
  Hatch(view, cuts, number,
        [&](const OlGePlane& plane, double tolerance) { return mix::slice_body(body, plane, tolerance); });
}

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
