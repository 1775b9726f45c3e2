/*
 * Draws dimensions and leaders into a Figure and checks the geometry that comes out: triangles are
 * arrowheads, lines are strokes, and labels are lettering with an origin and a reading direction.
 * ArrowsOf and CrossesLettering turn these into what the tests ask about. The first tests call the
 * functions for single dimensions, others draw whole sets from sheet::Stations and read the
 * annotation layer of the Plot. The rest covers the choice of an angle's sector and the wording of
 * numbers. No document or view is needed.
 */
#include "app/drafting/Dimensions.h"
#include "app/drawing/SheetAnnotations.h"

#include <gtest/gtest.h>
#include <algorithm>
#include <numbers>

namespace {

constexpr double c_degree = std::numbers::pi / 180;
const DraftStyle c_style(0.35);

struct Arrow {
  OlGePoint3d tip;
  OlGeVector3d direction;
};
// Three points make an arrowhead, the tip first, and the direction runs from the middle of its
// base to the tip. The number of points has to be a multiple of three, or the iterator would step
// over the end. Arrows keep the order in which they were drawn.
std::vector<Arrow> ArrowsOf(const Figure& figure) {
  std::vector<Arrow> arrows;
  for (auto at = figure.triangles.begin(); at != figure.triangles.end(); at += 3)
    arrows.push_back({at[0], Unit(at[0] - Midpoint(at[1], at[2]))});
  return arrows;
}

// Walks along each stroke in steps of a hundredth and looks at every point in the label's own
// axes, along the text and up from its baseline. The comparisons are strict, so a stroke that just
// touches the edge does not count. What hangs below the baseline is not covered.
bool CrossesLettering(const Figure& figure) {
  for (const Figure::Label& label : figure.labels)
    for (const std::vector<OlGePoint3d>& line : figure.lines)
      for (std::size_t i = 1; i < line.size(); ++i)
        for (double t = 0; t <= 1; t += 0.01) {
          const OlGeVector3d offset = line[i - 1] + (line[i] - line[i - 1]) * t - label.origin;
          const double along = offset.dotProduct(label.direction), up = offset.dotProduct(LeftOf(label.direction));
          if (along > 0 && along < GRxTextStyle(label.font).Width(label.text) && up > 0 && up < label.font.height)
            return true;
        }
  return false;
}

// Whichever way a dimension is turned, and wherever its value is put.
TEST(Drafting, ValuesAreReadableAndClearOfTheirOwnLines) {
  // With both deviations the text needs three labels, the value itself being the first.
  DimensionText text(u"12.5");
  text.upper = u"+0.2", text.lower = u"-0.1";
  for (double degrees = 0; degrees < 360; degrees += 45)
    for (const double size : {0.3, 1.2, 5.0})
      for (const double share : {-0.5, 0.02, 0.5, 0.97, 1.5}) {
        SCOPED_TRACE(testing::Message() << degrees << ' ' << size << ' ' << share);
        const double angle = degrees * c_degree;
        const OlGePoint3d origin(1, 2, 0), end = origin + Heading(angle) * size;
        // The share says where the value is put along the dimension: -0.5 is before its start,
        // 0.02 and 0.97 are close to the ends, and 1.5 is beyond its end.
        const OlGePoint3d along = origin + Heading(angle) * (size * share);
        for (const Figure& figure :
             {LinearDimension(origin, end, Heading(angle), along + LeftOf(Heading(angle)), text, c_style),
              DiameterDimension(origin, size, along, text, c_style), RadialDimension(origin, end, along, text, c_style),
              AngularDimension(Sector::OfArc(origin, 2, angle, size / 3),
                               origin + Heading(angle + size / 3 * share) * 3, text, c_style)}) {
          ASSERT_EQ(figure.labels.size(), 3u);
          const OlGeVector3d reading = figure.labels[0].direction;
          // Text has to run to the right or, if it is upright, from bottom to top. A direction of
          // 90 degrees passes by its y of 1, 270 degrees fails with -1, and 135 degrees fails with
          // an x of -0.71. The 1e-5 keeps a rounded cosine of 90 degrees from passing as
          // rightward.
          EXPECT_TRUE(reading.x > 1e-5 || reading.y > 0.999);
          EXPECT_FALSE(CrossesLettering(figure));
        }
      }
}

TEST(Drafting, ArrowsTouchTheExtensionLinesFromInsideWhereThereIsRoom) {
  // At a length of 4 the arrows fit between the extension lines and point outwards. At 0.5 they do
  // not, so they stand outside and point inwards, with their tips in the same places.
  for (const auto& [length, sense] : {std::pair(4.0, 1.0), {0.5, -1.0}}) {
    const Figure figure = LinearDimension({}, {length, -1, 0}, OlGeVector3d::kXAxis, {0.2, 2, 0}, u"1", c_style);
    const std::vector<Arrow> arrows = ArrowsOf(figure);
    ASSERT_EQ(arrows.size(), 2u);
    EXPECT_EQ(arrows[0].tip, OlGePoint3d(0, 2, 0));
    EXPECT_EQ(arrows[1].tip, OlGePoint3d(length, 2, 0));
    EXPECT_EQ(arrows[1].direction, OlGeVector3d(sense, 0, 0));
    EXPECT_EQ(arrows[0].direction, -arrows[1].direction);
    // The second point lies at y = -1 and the dimension line at y = 2, so its extension line
    // starts a gap above the one and ends a little beyond the other.
    EXPECT_EQ(figure.lines.back(),
              (std::vector<OlGePoint3d>{{length, -1 + c_style.originGap, 0}, {length, 2 + c_style.overshoot, 0}}));
  }
}

// A shaft with a groove, and holes that lie close together.
TEST(Drafting, SetsKeepTheirValuesApart) {
  for (const double degrees : {0.0, 90.0, 180.0, 270.0})
    for (const double side : {-2.0, 2.0}) {
      SCOPED_TRACE(testing::Message() << degrees << ' ' << side);
      const OlGeVector3d along = Heading(degrees * c_degree);
      sheet::Stations row{.direction = along, .place = OlGePoint3d() + LeftOf(along) * side};
      // Neighbours such as 6.5, 6.8 and 7.1 are only 0.3 apart, closer than their values can stand
      // side by side.
      for (const double at : {0.0, 2.5, 4.7, 5.0, 6.5, 6.8, 7.1, 9.0}) row.points.push_back(OlGePoint3d() + along * at);
      for (Plot set : {sheet::Chain{row}.Draw(), sheet::Ordinates{row}.Draw()}) {
        const Figure& figure = set.On(Layer::Annotation);
        EXPECT_FALSE(CrossesLettering(figure));
        for (const Figure::Label& label : figure.labels)
          for (const Figure::Label& other : figure.labels) {
            const BBox a = label.Box(), b = other.Box();
            // Two upright boxes are apart as soon as they are so in x or in y. A label is told
            // from its equals by address, since it would overlap itself.
            EXPECT_TRUE(&label == &other || a.max.x < b.min.x || b.max.x < a.min.x || a.max.y < b.min.y ||
                        b.max.y < a.min.y)
                << ToUtf8(label.text) << ' ' << ToUtf8(other.text);
          }
      }
    }
}

// A tube of 600 mm at half its size, of which the view leaves out 434 mm after the first flange.
TEST(Drafting, DimensionsCountWhatABreakLeavesOut) {
  // Lengths on the sheet are divided by the scale, what is left out is added, and centimetres
  // become millimetres: 8.3 / 0.5 + 43.4 = 60, written as 600. The first flange, 1 / 0.5 = 2,
  // gives 20. Between the two, 7.3 / 0.5 + 43.4 = 58 gives 580, because the break at 4 lies in
  // that stretch.
  const sheet::Wording wording{.scale = 0.5, .leftOut = 43.4};
  const sheet::Stations row{
      .points = {{0, 0, 0}, {1, 0, 0}, {8.3, 0, 0}}, .place = {0, 2, 0}, .wording = wording, .breakAt = 4};
  const auto values = [](Plot plot) {
    std::vector<WString> texts;
    for (const Figure::Label& label : plot.On(Layer::Annotation).labels) texts.push_back(label.text);
    return texts;
  };
  using Values = std::vector<WString>;
  EXPECT_EQ(values(sheet::Length{.to = {8.3, 0, 0}, .place = {3, 2, 0}, .wording = wording}.Draw()), Values{u"600"});
  EXPECT_EQ(values(sheet::Chain{row}.Draw()), (Values{u"20", u"580"}));
  EXPECT_EQ(values(sheet::Baselines{row}.Draw()), (Values{u"20", u"600"}));
  EXPECT_EQ(values(sheet::Ordinates{row}.Draw()), (Values{u"0", u"20", u"600"}));
}

TEST(Drafting, ThePlaceChoosesTheAngle) {
  // Carried on, the level line meets the slanted one in the origin. The two make four sectors
  // there, from 0 to 30, 30 to 180, 180 to 210 and 210 to 360 degrees, and each case puts its
  // place in one of them.
  const Sector::Line level{{1, 0, 0}, {5, 0, 0}}, slanted{{0, 0, 0}, OlGePoint3d() + Heading(30 * c_degree)};
  const std::tuple<double, double, double> cases[] = {{15, 0, 30}, {100, 30, 150}, {195, 180, 30}, {300, 210, 150}};
  for (const auto& [place, start, sweep] : cases)
    for (const auto& [a, b] : {std::pair(level, slanted), {slanted, level}}) {
      const std::optional<Sector> sector = Sector::Between(a, b, OlGePoint3d() + Heading(place * c_degree));
      // Headings are compared instead of angles, so that a start that differs by a full turn is as
      // good.
      EXPECT_EQ(Heading(sector->start), Heading(start * c_degree));
      EXPECT_NEAR(sector->sweep, sweep * c_degree, 1e-9);
    }
  // Parallel lines have no corner and so no sector.
  EXPECT_FALSE(Sector::Between(level, {{0, 1, 0}, {1, 1, 0}}, {}));
  // The place lies outside the quarter between the two arms, so the angle is the rest of the turn,
  // 360 - 90.
  EXPECT_NEAR(Sector::At({}, {1, 0, 0}, {0, 1, 0}, {-1, -1, 0})->sweep, 270 * c_degree, 1e-9);

  // The level line reaches the arc itself; the short one needs an extension line.
  const OlGePoint3d place = OlGePoint3d() + Heading(15 * c_degree) * 3;
  EXPECT_EQ(AngularDimension(*Sector::Between(level, slanted, place), place, u"30", c_style).lines.size(), 2u);
}

TEST(Drafting, ARadiusBesideItsArcCarriesTheArcOn) {
  const Sector quarter = Sector::OfArc({}, 2, 0, 90 * c_degree);
  EXPECT_EQ(RadialDimension(quarter, {3, 3, 0}, u"R", c_style).lines.size(), 1u);
  // Seen from the centre, this place is about 18 degrees below the end of the arc at (2, 0). The
  // second line carries the arc on from there to a little past the arrow's tip.
  const Figure beside = RadialDimension(quarter, {3, -1, 0}, u"R", c_style);
  ASSERT_EQ(beside.lines.size(), 2u);
  EXPECT_EQ(beside.lines[1].front(), OlGePoint3d(2, 0, 0));
  EXPECT_LT(beside.lines[1].back().y, ArrowsOf(beside)[0].tip.y);
}

TEST(Drafting, ALeadersShoulderLeadsAwayAndCarriesItsNote) {
  for (const double side : {1.0, -1.0}) {
    const Figure leader = Leader({{}, {side, 1, 0}}, u"M8\n4 holes", c_style);
    ASSERT_EQ(leader.labels.size(), 2u);
    EXPECT_FALSE(CrossesLettering(leader));
    // The shoulder is at y = 1, the height of the leader's second point. One line of the note
    // stands above it and the other hangs below.
    const double height = c_style.font.height, shoulder = 1;
    EXPECT_GT(leader.labels[0].origin.y - 0.3 * height, shoulder + 0.1 * height);  // where descenders end
    EXPECT_LT(leader.labels[1].origin.y + height, shoulder - 0.3 * height);
    EXPECT_GT(leader.labels[1].Box().Center().x * side, 1);
    EXPECT_EQ(ArrowsOf(leader)[0].direction, Unit({-side, -1, 0}));
  }
}

TEST(Drafting, NumbersHaveNoTrailingZerosAndNoSmallOneIsNothing) {
  // A larger number is rounded, but a small one keeps its digits, as 0.0021 does. What rounds to
  // nothing loses its minus sign, and a deviation of zero has no plus. Angles come in radians: 0.5
  // is 28.648 degrees.
  const std::pair<WString, const char16_t*> cases[] = {
      {NumberText(100), u"100"},         {NumberText(100, 0), u"100"},  {NumberText(12.504), u"12.5"},
      {NumberText(-1e-5), u"0"},         {NumberText(0.054), u"0.054"}, {NumberText(-0.0021), u"-0.0021"},
      {DeviationText(0.021), u"+0.021"}, {DeviationText(0), u"0"},      {AngleText(0.5), u"28.6\u00B0"}};
  for (const auto& [text, expected] : cases) EXPECT_EQ(ToUtf8(text), ToUtf8(expected));
}

}  // namespace
