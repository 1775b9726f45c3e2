#pragma once

#include "host/runtime/RSeNotifier.h"

// How the model tells its observers that an object has changed, and how they ask for that. A component counts as
// changed when its shape has: a body of a part, an instance of an assembly, or a component below that.

void AnnounceChange(const RSeRef<RSeIDed>& object);

// For observers: what they hear of has changed this object too. Its own observers are told next, and only once, however
// many ways lead there.
void AnnounceWithIt(const RSeRef<RSeIDed>& object);

inline constexpr RSeEventSet c_afterChanges = RSeEventSet{2} << 2 * RSeEvent::ObjectChanged;

inline void ObserveChanges(const RSeRef<RSeIDed>& object, RSeObjectObserver* observer) {
  RSeNotifier::NotifyOnEventTo(object, c_afterChanges, observer);
}
