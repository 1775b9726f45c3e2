#include "framework/outlines/PMxPatternOutline.h"

#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

constexpr PMxFeatureOutlineCollector* c_noCollector = nullptr;
constexpr double c_degree = std::numbers::pi / 180;

// Where each occurrence takes the origin.
std::vector<OlGePoint3d> Places(const PMxPatternOutline& pattern, std::uint32_t from, std::uint32_t to,
                                const OlGePoint3d& seed = {}) {
  std::vector<OlGePoint3d> places;
  for (std::uint32_t k = from; k <= to; ++k) places.push_back(pattern.GetOccurenceTransform(k) * seed);
  return places;
}

TEST(PatternOutline, ShowsOnlySomeOfVeryManyOccurrences) {
  struct Counter : GRxStateTarget {
    void DrawLineStrip(Points, Normals, Colors, TexCoords, Indices, GRxGeometryResource*) override {
      places.push_back(GetModelingMatrix() * OlGePoint3d());
    }
    std::vector<OlGePoint3d> places;
  } target;
  TGxGraphicsContext view(&target);
  PMxSingleFeatureOutline seed(c_noCollector, {}, PMxFeatureOutline::General);
  seed.SetGeometry(WireGeometry({}, {std::vector<OlGePoint3d>(218)}), {{0, 0, 0}, {1, 1, 1}});
  PMxRectangularPatternOutline row(c_noCollector, {}, false), rows(c_noCollector, {}, false);
  for (PMxRectangularPatternOutline* pattern : {&row, &rows}) {
    pattern->SetDirection1({.isEnabled = true, .count = UINT32_MAX, .spacing = 1, .vector = {1, 0, 0}});
    pattern->SetOccurrenceCount(UINT32_MAX);
  }
  row.AddMember(&seed);
  rows.AddMember(&row);

  for (const std::uint32_t count : {30'000u, 35'000u, 59'000u}) {
    row.SetOccurrenceCount(count);
    row.Draw(&view, {}, nullptr);
    const auto inFirstHalf =
        std::ranges::count_if(target.places, [&](const OlGePoint3d& place) { return 2 * place.x < count; });
    EXPECT_NEAR(target.places.size(), 30'000, 1000);
    EXPECT_NEAR(inFirstHalf, 15'000, 500);
    target.places.clear();
  }
  row.SetOccurrenceCount(UINT32_MAX);
  row.Draw(&view, {}, nullptr);
  EXPECT_NEAR(target.places.size(), 30'000, 1000);
  EXPECT_NEAR(target.places[target.places.size() / 2].x / UINT32_MAX, 0.5, 0.01);
  EXPECT_EQ(target.places.back().x, UINT32_MAX - 1.0);
  EXPECT_EQ(row.GetBox().max.x, UINT32_MAX);

  target.places.clear();
  rows.Draw(&view, {}, nullptr);
  EXPECT_NEAR(target.places.size(), 30'000, 1000);
}

TEST(PatternOutline, RunsAlongRowsOfARectangle) {
  using Direction = PMxRectangularPatternOutline::Direction;
  const Direction along{.isEnabled = true, .count = 3, .spacing = 2, .vector = {5, 0, 0}};
  const Direction up{.isEnabled = true, .count = 2, .spacing = 1, .vector = {0, 0.5, 0}};
  Direction fitted = along, lone = along, off = along, nowhere = along;
  fitted.isFitted = true;
  lone.isFitted = true;
  lone.count = 1;
  off.isEnabled = false;
  off.count = 1;
  nowhere.vector = {};
  const OlGePoint3d o;
  const struct {
    Direction first, second;
    std::vector<OlGePoint3d> places;  // of occurrences 0 to 7
  } cases[] = {
      {along, up, {o, o, {2, 0, 0}, {4, 0, 0}, {0, 1, 0}, {2, 1, 0}, {4, 1, 0}, o}},
      {fitted, {}, {o, o, {1, 0, 0}, {2, 0, 0}, o, o, o, o}},
      {lone, up, {o, o, {0, 1, 0}, o, o, o, o, o}},
      {off, up, {o, o, {0, 1, 0}, o, o, o, o, o}},
      {nowhere, up, {o, o, o, o, {0, 1, 0}, {0, 1, 0}, {0, 1, 0}, o}},
  };
  for (const auto& c : cases) {
    PMxRectangularPatternOutline pattern(c_noCollector, {}, false);
    pattern.SetDirection1(c.first);
    pattern.SetDirection2(c.second);
    EXPECT_EQ(Places(pattern, 0, 7), c.places);
  }

  PMxRectangularPatternOutline curved(c_noCollector, {}, false);
  Direction path = along;
  path.isLinear = false;
  curved.SetDirection1(path);
  PlainList<OlGeMatrix3d> transforms;
  transforms.push_back(OlGeMatrix3d::translation({7, 0, 0}));
  curved.SetTransforms(transforms);
  EXPECT_EQ(Places(curved, 0, 3), (std::vector<OlGePoint3d>{o, o, {7, 0, 0}, o}));
}

TEST(PatternOutline, GoesRoundAnAxis) {
  PMxPolarPatternOutline pattern(c_noCollector, {}, false);
  pattern.SetAngleStep(30 * c_degree);
  pattern.SetAxisDirection({0, 0, 2});
  pattern.SetAxisPoint({1, 0, 0});
  const auto at = [](double degrees) {
    return OlGePoint3d(1 + std::cos(degrees * c_degree), std::sin(degrees * c_degree), 0);
  };
  const OlGePoint3d seed(2, 0, 0);
  EXPECT_EQ(Places(pattern, 1, 4, seed), (std::vector{at(0), at(30), at(60), at(90)}));
  pattern.SetBothDirections(true);
  EXPECT_EQ(Places(pattern, 1, 5, seed), (std::vector{at(0), at(30), at(-30), at(60), at(-60)}));

  pattern.SetFixedOrientation(true);
  pattern.SetReferencePoint(seed);
  EXPECT_EQ(Places(pattern, 1, 3, seed), (std::vector{at(0), at(30), at(-30)}));
  EXPECT_EQ(pattern.GetOccurenceTransform(4) * OlGeVector3d(1, 2, 3), OlGeVector3d(1, 2, 3)) << "moved, not turned";
}

TEST(PatternOutline, FollowsAMirrorOrASketch) {
  PMxMirrorPatternOutline mirror(c_noCollector, {}, false);
  mirror.SetMirrorPlane(OlGePlane({1, 0, 0}, {1, 0, 0}));
  EXPECT_EQ(Places(mirror, 2, 3), (std::vector<OlGePoint3d>(2, {2, 0, 0})));

  PMxSketchDrivenPatternOutline sketch(c_noCollector, {}, false);
  sketch.SetTransforms({{}, OlGeMatrix3d::translation({3, 0, 0})});
  EXPECT_EQ(Places(sketch, 0, 3), (std::vector<OlGePoint3d>{{}, {}, {3, 0, 0}, {}}));
}

// Draws one curve and tells where.
class PatternDrawing : public testing::Test {
 protected:
  PatternDrawing() {
    pattern.SetTransforms({{}, OlGeMatrix3d::translation({3, 0, 0}), OlGeMatrix3d::translation({6, 0, 0})});
    pattern.SetOccurrenceCount(3);
    member.SetGeometry(WireGeometry({&segment}, {}), {{0, 0, 0}, {1, 0, 0}});
    pattern.AddMember(&member);
    pattern.AddMember(nullptr);
  }
  std::vector<std::string> Drawn(PMxPatternOutline& outline) {
    GRxRecordingTarget target;
    TGxGraphicsContext view(&target);
    outline.Draw(&view, {}, nullptr);
    std::vector<std::string> calls;
    for (const GRxCall& call : target.calls)
      if (call.operation.starts_with("Draw")) calls.push_back(call.operation + ' ' + call.arguments);
    return calls;
  }

  OlGeLineSeg3d segment{{0, 0, 0}, {1, 0, 0}};
  PMxSingleFeatureOutline member{c_noCollector, {}, PMxFeatureOutline::General};
  PMxSketchDrivenPatternOutline pattern{c_noCollector, {}, false};
};

TEST_F(PatternDrawing, RepeatsItsMembersButNotTheSeed) {
  EXPECT_EQ(Drawn(pattern).size(), 4u) << "two occurrences, each from the cache and by itself";
  EXPECT_EQ(pattern.GetBox().min, OlGePoint3d(3, 0, 0));
  EXPECT_EQ(pattern.GetBox().max, OlGePoint3d(7, 0, 0));
  EXPECT_EQ(pattern.GetOccurenceBox(1).max, OlGePoint3d(1, 0, 0));
  EXPECT_EQ(pattern.GetOccurenceBox(2).max, OlGePoint3d(4, 0, 0));
  for (const std::uint32_t count : {0, 1}) {
    pattern.SetOccurrenceCount(count);
    EXPECT_TRUE(Drawn(pattern).empty());
    EXPECT_TRUE(pattern.GetBox().IsEmpty());
  }
}

TEST_F(PatternDrawing, KeepsItsBoxFromOneRefreshToTheNext) {
  pattern.Refresh();
  pattern.SetOccurrenceCount(2);
  EXPECT_EQ(pattern.GetBox().max, OlGePoint3d(7, 0, 0));
  pattern.Refresh();
  EXPECT_EQ(pattern.GetBox().max, OlGePoint3d(4, 0, 0));
}

TEST_F(PatternDrawing, MayHaveWiresOfItsOwn) {
  PMxSketchDrivenPatternOutline own(c_noCollector, {}, true);
  own.SetTransforms(pattern.GetTransforms());
  own.SetOccurrenceCount(2);
  own.AddMember(&member);
  own.SetOwnWires(WireGeometry({}, {{{0, 0, 0}, {0, 1, 0}}}));
  PlainList<PMxPatternOutline::Quadrilateral> quadrilaterals;
  quadrilaterals.push_back({OlGePoint3d(0, 0, 0), {1, 1, 0}, {1, 0, 0}, {0, 1, 0}});
  own.SetQuadrilaterals(quadrilaterals);
  PlainList<PMxPatternOutline::Segment> segments;
  segments.push_back({OlGePoint3d(0, 0, 0), {0, 0, 9}});
  own.SetSegments(segments);
  PlainList<OlGePoint3d> markers;
  markers.push_back({0, 0, 1});
  own.SetMarkers(markers);
  const std::vector<std::string> drawn = Drawn(own);
  ASSERT_EQ(drawn.size(), 7u);
  EXPECT_TRUE(drawn[0].starts_with("DrawLineStrip"));
  EXPECT_EQ(drawn[1], "DrawLine (3 0 0) (4 0 0)");
  EXPECT_EQ(drawn[2], "DrawLine (4 0 0) (4 1 0)");
  EXPECT_EQ(drawn[3], "DrawLine (4 1 0) (3 1 0)");
  EXPECT_EQ(drawn[4], "DrawLine (3 1 0) (3 0 0)");
  EXPECT_EQ(drawn[5], "DrawLine (3 0 0) (3 0 9)");
  EXPECT_TRUE(drawn[6].starts_with("DrawMarker2D (3 0 1)"));
}

}  // namespace
