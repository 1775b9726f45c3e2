/*
 * Ties live T-spline entities to their display list entities. The map may hold several entries for
 * one live entity and refers to them without counting on their being alive: both look-ups skip
 * entries whose target is gone.
 */
#include "bodydl/tspline/TGxTSBodyDLEntity.h"

#include "bodydl/tspline/NeverStored.h"
#include "host/platform/CStringArray.h"

KWTG_REGISTER_NEVER_STORED(TGxTSBodyDLEntity, TGxDisplayListLOD)
KWTG_REGISTER_NEVER_STORED(TGxTSBodyDLEntityMap, RSeVMeta, using Embedded = std::tuple<TGxDisplayListItem>)

void TGxTSBodyDLEntity::AddToDump(CStringArray& lines) {
  BodyEntity::AddToDump(lines);
  lines.Add(u"TGxTSBodyDLEntity info");
  lines.Add(u"still in design");
  lines.Add(IsEdge() ? u"EdgeType" : u"FaceType");
  if (IsEdge()) lines.Add(m_entity.is_EDGE() ? u"active and ok" : u"### ERROR! ### not an edge");
  else lines.Add(m_entity.is_FACE() ? u"active and ok" : u"### ERROR! ### not a face");
}

bool TGxTSBodyDLEntityMap::Find(const TSxENTITY& entity, std::vector<TGxTSBodyDLEntity*>& items) const {
  const auto [first, last] = m_items.equal_range(entity.GetEntity());
  // Appends to the vector without clearing it.
  for (auto item = first; item != last; ++item)
    if (TGxTSBodyDLEntity* alive = item->second.GetTarget()) items.push_back(alive);
  // Tells whether there were entries, not whether one is alive: true may come with nothing
  // appended.
  return first != last;
}

TGxTSBodyDLEntity* TGxTSBodyDLEntityMap::FindFirst(const TSxENTITY& entity) const {
  const auto [first, last] = m_items.equal_range(entity.GetEntity());
  for (auto item = first; item != last; ++item)
    if (TGxTSBodyDLEntity* alive = item->second.GetTarget()) return alive;
  return nullptr;
}
