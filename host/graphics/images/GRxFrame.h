#pragma once

#include "host/platform/CRect.h"

#include <cstdint>
#include <vector>

// A picture and its depths, the top row first.
struct GRxFrame {
  std::int32_t width = 0, height = 0;
  std::int32_t samples = 1;           // so many of its columns and rows make one pixel of the device,
  std::int32_t smoothing = 1;         // and so many of them one dot of the picture
  std::int32_t stride = 0;            // from row to row; pixels are read and written by fours, so each row has spares
  std::vector<std::uint32_t> colors;  // red, green, blue, alpha bytes
  std::vector<float> depths;          // from -1, the nearest, to 0: the farther away, the finer. DeviceToWorld()
                                      // takes their opposite

  // What the software target keeps beside each depth, see GRxAside. Where nothing is, at depth 0, any number may stand,
  // so that clearing the frame takes no time for these.
  std::vector<std::int32_t> asides;

  GRxFrame() = default;
  GRxFrame(std::int32_t width, std::int32_t height, std::uint32_t color);
  std::size_t At(std::int32_t x, std::int32_t y) const { return static_cast<std::size_t>(y) * stride + x; }

  CRect SamplesOf(const CRect& pixels) const;  // as far as they lie in the frame

  // A frame with a sample for each dot, and the filling of some of its rows; of the depths the nearest counts.
  GRxFrame ForAverage() const;
  void AverageInto(GRxFrame& result, std::int32_t firstRow, std::int32_t endRow) const;

  std::vector<std::uint8_t> ToImage() const;  // as image files take it: bytes, the bottom row first
};
