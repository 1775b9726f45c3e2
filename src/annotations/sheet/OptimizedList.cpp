/*
 * Keeps an optimised copy of a display list and decides, from two user preferences and the output
 * device, whether that copy may be drawn. MakeIfMissing builds it when there is none, Serves tells
 * whether to use it, and Discard or an assignment drops it.
 */
#include "annotations/sheet/OptimizedList.h"

#include "host/graphics/values/GRxDevice.h"
#include "host/scene/lists/TGxDisplayListOptimizer.h"
#include "host/utility/UTxUtil.h"

static bool Preference(const WString& name, bool value) {
  UTxPref_Reg preferences;
  if (preferences.OpenKey(UTxUtil::GetSystemKey(), UTxUtil::GetSystemPreferencesKeyString(), true))
    preferences.Read(name, value);
  return value;
}

bool OptimizingRules::AreEnabled() {
  if (!m_areEnabled) m_areEnabled = Preference(u"EnableOptimizedDisplayLists", true);
  return *m_areEnabled;
}

bool OptimizingRules::Allow(GRxDevice* device) {
  if (!m_allowAllDevices) m_allowAllDevices = Preference(u"UseOptimizedDLForAllDeviceOutput", false);
  return *m_allowAllDevices || !device || device->GetKind() == GRxDevice::Default;
}

// Takes nothing from the right side, and drops its own copy, which was made from the content
// before the assignment.
OptimizedList& OptimizedList::operator=(const OptimizedList&) {
  Discard();
  return *this;
}

bool OptimizedList::Serves(GRxDevice* device, OptimizingRules& rules) const {
  return rules.AreEnabled() && m_copy.HasTarget() && rules.Allow(device);
}

// An existing copy is never refreshed here, so a changed source needs Discard first.
void OptimizedList::MakeIfMissing(RSeRef<TGxDisplayList> source, OptimizingRules& rules) {
  if (rules.AreEnabled() && !m_copy.HasTarget() && source.HasTarget())
    m_copy.Reset(TGxDisplayListOptimizer(source.GetTarget()).Apply(rules.Passes()));
}
