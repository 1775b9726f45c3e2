#include "app/drafting/Hatching.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

double AngleOfHatching(std::span<const OlGeVector2d> sidesOfBorder, std::size_t number) {
  constexpr double c_beside = 0.35;  // the sine of the angle to a line: sides count, the more the closer they run
  constexpr double c_most = 0.15;    // of the border: more than chamfers, and than any circle has
  constexpr double c_angles[] = {std::numbers::pi / 4, std::numbers::pi / 6, std::numbers::pi / 3};
  const auto leaning = [&](double angle) { return number % 2 ? std::numbers::pi - angle : angle; };
  const auto shareBeside = [&](double angle) {
    const double x = std::cos(leaning(angle)), y = std::sin(leaning(angle));
    double beside = 0, all = 0;
    for (const OlGeVector2d& side : sidesOfBorder) {
      const double length = std::hypot(side.x, side.y);
      all += length;
      beside += std::max(length - std::abs(side.x * y - side.y * x) / c_beside, 0.0);
    }
    return all > 0 ? beside / all : 0;
  };
  const auto* found = std::ranges::find_if(c_angles, [&](double angle) { return shareBeside(angle) <= c_most; });
  if (found == std::end(c_angles)) found = std::ranges::min_element(c_angles, {}, shareBeside);
  return leaning(*found);
}

Figure Hatch(const OlGeRegion& region, double angle, double spacing, double reach) {
  constexpr double c_farthestLine = 1e5;
  const double farthest = std::abs(reach / spacing);
  const OlGeVector3d along = Heading(angle), across = LeftOf(along);
  const auto inPattern = [&](const OlGePoint2d& p) {
    return OlGePoint2d{p.x * along.x + p.y * along.y, (p.x * across.x + p.y * across.y) / spacing};
  };

  // A side meets the lines from its lower end to just below its upper one, so each line crosses the border in pairs.
  std::vector<std::pair<double, double>> crossings;  // the line's number, and where along it
  for (const OlGeLoop& loop : region.Loops()) {
    for (std::size_t i = 0; i < loop.size(); ++i) {
      OlGePoint2d low = inPattern(loop[i]), high = inPattern(loop[(i + 1) % loop.size()]);
      if (low.y > high.y) std::swap(low, high);
      const double from = std::clamp(low.y, -farthest, farthest), to = std::clamp(high.y, -farthest, farthest);
      if (!(std::abs(from) < c_farthestLine && std::abs(to) < c_farthestLine)) return {};
      for (double line = std::ceil(from); line < to; ++line)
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
