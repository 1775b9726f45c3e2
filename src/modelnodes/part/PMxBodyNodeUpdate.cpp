// What happens to a body node when the model changes, and what shows of it.

#include "bodydl/engine/BodyDLWalk.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "host/framework/model/ModelObjects.h"
#include "host/framework/model/NMxBodyManager.h"
#include "host/modeler/bodies/mix.h"
#include "host/runtime/RSeSegment.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "modelnodes/part/ModelAttributes.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <ranges>
#include <variant>

// Shared by all body nodes: it holds what the latest change of faces found in the display
// preferences.
bool PMxBodyNode::c_bColorTagChanges = false;

// Whether a later feature has consumed the body; nothing when the model cannot tell.
static std::optional<bool> IsUsedUp(const PMxBodyNode& node) {
  // An absent or empty manager gives no answer, and the callers treat that differently:
  // DropDisplayList keeps the flag as it was, while SetVisible goes on as if the body were not
  // consumed. An absent service counts as not consumed.
  const NMxBodyManager* manager = NMxPartResultUtil::GetBodyManager(RSe::DatabaseOf(node.GetBody()), true);
  if (!manager || manager->IsEmptyBodyManager()) return std::nullopt;
  const auto* bodies = RSe::StaticService<IFxBodyManagerUtil>();
  return bodies && bodies->IsConsumed(node.GetPartNode(), node.GetNodeId());
}

// Dropping the source mesh or the cached node ends here and does not reach Observing::Invalidate.
// Everything else goes on to it, ConstructionSurfaces as Appearance and only for construction
// surfaces that are neither shrinkwrap nor Q2V.
void PMxBodyNode::Invalidate(bool deep, std::int32_t code) {
  TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  switch (code) {
    case DropSource:
      return builder.ClearCachedSourceMesh();
    case DropCachedNode:
    case DropCachedNode + 1:
      return builder.ClearCachedQVRNode(code != DropCachedNode);
    case ConstructionSurfaces:
      if (!IsConstructionSurface() || IsShrinkWrap() || IsQ2V()) return;
      code = Appearance;
      break;
  }
  if (code == Rebuild && !m_isSurrogate) DropDisplayList();  // first: whoever is told may ask for the new box at once
  Observing::Invalidate(deep, code);
}

// Leaves the node empty and active, with nothing refilled yet. The modeller body and the edge map
// go together with the lists, as they refer to the body as it was before the change.
void PMxBodyNode::DropDisplayList() {
  m_isDisplayListValid = false;
  m_bodyDL.GetBuilder()->DirtyCachedQVRNodeAndSourceMesh();
  m_modelerBody = {};
  SetConsumed(IsUsedUp(*this).value_or(IsConsumed()));
  m_bodyDL.ClearAll();
  m_faceEdges = {};
  // From now on Save and Clone take ids from the modeller again instead of passing on the stored
  // ones.
  m_isActive = true;
  m_bodyDL.Activate({});
}

// --- Changes of some faces -------------------------------------------------------------------------------------------

bool PMxBodyNode::CanRenewFaces() {
  // Single faces can be exchanged only in an active node that already shows some, and whose body
  // carries no render data attribute. The modeller body must have been fetched before this is
  // asked.
  const TGxDisplayList* shown = m_bodyDL.GetBuilder()->GetFaceList();
  return m_isActive && shown && shown->Size() > 0 && !mix::get_attrib(m_modelerBody, mix::ATTRIB_MIX_RenderData);
}

// Documents may hold a list of edges that lacks some faces, or all. Balls have none, as the modeller knows while their
// faces are there.
bool PMxBodyNode::KnowsEdgesOf(const std::vector<MIxFACE>& faces) const {
  return std::ranges::all_of(faces, [this](const MIxFACE& face) {
    // A face passes if the map has edges for it, or if it still exists and the modeller finds none
    // on it. A deleted face can no longer be asked, so for it only the map counts.
    return !m_faceEdges.EdgesOf(face).empty() || (mix::is_FACE(face) && mix::get_all_edges(face).empty());
  });
}

// The colours that told faces apart lie on top of the others.
static void DropColorTags(TGxBodyDLBuilder& builder) {
  ForEachEntity(builder.GetDisplayList(), [](BodyEntity& entity) {
    // Only the topmost attribute goes: a stack of three loses the one at index 2. An empty stack
    // is skipped, since its size less one would not be a valid index.
    const SmartPtr<TGxPrimAttrStack> look = entity.GetAttributes();
    if (look && !look->IsEmpty()) look->Remove(look->At(look->Size() - 1).get());
  });
  builder.InvalidateCoalesced();
}

void PMxBodyNode::Invalidate(const std::vector<MIxFACE>& all, const std::vector<MIxFACE>& deleted,
                             const std::vector<MIxFACE>& modified, const std::vector<MIxFACE>& added) {
  m_modelerBody = {};
  FetchModelerBody();
  if (!CanRenewFaces()) return Invalidate(true, Rebuild);
  // The size of the threshold is the share of faces that may change, and a negative sign also asks
  // for colour tags. With -0.25 and 100 faces, 25 modified and added ones are renewed singly,
  // while 26 cause a full rebuild. Deleted faces do not count.
  const double share = DisplayPreferences().GetIncrInvalidateThresh();
  c_bColorTagChanges = share < 0;
  const bool isCheaper =
      static_cast<double>(modified.size() + added.size()) <= static_cast<double>(all.size()) * std::abs(share);
  // The last way out to a full rebuild, taken before anything has been removed.
  if (!isCheaper || !KnowsEdgesOf(deleted) || !KnowsEdgesOf(modified)) return Invalidate(true, Rebuild);

  TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  // Remembered before faces go, because removing and adding them can change the box that the
  // tolerances depend on.
  const double diagonal = builder.GetDiagonal();
  builder.DirtyCachedQVRNodeAndSourceMesh();
  RemoveFaces(deleted);
  // Modified faces are taken out and later added like new ones. The old edge map is needed for
  // this, so it is cleared only after the removal.
  RemoveFaces(modified);
  builder.Compact();
  if (c_bColorTagChanges) DropColorTags(builder);

  std::vector<MIxFACE> renewed = modified;
  renewed.insert(renewed.end(), added.begin(), added.end());
  AddFaces(renewed);
  // Tolerances are shares of the diagonal: faces that stay would not meet the new ones along round edges.
  if (builder.GetDiagonal() != diagonal) builder.InvalidateAll();
  m_faceEdges.Clear();
  for (const MIxFACE& face : all) c_pExtra->PopulateFaceEdgeMap(this, face);
  ClearPassiveFaceEdgeMap();
  m_bodyDL.CompactLists();
  builder.DeleteCribbedLODs();
  // Only tells the observers. Invalidate with Rebuild would drop the display list that was just
  // renewed.
  NotifyChanges(Rebuild);
}

void PMxBodyNode::RemoveFaces(const std::vector<MIxFACE>& faces) {
  for (const MIxFACE& face : faces) {
    m_bodyDL.DeleteFace(face, true);
    // Edges come from the map and not from the modeller, which no longer has those of deleted
    // faces.
    for (const MIxEDGE& edge : m_faceEdges.EdgesOf(face)) m_bodyDL.DeleteEdge(edge, true);
  }
}

void PMxBodyNode::AddFaces(const std::vector<MIxFACE>& faces) {
  c_pExtra->ClearDecalCache();
  IndexedEntries<MIxEDGE, std::monostate, EntityHash> edges;  // each once, in the order of the faces
  for (const MIxFACE& face : faces) {
    c_pExtra->PopulateBodyDLFace(this, face);
    // Looking up an edge enters it if it is new, so an edge between two renewed faces is drawn
    // once.
    for (const MIxEDGE& edge : mix::get_all_edges(face)) edges[edge];
  }
  for (const auto& [edge, none] : edges) c_pExtra->PopulateBodyDLEdge(this, edge);
}

// --- Visibility ------------------------------------------------------------------------------------------------------

void PMxBodyNode::SetVisible(RDxNode* model, bool flag) {
  // A consumed body cannot be shown again this way. SetInvisible has no such test, so hiding one
  // still works.
  if (IsUsedUp(*this).value_or(false)) return;
  // Appearance keeps the display list, and nothing is announced if the visibility did not change.
  if (c_pExtra->SetVisibility(this, model, true, flag)) Invalidate(false, Appearance);
}

void PMxBodyNode::SetInvisible(RDxNode* model, bool flag) {
  if (c_pExtra->SetVisibility(this, model, false, flag)) Invalidate(false, Appearance);
}

void PMxBodyNode::SetOpaque(bool opaque) {
  if (c_pExtra->SetOpaque(this, opaque)) Invalidate(false, Appearance);
}

bool PMxBodyNode::IsVisible() const { return KWxUserVisibilityAttr::IsNodeUserVisible(this); }

// The subtype is tested first, so a weldment follows the weld setting even if it is a surface.
// Where the context holds no such attribute, the body is visible.
bool PMxBodyNode::IsVisible(TGxSceneContext* context) {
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
  const auto isOverride = [](const SmartPtr<TGxAttribute>& attribute) { return NodeOverride::Of(*attribute); };
  // Ends early where nothing is overridden, before the edit target is looked up.
  if (!stack || std::ranges::none_of(*stack, isOverride)) return nullptr;

  TGxScenePath edited;
  const bool isEditing = c_pExtra->GetEditTargetScenePath(edited);
  const bool isInEdited = isEditing && PathInDocument(context->Path()).HasSameRootPath(edited);
  // Popping the last node leaves the path to what surrounds the edit target, and occurrences are
  // measured against that below.
  edited.Pop();
  const RSeRef<TGxSceneNode> aroundEdited = isEditing && edited.IsValid() ? edited.Top() : nullptr;

  // The outermost assembly has the longest way down to here, and the last word.
  PMxBodyNode* shown = nullptr;
  std::size_t longest = 0;
  // Walked from the end, and a path must be longer than the best so far. With lengths 2, 3, 3 in
  // the stack, the last one wins: the equal one before it and the shorter one are skipped.
  for (const SmartPtr<TGxAttribute>& attribute : *stack | std::views::reverse) {
    const NodeOverride* candidate = NodeOverride::Of(*attribute);
    const TGxScenePath* occurrence = candidate ? attribute->GetOccurrencePath() : nullptr;
    if (!occurrence || occurrence->Size() <= longest || !context->Concerns(*attribute)) continue;
    // A copy, so that making it relative leaves the attribute's own path alone.
    TGxScenePath below = *occurrence;
    if (isInEdited && below.Top().Value() && below.MakeRelativeTo(aroundEdited)) continue;
    auto* body = RSe::Cast<PMxBodyNode>(candidate->GetOverrideNode(isInEdited).GetTarget());
    // Another body without a modeller body would show nothing and is passed over, while this node
    // itself is accepted even then. The length is recorded only after acceptance, so a rejected
    // override does not shut out a shorter one.
    if (!body || (body != this && body->IsModelerBodyNull())) continue;
    shown = body;
    longest = occurrence->Size();
  }
  return shown;
}
