#include "host/runtime/RSeRef.h"

#include "host/runtime/RSeNotifier.h"
#include "host/runtime/RSeSegment.h"

#include <unordered_map>

namespace {

// Targets that are loaded on demand.
struct Demand {
  std::unordered_map<RSeSlot*, std::function<RSeIDed*()>> loaders;
  // Slots of loaded targets that had made their own slot before they were handed over; by that slot.
  std::unordered_multimap<RSeSlot*, RSeSlot*> others;

  static Demand& Get() {
    static auto& demand = *new Demand;
    return demand;
  }
};

}  // namespace

RSeRefBase RSeRefBase::Unloaded(std::function<RSeIDed*()> load) {
  RSeSlot* slot = RSeIDed::NewSlot(RSeSlot::NotInMemory);
  Demand::Get().loaders.emplace(slot, std::move(load));
  return RSeRefBase(reinterpret_cast<std::uint64_t>(slot));
}

RSeIDed* RSeRefBase::Load() const {
  RSeSlot* slot = Slot();
  auto& loaders = Demand::Get().loaders;
  RSeIDed* target = std::function(loaders.at(slot))();
  loaders.erase(slot);
  if (!target) {
    slot->target.store(RSeSlot::Unresolved, std::memory_order_release);
    return nullptr;
  }
  slot->target.store(reinterpret_cast<std::uintptr_t>(target), std::memory_order_release);
  RSeSlot* own = nullptr;
  if (!target->m_slot.compare_exchange_strong(own, slot)) Demand::Get().others.emplace(own, slot);
  return target;
}

RSeSegment* RSeRefBase::GetTargetSegment() const { return IsLoaded() ? RSe::SegmentOf(Target()) : nullptr; }

RSeIDed::~RSeIDed() {
  RSeSlot* slot = m_slot.load(std::memory_order_acquire);
  if (!slot) return;
  const auto end = [this](RSeSlot* ending) {
    ending->target.store(RSeSlot::Deleted, std::memory_order_release);
    if (ending->subscriptions) RSeNotifier::TargetGoes(this, ending);
  };
  end(slot);
  auto& others = Demand::Get().others;
  for (auto other = others.find(slot); other != others.end(); other = others.find(slot)) {
    RSeSlot* ending = other->second;
    others.erase(other);
    end(ending);
  }
}
