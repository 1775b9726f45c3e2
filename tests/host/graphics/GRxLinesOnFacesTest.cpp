#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/graphics/values/GRxLineStyle.h"
#include "tests/support/Colors.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

namespace {

// The eye looks down the z axis from z = 10, on x from -5 to 5, a hundred pixels each.
class GRxLinesOnFacesTest : public testing::Test {
 protected:
  explicit GRxLinesOnFacesTest(GRxSoftwareTarget::EEdges edges = GRxSoftwareTarget::Hard, std::int32_t dotsOfPixel = 1)
      : target(&display, edges, dotsOfPixel) {
    camera.SetProjectionType(GRxCamera::Perspective);
    LookFrom({0, 0, 10}, {0, 0, 0});
  }

  void LookFrom(const OlGePoint3d& eye, const OlGePoint3d& at, const OlGeVector3d& up = OlGeVector3d::kYAxis) {
    camera.SetPositionTargetUpVector(eye, at, up);
    camera.SetFieldOfView(-5, 5, -3, 3);
    camera.SetDepthLimits(-0.05, -2000);
    target.SetCamera(camera);
  }
  void Plate(const std::array<GRxPoint3f, 4>& corners, const GRxColor& color = c_green) {
    const std::uint32_t triangles[] = {0, 1, 2, 0, 2, 3};
    target.SetColor(color);
    target.DrawIndexedMesh(corners, triangles);
  }
  // A pipe along an axis through the origin, or a pin.
  void Pipe(double radius, std::uint32_t sides, const OlGeMatrix3d& place, double from, double to) {
    std::vector<GRxPoint3f> points;
    std::vector<GRxVector3f> normals;
    std::vector<std::uint32_t> triangles;
    for (std::uint32_t i = 0; i <= sides; ++i) {
      const double turn = 2 * std::numbers::pi * i / sides, x = std::cos(turn), y = std::sin(turn);
      for (const double z : {from, to}) {
        points.emplace_back(place * OlGePoint3d(radius * x, radius * y, z));
        normals.emplace_back(place * OlGeVector3d(x, y, 0));
      }
      const std::uint32_t last = 2 * i + 1;
      if (i > 0) triangles.insert(triangles.end(), {last, last - 1, last - 3, last, last - 3, last - 2});
    }
    target.SetColor(c_green);
    target.DrawIndexedMesh(points, triangles, normals);
  }
  static std::vector<GRxPoint3f> Ring(double radius, int sides, double z) {
    std::vector<GRxPoint3f> ring;
    for (int i = 0; i <= sides; ++i) {
      const double turn = 2 * std::numbers::pi * i / sides;
      ring.emplace_back(OlGePoint3d(radius * std::cos(turn), radius * std::sin(turn), z));
    }
    return ring;
  }
  void Line(std::span<const GRxPoint3f> points) {
    target.SetColor(c_black);
    target.DrawLineStrip(points);
  }
  std::int64_t Pixels(std::uint32_t color = 0xff000000) {
    const GRxFrame& picture = target.Picture();
    std::int64_t count = 0;
    for (std::int32_t y = 0; y < picture.height; ++y) {
      const std::uint32_t* const row = &picture.colors[picture.At(0, y)];
      count += std::count(row, row + picture.width, color);
    }
    return count;
  }

  GRxDisplay display{CRect(0, 0, 1000, 600)};
  GRxSoftwareTarget target;
  GRxWorldCamera camera;
};

// In windows and in print.
class GRxLinesOnRoundFacesTest
    : public GRxLinesOnFacesTest,
      public testing::WithParamInterface<std::pair<GRxSoftwareTarget::EEdges, std::int32_t>> {
 protected:
  GRxLinesOnRoundFacesTest() : GRxLinesOnFacesTest(GetParam().first, GetParam().second) {}
};
INSTANTIATE_TEST_SUITE_P(Pictures, GRxLinesOnRoundFacesTest,
                         testing::Values(std::pair(GRxSoftwareTarget::Hard, 1), std::pair(GRxSoftwareTarget::Smooth, 1),
                                         std::pair(GRxSoftwareTarget::Hard, 4)));

// A floor, as the colours of analyses, decals and threads have it.
TEST_F(GRxLinesOnFacesTest, ShowOnAFloorThatRecedesWhateverItsPriority) {
  for (const std::int32_t priority : {0, 1, 3, 8}) {
    const auto seen = [&](bool hasFloor) {
      target.Clear(GRxBuffer::ColorAndDepth);
      target.SetDepthPriority(priority);
      if (hasFloor) Plate({{{-4, -2, 5}, {4, -2, 5}, {4, -2, -30}, {-4, -2, -30}}});
      target.SetDepthPriority(0);
      Line(std::array<GRxPoint3f, 2>{{{-1, -2, 3}, {2, -2, -20}}});
      return Pixels();
    };
    EXPECT_EQ(seen(true), seen(false)) << priority;
  }
}

TEST_F(GRxLinesOnFacesTest, StayHiddenInAPipeThatRunsPastTheEye) {
  const std::array<GRxPoint3f, 2> wire{{{0, -0.9f, 4}, {0, -0.9f, -20}}};
  for (const bool isWireFirst : {true, false}) {
    target.Clear(GRxBuffer::ColorAndDepth);
    if (isWireFirst) Line(wire);
    Pipe(0.3, 12, OlGeMatrix3d::translation({0, -1, 0}), -40, 14);
    if (!isWireFirst) Line(wire);
    EXPECT_EQ(Pixels(), 0) << isWireFirst;
  }
}

// Parts of a car or a ship have the origin of the whole: their points are rounded to some hundredths of a pixel. And a
// deck that one sees nearly edge-on.
TEST_F(GRxLinesOnFacesTest, ShowFarFromTheOriginAndOnPlatesSeenNearlyEdgeOn) {
  const OlGeMatrix3d turn = OlGeMatrix3d::rotation(1.3, OlGeVector3d(1, 0.4, 0.3).normalize());
  for (const double away : {0.0, 300.0, 3000.0})
    for (const double height : {0.02, 0.1, 9.0}) {  // of the eye over the plate
      const OlGeMatrix3d place = OlGeMatrix3d::translation(OlGeVector3d(0.5, -0.7, 0.6) * away) * turn;
      const auto at = [&](double x, double y) { return GRxPoint3f(place * OlGePoint3d(x, y, 0)); };
      LookFrom(place * OlGePoint3d(0, -15, height), place * OlGePoint3d(0, 0, 0), place * OlGeVector3d::kZAxis);
      const auto seen = [&](bool hasPlate) {
        target.Clear(GRxBuffer::ColorAndDepth);
        if (hasPlate) Plate({at(-6, -8), at(7, -8), at(6, 9), at(-7, 9)});
        Line(std::array{at(-3, 0), at(3, 0), at(2.5, 4), at(-2, 3)});
        return Pixels();
      };
      EXPECT_NEAR(seen(true), seen(false), 6) << away << " from the origin, " << height << " above";
    }
}

// In a tunnel of 300 m. Ribs and a scan lie 15 cm behind its wall, which is 2 pixels at the farthest of them.
TEST_F(GRxLinesOnFacesTest, StayHiddenCloselyBehindAWallThatRunsPastTheEye) {
  struct Point {
    GRxPoint3f place;
    std::uint32_t color = 0xff000000;
  };
  for (const double radius : {2.0, 20.0})
    for (const bool isWallFirst : {true, false}) {
      const OlGePoint3d eye(0.3 * radius, -0.2 * radius, 0);
      camera.SetPositionTargetUpVector(eye, eye + OlGeVector3d(0.3, 0, 1), OlGeVector3d::kYAxis);
      camera.SetFieldOfView(-0.5, 0.5, -0.3, 0.3);
      camera.SetDepthLimits(-0.1, -330);
      target.SetCamera(camera);
      target.Clear(GRxBuffer::ColorAndDepth);
      if (isWallFirst) Pipe(radius, 96, {}, -10, 300);
      for (double z = 1; z < 60; ++z) {
        const std::vector<GRxPoint3f> rib = Ring(radius + 0.15, 96, z);
        Line(rib);
        std::vector<Point> scan;
        for (const GRxPoint3f& place : rib) scan.push_back({place});
        target.DrawRawPointCloudBuffer(scan.data(), static_cast<std::uint32_t>(scan.size()), true);
      }
      if (!isWallFirst) Pipe(radius, 96, {}, -10, 300);
      EXPECT_EQ(Pixels(), 0) << radius << isWallFirst;
    }
}

// A window's facets lie up to some pixels within a round thing. This pipe's wall is 4 pixels thick.
TEST_F(GRxLinesOnFacesTest, StayHiddenInAPipeOfCoarseFacets) {
  camera.SetProjectionType(GRxCamera::Parallel);
  for (const double degrees : {8.0, 20.0, 80.0}) {
    const double tilt = degrees * std::numbers::pi / 180;
    LookFrom({40 * std::sin(tilt), 0, 40 * std::cos(tilt)}, {0, 0, 0});
    target.Clear(GRxBuffer::ColorAndDepth);
    Plate({{{-1, -1, 10}, {1, -1, 10}, {1, 1, 10}, {-1, 1, 10}}});  // a lid
    Pipe(1, 16, {}, -10, 10);
    for (double z = -9; z < 9.5; z += 0.5) Line(Ring(0.96, 16, z));
    EXPECT_LT(Pixels(), 20) << degrees;
  }
}

// As a flange stands in a tube whose wall is a little more than a pixel thick.
TEST_P(GRxLinesOnRoundFacesTest, StayHiddenInAPipeOfFineFacetsAndThinWalls) {
  camera.SetProjectionType(GRxCamera::Parallel);
  for (const double height : {0.0, 0.45}) {
    LookFrom({0, -20, 20 * height}, {0, 0, 0}, OlGeVector3d::kZAxis);
    const auto drawn = [&](bool hasRing) {
      target.Clear(GRxBuffer::ColorAndDepth);
      Pipe(2, 200, {}, -2.5, 2.5);
      if (hasRing) Line(Ring(1.988, 200, 0));
      const GRxFrame& picture = target.Picture();
      return std::vector(picture.colors.begin(), picture.colors.end());
    };
    EXPECT_TRUE(drawn(true) == drawn(false)) << height;
  }
}

// What hides those still lets a rim show on the wall of a bore, and wide lines along the outline of a pin.
TEST_F(GRxLinesOnFacesTest, ShowOnRoundFacesAlsoAtTheirOutline) {
  LookFrom({0.6, 0.3, 20}, {0, 0, 12});
  const auto seen = [&](bool hasFaces, std::uint32_t sides, const std::vector<GRxPoint3f>& line) {
    target.Clear(GRxBuffer::ColorAndDepth);
    if (hasFaces) Pipe(1, sides, {}, 0, 12);
    Line(line);
    return Pixels();
  };
  const std::vector<GRxPoint3f> rim = Ring(1, 96, 11);
  EXPECT_GE(seen(true, 18, rim), 0.9 * seen(false, 18, rim));

  camera.SetProjectionType(GRxCamera::Parallel);
  LookFrom({20, 0, 6}, {0, 0, 6}, OlGeVector3d::kZAxis);
  target.SetLineStyle({GRxLineStyle::Solid, 9});
  const std::vector<GRxPoint3f> outline{{0, 1, 4}, {0, 1, 8}};
  EXPECT_EQ(seen(true, 200, outline), seen(false, 200, outline));
}

// The rim of a hole has fewer corners than the pin in it, and runs inside of that.
TEST_F(GRxLinesOnFacesTest, AreWholeAroundAPinAlsoFromNear) {
  std::vector<GRxPoint3f> rim;
  for (int i = 3; i <= 13; ++i) {
    const double turn = std::numbers::pi * (1 + i / 16.0);
    rim.emplace_back(OlGePoint3d(3 * std::cos(turn), 3 * std::sin(turn), 0));
  }
  for (const double away : {40.0, 12.0, 5.0})
    for (const bool isRimFirst : {true, false}) {
      const OlGePoint3d near(0, -3, 0);
      LookFrom(near + OlGeVector3d(0, -0.7, 0.7) * away, near, OlGeVector3d::kZAxis);
      const auto seen = [&](bool hasPin) {
        target.Clear(GRxBuffer::ColorAndDepth);
        if (isRimFirst) Line(rim);
        if (hasPin) Pipe(3, 100, {}, -2, 2);
        if (!isRimFirst) Line(rim);
        return Pixels();
      };
      EXPECT_GE(seen(true), 0.97 * seen(false)) << away << isRimFirst;
    }
}

// A scan is warped, and what stands on it lies a little behind some of its facets.
TEST_F(GRxLinesOnFacesTest, ShowALittleBehindFacetsOfNoPlane) {
  const GRxPoint3f corners[] = {{-4, -2, 0}, {4, -2, 0}, {0, 2, 0}};
  const GRxVector3f normals[] = {{1e-4f, 0, 1}, {0, 1e-4f, 1}, {0, 0, 1}};
  const std::uint32_t triangle[] = {0, 1, 2};
  const auto seen = [&](float pixelsBehind) {
    target.Clear(GRxBuffer::ColorAndDepth);
    target.SetColor(c_green);
    target.DrawIndexedMesh(corners, triangle, normals);
    Line(std::array<GRxPoint3f, 2>{{{-1, -1, -pixelsBehind / 100}, {1, -1, -pixelsBehind / 100}}});
    return Pixels();
  };
  EXPECT_GE(seen(0.3f), 199);
  EXPECT_EQ(seen(3), 0);
}

// As edges of things that touch lie: which one shows must not depend on the size of the window.
TEST_F(GRxLinesOnFacesTest, HideOthersThatWereDrawnBeforeInTheSamePlace) {
  const OlGePoint3d start(-4, -2, 0);
  const OlGeVector3d way(7.7, 3.9, 2.2);
  for (const std::int32_t width : {150, 210, 333})
    for (const auto edges : {GRxSoftwareTarget::Hard, GRxSoftwareTarget::Smooth}) {
      GRxDisplay window(CRect(0, 0, width, width * 3 / 5));
      GRxSoftwareTarget screen(&window, edges, 2);
      screen.SetCamera(camera);
      const auto redPixels = [&](const GRxColor& color, double from, double to) {
        screen.SetColor(color);
        screen.DrawLineStrip(std::array{start + way * from, start + way * to});
        return std::ranges::count_if(screen.Picture().colors,
                                     [](std::uint32_t c) { return (c & 255) > 200 && (c >> 8 & 255) < 60; });
      };
      const std::int64_t before = redPixels(c_red, 0, 1);
      EXPECT_LT(redPixels(c_blue, 0.0137, 0.987), before / 8) << width;
    }
}

// As sketches and work axes lie on edges that are drawn later.
TEST_F(GRxLinesOnFacesTest, ShowOnOthersByADepthPriorityAlsoInSmallWindows) {
  for (const std::int32_t width : {40, 100, 400})
    for (const auto edges : {GRxSoftwareTarget::Hard, GRxSoftwareTarget::Smooth}) {
      GRxDisplay window(CRect(0, 0, width, width * 3 / 5));
      GRxSoftwareTarget screen(&window, edges);
      screen.answers.background = c_white;
      screen.SetCamera(camera);
      screen.Clear(GRxBuffer::ColorAndDepth);
      for (const std::int32_t priority : {1, 0}) {
        screen.SetDepthPriority(priority);
        screen.SetColor(priority > 0 ? c_green : c_black);
        screen.DrawLine({-4, -1, 2}, {4, 1, -3});
      }
      EXPECT_EQ(std::ranges::count(screen.Picture().colors, 0xff000000), 0) << width;
    }
}

// Of a roof one sees the near slope only, and no dots of the far one along the ridge.
TEST_F(GRxLinesOnFacesTest, FarSidesDoNotSparkleAlongOutlines) {
  const GRxPoint3f points[] = {{-5, -2, 0}, {5, -2, 0}, {-5, 0, 2}, {5, 0, 2}, {-5, 2, 0}, {5, 2, 0}};
  const std::uint32_t nearSlopeAndGables[] = {0, 1, 3, 0, 3, 2, 0, 2, 4, 1, 5, 3}, farSlope[] = {2, 3, 5, 2, 5, 4};
  std::int64_t dots = 0;
  for (double angle = -1.2; angle < 1.2; angle += 0.1) {
    LookFrom({10 * std::sin(angle), -10 * std::cos(angle), 3}, {0, 0, 1}, OlGeVector3d::kZAxis);
    target.Clear(GRxBuffer::ColorAndDepth);
    target.SetColor(c_green);
    target.DrawIndexedMesh(points, nearSlopeAndGables);
    target.SetColor(c_red);
    target.DrawIndexedMesh(points, farSlope);
    dots += Pixels(0xff0000ff);
  }
  EXPECT_LT(dots, 20);
}

}  // namespace
