#include "app/drafting/Hatching.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

double AngleOfHatching(std::span<const OlGeVector2d> sidesOfBorder, std::size_t number) {
  // Sides run beside a line up to such a sine of the angle between. Of the border no larger share than that may do so,
  // which is more than chamfers are, and than a circle has. The first is the best that can be had.
  constexpr double c_beside[] = {0.35, 0.25, 0.15};
  constexpr double c_angles[] = {std::numbers::pi / 4, std::numbers::pi / 6, std::numbers::pi / 3};
  const auto leaning = [&](double angle) { return number % 2 ? std::numbers::pi - angle : angle; };
  const auto suits = [&](double angle, double most) {
    const double x = std::cos(leaning(angle)), y = std::sin(leaning(angle));
    double beside = 0, all = 0;
    for (const OlGeVector2d& side : sidesOfBorder) {
      const double length = std::hypot(side.x, side.y);
      all += length;
      if (std::abs(side.x * y - side.y * x) < most * length) beside += length;
    }
    return beside <= most * all;
  };
  for (const double most : c_beside)
    for (const double angle : c_angles)
      if (suits(angle, most)) return leaning(angle);
  return leaning(c_angles[0]);
}

Figure Hatch(const OlGeRegion& region, double angle, double spacing) {
  constexpr double c_farthestLine = 1e5;
  const OlGeVector3d along = Heading(angle), across = LeftOf(along);
  const auto inPattern = [&](const OlGePoint2d& p) {
    return OlGePoint2d{p.x * along.x + p.y * along.y, (p.x * across.x + p.y * across.y) / spacing};
  };

  // A side meets the lines from its lower end to just below its upper one, so each line crosses the border in pairs.
  std::vector<std::pair<double, double>> crossings;  // the line's number, and where along it
  for (const OlGeLoop& loop : region.Loops()) {
    for (std::size_t i = 0; i < loop.size(); ++i) {
      OlGePoint2d low = inPattern(loop[i]), high = inPattern(loop[(i + 1) % loop.size()]);
      if (!(std::abs(low.y) < c_farthestLine && std::abs(high.y) < c_farthestLine)) return {};
      if (low.y > high.y) std::swap(low, high);
      for (double line = std::ceil(low.y); line < high.y; ++line)
        crossings.emplace_back(line, low.x + (high.x - low.x) * (line - low.y) / (high.y - low.y));
    }
  }
  std::ranges::sort(crossings);

  Figure hatching;
  const auto at = [&](std::size_t i) {
    return OlGePoint3d() + across * (crossings[i].first * spacing) + along * crossings[i].second;
  };
  for (std::size_t i = 0; i + 1 < crossings.size(); i += 2) hatching.Line(at(i), at(i + 1));
  return hatching;
}
