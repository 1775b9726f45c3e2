#include "app/model/Announce.h"

#include "host/utility/FirstFailure.h"
#include "host/utility/Held.h"

#include <algorithm>
#include <vector>

// Whatever the running announcement is about, in the order of telling; null while there is none.
static std::vector<RSeRef<RSeIDed>>* s_changed = nullptr;

void AnnounceChange(const RSeRef<RSeIDed>& object) {
  std::vector<RSeRef<RSeIDed>> changed{object};
  const Held underWay(s_changed, &changed);
  FirstFailure failure;
  for (std::size_t i = 0; i < changed.size(); ++i) {
    RSeEvent event(changed[i], RSeEvent::ObjectChanged, false);
    failure.Catch([&] { RSeNotifier::NotifyOf(event); });
  }
  failure.Throw();
}

void AnnounceWithIt(const RSeRef<RSeIDed>& object) {
  if (!s_changed) AnnounceChange(object);
  else if (std::ranges::find(*s_changed, object) == s_changed->end()) s_changed->push_back(object);
}
