#pragma once

#include <cstdint>
#include <sys/mman.h>
#include <vector>

// Room for so many values in an empty vector. Fresh memory comes in pages of 4 KB, which takes longer than filling it;
// so this asks for large ones, which the system gives as far as it has some.
template <class T>
void ReserveInLargePages(std::vector<T>& empty, std::size_t count) {
  if (empty.capacity() >= count) return;
  empty.reserve(count);
  constexpr std::uintptr_t c_page = 2 << 20;
  const auto start = reinterpret_cast<std::uintptr_t>(empty.data()), end = start + count * sizeof(T);
  const std::uintptr_t first = (start + c_page - 1) / c_page * c_page, last = end / c_page * c_page;
  if (first < last) madvise(reinterpret_cast<void*>(first), last - first, MADV_HUGEPAGE);
}
