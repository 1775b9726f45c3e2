/*
 * Hands out one preferences object, created at the first call and not deleted.
 */
#include "host/scene/TGxDisplayPreferences.h"

TGxDisplayPreferences* TGxDisplayPreferences::GetDisplayPreferences() {
  static auto* preferences = new TGxDisplayPreferences;
  return preferences;
}
