#pragma once

#include "host/runtime/RSeRef.h"
#include "host/scene/view/TGxPrimitiveAttr.h"

#include <algorithm>
#include <vector>

class TGxDisplayListItem;

// The attributes that a display-list node makes for one occurrence, each bound to one item or, with an empty
// reference, to the whole list. A value; the node's compiled attribute keeps it.
class TGxDLNodePrimAttrStack {
 public:
  void Push(SmartPtr<TGxPrimitiveAttr> attribute, RSeRef<TGxDisplayListItem> item = {});

  std::int32_t Size() const { return static_cast<std::int32_t>(m_entries.size()); }
  SmartPtr<TGxPrimitiveAttr> GetPrimAttr(std::int32_t index) const { return m_entries[index].attribute; }
  RSeRef<TGxDisplayListItem> GetItem(std::int32_t index) const { return m_entries[index].item; }

  // Takes away the first entry of the item and answers its attribute, null when none is left.
  SmartPtr<TGxPrimitiveAttr> ClearItem(RSeRef<TGxDisplayListItem> item);

  // Binds the attribute's entry to another item, or adds one when the attribute has none.
  void ResetItem(SmartPtr<TGxPrimitiveAttr> attribute, RSeRef<TGxDisplayListItem> item);

  // Calls f(TGxPrimitiveAttr&) for the attributes of one item, or of the whole list (an empty reference), in order.
  template <class F>
  void ForEachOf(const RSeRefBase& item, F f) const {
    if (!m_isIndexed) Index();
    const std::uint64_t key = item.Value();
    for (auto at = std::lower_bound(m_index.begin(), m_index.end(), Key{key, 0}); at != m_index.end(); ++at) {
      if (at->item != key) return;
      f(*m_entries[at->entry].attribute);
    }
  }

 private:
  struct Entry {
    SmartPtr<TGxPrimitiveAttr> attribute;
    RSeRef<TGxDisplayListItem> item;
  };
  struct Key {
    std::uint64_t item;
    std::uint32_t entry;
    auto operator<=>(const Key&) const = default;
  };
  void Index() const;

  std::vector<Entry> m_entries;
  mutable std::vector<Key> m_index;  // by item, so that drawing thousands of items does not search each time
  mutable bool m_isIndexed = true;
};
