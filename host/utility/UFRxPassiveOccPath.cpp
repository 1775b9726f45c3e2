/*
 * Reads and writes occurrence paths as text, joins them and orders them. An empty path gives an
 * empty key, and a key without digits gives an empty path.
 */
#include "host/utility/UFRxPassiveOccPath.h"

#include <algorithm>

UFRxPassiveOccPath::UFRxPassiveOccPath(const WString& key, bool) {
  bool inNumber = false;
  for (char16_t c : key) {
    const bool digit = c >= u'0' && c <= u'9';
    // The first digit of a run opens a new id, which the next ones extend: "12:7" gives 12, then
    // 7.
    if (digit && !inNumber) m_ids.push_back(0);
    if (digit) m_ids.back() = m_ids.back() * 10 + (c - u'0');
    inNumber = digit;
  }
}

WString UFRxPassiveOccPath::MakePassiveKey() const {
  WString key;
  for (std::uint32_t id : m_ids) {
    if (!key.empty()) key += u':';
    for (const char digit : std::to_string(id)) key += static_cast<char16_t>(digit);
  }
  return key;
}

void UFRxPassiveOccPath::PushFront(const UFRxPassiveOccPath& path) {
  // Works on a copy, so a path can be put before itself.
  std::vector<std::uint32_t> ids = path.m_ids;
  ids.insert(ids.end(), m_ids.begin(), m_ids.end());
  m_ids = std::move(ids);
}

void UFRxPassiveOccPath::PushBack(const UFRxPassiveOccPath& path) {
  const std::size_t added = path.m_ids.size();  // the path may be this one
  // With the room made beforehand, appending does not move the ids while they are read, which
  // matters when a path is added to itself.
  m_ids.reserve(m_ids.size() + added);
  std::copy_n(path.m_ids.begin(), added, std::back_inserter(m_ids));
}

std::int32_t UFRxPassiveOccPath::compare(const UFRxPassiveOccPath& path) const {
  // Compares id by id as numbers, so 2 comes before 10.
  const auto order = *this <=> path;
  return order < 0 ? -1 : order > 0 ? 1 : 0;
}

std::uint32_t RDxPassiveOccPath::Capacity() const {
  constexpr std::size_t c_inPlace = 7;  // so many ids lie in the path itself
  const auto& ids = InstanceIds();
  return static_cast<std::uint32_t>(ids.size() <= c_inPlace ? c_inPlace : ids.capacity());
}
