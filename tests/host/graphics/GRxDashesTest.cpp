/*
 * Checks where GRxPlaceDashes puts dashes along lines made of short pieces. Dashed hands it the
 * points of a line and can then tell how far any place on the line is from the middle of a dash.
 * With this the tests compare lines that cover each other, slide short lines along and walk round
 * closed circles.
 */
#include "host/graphics/software/GRxDashes.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace {

// A gap is 0.525 - 0.42 = 0.105 long, a fifth of the period.
constexpr double c_turn = 2 * std::numbers::pi, c_dash = 0.42, c_period = 0.525, c_width = 0.035;

using Points = std::vector<OlGePoint3d>;  // seen along z

Points Reversed(Points points) {
  std::ranges::reverse(points);
  return points;
}

// Tilted, it is so many times as high as wide.
Points Arc(double radius, double from, double to, int count, double height = 1) {
  Points points;
  for (int i = 0; i <= count; ++i) {
    const double angle = from + (to - from) * i / count, depth = std::sqrt(1 - height * height);
    points.emplace_back(7 + radius * std::cos(angle), 3 + radius * height * std::sin(angle),
                        radius * depth * std::sin(angle));
  }
  return points;
}

// So many sides of a gear, from a corner on, or back if there are less than none.
Points Teeth(int all, double height, int first, int sides) {
  Points points;
  for (int i = 0; i <= std::abs(sides); ++i) {
    // Adding all keeps the remainder from going negative on the way back: from 33, 80 sides back
    // give 33 + 80 - 80 = 33. It holds while the steps back are no more than first + all.
    const int corner = (first + all + (sides < 0 ? -i : i)) % all;
    // Two corners on the outer radius follow two on the inner one, so 80 corners make 20 teeth.
    const double angle = c_turn * corner / all, radius = corner % 4 < 2 ? 3 + height : 3;
    points.emplace_back(radius * std::cos(angle), radius * std::sin(angle), 0);
  }
  return points;
}

class Dashed {
 public:
  explicit Dashed(const Points& points) {
    for (std::size_t i = 1; i < points.size(); ++i) {
      const OlGePoint3d &from = points[i - 1], &to = points[i];
      // A piece is flat, but it also carries its way in space, which is longer where the line is
      // tilted.
      m_line.push_back({{from.x, from.y}, {to.x, to.y}, to - from});
    }
    GRxPlaceDashes(m_line, c_period, c_dash, c_width / 2);
  }

  // Takes the nearest piece and interpolates between its start and end. Middles of dashes lie at
  // multiples of the period, so place 1.0 is 0.05 from the one at 1.05. Results run from 0 to
  // 0.2625, and those below 0.21 are inside a dash.
  double FromDash(const OlGePoint3d& at) const {  // from the middle of one to where the line has that place
    double nearest = 1e9, place = 0;
    for (const GRxDashedPiece& piece : m_line) {
      const OlGeVector2d way = piece.to - piece.from, here = OlGePoint2d{at.x, at.y} - piece.from;
      const double square = way.x * way.x + way.y * way.y;
      // A piece seen end on has no length in the picture, and dividing by it would give NaN.
      const double share = square > 0 ? std::clamp((here.x * way.x + here.y * way.y) / square, 0.0, 1.0) : 0;
      const double away = std::hypot(here.x - way.x * share, here.y - way.y * share);
      if (away < nearest) nearest = away, place = piece.start + (piece.end - piece.start) * share;
    }
    EXPECT_LT(nearest, c_width / 2);
    return std::abs(std::remainder(place, c_period));
  }

 private:
  std::vector<GRxDashedPiece> m_line;
};

}  // namespace

TEST(GRxDashes, OfLinesThatLieOnEachOtherAgree) {
  const Points circle = Arc(1.3, 0, c_turn, 48), tilted = Arc(1.3, 0.3, 0.3 + c_turn, 48, 0.58),
               side{{1, 2, 0}, {6, 3, 0}}, shaft{{0, 0, 0}, {0, 0.7, 0}, {0.1, 0.8, 0}, {6.9, 0.8, 0}, {7, 0.7, 0}};
  const struct {
    const char* what;
    Points one, other;
  } cases[] = {
      {"a circle from elsewhere", circle, Arc(1.3, 1.1, 1.1 + c_turn, 48)},
      {"a finer one the other way", circle, Arc(1.3, 2, 2 - c_turn, 71)},
      {"half of it", circle, Arc(1.3, 2, 5, 20)},
      {"a tilted circle", tilted, Arc(1.3, 2, 2 - c_turn, 40, 0.58)},
      {"one from its edge", Arc(1.3, 1, 1 + c_turn, 48, 0), {{4, 3, 0}, {9, 3, 0}}},
      {"a part of a side", side, {{5, 2.8, 0}, {2, 2.2, 0}}},
      {"a gear", Teeth(80, 0.3, 0, 80), Teeth(80, 0.3, 33, -80)},
      {"a part of a fine one", Teeth(400, 0.05, 0, 400), Teeth(400, 0.05, 33, -170)},
      {"a shaft in its bush", shaft, {{4.2, 0.8, 0}, {2.3, 0.8, 0}}},
      {"a rounded one",
       Reversed(Points{{0, 0.7, 0}, {0.01, 0.74, 0}, {0.04, 0.78, 0}, {0.1, 0.8, 0}, {6.9, 0.8, 0}}),
       {{4.2, 0.8, 0}, {2.3, 0.8, 0}}},
  };
  for (const auto& [what, one, other] : cases) {
    const Dashed first(one), second(other);
    for (std::size_t i = 1; i < other.size(); ++i) {
      const OlGePoint3d middle = other[i - 1] + (other[i] - other[i - 1]) / 2;
      // The distance has no sign, so lines that run opposite ways can be compared.
      EXPECT_NEAR(first.FromDash(middle), second.FromDash(middle), 0.01) << what << ' ' << i;
    }
  }
}

TEST(GRxDashes, LeaveNoLineWholeInAGap) {
  // At 0.06 these lines would fit into a gap of 0.105. Wherever one starts, its middle must lie in
  // a dash.
  for (double x = 0; x < 2; x += 0.01)
    EXPECT_LT(Dashed({{x, 1, 0}, {x + 0.06, 1, 0}}).FromDash({x + 0.03, 1, 0}), c_dash / 2);
}

TEST(GRxDashes, FitAClosedCurveWithoutAJoint) {
  for (double radius = 0.05; radius < 2; radius *= 1.3) {
    const Dashed circle(Arc(radius, 0, c_turn, 64));
    double longest = 0, since = 0;  // without the middle of a gap
    // Two full turns in steps of a thousandth, so the stretch across the starting point is
    // measured as well.
    for (int i = 0; i < 2000; ++i) {
      const double angle = c_turn * i / 1000;
      since += c_turn * radius / 1000;
      const double from = circle.FromDash({7 + radius * std::cos(angle), 3 + radius * std::sin(angle), 0});
      // The largest possible distance is half a period, so this is reached only around the middle
      // of a gap.
      if (from > 0.49 * c_period) since = 0;
      longest = std::max(longest, since);
    }
    // Gaps a period apart keep this near 1, while a bad joint would merge two dashes. The smallest
    // circle may do without a gap, as two turns of it are only 0.63 long against the 0.79 allowed.
    EXPECT_LT(longest, 1.5 * c_period) << radius;
  }
}
