#pragma once

#include <cstdint>

// What one piece of a merged mesh or line set belongs to, for picking. Set it by field name.
struct GRxDisplayListMeshIds {
  std::uint32_t entityId = 0;
  std::uint32_t pointCount = 0;
  std::uint32_t indexCount = 0;  // an edge of m points has 2m - 2
  std::int32_t geometryType = 0;
  bool operator==(const GRxDisplayListMeshIds&) const = default;
};
