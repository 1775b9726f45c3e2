/*
 * Makes one simple loop of an outline by resolving it as a region, dropping slivers and thinning
 * its corners. FilledOutline alternates Thinned and Simple, since taking corners away can make
 * sides cross again. Each round works on the result of the one before, with a larger tolerance,
 * until few enough corners are left.
 */
#include "app/drawing/FilledOutline.h"

#include "host/geometry/OlGeSide2d.h"

#include <algorithm>
#include <cmath>

static constexpr double c_hair = 0.01;
static constexpr std::size_t c_mostCorners = 4000;

// Twice the area over the perimeter, which for a long strip is about its width: 10 by 0.01 gives
// 0.2 / 20.02, just under 0.01.
static double WidthOf(const OlGeLoop& loop) {
  double area = 0, length = 0;
  for (std::size_t i = 0; i < loop.size(); ++i) {
    const OlGePoint2d &from = loop[i], &to = loop[(i + 1) % loop.size()];
    area += (from.x - loop[0].x) * (to.y - loop[0].y) - (to.x - loop[0].x) * (from.y - loop[0].y);
    length += std::hypot(to.x - from.x, to.y - from.y);
  }
  return length > 0 ? std::abs(area) / length : 0;
}

static OlGeLoop Simple(const OlGeLoop& outline) {
  std::vector<OlGeLoop> loops = OlGeRegion({&outline, 1}, OlGeRegion::NonZero).Loops();
  // A lone loop is kept however thin. A hole counts as a loop too, so one that is wide enough
  // leaves the result empty.
  if (loops.size() > 1) std::erase_if(loops, [](const OlGeLoop& loop) { return WidthOf(loop) < c_hair; });
  return loops.size() == 1 ? std::move(loops.front()) : OlGeLoop();
}

// Without the corners that lie within the tolerance of what is left.
static OlGeLoop Thinned(const OlGeLoop& loop, double tolerance) {
  if (loop.empty()) return {};
  std::vector<bool> stays(loop.size());
  stays[0] = true;
  // A run may end at the loop's size, which stands for corner 0 again; the first run therefore
  // measures from a single point.
  for (std::vector<std::pair<std::size_t, std::size_t>> runs{{0, loop.size()}}; !runs.empty();) {
    const auto [from, to] = runs.back();
    runs.pop_back();
    std::size_t farthest = from;
    double most = tolerance;
    for (std::size_t i = from + 1; i < to; ++i)
      if (const double distance = DistanceToSide(loop[i], loop[from], loop[to % loop.size()]); distance > most)
        most = distance, farthest = i;
    if (farthest == from) continue;
    stays[farthest] = true;
    runs.insert(runs.end(), {{from, farthest}, {farthest, to}});
  }
  OlGeLoop left;
  for (std::size_t i = 0; i < loop.size(); ++i)
    if (stays[i]) left.push_back(loop[i]);
  return left;
}

OlGeLoop FilledOutline(const OlGeLoop& outline) {
  OlGeLoop simple = Simple(outline);
  double tolerance = 1e-5;  // or the modeller would take corners for touching
  // Tries 1e-5, 4e-5, 1.6e-4 and so on; the tolerance has already grown when the count is tested.
  do simple = Simple(Thinned(simple, tolerance));
  while (tolerance *= 4, simple.size() > c_mostCorners);
  return simple;
}
