/*
 * Splits the keys of cached items, and follows the instance ids of an occurrence from the first
 * document of a cache down to the one shown there.
 */
#include "app/cached/CacheStructure.h"

#include <algorithm>

ItemKey::ItemKey(const WString& key) {
  // Without a "_" the end is the length of the key, and inSketch stays empty.
  const std::size_t end = std::min(key.find(u'_'), key.size());
  occurrence = UFRxPassiveOccPath(key.substr(0, end));
  inSketch = key.substr(end);
}

CacheStructure::CacheStructure(const CGx::CacheFile& cache) {
  for (const CGx::CacheFile::Document& document : cache.documents) {
    auto& placed = m_placed.emplace_back();
    // Instances of documents out of range are dropped, so DocumentAt can use each place as an
    // index.
    for (const CGx::CacheFile::Instance& instance : document.instances)
      if (instance.document < cache.documents.size()) placed.emplace(instance.id, instance.document);
  }
}

std::optional<std::uint32_t> CacheStructure::DocumentAt(const UFRxPassiveOccPath& occurrence) const {
  if (m_placed.empty()) return {};
  std::uint32_t document = 0;
  for (const std::uint32_t id : occurrence.InstanceIds()) {
    const auto placed = m_placed[document].find(id);
    if (placed == m_placed[document].end()) return {};
    document = placed->second;
  }
  return document;
}
