#pragma once

#include <cstddef>
#include <memory>

// Allocator of the containers of placed objects. It takes whatever names an owner; the memory is the heap's, so all
// instances are equal.
template <class T>
class RSeAllocator {
 public:
  using value_type = T;

  RSeAllocator() = default;
  template <class Owner>
  explicit RSeAllocator(const Owner&) {}
  template <class U>
  RSeAllocator(const RSeAllocator<U>&) {}

  T* allocate(std::size_t count) { return std::allocator<T>().allocate(count); }
  void deallocate(T* block, std::size_t count) { std::allocator<T>().deallocate(block, count); }
  friend bool operator==(const RSeAllocator&, const RSeAllocator&) { return true; }
};
