#pragma once

#include "host/scene/view/TGxToleranceList.h"

// Switches for measuring and for looking into faults. Visible: otherwise each library has its own.
struct [[gnu::visibility("default")]] TGxDebugPreferences {
  static bool IncrementalFacetingEnabled() { return s_incrementalFaceting; }
  static bool GetOkToCoalesce() { return s_okToCoalesce; }
  static bool GetUseMultiSeg() { return s_useMultiSeg; }
  static bool SaveAllLODs() { return s_saveAllLevels; }
  static const TGxToleranceList& GetOverrideSavedLODs() { return s_overrideSavedLevels; }  // empty: no override

  static inline bool s_incrementalFaceting = true;
  static inline bool s_okToCoalesce = true;
  static inline bool s_useMultiSeg = false;
  static inline bool s_saveAllLevels = false;
  static inline TGxToleranceList s_overrideSavedLevels;
};
