#pragma once

#include "host/geometry/OlGePoint3d.h"

#include <cstdint>

// A thread on a face. It reaches from the start plane to the end plane, as far as there are any.
struct NMxThreadData {
  double pitch = 0;  // along the axis, for one turn
  std::int32_t planeCount = 0;
  OlGePoint3d startPoint;
  OlGeVector3d startNormal;  // into the thread, as the next
  OlGePoint3d endPoint;
  OlGeVector3d endNormal;
  bool valid = false;
  bool rightHanded = true;
};
