#pragma once

#include <functional>
#include <memory>
#include <utility>

// Something lent by a document or a storage; null when there is nothing. Copies share it, the last one gives it back.
template <class T>
struct UTxHolder {
  T* object = nullptr;

  UTxHolder() = default;
  UTxHolder(T* lent, std::function<void(T*)> release) : object(lent) {
    if (lent) m_loan = {lent, std::move(release)};
  }

  T* operator->() const { return object; }
  explicit operator bool() const { return object != nullptr; }

 private:
  std::shared_ptr<T> m_loan;
};
