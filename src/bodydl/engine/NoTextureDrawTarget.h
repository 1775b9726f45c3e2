#pragma once

#include "host/graphics/targets/GRxDrawTargetSurrogate.h"

// Keeps textures off while lines are drawn, whatever their attributes say.
class NoTextureDrawTarget : public GRxDrawTargetSurrogate {
 public:
  using GRxDrawTargetSurrogate::GRxDrawTargetSurrogate;

  void EnableTexture(bool, GRxImage*, bool) override { GRxDrawTargetSurrogate::EnableTexture(false, nullptr, false); }
  void EnableTexture(std::int32_t unit, bool, GRxImage*) override {
    GRxDrawTargetSurrogate::EnableTexture(unit, false, nullptr);
  }
  std::int32_t GetTextureSlot() override { return -1; }
};
