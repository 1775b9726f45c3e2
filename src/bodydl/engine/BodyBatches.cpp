/*
 * Numbers a body's entities in runs as they join, and after an edit sorts the merged groups of
 * untouched runs back among the newly merged ones. PutAside takes over a level's lists, Changed
 * marks the entity's batch in each level that is set aside by then, and BringBack uses up the
 * entry. PutAside therefore comes before Changed, or the edited batch would be brought back in its
 * former state.
 */
#include "bodydl/engine/BodyBatches.h"

#include <algorithm>
#include <vector>

void BodyBatches::Join(BodyEntity& entity) {
  if (m_inLast == c_size) ++m_last, m_inLast = 0;
  ++m_inLast;
  entity.m_batch = m_last;
}

void BodyBatches::Leave(const BodyEntity& entity) {
  // Only the batch still being filled gets its place back. An older one stays short: new entities
  // join at the end of the list, where a lower number would break the order that FirstSlotOf
  // searches by.
  if (entity.GetBatch() == m_last && m_inLast > 0) --m_inLast;
}

// Batches never fall along a list, so it is searched by halves; an empty slot goes with the next entity.
std::int32_t BodyBatches::FirstSlotOf(const TGxDisplayList& list, std::uint32_t batch) {
  std::int32_t low = 0, high = list.Size();
  while (low < high) {
    const std::int32_t middle = low + (high - low) / 2;
    const BodyEntity* entity = nullptr;
    std::int32_t next = middle;
    while (!entity && next < high) entity = dynamic_cast<BodyEntity*>(list.GetItem(next++).GetTarget());
    if (entity && entity->GetBatch() < batch) low = next;
    else high = middle;
  }
  return low;
}

void BodyBatches::PutAside(std::int32_t level, TGxDisplayList* faces, TGxDisplayList* edges) {
  m_aside[level] = {RSeOwned(faces), RSeOwned(edges), {}};
}

void BodyBatches::Changed(const BodyEntity& entity) {
  for (auto& [level, aside] : m_aside) aside.changed.insert(entity.GetBatch());
}

static void MoveUnchanged(TGxDisplayList& former, const std::set<std::uint32_t>& changed, TGxDisplayList& merged) {
  std::vector<TGxDisplayListItem*> groups;
  for (TGxDisplayList* list : {&former, &merged}) {
    for (std::int32_t i = 0; i < list->Size(); ++i) {
      TGxDisplayListItem* group = list->GetItem(i).GetTarget();
      if (!group || (list == &former && changed.contains(group->GetId()))) continue;
      group->SetParent({});
      groups.push_back(group);
    }
    list->RemoveAll(true);
  }
  // Ids are batch numbers, so the result rises again: former 0 and 2 with a new 1 give 0, 1, 2.
  std::ranges::stable_sort(groups, {}, &TGxDisplayListItem::GetId);
  for (TGxDisplayListItem* group : groups) merged.Add(group, group->GetId());
}

void BodyBatches::BringBack(std::int32_t level, TGxDisplayList& faces, TGxDisplayList& edges) {
  const auto found = m_aside.extract(level);
  if (!found) return;
  const SetAside& aside = found.mapped();
  MoveUnchanged(*aside.faces, aside.changed, faces);
  MoveUnchanged(*aside.edges, aside.changed, edges);
}
