/*
 * Implements the point and the planes that are drawn at a centre of gravity. Both ask the parent
 * for its cached centre whenever their matrix is wanted, so they follow it without being told.
 * Their items lie in the node's own coordinates, and the matrix alone turns and places them.
 * Picking first tells the hook which node is concerned, then makes sure that the items exist.
 */
#include "sketchnodes/work/COGWorkNodes.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Registry.h"
#include "framework/nodes/FilledOnce.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/FWxColorScheme.h"
#include "sketchnodes/work/WorkGlyphs.h"

using namespace workglyph;

RSE_REGISTER_ROW(KWxCOGWorkplaneNode, TGxDisplayListNode,
                 static constexpr std::tuple fields{RSeField(&Self::m_cog), RSeField(&Self::m_flags),
                                                    RSeField(&Self::m_lowerLeft), RSeField(&Self::m_upperRight),
                                                    RSeField(&Self::m_matrix)};
                 static constexpr auto BeforeSave = &Self::BeforeSave)
RSE_REGISTER_ROW(KWxCOGWorkpointNode, TGxDisplayListNode,
                 static constexpr std::tuple fields{RSeField(&Self::m_cog), RSeField(&Self::m_flags),
                                                    RSeField(&Self::m_matrix)};
                 static constexpr auto BeforeSave = &Self::BeforeSave)
KWTG_HOOK(KWxCOGWorkplaneNode, c_pExtra)
KWTG_HOOK(KWxCOGWorkpointNode, c_pExtra)

COGWorkNode::COGWorkNode(RSeRef<KWxCOGNode> cog, std::int32_t depth, std::int32_t priority) : m_cog(cog) {
  Enable2DComponent(true);  // its box does not tell how far it reaches on the screen
  StandInFront(depth, priority);
  PushScreenSize(*m_displayList.GetTarget());
}

// As a view has it. Most centres stay hidden, and need no items.
void COGWorkNode::BeforeSave(RSeStream&) {
  // Called for its effect: m_matrix is a stored field and must hold the current centre before it
  // is written. The context is not used, so null will do.
  Matrix(nullptr);
  // A node without a parent, or whose parent has no such attribute or a hidden one, is saved
  // without building anything.
  const auto visibility = m_cog.HasTarget() ? FindAttr<KWxCOGAttribute>(*m_cog.GetTarget()) : nullptr;
  if (visibility && visibility->IsVisible()) EnsureBuilt(nullptr);
}

const OlGeMatrix3d& COGWorkNode::Matrix(TGxSceneContext*) {
  // Only the translation is replaced, so the axes set by the plane's constructor survive. With the
  // centre at (1, 2, 3) the translation becomes (1, 2, 3), whatever the plane's kind.
  return m_matrix.setTranslation(GetPoint() - OlGePoint3d());
}

OlGePoint3d COGWorkNode::GetPoint() {
  const KWxCOGNode* cog = m_cog.GetTarget();
  return cog ? cog->GetCachedCG() : OlGePoint3d();
}

// The lower left corner keeps its default, the origin, so a new plane is a square of 2 by 2 until
// its corners are set.
KWxCOGWorkplaneNode::KWxCOGWorkplaneNode(RSeRef<KWxCOGNode> cog, std::int32_t kind)
    : COGWorkNode(cog, 20, 3), m_upperRight(2, 2, 0) {
  const OlGeVector3d &x = OlGeVector3d::kXAxis, &y = OlGeVector3d::kYAxis, &z = OlGeVector3d::kZAxis;
  // The kind is itself one of the flag bits, so it is stored with them.
  m_flags = static_cast<std::uint32_t>(kind);
  // An XY plane keeps the identity. The corner (2, 2, 0) lands on (0, 2, 2) for ZY and on (2, 0,
  // 2) for XZ, before the translation.
  if (kind == ZY) m_matrix.setCoordSystem({}, z, y, x);
  if (kind == XZ) m_matrix.setCoordSystem({}, x, z, y);
}

void KWxCOGWorkplaneNode::BuildDisplayList(const OlGePoint3d& lowerLeft, const OlGePoint3d& upperRight,
                                           RSeRef<TGxDisplayList> list) {
  BuildPlane(list, CornersOf(lowerLeft, upperRight));
}

// Works on a list that BuildDisplayList has filled: it moves the items that are there for the new
// corners.
void KWxCOGWorkplaneNode::UpdateBox(const OlGePoint3d& lowerLeft, const OlGePoint3d& upperRight,
                                    RSeRef<TGxDisplayList> list) {
  MovePlane(list, CornersOf(lowerLeft, upperRight));
}

void KWxCOGWorkplaneNode::Render(TGxRenderContext* context) { RenderPlane(context); }

void KWxCOGWorkplaneNode::Select(TGxSelectionContextBase* context) {
  // The hook hears of the node before anything is built or picked.
  c_pExtra->SetSelector(this);
  EnsureBuilt(context);
  WorkGlyphNode::Select(context);
}

BBox KWxCOGWorkplaneNode::BoundingBox(TGxSceneContext* context) {
  // Computed from the stored corners and not from the items, so it does not need the list to be
  // built.
  return PlacedBox(BoxOf(std::array{m_lowerLeft, m_upperRight}), context);
}

void KWxCOGWorkplaneNode::OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) {
  // The two sides get different colours of the scheme; without a stack there is nothing to colour.
  if (stack) ColorPlane(context, *stack, FWxColorScheme::WorkPlaneFront, FWxColorScheme::WorkPlaneBack);
}

// Depth and priority are both higher than the 20 and 3 of the planes through the same centre.
KWxCOGWorkpointNode::KWxCOGWorkpointNode(RSeRef<KWxCOGNode> cog) : COGWorkNode(cog, 50, 5) {}

void KWxCOGWorkpointNode::BuildDisplayList(RSeRef<TGxDisplayList> list) {
  SetFlag(c_built);
  // The point is made at the node's own origin; Matrix carries it to the centre.
  BuildPoint(list, {});
}

void KWxCOGWorkpointNode::Render(TGxRenderContext* context) {
  // The items are made at the first drawing, so a point that is never drawn, picked or saved while
  // visible costs none.
  EnsureBuilt(context);
  WorkGlyphNode::Render(context);
}

void KWxCOGWorkpointNode::Select(TGxSelectionContextBase* context) {
  c_pExtra->SetSelector(this);
  EnsureBuilt(context);
  WorkGlyphNode::Select(context);
}

BBox KWxCOGWorkpointNode::BoundingBox(TGxSceneContext* context) { return AnchorBox(*this, context); }

void KWxCOGWorkpointNode::OnTranslateAttributes(TGxSceneContext*, TGxDLNodePrimAttrStack* stack) {
  if (stack) ColorByScheme(*stack, FWxColorScheme::WorkPoint);
}
