/*
 * Tests how slicing planes decide about bodies, and some helpers for views and colours. A capper
 * gets one or two planes and a mode, and sorts boxes into those that stay whole, those that are
 * gone and those that are cut. It draws objects accordingly, with planes active while they draw
 * and none afterwards. Two fixed planes through the z axis serve several tests, so the expected
 * results can be read off from the quadrant a box stands in.
 */
#include "host/graphics/targets/GRxDrawTargetStack.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/targets/GRxSliceCapObject.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/graphics/targets/GRxUtil.h"
#include "host/graphics/values/GRxCamera.h"
#include "host/graphics/values/GRxDevice.h"

#include <gtest/gtest.h>

namespace {

// Cut away is what lies left of x = 0 (first plane) and below y = 0 (second).
const OlGePlane c_planes[] = {{{0, 5, 5}, {1, 0, 0}}, {{5, 0, 5}, {0, 1, 0}}};

// A cube with sides of 2 around the given place, so one at 0 is cut by the plane there and one at
// 3 or -3 is clear of it.
BBox At(double x, double y) { return {{x - 1, y - 1, 0}, {x + 1, y + 1, 2}}; }

TEST(GRxSlicerCapper, TestsBoxesAsItsPlanesCut) {
  // Results are 1 for a box that stays whole, -1 for one that is gone and 0 for one that is cut.
  // At (0, -3) the first plane cuts the box, but the second removes it from the quarter; of three
  // quarters a part of it remains. An empty box counts as whole.
  const struct {
    BBox box;
    std::int32_t half, quarterStays, threeQuartersStay;
  } cases[] = {
      {At(3, 3), 1, 1, 1},      {At(-3, 3), -1, -1, 1}, {At(3, -3), 1, -1, 1},
      {At(-3, -3), -1, -1, -1}, {At(0, 3), 0, 0, 1},    {At(0, -3), 0, -1, 0},
      {At(-3, 0), -1, -1, 0},   {At(0, 0), 0, 0, 0},    {BBox(), 1, 1, 1},
  };
  const OlGeMatrix3d moved = OlGeMatrix3d::translation({100, 20, 3}) * OlGeMatrix3d::rotation(1, {1, 2, 3});
  for (const auto& test : cases) {
    // The mode is the index here. Mode 0 has no cut, so whatever is asked stays.
    const std::int32_t expected[] = {1, test.half, test.quarterStays, test.threeQuartersStay};
    for (std::int32_t mode = 0; mode <= 3; ++mode) {
      GRxSlicerCapper1Q1H3Q capper(0);
      capper.SetPlanes(mode, c_planes);
      EXPECT_EQ(capper.TestBox(test.box), expected[mode]) << mode;

      // Boxes stand in the body's own space, wherever the body is.
      OlGePlane world[] = {c_planes[0], c_planes[1]};
      for (OlGePlane& plane : world) plane.transformBy(moved);
      // The planes are moved along with the body, and its matrix is given too, so that the capper
      // can bring them back to the space of the box. The answers must be the same as without
      // moving.
      capper.SetPlanes(mode, world, moved);
      // Copying into the base type drops what the derived class adds, so the answer has to rest on
      // what the base holds.
      EXPECT_EQ(GRxSlicerCapper(capper).TestBox(test.box), expected[mode]) << mode;
    }
  }
}

// Counts how often it is drawn and notes how many planes were active on the target at that moment.
struct CapObject : GRxSliceCapObject {
  explicit CapObject(const BBox& box) : box(box) {}
  void Draw(GRxDrawTarget* target) override {
    ++draws;
    planes = target->GetActiveSlicingPlanes();
  }
  BBox GetBoundingBox() override { return box; }
  bool DrawsCapFaces() override { return true; }

  BBox box;
  int draws = 0;
  std::int32_t planes = 0;
};

TEST(GRxSlicerCapper, DrawsWhatRemainsUnderItsPlanes) {
  GRxDisplay display({0, 0, 100, 100});
  GRxRecordingTarget target(&display);
  GRxDrawTargetStack targets(&target);
  GRxSlicerCapper1Q1H3Q capper;
  capper.SetPlanes(GRxSlicerCapper::QuarterStays, c_planes);

  CapObject cut(At(0, 3)), gone(At(-3, 3)), whole(At(3, 3));
  for (CapObject* object : {&cut, &gone, &whole}) capper.Draw(targets, *object);
  EXPECT_EQ(cut.draws, 1);
  // Both planes are active, although only the first one passes through this box.
  EXPECT_EQ(cut.planes, 2);
  EXPECT_EQ(gone.draws, 0);
  EXPECT_EQ(whole.draws, 1);
  // Drawing has to take its planes off the target again, or whatever is drawn next would be cut as
  // well.
  EXPECT_EQ(target.GetActiveSlicingPlanes(), 0);

  // Caps are wanted just where a plane goes through the body; after the reset there is no plane
  // left to do so.
  EXPECT_TRUE(capper.WantsCaps(cut));
  EXPECT_FALSE(capper.WantsCaps(whole));
  capper.Reset(0);
  EXPECT_FALSE(capper.WantsCaps(cut));
}

// A shaft with a shoulder at x = 0, which is rounded to either side of it, also when it was modelled far away.
TEST(GRxSlicerCapper, TakesAllThatLiesInItsPlaneFromWhatItCuts) {
  for (const double away : {0.0, 1e4}) {
    SCOPED_TRACE(away);
    const double rounding = away ? 4e-4 : 1e-7;
    const auto from = [&](double low, double high) { return BBox({low, away, 0}, {high, away + 2, 2}); };
    // The shoulder keeps what lies right of 0, the end looks the other way and keeps what lies
    // left of 3.
    const OlGePlane shoulder({0, 0, 0}, {1, 0, 0}), end({3, 0, 0}, {-1, 0, 0});
    for (const std::int32_t mode : {GRxSlicerCapper::Half, GRxSlicerCapper::QuarterStays}) {
      GRxSlicerCapper1Q1H3Q capper;
      capper.SetPlanes(mode, std::array{shoulder, end});
      for (const double off : {-rounding, 0.0, rounding}) {
        // A box that merely touches the plane, give or take the rounding, counts as wholly on its
        // side and not as cut.
        EXPECT_EQ(capper.TestBox(from(off, 3)), 1);
        EXPECT_EQ(capper.TestBox(from(-3, off)), -1);
        const BBox shaft = from(-3, 3);
        EXPECT_EQ(capper.TestBox(shaft), 0);
        const GRxSlicerCapper faces = capper.Through(shaft, TGxCut::Body), caps = capper.Through(shaft, TGxCut::Caps);
        // For a body that is cut, the plane moves a little into the part that stays. A face that
        // lies in it, rounded to either side, is thereby cut away. The plane for the caps moves
        // further still.
        EXPECT_LT(faces.GetPlane(0).signedDistanceTo({off, 0, 0}), 0);
        EXPECT_LT(caps.GetPlane(0).signedDistanceTo({off, 0, 0}), faces.GetPlane(0).signedDistanceTo({off, 0, 0}));
        // The other plane must not take the end face of the shaft, which lies in it as well but
        // belongs to the kept side. With Half the second plane plays no part, so nothing is asked
        // of it.
        const double fromEnd = faces.GetPlane(1).signedDistanceTo({3 + off, 0, 0});
        EXPECT_TRUE(mode == GRxSlicerCapper::Half || fromEnd > 0);
      }
    }
  }
}

TEST(GRxUtil, PlanesFollowTheView) {
  GRxDisplay display({0, 0, 100, 100});
  GRxRecordingTarget target(&display);
  for (std::int32_t projection : {GRxCamera::Parallel, GRxCamera::Perspective}) {
    GRxWorldCamera camera(50, 50);  // half a unit a pixel
    camera.SetProjectionType(projection);
    camera.SetPositionTargetUpVector({-100, 0, 0}, {0, 0, 0}, {0, 0, 1});
    camera.SetDepthLimits(-1, -200);
    target.SetCamera(camera);

    // The cut is seen from the side that is cut away.
    target.SetModelingMatrix({});
    // The eye is at x = -100, on the side that is cut away, so it looks onto the cut. A plane with
    // its normal turned round, or a body turned by half a circle, shows it the back.
    EXPECT_TRUE(GRxUtil::_CappingPlaneIsVisible(c_planes[0], &target));
    EXPECT_FALSE(GRxUtil::_CappingPlaneIsVisible({{0, 0, 0}, {-1, 0, 0}}, &target));
    target.SetModelingMatrix(OlGeMatrix3d::rotation(3.1415926, {0, 0, 1}));
    EXPECT_FALSE(GRxUtil::_CappingPlaneIsVisible(c_planes[0], &target));

    OlGePlane plane({0, 0, 0}, {1, 0, 0});
    // The distance is in pixels: one pixel is half a unit here, and the minus sign goes against
    // the normal. Without a target there is no size of a pixel, and the plane stays where it is.
    GRxUtil::OffsetPlane(plane, -1.0, &target);
    EXPECT_NEAR(plane.origin().x, -0.5, 1e-3);
    GRxUtil::OffsetPlane(plane, 7.0, nullptr);
    EXPECT_NEAR(plane.origin().x, -0.5, 1e-3);
  }
}

TEST(GRxUtil, TurnsHuesIntoColours) {
  // Hues are in turns and wrap round: -1/3 is the same as 2/3, blue, and 7/6 the same as 1/6,
  // yellow. Without saturation the lightness alone gives a grey, and a lightness of 0.75 halves
  // the way to white.
  const struct {
    float hue, lightness, saturation;
    GRxColor color;
  } cases[] = {
      {0, 0.5f, 1, {1, 0, 0, 1}},        {1.0f / 3, 0.5f, 1, {0, 1, 0, 1}},       {-1.0f / 3, 0.5f, 1, {0, 0, 1, 1}},
      {7.0f / 6, 0.5f, 1, {1, 1, 0, 1}}, {0.9f, 0.25f, 0, {.25f, .25f, .25f, 1}}, {0.5f, 0.75f, 1, {0.5f, 1, 1, 1}},
  };
  for (const auto& test : cases) {
    GRxColor made(0, 0, 0, 1);
    GRxUtil::HLStoRGB(test.hue, test.lightness, test.saturation, made.red, made.green, made.blue);
    EXPECT_NEAR(made.red, test.color.red, 1e-5) << test.hue;
    EXPECT_NEAR(made.green, test.color.green, 1e-5) << test.hue;
    EXPECT_NEAR(made.blue, test.color.blue, 1e-5) << test.hue;
  }
}

}  // namespace
