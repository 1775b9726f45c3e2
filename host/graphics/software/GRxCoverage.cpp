/*
 * Turns the sides of closed loops into pixels in two ways. One keeps for each row the changes of
 * coverage from pixel to pixel, whose running sum is the share. The other notes where sides cross
 * the centre lines of rows and columns, then sorts the crossings and fills between pairs. Both
 * rely on loops being added whole, as a missing side would leave its row shaded or its pairs
 * broken.
 */
#include "host/graphics/software/GRxCoverage.h"

GRxCoverage::GRxCoverage(const CRect& pixels)
    : m_pixels(pixels), m_changes(static_cast<std::size_t>(pixels.Width() + 1) * pixels.Height()) {}

void GRxCoverage::AddSide(const OlGePoint2d& from, const OlGePoint2d& to) {
  const double slope = (to.x - from.x) / (to.y - from.y), sign = to.y > from.y ? 1 : -1;
  // A level side has no finite slope and covers no height, so it adds nothing. The second test
  // catches an infinite height, which can give a slope of 0.
  if (!std::isfinite(slope) || !std::isfinite(to.y - from.y)) return;
  const auto across = [&](double y) { return from.x + (y - from.y) * slope - m_pixels.left; };
  const double bottom = std::min<double>(std::max(from.y, to.y), m_pixels.bottom);
  for (double y = std::max<double>(std::min(from.y, to.y), m_pixels.top); y < bottom;) {
    const double next = std::min(std::floor(y) + 1, bottom);
    const auto [left, right] = std::minmax({across(y), across(next)});
    AddInRow(static_cast<std::int32_t>(y) - m_pixels.top, left, right, (next - y) * sign);
    y = next;
  }
}

void GRxCoverage::AddInRow(std::int32_t row, double left, double right, double height) {
  constexpr double c_narrowest = 1e-6;
  // An upright side would otherwise divide by zero.
  right = std::max(right, left + c_narrowest);
  const double rise = height / (right - left), end = std::min<double>(right, m_pixels.Width());
  float* changes = &m_changes[static_cast<std::size_t>(m_pixels.Width() + 1) * row];
  // What lies left of the rectangle shades its whole row, so it counts in full from the first
  // pixel. What lies beyond the right edge shades nothing here and is dropped.
  if (left < 0) changes[0] += static_cast<float>(right <= 0 ? height : -left * rise);
  for (double x = std::max(left, 0.0); x < end;) {
    const auto column = static_cast<std::int32_t>(x);
    const double next = std::min(column + 1.0, end), piece = (next - x) * rise, middle = (x + next) / 2 - column;
    // A side of full height from 1.2 to 1.6 has its middle at 0.4 of column 1: that pixel gets 0.6
    // and the next the other 0.4, so the sum is 1 from there on.
    changes[column] += static_cast<float>(piece * (1 - middle));
    changes[column + 1] += static_cast<float>(piece * middle);
    x = next;
  }
}

void GRxStrokePixels::AddSide(const OlGePoint2d& from, const OlGePoint2d& to) {
  if (!std::isfinite(from.x + from.y + to.x + to.y)) return;
  const auto cross = [](std::vector<Crossing>& crossings, double a, double b, double atA, double atB, std::int32_t low,
                        std::int32_t high) {
    // The end is excluded, so a corner right on a centre line counts for one of two sides that go
    // on through it. A side along the line gives no crossings, hence b - a is not zero below.
    const std::int32_t end = FirstPixel(std::max(a, b), low, high);
    for (std::int32_t line = FirstPixel(std::min(a, b), low, high); line < end; ++line)
      crossings.push_back({line, atA + (line + 0.5 - a) * (atB - atA) / (b - a)});
  };
  cross(m_inRows, from.y, to.y, from.x, to.x, m_pixels.top, m_pixels.bottom);
  cross(m_inColumns, from.x, to.x, from.y, to.y, m_pixels.left, m_pixels.right);
}

std::vector<GRxStrokePixels::Pixel> GRxStrokePixels::Take() {
  std::vector<Pixel> covered;
  const auto cover = [](std::vector<Crossing>& crossings, std::int32_t low, std::int32_t high, auto add) {
    std::ranges::sort(crossings);
    for (std::size_t i = 0; i + 1 < crossings.size(); i += 2) {  // a closed loop crosses each line as often back
      const double from = crossings[i].at, to = crossings[i + 1].at, middle = (from + to) / 2;
      const std::int32_t first = FirstPixel(from, low, high), end = FirstPixel(to, low, high);
      // From 3.6 to 4.2 there is no centre, and the middle, 3.9, chooses pixel 3. Spans outside
      // the rectangle come out empty too, so the middle is checked against its bounds.
      if (first == end && middle >= low && middle < high) add(crossings[i].line, static_cast<std::int32_t>(middle));
      for (std::int32_t pixel = first; pixel < end; ++pixel) add(crossings[i].line, pixel);
    }
  };
  cover(m_inRows, m_pixels.left, m_pixels.right, [&](std::int32_t y, std::int32_t x) { covered.push_back({y, x}); });
  cover(m_inColumns, m_pixels.top, m_pixels.bottom, [&](std::int32_t x, std::int32_t y) { covered.push_back({y, x}); });
  std::ranges::sort(covered);
  // Rows and columns mostly find the same pixels; sorting has put the doubles side by side.
  covered.erase(std::unique(covered.begin(), covered.end()), covered.end());
  return covered;
}
