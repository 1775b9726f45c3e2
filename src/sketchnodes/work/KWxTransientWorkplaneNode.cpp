/*
 * Draws a plane from four given corners and keeps it in front of the model. Both constructors end
 * in the one that takes a face, and the items are built from m_points. In Select, EnsureBuilt must
 * come before the base's Select, so that there are items to pick.
 */
#include "sketchnodes/work/KWxTransientWorkplaneNode.h"

#include "framework/core/Registry.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/FWxColorScheme.h"
#include "sketchnodes/work/WorkGlyphs.h"

RSE_REGISTER_TRANSIENT(KWxTransientWorkplaneNode, TGxDisplayListNode)
KWTG_HOOK(KWxTransientWorkplaneNode, c_pExtra)

KWxTransientWorkplaneNode::KWxTransientWorkplaneNode(Points points, const MIxFACE& face)
    : m_face(face), m_points(std::move(points)) {
  StandInFront(20, 3);
}

KWxTransientWorkplaneNode::KWxTransientWorkplaneNode(Points points, const MIxCOEDGE& edge)
    : KWxTransientWorkplaneNode(std::move(points), edge.IsNULL() ? MIxFACE() : mix::get_face(edge)) {
  // A delegating constructor can initialize no member itself, so the edge is assigned here. A null
  // edge skips the face lookup and leaves the face empty.
  m_edge = edge;
}

void KWxTransientWorkplaneNode::BuildDisplayList(Points points, RSeRef<TGxDisplayList> list) {
  if (points.size() >= 4) workglyph::BuildPlane(list, {points[0], points[1], points[2], points[3]});
}

void KWxTransientWorkplaneNode::Render(TGxRenderContext* context) { RenderPlane(context); }

void KWxTransientWorkplaneNode::Select(TGxSelectionContextBase* context) {
  c_pExtra->SetSelector(this);
  EnsureBuilt(context);
  WorkGlyphNode::Select(context);
}

BBox KWxTransientWorkplaneNode::BoundingBox(TGxSceneContext* context) {
  if (m_points.size() < 3) return {};
  // Two opposite corners suffice for a rectangle along the axes: (0,0,0), (4,0,0), (4,3,0) give
  // the box from (0,0,0) to (4,3,0).
  if (m_points.size() == 3) return PlacedBox(workglyph::BoxOf(std::array{m_points[0], m_points[2]}), context);
  return PlacedBox(workglyph::BoxOf(std::span(m_points).first(4)), context);
}

void KWxTransientWorkplaneNode::OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) {
  if (stack) ColorPlane(context, *stack, FWxColorScheme::TransientPlane, FWxColorScheme::TransientPlane);
}
