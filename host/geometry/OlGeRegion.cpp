#include "host/geometry/OlGeRegion.h"

#include <polyclipping/clipper.hpp>

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <numeric>
#include <optional>
#include <stdexcept>
#include <utility>

// Clipper finds the border, on a grid of whole numbers. A sweep with exact signs then makes the triangles: cutting off
// ears goes wrong where loops touch, even after Clipper has made them simple. GLU's tessellator would do both, but only
// to single precision, slower on a plate with many holes, and with all of OpenGL to install.

namespace {

using Point = ClipperLib::IntPoint;
using Paths = ClipperLib::Paths;

class Grid {
 public:
  // None without a finite extent.
  static std::optional<Grid> Around(std::span<const OlGeLoop> loops) {
    constexpr double c_far = std::numeric_limits<double>::infinity();
    OlGePoint2d low{c_far, c_far}, high{-c_far, -c_far};
    for (const OlGeLoop& loop : loops) {
      for (const OlGePoint2d& p : loop) {
        if (!std::isfinite(p.x) || !std::isfinite(p.y)) return {};
        low = {std::min(low.x, p.x), std::min(low.y, p.y)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y)};
      }
    }
    const double extent = std::max(high.x - low.x, high.y - low.y);
    if (!(extent > 0) || !std::isnormal(std::ldexp(extent, -c_bits))) return {};
    return Grid(low, std::ldexp(1.0, std::ilogb(extent) - c_bits));
  }

  Point operator()(const OlGePoint2d& p) const {
    return {std::llround((p.x - m_origin.x) / m_step), std::llround((p.y - m_origin.y) / m_step)};
  }
  OlGePoint2d operator()(const Point& p) const {
    return {m_origin.x + static_cast<double>(p.X) * m_step, m_origin.y + static_cast<double>(p.Y) * m_step};
  }

 private:
  static constexpr int c_bits = 40;  // Clipper works out crossings in doubles, which must have some to spare

  Grid(const OlGePoint2d& origin, double step) : m_origin(origin), m_step(step) {}

  OlGePoint2d m_origin;
  double m_step;
};

Paths Border(std::span<const OlGeLoop> loops, OlGeRegion::EWinding winding, const Grid& grid) {
  ClipperLib::Clipper clipper;
  ClipperLib::Path path;
  for (const OlGeLoop& loop : loops) {
    path.clear();
    for (const OlGePoint2d& point : loop) path.push_back(grid(point));
    clipper.AddPath(path, ClipperLib::ptSubject, true);
  }
  Paths border;
  clipper.Execute(ClipperLib::ctUnion, border,
                  winding == OlGeRegion::Positive ? ClipperLib::pftPositive : ClipperLib::pftNonZero);
  return border;
}

// Twice the area of a triangle, positive when it is counter-clockwise.
__int128 Turn(const Point& a, const Point& b, const Point& c) {
  return __int128{b.X - a.X} * (c.Y - a.Y) - __int128{b.Y - a.Y} * (c.X - a.X);
}

bool IsBefore(const Point& a, const Point& b) { return a.X != b.X ? a.X < b.X : a.Y < b.Y; }

double DistanceFromSide(const Point& p, const Point& from, const Point& to) {
  const double x = static_cast<double>(to.X - from.X), y = static_cast<double>(to.Y - from.Y);
  const double px = static_cast<double>(p.X - from.X), py = static_cast<double>(p.Y - from.Y);
  const double share = std::clamp((px * x + py * y) / (x * x + y * y), 0.0, 1.0);
  return std::hypot(px - share * x, py - share * y);
}

using Step = std::pair<Point, Point>;

// As many steps leave each place as lead to it.
Paths Chained(const std::vector<Step>& steps) {
  std::multimap<Point, Point, decltype(&IsBefore)> left(steps.begin(), steps.end(), IsBefore);
  Paths loops;
  while (!left.empty()) {
    ClipperLib::Path& loop = loops.emplace_back();
    for (auto step = left.begin(); step != left.end();) {
      const auto [from, to] = *step;
      loop.push_back(from);
      left.erase(step);
      step = to == loop.front() ? left.end() : left.find(to);
    }
  }
  return loops;
}

// Passes the corners from left to right, keeping the sides that it is in the middle of, from the lowest up; the region
// lies above the first, third, fifth... Each side gathers the corners that it sees straight across the region. Side and
// corners make a range of hills, all ranges together the region, and every summit is a triangle.
class Sweep {
 public:
  explicit Sweep(const Paths& border) {
    for (const ClipperLib::Path& loop : border) {
      const auto first = static_cast<std::uint32_t>(m_points.size()), count = static_cast<std::uint32_t>(loop.size());
      m_points.insert(m_points.end(), loop.begin(), loop.end());
      for (std::uint32_t i = 0; i < count; ++i) {
        m_previous.push_back(first + (i + count - 1) % count);
        m_next.push_back(first + (i + 1) % count);
      }
    }
    m_unused.resize(m_points.size());
    std::vector<std::uint32_t> order(m_points.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, IsBefore, [&](std::uint32_t i) { return m_points[i]; });
    for (auto from = order.begin(), to = from; from != order.end(); from = to) {
      while (to != order.end() && m_points[*to] == m_points[*from]) ++to;
      Pass({from, to});
    }
  }

  // Rounding a crossing to the grid can push a corner just through a side that it should touch. That side must bend
  // through the corner, and the triangles are worth nothing.
  struct Bend {
    std::uint32_t after;  // the point where the side starts in its loop
    Point through;
  };
  std::vector<Bend> bends;
  std::vector<std::uint32_t> triangles;

  // Where loops touch, Clipper may let one run the wrong way, or leave two sides on each other.
  bool isUntidy = false;
  std::vector<Step> steps;  // the border as it should be

 private:
  struct Side {
    std::uint32_t from, to;  // from left to right
    std::uint32_t start;     // in its loop
    std::vector<std::uint32_t> hills;
  };

  __int128 Above(const Side& side, std::uint32_t point) const {
    return Turn(m_points[side.from], m_points[side.to], m_points[point]);
  }

  // All these corners lie at one place.
  void Pass(std::span<const std::uint32_t> corners) {
    const std::uint32_t here = corners.front();
    m_unused[here] = corners;
    const auto lowest = std::ranges::partition_point(m_open, [&](const Side& side) { return Above(side, here) > 0; });
    const std::size_t low = lowest - m_open.begin();
    std::size_t high = low;
    while (high < m_open.size() && Above(m_open[high], here) == 0) ++high;
    for (std::size_t i = low - low % 2; i < std::min(high + high % 2, m_open.size()); ++i) See(i, here);
    End(low, high, m_points[here]);

    m_starting.clear();
    for (std::size_t i = low; i < high; ++i) Start(here, m_open[i].to, m_open[i].start);  // those that go on
    for (const std::uint32_t corner : corners) {
      Start(here, m_previous[corner], m_previous[corner]);
      Start(here, m_next[corner], corner);
    }
    std::ranges::sort(m_starting, [&](const Side& a, const Side& b) { return Above(a, b.to) > 0; });
    Replace(low, high);
    FindBends(low + m_starting.size());
    FindBends(low);
  }

  void End(std::size_t low, std::size_t high, const Point& here) {
    for (std::size_t i = low; i < high; ++i) {
      const Point& from = m_points[m_open[i].from];
      const bool isDouble = i + 1 < high && m_points[m_open[i + 1].from] == from;
      const bool isFloor = i % 2 == 0, runsRight = m_open[i].start != m_open[i].to;
      isUntidy |= isDouble || isFloor != runsRight;
      if (isDouble) ++i;
      else steps.push_back(isFloor ? Step{from, here} : Step{here, from});
    }
  }

  void Start(std::uint32_t from, std::uint32_t to, std::uint32_t start) {
    if (IsBefore(m_points[from], m_points[to])) m_starting.push_back({from, to, start, {}});
  }

  // Mostly one side follows one other, and nothing moves.
  void Replace(std::size_t low, std::size_t high) {
    const std::size_t end = low + m_starting.size();
    if (end < high) m_open.erase(m_open.begin() + end, m_open.begin() + high);
    if (end > high) m_open.insert(m_open.begin() + high, end - high, Side{});
    for (std::size_t i = low; i < end; ++i) {
      Side& side = m_open[i];
      const Side& starting = m_starting[i - low];
      side.from = starting.from, side.to = starting.to, side.start = starting.start;
      side.hills.assign(1, side.from);
    }
  }

  void See(std::size_t open, std::uint32_t corner) {
    const bool isFloor = open % 2 == 0;
    std::vector<std::uint32_t>& hills = m_open[open].hills;
    for (; hills.size() > 1; hills.pop_back()) {
      const std::uint32_t foot = hills[hills.size() - 2], summit = hills.back();
      const std::uint32_t second = isFloor ? corner : summit, third = isFloor ? summit : corner;
      if (Turn(m_points[foot], m_points[second], m_points[third]) <= 0) break;
      for (const std::uint32_t place : {foot, second, third}) triangles.push_back(Take(place));
    }
    hills.push_back(corner);
  }

  // Where several corners lie at one place each gets a triangle, so that no point is left unused.
  std::uint32_t Take(std::uint32_t place) {
    std::span<const std::uint32_t>& unused = m_unused[place];
    const std::uint32_t corner = unused.front();
    if (unused.size() > 1) unused = unused.subspan(1);
    return corner;
  }

  // Between this open side and the one below it. Sides that cross are dropped, so that the others keep their order.
  void FindBends(std::size_t upper) {
    for (; upper > 0 && upper < m_open.size() && Cross(m_open[upper - 1], m_open[upper]); --upper) {
      bends.push_back(SlightestBend(m_open[upper - 1], m_open[upper]));
      m_open.erase(m_open.begin() + upper - 1, m_open.begin() + upper + 1);
    }
  }

  bool Cross(const Side& lower, const Side& upper) const {
    return IsBefore(m_points[lower.to], m_points[upper.to]) ? Above(upper, lower.to) > 0 : Above(lower, upper.to) < 0;
  }

  Bend SlightestBend(const Side& a, const Side& b) const {
    using Choice = std::pair<const Side*, std::uint32_t>;
    const auto distance = [&](const Choice& choice) {
      return DistanceFromSide(m_points[choice.second], m_points[choice.first->from], m_points[choice.first->to]);
    };
    const auto [side, corner] =
        std::ranges::min({Choice{&a, b.from}, Choice{&a, b.to}, Choice{&b, a.from}, Choice{&b, a.to}}, {}, distance);
    return {side->start, m_points[corner]};
  }

  std::vector<Point> m_points;
  std::vector<std::uint32_t> m_previous, m_next;         // of each point in its loop
  std::vector<std::span<const std::uint32_t>> m_unused;  // by the first corner at each place; while sweeping
  std::vector<Side> m_open, m_starting;
};

void Apply(std::vector<Sweep::Bend> bends, Paths& border) {
  std::ranges::sort(bends, {}, &Sweep::Bend::after);
  auto bend = bends.begin();
  std::uint32_t number = 0;
  for (ClipperLib::Path& loop : border) {
    ClipperLib::Path bent;
    for (const Point& point : loop) {
      bent.push_back(point);
      if (bend != bends.end() && bend->after == number) bent.push_back(bend++->through);
      ++number;
    }
    loop = std::move(bent);
  }
}

}  // namespace

OlGeRegion::OlGeRegion(std::span<const OlGeLoop> loops, EWinding winding) {
  const std::optional<Grid> grid = Grid::Around(loops);
  if (!grid) return;
  Paths border = Border(loops, winding, *grid);
  Sweep sweep(border);
  constexpr int c_mostRounds = 100;  // the most tangled loops need six
  for (int round = 0; !sweep.bends.empty() || sweep.isUntidy; ++round) {
    if (round == c_mostRounds) throw std::runtime_error("The border of a region keeps crossing itself.");
    if (sweep.bends.empty()) border = Chained(sweep.steps);
    else Apply(sweep.bends, border);
    sweep = Sweep(border);
  }
  triangles = std::move(sweep.triangles);
  for (const ClipperLib::Path& loop : border) {
    for (const Point& point : loop) points.push_back((*grid)(point));
    loopEnds.push_back(static_cast<std::uint32_t>(points.size()));
  }
}

std::vector<OlGeLoop> OlGeRegion::Loops() const {
  std::vector<OlGeLoop> loops;
  std::uint32_t first = 0;
  for (const std::uint32_t end : loopEnds)
    loops.emplace_back(points.begin() + std::exchange(first, end), points.begin() + end);
  return loops;
}
