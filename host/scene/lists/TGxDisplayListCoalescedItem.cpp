/*
 * Keeps the ids and running totals of the pieces of a coalesced list, and the state that has its
 * faces taken as one item.
 */
#include "host/scene/lists/TGxDisplayListCoalescedItem.h"

#include "host/scene/lists/TGxSharedArrays.h"
#include "host/scene/view/TGxFields.h"

RSE_REGISTER_FIELDS(TGxDisplayListCoalescedItem, TGxDisplayList, RSeField(&Self::m_content).Named(u"Content"),
                    RSeField(&Self::m_silhouettes).Named(u"Silhouettes"), RSeField(&Self::m_indexed),
                    RSeField(&Self::m_sets), RSeField(&Self::m_transientSets), RSeField(&Self::m_style),
                    RSeField(&Self::m_points), RSeField(&Self::m_indices), RSeField(&Self::m_ids))

void TGxDisplayListCoalescedItem::AddIds(const GRxDisplayListMeshIds& ids, bool) {
  // The totals are sums over the pieces: after pieces of 4 and 6 points m_points is 10.
  m_ids.push_back(ids);
  m_points += ids.pointCount;
  m_indices += ids.indexCount;
}

bool TGxDisplayListCoalescedItem::CoalesceFaceItems() { return m_isOneItem = HasDrawableItems(); }
