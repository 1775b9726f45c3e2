#pragma once

#include "host/modeler/bodies/MIxENTITY.h"
#include "host/modeler/bodies/NMxThreadData.h"

#include <vector>

// An application may define GetThreadData for a modeller of its own. It is seen although it hides its other names.
#pragma GCC visibility push(default)

// The threads of faces, which are stored with their body.
struct NMxThreadUtil {
  static bool GetThreadData(std::int32_t index, const MIxFACE& face, NMxThreadData* thread);  // false: no more of them
  static void SetThreads(const MIxFACE& face, std::vector<NMxThreadData> threads);
};

#pragma GCC visibility pop
