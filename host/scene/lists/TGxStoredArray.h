#pragma once

#include "host/runtime/RSeStream.h"

#include <span>
#include <type_traits>
#include <vector>

// Arrays of geometry in documents: a count and one block of 32-bit words; an array of arrays is a count and these.
struct TGxStoredArray {
  template <class E>
  static void Save(std::span<const E> array, RSeStream& stream) {
    stream.Write(static_cast<std::uint32_t>(array.size()));
    if constexpr (c_isBlock<E>)
      stream.Write(reinterpret_cast<const std::uint8_t*>(array.data()), static_cast<std::uint32_t>(array.size_bytes()));
    else
      for (const E& element : array) Save(std::span(element), stream);
  }

  template <class E>
  static void Load(std::vector<E>& array, RSeStream& stream) {
    array.resize(stream.ReadCount(c_isBlock<E> ? sizeof(E) : sizeof(std::uint32_t)));
    if constexpr (c_isBlock<E>)
      stream.Read(reinterpret_cast<std::uint8_t*>(array.data()), static_cast<std::uint32_t>(array.size() * sizeof(E)));
    else
      for (E& element : array) Load(element, stream);
  }

 private:
  template <class E>
  static constexpr bool c_isBlock = std::is_trivially_copyable_v<E> && sizeof(E) % 4 == 0;
};
