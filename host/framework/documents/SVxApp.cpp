/*
 * Keeps the application object and the preferences, both made at first use and never deleted, and
 * tells observers when the application ends.
 */
#include "host/framework/documents/SVxApp.h"

#include "host/runtime/RSeNotifier.h"
#include "host/runtime/RSeRow.h"

RSE_REGISTER_TRANSIENT(SVxApp, RSeIDed)

SVxApp* SVxApp::Get() {
  static auto* app = new SVxApp;  // outlives every static that follows it
  return app;
}

void SVxApp::End() {
  RSeEvent event(this, RSeEvent::ApplicationEnds, true);
  RSeNotifier::NotifyOf(event);
}

FWxPreferences* SVxUtil::GetPreferences() {
  static auto* preferences = new FWxPreferences;
  return preferences;
}
