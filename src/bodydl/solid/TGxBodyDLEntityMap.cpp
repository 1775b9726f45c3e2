/*
 * Keeps display list entities under their modeller identities, in a table that can be searched by
 * key and walked in order. SetToNull empties an entry without removing its key, so Size and the
 * two listings still count it until Compact drops it. The row below stores and clones nothing, so
 * the map has to be filled again through Add after a load or a copy.
 */
#include "bodydl/solid/TGxBodyDLEntityMap.h"

#include "bodydl/solid/TGxBodyDLEntity.h"
#include "framework/core/Registry.h"

template <>
struct RSeRow<TGxBodyDLEntityMap> {
  using Parent = RSeVMeta;
  using Embedded = std::tuple<TGxDisplayListItem>;
  static constexpr UTxLiteralStr name = u"TGxBodyDLEntityMap";
  static constexpr bool storesNothing = true;
  static constexpr bool clonesNothing = true;
};
RSE_REGISTER(TGxBodyDLEntityMap)

TGxBodyDLEntity* TGxBodyDLEntityMap::Find(const MIxDualCurrency& identity) const {
  const RSeRef<TGxBodyDLEntity>* entity = m_entries.Find(identity);
  return entity ? entity->GetTarget() : nullptr;
}

void TGxBodyDLEntityMap::Add(const MIxDualCurrency& identity, TGxBodyDLEntity* entity) { m_entries[identity] = entity; }

TGxBodyDLEntity* TGxBodyDLEntityMap::Delete(const MIxDualCurrency& identity) {
  TGxBodyDLEntity* entity = Find(identity);
  m_entries.Erase(identity);
  return entity;
}

// The table is keyed by identity only, so this search is linear. An entity that is not held gives
// a default identity.
MIxDualCurrency TGxBodyDLEntityMap::Delete(const TGxBodyDLEntity* entity) {
  for (const auto& [identity, held] : m_entries) {
    if (held.GetTarget() != entity) continue;
    // Copied first, because the loop's reference points into the entry that Erase removes.
    const MIxDualCurrency found = identity;
    m_entries.Erase(found);
    return found;
  }
  return {};
}

TGxBodyDLEntity* TGxBodyDLEntityMap::SetToNull(const MIxDualCurrency& identity) {
  RSeRef<TGxBodyDLEntity>* entity = m_entries.Find(identity);
  return entity ? std::exchange(*entity, {}).GetTarget() : nullptr;
}

void TGxBodyDLEntityMap::Compact() {
  m_entries.EraseIf([](const auto& entry) { return !entry.value.HasTarget(); });
}

std::vector<RSeRef<TGxDisplayListItem>> TGxBodyDLEntityMap::GetAllItems() const {
  std::vector<RSeRef<TGxDisplayListItem>> items;
  for (const auto& [identity, entity] : m_entries) items.emplace_back(entity);
  return items;
}

std::vector<std::pair<MIxDualCurrency, RSeRef<TGxDisplayListItem>>> TGxBodyDLEntityMap::GetAllItemPairs() const {
  std::vector<std::pair<MIxDualCurrency, RSeRef<TGxDisplayListItem>>> pairs;
  for (const auto& [identity, entity] : m_entries) pairs.emplace_back(identity, entity);
  return pairs;
}

// Speaks for the whole map only while its entries share one state.
bool TGxBodyDLEntityMap::CheckActive() const { return m_entries.Size() && m_entries.begin()->key.IsActive(); }
