#pragma once

#include "host/runtime/RSeVMeta.h"

#include <compare>
#include <concepts>
#include <cstdint>
#include <functional>
#include <type_traits>
#include <utility>

class RSeSegment;

// What all references to one object share. When the object has gone the slot serves another, in its next generation;
// its memory is never freed, so a reference may outlive its target.
struct RSeSlot {
  // Stand in place of the target's address.
  enum EMark : std::uintptr_t { Deleted = 1, NotInMemory, Unresolved, c_lastMark = Unresolved };
  static constexpr std::uint64_t c_generation = std::uint64_t{1} << 48;  // counted above the bits of an address

  std::atomic<std::uintptr_t> target;
  std::atomic<std::uint64_t> identity;     // the value of this generation's references: it, and the slot's address
  struct RSeSubscriptions* subscriptions;  // of the target's observers; null while there are none
  RSeSlot* next;                           // of the same target, which was loaded on demand; or the next free one

  static RSeSlot* Of(std::uint64_t identity) { return reinterpret_cast<RSeSlot*>(identity % c_generation); }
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
  RSeRefBase(const RSeIDed* target) : m_value(target ? target->Identity() : 0) {}

  // A target that the function finds on demand, as in another document; when it answers null the target cannot be
  // found. Saving loads nothing, and stores the reference as an empty one. Observers may subscribe at any time, but the
  // reference equals direct ones only if the target had none before: compare the targets.
  // It serves as long as the segment of those who use it; without one, for ever.
  static RSeRefBase Unloaded(std::function<RSeIDed*()> load, RSeSegment* users = nullptr);

  // 0 when empty, `index << 1 | 1` between load and fix-up, else the identity of the target's slot.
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
  friend class RSeSlots;

  explicit constexpr RSeRefBase(std::uint64_t value) : m_value(value) {}
  // The target's address, a mark, or 0 without target.
  std::uintptr_t State() const {
    if (!m_value || IsStoredIndex()) return 0;
    const RSeSlot* slot = RSeSlot::Of(m_value);
    const std::uintptr_t target = slot->target.load(std::memory_order_acquire);
    return slot->identity.load(std::memory_order_relaxed) == m_value ? target : RSeSlot::Deleted;
  }
  RSeSlot* Slot() const;  // null without one, and once it has been given back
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

  // Implicitly upwards, where RSeIDed also takes classes that are only declared. Explicitly downwards: empty when the
  // target is in memory and is no T. Other references pass as they are, and nothing is loaded.
  template <class D>
  requires(!std::same_as<D, T> && UpCast<D>()) RSeRef(const RSeRef<D>& other) : RSeRefBase(other) {}
  explicit RSeRef(const RSeRefBase& other) : RSeRefBase(other) {
    if constexpr (!std::same_as<T, RSeIDed>)
      if (IsLoaded() && !dynamic_cast<T*>(Target())) *this = {};
  }

  // For whoever has made sure of the target's class in another way. T may be only declared.
  static RSeRef UncheckedCast(const RSeRefBase& other) {
    RSeRef ref;
    static_cast<RSeRefBase&>(ref) = other;
    return ref;
  }

  T* GetTarget() const { return static_cast<T*>(Target()); }
  T* operator->() const { return GetTarget(); }
};

// Ends its target when it gets another one and when it goes itself. Others may refer to the target too, and may end it
// before. What a row lists is copied along with its owner, and walks go on through it. T may be only declared.
template <class T>
class RSeOwningRef {
 public:
  RSeOwningRef() = default;
  explicit RSeOwningRef(RSeRef<T> target) : m_ref(target) {}
  RSeOwningRef(RSeOwningRef&& other) noexcept : m_ref(other.Exchange({})) {}
  RSeOwningRef& operator=(RSeOwningRef&& other) noexcept {
    Reset(other.Exchange({}));
    return *this;
  }
  ~RSeOwningRef() { Reset(); }

  operator const RSeRef<T>&() const { return m_ref; }
  template <class D>
  requires(!std::same_as<D, T> && std::convertible_to<RSeRef<T>, RSeRef<D>>) operator RSeRef<D>() const {
    return m_ref;
  }
  bool HasTarget() const { return m_ref.HasTarget(); }
  T* GetTarget() const { return m_ref.GetTarget(); }
  T* operator->() const { return GetTarget(); }

  void Reset(RSeRef<T> target = {}) {
    const RSeRefBase former = Exchange(target);
    if (former.IsLoaded() && !(target.IsLoaded() && target.Target() == former.Target())) delete former.Target();
  }
  // Ends nothing: what it had is the caller's.
  RSeRef<T> Exchange(RSeRef<T> target) { return std::exchange(m_ref, target); }

 private:
  RSeRef<T> m_ref;
};

template <>
struct std::hash<RSeRefBase> {
  std::size_t operator()(const RSeRefBase& ref) const noexcept { return ref.Value() * 0x9e3779b97f4a7c15ull >> 16; }
};
template <class T>
struct std::hash<RSeRef<T>> : std::hash<RSeRefBase> {};
