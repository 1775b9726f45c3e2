#include "host/scene/nodes/TGxSceneTagMap.h"

#include "host/runtime/RSeRow.h"
#include "host/scene/nodes/TGxSceneNode.h"

#include <algorithm>

template <>
struct RSeRow<TGxSceneTag> {
  using Parent = RSeCountedObj;
  static constexpr UTxLiteralStr name = u"TGxSceneTag";
  static constexpr bool transient = true;
};
RSE_REGISTER(TGxSceneTag)

const std::type_info& TGxSceneTag::GetTypeId() const {
  const TGxSceneNode* node = m_node.GetTarget();
  return node ? node->GetTypeId() : typeid(*this);
}

TGxSceneTagMap& TGxSceneTagMap::Get() {
  static auto& map = *new TGxSceneTagMap;  // nodes that outlive main still leave it
  return map;
}

// The first entry of the key that is wanted, or the map's end.
template <class Map, class Wanted>
static auto FindAmong(const Map& map, const typename Map::key_type& key, Wanted wanted) {
  const auto [first, last] = map.equal_range(key);
  const auto found = std::find_if(first, last, [&](const auto& entry) { return wanted(entry.second); });
  return found == last ? map.end() : found;
}

TGxSceneTagMap::Entries::const_iterator TGxSceneTagMap::Find(RSeRef<RSeIDed> model, const std::type_info& type) const {
  return FindAmong(m_entries, model, [&](const Entry& entry) { return *entry.type == type; });
}

RSeRef<TGxSceneNode> TGxSceneTagMap::GetScene(RSeRef<RSeIDed> model, const std::type_info& type) const {
  const auto entry = Find(model, type);
  return entry == m_entries.end() ? RSeRef<TGxSceneNode>() : entry->second.node;
}

// Should memory run out, a model without an entry remains, which does no harm.
void TGxSceneTagMap::AttachScene(RSeRef<RSeIDed> model, RSeRef<TGxSceneNode> node) {
  const TGxSceneNode* target = node.GetTarget();
  if (!target || model == nullptr) return;
  const std::type_info& type = target->GetTypeId();
  if (const auto former = Find(model, type); former != m_entries.end()) Erase(former);
  m_modelsOf.emplace(node, model);
  m_entries.emplace(model, Entry{&type, node});
}

SmartPtr<TGxSceneTag> TGxSceneTagMap::DetachScene(RSeRef<RSeIDed> model, const std::type_info& type) {
  const auto entry = Find(model, type);
  if (entry == m_entries.end()) return nullptr;
  const RSeRef<TGxSceneNode> node = entry->second.node;
  Erase(entry);
  return new TGxSceneTag(node);
}

void TGxSceneTagMap::DetachNode(RSeRef<TGxSceneNode> node) {
  const auto [first, last] = m_modelsOf.equal_range(node);
  for (auto shown = first; shown != last; ++shown) {
    const auto entry = FindAmong(m_entries, shown->second, [&](const Entry& each) { return each.node == node; });
    if (entry != m_entries.end()) m_entries.erase(entry);
  }
  m_modelsOf.erase(first, last);
}

void TGxSceneTagMap::Erase(Entries::const_iterator entry) {
  m_modelsOf.erase(
      FindAmong(m_modelsOf, entry->second.node, [&](RSeRef<RSeIDed> model) { return model == entry->first; }));
  m_entries.erase(entry);
}
