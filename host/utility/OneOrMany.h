/*
 * Stores its values in the object itself while the capacity is 1, and in an array on the heap from
 * then on. The capacity alone tells which member of the union holds, so it must change together
 * with the pointer. An object can be moved into a new one, but neither copied nor assigned.
 */
#pragma once

#include <algorithm>
#include <cstdint>
#include <type_traits>
#include <utility>

// A vector of small plain values that mostly has only one. That one lies in place of the pointer to the others.
template <class T>
class OneOrMany {
  static_assert(std::is_trivially_copyable_v<T> && sizeof(T) <= sizeof(T*));

 public:
  OneOrMany() = default;
  OneOrMany(OneOrMany&& other) noexcept  // which is empty afterwards
      : m_values(std::exchange(other.m_values, {})),
        m_size(std::exchange(other.m_size, 0)),
        m_capacity(std::exchange(other.m_capacity, 1)) {}
  ~OneOrMany() {
    if (m_capacity > 1) delete[] m_values.many;
  }

  std::size_t size() const { return m_size; }
  T* begin() { return m_capacity > 1 ? m_values.many : &m_values.one; }
  T* end() { return begin() + m_size; }
  const T* begin() const { return m_capacity > 1 ? m_values.many : &m_values.one; }
  const T* end() const { return begin() + m_size; }
  T& operator[](std::size_t index) { return begin()[index]; }
  const T& operator[](std::size_t index) const { return begin()[index]; }

  void resize(std::size_t size) {
    // From 1 the capacity goes to 2, 3, 4, 6, 9 when values are added singly; the size asked for
    // wins where half as much again is too little.
    if (size > m_capacity) Grow(std::max<std::size_t>(size, m_capacity + m_capacity / 2));
    if (size > m_size) std::fill(end(), begin() + size, T());
    m_size = static_cast<std::uint32_t>(size);
  }
  // By value, since growing may free the array that an argument from this vector lies in.
  T& push_back(T value) {
    resize(size() + 1);
    return end()[-1] = value;
  }
  template <class Drops>
  void erase_if(Drops drops) {
    // The capacity stays, so even a single survivor remains on the heap.
    m_size = static_cast<std::uint32_t>(std::remove_if(begin(), end(), drops) - begin());
  }

 private:
  void Grow(std::size_t capacity) {
    T* many = new T[capacity];
    // Must come before the pointer is stored, which overwrites the value in place.
    std::copy(begin(), end(), many);
    if (m_capacity > 1) delete[] m_values.many;
    m_values.many = many;
    m_capacity = static_cast<std::uint32_t>(capacity);
  }

  union Values {
    Values() : one() {}
    T one;
    T* many;
  } m_values;
  std::uint32_t m_size = 0, m_capacity = 1;
};
