/*
 * Checks how finely a body has to be faceted for a given camera, and whether a body is in view at
 * all. The fixture sets up one simple camera, so that the expected numbers can be worked out by
 * hand. FractionalTolerance is tested for its dependence on the model tolerance, the size of the
 * body, its placement and its distance. ComputeViewRay and RayMeetsBox are used together: the ray
 * is given in the body's own coordinates and then tried against its box.
 */
#include "bodydl/engine/ViewTolerance.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "tests/support/Settings.h"

namespace {

const BBox c_unitCube({-0.5, -0.5, -0.5}, {0.5, 0.5, 0.5});

class ViewToleranceTest : public SettingsTest {
 protected:
  TGxGraphicsContext view;

  // From ten units above the origin, straight down, with a window of 4 by 3.
  void LookDown(GRxCamera::EProjection projection) {
    GRxCamera& camera = view.GetCamera();
    camera.SetPositionTargetUpVector({0, 0, 10}, {}, {0, 1, 0});
    camera.SetFieldOfView(-2, 2, -1.5, 1.5);
    camera.SetDepthLimits(-1, -100);
    camera.SetProjectionType(projection);
    // Each call also resets the model tolerance, so a test that wants another one has to set it
    // afterwards.
    view.SetModelTolerance(0.01);
  }
};

}  // namespace

TEST_F(ViewToleranceTest, FollowsTheViewAndTheBodysSize) {
  LookDown(GRxCamera::Parallel);
  const double diagonal = std::sqrt(3);
  // The tolerance is a fraction of the body's diagonal: half of 0.01 divided by 1.732 is about
  // 0.0029.
  EXPECT_DOUBLE_EQ(FractionalTolerance(view, c_unitCube, {}), 0.5 * 0.01 / diagonal);
  EXPECT_DOUBLE_EQ(FractionalTolerance(view, {}, {}), 0.5 * 0.01) << "a body without extent counts as 1";
  view.SetModelTolerance(1e-9);
  // The lower limit holds for the fraction itself, whatever the diagonal. A magnification of 3
  // divides it by three, from 0.0003 to 0.0001.
  EXPECT_DOUBLE_EQ(FractionalTolerance(view, c_unitCube, {}), 0.5 * 0.0003) << "no finer than makes sense";
  preferences.SetMaxFacetingMagnification(3);
  EXPECT_DOUBLE_EQ(FractionalTolerance(view, c_unitCube, {}), 0.5 * 0.0001);
}

TEST_F(ViewToleranceTest, ABodyIsSeenAsFinelyAsOneOfTheSizeThatItIsPlacedIn) {
  const OlGeMatrix3d turned = OlGeMatrix3d::rotation(1, {1, 2, 3});
  for (const GRxCamera::EProjection projection : {GRxCamera::Parallel, GRxCamera::Perspective}) {
    LookDown(projection);
    for (const double size : {0.2, 1.0, 5.0}) {
      const OlGeMatrix3d larger = OlGeMatrix3d::scaling(size);
      const double wanted = FractionalTolerance(view, c_unitCube.TransformedBy(larger), turned);
      // The same size is given once in the box and once in the placement. The product scales first
      // and turns afterwards, so both describe the same body in the world.
      EXPECT_DOUBLE_EQ(FractionalTolerance(view, c_unitCube, turned * larger), wanted) << size;
    }
  }
  LookDown(GRxCamera::Parallel);
  OlGeMatrix3d wider;
  wider(1, 1) = 3;
  // The largest stretch decides: the turned cube becomes three times as long along y, so the
  // fraction falls to a third although the other axes keep their size.
  EXPECT_NEAR(FractionalTolerance(view, c_unitCube, wider * turned), FractionalTolerance(view, c_unitCube, {}) / 3,
              1e-12);
}

TEST_F(ViewToleranceTest, WithPerspectiveFarBodiesMayBeCoarser) {
  const struct {
    double height;  // of the body above the target
    // The eye is 10 above the target, so a body at height -10 is 20 away and gets 20 / 10 = 2, and
    // one at 5 gets 0.5. At 9.9 the same rule would give 0.01, but the factor stops near 0.1, also
    // behind the eye.
    double factor;
  } cases[] = {{0, 1}, {-10, 2}, {5, 0.5}, {9.9, 0.125}, {30, 0.1}};
  for (const auto& c : cases) {
    const OlGeMatrix3d place = OlGeMatrix3d::translation({0, 0, c.height});
    LookDown(GRxCamera::Parallel);
    const double parallel = FractionalTolerance(view, c_unitCube, place);
    LookDown(GRxCamera::Perspective);
    EXPECT_NEAR(FractionalTolerance(view, c_unitCube, place) / parallel, c.factor, 0.03) << c.height;
  }
  // Eye and target coincide, so there is no distance to divide by. The comparison would also fail
  // for a result that is not a number.
  view.GetCamera().SetPositionTargetUpVector({}, {}, {0, 1, 0});
  EXPECT_GT(FractionalTolerance(view, c_unitCube, {}), 0) << "a camera at its target";
}

TEST_F(ViewToleranceTest, ARayStandsForWhatIsInView) {
  const struct {
    const char* what;
    OlGeVector3d place;
    bool isSeenParallel, isSeenInPerspective;
  } cases[] = {
      {"in the middle", {0, 0, 0}, true, true},
      {"in a corner of the window", {1.9, 1.4, 0}, true, true},
      {"beside it", {9, 0, 0}, false, false},
      {"behind the eye", {0, 0, 20}, false, false},
      {"far away, where a perspective view is wide", {6, 0, -40}, false, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    for (const double scale : {1.0, 0.01}) {
      const OlGeMatrix3d place = OlGeMatrix3d::translation(c.place) * OlGeMatrix3d::scaling(scale);
      // The box grows by as much as the placement shrinks it, so both scales show the same body in
      // the world. At 0.01 the box is 100 units wide in its own coordinates.
      const BBox body = c_unitCube.TransformedBy(OlGeMatrix3d::scaling(1 / scale));
      LookDown(GRxCamera::Parallel);
      EXPECT_EQ(RayMeetsBox(ComputeViewRay(view, place), body), c.isSeenParallel);
      LookDown(GRxCamera::Perspective);
      // With perspective only one direction is required: a body in view must be met, but one out
      // of view may be met too.
      EXPECT_TRUE(!c.isSeenInPerspective || RayMeetsBox(ComputeViewRay(view, place), body));
    }
  }
  EXPECT_FALSE(RayMeetsBox(ComputeViewRay(view, {}), {}));

  OlGeMatrix3d flat;  // what is in view stays so, though the first axis becomes longer
  flat(1, 1) = 0.01;
  LookDown(GRxCamera::Parallel);
  // The placement brings 120 to 140 down to 1.2 to 1.4, which is inside the window's half height
  // of 1.5.
  EXPECT_TRUE(RayMeetsBox(ComputeViewRay(view, flat), BBox({-0.5, 120, -0.5}, {0.5, 140, 0.5})));
}
