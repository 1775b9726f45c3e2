/*
 * Draws lines, dashes, markers and point clouds into a picture of 100 x 100 pixels and judges them
 * by how dark the pixels become. The fixture's camera makes one unit of the model one pixel, so
 * expected lengths, widths and areas can be worked out by hand. Most tests pass a style and points
 * to Draw, which clears the picture first, and then read it back as a sum of darkness or as a
 * string for one row. The suite runs once with hard and once with smooth edges, so expectations
 * either hold for both or ask for the parameter. Colour, transparency and line style stay set on
 * the target until a test changes them.
 */
#include "host/graphics/images/GRxImage.h"
#include "host/graphics/images/GRxMarkerStyle.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/GRxDevice.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <set>

namespace {

// 100 x 100 pixels, one a unit, from the origin; with hard edges and with smooth ones.
class GRxLinesTest : public testing::TestWithParam<GRxSoftwareTarget::EEdges> {
 protected:
  // The eye stands at z = 100 and looks down the z axis. Depths before the eye are negative, so
  // the limits -10 and -1000 show what lies between z = 90 and z = -900. Tests that turn to
  // perspective have to hand the camera to the target again, as they do after each change to it.
  GRxLinesTest() {
    camera.SetPositionTargetUpVector({0, 0, 100}, {}, OlGeVector3d::kYAxis);
    camera.SetFieldOfView(0, 100, 0, 100);
    camera.SetDepthLimits(-10, -1000);
    target.SetCamera(camera);
  }

  void Draw(const GRxLineStyle& style, const std::vector<OlGePoint3d>& points) {
    target.Clear(GRxBuffer::ColorAndDepth);
    target.SetLineStyle(style);
    target.DrawLineStrip(points);
  }
  // The row is turned over because GetPixel counts from the top and the model from the bottom: y =
  // 0 reads row 99. Green is the channel that is looked at, so a pure green face counts as empty
  // as the white background does, while black, red and blue count as full.
  double Dark(std::int32_t x, std::int32_t y) { return 1 - target.GetPixel(x, 99 - y).green; }
  double Area() {
    double area = 0;
    for (std::int32_t i = 0; i < 100 * 100; ++i) area += Dark(i % 100, i / 100);
    return area;
  }
  // The threshold lies a little below one half, so that a pixel which is just half covered still
  // counts as painted.
  std::string Row(std::int32_t y, std::int32_t length) {
    std::string row;
    for (std::int32_t x = 0; x < length; ++x) row += Dark(x, y) > 0.45 ? '#' : '.';
    return row;
  }
  // Lengths are in units of the model and alternate between dash and gap; the scale multiplies
  // them.
  static GRxLineStyle Dashed(std::vector<double> dashes, float scale = 1) {
    GRxLineStyle style;
    style.dashes = std::move(dashes);
    style.scale = scale;
    return style;
  }

  // The display has to stay declared before the target, which receives its address while the
  // members are being constructed.
  GRxDisplay display{CRect(0, 0, 100, 100)};
  GRxSoftwareTarget target{&display, GetParam()};
  GRxWorldCamera camera;
};

// Millimetres at 96 and at 300 dots an inch. Hard edges can show fractions only on a slant, and nothing below a pixel;
// level lines are as thick wherever they lie.
TEST_P(GRxLinesTest, WidthsAreFractionsOfAPixel) {
  const bool isSmooth = GetParam() == GRxSoftwareTarget::Smooth;
  for (const double pixelsPerMillimetre : {96 / 25.4, 300 / 25.4}) {
    for (const double millimetres : {0.18, 0.25, 0.35, 0.5}) {
      const double width = millimetres * pixelsPerMillimetre;
      const GRxLineStyle style = GRxLineStyle::Drafting(GRxLineStyle::Continuous, width);
      // These places lie differently to the pixel borders. A rasterizer that merely counted pixel
      // centres would give some of them one row more than others.
      for (const double at : {30.3, 30.6, 31.0, 31.1}) {
        SCOPED_TRACE(testing::Message() << width << " pixels at " << at);
        // With hard edges a level line gets a whole number of rows, and at least one: 0.18 mm at
        // 96 dots is 0.68 pixels and becomes 1, 0.5 mm is 1.89 and becomes 2.
        const double whole = isSmooth ? width : std::max(std::round(width), 1.0);
        // The ends lie outside the picture, so the area divided by the 100 columns is the
        // thickness and nothing else.
        Draw(style, {{-100, at, 0}, {200, at, 0}});
        EXPECT_NEAR(Area() / 100, whole, 0.04);
        Draw(style, {{at, 200, 0}, {at, -100, 0}});
        EXPECT_NEAR(Area() / 100, whole, 0.04);
        if (!isSmooth && width < 1) continue;
        // The line climbs 93 over 300 units, which is 31 across the picture. The piece that is
        // seen is therefore hypot(100, 31) = 104.7 long, and the area divided by that is the width
        // square to the line.
        Draw(style, {{-100, at - 31, 0}, {200, at + 62, 0}});
        EXPECT_NEAR(Area() / std::hypot(100, 31), width, 0.04);
      }
    }
  }
}

// Hatching, say, wherever its lines meet the pixels.
TEST_P(GRxLinesTest, ParallelLinesWeighAlike) {
  for (const OlGeVector3d& slope : {OlGeVector3d(1, 1, 0), {1, -1, 0}, {2, 1, 0}, {-1, 3, 0}})
    for (const double width : {1.535, 2.126, 2.953, 4.134}) {
      double least = 1e9, most = 0;
      for (int at = 0; at < 16; ++at) {
        // Sixteen steps of a sixteenth of a pixel try the line at places spread over one whole
        // pixel. What is compared is the lightest and the heaviest result, not the exact width.
        const OlGePoint3d middle(50 + at / 16.0, 50, 0);
        Draw(GRxLineStyle(GRxLineStyle::Solid, static_cast<float>(width)), {middle - slope * 10, middle + slope * 10});
        least = std::min(least, Area()), most = std::max(most, Area());
      }
      EXPECT_LT(most, least * 1.07) << slope.x << ' ' << slope.y << ", " << width;
    }
}

// On a floor, from behind the eye into the distance.
TEST_P(GRxLinesTest, WidthsInTheModelGetNarrowerWithTheDistance) {
  const OlGePoint3d eye(0, 0, 1);
  // A vector of length 1, so that its dot product with the way from the eye to a point is directly
  // the depth of that point.
  const OlGeVector3d look(0, 0.8, -0.6);
  camera.SetProjectionType(GRxCamera::Perspective);
  camera.SetPositionTargetUpVector(eye, eye + look, OlGeVector3d::kZAxis);
  camera.SetFieldOfView(-1, 1, -1, 1);
  camera.SetDepthLimits(-0.01, -100);
  target.SetCamera(camera);
  constexpr double c_width = 0.4;
  GRxLineStyle dashed = Dashed({1, 0.1});
  dashed.width = c_width;
  dashed.SetLineDefinition(1);
  for (const GRxLineStyle& style : {GRxLineStyle::Drafting(GRxLineStyle::Continuous, c_width), dashed})
    for (const bool isTurned : {false, true}) {
      std::vector<OlGePoint3d> line{{0, -5, 0}, {0, 95, 0}};
      // Turned round, the line begins in the distance and ends behind the eye, so that cutting it
      // off at the eye is tried at both of its ends.
      if (isTurned) std::ranges::reverse(line);
      Draw(style, line);
      int seen = 0;
      for (const double away : {0.2, 0.5, 1.0, 2.0, 4.0, 8.0, 16.0}) {
        const OlGePoint3d on(0, away, 0);
        const auto row = static_cast<std::int32_t>(target.WorldToDevice(on).y);
        double width = 0;
        // The row already counts from the top, and Dark turns it over once more; 99 - row undoes
        // that.
        for (std::int32_t x = 0; x < 100; ++x) width += Dark(x, 99 - row);
        // How many pixels the width takes at the depth of this point, which is 0.8 * away + 0.6:
        // from 0.76 at the nearest place to 13.4 at the farthest.
        const double due = target.WorldToDevice(c_width, (on - eye).dotProduct(look));
        EXPECT_LT(width, due + 1.2) << away;
        seen += width > due - 1.2;  // no gap, and no end of a dash
      }
      // The solid line must have its full width at all seven places. Of the dashed one some places
      // may fall on a gap or on the end of a dash, so four are enough.
      EXPECT_GE(seen, style.dashes.empty() ? 7 : 4);
    }

  camera.SetPositionTargetUpVector(eye, eye + OlGeVector3d::kYAxis, OlGeVector3d::kZAxis);
  target.SetCamera(camera);
  // The line now runs parallel to the direction of view, one unit below the eye, and begins behind
  // it. Its direction on the screen comes from the perspective alone.
  Draw(dashed, {{0, -5, 0}, {0, 95, 0}});
  EXPECT_GT(Area(), 0) << "straight ahead";
}

TEST_P(GRxLinesTest, ManyShortSegmentsWeighAsMuchAsOne) {
  target.EnableTransparency(true);
  // Half see-through, so that double painting shows: a pixel painted twice would be 0.75 dark
  // instead of 0.5, and 160 joints of that kind would add up.
  target.SetColor({0, 0, 0, 0.5f});
  std::vector<OlGePoint3d> points;
  for (double x = 10; x <= 90; x += 0.5) points.emplace_back(x, 20 + x / 3, 0);
  Draw({GRxLineStyle::Solid, 2.6f}, points);
  const double many = Area();
  Draw({GRxLineStyle::Solid, 2.6f}, {points.front(), points.back()});
  EXPECT_NEAR(many, Area(), 2);
}

// A wire around the edge of a plate: on the screen its way back lies beside the way there for long.
TEST_P(GRxLinesTest, WhatRunsOnBehindAFaceIsHiddenBesideWhatRunsBeforeIt) {
  for (const float width : {1.0f, 4.0f}) {
    // Gives the darkness of a wire drawn over a green plate at z = 0. The plate itself counts as
    // nothing, because Dark looks at green.
    const auto areaOf = [&](const std::vector<OlGePoint3d>& wire) {
      target.Clear(GRxBuffer::ColorAndDepth);
      target.SetColor(GRxColor(0, 1, 0, 1));
      target.DrawIndexedMesh(std::vector<GRxPoint3f>{{0, 0, 0}, {90, 0, 0}, {90, 100, 0}, {0, 100, 0}},
                             std::vector<std::uint32_t>{0, 1, 2, 0, 2, 3});
      target.SetColor(GRxColor(0, 0, 0, 1));
      target.SetLineStyle(GRxLineStyle(GRxLineStyle::Solid, width));
      target.DrawLineStrip(wire);
      double area = 0;
      // Columns from 80 on are left out, since the wire turns round at x = 90 on the edge of the
      // plate, where both ways meet.
      for (std::int32_t i = 0; i < 80 * 100; ++i) area += Dark(i % 80, i / 80);
      return area;
    };
    // The way there comes down from z = 2 to the plate and the way back sinks to z = -2 behind it.
    // Painting both must therefore give what the first alone gives.
    EXPECT_NEAR(areaOf({{5, 52, 2}, {90, 50, 0}, {5, 53, -2}}), areaOf({{5, 52, 2}, {90, 50, 0}}), 1) << width;
  }
}

TEST_P(GRxLinesTest, DashesFollowTheirLengths) {
  GRxLineStyle bits;
  // The bits are read from the lowest up and stretched by two: 0x0f36 gives off, on, on, off, on,
  // on, off, off and then four on, each two pixels long.
  bits.SetCustomPattern(2, 0x0f36);
  // Besides plain lengths, these fix the special cases: a negative length counts by its size, a
  // single one serves for dash and gap alike, and lengths that are next to nothing, a scale of
  // zero or a NaN give a solid line.
  const std::pair<GRxLineStyle, const char*> cases[] = {
      {Dashed({4, 2}), "####..####..####..####.."},       {Dashed({2, -1}, 2), "####..####..####..####.."},
      {Dashed({6, 2, 1, 2}), "######..#..######..#..##"}, {Dashed({3}), "###...###...###...###..."},
      {Dashed({1e-9, 1e-9}), "########################"}, {Dashed({4, 2}, 0), "########################"},
      {Dashed({NAN, 2}), "########################"},     {bits, "..####..####....########"}};
  for (const auto& [style, expected] : cases) {
    Draw(style, {{0, 50.5, 0}, {24, 50.5, 0}});
    EXPECT_EQ(Row(50, 24), expected);
  }
  // A dash of length zero is a dot. They stand at 5.5, 15.5 and so on up to 95.5, which makes ten
  // of about one pixel.
  Draw(Dashed({0, 10}), {{5.5, 50.5, 0}, {100, 50.5, 0}});
  EXPECT_NEAR(Area(), 10, 3) << "dots";
}

// Of a line that is far wider than the picture, and lies at a slant.
TEST_P(GRxLinesTest, WideDashesStandSquareToTheirLineHoweverNear) {
  GRxLineStyle style = Dashed({12, 8});
  style.width = 2e6f;
  // The line runs along (0.8, 0.6) and is 1e7 long. Its middle is 5e5 from the picture, measured
  // square to the line, so the picture lies well inside half the width of 1e6. The way to there is
  // 5e6, a whole number of periods of 20.
  Draw(style, {{3e5 - 4e6, -4e5 - 3e6, 0}, {3e5 + 4e6, -4e5 + 3e6, 0}});
  // Dashes take 12 of 20 units, hence 6000 of the 10000 pixels.
  EXPECT_NEAR(Area(), 6000, 100);
  double changes = 0;
  for (std::int32_t x = 30; x < 100; ++x)
    for (std::int32_t y = 0; y < 60; ++y) changes += std::abs(Dark(x, y) - Dark(x - 30, y + 40));
  EXPECT_LT(changes, 50);
}

TEST_P(GRxLinesTest, WideDashesShowOnAllSidesOfASmallRing) {
  GRxLineStyle style = Dashed({3, 3});
  // The line is far wider than the ring, so its inner side folds over the middle and it covers the
  // whole picture.
  style.width = 110;
  std::vector<OlGePoint3d> ring;
  for (int i = 0; i <= 60; ++i)
    ring.emplace_back(50 + 30 * std::cos(i * std::numbers::pi / 30), 50 + 30 * std::sin(i * std::numbers::pi / 30), 0);
  Draw(style, ring);
  double beside = 0, above = 0;
  // The diagonals through the middle divide the picture into the parts left and right and the
  // parts above and below. As a ring looks alike from both directions, the two sums must be about
  // equal.
  for (std::int32_t x = 0; x < 100; ++x)
    for (std::int32_t y = 0; y < 100; ++y) (std::abs(x - 49.5) > std::abs(y - 49.5) ? beside : above) += Dark(x, y);
  EXPECT_NEAR(beside / above, 1, 0.2);
}

// Each ends in what comes next.
TEST_P(GRxLinesTest, DotsWiderThanTheGapsBesideThemLeaveNoHoles) {
  target.EnableTransparency(true);
  target.SetColor({0, 0, 0, 0.5f});
  for (const std::vector<double>& dashes : {std::vector<double>{0, 4}, {10, 3, 0, 3}}) {
    GRxLineStyle style = Dashed(dashes);
    style.width = 20;
    Draw(style, {{10, 20, 0}, {90, 60, 0}});
    for (double share = 0.2; share < 0.8; share += 0.01)
      EXPECT_NEAR(Dark(int(10 + 80 * share), int(20 + 40 * share)), 0.5, 0.01) << dashes.size() << ' ' << share;
  }
}

TEST_P(GRxLinesTest, DashesRunOnAlongThePolylineAndGrowWithTheZoom) {
  // The first piece uses up 5 units of the period of 6, so one unit of gap is left when the line
  // turns into row 50. The point that is there twice makes a piece without length, which must not
  // disturb the count.
  Draw(Dashed({4, 2}), {{0, 45.5, 0}, {0, 50.5, 0}, {1.5, 50.5, 0}, {1.5, 50.5, 0}, {3, 50.5, 0}, {24, 50.5, 0}});
  EXPECT_EQ(Row(50, 14), ".####..####..#");
  // From -6e6 to 0 there are exactly a million periods, so a dash begins at the left border.
  // Errors that grow with the distance would shift it.
  Draw(Dashed({4, 2}), {{-6e6, 50.5, 0}, {6e6, 50.5, 0}});
  EXPECT_EQ(Row(50, 14), "####..####..##") << "from far outside";
  camera.SetFieldOfView(0, 50, 0, 50);
  target.SetCamera(camera);
  // Now two pixels show one unit: the dash of 4 takes eight pixels and the gap of 2 takes four.
  // The height 25.25 lies in row 50 again.
  Draw(Dashed({4, 2}), {{0, 25.25, 0}, {24, 25.25, 0}});
  EXPECT_EQ(Row(50, 14), "########....##");
}

TEST_P(GRxLinesTest, DashesAreForeshortenedUnlessTheLineIsInEyeSpace) {
  // The line is 50 long and covers 30 on the screen, so lengths along it shrink to 0.6: 10 and 5
  // become 6 and 3 pixels.
  const std::vector<OlGePoint3d> slanted{{0, 50.5, 0}, {30, 50.5, -40}};
  GRxLineStyle style = Dashed({10, 5});
  Draw(style, slanted);
  EXPECT_EQ(Row(50, 16), "######...######.");
  // With this definition the lengths are measured as they appear, so 10 and 5 stay 10 and 5
  // pixels.
  style.SetLineDefinition(1);
  Draw(style, slanted);
  EXPECT_EQ(Row(50, 16), "##########.....#");

  // From behind the eye into the distance: each dash lies where its own ends are seen.
  camera.SetProjectionType(GRxCamera::Perspective);
  target.SetCamera(camera);
  style = Dashed({30, 20});
  style.width = 3;
  Draw(style, {{40, 40, 150}, {40, 40, -400}});
  // The pattern starts at z = 150 and repeats every 50, so dashes begin at 50, 0 and -50. A dash
  // is 30 long and has its middle 15 further on; the gap behind it has its middle 40 further on.
  for (double z = 50; z > -100; z -= 50) {
    const OlGePoint2d dash = target.WorldToDevice(OlGePoint3d(40, 40, z - 15)),
                      gap = target.WorldToDevice(OlGePoint3d(40, 40, z - 40));
    EXPECT_LT(target.GetPixel(int(dash.x), int(dash.y)).red, 0.3) << z;
    EXPECT_GT(target.GetPixel(int(gap.x), int(gap.y)).red, 0.7) << z;
  }
}

// They come back over themselves, and over smaller ones around the same axis.
TEST_P(GRxLinesTest, CirclesSeenFromTheirEdgeKeepTheirGaps) {
  // Makes a ring or an arc in the plane y = 50.5, which the eye sees as a single row. A full turn
  // ends in a copy of its first point, since the rounded angles alone would not close it exactly.
  const auto circle = [](double radius, double from, double to) {
    std::vector<OlGePoint3d> points;
    for (int i = 0; i <= 100; ++i) {
      const double angle = from + (to - from) * i / 100;
      points.emplace_back(50 + radius * std::cos(angle), 50.5, radius * std::sin(angle));
    }
    if (to - from > 6.28) points.back() = points.front();
    return points;
  };
  GRxLineStyle bits;
  bits.SetCustomPattern(1, 0x0f0f);
  for (const GRxLineStyle& style : {Dashed({6, 6}), bits}) {
    for (const double start : {0.0, 1.0, 2.3, 4.0}) {
      Draw(style, circle(40, start, start + 2 * std::numbers::pi));
      // The ring covers 80 pixels of the row, and half of them must stay free although its front
      // and its back lie over each other there.
      const double area = Area();
      EXPECT_NEAR(area, 40, 5) << start;
      // Drawn without clearing: the smaller ring may darken next to nothing more, so its dashes
      // have to fall on those of the larger one, wherever it starts.
      target.DrawLineStrip(circle(25, 1 - start, 1 - start + 2 * std::numbers::pi));
      EXPECT_NEAR(Area(), area, 2) << start;
    }
    Draw(style, circle(40, 0.5, 5.5));
    EXPECT_NEAR(Area(), 40, 5) << "open";
  }
}

TEST_P(GRxLinesTest, EachSymbolHasAShapeOfItsOwnAroundThePoint) {
  std::set<std::vector<std::uint32_t>> pictures;
  for (const std::int32_t symbol : {GRxMarker::Dot, GRxMarker::Cross, GRxMarker::Ring, GRxMarker::Square}) {
    target.Clear(GRxBuffer::ColorAndDepth);
    target.DrawMarker2D({50.3, 50.8, 0}, symbol);
    // The insertion fails if an earlier symbol gave the very same picture.
    EXPECT_TRUE(pictures.insert(target.Picture().colors).second) << symbol;
    EXPECT_GT(Dark(50, 50), 0.9) << symbol;
    for (std::int32_t i = 1; i < 9; ++i) {
      // Left must match right, and right must match above, so the shape has to be centred on the
      // pixel that holds the point, though the point itself lies off the middle of that pixel.
      EXPECT_NEAR(Dark(50 + i, 50), Dark(50 - i, 50), 0.1) << symbol;
      EXPECT_NEAR(Dark(50 + i, 50), Dark(50, 50 + i), 0.1) << symbol;
    }
  }
  target.Clear(GRxBuffer::ColorAndDepth);
  // A negative symbol draws nothing.
  target.DrawMarker2D({50, 50, 0}, -1);
  EXPECT_EQ(Area(), 0);
}

TEST_P(GRxLinesTest, ASuppliedPictureStandsUprightOnItsPoint) {
  GRxImage image;  // the lower half black, the upper one see-through
  image.SetSize(1, 2);
  // Byte 3 is the opacity of the first, lower texel. The other bytes are expected to be zero,
  // which makes that texel black and the upper one invisible.
  image.GetPixels()[3] = 255;
  GRxMarkerStyle::Supply(1, image);
  GRxMarkerStyle style;
  style.AddImage(1);
  target.SetMarkerStyle(&style);
  target.DrawMarker2D({2.5, 50.5, 0}, 0);
  // The point lies in pixel (2, 50), which is the lower left one of the picture; from there it
  // takes 16 columns. The black half fills rows 50 to 57.
  EXPECT_EQ(Row(50, 20), "..################..");
  EXPECT_EQ(Dark(2, 57), 1);
  EXPECT_EQ(Area(), 16 * 8);
}

TEST_P(GRxLinesTest, PointsOfCloudsAreAsWideAsLinesAndHideEachOther) {
  // Colours of cloud points have red above blue in the number, the other way round than the pixels
  // of a picture. The NaN and the enormous coordinate must leave no trace.
  std::vector<GRxPrimitive::CloudPoint> points{{{2.5f, 50.5f, 1}, 0xffff0000},
                                               {{3.5f, 50.5f, 0}, 0xff0000ff},
                                               {{NAN, 0, 0}, 0},
                                               {{1e30f, 5, 0}, 0},
                                               {{-0.5f, 99.5f, 0}, 0}};
  target.SetLineStyle({GRxLineStyle::Solid, 3});
  std::int32_t recorded;
  {
    const GRxOpenList list(&target);
    recorded = list.Id();
    target.DrawRawPointCloudBuffer(points.data(), static_cast<std::uint32_t>(points.size()), true);
  }
  // The points are thrown away before the list is drawn, so recording has to keep a copy of them.
  points = {};
  target.DrawList(recorded);
  // Squares three pixels wide around columns 2 and 3 together cover columns 1 to 4. The first is
  // nearer to the eye and keeps column 3, though the second came later.
  EXPECT_EQ(Row(50, 6), ".####.");
  EXPECT_EQ(target.GetPixel(3, 49), GRxColor(1, 0, 0, 1));
  EXPECT_EQ(target.GetPixel(4, 49), GRxColor(0, 0, 1, 1));
  // Four columns of three pixels, and two pixels of the last point, whose middle lies just outside
  // the upper left corner.
  EXPECT_EQ(Area(), 3 * 4 + 2);
}

// Smooth edges change nothing that is counted in pixels.
TEST_P(GRxLinesTest, RectanglesOfPixelsAreWhereTheyAreSaid) {
  const GRxLineStyle wide(GRxLineStyle::Solid, 500);
  // Saved while the picture is still empty, so that restoring brings back white in columns 4 and
  // 5.
  void* saved = target.Save(GRxBuffer::ColorAndDepth, CRect(4, 0, 6, 100));
  target.SetClipRegion(CRect(2, 0, 8, 100));
  target.EnableClipping(true);
  Draw(wide, {{0, 0, 0}, {100, 100, 0}});
  // The right border of a rectangle does not belong to it: 2 to 8 are the six columns 2 to 7.
  EXPECT_EQ(Row(50, 14), "..######......");
  target.Restore(saved, GRxBuffer::ColorAndDepth);
  EXPECT_EQ(Row(50, 14), "..##..##......");
  // The picture made beside the screen has a black background and nothing else in it. It arrives
  // in columns 10 to 12 although the clip region ends at 8.
  target.EndOffScreen(target.BeginOffScreen({}, CRect(10, 0, 13, 100), {0, 0, 0, 1}, 1));
  EXPECT_EQ(Row(50, 14), "..##..##..###.");
}

TEST_P(GRxLinesTest, OnlySmoothEdgesMixColours) {
  const OlGePoint3d corners[] = {{0, 0, 0}, {100, 0, 0}, {100, 37, 0}};
  target.DrawTriangles(corners);
  EXPECT_NEAR(Area(), 1850, 5);
  // Hard edges leave just the colour of the triangle and the background. Smooth ones add a range
  // of greys along the slanted side.
  EXPECT_EQ(std::set(target.Picture().colors.begin(), target.Picture().colors.end()).size() > 3,
            GetParam() == GRxSoftwareTarget::Smooth);
}

// The names Hard and Smooth reach the fixture through GetParam, which picks the edges of its
// target.
INSTANTIATE_TEST_SUITE_P(Edges, GRxLinesTest, testing::Values(GRxSoftwareTarget::Hard, GRxSoftwareTarget::Smooth));

}  // namespace
