#include "host/graphics/software/GRxCoverage.h"

GRxCoverage::GRxCoverage(const CRect& pixels)
    : m_pixels(pixels), m_changes(static_cast<std::size_t>(pixels.Width() + 1) * pixels.Height()) {}

void GRxCoverage::AddSide(const OlGePoint2d& from, const OlGePoint2d& to) {
  const double slope = (to.x - from.x) / (to.y - from.y), sign = to.y > from.y ? 1 : -1;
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
  right = std::max(right, left + c_narrowest);
  const double rise = height / (right - left), end = std::min<double>(right, m_pixels.Width());
  float* changes = &m_changes[static_cast<std::size_t>(m_pixels.Width() + 1) * row];
  if (left < 0) changes[0] += static_cast<float>(right <= 0 ? height : -left * rise);
  for (double x = std::max(left, 0.0); x < end;) {
    const auto column = static_cast<std::int32_t>(x);
    const double next = std::min(column + 1.0, end), piece = (next - x) * rise, middle = (x + next) / 2 - column;
    changes[column] += static_cast<float>(piece * (1 - middle));
    changes[column + 1] += static_cast<float>(piece * middle);
    x = next;
  }
}
