/*
 * Implements references that notice when their target ends. A slot holds the target's address or a
 * mark, and an identity that changes whenever the slot is given back, so older references stop
 * matching. Objects take a slot when their identity is first made, and their destructor marks the
 * slots deleted, tells the observers and gives the slots back. Targets loaded on demand start with
 * a slot and a loader; after loading, the slot becomes the target's own or joins its chain.
 */
#include "host/runtime/RSeRef.h"

#include "host/runtime/RSeNotifier.h"
#include "host/runtime/RSePlacer.h"
#include "host/runtime/RSeSegment.h"
#include "host/runtime/RSeSlots.h"

#include <mutex>
#include <unordered_map>
#include <utility>
#include <vector>

// --- Slots -----------------------------------------------------------------------------------------------------------

namespace {

// Chunks live for ever, in a list that leak checkers can follow.
struct SlotChunk {
  static constexpr std::size_t c_slots = 511;

  SlotChunk* next;
  RSeSlot slots[c_slots];
};

constinit std::mutex s_slotsMutex;  // any thread may make the first reference to an object
constinit SlotChunk* s_chunks = nullptr;
constinit RSeSlot* s_free = nullptr;

void AddChunk() {
  s_chunks = new SlotChunk{s_chunks, {}};
  // Runs backwards so that the free list hands out the slots in ascending order.
  for (std::size_t i = SlotChunk::c_slots; i-- > 0;) {
    RSeSlot& slot = s_chunks->slots[i];
    // The first generation is 0, so the identity equals the bare address.
    slot.identity.store(reinterpret_cast<std::uint64_t>(&slot), std::memory_order_relaxed);
    slot.next = std::exchange(s_free, &slot);
  }
}

}  // namespace

RSeSlot* RSeSlots::Take(std::uintptr_t target) {
  const std::lock_guard lock(s_slotsMutex);
  if (!s_free) AddChunk();
  RSeSlot* slot = s_free;
  s_free = std::exchange(slot->next, nullptr);
  __builtin_prefetch(s_free, 1);  // slots that were given back lie anywhere
  slot->target.store(target, std::memory_order_release);
  return slot;
}

void RSeSlots::GiveBack(RSeSlot* slot) {
  const std::uint64_t next = slot->identity.load(std::memory_order_relaxed) + RSeSlot::c_generation;
  // The generation fills the upper 16 bits. After 0xffff the sum wraps round to the bare address,
  // which is below 2^48; such a slot gets identity 0 and stays off the free list.
  const bool isWornOut = next < RSeSlot::c_generation;  // the oldest references would come to life again
  const std::lock_guard lock(s_slotsMutex);
  slot->identity.store(isWornOut ? 0 : next, std::memory_order_relaxed);
  if (!isWornOut) slot->next = std::exchange(s_free, slot);
}

void RSeSlots::End(RSeSlot* slot, RSeIDed* target) {
  // The order matters: observers must find the target deleted while the identity still matches
  // their reference, and only then may the slot serve another object.
  slot->target.store(RSeSlot::Deleted, std::memory_order_release);
  if (slot->subscriptions) RSeNotifier::TargetGoes(target, RSeRefBase(slot->identity.load(std::memory_order_relaxed)));
  GiveBack(slot);
}

void RSeSlots::CutOff(const RSeIDed& object) {
  for (RSeSlot* slot = RSeSlot::Of(object.m_identity.load(std::memory_order_acquire)); slot; slot = slot->next)
    slot->target.store(RSeSlot::Deleted, std::memory_order_release);
}

RSeSlot* RSeRefBase::Slot() const {
  RSeSlot* slot = IsStoredIndex() ? nullptr : RSeSlot::Of(m_value);
  return slot && slot->identity.load(std::memory_order_relaxed) == m_value ? slot : nullptr;
}

RSeSegment* RSeRefBase::GetTargetSegment() const { return IsLoaded() ? RSe::SegmentOf(Target()) : nullptr; }

// Two threads may get here for the same object; the one that loses the exchange returns its slot
// and takes the winner's identity.
std::uint64_t RSeIDed::MakeIdentity() const {
  RSeSlot* slot = RSeSlots::Take(reinterpret_cast<std::uintptr_t>(this));
  const std::uint64_t made = slot->identity.load(std::memory_order_relaxed);
  std::uint64_t there = 0;
  if (m_identity.compare_exchange_strong(there, made, std::memory_order_acq_rel)) return made;
  RSeSlots::GiveBack(slot);
  return there;
}

// Only the least of the object is left when its observers are told, and one of them may save or close the document.
RSeIDed::~RSeIDed() {
  RSePlacer::DetachGoing(this);
  // Marks the whole chain first, so no observer told below can reach the object through another of
  // its slots.
  RSeSlots::CutOff(*this);
  RSeSlot* slot = RSeSlot::Of(m_identity.load(std::memory_order_acquire));
  while (slot) {
    // Read before End, which gives the slot back and uses the same field for the free list.
    RSeSlot* next = std::exchange(slot->next, nullptr);
    RSeSlots::End(std::exchange(slot, next), this);
  }
}

// --- Targets that are loaded on demand -------------------------------------------------------------------------------

namespace {

struct Demands {
  std::unordered_map<const RSeSlot*, std::function<RSeIDed*()>> loaders;  // empty while one is at work
  std::unordered_map<const RSeSegment*, std::vector<RSeRefBase>> byUsers;

  static Demands& Get() {
    static auto& demands = *new Demands;
    return demands;
  }
};

}  // namespace

RSeRefBase RSeRefBase::Unloaded(std::function<RSeIDed*()> load, RSeSegment* users) {
  RSeSlot* slot = RSeSlots::Take(RSeSlot::NotInMemory);
  const RSeRefBase ref(slot->identity.load(std::memory_order_relaxed));
  if (users) Demands::Get().byUsers[users].push_back(ref);
  Demands::Get().loaders[slot] = std::move(load);
  return ref;
}

RSeIDed* RSeRefBase::Load() const {
  const RSeRefBase self = *this;  // the loader may end whatever holds this reference
  auto& loaders = Demands::Get().loaders;
  // An empty loader marks the load as running, so a nested request for the same target gets null
  // instead of recursing.
  std::function<RSeIDed*()> load = std::exchange(loaders.at(self.Slot()), nullptr);
  if (!load) return nullptr;  // asked for by its own loader
  RSeIDed* target;
  try {
    target = load();
  } catch (...) {
    // Puts the loader back for a later attempt, unless the reference was ended in the meantime.
    if (const RSeSlot* slot = self.Slot()) loaders.at(slot) = std::move(load);
    throw;
  }
  RSeSlot* slot = self.Slot();
  if (!slot) return nullptr;
  loaders.erase(slot);
  slot->target.store(target ? reinterpret_cast<std::uintptr_t>(target) : RSeSlot::Unresolved,
                     std::memory_order_release);
  // A target without identity adopts this slot. Otherwise the slot goes in second place, right
  // behind the target's own, and both kinds of reference reach the object.
  if (std::uint64_t own = 0; target && !target->m_identity.compare_exchange_strong(own, self.m_value))
    slot->next = std::exchange(RSeSlot::Of(own)->next, slot);
  return target;
}

void RSeSlots::EndDemands(const RSeSegment* users) {
  Demands& demands = Demands::Get();
  // Taken out of the map first, since observers told by End may register new references.
  const auto ended = demands.byUsers.extract(users);
  if (!ended) return;
  for (const RSeRefBase& ref : ended.mapped()) {
    RSeSlot* slot = ref.Slot();
    if (!slot || ref.IsTargetDeleted()) continue;
    RSeIDed* target = ref.IsLoaded() ? ref.Target() : nullptr;
    if (target) {
      // A loaded target lives on, so an extra slot is cut out of its chain before being given
      // back; its destructor would otherwise end the slot again.
      RSeSlot* before = RSeSlot::Of(target->Identity());
      if (before == slot) continue;  // it has become the target's own
      while (before->next != slot) before = before->next;
      before->next = std::exchange(slot->next, nullptr);
    }
    demands.loaders.erase(slot);
    End(slot, target);
  }
}
