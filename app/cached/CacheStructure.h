#pragma once

#include "host/cachedgraphics/CGxCacheFile.h"

#include <optional>
#include <unordered_map>

// The key of an item is that of its occurrence; in a sketch block it goes on with "_" and the way to the block.
struct ItemKey {
  explicit ItemKey(const WString& key);

  UFRxPassiveOccPath occurrence;
  WString inSketch;  // with the "_"; empty outside blocks
};

// Which document an occurrence showed when a cache was written.
class CacheStructure {
 public:
  explicit CacheStructure(const CGx::CacheFile& cache);

  std::optional<std::uint32_t> DocumentAt(const UFRxPassiveOccPath& occurrence) const;  // its place among them

 private:
  std::vector<std::unordered_map<std::uint32_t, std::uint32_t>> m_placed;  // of each document, by instance id
};
