/*
 * Keeps the glyphs of constraints under one movable group and fills each glyph's display list only
 * when needed. Render, Select and BoundingBox all go through Populate, which fills the list once
 * and marks it with DLPopulated; Invalidate clears list and mark, so the next use builds it again.
 * What the list holds is up to the hook.
 */
#include "modelnodes/glyphs/AMxConstraintNode.h"

#include "framework/core/Children.h"
#include "framework/core/Registry.h"
#include "framework/nodes/FilledOnce.h"
#include "host/framework/model/AssemblyObjects.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"

// The children are transient, so a document gets nothing of them and they need not be taken out for saving.
template <>
struct RSeRow<AMxConstraintGroupNode> {
  using Parent = TGxGroupNode;
  static constexpr UTxLiteralStr name = u"AMxConstraintGroupNode";
  static constexpr bool basePartOnly = true;
  static constexpr auto Clone = &AMxConstraintGroupNode::Clone;
};
RSE_REGISTER(AMxConstraintGroupNode)
RSE_REGISTER_TRANSIENT(AMxConstraintNode, TGxDisplayListNode)
KWTG_HOOK(AMxConstraintNode, c_pExtra)

void AMxConstraintGroupNode::SetTransform(const OlGeMatrix3d& transform) {
  m_transform = transform;
  // Comes after the assignment, so that whoever reacts by reading Matrix gets the new value.
  NotifyChanges(Transform);
}

RSeRef<AMxConstraintNode> AMxConstraintGroupNode::GetConstraintNode(RSeRef<RDxAssyConstraint> constraint) {
  return FindChild<AMxConstraintNode>(
      *this, [&](const AMxConstraintNode& node) { return node.GetConstraint() == constraint; });
}

void AMxConstraintGroupNode::AddChild(RSeRef<TGxSceneNode> child) {
  auto* glyph = RSe::Cast<AMxConstraintNode>(child.GetTarget());
  // Other nodes are dropped without notice. The link back to the group is set only once the base
  // class has taken the child.
  if (!glyph) return;
  TGxGroupNode::AddChild(child);
  glyph->SetParentConsGPNode(this);
}

void AMxConstraintGroupNode::Invalidate(bool deep, std::int32_t code) {
  // The children are told even if `deep` is false.
  for (TGxSceneNode* child : ChildrenOf<TGxSceneNode>(*this)) child->Invalidate(deep, code);
  TGxGroupNode::Invalidate(deep, code);
}

UTxResult AMxConstraintGroupNode::Clone(AMxConstraintGroupNode* target, RSeCloneCommander*) {
  // Only the matrix is carried over; the offsets given out by the relationships manager are not.
  target->m_transform = m_transform;
  return {};
}

// --- One glyph -------------------------------------------------------------------------------------------------------

AMxConstraintNode::AMxConstraintNode(RSeRef<RDxAssyConstraint> constraint) : m_constraint(constraint) {
  Enable2DComponent(true);  // it reaches beyond its box
  c_pExtra->InitializeData(this);
}

AMxConstraintNode::~AMxConstraintNode() { Terminate(); }

void AMxConstraintNode::SetVisibility(bool visible) {
  m_isVisible = visible;
  // Empties the list and its mark, so that the next Populate acts on the new value.
  Invalidate(false, Rebuild);
}

void AMxConstraintNode::SetComponent(RSeRef<RDxComponentInstance> instance) { c_pExtra->SetComponent(this, instance); }
void AMxConstraintNode::LoadImages() { c_pExtra->LoadImages(this); }

void AMxConstraintNode::Populate(TGxSceneContext* context) {
  LoadImages();
  // A hidden glyph also counts as populated, with an empty list, and is not tried again until the
  // next Invalidate.
  PopulateOnce(m_flags, DLPopulated, [&] {
    if (m_isVisible) c_pExtra->PopulateGlyph(this, context);
    else ClearDisplayList();
  });
}

void AMxConstraintNode::Render(TGxRenderContext* context) {
  Populate(context);
  Observing::Render(context);
}

void AMxConstraintNode::Select(TGxSelectionContextBase* context) {
  Populate(context);
  // The hook has its say before the base class handles the pick.
  c_pExtra->Select(this, context);
  Observing::Select(context);
}

BBox AMxConstraintNode::BoundingBox(TGxSceneContext* context) {
  Populate(context);
  return AnchorBox(*this, context);
}

void AMxConstraintNode::Invalidate(bool deep, std::int32_t code) {
  ClearDisplayList();
  UnsetFlag(DLPopulated);
  Observing::Invalidate(deep, code);
}

void AMxConstraintNode::OnInitialize(RSeRef<RSeIDed> model) {
  Observing::OnInitialize(model);
  // Only the mark goes, not the items, so the hook may find old ones when it fills the list again.
  UnsetFlag(DLPopulated);
}

void AMxConstraintNode::OnTerminate() {
  Observing::OnTerminate();
  UnsetFlag(DLPopulated);
}
