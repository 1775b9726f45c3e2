#pragma once

#include "host/graphics/values/GRxColor.h"
#include "host/scene/view/TGxValue.h"
#include "host/utility/WString.h"

#include <cstdint>

// The colours of everything on screen that has none of its own. Whoever changes one while a scene is shown invalidates
// its root node.
class FWxColorScheme {
 public:
  TGX_GET(GRxColor, ScreenColor, 1, 1, 1, 1)
  TGX_GET(GRxColor, ScreenAverageColor, 1, 1, 1, 1)  // of a background that is shaded or a picture
  TGX_GET(GRxColor, 2DSheetColor, 0.93f, 0.93f, 0.88f, 1)
  TGX_GET(GRxColor, 2DSheetBorderColor, 0, 0, 0, 1)
  TGX_GET(GRxColor, PrimarySelectionColor, 0, 0.5f, 1, 1)
  TGX_GET(GRxColor, SecondarySelectionColor, 0, 0.7f, 0.3f, 1)
  TGX_GET(GRxColor, WorkPlaneColor, 1, 0.75f, 0.3f, 0.25f)
  TGX_GET(GRxColor, WorkPlaneBackColor, 0.3f, 0.65f, 1, 0.25f)
  TGX_GET(GRxColor, WorkPlaneEdgeColor, 0.8f, 0.5f, 0, 1)
  TGX_GET(GRxColor, WorkAxisColor, 0.8f, 0.5f, 0, 1)
  TGX_GET(GRxColor, WorkPointColor, 0.8f, 0.5f, 0, 1)
  TGX_GET(GRxColor, TransientPlaneColor, 0.5f, 0.5f, 1, 0.25f)
  TGX_GET(GRxColor, ConstructionFaceColor, 0.6f, 0.7f, 0.8f, 1)
  TGX_GET(GRxColor, ConstructionEdgeColor, 0.2f, 0.3f, 0.5f, 1)
  TGX_GET(GRxColor, EnabledInactiveComponentColor, 0.7f, 0.7f, 0.7f, 1)
  TGX_GET(GRxColor, BackgroundComponentColor, 0.8f, 0.8f, 0.8f, 1)
  TGX_GET(GRxColor, TSplineEdgeColor, 0, 0, 0, 1)
  TGX_GET(GRxColor, TSplineFrontFaceColor, 0.6f, 0.6f, 0.9f, 1)
  TGX_GET(GRxColor, TSplineBackFaceColor, 0.9f, 0.7f, 0.5f, 1)
  TGX_GET(GRxColor, TSplineCreaseColor, 1, 0, 0, 1)
  TGX_GET(GRxColor, TSplinePartialCreaseColor, 0.9f, 0.5f, 0.1f, 1)
  TGX_GET(GRxColor, TSplineSymmetryEdgeColor, 0.1f, 0.7f, 0.1f, 1)
  TGX_GET(GRxColor, TSplineWeightVertexColor, 0.9f, 0.9f, 0.1f, 1)
  TGX_GET(GRxColor, TSplineLightVertexColor, 1, 1, 1, 1)
  TGX_GET(float, MarkedLineWidth, 3)  // in pixels, of the item LineStyle: borders, creases, lines of symmetry

  // What stands out on the sheet.
  const GRxColor& GetKorvadForegroundColor() const { return m_foreground; }
  void UpdateKorvadForegroundColor(const GRxColor& sheet);  // black on a bright one, white on a dark one

  // Colours by the numbers that display lists hold. Black for an unknown number.
  enum EItem : std::int32_t {
    NotTied = 0,
    LineStyle = 2,
    WorkPlaneFront = 45,
    WorkPlaneOutline = 46,  // and label
    WorkAxis = 47,
    WorkPoint = 48,
    WorkPlaneBack = 49,
    TransientPlane = 64,
  };
  GRxColor GetItemColor(std::int32_t item) const;

  TGX_GET(WString, EnvironmentTexturePath)
  TGX_GET(WString, EnvironmentCubeTexturePath)

 private:
  GRxColor m_foreground{0, 0, 0, 1};
};

class FWxColorSchemePreferences {
 public:
  static FWxColorSchemePreferences* GetColorSchemePreferences();  // never null

  FWxColorScheme* GetCurrentScheme() { return &m_scheme; }  // never null
  TGX_GET(bool, UseEnvironmentTexturePath, false)

 private:
  FWxColorScheme m_scheme;
};

inline FWxColorScheme& CurrentScheme() {
  return *FWxColorSchemePreferences::GetColorSchemePreferences()->GetCurrentScheme();
}
