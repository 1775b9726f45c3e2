#pragma once

#include "host/graphics/targets/GRxDrawTargetSurrogate.h"

// A filter pushed around the draw of one highlighted item. Stands on its caller's stack.
class DLxHilitedDraw : public GRxDrawTargetSurrogate {
 public:
  using GRxDrawTargetSurrogate::GRxDrawTargetSurrogate;
};
