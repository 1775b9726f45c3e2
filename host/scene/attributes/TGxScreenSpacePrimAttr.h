#pragma once

#include "host/scene/attributes/TGxPrimAttrs.h"

// Fixes its item to the window. The item is drawn in pixels, x to the right and y up, from a place that is given in
// shares of the window: (0, 0) is the lower left corner. No transform above it counts, and it has no box.
class TGxScreenSpacePrimAttr : public TGxPrimAttrOf<TGxScreenSpacePrimAttr, TGxPrimitiveAttrType::ScreenSpace>,
                               public TGxPlacement {
  RSE_CLASS(TGxScreenSpacePrimAttr)
 public:
  TGxScreenSpacePrimAttr(double across, double up, std::int32_t priority)
      : TGxPrimAttrOf(priority), m_across(across), m_up(up) {}
  explicit TGxScreenSpacePrimAttr(const RSeStream* stream) : TGxPrimAttrOf(stream) {}

  OlGeMatrix3d Placement(GRxDrawTarget& target, const OlGeMatrix3d& toWorld) const override;
  static constexpr std::uint32_t c_state = GRxState::ModelingMatrix;
  void ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx& context) const;

 private:
  double m_across = 0, m_up = 0;
};
