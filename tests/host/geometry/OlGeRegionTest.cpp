/*
 * Checks how OlGeRegion fills loops, by comparing areas. The expected area comes from WoundArea,
 * which works on the loops themselves, and is held against the region's triangles and its border.
 * A table covers cases with known areas, followed by loops with nearly coinciding corners and
 * thousands of random tangles.
 */
#include "host/geometry/OlGeRegion.h"

#include "tests/support/WoundArea.h"

#include <gtest/gtest.h>

#include <random>

namespace {

// The triangles cover what the loops wind around, each place once, and the border goes around the same.
void ExpectFilled(const std::vector<OlGeLoop>& loops, OlGeRegion::EWinding winding, double size) {
  // Whichever rule filled the region, its border and triangles are measured with Positive, so both
  // have to come out wound the positive way. The tolerance grows with the square of the size, as
  // areas do: 4.9e-6 for a size of 70.
  const OlGeRegion region(loops, winding);
  const double expected = WoundArea(loops, winding), tolerance = 1e-9 * size * size;
  ASSERT_NEAR(FilledArea(region), expected, tolerance);
  ASSERT_NEAR(WoundArea(region.Loops(), OlGeRegion::Positive), expected, tolerance);
  ASSERT_NEAR(WoundArea(TrianglesOf(region), OlGeRegion::Positive), expected, tolerance);
}

OlGeLoop Square(double left, double bottom, double side) {
  return {{left, bottom}, {left + side, bottom}, {left + side, bottom + side}, {left, bottom + side}};
}

OlGeLoop Reversed(const OlGeLoop& loop) { return {loop.rbegin(), loop.rend()}; }

TEST(OlGeRegion, GoesByWinding) {
  const struct {
    const char* name;
    std::vector<OlGeLoop> loops;
    double positive, nonZero;
    // Counts islands and holes alike, one for each closed loop of the border.
    std::size_t borders;  // of the positive one
  } cases[] = {{"nothing", {}, 0, 0, 0},
               {"a line", {{{0, 0}, {1, 1}, {2, 2}}, {}}, 0, 0, 0},
               {"no number", {Square(0, 0, 1), Square(NAN, 0, 1)}, 0, 0, 0},
               {"clockwise", {Reversed(Square(0, 0, 2))}, 0, 4, 0},
               {"overlapping", {Square(0, 0, 2), Square(1, 1, 2)}, 7, 7, 1},
               {"side by side", {Square(0, 0, 2), Square(2, 0, 2)}, 8, 8, 1},
               {"an island in a hole", {Square(0, 0, 5), Reversed(Square(1, 1, 3)), Square(2, 2, 1)}, 17, 17, 3},
               {"a hole over the edge", {Square(0, 0, 2), Reversed(Square(1, 1, 2))}, 3, 6, 1},
               {"an eight", {{{0, 0}, {2, 2}, {2, 0}, {0, 2}}}, 1, 2, 1},
               {"far away", {Square(1e9, -1e9, 2)}, 4, 4, 1}};
  // Overlapping squares give 4 + 4 - 1 = 7, and the island 25 - 9 + 1 = 17 with three borders.
  // Where the hole passes the edge, the part outside winds -1, so NonZero adds its 3 to the 3 that
  // Positive finds. One NaN corner empties the whole region. Far away, products of coordinates
  // near 1e18 would swallow an area of 4, so it must not be computed from them directly.
  for (const auto& [name, loops, positive, nonZero, borders] : cases) {
    EXPECT_NEAR(FilledArea({loops, OlGeRegion::Positive}), positive, 1e-9) << name;
    EXPECT_NEAR(FilledArea({loops, OlGeRegion::NonZero}), nonZero, 1e-9) << name;
    EXPECT_EQ(OlGeRegion(loops, OlGeRegion::Positive).loopEnds.size(), borders) << name;
  }
}

// From cuts through corners of real parts.
TEST(OlGeRegion, FillsLoopsThatAllButTouch) {
  // Corners of both loops lie at almost the same height, only about 3.6e-15 apart, so their order
  // hangs on the last bits.
  ExpectFilled({{{1.7208178131708447, 7.3923117665740348},
                 {-32.495912238387213, 22.921315043778186},
                 {-50.402290014585368, 7.3923117665740348},
                 {-61.235208563706614, 7.3923117665740312},
                 {-9.3671147904944476, -49.164338517056876}},
                {{-28.470195271030217, 7.3923117665740312},
                 {-6.3551262618467073, 10.378815631123214},
                 {-4.5440870189787539, 8.7155427578165572}}},
               OlGeRegion::Positive, 70);
  // Here the two loops share the corner (0, 0) exactly.
  ExpectFilled(
      {{{-0.020690404365002371, 0.013124107057377071},
        {0, 0},
        {0.032835863207344745, -0.0077549196644361579},
        {-0.0094082844135692095, 0.054514500781310565}},
       {{0.030650378476215261, -0.0066192184270884441}, {0, 0}, {0.018136906339782301, 0.0071341743884477116}}},
      OlGeRegion::Positive, 0.06);
}

// Corners on a small grid are often shared, or lie on sides. Turned, they do so only up to rounding.
TEST(OlGeRegion, FillsTangledLoops) {
  // The standard fixes what mt19937 yields, and only remainders are taken from it, so the loops
  // are the same on every platform.
  std::mt19937 random(14);
  for (int i = 0; i < 3000; ++i) {
    SCOPED_TRACE(i);
    const unsigned side = 3 + random() % 4;
    // Every third round stays unturned, with whole coordinates and exact coincidences.
    const double angle = i % 3 ? static_cast<double>(random() % 628) / 100 : 0;
    std::vector<OlGeLoop> loops(1 + random() % 3);
    for (OlGeLoop& loop : loops) {
      loop.resize(3 + random() % 4);
      for (OlGePoint2d& point : loop) {
        const auto x = static_cast<double>(random() % side), y = static_cast<double>(random() % side);
        point = {x * std::cos(angle) - y * std::sin(angle), x * std::sin(angle) + y * std::cos(angle)};
      }
    }
    // A failed ASSERT leaves only ExpectFilled, so this is needed to stop at the first bad round;
    // the trace names it.
    ASSERT_NO_FATAL_FAILURE(ExpectFilled(loops, i % 2 ? OlGeRegion::Positive : OlGeRegion::NonZero, side));
  }
}

}  // namespace
