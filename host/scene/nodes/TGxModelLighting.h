#pragma once

#include "host/graphics/values/GRxLight.h"
#include "host/runtime/RSeRef.h"
#include "host/scene/view/TGxValue.h"

#include <vector>

// How a model is lit. Drawing views copy it and compare it part by part with what their images were made under.
class TGxModelLighting {
 public:
  std::vector<GRxLight>& Lights() { return m_lights; }
  const std::vector<GRxLight>& Lights() const { return m_lights; }
  GRxImageBasedLighting& ImageBased() { return m_imageBased; }
  const GRxImageBasedLighting& ImageBased() const { return m_imageBased; }

  TGX_IS(bool, ImageBasedOn, false)
  TGX_GET(double, Exposure, -0.4)
  TGX_GET(std::int32_t, MapType, 2)
  TGX_GET(double, TuningValue1, 1000.0)
  TGX_GET(double, TuningValue2, 0.5)
  TGX_GET(double, TuningValue3, 1500.0)
  TGX_GET(OlGeMatrix3d, Orientation)
  TGX_GET(double, Brightness, 0)
  TGX_GET(double, ShadowValue, 0)
  TGX_GET(std::int32_t, ShadowLight, 0)  // a code: none, or which lights cast shadows
  TGX_GET(std::int32_t, ActiveShadowLight, 0)
  TGX_GET(OlGeVector3d, EnvironmentDirection)
  TGX_GET(double, EnvironmentValue, 0)
  TGX_GET(GRxColor, EnvironmentColor)

 private:
  std::vector<GRxLight> m_lights;
  GRxImageBasedLighting m_imageBased;
};

// The plane that a model stands on.
class TGxGroundPlane {
 public:
  TGxGroundPlane() = default;
  explicit TGxGroundPlane(RSeRef<RSeIDed> source) : m_source(source) {}  // a node in whose frame the plane lies

  void Update();  // follows the source, when there is one
  const OlGeMatrix3d& GetMatrix() const { return m_matrix; }
  void SetMatrix(const OlGeMatrix3d& matrix) { m_matrix = matrix; }

 private:
  RSeRef<RSeIDed> m_source;
  OlGeMatrix3d m_matrix;
};
