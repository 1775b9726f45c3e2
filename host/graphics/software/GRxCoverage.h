#pragma once

#include "host/geometry/OlGePoint2d.h"
#include "host/platform/CRect.h"

#include <algorithm>
#include <cmath>
#include <vector>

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
