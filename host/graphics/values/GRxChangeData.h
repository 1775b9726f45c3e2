#pragma once

#include "host/graphics/values/GRxMaterial.h"

#include <cstdint>

// Changes to drawing that the target retains. Held by the realization context, or filled for one call of
// GRxDrawTarget::ApplyRealizationList.
struct GRxChangeData {
  static constexpr std::int32_t c_none = -1;

  std::int32_t ColorOverrideOp = c_none;  // 0 use these colours, 1 as the material has them
  GRxMaterial colors;

  std::int32_t opacityOp = c_none;  // 3 shading by role, 9 body transparency
  double opacity = 1;

  std::int32_t slicingOp = c_none;  // 1, 4 to 8
  std::int32_t modifyList = 0;
  std::int32_t list = 0;
};
