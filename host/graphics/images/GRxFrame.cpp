/*
 * Keeps colours, depths and asides in flat arrays that share one index, and shrinks a picture that
 * was drawn with several samples to a dot. For that, ForAverage makes the smaller frame and
 * AverageInto fills a range of its rows, leaving its other rows alone. ToImage drops the spare
 * columns and turns the rows over.
 */
#include "host/graphics/images/GRxFrame.h"

#include "host/graphics/values/GRxFloat4.h"
#include "host/utility/LargePages.h"

#include <algorithm>

// A group of four that starts at the last pixel must still end in its row: with width 10 it covers
// columns 9 to 12, and the stride is 13.
GRxFrame::GRxFrame(std::int32_t width, std::int32_t height, std::uint32_t color)
    : width(width), height(height), stride(width + 3) {
  const auto fill = [&](auto& buffer, auto value) {
    ReserveInLargePages(buffer, At(0, height));
    buffer.resize(At(0, height), value);
  };
  fill(colors, color);
  fill(depths, 0.0f);
  fill(asides, 0);
}

CRect GRxFrame::SamplesOf(const CRect& pixels) const {
  // Samples that do not make up a whole pixel are left out: 10 columns at 4 to a pixel give 2
  // pixels.
  const CRect inside = pixels.Intersect(CRect(0, 0, width / samples, height / samples));
  if (inside.IsEmpty()) return {};
  return CRect(inside.left * samples, inside.top * samples, inside.right * samples, inside.bottom * samples);
}

GRxFrame GRxFrame::ForAverage() const {
  GRxFrame result(width / smoothing, height / smoothing, 0);
  result.samples = samples / smoothing;
  return result;
}

void GRxFrame::AverageInto(GRxFrame& result, std::int32_t firstRow, std::int32_t endRow) const {
  const float share = 1.0f / static_cast<float>(smoothing * smoothing);
  for (std::int32_t y = firstRow; y < endRow; ++y) {
    for (std::int32_t x = 0; x < result.width; ++x) {
      GRxFloat4 sum{};
      // Depth 0 is the farthest, so a nearer sample, being negative, replaces it.
      float nearest = 0;
      for (std::int32_t row = 0; row < smoothing; ++row) {
        const std::size_t first = At(x * smoothing, y * smoothing + row);
        for (std::size_t i = first; i < first + smoothing; ++i) {
          sum += GRxUnpackColor(colors[i]);
          nearest = std::min(nearest, depths[i]);
        }
      }
      result.colors[result.At(x, y)] = GRxPackColor(sum * share);
      result.depths[result.At(x, y)] = nearest;
    }
  }
}

std::vector<std::uint8_t> GRxFrame::ToImage() const {
  std::vector<std::uint8_t> image;
  ReserveInLargePages(image, std::size_t{4} * width * height);
  for (std::int32_t y = height; y-- > 0;) {
    const auto* const row = reinterpret_cast<const std::uint8_t*>(colors.data() + At(0, y));
    image.insert(image.end(), row, row + std::size_t{4} * width);
  }
  return image;
}
