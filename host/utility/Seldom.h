#pragma once

#include <memory>

// A member that most objects leave as it was made. It takes the room of one pointer until it is edited, and reads and
// copies as the value would.
template <class T>
class Seldom {
 public:
  Seldom() = default;
  Seldom(const Seldom& other) : m_value(other.m_value ? std::make_unique<T>(*other.m_value) : nullptr) {}
  Seldom(Seldom&&) noexcept = default;
  Seldom& operator=(Seldom other) noexcept {
    m_value.swap(other.m_value);
    return *this;
  }

  const T& operator*() const { return m_value ? *m_value : c_usual; }
  const T* operator->() const { return &**this; }
  bool IsEdited() const { return m_value != nullptr; }

  T& Edit() {
    if (!m_value) m_value = std::make_unique<T>();
    return *m_value;
  }
  void Set(T value) {
    if (value == c_usual) m_value.reset();
    else Edit() = std::move(value);
  }

 private:
  static inline const T c_usual{};
  std::unique_ptr<T> m_value;
};
