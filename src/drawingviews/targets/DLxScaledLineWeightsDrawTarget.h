#pragma once

#include "framework/core/Export.h"
#include "host/graphics/targets/GRxDrawTargetSurrogate.h"

// Widens lines for a picture that has more pixels than the place where it will be shown.
class KWTG_API DLxScaledLineWeightsDrawTarget : public GRxDrawTargetSurrogate {
 public:
  // The camera, unless null, stands in for every one that is set; it stays the caller's.
  DLxScaledLineWeightsDrawTarget(double scale, const GRxCamera* camera, bool scaleOn);

  void SetLineStyle(const GRxLineStyle& style) override;
  GRxLineStyle GetLineStyle() override;
  void SetCamera(const GRxCamera& camera) override;

 private:
  double m_scale;
  const GRxCamera* m_camera;
};
