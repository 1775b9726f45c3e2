/*
 * Keeps the attributes in one flat list, in which an ATxValue is simply an index. FindSets
 * collects such indices and Resolve turns them into objects.
 */
#include "host/framework/model/ATxAttribManager.h"

#include <algorithm>

void ATxAttribManager::Set(FBxObject* object, const char* set, const char* attribute, std::int32_t value) {
  // Object, set and name together are the key, so setting one again replaces its value in place.
  const auto same = std::find_if(m_entries.begin(), m_entries.end(), [&](const Entry& entry) {
    return entry.object == object && entry.set == set && entry.attribute == attribute;
  });
  if (same == m_entries.end()) m_entries.push_back({object, set, attribute, value});
  else same->value = value;
}

std::int32_t ATxAttribManager::FindSets(const char* set, const ATxAttribFilter& filter, ATxMatches& matches) const {
  for (std::size_t i = 0; i < m_entries.size(); ++i) {
    const Entry& entry = m_entries[i];
    if (entry.set != set || (filter.usesName && entry.attribute != filter.name)) continue;
    const auto value = static_cast<ATxValue>(i);
    bool passes = true;
    // A failing comparator ends the search, but matches found before it stay in the list.
    if (filter.usesComparator)
      if (const std::int32_t result = filter.comparator->Compare(value, passes); result < 0) return result;
    if (passes) matches.push_back(value);
  }
  return 0;
}

std::int32_t ATxAttribManager::Resolve(const ATxMatches& matches, std::vector<FBxObject*>& objects) const {
  // An object with two matching attributes comes twice.
  for (const ATxValue match : matches) objects.push_back(At(match).object);
  return 0;
}
