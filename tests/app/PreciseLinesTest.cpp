/*
 * Checks the lines that PreciseLines finds for a drawing in two ways. General scenes are sampled
 * as exact curves with the help of ExactSolids, and the lines found must match these within
 * c_reach, in both directions. Small scenes have lengths, areas or line counts that follow from
 * their dimensions. The eye looks from positive z, so after toEye a body with larger z covers
 * those below it, and a section takes away what lies above cutAt.
 */
#include "app/drawingviews/PreciseLines.h"

#include "app/model/Document.h"
#include "app/model/Freeform.h"
#include "app/model/MachineParts.h"
#include "app/model/Places.h"
#include "host/geometry/OlGePlane.h"
#include "host/modeler/bodies/MIxDualCurrency.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/modeler/meshes/MIxCut.h"
#include "tests/app/ExactSolids.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

using Line = PreciseLines::Line;

constexpr double c_pi = std::numbers::pi;
constexpr double c_tolerance = 0.002;
constexpr double c_reach = 3 * c_tolerance;  // a chord is off by one, and gives way to a line within two
constexpr double c_spacing = 0.04;
// Makes the model's z the picture's y, and turns the model's -y towards the eye: (1, 2, 3) becomes
// (1, 3, -2).
const OlGeMatrix3d c_fromTheSide = OlGeMatrix3d::rotation(-c_pi / 2, OlGeVector3d::kXAxis);

// The test for a wanted line sits in the loop condition, so a line that fails it adds no ink, and
// neither does a line of a single point.
template <class Wanted>
Ink InkOf(const PreciseLines& found, Wanted isWanted) {
  Ink ink;
  for (const Line& line : found.lines)
    for (std::size_t i = 1; i < line.points.size() && isWanted(line); ++i) ink.Add(line.points[i - 1], line.points[i]);
  return ink;
}

// Lines that coincide are added up separately, so a line drawn twice shows as too great a length.
double LengthOf(const PreciseLines& found, bool hidden) {
  double length = 0;
  for (const Line& line : found.lines)
    for (std::size_t i = 1; i < line.points.size() && line.isHidden == hidden; ++i)
      length += std::hypot(line.points[i].x - line.points[i - 1].x, line.points[i].y - line.points[i - 1].y);
  return length;
}

// Follows a ray from the point towards positive x and adds 1 for an edge that crosses it upwards,
// -1 for one downwards. For the middle of a counterclockwise unit square only the right edge
// counts, which gives 1; a clockwise hole around the point brings that back to 0.
int WindingAround(std::span<const OlGeLoop> loops, const OlGePoint2d& point) {
  int winding = 0;
  for (const OlGeLoop& loop : loops)
    for (std::size_t i = 0; i < loop.size(); ++i) {
      const OlGePoint2d &a = loop[i], &b = loop[(i + 1) % loop.size()];
      // Just one end may lie above the point. So a corner at exactly its height is not counted
      // twice where the loop passes through, and a level edge is left out before the division by
      // b.y - a.y.
      if ((a.y > point.y) != (b.y > point.y) && point.x < a.x + (b.x - a.x) * (point.y - a.y) / (b.y - a.y))
        winding += b.y > a.y ? 1 : -1;
    }
  return winding;
}

// Counts the samples that are not drawn as they should be. Where a visible line runs, a hidden one need not.
int Disagreements(const PreciseLines& found, std::span<const ExactCurve> curves) {
  const Ink visible = InkOf(found, [](const Line& line) { return !line.isHidden; });
  const Ink hidden = InkOf(found, [](const Line& line) { return line.isHidden; });
  const Ink cut = InkOf(found, [](const Line& line) { return line.kind == Line::CutBorder; });
  const Ink exactlyVisible = VisibleInk(curves);
  int count = 0;
  for (const ExactCurve& curve : curves)
    for (const auto& [point, isHidden, isNearChange] : curve) {
      // Where a curve goes from visible to hidden, the change may be found a little to either
      // side, so samples there prove nothing.
      if (isNearChange) continue;
      const bool isSolid = visible.IsNear(point, c_reach), isDashed = hidden.IsNear(point, c_reach);
      // A solid line may cover a hidden sample if a visible curve or a cut border runs there. The
      // ink may be one reach from the sample and its own curve another reach from the ink, hence
      // the double reach of 0.012.
      const bool mayBeSolid = exactlyVisible.IsNear(point, 2 * c_reach) || cut.IsNear(point, c_reach);
      // A visible sample needs solid ink. A hidden one needs dashed ink, unless solid ink lies
      // over it, which then has to be justified.
      if (isHidden ? (isSolid ? mayBeSolid : isDashed) : isSolid) continue;
      // Reports the first sample only, as one wrong line would otherwise fill the log; the count
      // still includes the rest.
      if (!count++) ADD_FAILURE() << (isHidden ? "hidden" : "visible") << " at " << point.x << ", " << point.y;
    }
  return count;
}

class PreciseLinesTest : public testing::Test {
 protected:
  // Makes the solids anew in the document's partition for each call, and gives them all the same
  // view. Their order is kept, so the body index in a result is also the index into solids.
  PreciseLines Find(std::span<const ExactSolid> solids, const OlGeMatrix3d& toEye, std::optional<double> cutAt = {}) {
    std::vector<PreciseLines::Body> bodies;
    for (const ExactSolid& solid : solids) bodies.push_back({solid.Make(document.Partition()), toEye});
    return PreciseLines(bodies, {.tolerance = c_tolerance, .cutAt = cutAt});
  }
  static PreciseLines Find(const PreciseLines::Body& body, const PreciseLines::Options& options = {}) {
    return PreciseLines({&body, 1}, options);
  }

  Document document;
};

TEST_F(PreciseLinesTest, AgreeWithRaysFromEveryDirection) {
  for (const ExactScene& scene : ExactScenes())
    for (int direction = 0; const OlGeMatrix3d& toEye : ExactDirections()) {
      SCOPED_TRACE(scene.name + " from direction " + std::to_string(direction++));
      const PreciseLines found = Find(scene.solids, toEye);
      const std::vector<ExactCurve> curves = ExactCurves(scene.solids, toEye, c_spacing);
      EXPECT_EQ(Disagreements(found, curves), 0);

      // The comparison above looks only at places where a curve should be, and would miss lines
      // that are too many. So here the points found are held against the exact curves, whether
      // hidden or not.
      Ink exact;
      for (const ExactCurve& curve : curves)
        for (std::size_t i = 1; i < curve.size(); ++i) exact.Add(curve[i - 1].point, curve[i].point);
      for (const Line& line : found.lines)
        for (const OlGePoint2d& point : line.points)
          ASSERT_TRUE(exact.IsNear(point, c_reach)) << "a line that is none, at " << point.x << ", " << point.y;
    }
}

TEST_F(PreciseLinesTest, SectionsAgreeWithRaysAndTheirLoopsHoldWhatIsCut) {
  constexpr double c_cutAt = 0.23;
  for (const ExactScene& scene : ExactScenes())
    for (const int direction : {0, 2, 3, 6, 13}) {
      SCOPED_TRACE(scene.name + " from direction " + std::to_string(direction));
      const OlGeMatrix3d toEye = ExactDirections()[direction], fromEye = toEye.inverse();
      const PreciseLines found = Find(scene.solids, toEye, c_cutAt);
      EXPECT_EQ(Disagreements(found, ExactCurves(scene.solids, toEye, c_spacing, c_cutAt)), 0);

      const Ink visible = InkOf(found, [](const Line& line) { return !line.isHidden; });
      for (std::int32_t body = 0; body < std::ssize(scene.solids); ++body) {
        // A body that the cut misses has no entry, and then counts as outside everywhere.
        const auto face = std::ranges::find(found.cutFaces, body, &PreciseLines::CutFace::body);
        // Both loops run from -3 to 2.98, which gives 27 by 27 places for a body.
        for (double x = -3; x < 3; x += 0.23)
          for (double y = -3; y < 3; y += 0.23) {
            const bool isInLoops = face != found.cutFaces.end() && WindingAround(face->loops, {x, y}) > 0;
            // The place lies in the cutting plane as the eye sees it, so it goes back through
            // fromEye before the exact solid is asked.
            if (isInLoops == IsInsideExactly(scene.solids[body], fromEye * OlGePoint3d(x, y, c_cutAt))) continue;
            // Loops are made of chords, so inside and outside may differ from the exact answer
            // close to a border, but only there.
            ASSERT_TRUE(visible.IsNear({x, y}, c_reach)) << x << ", " << y;
          }
      }
    }
}

TEST_F(PreciseLinesTest, CoincidingLinesAreDrawnOnceAndVisibleOnesWin) {
  using enum ExactSolid::EKind;
  const ExactSolid plate{Box, {3, 2, 1}, {}, 0.5};
  // Fills the hole of the plate exactly: it has the same radius, axis and height. The turn about
  // its own axis leaves its shape as it is.
  const ExactSolid pin{
      Cylinder, {0.5, 0, 1}, OlGeMatrix3d::translation({1.5, 1, 0}) * OlGeMatrix3d::rotation(0.1, {0, 0, 1})};
  std::vector<ExactSolid> planks;
  // From above, the first plank shows its whole outline of 10, and the two others 1 + 1 + 2 each
  // where they stick out, 18 in all. Their left edges are hidden, 2 each, while the rest of their
  // long edges runs under visible ones.
  for (int i = 0; i < 3; ++i) planks.push_back({Box, {3, 2, 1}, OlGeMatrix3d::translation({1.0 * i, 0, -2.0 * i})});
  const struct {
    const char* what;
    std::vector<ExactSolid> solids;
    OlGeMatrix3d toEye;
    // Lengths follow from the dimensions: the plate measures 2 * (3 + 2) = 10 around and its hole
    // 2 * pi * 0.5 = pi. From the side it is 3 by 1, so 8 around, and the two walls of the hole
    // add 2 hidden.
    double visible, hidden;
  } cases[] = {
      {"a plate from above", {plate}, {}, 10 + c_pi, 0},
      {"from the side, the rims of its hole lie in its outline", {plate}, c_fromTheSide, 8, 2},
      {"the same body twice", {plate, plate}, c_fromTheSide, 8, 2},
      {"a pin in the hole, from above", {plate, pin}, {}, 10 + c_pi, 0},
      {"and from the side", {pin, plate}, c_fromTheSide, 8, 2},
      {"a pin alone", {pin}, c_fromTheSide, 4, 0},
      {"a ball", {{Sphere, {1, 0, 0}}}, ExactDirections()[13], 2 * c_pi, 0},
      {"planks that lie shifted behind each other", planks, OlGeMatrix3d::rotation(0.3, OlGeVector3d::kZAxis), 18, 4},
  };
  for (const auto& [what, solids, toEye, visible, hidden] : cases) {
    const PreciseLines found = Find(solids, toEye);
    EXPECT_NEAR(LengthOf(found, false), visible, 0.02) << what;
    EXPECT_NEAR(LengthOf(found, true), hidden, 0.02) << what;
  }
}

// Each lies within reach of the next, as laminations and fins do on a small scale.
TEST_F(PreciseLinesTest, ThinSheetsHaveAnOutlineAtBothEndsInFewLines) {
  constexpr int c_count = 300;
  const struct {
    const char* what;
    OlGeVector3d size;
    OlGeVector3d step;
  } cases[] = {
      {"side by side", {0.0025, 2, 1}, {0.0025, 0, 0}},
      {"behind each other, shifted along an edge by far less than a line is wide", {2, 2, 0.05}, {0.0005, 0, -0.05}},
      {"shifted across both edges", {2, 2, 0.05}, {0.002, 0.003, -0.05}},
  };
  for (const auto& [what, size, step] : cases) {
    SCOPED_TRACE(what);
    const MIxBODY sheet = mix::make_box(document.Partition(), size);
    std::vector<PreciseLines::Body> sheets;
    // The same body is seen in 300 places, so only the matrices differ.
    for (int i = 0; i < c_count; ++i) sheets.push_back({sheet, OlGeMatrix3d::translation(step * i)});
    const PreciseLines found(sheets, {.tolerance = c_tolerance});
    const Ink visible = InkOf(found, [](const Line& line) { return !line.isHidden; });
    // The far end is 299 steps away, not 300: side by side, the last sheet starts at 0.7475 and
    // ends at 0.75.
    const OlGeVector3d toLast = step * (c_count - 1);
    EXPECT_TRUE(visible.IsNear({0, size.y / 2}, c_reach));
    EXPECT_TRUE(visible.IsNear({size.x + toLast.x, size.y / 2 + toLast.y}, c_reach));
    // Just beside the far corner, on the edge along x. If lines gave way to their neighbours one
    // after another, the end of the stack could lose this edge.
    EXPECT_TRUE(visible.IsNear({size.x + toLast.x - c_tolerance, size.y + toLast.y}, c_reach));
    // A box has twelve edges, so 3600 lines would mean that nothing was merged or left out.
    EXPECT_LT(found.lines.size(), 12u * c_count);
  }
}

TEST_F(PreciseLinesTest, AnEdgeIsOneLineThatKnowsItsEdge) {
  const MIxBODY pin = mix::make_cone(document.Partition(), 1, 1, 2);
  const PreciseLines found = Find({pin, OlGeMatrix3d::rotation(-1, OlGeVector3d::kXAxis)});

  // The upper rim, both halves of the lower one, two silhouettes.
  ASSERT_EQ(found.lines.size(), 5u);
  for (const Line& line : found.lines) {
    // The line holds a reference to its entity, which is resolved in the partition where the pin
    // was made. A rim must lead to its circular edge, and a silhouette to the cylindrical face
    // that it belongs to.
    const MIxENTITY entity = MIxDualCurrency(MIxDualCurrency::c_anyType, line.entity).Activate(document.Partition());
    EXPECT_TRUE(line.kind == Line::Edge ? mix::is_CircularEdge(entity) : mix::is_CylindricalFace(entity));
    // A silhouette of a cylinder is straight and needs just its two ends, while a rim needs more
    // points to look round.
    EXPECT_EQ(line.points.size() == 2, line.kind == Line::Silhouette);
  }
  // The pin's upper end leans towards the eye, so only the far half of the lower rim is hidden.
  // Without hidden lines four of the five remain.
  EXPECT_EQ(std::ranges::count_if(found.lines, &Line::isHidden), 1);
  EXPECT_EQ(Find({pin, OlGeMatrix3d::rotation(-1, OlGeVector3d::kXAxis)}, {.keepsHidden = false}).lines.size(), 4u);
}

TEST_F(PreciseLinesTest, AMirroredBodyIsNotInsideOut) {
  const MIxBODY bracket = MakeBody(document.Partition(), Bracket{});  // which is symmetric in x
  const OlGeMatrix3d toEye = ExactDirections()[12], mirror = OlGeMatrix3d::mirroring({{}, OlGeVector3d::kXAxis});
  for (const std::optional<double> cutAt : {std::optional<double>(), std::optional(0.5)}) {
    // The mirror applies first, in the body's own coordinates, and gives the same shape again. But
    // it reverses the sense of the faces, and if front and back were mistaken for each other,
    // visible and hidden lengths would change.
    const PreciseLines plain = Find({bracket, toEye}, {.cutAt = cutAt}),
                       mirrored = Find({bracket, toEye * mirror}, {.cutAt = cutAt});
    for (const bool hidden : {false, true}) EXPECT_NEAR(LengthOf(mirrored, hidden), LengthOf(plain, hidden), 0.1);
    EXPECT_EQ(mirrored.cutFaces.size(), plain.cutFaces.size());
  }
}

TEST_F(PreciseLinesTest, WhatASectionLeavesOfABody) {
  const MIxBODY box = mix::make_box(document.Partition(), {3, 2, 1});
  // The box reaches from z = 0 to 1. Cut at 0.5 it keeps its outline of 10 and gains a face of 3 *
  // 2 = 6. A plane that only touches the near face leaves the box without a cut area, and one at
  // the far face leaves nothing. A body with isCut off stays whole, yet vanishes too once it lies
  // entirely before the plane.
  const struct {
    const char* what;
    double cutAt;
    bool isCut;
    double visible, area;
  } cases[] = {
      {"through it", 0.5, true, 10, 6},     {"in its near face", 1, true, 10, 0}, {"in its far face", 0, true, 0, 0},
      {"in front of it", 2, true, 10, 0},   {"behind it", -1, true, 0, 0},        {"left whole", 0.5, false, 10, 0},
      {"whole, behind it", 0, false, 0, 0},
  };
  for (const auto& [what, cutAt, isCut, visible, area] : cases) {
    const PreciseLines found = Find({box, {}, isCut}, {.cutAt = cutAt});
    EXPECT_NEAR(LengthOf(found, false), visible, 1e-3) << what;
    EXPECT_NEAR(found.cutFaces.empty() ? 0 : MIxAreaOf(found.cutFaces[0].loops[0]), area, 1e-6) << what;
  }
}

// The screw is wider than the core of its tapped hole. Before its axis it ends for the eye where the cut meets it, and
// behind that it hides more than the cut goes through.
TEST_F(PreciseLinesTest, AWholeScrewHasItsOutlineWhereverItIsCut) {
  constexpr double c_radius = 0.5, c_length = 2;
  const MIxBODY screw = mix::make_cone(document.Partition(), c_radius, c_radius, c_length);
  for (const double hole : {0.425, 0.7})
    for (const double cutAt : {-0.45, -0.1, 0.0, 0.00001, 0.001, 0.1, 0.3}) {
      SCOPED_TRACE(testing::Message() << "a hole of " << hole << ", cut at " << cutAt);
      const MIxExtrusion block{
          .outline = {{-2, -2}, {2, -2}, {2, 2}, {-2, 2}}, .height = c_length, .holes = {{{0, 0}, hole}}};
      const PreciseLines::Body bodies[] = {{mix::make_extrusion(document.Partition(), block), c_fromTheSide},
                                           {screw, c_fromTheSide, false}};
      const PreciseLines found(bodies, {.tolerance = c_tolerance, .cutAt = cutAt});
      const Ink visible = InkOf(found, [](const Line& line) { return !line.isHidden; });
      // Half the width of the screw at the depth of the cut: for 0.3 it is sqrt(0.25 - 0.09) =
      // 0.4. With the cut behind the axis, the widest part stands before it and the full 0.5
      // counts.
      const double cut = std::sqrt(c_radius * c_radius - cutAt * cutAt), before = cutAt > 0 ? cut : c_radius;
      // In the wider hole no material of the block reaches the screw, so its full width shows at
      // every cut.
      const double seen = hole > c_radius ? c_radius : before;
      for (double y = 0.1; y < c_length; y += 0.1) {
        EXPECT_TRUE(visible.IsNear({-seen, y}, c_reach) && visible.IsNear({seen, y}, c_reach)) << y;
        // A line where the cut meets the screw is wrong unless it falls together with the outline.
        // Cut at -0.1 that is 0.4899 against 0.5, which is more than a reach, so nothing may be
        // drawn there.
        EXPECT_EQ(visible.IsNear({cut, y}, c_reach), seen - cut < c_reach) << y;
      }
      ASSERT_EQ(found.wholeFaces.size(), 1u);
      // The outline that covers the block is a rectangle, whatever the hole: for a cut at 0.3 it
      // has 2 * 0.4 * 2 = 1.6.
      EXPECT_NEAR(MIxAreaOf(found.wholeFaces[0].loops[0]), 2 * before * c_length, 0.02);
    }
}

// Each tooth has edges of its own, which are shorter than a dash.
TEST_F(PreciseLinesTest, HiddenGearsHaveFewLinesThatRunOnFromToothToTooth) {
  const SpurGear gear;
  // One box lies above the gear and the other before it as seen from the side, so the gear is
  // hidden in both views.
  const PreciseLines::Body bodies[] = {{MakeBody(document.Partition(), gear)},
                                       {mix::make_box(document.Partition(), {9, 9, 9}, At(-4.5, -4.5, 5))},
                                       {mix::make_box(document.Partition(), {9, 1, 9}, At(-4.5, -5, -4))}};
  const auto hiddenFrom = [&](const OlGeMatrix3d& toEye) {
    std::vector<PreciseLines::Body> seen(std::begin(bodies), std::end(bodies));
    for (PreciseLines::Body& body : seen) body.toEye = toEye;
    std::vector<Line> lines = PreciseLines(seen, {.tolerance = c_tolerance, .shortLine = 0.4}).lines;
    // Only the gear, body 0, is of interest; the boxes have hidden edges as well.
    std::erase_if(lines, [](const Line& line) { return !line.isHidden || line.body != 0; });
    return lines;
  };
  EXPECT_EQ(hiddenFrom({}).size(), 1u + 1 + gear.holeCount) << "its outline, bore and holes";

  const std::vector<Line> fromTheSide = hiddenFrom(c_fromTheSide);
  for (const double end : {0.0, gear.width}) {
    const auto isLevelThere = [&](const Line& line) {
      // All points must be level, so an upright line that merely ends at this height does not
      // count. One line for each end face means that the edges of the teeth were joined.
      return std::ranges::all_of(line.points, [&](const OlGePoint2d& p) { return std::abs(p.y - end) < c_reach; });
    };
    EXPECT_EQ(std::ranges::count_if(fromTheSide, isLevelThere), 1) << end;
  }
}

// A tube open at both ends, cut along its axis and across.
TEST_F(PreciseLinesTest, AShellIsCutInALineAndHasNoInside) {
  const OlGePoint2d profile[] = {{2, 0}, {2, 3}, {2, 6}};
  const MIxBODY tube = MakeTurnedShell(document.Partition(), profile, {});
  const BBox box = mix::get_entity_box(tube);
  const struct {
    OlGeMatrix3d toEye;
    double cutAt, length;
  } cases[] = {{c_fromTheSide, 0, 2 * (box.max.z - box.min.z)}, {{}, 3, c_pi * (box.max.x - box.min.x)}};
  // Along the axis the cut leaves two straight lines as long as the tube, and across it a circle
  // of pi times the diameter. Both are taken from the body's box.
  for (const auto& [toEye, cutAt, length] : cases) {
    const PreciseLines found = Find({tube, toEye}, {.cutAt = cutAt});
    EXPECT_TRUE(found.cutFaces.empty());
    double cut = 0;
    for (const Line& line : found.lines)
      for (std::size_t i = 1; i < line.points.size() && line.kind == Line::CutBorder; ++i)
        cut += std::hypot(line.points[i].x - line.points[i - 1].x, line.points[i].y - line.points[i - 1].y);
    EXPECT_NEAR(cut, length, 0.02 * length);
  }
}

TEST_F(PreciseLinesTest, ASmoothBodyShowsOnlyItsOutline) {
  const OlGePoint3d cage[] = {{-1, -1, -1}, {1, -1, -1}, {1, 1, -1}, {-1, 1, -1},
                              {-1, -1, 1},  {1, -1, 1},  {1, 1, 1},  {-1, 1, 1}};
  // The corners of each face run counterclockwise as seen from outside.
  const std::uint32_t quads[] = {3, 2, 1, 0, 4, 5, 6, 7, 0, 1, 5, 4, 1, 2, 6, 5, 2, 3, 7, 6, 3, 0, 4, 7};
  const PreciseLines found = Find({mix::make_quads(document.Partition(), cage, quads), ExactDirections()[12]});
  ASSERT_FALSE(found.lines.empty());
  // A line between two faces of the cage would cross the middle of the picture, whereas the
  // outline stays away from it.
  for (const Line& line : found.lines)
    for (const OlGePoint2d& point : line.points) ASSERT_GT(std::hypot(point.x, point.y), 0.8);
}

TEST_F(PreciseLinesTest, GlassHidesNothingBehindIt) {
  const MIxBODY cube = mix::make_box(document.Partition(), {1, 1, 1}),
                pane = mix::make_box(document.Partition(), {3, 3, 1});
  for (const bool isClear : {false, true}) {
    // The cube lies entirely under the pane and is a square of 4 around. Through glass it adds to
    // the pane's 12, which makes 16; otherwise it is hidden.
    const PreciseLines::Body bodies[] = {{cube, OlGeMatrix3d::translation({1, 1, -5})},
                                         {.body = pane, .isClear = isClear}};
    const PreciseLines found(bodies, {.tolerance = c_tolerance});
    EXPECT_NEAR(LengthOf(found, false), isClear ? 16 : 12, 1e-3);
    EXPECT_NEAR(LengthOf(found, true), isClear ? 0 : 4, 1e-3);
  }
}

// Of a sheet, and of what a section leaves of a block.
TEST_F(PreciseLinesTest, AFlatFaceHidesWhatLiesRightUnderIt) {
  // Less than the tolerance, so the cube's upper edges are nearer to the covering face than lines
  // may be off, and must still count as hidden. The cut lies above the cube and leaves it whole.
  constexpr double c_thickness = c_tolerance / 2;
  const MIxBODY cube = mix::make_box(document.Partition(), {1, 1, 1});
  for (const bool isCut : {false, true}) {
    const MIxBODY cover = mix::make_box(document.Partition(), {3, 3, isCut ? 1 : c_thickness});
    const PreciseLines::Body bodies[] = {{cube, OlGeMatrix3d::translation({1, 1, -1})}, {cover}};
    const PreciseLines found(bodies,
                             {.tolerance = c_tolerance, .cutAt = isCut ? std::optional(c_thickness) : std::nullopt});
    EXPECT_NEAR(LengthOf(found, false), 12, 1e-3) << isCut;
    EXPECT_NEAR(LengthOf(found, true), 4, 1e-3) << isCut;
  }
}

TEST_F(PreciseLinesTest, NoBodiesNoLines) {
  EXPECT_TRUE(PreciseLines({}, {}).lines.empty());
  // A null body is passed over even when there is a section to make.
  EXPECT_TRUE(Find({MIxBODY()}, {.cutAt = 0}).lines.empty());
}

}  // namespace
