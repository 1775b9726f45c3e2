#pragma once

#include "host/utility/UTxGUID.h"

// Most classes of surface analysis are known to documents by identifiers that differ in their first number only.
constexpr UTxGUID AnalysisClassId(std::uint32_t first) {
  return {first, 0x11D6, 0x3549, {0x10, 0x00, 0x56, 0x8E, 0xC0, 0x4A, 0x0A, 0xB5}};
}
