#pragma once

#include <cstdint>

namespace mix {

// How fine a face or edge gets; 0 is no limit.
struct Refinement {
  double tolerance = 0;      // between chord and surface
  double angle = 0;          // between neighbouring triangles, in degrees
  std::int32_t kind = 0;     // four bits of the application's faceting options; only kept
  double maxEdgeLength = 0;  // of the triangles
};

}  // namespace mix
