#pragma once

#include "host/runtime/RSeRef.h"

#include <cstdint>
#include <vector>

class RSeSegment;

// A change of an object. Subclasses carry answers back to the sender.
class RSeEvent {
 public:
  enum ECode : std::int32_t {
    DatabaseSaved = 0,
    ObjectChanged = 5,
    ObjectGoes = 7,
    SubjectGoes = 0x10000,  // the same for sets that hold only the codes from here on
    DropSubject = 0x10001,  // the reference to the subject is to be dropped
    ApplicationEnds = 1545,
  };

  RSeEvent(RSeRef<RSeIDed> subject, std::int32_t code, bool pre) : m_subject(subject), m_code(code), m_pre(pre) {}
  virtual ~RSeEvent() = default;

  std::int32_t Event() const { return m_code; }
  bool IsPre() const { return m_pre; }
  RSeRef<RSeIDed> Subject() const { return m_subject; }

 private:
  RSeRef<RSeIDed> m_subject;
  std::int32_t m_code;
  bool m_pre;
};

// Bit 2c is the pre and bit 2c + 1 the post phase of event c, for c from 0 to 29; c = 30 stands for all further ones
// below 0x10000. The empty set gets the codes from 0x10000 on, and only those.
using RSeEventSet = std::uint64_t;

// Follows objects; a second base of nodes. It observes nothing at first, nor as a copy, and its end ends all its
// subscriptions. Observers may delete or unsubscribe themselves and others inside both operations.
class RSeObjectObserver {
 public:
  RSeObjectObserver() = default;
  RSeObjectObserver(const RSeObjectObserver&) {}
  RSeObjectObserver& operator=(const RSeObjectObserver&) { return *this; }
  virtual ~RSeObjectObserver();

  virtual bool OnEvent(const RSeEvent*) { return false; }  // true: handled; delivery goes on
  virtual void Erased(void*) {}                            // the subject is gone
  virtual bool HasSubject() { return !m_subjects.empty(); }

  const std::vector<RSeRef<RSeIDed>>& Subjects() const { return m_subjects; }

 private:
  friend class RSeNotifier;
  void Forget(const RSeRef<RSeIDed>& subject);

  std::vector<RSeRef<RSeIDed>> m_subjects;
};

// Subscribes itself to its one subject.
class RSeOneObjectObserver : public RSeObjectObserver {
 public:
  RSeOneObjectObserver(RSeIDed* subject, RSeEventSet events, std::int32_t timing, std::int32_t, RSeSegment*);
};

class RSeNotifier {
 public:
  enum ETiming : std::int32_t { AtOnce = 1 };

  // A second call for the same pair adds to its set.
  static void NotifyOnEventTo(RSeRef<RSeIDed> subject, RSeEventSet events, RSeObjectObserver* observer,
                              std::int32_t timing = AtOnce);
  // Harmless when not subscribed, and while the subject is going.
  static void EraseObserverOf(RSeRef<RSeIDed> subject, RSeObjectObserver* observer);
  // At once, to the observers whose set meets the event and the scope.
  static void NotifyOf(RSeEvent& event, RSeEventSet scope = ~0ull);

 private:
  friend class RSeSlots;
  static void TargetGoes(RSeIDed* target, const RSeRefBase& ending);
};

// While it lives, what observers throw interrupts nothing, and is lost: for destructors and whatever else nobody could
// stop halfway. An observer still hears of what his own acts have thrown.
class RSeFailuresDropped {
 public:
  RSeFailuresDropped();
  ~RSeFailuresDropped();
  RSeFailuresDropped(const RSeFailuresDropped&) = delete;
  RSeFailuresDropped& operator=(const RSeFailuresDropped&) = delete;

 private:
  bool m_before;
};
