#include "host/runtime/RSeVMeta.h"

#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNotifier.h"
#include "host/runtime/RSeRow.h"

template <>
struct RSeRow<RSeVMeta> {
  using Parent = void;
  static constexpr UTxLiteralStr name = u"RSeVMeta";
  static constexpr bool isRoot = true;
};
RSE_REGISTER(RSeVMeta)

template <>
struct RSeRow<RSeIDed> {
  using Parent = RSeVMeta;
  static constexpr UTxLiteralStr name = u"RSeIDed";
  static constexpr bool isRoot = true;
};
RSE_REGISTER(RSeIDed)

template <>
struct RSeRow<RSeCountedObj> {
  using Parent = RSeVMeta;
  static constexpr UTxLiteralStr name = u"RSeCountedObj";
  static constexpr bool isRoot = true;
};
RSE_REGISTER(RSeCountedObj)

void RSeVMeta::Dump_Name(std::list<WString>& names) {
  IDumpObj::Dump_Name(names);
  names.push_back(GetMeta()->Name());
}

namespace {

// Slots come in chunks, one at a time for each thread. The chunks live for ever, in a list that leak checkers can
// follow.
struct SlotChunk {
  static constexpr std::size_t c_slots = 1023;

  SlotChunk* next;
  RSeSlot slots[c_slots];
};

}  // namespace

RSeSlot* RSeIDed::NewSlot(std::uintptr_t target) {
  static constinit std::atomic<SlotChunk*> chunks{nullptr};
  static constinit thread_local SlotChunk* current = nullptr;
  static constinit thread_local std::size_t used = SlotChunk::c_slots;
  if (used == SlotChunk::c_slots) {
    current = new SlotChunk{};
    current->next = chunks.load();
    while (!chunks.compare_exchange_weak(current->next, current)) {
    }
    used = 0;
  }
  RSeSlot* slot = &current->slots[used++];
  slot->target.store(target, std::memory_order_relaxed);
  return slot;
}

RSeSlot* RSeIDed::MakeSlot() const {
  RSeSlot* made = NewSlot(reinterpret_cast<std::uintptr_t>(this));
  RSeSlot* there = nullptr;
  return m_slot.compare_exchange_strong(there, made, std::memory_order_acq_rel) ? made : there;
}
