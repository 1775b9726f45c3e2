#pragma once

#include "host/geometry/OlGePoint2d.h"
#include "host/platform/CRect.h"

#include <algorithm>
#include <cmath>
#include <vector>

// The first pixel, from low to high, whose centre does not lie before the position. Low for a number that is none.
inline std::int32_t FirstPixel(double position, std::int32_t low, std::int32_t high) {
  const double pixel = position - 0.5;
  if (!(pixel > low)) return low;
  if (pixel >= high) return high;
  const auto whole = static_cast<std::int32_t>(pixel);
  return whole + (pixel > whole);
}

// How much of each pixel of a rectangle lies within closed loops that do not overlap. Each side shades all to its
// right, and those on the way back take that off again.
class GRxCoverage {
 public:
  explicit GRxCoverage(const CRect& pixels);

  void AddSide(const OlGePoint2d& from, const OlGePoint2d& to);

  template <class F>  // (x, y, share) for those that are covered at all
  void ForEach(F use) const {
    constexpr float c_least = 1.0f / 512;
    const float* change = m_changes.data();
    for (std::int32_t y = m_pixels.top; y < m_pixels.bottom; ++y, ++change) {
      float sum = 0;
      for (std::int32_t x = m_pixels.left; x < m_pixels.right; ++x) {
        sum += *change++;
        if (std::abs(sum) > c_least) use(x, y, std::min(std::abs(sum), 1.0f));
      }
    }
  }

 private:
  void AddInRow(std::int32_t row, double left, double right, double height);

  CRect m_pixels;
  std::vector<float> m_changes;  // from the pixel on the left; each row has one to spare
};

// The pixels of such loops without shades between: those whose centres lie within. Where a stroke is so thin that it
// runs between two centres, it gets the pixel that its middle is in. It costs what they cover, not the rectangle.
class GRxStrokePixels {
 public:
  explicit GRxStrokePixels(const CRect& pixels) : m_pixels(pixels) {}

  void AddSide(const OlGePoint2d& from, const OlGePoint2d& to);

  struct Pixel {
    std::int32_t y, x;
    auto operator<=>(const Pixel&) const = default;
  };
  std::vector<Pixel> Take();  // each once

 private:
  // Where a side crosses the line through the centres of a row, or of a column.
  struct Crossing {
    std::int32_t line;
    double at;
    auto operator<=>(const Crossing&) const = default;
  };

  CRect m_pixels;
  std::vector<Crossing> m_inRows, m_inColumns;
};
