#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <vector>

// What somebody does who forges a graphics cache. It has eight bytes at least.
inline void MendChecksum(std::vector<std::uint8_t>& bytes) {
  const std::size_t size = bytes.size() - 8;
  std::uint64_t sum = size;
  for (std::size_t i = 0; i < size; i += 8) {
    std::uint64_t word = 0;
    std::memcpy(&word, &bytes[i], std::min<std::size_t>(8, size - i));
    sum = std::rotl((sum ^ word) * 0x9E3779B97F4A7C15, 29);
  }
  std::memcpy(&bytes[size], &sum, 8);
}
