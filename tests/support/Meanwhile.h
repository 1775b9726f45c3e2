#pragma once

#include "app/model/Document.h"
#include "host/runtime/RSeNotifier.h"

#include <functional>
#include <utility>

// Does something once, while a document is being saved: before its objects are, or after. A save stores it once to see
// whether it was edited, and again to write it.
struct Meanwhile : RSeObjectObserver {
  enum EPhase : RSeEventSet { Before = 1, After = 2 };
  Meanwhile(Document& saved, std::function<void()> act, EPhase phase = Before, int storedBefore = 0)
      : act(std::move(act)), storedBefore(storedBefore) {
    RSeNotifier::NotifyOnEventTo(&saved.Database(), RSeEventSet{phase} << 2 * RSeEvent::DatabaseSaved, this);
  }
  bool OnEvent(const RSeEvent*) override {
    if (act && storedBefore-- == 0) std::exchange(act, nullptr)();
    return false;
  }
  std::function<void()> act;
  int storedBefore;
};
