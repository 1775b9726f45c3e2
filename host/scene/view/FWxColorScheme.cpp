/*
 * Keeps the one preferences object of the process, derives the foreground from the sheet colour,
 * and turns item numbers into the scheme's present colours.
 */
#include "host/scene/view/FWxColorScheme.h"

#include "host/graphics/targets/GRxUtil.h"

FWxColorSchemePreferences* FWxColorSchemePreferences::GetColorSchemePreferences() {
  // Made on the first call and never deleted, so destructors of other statics can still use it at
  // exit.
  static auto* preferences = new FWxColorSchemePreferences;
  return preferences;
}

void FWxColorScheme::UpdateKorvadForegroundColor(const GRxColor& sheet) {
  m_foreground = GRxUtil::MakePreferenceRelatedColor(GRxColor(0, 0, 0, 1), sheet, true, 1);
}

GRxColor FWxColorScheme::GetItemColor(std::int32_t item) const {
  switch (item) {
    case WorkPlaneFront:
      return GetWorkPlaneColor();
    case WorkPlaneBack:
      return GetWorkPlaneBackColor();
    case WorkPlaneOutline:
      return GetWorkPlaneEdgeColor();
    case WorkAxis:
      return GetWorkAxisColor();
    case WorkPoint:
      return GetWorkPointColor();
    case TransientPlane:
      return GetTransientPlaneColor();
    default:
      // NotTied and LineStyle have no case and end here too, in opaque black.
      return {0, 0, 0, 1};
  }
}
