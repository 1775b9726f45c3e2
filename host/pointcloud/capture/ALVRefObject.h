/*
 * Shares an object by a count kept inside it: each LVAutoPtr takes one count and gives it back
 * when it ends, and the object deletes itself as the count falls from 1 to 0.
 */
#pragma once

#include <atomic>
#include <cstdint>
#include <utility>

// Counts its users from 0; the last one deletes it.
class ALVRefObject {
 public:
  ALVRefObject() = default;
  ALVRefObject(const ALVRefObject&) = delete;
  ALVRefObject& operator=(const ALVRefObject&) = delete;

  void IncRefCount() const { m_count.fetch_add(1, std::memory_order_relaxed); }
  void DecRefCount() const {
    // The order acq_rel lets the thread that deletes see what other users wrote before they let
    // go.
    if (m_count.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
  }

 protected:
  virtual ~ALVRefObject() = default;

 private:
  mutable std::atomic<std::int32_t> m_count{0};
};

// Holds one count.
template <class T>
class LVAutoPtr {
 public:
  LVAutoPtr(T* object = nullptr) : m_object(object) {
    if (m_object) m_object->IncRefCount();
  }
  LVAutoPtr(const LVAutoPtr& other) : LVAutoPtr(other.m_object) {}
  // Taken by value: the new object is counted before the swap, and the old one loses its count as
  // `other` ends, so assigning to itself works.
  LVAutoPtr& operator=(LVAutoPtr other) noexcept {
    std::swap(m_object, other.m_object);
    return *this;
  }
  ~LVAutoPtr() {
    if (m_object) m_object->DecRefCount();
  }

  T* get() const { return m_object; }
  T* operator->() const { return m_object; }
  T& operator*() const { return *m_object; }
  explicit operator bool() const { return m_object != nullptr; }

 private:
  T* m_object;
};
