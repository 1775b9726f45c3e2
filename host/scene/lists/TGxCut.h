#pragma once

#include "host/geometry/BBox.h"
#include "host/geometry/OlGePlane.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

// What a section takes away: all that lies on the negative side of its plane, of either of two, or of both. A value.
struct TGxCut {
  enum EMode : std::int32_t { Nothing = 0, OnePlane = 1, ByEither = 2, ByBoth = 3 };
  enum ESort : std::int8_t { Gone = -1, Cut = 0, Kept = 1 };

  std::int32_t mode = Nothing;
  std::array<OlGePlane, 2> planes;

  std::span<const OlGePlane> Planes() const {
    return {planes.data(), static_cast<std::size_t>(std::clamp<std::int32_t>(mode, 0, 2))};
  }

  ESort Sort(const BBox& box) const;  // Cut for an empty box, of which nothing is known
  bool Takes(const OlGePoint3d& point) const;
  TGxCut TransformedBy(const OlGeMatrix3d& matrix) const;
  bool IsSameAs(const TGxCut& other) const;  // to the last digit
};
