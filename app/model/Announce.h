#pragma once

#include "host/runtime/RSeNotifier.h"

// How the model tells its observers that an object has changed, and how they ask for that. A component counts as
// changed when its shape has: a body of a part, an instance of an assembly.

inline void AnnounceChange(const RSeRef<RSeIDed>& object) {
  RSeEvent changed(object, RSeEvent::ObjectChanged, false);
  RSeNotifier::NotifyOf(changed);
}

inline void ObserveChanges(const RSeRef<RSeIDed>& object, RSeObjectObserver* observer) {
  constexpr RSeEventSet c_afterChanges = RSeEventSet{2} << 2 * RSeEvent::ObjectChanged;
  if (object.HasTarget()) RSeNotifier::NotifyOnEventTo(object, c_afterChanges, observer);
}
