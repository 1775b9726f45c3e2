#include "host/runtime/RSeNotifier.h"

#include <algorithm>

// The observers of one object. While some are being told, those that leave only go blank, and the list outlives its
// subject: observers may do anything.
struct RSeSubscriptions {
  struct Entry {
    RSeObjectObserver* observer;  // null: left
    RSeEventSet events;
    bool subjectGoes;  // subscribed with the empty set
  };
  std::vector<Entry> entries;
  std::size_t blank = 0;
  std::int32_t deliveries = 0;  // under way
  bool ended = false;           // the subject is gone

  Entry* Find(const RSeObjectObserver* observer) {
    auto found = std::ranges::find(entries, observer, &Entry::observer);
    return found == entries.end() ? nullptr : &*found;
  }

  void Erase(const RSeObjectObserver* observer) {
    Entry* entry = Find(observer);
    if (!entry) return;
    entry->observer = nullptr;
    ++blank;
    Compact();
  }

  // Keeps the list in place while somebody goes through it.
  class Visit {
   public:
    explicit Visit(RSeSubscriptions* subscriptions) : m_subscriptions(subscriptions) { ++subscriptions->deliveries; }
    ~Visit() {
      if (--m_subscriptions->deliveries) return;
      if (m_subscriptions->ended) delete m_subscriptions;
      else m_subscriptions->Compact();
    }
    Visit(const Visit&) = delete;
    Visit& operator=(const Visit&) = delete;

   private:
    RSeSubscriptions* m_subscriptions;
  };

  // Calls each observer that takes the event, except those that subscribe on the way.
  template <class Takes, class Tell>
  void Deliver(Takes takes, Tell tell) {
    const Visit visit(this);
    const std::size_t count = entries.size();
    for (std::size_t i = 0; i < count; ++i)
      if (entries[i].observer && takes(entries[i])) tell(entries[i].observer);
  }

 private:
  void Compact() {
    if (deliveries || 2 * blank <= entries.size()) return;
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
  if (!slot->subscriptions) slot->subscriptions = new RSeSubscriptions;
  // An observer has few subjects, while an object may have very many observers.
  const bool isKnown = std::ranges::find(observer->m_subjects, subject) != observer->m_subjects.end();
  if (!isKnown) {
    slot->subscriptions->entries.push_back({observer, 0, false});
    observer->m_subjects.push_back(subject);
  }
  RSeSubscriptions::Entry* entry = isKnown ? slot->subscriptions->Find(observer) : &slot->subscriptions->entries.back();
  entry->events |= events;
  entry->subjectGoes |= events == 0;
}

void RSeNotifier::EraseObserverOf(RSeRef<RSeIDed> subject, RSeObjectObserver* observer) {
  if (!subject.Value() || subject.IsStoredIndex() || !observer) return;
  observer->Forget(subject);
  if (RSeSubscriptions* subscriptions = subject.Slot()->subscriptions) subscriptions->Erase(observer);
}

void RSeNotifier::NotifyOf(RSeEvent& event, RSeEventSet scope) {
  const RSeRef<RSeIDed> subject = event.Subject();
  RSeSubscriptions* subscriptions =
      subject.Value() && !subject.IsStoredIndex() ? subject.Slot()->subscriptions : nullptr;
  if (!subscriptions) return;
  const auto tell = [&](RSeObjectObserver* observer) { observer->OnEvent(&event); };
  if (event.Event() >= c_firstHighCode) {
    subscriptions->Deliver([](const auto& entry) { return entry.subjectGoes; }, tell);
  } else {
    const RSeEventSet set = SetOf(event) & scope;
    subscriptions->Deliver([&](const auto& entry) { return (entry.events & set) != 0; }, tell);
  }
}

void RSeNotifier::TargetGoes(RSeIDed* target, RSeSlot* slot) {
  RSeSubscriptions* subscriptions = slot->subscriptions;
  const RSeSubscriptions::Visit visit(subscriptions);
  const RSeRef<RSeIDed> subject(RSeRefBase(reinterpret_cast<std::uint64_t>(slot)));
  for (std::int32_t code : {RSeEvent::ObjectGoes, RSeEvent::SubjectGoes}) {
    RSeEvent event(subject, code, true);
    NotifyOf(event);
  }
  subscriptions->Deliver([](const auto&) { return true; },
                         [&](RSeObjectObserver* observer) { observer->Erased(target); });
  slot->subscriptions = nullptr;
  subscriptions->ended = true;
  for (auto& entry : subscriptions->entries)
    if (RSeObjectObserver* observer = std::exchange(entry.observer, nullptr)) observer->Forget(subject);
}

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
