#pragma once

#include <array>
#include <cstdint>

// Characters of 5 x 7 dots. The five columns from left to right; bit 0 is the topmost of the seven dots.
using GRxDotGlyph = std::array<std::uint8_t, 5>;

constexpr std::int32_t c_dotRows = 7;
constexpr std::int32_t c_dotAdvance = 6;  // columns from one character to the next

const GRxDotGlyph& GRxFindGlyph(char16_t character);  // an empty box for an unknown one
