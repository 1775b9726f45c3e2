/*
 * Keeps scene nodes in a dense vector of entries, threaded by two sets of hash chains, one by
 * model and one by node. Lookups follow the model chain and compare the type as well; the removal
 * of a node follows the node chain. The chains hold positions instead of pointers, so an entry
 * that moves has to be unlinked at its old position and linked at its new one.
 */
#include "host/scene/nodes/TGxSceneTagMap.h"

#include "host/runtime/RSeRow.h"
#include "host/scene/nodes/TGxSceneNode.h"

#include <bit>
#include <utility>

RSE_REGISTER_TRANSIENT(TGxSceneTag, RSeCountedObj)

const std::type_info& TGxSceneTag::GetTypeId() const {
  const TGxSceneNode* node = m_node.GetTarget();
  return node ? node->GetTypeId() : typeid(*this);
}

TGxSceneTagMap& TGxSceneTagMap::Get() {
  static auto& map = *new TGxSceneTagMap;  // nodes that outlive main still leave it
  return map;
}

// --- Chains ----------------------------------------------------------------------------------------------------------

void TGxSceneTagMap::Chains::Link(const RSeRefBase& key, Position entry) {
  m_next[entry] = std::exchange(m_first[ChainOf(key)], entry);
}

// Walks by the link itself, so the head of a chain needs no case of its own. The loop has no test
// for the end: the entry must be linked under this very key.
void TGxSceneTagMap::Chains::Unlink(const RSeRefBase& key, Position entry) {
  Position* link = &m_first[ChainOf(key)];
  while (*link != entry) link = &m_next[*link];
  *link = m_next[entry];
}

// A chain mixes keys that share a slot, so the predicate has to compare the full key.
template <class Wanted>
TGxSceneTagMap::Position TGxSceneTagMap::Chains::Find(const RSeRefBase& key, Wanted wanted) const {
  Position entry = m_first[ChainOf(key)];
  while (entry != c_none && !wanted(entry)) entry = m_next[entry];
  return entry;
}

// --- Entries ---------------------------------------------------------------------------------------------------------

RSeRef<TGxSceneNode> TGxSceneTagMap::GetScene(RSeRef<RSeIDed> model, const std::type_info& type) const {
  const Position entry = Find(model, type);
  return entry == c_none ? RSeRef<TGxSceneNode>() : m_entries[entry].node;
}

void TGxSceneTagMap::AttachScene(RSeRef<RSeIDed> model, RSeRef<TGxSceneNode> node) {
  const TGxSceneNode* target = node.GetTarget();
  if (!target || model == nullptr) return;
  const std::type_info& type = target->GetTypeId();
  if (const Position former = Find(model, type); former != c_none) Erase(former);
  // Link writes to the chains at the new position, so there must be room before the entry goes in.
  if (m_entries.size() == m_byModel.Room()) Grow();
  m_entries.push_back({model, node, &type});
  Link(static_cast<Position>(m_entries.size() - 1));
}

SmartPtr<TGxSceneTag> TGxSceneTagMap::DetachScene(RSeRef<RSeIDed> model, const std::type_info& type) {
  const Position entry = Find(model, type);
  if (entry == c_none) return nullptr;
  // Copied first, since Erase overwrites or drops the entry.
  const RSeRef<TGxSceneNode> node = m_entries[entry].node;
  Erase(entry);
  return new TGxSceneTag(node);
}

void TGxSceneTagMap::DetachNode(RSeRef<TGxSceneNode> node) {
  // Searches from the head again after each removal, because Erase may have moved another entry
  // into the freed position.
  const auto next = [&] { return m_byNode.Find(node, [&](Position each) { return m_entries[each].node == node; }); };
  for (Position entry = next(); entry != c_none; entry = next()) Erase(entry);
}

TGxSceneTagMap::Position TGxSceneTagMap::Find(RSeRef<RSeIDed> model, const std::type_info& type) const {
  return m_byModel.Find(model,
                        [&](Position each) { return m_entries[each].model == model && *m_entries[each].type == type; });
}

void TGxSceneTagMap::Link(Position entry) {
  m_byModel.Link(m_entries[entry].model, entry);
  m_byNode.Link(m_entries[entry].node, entry);
}

void TGxSceneTagMap::Unlink(Position entry) {
  m_byModel.Unlink(m_entries[entry].model, entry);
  m_byNode.Unlink(m_entries[entry].node, entry);
}

// The last entry takes its place.
void TGxSceneTagMap::Erase(Position entry) {
  // Needs the entry's own keys, so it comes before the copy. Of 5 entries, erasing 1 moves entry 4
  // to position 1.
  Unlink(entry);
  if (const auto last = static_cast<Position>(m_entries.size() - 1); entry != last) {
    Unlink(last);
    m_entries[entry] = m_entries[last];
    Link(entry);
  }
  m_entries.pop_back();
}

// Should memory run out, nothing has changed.
void TGxSceneTagMap::Grow() {
  // ChainOf masks the hash, which takes a power of two: 4 entries grow to a room of 8. The new
  // mask may change an entry's slot, so all are linked afresh.
  const std::size_t room = std::bit_ceil(m_entries.size() + 1);
  Chains byModel(room), byNode(room);
  m_entries.reserve(room);
  m_byModel = std::move(byModel);
  m_byNode = std::move(byNode);
  for (Position entry = 0; entry < m_entries.size(); ++entry) Link(entry);
}
