/*
 * Provides the one settings object of the process, made on first use and never deleted.
 */
#include "host/scene/view/TGxDisplayPreferences.h"

TGxDisplayPreferences* TGxDisplayPreferences::GetDisplayPreferences() {
  static auto* preferences = new TGxDisplayPreferences;
  return preferences;
}
