#include "cachedgraphics/update/AMxCachedGraphicsUpdateHandler.h"

#include "cachedgraphics/base/CachedAttributes.h"
#include "cachedgraphics/base/CachedKeys.h"
#include "cachedgraphics/base/DiffMaps.h"
#include "cachedgraphics/scene/AMxCachedGraphicsComponentNode.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/CachedPatternNodes.h"
#include "cachedgraphics/scene/KWxCachedGraphicsSceneBuilder.h"
#include "cachedgraphics/update/AMxCachedGraphicsDataCollector.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "modelnodes/assembly/AMxAssmNode.h"

#include <algorithm>
#include <ranges>
#include <unordered_set>
#include <utility>

namespace {

using AssemblyHandler = AMxCachedGraphicsUpdateHandler;
using Collector = AMxCachedGraphicsDataCollector;
using Entry = CGx::CacheMetaDataMap::value_type;
using Type = CGx::InstanceType;

// The other entry is about the assembly itself.
bool IsOfAnInstance(const Entry& entry) { return !entry.first.InstanceIds().empty(); }

// A copy: the caller may remove them.
std::vector<RSeRef<TGxSceneNode>> ClientFeaturesOf(const TGxGroupNode& group) {
  std::vector<RSeRef<TGxSceneNode>> features;
  for (const RSeRef<TGxSceneNode>& child : group.GetChildren())
    if (child.GetTarget() && child->NodeType() == TGxSceneNode::ClientFeature) features.push_back(child);
  return features;
}

}  // namespace

bool AssemblyHandler::ResolveLiveNode() {
  m_liveNode = m_sceneDoc ? RSe::Cast<AMxAssmNode>(m_sceneDoc->SceneRoot().GetTarget()) : nullptr;
  return m_liveNode != nullptr;
}

UFRxPassiveOccPath AssemblyHandler::FullPath(const UFRxPassiveOccPath& entry) const { return Below(m_path, entry); }

UFRxPassiveOccPath AssemblyHandler::FullPath(const UFRxInstance& instance) const {
  UFRxPassiveOccPath full = m_path;
  instance.AppendPath(full);
  return full;
}

AssemblyHandler::Instance AssemblyHandler::InstanceNodeAt(const UFRxPassiveOccPath& full) const {
  return Instance(m_builder->Find(full));
}

// --- What has changed ------------------------------------------------------------------------------------------------

bool AssemblyHandler::CollectMetadata() {
  if (!m_isFull) return true;
  if (!m_component) return false;

  Collector cached(Collector::Instance, true, m_transform);
  cached.TraversePartScene(m_node);
  m_oldMetadata = std::move(cached.GetPktMap());

  Collector live(Collector::Instance, false, m_transform);
  live.SetShownByItself(m_builder->IsShownByItself(m_path));
  if (const Instance shownBy(m_node->InstanceObserver()); shownBy.HasTarget())
    live.SetPathContext(m_builder->GetRootRep(), shownBy->PassivePath());
  live.TraverseAssemblyScene(m_component);
  m_newMetadata = std::move(live.GetPktMap());

  if (const auto own = m_newMetadata.find({}); own != m_newMetadata.end()) {
    m_bodyOverrides = own->second->GetBodyOverrideMap();
    m_positionOverrides = own->second->GetPositionOverrideMap();
    DropOverridesOfEdited();
  }
  return !m_oldMetadata.empty() || !m_newMetadata.empty();
}

void AssemblyHandler::DropOverridesOfEdited() {
  std::erase_if(m_bodyOverrides,
                [&](const auto& replaced) { return !m_builder->HasSayWithin(m_path, FullPath(replaced.first)); });
  std::erase_if(m_positionOverrides, [&](const auto& moved) {
    UFRxPassiveOccPath around = FullPath(moved.first);
    if (moved.second.kind == Type::Instance) around.PopBack();
    return !m_builder->HasSayWithin(m_path, around);
  });
}

bool AssemblyHandler::CollectChanges() {
  if (!CollectMetadata()) return false;
  CompareOccurrences();
  ComparePatterns();
  return true;
}

void AssemblyHandler::NoteInstance(std::vector<UFRxInstance*>& list, const UFRxPassiveOccPath& entry) const {
  if (UFRxInstance* instance = m_component->FindInstance(entry.Back())) list.push_back(instance);
}

bool AssemblyHandler::ShowsAnotherDocument(const UFRxPassiveOccPath& entry) const {
  const Instance node = InstanceNodeAt(FullPath(entry));
  const UFRxInstance* instance = m_component->FindInstance(entry.Back());
  return node.HasTarget() && instance && node->ShownDocument() && node->ShownDocument() != instance->RefdDocument();
}

// An occurrence whose id has come to mean another component is gone, and one is added.
template <class Gone, class Added, class Kept>
void AssemblyHandler::CompareMetadata(Gone gone, Added added, Kept kept) const {
  DiffMaps(m_oldMetadata, m_newMetadata, gone, added, [&](const Entry& old, const Entry& now) {
    if (!IsOfAnInstance(old) || !ShowsAnotherDocument(old.first)) return kept(old, now);
    gone(old);
    added(now);
  });
}

void AssemblyHandler::CompareOccurrences() {
  const auto gone = [this](const Entry& old) {
    if (!IsOfAnInstance(old)) return;
    const UFRxPassiveOccPath full = FullPath(old.first);
    if (const Instance node = InstanceNodeAt(full); node.HasTarget()) m_toRemove.emplace(full, node);
  };
  const auto added = [this](const Entry& now) {
    if (IsOfAnInstance(now)) NoteInstance(m_toAdd, now.first);
  };
  const auto kept = [this](const Entry& old, const Entry& now) {
    const bool isSuppressed = now.second->IsFlagOn(Type::Suppressed);
    if (IsOfAnInstance(old) && isSuppressed != old.second->IsFlagOn(Type::Suppressed))
      NoteInstance(isSuppressed ? m_toSuppress : m_toUnsuppress, old.first);
  };
  CompareMetadata(gone, added, kept);
}

// An instance that joins its first pattern is moved there with the rest of the metadata. One that changes its element
// at the same depth stays where it hangs.
void AssemblyHandler::ComparePatterns() {
  const auto compare = [this](const Entry& old, const PatternPath& to, bool staysInAssembly) {
    const PatternPath& from = old.second->GetPatternPath();
    if (IsOfAnInstance(old) && !from.empty() && from.size() != to.size()) Rehang(old.first, from, to, staysInAssembly);
  };
  CompareMetadata([&](const Entry& old) { compare(old, {}, false); }, c_passOver,
                  [&](const Entry& old, const Entry& now) { compare(old, now.second->GetPatternPath(), true); });
}

// Takes a pattern instance out of its element. It then waits for another one, or for its removal; if it has only left
// its pattern, it comes back as a plain instance.
void AssemblyHandler::Rehang(const UFRxPassiveOccPath& entry, const PatternPath& from, const PatternPath& to,
                             bool staysInAssembly) {
  const UFRxPassiveOccPath full = FullPath(entry);
  const RSeRef<AMxCachedGraphicsPatternInstanceNode> node(m_builder->Find(full));
  bool isTakenOut = false;
  AMxCachedGraphicsPatternElementNode* element = nullptr;
  for (std::size_t i = 0; i + 1 < from.size(); i += 2) {
    AMxCachedGraphicsPatternNode* pattern = PatternToLeave(element, from[i]);
    if (!pattern) continue;
    element = m_builder->FindElement(pattern, from[i + 1]);
    if (!element) break;
    if (node.HasTarget() || !to.empty()) m_leftGroups.insert(m_leftGroups.end(), {pattern, element});
    if (!node.HasTarget()) continue;
    element->RemoveChild(node);
    isTakenOut = true;
  }
  if (!isTakenOut) return;

  if (!to.empty()) {
    m_toReparent[full] = {to, node};
  } else {
    m_toRemove.emplace(full, node);
    if (staysInAssembly) NoteInstance(m_toAdd, entry);
  }
}

// A nested pattern is looked for in the element around it first: those of other elements may have the same id.
AMxCachedGraphicsPatternNode* AssemblyHandler::PatternToLeave(AMxCachedGraphicsPatternElementNode* outer,
                                                              std::uint32_t id) {
  if (AMxCachedGraphicsPatternNode* nested = m_builder->FindPattern(outer, id, false)) return nested;
  const auto [known, isNew] = m_patternsById.try_emplace(id);
  if (isNew) known->second = m_builder->FindPattern(m_node.GetTarget(), id, true);
  return known->second.GetTarget();
}

// --- Removing. Destroy takes a node out of its group, and does so for thousands in one pass --------------------------

void AssemblyHandler::RemoveStaleNodes() {
  RemoveStaleLeaves();
  RemoveOccurrences();
  DestroyEmptiedPatterns();
  for (const UFRxInstance* instance : m_toSuppress) Suppress(*instance);
  for (const Node& feature : ClientFeaturesOf(*m_node.GetTarget())) RemoveStaleClientGraphics(feature);
  KWxCachedGraphicsUpdateHandler::RemoveStaleNodes();
}

void AssemblyHandler::RemoveIfStale(const Node& cached) {
  const auto* assembly = RSe::Cast<AMxCachedGraphicsComponentNode>(m_node.GetTarget());
  RemoveLeaf(cached, assembly && assembly->ForceDelete());
}

void AssemblyHandler::RemoveOccurrences() {
  for (const auto& [path, node] : std::exchange(m_toRemove, {})) {
    m_node->RemoveNodeAtOccPath(path);
    if (node.HasTarget()) node->Destroy(true);
  }
}

// Each is judged once, after all that hung below it.
void AssemblyHandler::DestroyEmptiedPatterns() {
  std::unordered_set<RSeRef<TGxGroupNode>> seen;
  std::erase_if(m_leftGroups, [&](const RSeRef<TGxGroupNode>& group) { return !seen.insert(group).second; });
  for (const RSeRef<TGxGroupNode>& group : m_leftGroups | std::views::reverse)
    if (group.HasTarget() && group->GetChildren().empty()) group->Destroy(false);
  m_leftGroups.clear();
}

void AssemblyHandler::Suppress(const UFRxInstance& instance) {
  const UFRxPassiveOccPath full = FullPath(instance);
  const Instance node = InstanceNodeAt(full);
  if (!node.HasTarget()) return;
  node->DestroyInstancedNode();
  m_builder->Add(full.MakePassiveKey(), node);
  node->SetSuppressed(true);
}

// --- Adding ----------------------------------------------------------------------------------------------------------

void AssemblyHandler::AddNewNodes() {
  Reparent();
  for (UFRxInstance* instance : m_toAdd)
    if (!instance->IsInstanceToFactory()) m_builder->AddInstance(instance, m_node.GetTarget(), m_path);
  for (UFRxInstance* instance : m_toUnsuppress) Unsuppress(*instance);
  for (const Node& feature : ClientFeaturesOf(*m_liveNode)) AddClientGraphics(feature);
  KWxCachedGraphicsUpdateHandler::AddNewNodes();
}

void AssemblyHandler::Reparent() {
  for (const auto& [path, move] : std::exchange(m_toReparent, {})) {
    if (!move.node.HasTarget()) continue;
    TGxGroupNode* element = m_builder->GetOrCreatePathToElement(m_node.GetTarget(), move.patternPath);
    if (element && !std::ranges::count(element->GetChildren(), Node(move.node))) element->AddChild(move.node);
  }
}

void AssemblyHandler::Unsuppress(UFRxInstance& instance) {
  const UFRxPassiveOccPath full = FullPath(instance);
  if (const Instance suppressed = InstanceNodeAt(full); suppressed.HasTarget()) {
    m_node->RemoveNodeAtOccPath(full);
    suppressed->Destroy(true);
  }
  m_builder->AddInstance(&instance, m_node.GetTarget(), m_path);
  if (const Instance fresh = InstanceNodeAt(full); fresh.HasTarget()) fresh->SetSuppressed(false);
}

// --- Refreshing ------------------------------------------------------------------------------------------------------

void AssemblyHandler::RefreshNodes() {
  m_switchedOff = SwitchesInForce(*m_liveNode).KindsOff();  // said on its occurrence, for its components too
  KWxCachedGraphicsUpdateHandler::RefreshNodes();
  ApplyLiveMetadata();

  // Only a full update has collected the overrides; any other would take them all away.
  auto* assembly = m_isFull ? RSe::Cast<AMxCachedGraphicsComponentNode>(m_node.GetTarget()) : nullptr;
  if (assembly) assembly->UpdateOverrideBodies(m_bodyOverrides);
  for (const Node& feature : ClientFeaturesOf(*m_node.GetTarget())) RefreshClientGraphics(feature);
  if (assembly) assembly->UpdateOverridePositions(m_positionOverrides, m_path);
}

// A node whose instance was deleted, and another placed with its id, finds that one here and hears what it has missed.
void AssemblyHandler::ApplyLiveMetadata() {
  m_builder->SetLocalRootOccPath(m_path.MakePassiveKey());
  for (const Entry& entry : m_newMetadata) {
    AMxCachedGraphicsInstanceNode* node = m_builder->ApplyStructure(FullPath(entry.first), *entry.second);
    if (!node || !IsOfAnInstance(entry)) continue;
    node->GetUFRxInstance();
    node->SetPosition(entry.second->GetTransform().ToMatrix3d());
    SetNodeUserVisibility(node, !entry.second->IsFlagOn(Type::HiddenByUser));
  }
  m_builder->ReactCacheGraphicsUFR();
}

// Occurrences that have new nodes, or hang elsewhere, need the design view's looks again.
bool AssemblyHandler::Finish() {
  const bool isFinished = KWxCachedGraphicsUpdateHandler::Finish();
  std::vector<UFRxPassiveOccPath> touched;
  for (const UFRxInstance* instance : m_toAdd)
    if (!instance->IsInstanceToFactory()) touched.push_back(FullPath(*instance));
  DiffMaps(m_oldMetadata, m_newMetadata, c_passOver, c_passOver, [&](const Entry& old, const Entry& now) {
    if (IsOfAnInstance(old) && old.second->GetPatternPath() != now.second->GetPatternPath())
      touched.push_back(FullPath(old.first));
  });
  if (m_builder) m_builder->ReapplyDesignView(touched);
  return isFinished;
}
