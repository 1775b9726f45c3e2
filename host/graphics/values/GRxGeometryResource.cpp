/*
 * A tree of lists: each slot of a list holds a child list or null, and the items sit in a map
 * beside the slots, made on first request.
 */
#include "host/graphics/values/GRxGeometryResource.h"

#include "host/runtime/RSeNew.h"
#include "host/runtime/RSeRow.h"

RSE_REGISTER_TRANSIENT(GRxGeometryResource, RSeVMeta)
RSE_REGISTER_TRANSIENT(GRxGeometryResourceList, RSeCountedObj)

GRxGeometryResource* GRxGeometryResource::Create(RSeSegment* segment) { return RSe::New<GRxGeometryResource>(segment); }

GRxGeometryResourceList* GRxGeometryResourceList::EnsureList(std::int32_t level) {
  if (level < 0) return nullptr;
  if (GetChild(level) == nullptr) {
    // Growing leaves null in the skipped slots: level 2 asked of a new list makes three, and 0 and
    // 1 stay null until asked for.
    if (m_levels.size() <= static_cast<std::size_t>(level)) m_levels.resize(level + 1);
    m_levels[level] = new GRxGeometryResourceList;
  }
  return m_levels[level].get();
}

GRxGeometryResourceList* GRxGeometryResourceList::GetChild(std::int32_t level) const {
  return level >= 0 && level < static_cast<std::int32_t>(m_levels.size()) ? m_levels[level].get() : nullptr;
}

// The map's entries don't move when it grows, so the pointer holds until the item is released or
// the list cleared.
GRxGeometryResource* GRxGeometryResourceList::EnsureResource(const void* item) { return &m_items[item]; }

void GRxGeometryResourceList::Clear() {
  m_levels.clear();
  m_items.clear();
}

void GRxGeometryResourceList::Register(RSeDatabase* database, RSeSegment* segment) {
  m_database = database;
  m_segment = segment;
}
