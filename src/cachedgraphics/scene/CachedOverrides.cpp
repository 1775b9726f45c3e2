/*
 * Carries replaced bodies and moved places from the assembly that asks for them down to the
 * occurrences concerned. An assembly stores both under paths that start at itself; its instance
 * puts its own path in front and hands them to the builder, which is asked by full paths.
 * UpdateOverrideBodies and UpdateOverridePositions exchange the stored entries and mark what the
 * change touches. CollectBodyOverrides and UpdatePositionOverrides read those marks later, to
 * choose between cache and live assembly or to put an occurrence back in its own place.
 */
#include "cachedgraphics/base/CachedKeys.h"
#include "cachedgraphics/base/DumpedTable.h"
#include "cachedgraphics/scene/AMxCachedGraphicsComponentNode.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/CachedBodyNodes.h"
#include "cachedgraphics/scene/CachedGeometryNodes.h"
#include "framework/core/Children.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/cachedgraphics/UFRxOccurrence.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "modelnodes/assembly/AMxAssmNode.h"
#include "modelnodes/assembly/AMxNodeOverrideAttribute.h"
#include "modelnodes/part/PMxBodyNode.h"

#include <algorithm>
#include <set>

// Other bodies and other places for single occurrences. An assembly node keeps those that its document asks for. In
// every refresh its instance hands them to the builder, where the instances below, which come later, find theirs.

namespace {

using Assembly = AMxCachedGraphicsComponentNode;
using Builder = KWxCachedGraphicsSceneBuilder;
using Instance = AMxCachedGraphicsInstanceNode;

// What an override moves: an occurrence, or one of its work features. These go by the same path.
struct MovedThing {
  UFRxPassiveOccPath path;
  std::uint32_t kind, nodeId;
  // Gives the order that std::set needs and the equality used further down. The matrix is no part
  // of it, so a thing moved to another place is still the same thing.
  auto operator<=>(const MovedThing&) const = default;
};

MovedThing ThingMovedBy(const UFRxPassiveOccPath& path, const auto& position) {
  // An occurrence is named by its path alone, so its nodeId is set to 0: entries with nodeId 5 and
  // 0 for the same occurrence compare equal, while work features 5 and 6 stay apart.
  return {path, position.kind, position.kind == CGx::InstanceType::Instance ? 0 : position.nodeId};
}

std::set<MovedThing> ThingsMovedBy(const Assembly::PositionOverrides& overrides) {
  std::set<MovedThing> things;
  for (const auto& [path, moved] : overrides) things.insert(ThingMovedBy(path, moved));
  return things;
}

}  // namespace

// --- The bodies of an assembly node ----------------------------------------------------------------------------------

void Assembly::InsertBodyOverride(const UFRxPassiveOccPath& path, std::uint32_t bodyId) {
  m_bodyOverrides.emplace(path, bodyId);
}

// One that stays may be another body by now, so it is marked like those that come and go.
void Assembly::UpdateOverrideBodies(const BodyOverrides& overrides) {
  // Former and new pairs together, each once: going from A1, B2 to B2, C3 marks A1, B2 and C3.
  std::set<std::pair<UFRxPassiveOccPath, std::uint32_t>> concerned(m_bodyOverrides.begin(), m_bodyOverrides.end());
  concerned.insert(overrides.begin(), overrides.end());
  for (const auto& [path, bodyId] : concerned) DirtyCachedGraphicsBodyNode(path.MakePassiveKey(), bodyId);
  m_bodyOverrides = overrides;
}

// The key starts at this assembly. False means no builder, no instance, or an override that the
// builder already holds for the body; true is given even when no cached body was found to mark.
bool Assembly::DirtyCachedGraphicsBodyNode(const WString& key, std::uint32_t bodyId) {
  Builder* builder = GetSceneBuilder();
  const Instance* instance = CachedInstance();
  if (!builder || !instance) return false;
  const WString fullKey = Below(instance->PassivePath(), UFRxPassiveOccPath(key)).MakePassiveKey();
  if (builder->GetOverrideMap(fullKey).contains(bodyId)) return false;  // an assembly further up has the last word

  const auto body = builder->GetCachedGraphicsBodyNode(fullKey, static_cast<std::int32_t>(bodyId));
  if (body.HasTarget()) {
    builder->SetDirty(fullKey);
    // CollectBodyOverrides reads this flag: unless the node is an invisible one, its body is then
    // fetched from the live assembly.
    body->SetUseFullGfxNode(true, false);
  }
  return true;
}

RSeRef<PMxBodyNode> Assembly::GetOverrideBodyNode(const UFRxPassiveOccPath& path, std::uint32_t bodyId) {
  const UFRxRep* rep = GetUFRxRep();
  const FWxSceneDoc* document = rep ? rep->SceneDoc(UFRxDocument::MayLoad) : nullptr;
  const AMxAssmNode* live = document ? RSe::Cast<AMxAssmNode>(document->SceneRoot().GetTarget()) : nullptr;
  if (!live || !live->Attributes()) return {};

  for (const SmartPtr<TGxAttribute>& attribute : *live->Attributes()) {
    if (!TGxIsSameType(attribute->GetTypeId(), typeid(AMxNodeOverrideAttribute))) continue;
    const auto& override = static_cast<const AMxNodeOverrideAttribute&>(*attribute);
    const UFRxOccurrence* occurrence = override.GetUFRxOccurrence();
    if (!occurrence || occurrence->PassiveOccPath() != path || override.GetOriginalBodyNodeId() != bodyId) continue;
    PMxBodyNode* body = RSe::Cast<PMxBodyNode>(override.GetOverrideNode(false).GetTarget());
    // The first match ends the search, even when its body is missing or empty.
    return body && !body->IsModelerBodyNull() ? body : nullptr;
  }
  return {};
}

// The upper assembly is asked first, and its entry ends the search whatever body comes of it. For
// path 4, 2, 9 this assembly looks up 4, 2, 9, then the one instanced at 4 looks up 2, 9 with
// prefix 4. Prefix and path together stay the path from the starting assembly, which finding the
// instance nodes needs.
RSeRef<PMxBodyNode> Assembly::FindOverrideBodyNode(const UFRxPassiveOccPath& path, std::uint32_t bodyId,
                                                   const UFRxPassiveOccPath& prefix) {
  const std::vector<std::uint32_t>& ids = path.InstanceIds();
  // Ends the descent, and ensures that front and begin + 1 below have an id to work on.
  if (ids.empty()) return {};
  const auto [first, last] = m_bodyOverrides.equal_range(path);
  if (std::any_of(first, last, [&](const auto& entry) { return entry.second == bodyId; }))
    return GetOverrideBodyNode(path, bodyId);

  const UFRxPassiveOccPath child = Below(prefix, ids.front()), rest(std::vector(ids.begin() + 1, ids.end()));
  const RSeRef<Instance> instance = GetCachedGraphicsInstanceNode(child);
  Assembly* below = instance.HasTarget() ? instance->InstancedAssembly() : nullptr;
  return below ? below->FindOverrideBodyNode(rest, bodyId, child) : nullptr;
}

// --- Its places ------------------------------------------------------------------------------------------------------

void Assembly::InsertPositionOverride(const UFRxPassiveOccPath& path, const PositionOverrideData& position) {
  const CGx::NodeData moved{true, position.kind, position.nodeId, CGx::Matrix(position.transform)};
  const auto first = m_positionOverrides.lower_bound(path);
  // lower_bound may give the end or an entry of a later path, so both are ruled out before the
  // values are compared.
  if (first != m_positionOverrides.end() && first->first == path && first->second == moved) return;
  m_positionOverrides.emplace(path, moved);
}

// The occurrence of what is no longer moved is marked, unless an assembly further up moves the same.
void Assembly::UpdateOverridePositions(const PositionOverrides& overrides, const UFRxPassiveOccPath& occurrence) {
  Builder* builder = GetSceneBuilder();
  // Both sets are taken before the stored map is replaced, or the former one would be lost.
  const std::set<MovedThing> former = ThingsMovedBy(m_positionOverrides), now = ThingsMovedBy(overrides);
  m_positionOverrides = overrides;
  if (!builder) return;
  for (const MovedThing& thing : former) {
    // Moved to another place is still moved: if A gets a new matrix and B is dropped, only B goes
    // on.
    if (now.contains(thing)) continue;
    const UFRxPassiveOccPath full = Below(occurrence, thing.path);
    Instance* instance = builder->FindInstanceNode(full);
    if (!instance || instance->IsPositionOutOfDate()) continue;
    std::vector<PositionOverrideData> fromAbove;
    builder->FindPositionOverrides(full.MakePassiveKey(), fromAbove);
    // Other entries may share the path: a move of work feature 5 from above does not stand in for
    // one of the occurrence itself.
    const auto isThat = [&](const PositionOverrideData& moved) { return ThingMovedBy(thing.path, moved) == thing; };
    if (std::ranges::none_of(fromAbove, isThat)) instance->SetPositionOutOfDate(true);
  }
}

bool Assembly::ClearPositionOverrides() {
  bool hasAny = false;
  for (KWxCachedGraphicsGeometrySceneNode* feature : ChildrenOf<KWxCachedGraphicsGeometrySceneNode>(*this)) {
    // The features keep their matrices, so the result says that there are features to place anew,
    // not that one was moved.
    feature->ClearOverrideMatrix();
    hasAny = true;
  }
  return hasAny;
}

void Assembly::SetPositionOverride(std::uint32_t nodeId, const OlGeMatrix3d& matrix) {
  if (auto* feature = RSe::Cast<KWxCachedGraphicsGeometrySceneNode>(FindChildNode(nodeId, 0).GetTarget()))
    feature->SetMatrix(matrix);
}

void Assembly::DumpOverrides(RSeDumpAttrs& attrs) const {
  DumpMap(attrs, u"BodyOverrideMap", m_bodyOverrides, {u"Path", u"BodyId"},
          [](const auto& entry) { return std::pair(entry.first.MakePassiveKey(), entry.second); });
  DumpMap(attrs, u"PositionOverrideMap", m_positionOverrides, {u"Path", u"NodeId", u"OverrideTransf"},
          [](const auto& entry) {
            const auto& [path, moved] = entry;
            return std::tuple(path.MakePassiveKey(), moved.nodeId, DumpedMatrix(moved.matrix.ToMatrix3d()));
          });
}

// --- An instance's share of a refresh --------------------------------------------------------------------------------

bool Instance::HasDirtyChildInstanceAlongPath(KWxCachedGraphicsSceneBuilder* builder, const UFRxPassiveOccPath& path) {
  if (!builder) return false;
  UFRxPassiveOccPath reached = m_path;
  for (const std::uint32_t id : path.InstanceIds()) {
    // From 1 with path 4, 2 this looks at 1, 4 and then 1, 4, 2; the instance itself is not asked.
    reached.PushBack(id);
    const Instance* node = builder->FindInstanceNode(reached);
    if (node && (node->IsEdited() || node->IsUnresolved()) && node->InstancedNode().HasTarget()) return true;
  }
  return false;
}

// The cache holds overridden bodies as they were shown, so the live assembly is asked only for those that it can no
// longer stand for.
void Instance::CollectBodyOverrides(KWxCachedGraphicsSceneBuilder* builder) {
  Assembly* assembly = builder ? InstancedAssembly() : nullptr;
  if (!assembly) return;
  Assembly::BodyOverrides overrides;
  assembly->GetCachedBodyOverrideMap(overrides);
  for (const auto& [path, bodyId] : overrides) {
    const WString key = Below(m_path, path).MakePassiveKey();
    if (builder->GetOverrideMap(key).contains(bodyId)) continue;

    const auto body = builder->GetCachedGraphicsBodyNode(key, static_cast<std::int32_t>(bodyId));
    // The cache serves only while its body is shown without the full-graphics node or is
    // invisible, and no instance on the way is edited or unresolved with its instanced node at
    // hand. For a body that the cache lacks, the live assembly is asked.
    const bool cacheServes = body.HasTarget() && (!body->GetUseFullGfxNode() || body->IsInvisibleCachedNode()) &&
                             !HasDirtyChildInstanceAlongPath(builder, path);
    const RSeRef<PMxBodyNode> override = cacheServes ? nullptr : assembly->GetOverrideBodyNode(path, bodyId);
    if (body.HasTarget() && override.HasTarget()) body->SetFullGfxNode(override);
    // Entered even when the override is null: the entry claims the body, so the same check for an
    // assembly further down passes it over.
    builder->AddOverride(key, {{bodyId, override}});
  }
}

void Instance::CollectPositionOverrides(KWxCachedGraphicsSceneBuilder* builder) {
  const Assembly* assembly = builder ? InstancedAssembly() : nullptr;
  if (!assembly) return;
  Assembly::PositionOverrides overrides;
  assembly->GetCachedPositionOverrideMap(overrides);
  for (const auto& [path, moved] : overrides)
    builder->AddPositionOverride(Below(m_path, path).MakePassiveKey(),
                                 {moved.flag, moved.kind, moved.nodeId, moved.matrix.ToMatrix3d()});
}

// Whether the occurrence itself is among what they move.
bool Instance::ApplyPositionOverrides(const KWxCachedGraphicsSceneBuilder& builder) {
  std::vector<PositionOverrideData> positions;
  builder.FindPositionOverrides(m_path.MakePassiveKey(), positions);
  bool isMoved = false;
  // One key holds moves of the occurrence and of its work features, and the kind tells them apart.
  // Without an instanced assembly the latter have nowhere to go.
  for (const PositionOverrideData& moved : positions)
    if (moved.kind == CGx::InstanceType::Instance) {
      SetPosition(moved.transform);
      isMoved = true;
    } else if (Assembly* assembly = InstancedAssembly()) {
      assembly->SetPositionOverride(moved.nodeId, moved.transform);
    }
  return isMoved;
}

// True when the instanced assembly must place its work features anew.
bool Instance::UpdatePositionOverrides(KWxCachedGraphicsSceneBuilder* builder) {
  if (!builder) return false;
  const bool isMoved = ApplyPositionOverrides(*builder);
  if (!IsPositionOutOfDate()) return false;
  // Marked but no longer moved, the occurrence goes back to the place that its own instance gives.
  if (!isMoved) SetPosition(KWxCachedGraphicsSceneBuilder::GetTransform(GetUFRxInstance()));
  // Clearing after applying undoes nothing, since it leaves the matrices alone and only tells
  // views.
  return InstancedAssembly() && InstancedAssembly()->ClearPositionOverrides();
}
