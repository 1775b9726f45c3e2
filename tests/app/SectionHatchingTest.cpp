#include "app/drawingviews/SectionHatching.h"

#include "app/drawingviews/PreciseLines.h"
#include "app/model/Document.h"
#include "app/model/Places.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/modeler/bodies/MIxPartition.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <ctime>
#include <numbers>

namespace {

// How a place is hatched: which way the lines lean, and how many a short upright line there meets.
struct Pattern {
  bool leansRight = false;
  int count = 0;

  bool operator==(const Pattern&) const = default;
};

Pattern PatternAt(const Figure& hatching, double x, double y) {
  constexpr double c_reach = 0.4;
  Pattern pattern;
  for (const std::vector<OlGePoint3d>& line : hatching.lines) {
    const OlGePoint3d &a = line.front(), &b = line.back();
    if ((a.x < x) == (b.x < x)) continue;
    const double slope = (b.y - a.y) / (b.x - a.x);
    if (std::abs(a.y + slope * (x - a.x) - y) > c_reach) continue;
    pattern.leansRight = slope > 0;
    ++pattern.count;
  }
  return pattern;
}

// Cut through the middle, and seen from the side.
class SectionHatching : public testing::Test {
 protected:
  PreciseLines::Body Block(double left, double right, double hole = 0) {
    const MIxExtrusion shape{.outline = {{left, -2}, {right, -2}, {right, 2}, {left, 2}}, .height = 4};
    return Placed(mix::make_extrusion(document.Partition(), hole > 0 ? Drilled(shape, hole) : shape));
  }
  PreciseLines::Body Pin(double radius, bool isCut = true) {
    return Placed(mix::make_cone(document.Partition(), radius, radius, 3, At(0, 0, 1)), isCut);
  }
  static PreciseLines::Body Placed(const MIxBODY& body, bool isCut = true) {
    return {.body = body, .toEye = OlGeMatrix3d::rotation(-std::numbers::pi / 2, OlGeVector3d::kXAxis), .isCut = isCut};
  }
  static MIxExtrusion Drilled(MIxExtrusion shape, double radius) {
    shape.holes = {{{0, 0}, radius}};
    return shape;
  }
  static Figure Hatch(const std::vector<PreciseLines::Body>& bodies, double scale = 1, double cutAt = 0) {
    constexpr double c_tolerance = 0.002;
    return HatchingOf(PreciseLines(bodies, {.tolerance = c_tolerance / scale, .cutAt = cutAt}), scale, 2 * c_tolerance);
  }

  Document document;
};

TEST_F(SectionHatching, TellsBodiesApartThatTouch) {
  const Figure hatching = Hatch({Block(-5, -2), Block(-2, 2), Block(2, 5), Block(6, 9)});
  const Pattern patterns[] = {PatternAt(hatching, -3.5, 2), PatternAt(hatching, 0, 2), PatternAt(hatching, 3.5, 2),
                              PatternAt(hatching, 7.5, 2)};
  for (const Pattern& pattern : patterns) EXPECT_GT(pattern.count, 0);
  EXPECT_NE(patterns[0], patterns[1]);
  EXPECT_NE(patterns[1], patterns[2]);
  EXPECT_EQ(patterns[2].leansRight, patterns[3].leansRight);  // as the first, too
}

// At every scale, so that a detail is hatched as its section. A millimetre is little, too, wherever the parts lie.
TEST_F(SectionHatching, TellsBodiesApartThatHaveLittlePlay) {
  constexpr struct {
    double play;
    bool areToldApart;
  } c_cases[] = {{0.001, true}, {0.02, true}, {0.08, true}, {0.1, true}, {0.12, false}, {0.2, false}};
  for (const auto& [play, areToldApart] : c_cases)
    for (const double scale : {0.3, 1.0, 3.0, 10.0})
      for (const double x : {0.0, 0.7, 1.3}) {
        const Figure hatching = Hatch({Block(x - 5, x), Block(x + play, x + 5)}, scale);
        const bool leans[] = {PatternAt(hatching, (x - 2.5) * scale, 2 * scale).leansRight,
                              PatternAt(hatching, (x + 2.5) * scale, 2 * scale).leansRight};
        EXPECT_EQ(leans[0] != leans[1], areToldApart) << play << " at " << scale << ", beside " << x;
      }
}

// As the cuts of springs and small rings: without any line they look like holes, and with too many they are black.
TEST_F(SectionHatching, HasSomeLinesInEverySmallPiece) {
  for (const double size : {0.15, 0.2, 0.35, 0.5}) {
    std::vector<PreciseLines::Body> pieces;
    for (int i = 0; i < 12; ++i)
      pieces.push_back(Placed(mix::make_torus(document.Partition(), 0, size / 2, At(0.87 * i, 0, 0))));
    const Figure hatching = Hatch(pieces);
    for (int i = 0; i < 12; ++i) {
      const auto count = std::ranges::count_if(hatching.lines, [&](const std::vector<OlGePoint3d>& line) {
        return std::abs(line.front().x - 0.87 * i) <= size / 2;
      });
      EXPECT_TRUE(count >= 2 && count <= 5) << count << " lines in piece " << i << " of " << size;
    }
  }
}

// As keys and magnets that stand around an axis.
TEST_F(SectionHatching, RulesSmallPartsAlikeHoweverTheyAreTurned) {
  for (const double size : {0.23, 0.45}) {
    const auto lines = [&](double angle) {
      const OlGeMatrix3d turned = OlGeMatrix3d::rotation(angle, OlGeVector3d::kYAxis);
      const OlGeMatrix3d place = turned * At(-size / 2, -0.5, -size / 2);
      return std::ssize(Hatch({Placed(mix::make_box(document.Partition(), {size, 1, size}, place))}).lines);
    };
    EXPECT_NEAR(lines(std::numbers::pi / 8), lines(0), 1) << size;
  }
}

// The bush has some play on the shaft, and none in its housing.
TEST_F(SectionHatching, LeansAnotherWayInABushThanInShaftAndHousing) {
  const Figure hatching = Hatch({Block(-3, 0), Block(0.01, 1), Block(1, 4)});
  for (const double x : {-1.5, 0.5, 2.5}) EXPECT_EQ(PatternAt(hatching, x, 2).leansRight, x != 0.5) << x;
}

// Though the next but one lies near, too.
TEST_F(SectionHatching, AlternatesInAPackOfThinSheets) {
  std::vector<PreciseLines::Body> sheets;
  for (int i = 0; i < 30; ++i) sheets.push_back(Block(0.05 * i, 0.05 * (i + 1)));
  const Figure hatching = Hatch(sheets);
  for (int i = 0; i < 30; ++i) EXPECT_EQ(PatternAt(hatching, 0.05 * i + 0.025, 2).leansRight, i % 2 == 0) << i;
}

// As plates on a table, each with a hole aside of its middle.
TEST_F(SectionHatching, IsTheSameInAllThatStandApart) {
  const MIxExtrusion shape{.outline = {{-2, -2}, {4, -2}, {4, 2}, {-2, 2}}, .height = 4};
  const MIxBODY plate = mix::make_extrusion(document.Partition(), Drilled(shape, 0.9), At(0, 0, -2));
  std::vector<OlGePoint2d> holes;
  std::vector<PreciseLines::Body> plates;
  for (int i = 0; i < 60; ++i) {
    const OlGePoint2d& hole = holes.emplace_back(7 * (i % 8), 5 * (i / 8));
    plates.push_back({plate, At(hole.x, hole.y)});
  }
  const Figure hatching = Hatch(plates);
  for (const OlGePoint2d& hole : holes) {
    SCOPED_TRACE(testing::Message() << hole.x << ", " << hole.y);
    const Pattern beside = PatternAt(hatching, hole.x + 2, hole.y);
    EXPECT_TRUE(beside.count > 0 && beside.leansRight);
    EXPECT_EQ(PatternAt(hatching, hole.x, hole.y).count, 0);
  }
}

// A thread sits in a hole of its core diameter, and some pins were never given a hole.
TEST_F(SectionHatching, HasTheLaterOfTwoBodiesInFront) {
  for (const double hole : {0.0, 0.85, 1.0}) {
    SCOPED_TRACE(hole);
    for (const bool isCut : {false, true}) {
      const Figure hatching = Hatch({Block(-3, 3, hole), Pin(1, isCut)});
      const Pattern block = PatternAt(hatching, 2, 2), wall = PatternAt(hatching, 0.93, 2),
                    pin = PatternAt(hatching, 0, 2);
      EXPECT_GT(block.count, 0);
      EXPECT_EQ(pin.count > 0, isCut);
      EXPECT_NE(pin, block);
      EXPECT_EQ(wall.leansRight, pin.leansRight);
      EXPECT_NEAR(wall.count, pin.count, 1);
    }
  }
}

// It stands before the cut with more than that goes through.
TEST_F(SectionHatching, StopsAtTheOutlineOfAWholePinThatIsCutBehindItsAxis) {
  const Figure hatching = Hatch({Block(-3, 3, 1), Pin(1, false)}, 1, -0.8);
  EXPECT_GT(PatternAt(hatching, 1.1, 2).count, 0);
  for (const double x : {-0.9, 0.0, 0.9}) EXPECT_EQ(PatternAt(hatching, x, 2).count, 0) << x;
}

// As the windings of a coil: each lies within the box of all that are larger, and has no material in common with any.
TEST_F(SectionHatching, ThroughLayersAroundEachOtherTakesLittleMoreTimeThanTheirLines) {
  std::vector<PreciseLines::Body> layers;
  for (int i = 0; i < 150; ++i) {
    std::vector<OlGePoint2d> half;
    for (int step = 0; step < 62; ++step) {
      const double turn = std::numbers::pi / 30 * std::min(step, 61 - step);
      const double radius = 1 + 0.15 * i - (step < 31 ? 0 : 0.1);
      half.emplace_back(radius * std::cos(turn), radius * std::sin(turn));
    }
    layers.push_back({mix::make_extrusion(document.Partition(), {half, 2})});
  }
  const std::clock_t start = std::clock();
  const PreciseLines lines(layers, {.keepsHidden = false, .cutAt = 1});
  const std::clock_t between = std::clock();
  const Figure hatching = HatchingOf(lines, 1, 0.004);
  EXPECT_LT(std::clock() - between, 4 * (between - start));
  EXPECT_GT(hatching.lines.size(), layers.size());
}

}  // namespace
