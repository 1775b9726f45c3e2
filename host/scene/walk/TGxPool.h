#pragma once

#include <cstdint>
#include <memory>
#include <vector>

// Objects that keep their address and their `number` for as long as the pool lives. One that was given back is handed
// out again only after Recycle, so lists that are tidied before then may go on naming it.
template <class T>
class TGxPool {
 public:
  T& Take() {
    if (!m_free.empty()) {
      T& taken = *m_free.back();
      m_free.pop_back();
      return taken;
    }
    if (m_size % c_blockSize == 0) {
      m_blocks.push_back(std::make_unique_for_overwrite<T[]>(c_blockSize));
      m_givenBack.reserve(m_blocks.capacity() * c_blockSize);
    }
    T& taken = (*this)[m_size];
    taken.number = m_size++;
    return taken;
  }
  void GiveBack(T& object) noexcept { m_givenBack.push_back(&object); }  // there is room for all
  void Recycle() {
    m_free.insert(m_free.end(), m_givenBack.rbegin(), m_givenBack.rend());
    m_givenBack.clear();
  }

  std::uint32_t Size() const { return m_size; }  // in use or not
  T& operator[](std::uint32_t number) const { return m_blocks[number / c_blockSize][number % c_blockSize]; }

 private:
  static constexpr std::uint32_t c_blockSize = 64;

  std::vector<std::unique_ptr<T[]>> m_blocks;
  std::vector<T*> m_free, m_givenBack;
  std::uint32_t m_size = 0;
};
