/*
 * Keeps attributes in the order they were pushed, with a sorted index from item to position beside
 * them. A change only marks the index stale, and the next ForEachOf rebuilds it, so a run of
 * changes costs one sort.
 */
#include "host/scene/view/TGxDLNodePrimAttrStack.h"

void TGxDLNodePrimAttrStack::Push(SmartPtr<TGxPrimitiveAttr> attribute, RSeRef<TGxDisplayListItem> item) {
  // ForEachOf dereferences attributes untested, so null must not get in.
  if (!attribute) return;
  m_entries.push_back({std::move(attribute), item});
  m_isIndexed = false;
}

SmartPtr<TGxPrimitiveAttr> TGxDLNodePrimAttrStack::ClearItem(RSeRef<TGxDisplayListItem> item) {
  auto found = std::find_if(m_entries.begin(), m_entries.end(), [&](const Entry& entry) { return entry.item == item; });
  if (found == m_entries.end()) return nullptr;
  // Copied before the erase, which destroys the entry and its reference.
  SmartPtr<TGxPrimitiveAttr> attribute = found->attribute;
  m_entries.erase(found);
  m_isIndexed = false;
  return attribute;
}

void TGxDLNodePrimAttrStack::ResetItem(SmartPtr<TGxPrimitiveAttr> attribute, RSeRef<TGxDisplayListItem> item) {
  // Compares identity, not content.
  auto found = std::find_if(m_entries.begin(), m_entries.end(),
                            [&](const Entry& entry) { return entry.attribute.get() == attribute.get(); });
  if (found == m_entries.end()) return Push(std::move(attribute), item);
  found->item = item;
  m_isIndexed = false;
}

void TGxDLNodePrimAttrStack::Index() const {
  m_index.clear();
  m_index.reserve(m_entries.size());
  // The position breaks ties: items 7, 3, 7 sort to (3,1), (7,0), (7,2), so the attributes of item
  // 7 keep their order.
  for (std::uint32_t i = 0; i < m_entries.size(); ++i) m_index.push_back({m_entries[i].item.Value(), i});
  std::sort(m_index.begin(), m_index.end());
  m_isIndexed = true;
}
