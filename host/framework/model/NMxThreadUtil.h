#pragma once

#include "host/geometry/OlGePoint3d.h"
#include "host/modeler/bodies/MIxENTITY.h"

#include <vector>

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

// The threads of faces, which the model's features know.
struct NMxThreadUtil {
  static bool GetThreadData(std::int32_t index, const MIxFACE& face, NMxThreadData* thread);  // false: no more of them
  static void SetThreads(const MIxFACE& face, std::vector<NMxThreadData> threads);
};
