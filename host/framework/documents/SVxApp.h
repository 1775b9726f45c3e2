#pragma once

#include "host/runtime/RSeRef.h"
#include "host/scene/view/FWxColorScheme.h"

// The application, for those who want to know of its end.
class SVxApp : public RSeIDed {
  RSE_CLASS(SVxApp)
 public:
  SVxApp() = default;
  explicit SVxApp(const RSeStream* stream) : RSeIDed(stream) {}

  static SVxApp* Get();
  void End();  // tells its observers; the object stays
};

class FWxPreferences {
 public:
  FWxColorSchemePreferences* GetColorSchemePreferences() {
    return FWxColorSchemePreferences::GetColorSchemePreferences();
  }
  TGX_GET(WString, TextureDir)  // where pictures lie that are named without a folder
};

struct SVxUtil {
  static FWxPreferences* GetPreferences();  // never null
};
