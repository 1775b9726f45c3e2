/*
 * Keeps what a document holds between saving and restoring: its segments, its names and its root
 * storage. One list owns the segments and a second repeats them as bare pointers. The two are
 * filled together, and the second is used first when everything ends.
 */
#include "host/runtime/RSeDatabase.h"

#include "host/platform/Ole.h"
#include "host/runtime/RSeRow.h"

#include <algorithm>

RSE_REGISTER_TRANSIENT(RSeDatabase, RSeIDed)

RSeDatabase::RSeDatabase() = default;
RSeDatabase::~RSeDatabase() { Clear(); }

void RSeDatabase::Clear() {
  // All segments still exist while they are ended together; emptying m_segments afterwards frees
  // them.
  RSeSegment::Clear(m_ending);
  m_ending.clear();
  m_segments.clear();
}

RSeSegment* RSeDatabase::CreateSegment(const WString& name) {
  RSeSegment* segment = m_segments.emplace_back(std::make_unique<RSeSegment>(this, name)).get();
  return m_ending.emplace_back(segment);
}

RSeSegment* RSeDatabase::FindSegment(const WString& name) const {
  auto found = std::ranges::find(m_segments, name, &RSeSegment::Name);
  return found == m_segments.end() ? nullptr : found->get();
}

void RSeDatabase::StoreAs(const RSeMetaType* type, std::uint16_t version, LevelWriter write,
                          const RSeMetaType* parent) {
  m_storeAs.push_back({type, version, std::move(write), parent});
}

IStorage* RSeDatabase::GetRootStorage() {
  if (m_rootStorage) m_rootStorage->AddRef();
  return m_rootStorage;
}

// The cursor belongs to the database, so two walks at once would disturb each other. With two
// names, NextName(true) and two calls with false give first, second, null.
void* RSeDatabase::NextName(bool start) {
  if (start) m_nextName = 0;
  return m_nextName < m_names.size() ? m_names[m_nextName++].get() : nullptr;
}

void RSeDatabase::NameOf(void* entry, WString& name) const { name = *static_cast<const WString*>(entry); }

UTxResult OpenCloseDbStore::s_nextResult;
std::int32_t OpenCloseDbStore::s_open = 0;

OpenCloseDbStore::OpenCloseDbStore(RSeDatabase*, std::int32_t, UTxResult& result, bool, bool) {
  ++s_open;
  result = s_nextResult;
}
OpenCloseDbStore::~OpenCloseDbStore() { --s_open; }
