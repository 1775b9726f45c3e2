#include "host/runtime/RSeNotifier.h"

#include "host/runtime/RSeDelivery.h"
#include "host/utility/FirstFailure.h"
#include "host/utility/Held.h"

#include <algorithm>
#include <memory>

static thread_local std::int32_t s_depth = 0;
static thread_local bool s_dropsFailures = false;

// The observers of one object. They may do anything while they are being told: those that leave only go blank then, and
// the list outlives its subject.
struct RSeSubscriptions {
  struct Entry {
    RSeObjectObserver* observer;  // null: left
    RSeEventSet events;
    bool subjectGoes;  // subscribed with the empty set
  };

  std::shared_ptr<RSeSubscriptions> self;  // until the subject is gone
  std::vector<Entry> entries;
  std::size_t blank = 0;
  std::int32_t deliveries = 0;  // under way

  Entry* Find(const RSeObjectObserver* observer) {
    auto found = std::ranges::find(entries, observer, &Entry::observer);
    return found == entries.end() ? nullptr : &*found;
  }
  void Erase(const RSeObjectObserver* observer) {
    Entry* entry = Find(observer);
    if (!entry) return;
    entry->observer = nullptr;
    ++blank;
    if (!deliveries && 2 * blank > entries.size()) Compact();
  }

  // Calls each observer that takes the event, except those that subscribe on the way; also after one has failed.
  template <class Takes, class Tell>
  static void Deliver(std::shared_ptr<RSeSubscriptions> list, Takes takes, Tell tell) {
    const Held visit(list->deliveries, list->deliveries + 1), depth(s_depth, s_depth + 1);
    const bool dropsFailures = s_dropsFailures;
    const Held ofObserver(s_dropsFailures, false);
    const std::size_t count = list->entries.size();
    FirstFailure failure;
    for (std::size_t i = 0; i < count; ++i)
      if (list->entries[i].observer && takes(list->entries[i])) failure.Catch([&] { tell(list->entries[i].observer); });
    if (!dropsFailures) failure.Throw();
  }

 private:
  void Compact() {
    std::erase_if(entries, [](const Entry& entry) { return !entry.observer; });
    blank = 0;
  }
};

namespace {

constexpr std::int32_t c_firstHighCode = RSeEvent::SubjectGoes;

RSeEventSet SetOf(const RSeEvent& event) {
  return RSeEventSet{1} << (2 * std::min(event.Event(), 30) + (event.IsPre() ? 0 : 1));
}

}  // namespace

void RSeNotifier::NotifyOnEventTo(RSeRef<RSeIDed> subject, RSeEventSet events, RSeObjectObserver* observer,
                                  std::int32_t) {
  if (!subject.HasTarget() || !observer) return;
  RSeSlot* slot = subject.Slot();
  if (!slot->subscriptions) {
    const auto made = std::make_shared<RSeSubscriptions>();
    made->self = made;
    slot->subscriptions = made.get();
  }
  // An observer has few subjects, while an object may have very many observers.
  const bool isKnown = std::ranges::find(observer->m_subjects, subject) != observer->m_subjects.end();
  if (!isKnown) {
    observer->m_subjects.push_back(subject);
    try {
      slot->subscriptions->entries.push_back({observer, 0, false});
    } catch (...) {
      observer->m_subjects.pop_back();
      throw;
    }
  }
  RSeSubscriptions::Entry* entry = isKnown ? slot->subscriptions->Find(observer) : &slot->subscriptions->entries.back();
  entry->events |= events;
  entry->subjectGoes |= events == 0;
}

void RSeNotifier::EraseObserverOf(RSeRef<RSeIDed> subject, RSeObjectObserver* observer) {
  if (!observer) return;
  observer->Forget(subject);
  if (const RSeSlot* slot = subject.Slot(); slot && slot->subscriptions) slot->subscriptions->Erase(observer);
}

std::int32_t RSe::DeliveryDepth() { return s_depth; }

void RSeNotifier::NotifyOf(RSeEvent& event, RSeEventSet scope) {
  const RSeEventSet set = SetOf(event) & scope;
  const auto takes = [&](const RSeSubscriptions::Entry& entry) {
    return event.Event() >= c_firstHighCode ? entry.subjectGoes : (entry.events & set) != 0;
  };
  const auto tell = [&](RSeObjectObserver* observer) { observer->OnEvent(&event); };

  // A target that was loaded on demand has further slots, each with observers of its own. Observers may end them.
  RSeRefBase subject = event.Subject();
  if (subject.IsLoaded()) subject = subject.Target();
  while (const RSeSlot* slot = subject.Slot()) {
    subject = RSeRefBase(slot->next ? slot->next->identity.load(std::memory_order_relaxed) : 0);
    if (slot->subscriptions) RSeSubscriptions::Deliver(slot->subscriptions->self, takes, tell);
  }
}

void RSeNotifier::TargetGoes(RSeIDed* target, const RSeRefBase& ending) {
  const RSeRef<RSeIDed> subject(ending);
  RSeSlot* slot = subject.Slot();
  const RSeFailuresDropped dropped;
  for (std::int32_t code : {RSeEvent::ObjectGoes, RSeEvent::SubjectGoes}) {
    RSeEvent event(subject, code, true);
    NotifyOf(event);
  }
  const std::shared_ptr<RSeSubscriptions> subscriptions = slot->subscriptions->self;
  RSeSubscriptions::Deliver(
      subscriptions, [](const auto&) { return true; }, [&](RSeObjectObserver* observer) { observer->Erased(target); });
  slot->subscriptions = nullptr;
  subscriptions->self.reset();
  for (auto& entry : subscriptions->entries)
    if (RSeObjectObserver* observer = std::exchange(entry.observer, nullptr)) observer->Forget(subject);
}

RSeFailuresDropped::RSeFailuresDropped() : m_before(std::exchange(s_dropsFailures, true)) {}
RSeFailuresDropped::~RSeFailuresDropped() { s_dropsFailures = m_before; }

void RSeObjectObserver::Forget(const RSeRef<RSeIDed>& subject) {
  auto found = std::ranges::find(m_subjects, subject);
  if (found == m_subjects.end()) return;
  *found = m_subjects.back();
  m_subjects.pop_back();
}

RSeObjectObserver::~RSeObjectObserver() {
  while (!m_subjects.empty()) RSeNotifier::EraseObserverOf(m_subjects.back(), this);
}

RSeOneObjectObserver::RSeOneObjectObserver(RSeIDed* subject, RSeEventSet events, std::int32_t timing, std::int32_t,
                                           RSeSegment*) {
  RSeNotifier::NotifyOnEventTo(subject, events, this, timing);
}
