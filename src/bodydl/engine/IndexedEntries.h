#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

// A map that keeps its entries in the order they came. Few entries are simply looked through; from 16 on there is a
// table of their positions beside them, searched from a key's home slot to the next free one.
//
// `Hash()(key, bound)` answers a slot below the bound. Equal keys hash alike.
template <class K, class V, class Hash, class Equal = std::equal_to<K>>
class IndexedEntries {
 public:
  struct Entry {
    K key;
    V value;
  };

  std::int32_t Size() const { return static_cast<std::int32_t>(m_entries.size()); }
  auto begin() const { return m_entries.begin(); }
  auto end() const { return m_entries.end(); }

  // Null when the key is absent. Valid until the next change.
  V* Find(const K& key) {
    const std::int32_t at = PositionOf(key);
    return at < 0 ? nullptr : &m_entries[at].value;
  }
  const V* Find(const K& key) const { return const_cast<IndexedEntries*>(this)->Find(key); }

  // The value of the key, made when there is none.
  V& operator[](const K& key) {
    const std::int32_t at = PositionOf(key);
    return at < 0 ? Append(key, V{}) : m_entries[at].value;
  }

  bool Erase(const K& key) {
    const std::int32_t at = PositionOf(key);
    if (at >= 0) EraseAt(at);
    return at >= 0;
  }

  // Rebuilt as a whole: cheaper than many times Erase.
  template <class Drops>
  void EraseIf(Drops drops) {
    std::erase_if(m_entries, drops);
    BuildIndex();
  }

  void Clear() {
    m_entries.clear();
    m_index.clear();
  }
  void Reserve(std::int32_t count) {
    if (static_cast<std::size_t>(count) <= m_entries.capacity()) return;
    m_entries.reserve(count);
    BuildIndex();
  }

  // Every key occurs once and is found. For tests.
  bool IsConsistent() const {
    for (std::int32_t i = 0; i < Size(); ++i)
      if (PositionOf(m_entries[i].key) != i) return false;
    return m_index.empty() ||
           std::count_if(m_index.begin(), m_index.end(), [](std::int32_t slot) { return slot >= 0; }) == Size();
  }

 private:
  static constexpr std::size_t c_linear = 16;  // entries below this need no index

  std::size_t HomeSlot(const K& key) const { return Hash()(key, m_index.size() - 1); }
  std::size_t After(std::size_t slot) const { return slot + 1 == m_index.size() ? 0 : slot + 1; }

  std::int32_t PositionOf(const K& key) const {
    if (m_index.empty()) {
      auto found = std::find_if(begin(), end(), [&](const Entry& entry) { return Equal()(entry.key, key); });
      return found == end() ? -1 : static_cast<std::int32_t>(found - begin());
    }
    for (std::size_t slot = HomeSlot(key); m_index[slot] >= 0; slot = After(slot))
      if (Equal()(m_entries[m_index[slot]].key, key)) return m_index[slot];
    return -1;
  }

  V& Append(const K& key, V value) {
    m_entries.push_back({key, std::move(value)});
    if (m_index.empty() ? m_entries.size() >= c_linear : m_entries.size() > m_index.size() * 4 / 5) BuildIndex();
    else if (!m_index.empty()) Place(Size() - 1);
    return m_entries.back().value;
  }

  void Place(std::int32_t position) {
    std::size_t slot = HomeSlot(m_entries[position].key);
    while (m_index[slot] >= 0) slot = After(slot);
    m_index[slot] = position;
  }

  void BuildIndex() {
    m_index.clear();
    if (m_entries.size() < c_linear) return;
    m_index.assign(2 * m_entries.capacity(), -1);
    for (std::int32_t i = 0; i < Size(); ++i) Place(i);
  }

  void EraseAt(std::int32_t position) {
    if (!m_index.empty()) {
      std::size_t slot = HomeSlot(m_entries[position].key);
      while (m_index[slot] != position) slot = After(slot);
      m_index[slot] = -1;
      // What follows up to the next free slot may have its home before the gap.
      for (slot = After(slot); m_index[slot] >= 0; slot = After(slot)) Place(std::exchange(m_index[slot], -1));
      for (std::int32_t& later : m_index) later -= later > position;
    }
    m_entries.erase(m_entries.begin() + position);
  }

  std::vector<Entry> m_entries;
  std::vector<std::int32_t> m_index;  // positions of entries, -1 for a free slot; empty while entries are few
};
