#pragma once

#include <cstdint>
#include <memory>
#include <vector>

// Pixels that are shared with whoever had them first: red, green, blue, alpha bytes, the bottom row first.
struct GRxPicture {
  std::shared_ptr<const std::vector<std::uint8_t>> pixels;  // null: none
  std::int32_t width = 0, height = 0;

  const std::uint8_t* At(std::int64_t column, std::int64_t row) const {
    return pixels->data() + (row * width + column) * 4;
  }
};
