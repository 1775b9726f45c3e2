#pragma once

#include "host/utility/WString.h"

#include <array>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <functional>

// A 128-bit identifier; null by default.
struct UTxGUID {
  std::uint32_t data1 = 0;
  std::uint16_t data2 = 0;
  std::uint16_t data3 = 0;
  std::array<std::uint8_t, 8> data4{};

  constexpr UTxGUID() = default;
  constexpr UTxGUID(std::uint32_t a, std::uint16_t b, std::uint16_t c, std::array<std::uint8_t, 8> d)
      : data1(a), data2(b), data3(c), data4(d) {}

  // Stored maps are written in this order.
  constexpr auto operator<=>(const UTxGUID&) const = default;
  constexpr bool IsNull() const { return *this == UTxGUID(); }

  static UTxGUID New();

  // The same name always gives the same identifier.
  static constexpr UTxGUID FromName(UTxLiteralStr name);

  std::uint16_t Hash() const;

  // One of the four 32-bit words, in order, as dumps show them.
  std::uint32_t Word(std::int32_t index) const;

  // "{8-4-4-4-12}", 38 characters. Reading takes either case and leaves the identifier alone when the text is none.
  WString ToText() const;
  static bool FromText(const WString& text, UTxGUID& guid);
};

constexpr UTxGUID UTxGUID::FromName(UTxLiteralStr name) {
  std::uint64_t high = 0xcbf29ce484222325ull;  // two runs of FNV-1a from different starts
  std::uint64_t low = 0x84222325cbf29ce4ull;
  for (char16_t c : name) {
    high = (high ^ c) * 0x100000001b3ull;
    low = (low ^ (c + 0x9e37u)) * 0x100000001b3ull;
  }
  std::array<std::uint8_t, 8> tail{};
  for (std::size_t i = 0; i < tail.size(); ++i) tail[i] = static_cast<std::uint8_t>(low >> (8 * i));
  return {static_cast<std::uint32_t>(high), static_cast<std::uint16_t>(high >> 32),
          static_cast<std::uint16_t>(high >> 48), tail};
}

template <>
struct std::hash<UTxGUID> {
  std::size_t operator()(const UTxGUID& guid) const noexcept {
    std::size_t tail = 0;
    for (std::uint8_t byte : guid.data4) tail = tail << 8 | byte;
    return (std::size_t{guid.data1} << 32 | std::size_t{guid.data2} << 16 | guid.data3) ^ tail * 0x9e3779b97f4a7c15ull;
  }
};
