#pragma once

#include "host/runtime/RSeVMeta.h"

#include <compare>
#include <concepts>
#include <cstdint>
#include <functional>
#include <type_traits>

class RSeSegment;

// What all references to one object share. Slots are never freed, so a reference may outlive its target.
struct RSeSlot {
  // Stand in place of the target's address.
  enum EMark : std::uintptr_t { Deleted = 1, NotInMemory, Unresolved, c_lastMark = Unresolved };

  std::atomic<std::uintptr_t> target;
  struct RSeSubscriptions* subscriptions;  // of the target's observers; null while there are none
};

// A reference to an identified object: eight bytes, copied bytewise, keeps nothing alive and notices deletion.
// Comparison goes by value, which stays the same through load and deletion, so references serve as map keys.
//
//   target               HasTarget  IsLoaded  IsTargetDeleted  IsTargetUnresolved  GetTarget
//   none, stored index   -          -         -                -                   null
//   in memory            yes        yes       -                -                   the object
//   not in memory        yes        -         -                -                   loads it
//   deleted              -          -         yes              -                   null
//   cannot be found      -          -         -                yes                 null
class RSeRefBase {
 public:
  constexpr RSeRefBase() = default;
  RSeRefBase(const RSeIDed* target) : m_value(target ? reinterpret_cast<std::uint64_t>(target->Slot()) : 0) {}

  // A target that the function makes on demand; when it answers null the target cannot be found.
  static RSeRefBase Unloaded(std::function<RSeIDed*()> load);

  // 0 when empty, `index << 1 | 1` between load and fix-up, else the address of the target's slot.
  std::uint64_t Value() const { return m_value; }
  static RSeRefBase FromStoredIndex(std::uint32_t index) {
    return RSeRefBase(std::uint64_t{index} << 1 | (index != 0));
  }
  bool IsStoredIndex() const { return m_value & 1; }

  bool HasTarget() const { return State() == RSeSlot::NotInMemory || IsLoaded(); }
  bool IsLoaded() const { return State() > RSeSlot::c_lastMark; }
  bool IsTargetDeleted() const { return State() == RSeSlot::Deleted; }
  bool IsTargetUnresolved() const { return State() == RSeSlot::Unresolved; }
  void LoadTarget() const { Target(); }
  RSeSegment* GetTargetSegment() const;  // null while the target is not in memory

  RSeIDed* Target() const {
    const std::uintptr_t state = State();
    if (state > RSeSlot::c_lastMark) return reinterpret_cast<RSeIDed*>(state);
    return state == RSeSlot::NotInMemory ? Load() : nullptr;
  }

  friend bool operator==(const RSeRefBase& a, const RSeRefBase& b) { return a.m_value == b.m_value; }
  friend auto operator<=>(const RSeRefBase& a, const RSeRefBase& b) { return a.m_value <=> b.m_value; }

 private:
  friend class RSeNotifier;

  explicit constexpr RSeRefBase(std::uint64_t value) : m_value(value) {}
  // The target's address, a mark, or 0 without target.
  std::uintptr_t State() const {
    return m_value && !IsStoredIndex() ? Slot()->target.load(std::memory_order_acquire) : 0;
  }
  RSeSlot* Slot() const { return reinterpret_cast<RSeSlot*>(m_value); }
  RSeIDed* Load() const;

  std::uint64_t m_value = 0;
};

template <class T>
class RSeRef : public RSeRefBase {
  template <class D>
  static constexpr bool UpCast() {
    if constexpr (std::same_as<T, RSeIDed>) return true;
    else return std::is_convertible_v<D*, T*>;
  }

 public:
  constexpr RSeRef() = default;
  constexpr RSeRef(std::nullptr_t) {}
  RSeRef(const T* target) : RSeRefBase(target) {}

  // Implicitly upwards, where RSeIDed also takes classes that are only declared; explicitly and unchecked downwards.
  template <class D>
  requires(!std::same_as<D, T>) explicit(!UpCast<D>()) RSeRef(const RSeRef<D>& other) : RSeRefBase(other) {}
  explicit RSeRef(const RSeRefBase& other) : RSeRefBase(other) {}

  T* GetTarget() const { return static_cast<T*>(Target()); }
  T* operator->() const { return GetTarget(); }
};

template <>
struct std::hash<RSeRefBase> {
  std::size_t operator()(const RSeRefBase& ref) const noexcept { return ref.Value() * 0x9e3779b97f4a7c15ull >> 16; }
};
template <class T>
struct std::hash<RSeRef<T>> : std::hash<RSeRefBase> {};
