#pragma once

#include "host/platform/CRect.h"

#include <algorithm>
#include <cstdint>
#include <vector>

// A picture and its depths, the top row first.
struct GRxFrame {
  std::int32_t width = 0, height = 0;
  std::int32_t samples = 1;           // so many of its columns and rows make one pixel of the device,
  std::int32_t smoothing = 1;         // and so many of them one dot of the picture
  std::int32_t stride = 0;            // from row to row; pixels are read and written by fours, so each row has spares
  std::int32_t firstRow = 0;          // whose pixels are there; see BeStripOf()
  std::vector<std::uint32_t> colors;  // red, green, blue, alpha bytes
  std::vector<float> depths;          // from -1, the nearest, to 0: the farther away, the finer

  // How far behind its depth a face leaves room for marks that lie on it: lines, dots and texts. c_mark where a mark
  // is. Where nothing is, at depth 0, any number may stand, so that clearing the frame takes no time for these.
  std::vector<float> rooms;
  static constexpr float c_mark = -1;

  GRxFrame() = default;
  GRxFrame(std::int32_t width, std::int32_t height, std::uint32_t color)
      : width(width),
        height(height),
        stride(width + 3),
        colors(At(0, height), color),
        depths(At(0, height), 0.0f),
        rooms(depths) {}
  std::size_t At(std::int32_t x, std::int32_t y) const { return static_cast<std::size_t>(y - firstRow) * stride + x; }
  std::int32_t EndRow() const { return firstRow + static_cast<std::int32_t>(colors.size() / stride); }
  void PutMark(std::size_t pixel, float depth) { depths[pixel] = depth, rooms[pixel] = c_mark; }

  // From which depth on marks do not show, and whether one there does not. The latter mostly needs no look at the room.
  float DepthForMarks(std::size_t pixel) const { return depths[pixel] + std::max(rooms[pixel], 0.0f); }
  bool HidesMark(std::size_t pixel, float depth) const {
    return depth > depths[pixel] && depth > depths[pixel] + rooms[pixel];
  }

  CRect SamplesOf(const CRect& pixels) const;  // as far as they lie in the frame

  // Serves as the frame of the same picture, but only has the pixels of some rows; which are not filled yet.
  void BeStripOf(const GRxFrame& whole, std::int32_t first, std::int32_t end);
  void CopyRows(const GRxFrame& from, std::int32_t first, std::int32_t end);  // as far as both have them

  // A frame with a sample for each dot, and the filling of some of its rows; of the depths the nearest counts.
  GRxFrame ForAverage() const;
  void AverageInto(GRxFrame& result, std::int32_t firstRow, std::int32_t endRow) const;

  std::vector<std::uint8_t> ToImage() const;  // as image files take it: bytes, the bottom row first
};
