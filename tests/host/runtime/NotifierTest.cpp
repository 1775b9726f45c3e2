#include "host/runtime/RSeNotifier.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <stdexcept>

namespace {

struct Observer : RSeObjectObserver {
  std::vector<std::int32_t> events;  // post events negative
  std::vector<void*> erased;
  std::function<void()> act = [] {};

  bool OnEvent(const RSeEvent* event) override {
    events.push_back(event->IsPre() ? event->Event() : -event->Event());
    const auto keep = act;  // the observer may go
    keep();
    return true;
  }
  void Erased(void* object) override {
    erased.push_back(object);
    const auto keep = act;
    keep();
  }
};

void Post(RSeRef<RSeIDed> subject, std::int32_t code, bool pre, RSeEventSet scope = ~0ull) {
  RSeEvent event(subject, code, pre);
  RSeNotifier::NotifyOf(event, scope);
}

TEST(Notifier, DeliversWhatTheSetHolds) {
  RSeIDed subject;
  const struct {
    RSeEventSet set;
    std::int32_t code;
    bool pre;
    bool isTold;
  } cases[] = {
      {3, 0, true, true},
      {3, 0, false, true},
      {1, 0, false, false},
      {0x4800, 5, false, true},
      {0x4800, 5, true, false},
      {0x4800, 7, true, true},
      {1ull << 60, 1545, true, true},
      {1ull << 60, 1545, false, false},
      {1ull << 60, 29, true, false},
      {0, 0x10001, true, true},
      {0, 5, false, false},
      {~0ull, 0x10001, true, false},
  };
  for (const auto& test : cases) {
    Observer observer;
    RSeNotifier::NotifyOnEventTo(&subject, test.set, &observer);
    Post(&subject, test.code, test.pre);
    EXPECT_EQ(observer.events.size(), test.isTold ? 1u : 0u) << std::hex << test.set << " " << test.code;
  }
}

TEST(Notifier, NarrowsToTheScopeAndAddsUpSets) {
  RSeIDed subject;
  Observer observer;
  RSeNotifier::NotifyOnEventTo(&subject, 0x800, &observer);
  RSeNotifier::NotifyOnEventTo(&subject, 0x1, &observer);
  RSeNotifier::NotifyOnEventTo(&subject, 0, &observer);
  Post(&subject, 5, false, 0x1555555555555555);
  EXPECT_TRUE(observer.events.empty());
  Post(&subject, 5, false, 0x2AAAAAAAAAAAAAAA);
  Post(&subject, 0, true);
  Post(&subject, 0x10001, true);
  EXPECT_EQ(observer.events, (std::vector<std::int32_t>{-5, 0, 0x10001}));
  RSeNotifier::EraseObserverOf(&subject, &observer);
  RSeNotifier::EraseObserverOf(&subject, &observer);
  Post(&subject, 0, true);
  EXPECT_EQ(observer.events.size(), 3u);
  EXPECT_FALSE(observer.HasSubject());
}

TEST(Notifier, TellsThatTheSubjectIsGone) {
  auto* subject = new RSeIDed;
  const RSeRefBase ref(subject);
  Observer all, last, leaving;
  all.act = [&] { EXPECT_TRUE(ref.IsTargetDeleted()); };
  leaving.act = [&] { RSeNotifier::EraseObserverOf(RSeRef<RSeIDed>(ref), &leaving); };
  RSeNotifier::NotifyOnEventTo(subject, 0x4800, &all);
  RSeNotifier::NotifyOnEventTo(subject, 0, &last);
  RSeNotifier::NotifyOnEventTo(subject, 0x4800, &leaving);
  delete subject;
  EXPECT_EQ(all.events, std::vector<std::int32_t>{RSeEvent::ObjectGoes});
  EXPECT_EQ(last.events, std::vector<std::int32_t>{RSeEvent::SubjectGoes});
  EXPECT_EQ(all.erased, std::vector<void*>{subject});
  EXPECT_TRUE(leaving.erased.empty());
  EXPECT_FALSE(all.HasSubject());
}

// Each observer does something drastic while it is being told; the others still hear of the event once.
TEST(Notifier, SurvivesWhateverObserversDo) {
  enum EAct { DeleteSelf, DeleteNext, DeleteSubject, LeaveSelf, Join, c_acts };
  for (int act = 0; act < c_acts; ++act)
    for (bool onErased : {false, true}) {
      auto subject = std::make_unique<RSeIDed>();
      auto first = std::make_unique<Observer>(), second = std::make_unique<Observer>();
      Observer third, joining;
      for (Observer* observer : {first.get(), second.get(), &third})
        RSeNotifier::NotifyOnEventTo(subject.get(), 0x800, observer);
      first->act = [&, self = first.get()] {
        self->act = [] {};
        switch (act) {
          case DeleteSelf:
            first.reset();
            break;
          case DeleteNext:
            second.reset();
            break;
          case DeleteSubject:
            if (!onErased) subject.reset();
            break;
          case LeaveSelf:
            RSeNotifier::EraseObserverOf(subject.get(), self);
            break;
          case Join:
            RSeNotifier::NotifyOnEventTo(subject.get(), 0x800, &joining);
            break;
        }
      };
      if (onErased) subject.reset();
      else Post(subject.get(), 5, false);
      const bool isGone = onErased || act == DeleteSubject;
      EXPECT_EQ(third.erased.size(), isGone ? 1u : 0u) << act;
      EXPECT_EQ(third.events.size(), isGone ? 0u : 1u) << act;
      EXPECT_TRUE(joining.events.empty());
    }
}

TEST(Notifier, TellsTheOthersThoughOneFails) {
  auto subject = std::make_unique<RSeIDed>();
  Observer fails, hears;
  fails.act = [] { throw std::runtime_error("disk full"); };
  for (Observer* each : {&fails, &hears}) RSeNotifier::NotifyOnEventTo(subject.get(), ~0ull, each);
  EXPECT_THROW(Post(subject.get(), RSeEvent::ObjectChanged, false), std::runtime_error);
  subject.reset();  // which nobody could hear of
  EXPECT_EQ(hears.events, (std::vector<std::int32_t>{-RSeEvent::ObjectChanged, RSeEvent::ObjectGoes}));
  EXPECT_EQ(hears.erased.size(), 1u);
  EXPECT_FALSE(fails.HasSubject());
}

TEST(Notifier, DropsFailuresOnlyForWhoeverCannotCatchThem) {
  RSeIDed subject, other;
  Observer answers, fails;
  bool hasCaught = false;
  answers.act = [&] {
    try {
      Post(&other, 5, false);
    } catch (const std::runtime_error&) {
      hasCaught = true;
      throw;
    }
  };
  fails.act = [] { throw std::runtime_error("disk full"); };
  RSeNotifier::NotifyOnEventTo(&subject, ~0ull, &answers);
  RSeNotifier::NotifyOnEventTo(&other, ~0ull, &fails);
  {
    const RSeFailuresDropped dropped;
    Post(&subject, 5, false);
    Post(&other, 5, false);
  }
  EXPECT_TRUE(hasCaught);
  EXPECT_THROW(Post(&other, 5, false), std::runtime_error);
}

TEST(Notifier, OneObjectObserverSubscribesItself) {
  struct Cleaner : RSeOneObjectObserver {
    explicit Cleaner(RSeIDed* subject) : RSeOneObjectObserver(subject, 1ull << 60, 1, 0, nullptr) {}
    bool OnEvent(const RSeEvent*) override { return told = true; }
    bool told = false;
  };
  RSeIDed application;
  Cleaner cleaner(&application);
  Post(&application, RSeEvent::ApplicationEnds, true);
  EXPECT_TRUE(cleaner.told);
}

}  // namespace
