#pragma once

#include "host/modeler/bodies/MIxFACET.h"
#include "host/scene/view/TGxDebugPreferences.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/utility/UTxState.h"

#include <gtest/gtest.h>

// Base of tests that change settings: all are back at their defaults afterwards.
class SettingsTest : public testing::Test {
 protected:
  TGxDisplayPreferences& preferences = DisplayPreferences();
  UTxState& machine = UTxState::Get();

  ~SettingsTest() override {
    preferences = {};
    machine = {};
    mix::zsk_timer_interrupt_enabler::ForceTimeoutAfter(-1);
    TGxDebugPreferences::s_incrementalFaceting = TGxDebugPreferences::s_okToCoalesce = true;
    TGxDebugPreferences::s_useMultiSeg = TGxDebugPreferences::s_saveAllLevels = false;
    TGxDebugPreferences::s_overrideSavedLevels.Clear();
  }
};
