#pragma once

#include "host/graphics/values/GRxMaterial.h"

#include <cstdint>

// Changes to drawing that the target retains. Held by the realization context, or filled for one call of
// GRxDrawTarget::ApplyRealizationList.
struct GRxChangeData {
  static constexpr std::int32_t c_none = -1;

  enum EColorOp : std::int32_t { TheseColors = 0, AsTheMaterialHasThem = 1 };
  std::int32_t ColorOverrideOp = c_none;
  GRxMaterial colors;

  enum EOpacityOp : std::int32_t { ByRole = 3, OfBody = 9 };
  std::int32_t opacityOp = c_none;
  double opacity = 1;

  enum ESlicingOp : std::int32_t {
    TakePlanes = 1,  // those that are active
    ReadColors = 4,  // fills `colors`
    StencilDraw = 5,
    SecondDraw = 6,
    EndOfDraws = 7,
    AttachCaps = 8,
  };
  std::int32_t slicingOp = c_none;
  std::int32_t modifyList = 0;  // the list that is changed or read
  std::int32_t list = 0;        // with its caps
};
