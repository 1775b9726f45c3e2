#pragma once

#include "host/utility/WString.h"

#include <cstdint>
#include <span>
#include <vector>

// The other files that documents on trial refer to. Each is made when it is first wanted, and goes with the process.

// Has "box.part", and "pair.assembly" with two of them.
const WString& ComponentFolder();

// A project of scans, which documents of other processes find too. Its first scan lies beside it: "station1.pts".
const WString& ScanProject();

// A small assembly in that folder, with one of everything that a cache holds.
struct CachedSample {
  static constexpr const char16_t* c_name = u"cached.assembly";
  static const CachedSample& Get();

  std::vector<std::uint8_t> assembly;
  std::vector<std::uint8_t> cache;  // without stamps, which differ from one process to the next
  std::uint32_t box, pair, pattern;
};

void WriteQuickly(const WString& path, std::span<const std::uint8_t> bytes);  // it need not reach the disk
