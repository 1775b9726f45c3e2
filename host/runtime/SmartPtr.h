#pragma once

#include "host/runtime/RSeVMeta.h"

#include <cstdint>
#include <type_traits>
#include <utility>

// An object that counts its users and deletes itself when the last one lets go. Objects on the stack, or owned
// otherwise, are never wrapped in a SmartPtr.
class RSeCountedObj : public RSeVMeta {
  RSE_CLASS(RSeCountedObj)
 public:
  RSeCountedObj() noexcept = default;
  explicit RSeCountedObj(const RSeStream* stream) noexcept : RSeVMeta(stream) {}
  RSeCountedObj(const RSeCountedObj& other) noexcept : RSeVMeta(other) {}
  RSeCountedObj& operator=(const RSeCountedObj&) noexcept { return *this; }

  void AddRef() const { m_count.fetch_add(1, std::memory_order_relaxed); }
  void Release() const {
    if (m_count.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
  }
  std::int32_t UseCount() const { return m_count.load(std::memory_order_relaxed); }

 private:
  friend class RSeAddrVector;  // holds what is restored

  mutable std::atomic<std::int32_t> m_count{0};
};

// Counts a use of its object. Between load and fix-up it may hold a stored index instead, and then reads as null.
template <class T>
class SmartPtr {
 public:
  SmartPtr() = default;
  SmartPtr(std::nullptr_t) {}
  SmartPtr(T* object) : m_value(reinterpret_cast<std::uintptr_t>(object)) { AddRef(); }
  SmartPtr(const SmartPtr& other) : m_value(other.m_value) { AddRef(); }
  SmartPtr(SmartPtr&& other) noexcept : m_value(std::exchange(other.m_value, 0)) {}
  template <class D>
  requires(!std::is_same_v<D, T> && std::is_convertible_v<D*, T*>) SmartPtr(const SmartPtr<D>& other)
      : SmartPtr(static_cast<T*>(other.get())) {}
  ~SmartPtr() {
    if (T* object = get()) object->Release();
  }
  SmartPtr& operator=(SmartPtr other) noexcept {
    std::swap(m_value, other.m_value);
    return *this;
  }

  T* get() const { return IsStoredIndex() ? nullptr : reinterpret_cast<T*>(m_value); }
  T* operator->() const { return get(); }
  T& operator*() const { return *get(); }
  explicit operator bool() const { return get() != nullptr; }
  friend bool operator==(const SmartPtr& a, const SmartPtr& b) { return a.get() == b.get(); }

  static SmartPtr FromStoredIndex(std::uint32_t index) {
    SmartPtr parked;
    if (index) parked.m_value = std::uintptr_t{index} << 1 | 1;
    return parked;
  }
  bool IsStoredIndex() const { return m_value & 1; }
  std::uint32_t StoredIndex() const { return static_cast<std::uint32_t>(m_value >> 1); }

 private:
  void AddRef() const {
    if (T* object = get()) object->AddRef();
  }

  std::uintptr_t m_value = 0;
};

// The one owner of an object that is stored on its own. Like a SmartPtr it may hold a stored index until fix-up.
template <class T>
class RSeOwned {
 public:
  RSeOwned() = default;
  explicit RSeOwned(T* object) { reset(object); }
  RSeOwned(RSeOwned&& other) noexcept : m_value(std::exchange(other.m_value, 0)) {}
  RSeOwned& operator=(RSeOwned&& other) noexcept {
    if (this != &other) {
      reset();
      m_value = std::exchange(other.m_value, 0);
    }
    return *this;
  }
  ~RSeOwned() { reset(); }

  T* get() const { return IsStoredIndex() ? nullptr : reinterpret_cast<T*>(m_value); }
  T* operator->() const { return get(); }
  T& operator*() const { return *get(); }
  explicit operator bool() const { return get() != nullptr; }

  void reset(T* object = nullptr) {
    T* old = get();
    m_value = reinterpret_cast<std::uintptr_t>(object);
    if (old == object) return;
    if (object) object->SetOwned(true);
    delete old;
  }
  T* release() {
    T* object = get();
    m_value = 0;
    if (object) object->SetOwned(false);
    return object;
  }

  static RSeOwned FromStoredIndex(std::uint32_t index) {
    RSeOwned parked;
    if (index) parked.m_value = std::uintptr_t{index} << 1 | 1;
    return parked;
  }
  bool IsStoredIndex() const { return m_value & 1; }
  std::uint32_t StoredIndex() const { return static_cast<std::uint32_t>(m_value >> 1); }

 private:
  std::uintptr_t m_value = 0;
};
