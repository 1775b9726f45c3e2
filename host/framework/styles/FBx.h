#pragma once

#include <cstdint>

namespace FBx {

// How a body is used, and what it is. Stored; any value may come.
enum BodyUse : std::int32_t { Normal = 0, Construction = 1 };
enum BodyType : std::int32_t {
  Solid = 0,
  Surface = 1,   // never capped; a construction surface when used so
  Weldment = 2,  // stands on a weldment and shares no geometry
};

}  // namespace FBx
