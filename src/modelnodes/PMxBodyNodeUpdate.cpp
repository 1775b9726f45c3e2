// What happens to a body node when the model changes, and what shows of it.

#include "bodydl/BLxSourceMeshMap.h"
#include "framework/NodeAttributes.h"
#include "framework/VisibilityAttributes.h"
#include "host/framework/ModelObjects.h"
#include "host/framework/NMxBodyManager.h"
#include "modelnodes/ModelAttributes.h"
#include "modelnodes/PMxBodyNode.h"
#include "modelnodes/PMxPartNode.h"

#include <ranges>

bool PMxBodyNode::c_bColorTagChanges = false;

// Without a body manager, or without a target body, the node counts as not consumed.
static bool IsUsedUp(const PMxBodyNode& node) {
  const auto* bodies = RSe::Find<IFxBodyManagerUtil>(RSe::StaticInterfaceSet(), UTxGuidForIFxBodyManagerUtil);
  return bodies && node.GetBody().HasTarget() && bodies->IsConsumed(node.GetPartNode(), node.GetNodeId());
}

void PMxBodyNode::Invalidate(bool deep, std::int32_t code) {
  TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  // The codes that return here touch only the caches of the builder and never reach
  // Observing::Invalidate.
  switch (code) {
    case DropSource:
      return builder.ClearCachedSourceMesh();
    case DropCachedNode:
    case DropCachedNode + 1:
      // DropCachedNode passes false and the code one above it passes true.
      return builder.ClearCachedQVRNode(code != DropCachedNode);
    case ConstructionSurfaces:
      if (!IsConstructionSurface() || IsShrinkWrap() || IsQ2V()) return;
      // For a construction surface that is neither shrink wrap nor Q2V the code goes on as a mere
      // change of appearance, so the display list stays.
      code = Appearance;
      break;
  }
  // A surrogate keeps its display list on Rebuild, yet the code is still passed on.
  if (code == Rebuild && !m_isSurrogate) DropDisplayList();
  Observing::Invalidate(deep, code);
}

void PMxBodyNode::DropDisplayList() {
  m_isDisplayListValid = false;
  m_bodyDL.GetBuilder()->DirtyCachedQVRNodeAndSourceMesh();
  m_modelerBody = {};
  // The consumed state is asked for anew, since a model change may have used up the body or set it
  // free.
  SetConsumed(IsUsedUp(*this));
  m_bodyDL.ClearAll();
  m_faceEdges = {};
  m_isActive = true;
  m_bodyDL.Activate({});
}

// --- Visibility ------------------------------------------------------------------------------------------------------

void PMxBodyNode::SetVisible(RDxNode* model, bool flag) {
  // A consumed body can't be shown, but SetInvisible has no such check, so it can still be hidden.
  if (IsUsedUp(*this)) return;
  if (c_pExtra->SetVisibility(this, model, true, flag)) Invalidate(false, Appearance);
}

void PMxBodyNode::SetInvisible(RDxNode* model, bool flag) {
  if (c_pExtra->SetVisibility(this, model, false, flag)) Invalidate(false, Appearance);
}

void PMxBodyNode::SetOpaque(bool opaque) {
  if (c_pExtra->SetOpaque(this, opaque)) Invalidate(false, Appearance);
}

bool PMxBodyNode::IsVisible() const { return KWxUserVisibilityAttr::IsNodeUserVisible(this); }

bool PMxBodyNode::IsVisible(TGxSceneContext* context) {
  // Welds follow their own attribute and surfaces another; simulations and non-surfaces always
  // show. A missing attribute means visible.
  if (m_subType == Weldment) {
    const auto welds = FindAttr<KWxGlobalWeldVisibilityAttribute>(context);
    return !welds || welds->IsVisible();
  }
  if (m_subType == Simulation || GetType() != FBx::Surface) return true;
  const auto surfaces = FindAttr<KWxCnstrSurfaceVisAttribute>(context);
  return !surfaces || surfaces->GetVisibility();
}

// --- The node that an assembly shows instead -------------------------------------------------------------------------

PMxBodyNode* PMxBodyNode::GetOverrideBodyNode(TGxSceneContext* context) {
  const SmartPtr<TGxAttributeStack> stack = context ? context->AttributeStack() : nullptr;
  std::vector<SmartPtr<TGxAttribute>> overrides;
  if (!stack || !stack->FindAll(typeid(AMxNodeOverrideAttribute), overrides)) return nullptr;

  TGxScenePath edited;
  const bool isEditing = c_pExtra->GetEditTargetScenePath(edited);
  // Must come before the Pop below, because it compares with the full path of the edit target.
  const bool isInEdited = isEditing && context->Path().HasSameRootPath(edited);
  edited.Pop();
  // After the Pop the top is the node just above the edit target.
  const RSeRef<TGxSceneNode> aroundEdited = isEditing && edited.IsValid() ? edited.Top() : nullptr;

  // Walks from the last attribute found to the first, so the later one wins where several fit.
  for (const SmartPtr<TGxAttribute>& attribute : overrides | std::views::reverse) {
    auto& candidate = static_cast<AMxNodeOverrideAttribute&>(*attribute);
    const TGxScenePath* occurrence = candidate.GetOccurrencePath();
    if (!occurrence || !context->Concerns(candidate)) continue;
    // A copy, since MakeRelativeTo is called on it and the path of the attribute must stay as it
    // is.
    TGxScenePath below = *occurrence;
    if (isInEdited && below.Top().Value() && below.MakeRelativeTo(aroundEdited)) continue;
    auto* body = RSe::Cast<PMxBodyNode>(candidate.GetOverrideNode(isInEdited).GetTarget());
    // This very node is accepted even with a null modeler body; another node must have one, or the
    // search goes on.
    if (body && (body == this || !body->IsModelerBodyNull())) return body;
  }
  return nullptr;
}
