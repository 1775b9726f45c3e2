#pragma once

#include "bodydl/engine/IndexedEntries.h"
#include "framework/core/Export.h"
#include "host/modeler/bodies/MIxDualCurrency.h"
#include "host/runtime/RSeRef.h"

class TGxBodyDLEntity;
class TGxDisplayListItem;

// Finds the entities of a display list by their identities. Owns none, keeps the order in which they came, and is made
// anew after loading. An entry whose entity was deleted may stay until the map is compacted.
class KWTG_API TGxBodyDLEntityMap : public RSeVMeta {
  RSE_CLASS(TGxBodyDLEntityMap)
 public:
  TGxBodyDLEntityMap() = default;
  explicit TGxBodyDLEntityMap(const RSeStream* stream) : RSeVMeta(stream) {}

  TGxBodyDLEntity* Find(const MIxDualCurrency& identity) const;  // null when absent or deleted
  void Add(const MIxDualCurrency& identity, TGxBodyDLEntity* entity);

  // Both answer what the entry held.
  TGxBodyDLEntity* Delete(const MIxDualCurrency& identity);
  MIxDualCurrency Delete(const TGxBodyDLEntity* entity);

  TGxBodyDLEntity* SetToNull(const MIxDualCurrency& identity);  // the entry stays; answers what it held
  void DeleteAll() { m_entries.Clear(); }
  void Compact();
  void Reserve(std::int32_t count) { m_entries.Reserve(count); }
  std::int32_t Size() const { return m_entries.Size(); }

  // In order, deleted ones included.
  std::vector<RSeRef<TGxDisplayListItem>> GetAllItems() const;
  std::vector<std::pair<MIxDualCurrency, RSeRef<TGxDisplayListItem>>> GetAllItemPairs() const;

  bool CheckActive() const;  // of the first entry; false without any
  bool IsConsistent() const { return m_entries.IsConsistent(); }

 private:
  struct Hash {
    std::size_t operator()(const MIxDualCurrency& identity, std::size_t bound) const {
      return static_cast<std::size_t>(MIxDualCurrency::Hash(identity, static_cast<std::int32_t>(bound)));
    }
  };
  IndexedEntries<MIxDualCurrency, RSeRef<TGxBodyDLEntity>, Hash> m_entries;
};
