#pragma once

#include "host/runtime/IDumpObj.h"

#include <atomic>
#include <concepts>
#include <cstdint>

class RSeAuxData;
class RSeMetaType;
class RSeStream;
struct RSePlacement;
template <class T>
struct RSeRow;

// Stands at the top of every runtime class: its descriptor, and access of its registration row (RSeRow.h) to its
// fields. The row and RSE_REGISTER(T) stand in the class's source file.
#define RSE_CLASS(T)                     \
 public:                                 \
  using RSeClass = T;                    \
  RSeMetaType* GetMeta() const override; \
  friend struct RSeRow<T>;

// The same for values that are stored inside other objects and have no virtual operations.
#define RSE_VALUE_CLASS(T) \
 public:                   \
  using RSeClass = T;      \
  friend struct RSeRow<T>;

// Root of every polymorphic runtime object. Every class below it has a default or other constructor, and one from
// `const RSeStream*`, always null, which makes a valid empty object for loading into.
class RSeVMeta : public IDumpObj {
 public:
  using RSeClass = RSeVMeta;

  RSeVMeta() noexcept;
  explicit RSeVMeta(const RSeStream*) noexcept : RSeVMeta() {}
  RSeVMeta(const RSeVMeta&) noexcept : RSeVMeta() {}  // a copy has its own place and no auxiliary data
  RSeVMeta& operator=(const RSeVMeta&) noexcept { return *this; }
  ~RSeVMeta() override;

  virtual RSeMetaType* GetMeta() const;
  virtual bool OkToDelete() { return true; }

  void Dump_Name(std::list<WString>& names) override;

  // Not owned; set and read by the descriptors.
  RSeAuxData* GetAuxData() const { return m_auxData; }
  void SetAuxData(RSeAuxData* data) { m_auxData = data; }

  // The place in a segment, of this object or of the one it is embedded in; null on the plain heap.
  RSePlacement* Placement() const;

  // Noted by the one owner: at its end the segment lets owners go first. RSeOwned does it.
  void SetOwned(bool owned) const;

 private:
  friend struct RSePlacer;

  RSeAuxData* m_auxData = nullptr;
  mutable RSePlacement* m_placement = nullptr;  // null: not asked for yet
};

// An object with identity: the only kind that an RSeRef can point to. A copy gets an identity of its own and no
// observers. When it goes, references to it first read as deleted, then its observers are told.
class RSeIDed : public RSeVMeta {
  RSE_CLASS(RSeIDed)
 public:
  RSeIDed() noexcept = default;
  explicit RSeIDed(const RSeStream* stream) noexcept : RSeVMeta(stream) {}
  RSeIDed(const RSeIDed& other) noexcept : RSeVMeta(other) {}
  RSeIDed& operator=(const RSeIDed&) noexcept { return *this; }
  ~RSeIDed() override;

 private:
  friend class RSeRefBase;
  friend class RSeSlots;

  // The value of references to this object, given out at the first of them.
  std::uint64_t Identity() const {
    const std::uint64_t identity = m_identity.load(std::memory_order_acquire);
    return identity ? identity : MakeIdentity();
  }
  std::uint64_t MakeIdentity() const;

  mutable std::atomic<std::uint64_t> m_identity{0};
};

// The argument of loading constructors. It converts to nothing else, so a class without one does not compile instead
// of quietly taking another constructor.
struct Loading {
  template <class S>
  requires std::same_as<S, const RSeStream*>
  operator S() const { return nullptr; }
};
