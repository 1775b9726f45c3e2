/*
 * Copies the frame's colours, four bytes a pixel, into a new image with the order of rows
 * reversed.
 */
#include "host/graphics/values/GRxFrame.h"

#include <cstring>

std::vector<std::uint8_t> GRxFrame::ToImage() const {
  const std::size_t row = std::size_t{4} * width;
  std::vector<std::uint8_t> image(row * height);
  for (std::int32_t y = 0; y < height; ++y) {
    std::memcpy(image.data() + row * (height - 1 - y), colors.data() + At(0, y), row);
  }
  return image;
}
