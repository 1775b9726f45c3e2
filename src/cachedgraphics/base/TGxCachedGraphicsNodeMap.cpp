/*
 * Keeps the tables of one cached scene, each looked up by the text key of an occurrence or of
 * something below it. A registered node may be deleted while its entry stays; lookups then answer
 * null, and the entry waits to be replaced, removed or swept out. Flags and overrides are stored
 * apart from the nodes, so removing a node leaves them in place. The sweep of lost occurrences
 * also consults the pending keys, which join the two sides.
 */
#include "cachedgraphics/base/TGxCachedGraphicsNodeMap.h"

#include "cachedgraphics/base/CachedKeys.h"
#include "cachedgraphics/base/DumpedTable.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/scene/nodes/TGxSceneNode.h"

#include <algorithm>
#include <functional>
#include <tuple>

namespace {

// Whatever hangs below an occurrence has the separator in its key, so "4:17" passes and "4:17_5"
// does not.
bool IsOccurrenceKey(const WString& key) {
  return key != CachedKey::Root && key.find(CachedKey::BeforeLeaf) == WString::npos;
}

// Two tests in turn. Statuses 3 and 5 spare a path at once, but only with mayReturn set and isLost
// clear; every other outcome goes on to the second test.
bool IsStale(const UFRxPassiveOccPath& path, UFRxRep& root) {
  constexpr std::int32_t c_statusesThatMayReturn[] = {3, 5};
  UFRxActiveOccPath reached;
  bool mayReturn = false, isLost = false;
  const std::int32_t status = path.ActiveOccPath(&root, reached, &mayReturn, &isLost, nullptr, nullptr);
  if (std::ranges::count(c_statusesThatMayReturn, status) && mayReturn && !isLost) return false;

  // Resolving may end at a different occurrence, so the result is turned back into a passive path
  // and has to equal the one asked for.
  const UFRxActiveOccPath active = path.ActiveOccPath(&root);
  return active.IsEmpty() || active.PassiveOccPath() != path;
}

// FNV-1a, the low byte of each unit first.
std::uint64_t RankInDump(const WString& key) {
  constexpr std::uint64_t c_offsetBasis = 14695981039346656037u, c_prime = 1099511628211u;
  std::uint64_t hash = c_offsetBasis;
  for (const char16_t unit : key) {
    // Each unit takes two rounds even when its high byte is zero, so "4:17" goes through eight.
    hash = (hash ^ (unit & 0xffu)) * c_prime;
    hash = (hash ^ (unit >> 8u)) * c_prime;
  }
  return hash;
}

}  // namespace

// Occurrences come in the order of their ids, and so find their buckets side by side in memory.
std::size_t TGxCachedGraphicsNodeMap::KeyHash::operator()(const WString& key) const noexcept {
  // The digits and the colon are the eleven consecutive codes 48 to 58, so keys of equal length
  // act like numbers in base 11: "4:17" and "4:18" hash to values one apart. Long keys wrap
  // around, which is harmless for unsigned arithmetic.
  constexpr std::size_t c_base = 11;  // the digits, and the colon that follows them
  std::size_t hash = 0;
  for (const char16_t unit : key) hash = hash * c_base + unit;
  return hash;
}

// An entry whose node was deleted does not block its key but is overwritten. Adding the same node
// again answers true.
bool TGxCachedGraphicsNodeMap::Add(const WString& key, RSeRef<TGxSceneNode> node) {
  RSeRef<TGxSceneNode>& registered = m_nodes.try_emplace(key, node).first->second;
  if (registered.IsTargetDeleted()) registered = node;
  return registered == node;
}

// Null means either an unknown key or a node that has been deleted since.
TGxSceneNode* TGxCachedGraphicsNodeMap::Find(const WString& key) const {
  const auto entry = m_nodes.find(key);
  return entry == m_nodes.end() ? nullptr : entry->second.GetTarget();
}

// The entry goes in either case; the answer only tells whether its node was still alive.
bool TGxCachedGraphicsNodeMap::Remove(const WString& key) {
  const auto entry = m_nodes.extract(key);
  return entry && !entry.mapped().IsTargetDeleted();
}

void TGxCachedGraphicsNodeMap::RemoveStalePaths(UFRxRep* root) {
  if (!root) return;
  std::erase_if(m_nodes, [&](const auto& entry) {
    if (!IsOccurrenceKey(entry.first)) return false;
    const UFRxPassiveOccPath path(entry.first);
    return IsStale(path, *root) && !IsBelowPending(path);
  });
}

// The update that waits will need the key to find the node, and to take it out of the scene.
bool TGxCachedGraphicsNodeMap::IsBelowPending(UFRxPassiveOccPath path) const {
  // The first step up comes before the first test, so a pending mark on the path itself does not
  // count: for "4:17:2" the keys asked are "4:17" and "4".
  for (path.PopBack(); !path.InstanceIds().empty(); path.PopBack())
    if (IsPending(path.MakePassiveKey())) return true;
  return false;
}

// An unknown key and one that was set to false answer alike.
bool TGxCachedGraphicsNodeMap::IsDeferred(const WString& key) const {
  const auto entry = m_deferred.find(key);
  return entry != m_deferred.end() && entry->second;
}

// Marks are not counted: one call with false ends the waiting, however often it was set.
void TGxCachedGraphicsNodeMap::SetPending(const WString& key, bool pending) {
  if (pending) m_pending.insert(key);
  else m_pending.erase(key);
}

// With body 7 there already, a map of 7 and 8 adds only 8.
void TGxCachedGraphicsNodeMap::AddOverride(const WString& key, const OverrideBodyMap& bodies) {
  m_bodyOverrides[key].insert(bodies.begin(), bodies.end());
}

OverrideBodyMap TGxCachedGraphicsNodeMap::GetOverrideMap(const WString& key) const {
  const auto entry = m_bodyOverrides.find(key);
  return entry == m_bodyOverrides.end() ? OverrideBodyMap() : entry->second;
}

// Entries under one key pile up, even for the same nodeId, until the map is cleaned.
bool TGxCachedGraphicsNodeMap::AddPositionOverride(const WString& key, const PositionOverrideData& position) {
  m_positionOverrides.emplace(key, position);
  return true;
}

// Matches are appended in the order in which they were added.
bool TGxCachedGraphicsNodeMap::FindPositionOverrides(const WString& key,
                                                     std::vector<PositionOverrideData>& found) const {
  const auto [first, end] = m_positionOverrides.equal_range(key);
  for (auto entry = first; entry != end; ++entry) found.push_back(entry->second);
  return first != end;
}

void TGxCachedGraphicsNodeMap::Dump_Name(std::list<WString>& names) {
  IDumpObj::Dump_Name(names);
  names.emplace_back(u"CGNodeMap");
}

void TGxCachedGraphicsNodeMap::Dump_Attributes(RSeDumpAttrs& attrs) {
  IDumpObj::Dump_Attributes(attrs);
  attrs.AddAttr(u"Path2NodeMap", DumpNodes());
  DumpMap(attrs, u"DirtyMap", m_dirty, {u"Path", u"Dirty"}, [](const WString& key) { return std::pair(key, true); });
  DumpMap(attrs, u"DefddInstMap", m_deferred, {u"Path", u"DefddInst"}, std::identity());
  DumpMap(attrs, u"OverrideBodymap", m_bodyOverrides, {u"Path", u"NumOfItems"},
          [](const auto& entry) { return std::pair(entry.first, static_cast<std::uint32_t>(entry.second.size())); });
  DumpMap(attrs, u"PositionOverrideMap", m_positionOverrides, {u"Path", u"NodeId", u"PosOverride"},
          [](const auto& entry) {
            return std::tuple(entry.first, entry.second.nodeId, DumpedMatrix(entry.second.transform));
          });
  DumpMap(attrs, u"SelectedDVMap", m_designViews, {u"Path", u"DVName"}, std::identity());
}

// In an order that is the same on every machine.
RSeDumpTableAttr TGxCachedGraphicsNodeMap::DumpNodes() const {
  std::vector<WString> keys;
  for (const auto& [key, node] : m_nodes)
    if (!node.IsTargetDeleted()) keys.push_back(key);
  // The order of an unordered map depends on the library, so the keys are ranked by a hash that is
  // spelled out here.
  std::ranges::sort(keys, {}, RankInDump);

  return DumpedTable(keys, {u"Path", u"Node"}, [this](const WString& key) {
    std::list<WString> names;
    if (TGxSceneNode* node = Find(key)) node->Dump_Name(names);
    return std::pair(key, names.empty() ? u"-" : names.back());
  });
}
