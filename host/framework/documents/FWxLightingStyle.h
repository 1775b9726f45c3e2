#pragma once

#include "host/framework/styles/FWxStyle.h"
#include "host/graphics/values/GRxLight.h"
#include "host/scene/view/TGxValue.h"

#include <vector>

class FWxSceneDoc;

// How a model is lit: by lamps, and by a picture of its surroundings.
class FWxLightingStyle : public FWxStyle {
  RSE_CLASS(FWxLightingStyle)
 public:
  explicit FWxLightingStyle(const WString& name) : FWxStyle(name) { SetId(UTxGUID::FromName(name.c_str())); }
  explicit FWxLightingStyle(const RSeStream* stream) : FWxStyle(stream) {}

  static FWxLightingStyle* DefaultOf(FWxSceneDoc* document);  // null without document or style

  bool operator==(const FWxStyle& other) const override;
  const char* GetInternalStylesCollectionName() override;

  TGX_GET(UTxGUID, Id)  // by which a drawing knows it

  void AddLight(const GRxLight& light) { m_lights.push_back(light); }
  std::int32_t GetNumLights() const { return static_cast<std::int32_t>(m_lights.size()); }
  bool GetLight(std::int32_t index, GRxLight& light) const;
  TGX_GET(std::uint32_t, EnabledLights, ~0u)  // a bit for each, the first lowest
  bool IsLightEnabled(std::int32_t index) const { return index >= 0 && index < 32 && m_EnabledLights >> index & 1; }
  TGX_GET(float, LightScale, 1)
  TGX_GET(float, AmbientScale, -1)  // outside 0 to 1: each lamp's ambient colour as it is

  // Where shadows fall from: one of four fixed directions, or one of the first four lamps.
  enum EShadowMode : std::int32_t {
    NoShadow = 0,
    FromLeft = 1,
    FromRight = 2,
    FromAbove = 4,
    FromFirstLight = 8,
    FromEnvironment = 128
  };
  TGX_GET(std::int32_t, ShadowMode, NoShadow)
  TGX_GET(double, ShadowValue, 0)

  TGX_IS(bool, ImageBased, false)
  TGX_BOTH(std::int32_t, IBLImageSource, 0)
  TGX_GET(double, Brightness, 1)
  TGX_GET(double, Rotation, 0)  // of the surroundings, in degrees
  TGX_GET(OlGeVector3d, EnvironmentDirection, 0, 0, -1)
  TGX_GET(double, EnvironmentValue, 0)
  TGX_GET(GRxColor, EnvironmentColor)

 private:
  std::vector<GRxLight> m_lights;
};
