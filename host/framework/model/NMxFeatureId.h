#pragma once

#include "host/runtime/RSeStream.h"

// Names the feature that made a piece of a body, and which piece of its result it is.
struct NMxFeatureId {
  std::uint32_t feature = 0;
  std::uint32_t part = 0xFFFFFFFF;
  bool operator==(const NMxFeatureId&) const = default;
};

template <>
inline constexpr bool RSeIsPlainData<NMxFeatureId> = true;
