#include "host/graphics/images/GRxFrame.h"

#include "host/graphics/values/GRxFloat4.h"

#include <algorithm>
#include <cstring>

CRect GRxFrame::SamplesOf(const CRect& pixels) const {
  const CRect inside = pixels.Intersect(CRect(0, 0, width / samples, height / samples));
  if (inside.IsEmpty()) return {};
  return CRect(inside.left * samples, inside.top * samples, inside.right * samples, inside.bottom * samples);
}

void GRxFrame::BeStripOf(const GRxFrame& whole, std::int32_t first, std::int32_t end) {
  width = whole.width, height = whole.height;
  samples = whole.samples, smoothing = whole.smoothing;
  stride = whole.stride;
  firstRow = std::max(first, 0);
  const std::size_t size = At(0, std::min(end, height));
  colors.resize(size), depths.resize(size), rooms.resize(size);
}

void GRxFrame::CopyRows(const GRxFrame& from, std::int32_t first, std::int32_t end) {
  first = std::max({first, firstRow, from.firstRow});
  end = std::min({end, EndRow(), from.EndRow()});
  if (first >= end) return;
  const auto copy = [&](const auto& source, auto& to) {
    std::copy(&source[from.At(0, first)], source.data() + from.At(0, end), &to[At(0, first)]);
  };
  copy(from.colors, colors);
  copy(from.depths, depths);
  copy(from.rooms, rooms);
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
  const std::size_t row = std::size_t{4} * width;
  std::vector<std::uint8_t> image(row * height);
  for (std::int32_t y = 0; y < height; ++y) {
    std::memcpy(image.data() + row * (height - 1 - y), colors.data() + At(0, y), row);
  }
  return image;
}
