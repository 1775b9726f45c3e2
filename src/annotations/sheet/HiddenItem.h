#pragma once

#include "annotations/sheet/DLxDisplayListUtils.h"
#include "host/scene/lists/TGxMarkedItem.h"

// Hides an item while it lives, by the visibility that the item has or by one for the time.
class HiddenItem {
 public:
  explicit HiddenItem(TGxDisplayListItem& item)
      : m_item(&item), m_own(item.FindAttribute(TGxPrimitiveAttrType::Visibility)), m_marked(item) {
    if (m_own) m_wasShown = m_own->ShowsItem(), m_priority = m_own->GetPriority();
    DLxDisplayListUtils::SetItemVisibility(m_item, false, 2, true);
  }
  ~HiddenItem() {
    if (m_own) DLxDisplayListUtils::SetItemVisibility(m_item, m_wasShown, m_priority, true);
  }

 private:
  RSeRef<TGxDisplayListItem> m_item;
  SmartPtr<TGxPrimitiveAttr> m_own;
  TGxMarkedItem m_marked;
  bool m_wasShown = true;
  std::int32_t m_priority = 0;
};
