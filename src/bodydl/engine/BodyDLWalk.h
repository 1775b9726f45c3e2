#pragma once

#include "bodydl/engine/BodyEntity.h"

// Calls `visit(item, kind)` for every entity and merged list in a body's display list, or for the one given. The walk
// may end entities, not the lists they stand in.
template <class Visit>
void WalkBodyDL(TGxDisplayListItem* item, Visit visit) {
  if (!item) return;
  const BodyItemId::EKind kind = BodyItemId::KindOf(*item);
  if (kind > BodyItemId::CoalescedEdges) return;
  if (kind >= BodyItemId::Face) return visit(*item, kind);
  if (TGxDisplayList* list = item->AsList())
    for (std::int32_t i = 0; i < list->Size(); ++i) WalkBodyDL(list->GetItem(i).GetTarget(), visit);
}

// Calls `visit(entity)` for every face, edge and vertex, as BodyEntity or as what derives from it.
template <class Entity = BodyEntity, class Visit>
void ForEachEntity(TGxDisplayListItem* item, Visit visit) {
  WalkBodyDL(item, [&](TGxDisplayListItem& found, BodyItemId::EKind kind) {
    if (kind <= BodyItemId::Vertex) visit(static_cast<Entity&>(found));
  });
}

// The entities of one of the bodies in it, or all for 0. True when there are any in the vector.
template <class Entity>
bool AppendEntities(TGxDisplayListItem* item, std::uint32_t bodyId, std::vector<Entity*>& entities) {
  ForEachEntity<Entity>(item, [&](Entity& entity) {
    if (!bodyId || entity.GetBodyId() == bodyId) entities.push_back(&entity);
  });
  return !entities.empty();
}
