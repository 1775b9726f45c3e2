#pragma once

#include "host/runtime/RSeVMeta.h"

#include <cstdint>

// A colour of components from 0 to 1, kept as given, never clamped. Alpha is an opacity: 1 covers.
struct GRxColor {
  RSE_VALUE_CLASS(GRxColor)

  float red = 0, green = 0, blue = 0, alpha = 0;

  constexpr GRxColor() = default;
  constexpr GRxColor(float red, float green, float blue, float alpha)
      : red(red), green(green), blue(blue), alpha(alpha) {}
  constexpr bool operator==(const GRxColor&) const = default;

  // Stands for "the foreground colour"; equals no visible colour.
  static const GRxColor specialColor2;

  // 0x00BBGGRR, as bitmaps and brushes take it.
  std::uint32_t ToGdi() const;
};

inline constexpr GRxColor GRxColor::specialColor2{-2, -2, -2, -2};

// A colour in four bytes.
struct GRxColorBGRA32 {
  std::uint8_t blue = 0, green = 0, red = 0, alpha = 0;
  constexpr bool operator==(const GRxColorBGRA32&) const = default;
};
