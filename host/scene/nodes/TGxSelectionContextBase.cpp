#include "host/scene/nodes/TGxSelectionContextBase.h"

#include "host/scene/lists/TGxDLSelectionContext.h"

// Selectors are asked in the terms of the scene, and work in those of the list.
SmartPtr<TGxSelection> TGxDisplayListSelector::Test(TGxDisplayList* list, TGxSelectionContextBase* pick,
                                                    const TGxScenePath&, std::int32_t) {
  return list && pick ? PickNearest(*list, *pick, pick->NetXform()) : nullptr;
}
