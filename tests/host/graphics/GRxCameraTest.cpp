/*
 * Checks the camera's matrices, rays and fitting for both kinds of projection. RandomCamera builds
 * views over seven orders of magnitude, and the tests send points from eye or world space to the
 * cube from -1 to 1 and back. Limits are mostly relative to the distances involved, since a fixed
 * one would be too strict for a plant or too loose for a screw.
 */
#include "host/geometry/BBox.h"
#include "host/graphics/values/GRxCamera.h"
#include "host/platform/CRect.h"

#include <gtest/gtest.h>

#include <random>

namespace {

// Every Dice starts from the same seed, so each test sees the same series of cameras on each run.
class Dice {
 public:
  double Number(double from, double to) { return std::uniform_real_distribution(from, to)(m_source); }
  OlGePoint3d Point(double reach) { return {Number(-reach, reach), Number(-reach, reach), Number(-reach, reach)}; }

 private:
  std::mt19937 m_source{7};
};

GRxWorldCamera RandomCamera(Dice& dice, std::int32_t projection) {
  const double size = std::pow(10, dice.Number(-2, 5));  // from a screw to a plant
  const OlGePoint3d target = dice.Point(10 * size);
  const OlGeVector3d back = dice.Point(1).asVector().normalize() * (size * dice.Number(1, 30));
  // The four borders of the window are drawn separately, so the view direction usually does not
  // pass through its middle.
  const double left = -size * dice.Number(0.2, 1), bottom = -size * dice.Number(0.2, 1);

  GRxWorldCamera camera(2, 2);
  camera.SetProjectionType(projection);
  camera.SetPositionTargetUpVector(target + back, target, dice.Point(1).asVector());
  camera.SetFieldOfView(left, size * dice.Number(0.2, 1), bottom, size * dice.Number(0.2, 1));
  // The distance follows from position and target, so it can be read only after they are set.
  const double distance = camera.GetDistance();
  // The eye looks along -z, so both limits are negative. With a size of 1 and a distance of 10
  // they are -1 and -13, which keeps the target between them.
  camera.SetDepthLimits(-0.1 * distance, -distance - 3 * size);
  return camera;
}

class GRxCameraTest : public testing::TestWithParam<std::int32_t> {};

TEST_P(GRxCameraTest, WindowAndDepthLimitsBecomeTheCube) {
  Dice dice;
  for (int round = 0; round < 200; ++round) {
    const GRxWorldCamera camera = RandomCamera(dice, GetParam());
    double left, right, bottom, top, nearZ, farZ;
    camera.GetFieldOfView(left, right, bottom, top);
    camera.GetDepthLimits(nearZ, farZ);
    const OlGeMatrix3d eyeToCube = camera.GetProjectionMatrix();

    // The window is measured at the distance of the target. In perspective, the same x and y at
    // another depth would not land on the corner of the cube.
    const OlGePoint3d corner = eyeToCube * OlGePoint3d(right, top, -camera.GetDistance());
    EXPECT_NEAR(corner.x, 1, 1e-9);
    EXPECT_NEAR(corner.y, 1, 1e-9);
    const OlGePoint3d opposite = eyeToCube * OlGePoint3d(left, bottom, -camera.GetDistance());
    EXPECT_NEAR(opposite.x, -1, 1e-9);
    EXPECT_NEAR(opposite.y, -1, 1e-9);
    EXPECT_NEAR((eyeToCube * OlGePoint3d(0, 0, nearZ)).z, -1, 1e-9);
    EXPECT_NEAR((eyeToCube * OlGePoint3d(0, 0, farZ)).z, 1, 1e-9);

    // In eye space the target lies straight ahead on the z axis, even with an off-centre window.
    const OlGePoint3d target = camera.GetViewingMatrix() * camera.GetTarget();
    EXPECT_NEAR(target.z, -camera.GetDistance(), 1e-9 * camera.GetDistance());
    EXPECT_NEAR(std::hypot(target.x, target.y), 0, 1e-9 * camera.GetDistance());
  }
}

TEST_P(GRxCameraTest, MapsThereAndBackToFarLessThanAPixel) {
  // The cube is 2 wide, so a pixel of 4000 is 0.0005 and a thousandth of it 5e-7.
  constexpr double c_pixels = 4000, c_allowed = 1e-3;
  Dice dice;
  for (int round = 0; round < 1000; ++round) {
    const GRxWorldCamera camera = RandomCamera(dice, GetParam());
    const OlGeMatrix3d worldToCube = camera.GetProjectionMatrix() * camera.GetViewingMatrix();
    const OlGePoint3d shown = dice.Point(1);
    const OlGePoint3d world = worldToCube.inverse() * shown;
    const OlGePoint3d again = worldToCube * world;
    EXPECT_NEAR(again.x, shown.x, c_allowed * 2 / c_pixels);
    EXPECT_NEAR(again.y, shown.y, c_allowed * 2 / c_pixels);
    EXPECT_NEAR(again.z, shown.z, 1e-6);

    const OlGePoint3d eye = camera.GetViewingMatrix() * world;
    // The error may grow with the coordinates on both sides, as their rounding does.
    EXPECT_LT(camera.ToWorld(eye).distanceTo(world), 1e-9 * (1 + world.asVector().length() + eye.asVector().length()));
  }
}

TEST_P(GRxCameraTest, TheRayThroughAPixelMeetsWhatIsDrawnThere) {
  Dice dice;
  const CRect viewport(100, 50, 500, 350);
  for (int i = 0; i < 50; ++i) {
    const GRxWorldCamera camera = RandomCamera(dice, GetParam());
    const OlGePoint3d inCube = dice.Point(1);
    const OlGePoint3d seen = (camera.GetProjectionMatrix() * camera.GetViewingMatrix()).inverse() * inCube;
    // The viewport is 400 by 300 with its middle at (300, 200), and its y runs downwards. The
    // cube's (0.5, 0.5) is thus pixel (400, 125).
    const auto [origin, direction] = camera.GetRayThrough(300 + 200 * inCube.x, 200 - 150 * inCube.y, viewport);
    const double way = seen.distanceTo(origin);
    // Going the measured distance along the ray reaches the point only if the direction has length
    // 1 and leads away from the eye's side.
    EXPECT_LT(seen.distanceTo(origin + direction * way), 1e-11 * way);
  }
}

TEST_P(GRxCameraTest, FitShowsTheWholeBoxAndFillsThePicture) {
  const BBox box({10, 20, 30}, {14, 21, 38});
  const OlGePoint3d eyes[] = {{3, -4, 3}, {0, 0, 1}, {0, 0, -5}, {1, 0, 0}, {-2, 3, 0.1}};
  for (const OlGePoint3d& eye : eyes) {
    for (double aspect : {0.5, 4.0 / 3}) {
      GRxWorldCamera camera(2, 2);
      camera.SetProjectionType(GetParam());
      // For the eyes on the z axis the up vector gives no sideways direction, and the camera has
      // to choose one.
      camera.SetPositionTargetUpVector(eye, {}, {0, 0, 1});  // sometimes along the view
      const OlGeVector3d direction = camera.GetViewDirection();
      camera.Fit(box, aspect);
      // Fitting may move the camera but must not turn it at all, hence the exact comparison.
      EXPECT_EQ(camera.GetViewDirection(), direction);

      double left, right, bottom, top;
      camera.GetFieldOfView(left, right, bottom, top);
      EXPECT_NEAR((right - left) / (top - bottom), aspect, 1e-9);

      const BBox shown = box.TransformedBy(camera.GetProjectionMatrix() * camera.GetViewingMatrix());
      // All six sides of the box, depth included, stay within the cube. The next check leaves out
      // depth and wants at least one side to come within a tenth of the picture's edge.
      EXPECT_LE(std::max({-shown.min.x, -shown.min.y, -shown.min.z, shown.max.x, shown.max.y, shown.max.z}), 1);
      EXPECT_GT(std::max({-shown.min.x, -shown.min.y, shown.max.x, shown.max.y}), 0.9);
    }
  }
}

// Runs every TEST_P above once for each projection type.
INSTANTIATE_TEST_SUITE_P(BothProjections, GRxCameraTest, testing::Values(GRxCamera::Parallel, GRxCamera::Perspective));

}  // namespace
