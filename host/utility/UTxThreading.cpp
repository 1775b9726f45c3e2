#include "host/utility/UTxThreading.h"

std::size_t UTxThreading::UTxThreadMapData::Size() const {
  std::lock_guard lock(m_mutex);
  return m_entries.size();
}

UTxThreading::UTxThreadEntry* UTxThreading::UTxThreadMapData::Find(std::uint32_t threadId) const {
  std::lock_guard lock(m_mutex);
  const auto found = m_entries.find(threadId);
  return found == m_entries.end() ? nullptr : found->second.get();
}

void UTxThreading::UTxThreadMapData::Insert(std::uint32_t threadId, UTxThreadEntry* entry) {
  std::lock_guard lock(m_mutex);
  std::unique_ptr<UTxThreadEntry>& place = m_entries[threadId];
  if (place.get() != entry) place.reset(entry);
}
