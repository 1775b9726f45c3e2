#include "host/scene/lists/TGxDisplayListCoalescedItem.h"

#include "host/scene/lists/TGxSharedArrays.h"
#include "host/scene/view/TGxFields.h"

template <>
struct RSeRow<TGxDisplayListCoalescedItem> {
  using Item = TGxDisplayListCoalescedItem;
  using Parent = TGxDisplayList;
  static constexpr UTxLiteralStr name = u"TGxDisplayListCoalescedItem";
  static constexpr std::tuple fields{RSeField(&Item::m_content).Named(u"Content"),
                                     RSeField(&Item::m_silhouettes).Named(u"Silhouettes"),
                                     RSeField(&Item::m_indexed),
                                     RSeField(&Item::m_sets),
                                     RSeField(&Item::m_transientSets),
                                     RSeField(&Item::m_style),
                                     RSeField(&Item::m_points),
                                     RSeField(&Item::m_indices),
                                     RSeField(&Item::m_ids)};
};
RSE_REGISTER(TGxDisplayListCoalescedItem)

void TGxDisplayListCoalescedItem::AddIds(const GRxDisplayListMeshIds& ids, bool) {
  m_ids.push_back(ids);
  m_points += ids.pointCount;
  m_indices += ids.indexCount;
}

bool TGxDisplayListCoalescedItem::CoalesceFaceItems() { return m_isOneItem = HasDrawableItems(); }

void TGxDisplayListCoalescedItem::ReleaseCachedGeometry(GRxGeometryResourceList* resources) {
  m_hasCachedGeometry = false;
  TGxDisplayList::ReleaseCachedGeometry(resources);
}
