/*
 * Checks whole pictures painted by the software target: what hides what, how see-through faces
 * mix, cuts, clipping, lights, textures, recorded lists, pictures made beside the screen and saved
 * files. The fixture sets up a simple camera; Plate and Draw paint faces, and PixelAt reads a
 * pixel back by its place in the model. Many tests have no expected picture but paint one scene in
 * two ways, such as directly and from lists or on several threads and on one, and ask for equal
 * pixels. State stays on the target until it is changed or a GRxPushedState around it ends.
 */
#include "host/geometry/BBox.h"
#include "host/geometry/OlGeCurve3d.h"
#include "host/graphics/images/GRxImage.h"
#include "host/graphics/images/GRxMarkerStyle.h"
#include "host/graphics/images/GRxTextStyle.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/software/GRxThreads.h"
#include "host/graphics/targets/GRxDrawTargetStack.h"
#include "host/graphics/targets/GRxOffScreen.h"
#include "host/graphics/values/GRxCurveCache.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/platform/Files.h"
#include "host/platform/ImageFile.h"
#include "tests/support/Colors.h"
#include "tests/support/LastThreads.h"

#include <gtest/gtest.h>
#include <sched.h>

#include <array>
#include <cmath>
#include <limits>
#include <numbers>
#include <random>

namespace {

// Compares by the channel that is furthest off and allows about five steps of 255. Opacity is not
// compared.
testing::AssertionResult IsAbout(const GRxColor& color, const GRxColor& expected) {
  const float off = std::max({std::abs(color.red - expected.red), std::abs(color.green - expected.green),
                              std::abs(color.blue - expected.blue)});
  if (off < 0.02f) return testing::AssertionSuccess();
  return testing::AssertionFailure() << color.red << ' ' << color.green << ' ' << color.blue;
}

// A picture of 100 x 100 pixels; the eye looks down the z axis on x and y from -5 to 5, a unit being ten pixels.
class GRxSoftwareTargetTest : public testing::Test {
 protected:
  // The eye stands at z = 10, so the depth limits 0 and -20 show z from 10 down to -10. Changing
  // the camera has no effect on the target until it is set again.
  GRxSoftwareTargetTest() {
    camera.SetPositionTargetUpVector({0, 0, 10}, {0, 0, 0}, OlGeVector3d::kYAxis);
    camera.SetFieldOfView(-5, 5, -5, 5);
    camera.SetDepthLimits(0, -20);
    target.SetCamera(camera);
  }

  // A rectangle across the z axis.
  void Plate(const GRxColor& color, double left, double bottom, double right, double top, double z = 0) {
    // The corners go round anticlockwise as the eye sees them, which Draw needs to split the four
    // into two triangles along a diagonal.
    const auto at = [&](double x, double y) { return GRxPoint3f(OlGePoint3d(x, y, z)); };
    const GRxPoint3f points[] = {at(left, bottom), at(right, bottom), at(right, top), at(left, top)};
    Draw(color, points);
  }
  void Draw(const GRxColor& color, std::span<const GRxPoint3f> fourPoints) {
    const std::uint32_t triangles[] = {0, 1, 2, 0, 2, 3};
    target.SetColor(color);
    // Transparency follows the opacity of the colour and stays as it is afterwards. A test that
    // sets its own colour next has to keep that in mind.
    target.EnableTransparency(color.alpha < 1);
    target.DrawIndexedMesh(fourPoints, triangles);
  }
  // Ten pixels a unit with the origin in the middle and y upwards: (2, -1) is pixel (70, 60). With
  // another camera the arguments are places in the picture and no longer points of the model.
  GRxColor PixelAt(double x, double y) {
    return target.GetPixel(static_cast<std::int32_t>(50 + 10 * x), static_cast<std::int32_t>(50 - 10 * y));
  }

  // The target gets the address of the display, so the display must come first among the members.
  GRxDisplay display{CRect(0, 0, 100, 100)};
  GRxSoftwareTarget target{&display};
  GRxWorldCamera camera;
};

// The twelve edges of a box, each with the two faces it lies between: it shows where one of them is turned to the eye.
TEST_F(GRxSoftwareTargetTest, EdgesShowOnTheirOwnFacesAndNotThroughOthers) {
  for (const std::int32_t projection : {GRxCamera::Parallel, GRxCamera::Perspective}) {
    for (const OlGePoint3d& eye : {OlGePoint3d(3, -4, 3), OlGePoint3d(-5, 3, 4), OlGePoint3d(2, 5, -4)}) {
      camera.SetProjectionType(projection);
      camera.SetPositionTargetUpVector(eye, {0, 0, 0}, OlGeVector3d::kZAxis);
      camera.Fit(BBox({-1, -1, -1}, {1, 1, 1}), 1);
      target.SetCamera(camera);
      target.Clear(GRxBuffer::ColorAndDepth);
      const double corners[2] = {-1, 1};
      // Builds a point from its place along one axis and the places along the next two in cyclic
      // order. For axis 1 the first is z and the second is x, and the same order is needed again
      // where the faces towards the eye are sought.
      const auto point = [&](int axis, double along, double first, double second) {
        double p[3];
        p[axis] = along, p[(axis + 1) % 3] = first, p[(axis + 2) % 3] = second;
        return OlGePoint3d(p[0], p[1], p[2]);
      };
      for (int axis = 0; axis < 3; ++axis) {
        for (const double side : corners) {
          const GRxPoint3f face[] = {GRxPoint3f(point(axis, side, -1, -1)), GRxPoint3f(point(axis, side, 1, -1)),
                                     GRxPoint3f(point(axis, side, 1, 1)), GRxPoint3f(point(axis, side, -1, 1))};
          Draw(c_green, face);
        }
      }
      target.SetColor(c_black);
      for (int axis = 0; axis < 3; ++axis) {
        for (const double first : corners) {
          // All twelve edges are drawn, the hidden ones too, so that the depths alone have to sort
          // them out.
          for (const double second : corners)
            target.DrawLine(point(axis, -1, first, second), point(axis, 1, first, second));
        }
      }
      const OlGePoint3d from = camera.GetPosition();
      const double toEye[3] = {from.x, from.y, from.z};
      const double reach = projection == GRxCamera::Perspective ? 1 : 0;  // a parallel eye is infinitely far
      for (int axis = 0; axis < 3; ++axis) {
        for (const double first : corners) {
          for (const double second : corners) {
            // An edge lies between the faces at `first` and `second`. In perspective a face at
            // distance 1 is seen from beyond its plane, so the eye must be further out than 1; in
            // a parallel view the sign of the direction is enough.
            const bool shows = first * toEye[(axis + 1) % 3] > reach || second * toEye[(axis + 2) % 3] > reach;
            int black = 0;  // of ten places along the edge
            for (double along = -0.9; along < 1; along += 0.2) {
              const OlGePoint2d pixel = target.WorldToDevice(point(axis, along, first, second));
              bool isBlack = false;
              // Looks at nine pixels around the place, since the line may lie in the pixel beside
              // the computed one.
              for (int i = 0; i < 9; ++i) {
                isBlack |= bool(IsAbout(target.GetPixel(int(pixel.x) + i % 3 - 1, int(pixel.y) + i / 3 - 1), c_black));
              }
              black += isBlack;
            }
            // An edge that shows must do so at all ten places. A hidden one may seem black at up
            // to four, where visible edges run close by its ends.
            EXPECT_EQ(black, shows ? 10 : std::min(black, 4))
                << projection << " axis " << axis << ' ' << first << ' ' << second;
          }
        }
      }
    }
  }
}

// Lines on a plate and closely behind it, near to the eye and far away, in a small scene and in a plant.
TEST_F(GRxSoftwareTargetTest, WhatIsHiddenStaysHiddenHoweverDeepTheSceneIs) {
  for (const std::int32_t projection : {GRxCamera::Parallel, GRxCamera::Perspective}) {
    for (const double depth : {500.0, 5000.0, 40000.0}) {
      // The depth limits widen while the scene stays the same, which leaves fewer distinguishable
      // depths for the same distances.
      camera.SetProjectionType(projection);
      camera.SetDepthLimits(-0.5, -depth);
      target.SetCamera(camera);
      for (const double distance : {2.0, 10.0, 400.0}) {
        target.Clear(GRxBuffer::ColorAndDepth);
        // The plate grows with its distance, so that it still fills the middle of the picture in
        // perspective.
        Plate(c_green, -distance, -distance, distance, distance, 10 - distance);
        target.SetColor(c_black);
        // Draws a line the given way behind the plate and tells whether the middle of the picture
        // turned black. What it draws stays there for later calls.
        const auto isSeen = [&](double behind) {
          const double z = 10 - distance - behind;
          target.DrawLine({-distance, 0, z}, {distance, 0, z});
          return bool(IsAbout(PixelAt(0, 0), c_black));
        };
        // The hidden line has to be tried first: once the other one has been painted, the pixel is
        // black for good. The gap grows with the distance, from 0.12 at 2 to 4.1 at 400.
        EXPECT_FALSE(isSeen(0.1 + 0.01 * distance)) << projection << ' ' << depth << ' ' << distance;
        EXPECT_TRUE(isSeen(0)) << projection << ' ' << depth << ' ' << distance;
      }
    }
  }
}

// Two faces in a slanted plane, one of them in thin triangles.
TEST_F(GRxSoftwareTargetTest, OfFacesInOnePlaneTheLaterShowsEverywhere) {
  const auto at = [](double x, double y) { return GRxPoint3f(OlGePoint3d(x, y, 1.9 * x - 1.3 * y)); };
  // The middle of the fan lies off the centre, so its 300 triangles have different shapes and
  // their depths are interpolated from very different corners than those of the plate.
  std::vector<GRxPoint3f> fan{at(0.31, 0.17)};
  std::vector<std::uint32_t> triangles;
  for (std::uint32_t i = 1; i <= 300; ++i) {
    fan.push_back(at(4 * std::cos(i * std::numbers::pi / 150), 4 * std::sin(i * std::numbers::pi / 150)));
    // The last triangle closes the circle: for i = 300 the remainder leads back to point 1.
    triangles.insert(triangles.end(), {0, i, i % 300 + 1});
  }
  const GRxPoint3f plate[] = {at(-5, -5), at(5, -5), at(5, 5), at(-5, 5)};
  for (const double depth : {20.0, 40000.0}) {
    // The plane rises to z = 16 at a corner, above the eye at 10. The near limit is therefore
    // positive, which in a parallel view lets things behind the eye show.
    camera.SetDepthLimits(depth / 2, -depth / 2 - 20);
    target.SetCamera(camera);
    for (const bool fanFirst : {true, false}) {
      target.Clear(GRxBuffer::ColorAndDepth);
      if (!fanFirst) Draw(c_red, plate);
      // Whichever shape comes second is blue, so the whole middle must be blue in both orders. A
      // speck of red means that two depths in the same plane came out differently.
      target.SetColor(fanFirst ? c_red : c_blue);
      target.DrawIndexedMesh(fan, triangles);
      if (fanFirst) Draw(c_blue, plate);
      // These pixels reach 2.5 units to each side, and even their corners lie within the radius 4
      // of the fan.
      for (int x = 25; x < 75; ++x)
        for (int y = 25; y < 75; ++y) ASSERT_TRUE(IsAbout(target.GetPixel(x, y), c_blue)) << x << ' ' << y;
    }
  }
}

// A roof that is seen flatly, and steps that rise to just below it: they face the eye.
TEST_F(GRxSoftwareTargetTest, AThinLayerCoversWhatLiesUnderIt) {
  const auto roofAt = [](double y) { return 2 * y; };
  // A step is level while the roof climbs two units for each one, so it is 0.01 below the roof at
  // its lower edge and 0.61 at its upper one.
  for (double y = -4; y < 4; y += 0.5) Plate(c_red, -4, y, 4, y + 0.3, roofAt(y) - 0.01);
  const GRxPoint3f roof[] = {{-5, -4, -8}, {5, -4, -8}, {5, 4, 8}, {-5, 4, 8}};
  Draw(c_green, roof);
  // The samples are closer together than the steps, so they fall on the steps as well as between
  // them.
  for (double y = -3.95; y < 4; y += 0.1) EXPECT_TRUE(IsAbout(PixelAt(0, y), c_green)) << y;
}

// Some tenths of a pixel apart, seen straight and at a slant.
TEST_F(GRxSoftwareTargetTest, LinesShowOnAFaceAndNotRightBehindIt) {
  for (const std::int32_t projection : {GRxCamera::Parallel, GRxCamera::Perspective}) {
    camera.SetProjectionType(projection);
    target.SetCamera(camera);
    for (const double slope : {0.0, -1.0, 1.5}) {
      // The face and the line share this slanted plane; the last argument shifts a point away from
      // the eye.
      const auto at = [&](double x, double y, double behind) { return OlGePoint3d(x, y, slope * x - behind); };
      const GRxPoint3f face[] = {GRxPoint3f(at(-4, -4, 0)), GRxPoint3f(at(4, -4, 0)), GRxPoint3f(at(4, 4, 0)),
                                 GRxPoint3f(at(-4, 4, 0))};
      for (const std::int32_t priority : {0, 3}) {  // as that of a decal, on which edges lie
        for (const float width : {1.0f, 3.0f}) {
          for (const bool isFaceFirst : {true, false}) {
            // Paints the scene afresh in the chosen order and counts pure black pixels, with or
            // without the face.
            const auto blackPixels = [&](double behind, bool hasFace) {
              target.Clear(GRxBuffer::ColorAndDepth);
              for (const bool isFace : {isFaceFirst, !isFaceFirst}) {
                // The priority is for the face alone. The line keeps 0 and still has to show on a
                // face that was moved forward.
                target.SetDepthPriority(isFace ? priority : 0);
                target.SetLineStyle({GRxLineStyle::Solid, width});
                if (isFace && hasFace) Draw(c_green, face);
                target.SetColor(c_black);
                if (!isFace) target.DrawLine(at(-3, -2, behind), at(3, 2.3, behind));
              }
              return std::ranges::count(target.Picture().colors, 0xff000000u);
            };
            const auto tried = testing::Message() << projection << ' ' << slope << ' ' << priority << ' ' << width
                                                  << (isFaceFirst ? ", the face first" : ", the line first");
            // The count without the face says how many pixels the line has, so none of them may be
            // lost when it lies in the face.
            EXPECT_EQ(blackPixels(0, true), blackPixels(0, false)) << tried;
            // 0.02 units are a fifth of a pixel. So little behind the face nothing of the line may
            // show, but this is not asked of a face with a raised priority.
            EXPECT_TRUE(priority > 0 || blackPixels(0.02, true) == 0) << tried;
          }
        }
      }
    }
  }
}

// A gutter, and a finer line across it: that lies behind the triangles, but for their corners.
TEST_F(GRxSoftwareTargetTest, LinesShowOnRoundFacesHoweverCoarseTheseAre) {
  std::vector<GRxPoint3f> points, arc;
  std::vector<GRxVector3f> normals;
  std::vector<std::uint32_t> triangles;
  for (int angle = -60; angle <= 60; ++angle) {
    // The gutter has the radius 4.5 and opens towards the eye. The arc takes a point every degree,
    // the mesh one every twelve.
    const double turn = angle * std::numbers::pi / 180, x = 4.5 * std::sin(turn), z = -4.5 * std::cos(turn);
    arc.emplace_back(OlGePoint3d(x, 0.04, z));
    // Between two corners the flat triangles lie up to 4.5 * (1 - cos 6°) = 0.025 units above the
    // true curve. The arc follows the curve and so runs that much behind them.
    if (angle % 12) continue;
    for (const double y : {-3, 3}) {
      points.emplace_back(OlGePoint3d(x, y, z));
      normals.emplace_back(OlGeVector3d(-x, 0, -z) / 4.5);
    }
    const auto last = static_cast<std::uint32_t>(points.size() - 1);
    // The two newest points and the two before them make one strip of two triangles. After the
    // first pair there is nothing to join yet.
    if (last > 1) triangles.insert(triangles.end(), {last - 3, last - 1, last, last - 3, last, last - 2});
  }
  for (const bool isLineFirst : {false, true}) {
    target.Clear(GRxBuffer::ColorAndDepth);
    const auto line = [&] { target.SetColor(c_black), target.DrawLineStrip(arc); };
    if (isLineFirst) line();
    target.SetColor(c_green);
    target.DrawIndexedMesh(points, triangles, normals);
    if (!isLineFirst) line();
    // The arc reaches 3.9 units to each side, so these columns are all within it. At y = 0.04 it
    // lies in row 49.
    for (int x = 13; x < 87; ++x) EXPECT_TRUE(IsAbout(target.GetPixel(x, 49), c_black)) << x << isLineFirst;
  }
}

// As depth cameras mark what they have not seen, which mostly begins in the first corner.
TEST_F(GRxSoftwareTargetTest, OfPointsThatAreNoNumbersTheOthersShow) {
  constexpr float c_none = std::numeric_limits<float>::quiet_NaN();
  const GRxPoint3f points[] = {{c_none, c_none, c_none}, {-4, -4, 0}, {4, -4, 0}, {0, 4, 0}};
  // The broken point is in the array but no triangle uses it. It must not spoil anything that is
  // worked out from the points together, such as their extent.
  const std::uint32_t triangle[] = {1, 2, 3};
  target.SetColor(c_red);
  target.DrawIndexedMesh(points, triangle);
  EXPECT_TRUE(IsAbout(PixelAt(0, 0), c_red));
}

// Four see-through plates around the origin; whoever looks sees the nearer over the farther one, in whatever order and
// from whatever list they were drawn.
TEST_F(GRxSoftwareTargetTest, SeeThroughFacesComeFarthestFirstFromEverySide) {
  const GRxColor veils[] = {{1, 0, 0, 0.5f}, {0, 1, 0, 0.5f}, {0, 0, 1, 0.5f}, {1, 1, 0, 0.5f}};
  std::int32_t lists[4];
  for (int i = 0; i < 4; ++i) {
    const double angle = i * M_PI / 2, x = std::cos(angle), y = std::sin(angle);
    // Each plate stands one unit from the origin and square to the direction in which it lies, so
    // from every side one is in front, one behind and two are seen on edge.
    const auto at = [&](double across, double z) { return GRxPoint3f(OlGePoint3d(x - y * across, y + x * across, z)); };
    const GRxPoint3f plate[] = {at(-0.8, -1), at(0.8, -1), at(0.8, 1), at(-0.8, 1)};
    // The colour and the transparency set by Draw are recorded with the plate, as nothing sets
    // them again when the lists are drawn.
    const GRxOpenList list(&target);
    lists[i] = list.Id();
    Draw(veils[i], plate);
  }
  for (int side = 0; side < 4; ++side) {
    const double angle = side * M_PI / 2;
    camera.SetPositionTargetUpVector({10 * std::cos(angle), 10 * std::sin(angle), 0}, {0, 0, 0}, OlGeVector3d::kZAxis);
    target.SetCamera(camera);
    target.Clear(GRxBuffer::ColorAndDepth);
    for (const std::int32_t list : lists) target.DrawList(list);
    const GRxColor &near = veils[side], &far = veils[(side + 2) % 4];
    // First the farther veil over white, then the nearer over that. With red before blue this
    // gives 0.75, 0.25 and 0.5.
    const auto mixed = [](float nearest, float farthest) { return nearest / 2 + (farthest / 2 + 0.5f) / 2; };
    EXPECT_TRUE(
        IsAbout(PixelAt(0, 0), {mixed(near.red, far.red), mixed(near.green, far.green), mixed(near.blue, far.blue), 1}))
        << side;
  }
}

// A floor, a wall that stands on it and a sign that lies on it: whichever triangles they consist of, and whichever
// comes first, but for what lies in one plane.
TEST_F(GRxSoftwareTargetTest, OfSeeThroughFacesEachPixelShowsTheNearerOverTheFarther) {
  struct Face {
    GRxColor color;
    OlGePoint3d corner;
    OlGeVector3d along, across;
  };
  const Face floor{{0, 0, 1, 0.5f}, {-4, -4, 0}, {8, 0, 0}, {0, 8, 0}};
  const Face wall{{1, 0, 0, 0.5f}, {-3, 1, -1}, {6, 0, 0}, {0, 0, 3}};  // and goes through it
  const Face sign{{0, 1, 0, 0.5f}, {-3.5, -3, 0}, {1, 0, 0}, {0, 1, 0}};
  // Splits a face into squares, so the order in which triangles arrive and the places of their
  // middles change while the picture must not.
  const auto draw = [&](const Face& face, int squares) {  // each way
    for (int i = 0; i < squares * squares; ++i) {
      const OlGeVector3d along = face.along / squares, across = face.across / squares;
      const OlGePoint3d at = face.corner + along * (i % squares) + across * (i / squares);
      const GRxPoint3f corners[] = {GRxPoint3f(at), GRxPoint3f(at + along), GRxPoint3f(at + along + across),
                                    GRxPoint3f(at + across)};
      Draw(face.color, corners);
    }
  };
  camera.SetPositionTargetUpVector({0, -10, 10}, {0, 0, 0}, OlGeVector3d::kZAxis);
  target.SetCamera(camera);
  // The eye looks down at 45 degrees, so a point at (x, y, z) is seen at x and (y + z) * s. That
  // is where the sums in the checks come from.
  const double s = std::sqrt(0.5);  // of a height or a depth, as one sees it
  for (const int squares : {1, 5}) {
    // The sign follows the floor in each order, because between faces in one plane the later one
    // counts as the upper.
    for (const std::vector<Face>& faces :
         {std::vector{floor, wall, sign}, std::vector{wall, floor, sign}, std::vector{floor, sign, wall}}) {
      target.Clear(GRxBuffer::ColorAndDepth);
      for (const Face& face : faces) draw(face, squares);
      for (const double x : {-2.8, -0.3, 2.8}) {
        // Above the floor the wall is nearer: blue over white is (0.5, 0.5, 1), and red over that
        // (0.75, 0.25, 0.5). Below the floor the two change places, which gives (0.5, 0.25, 0.75).
        EXPECT_TRUE(IsAbout(PixelAt(x, (1 + 1) * s), {0.75f, 0.25f, 0.5f, 1})) << x;    // the wall over the floor
        EXPECT_TRUE(IsAbout(PixelAt(x, (1 - 0.5) * s), {0.5f, 0.25f, 0.75f, 1})) << x;  // and under it
      }
      EXPECT_TRUE(IsAbout(PixelAt(-3.1, -2.4 * s), {0.25f, 0.75f, 0.5f, 1}));
    }
  }
}

// Pixels in which triangles came in a wrong order are done again. Something that nobody sees makes them so.
TEST_F(GRxSoftwareTargetTest, SeeThroughFacesShadeAlikeWhereTheyAreSorted) {
  const GRxPoint3f points[] = {{-4, -4, 0}, {4, -4, 0}, {4, 4, 0}, {-4, 4, 0}};
  const GRxVector3f normals[] = {{-0.6f, 0, 0.8f}, {0.6f, 0, 0.8f}, {0.6f, 0, 0.8f}, {-0.6f, 0, 0.8f}};
  const std::uint32_t triangles[] = {0, 1, 2, 0, 2, 3};
  std::vector<std::uint32_t> pictures[2];
  for (const bool again : {false, true}) {
    target.Clear(GRxBuffer::ColorAndDepth);
    target.EnableTransparency(true);
    // The number serves as opacity and as height, so the layers already come from the farthest to
    // the nearest.
    for (const float opacity : {0.1f, 0.3f, 0.7f}) {  // in order, with a highlight that is brighter than white
      GRxMaterial polished({0.9f, 0.5f, 0.1f, 1}, c_black, c_black, c_white, 20);
      polished.SetTransparency(opacity);
      target.SetMaterial(polished);
      target.SetModelingMatrix(OlGeMatrix3d::translation({0, 0, opacity}));
      target.DrawIndexedMesh(points, triangles, normals);
    }
    target.SetModelingMatrix({});
    const GRxPoint3f slanted[] = {{-5, -5, -9}, {0, -5, 9}, {0, 5, 9}, {-5, 5, -9}};
    // A face with opacity 0 goes steeply through the layers. It adds no colour but upsets the
    // order of the triangles, so the left half of the picture has to be sorted.
    if (again) Draw({0, 0, 0, 0}, slanted);
    pictures[again] = target.Picture().colors;
  }
  // Equal to the last bit: mixing sorted pixels must round and limit bright highlights just as
  // painting in order does.
  EXPECT_EQ(pictures[0], pictures[1]);
}

// Three hundred plates before a green one, and a red sheet that goes through it all: though its middle lies behind
// them, it is the nearest on the right.
TEST_F(GRxSoftwareTargetTest, OfManySeeThroughFacesTheNearestShow) {
  struct Case {
    float opacity;  // of the plates
    GRxColor left, right;
  };
  // Through invisible plates one sees green over red on the left, and red over green on the right.
  // At an opacity of 0.3 three hundred plates let nothing through, so blue takes the place of
  // green and of what is behind it.
  for (const auto& [opacity, left, right] : {Case{0, {0.5f, 0.75f, 0.25f, 1}, {0.75f, 0.5f, 0.25f, 1}},  // all count
                                             Case{0.3f, c_blue, {0.5f, 0, 0.5f, 1}}}) {  // the farthest are hidden
    target.Clear(GRxBuffer::ColorAndDepth);
    // The sheet rises from z = -9 on the left to 9 on the right. It is at -3.6 where the left
    // pixels are read and at 3.6 where the right ones are, while the plates lie between 0.4 and
    // 0.8.
    const GRxPoint3f slanted[] = {{-5, -5, -9}, {5, -5, 9}, {5, 5, 9}, {-5, 5, -9}};
    Draw({1, 0, 0, 0.5f}, slanted);
    Plate({0, 1, 0, 0.5f}, -5, -5, 5, 5, 0.4);
    for (int i = 0; i < 300; ++i) Plate({0, 0, 1, opacity}, -5, -5, 5, 5, 0.5 + 0.001 * i);
    for (double y = -4.95; y < 5; y += 0.1) {
      ASSERT_TRUE(IsAbout(PixelAt(-2, y), left)) << opacity << ' ' << y;
      ASSERT_TRUE(IsAbout(PixelAt(2, y), right)) << opacity << ' ' << y;
    }
  }
}

TEST_F(GRxSoftwareTargetTest, WhatIsBesideSeeThroughFacesStaysThoughTheyHaveBeenThere) {
  // The first round covers the whole picture with crossing faces, the second just the part left of
  // 1.1. What the target noted about pixels in the first round must be forgotten in the second.
  for (const float right : {5.0f, 1.1f}) {
    target.Clear(GRxBuffer::ColorAndDepth);
    if (right < 5) Plate(c_black, -5, -5, 5, 5, -10);
    const GRxPoint3f slanted[] = {{-5, -5, -9}, {right, -5, 9}, {right, 5, 9}, {-5, 5, -9}};
    Draw({1, 0, 0, 0.5f}, slanted);
    Plate({0, 1, 0, 0.5f}, -5, -5, right, 5, 0.4);
  }
  // To the right of the faces the black plate must be untouched. A trace of red or green there
  // would come from the round before.
  for (double x = 1.15; x < 5; x += 0.1) ASSERT_TRUE(IsAbout(PixelAt(x, 0), c_black)) << x;
}

TEST_F(GRxSoftwareTargetTest, SeeThroughFacesLookTheSameOnSeveralThreadsAndOnOne) {
  // Much larger than the picture of the fixture, so that there is enough to paint for sharing it
  // out.
  GRxDisplay large({0, 0, 1200, 1000});
  GRxSoftwareTarget window(&large);
  window.SetCamera(camera);
  window.EnableTransparency(true);
  const auto picture = [&] {
    window.Clear(GRxBuffer::ColorAndDepth);
    // Tilted by different amounts, the four faces all meet along x = 0, so their order on the left
    // is the reverse of that on the right.
    for (const float slope : {-0.5f, 0.2f, 0.7f, -0.1f}) {  // they cross one another
      const GRxPoint3f fan[] = {{-5, -5, -5 * slope}, {5, -5, 5 * slope}, {5, 5, 5 * slope}, {-5, 5, -5 * slope}};
      window.SetColor({slope, 0.5f - slope, 0.5f, 0.4f});
      window.DrawTriFan(fan);
    }
    return window.Picture().colors;
  };
  const std::vector<std::uint32_t> shared = picture();
  // The limit on threads lasts as long as this object lives, so the first picture has to be made
  // before it.
  const LastThreads none(0);
  EXPECT_EQ(picture(), shared);
}

TEST_F(GRxSoftwareTargetTest, SeeThroughMarksLieOnWhatIsDrawnBehindThemLater) {
  GRxImage picture;  // black, half see-through
  picture.SetSize(1, 1);
  picture.GetPixels()[3] = 128;
  GRxMarkerStyle::Supply(1, picture);
  GRxMarkerStyle markers;
  markers.AddImage(1);
  target.SetMarkerStyle(&markers);
  // The markers and the line lie at z = 1, before the red plate and behind the blue one, though
  // both plates are painted after them.
  for (const double x : {-3, 1}) target.DrawMarker2D({x, 2, 1}, 0);

  target.SetColor({0, 0, 0, 0.5f});
  target.EnableTransparency(true);
  target.SetLineStyle({GRxLineStyle::Solid, 4});
  target.DrawLine({-4, 0, 1}, {4, 0, 1});
  Plate(c_red, -5, -5, 0, 5, 0);
  Plate(c_blue, 0, -5, 5, 5, 8);
  for (const double y : {0, 3}) {
    // Half black over red. Had the marks been mixed with the white background at once, the red
    // plate would either hide them or leave a lighter shade.
    EXPECT_TRUE(IsAbout(PixelAt(-2, y), {0.5f, 0, 0, 1})) << y;
    EXPECT_TRUE(IsAbout(PixelAt(2, y), c_blue)) << y;
  }
}

TEST_F(GRxSoftwareTargetTest, NothingIsDrawnOutsideClipRegionAndViewport) {
  target.SetClipRegion(CRect(20, 0, 40, 100));
  target.EnableClipping(true);
  Plate(c_red, -5, -5, 5, 5);
  // The left border belongs to the region and the right one does not, so columns 20 to 39 are
  // painted.
  EXPECT_TRUE(IsAbout(target.GetPixel(19, 50), c_white));
  EXPECT_TRUE(IsAbout(target.GetPixel(20, 50), c_red));
  EXPECT_TRUE(IsAbout(target.GetPixel(39, 50), c_red));
  EXPECT_TRUE(IsAbout(target.GetPixel(40, 50), c_white));

  target.EnableClipping(false);
  // The view now fills the smaller rectangle, and the plate fills the view, so its corner is the
  // pixel (60, 60).
  target.SetViewport(CRect(60, 60, 100, 100));
  Plate(c_blue, -5, -5, 5, 5);
  EXPECT_TRUE(IsAbout(target.GetPixel(59, 80), c_white));
  EXPECT_TRUE(IsAbout(target.GetPixel(60, 60), c_blue));
}

// Planes through the z axis leave a half, a quarter or three quarters of a plate, in both projections.
TEST_F(GRxSoftwareTargetTest, SlicingPlanesCutAwayTheirNegativeSide) {
  const OlGePlane right({0, 0, 0}, {1, 0, 0}), upper({0, 0, 0}, {0, 1, 0});
  struct {
    std::vector<OlGePlane> planes;
    // Without it, what lies behind any one of the planes is cut away. With it, only what lies
    // behind all of them, which leaves three quarters with two planes.
    bool all;
    bool shows[4];  // upper right, upper left, lower left, lower right
  } const cases[] = {{{right}, false, {true, false, false, true}},
                     {{right, upper}, false, {true, false, false, false}},
                     {{right, upper}, true, {true, true, false, true}}};
  const double places[4][2] = {{2, 2}, {-2, 2}, {-2, -2}, {2, -2}};
  for (const std::int32_t projection : {GRxCamera::Parallel, GRxCamera::Perspective}) {
    camera.SetProjectionType(projection);
    camera.SetDepthLimits(-1, -20);
    for (const auto& [planes, all, shows] : cases) {
      target.Clear(GRxBuffer::ColorAndDepth);
      // Takes the planes off again at the end of each round; they would otherwise add up from case
      // to case.
      const GRxPushedState pushed(&target);
      target.SetCamera(camera);
      target.AddSlicingPlanes(planes, all);
      Plate(c_red, -4, -4, 4, 4);
      for (int i = 0; i < 4; ++i) {
        EXPECT_TRUE(IsAbout(PixelAt(places[i][0], places[i][1]), shows[i] ? c_red : c_white))
            << planes.size() << all << i;
      }
    }
  }
}

TEST_F(GRxSoftwareTargetTest, ListsAreSeenByTheCameraOfTheMomentUnlessTheyHaveTheirOwn) {
  std::int32_t plain, fixed;
  {
    const GRxOpenList list(&target);
    plain = list.Id();
    Plate(c_red, 0, 0, 1, 1);
  }
  {
    const GRxOpenList list(&target);
    fixed = list.Id();
    // The camera is set inside a pushed state, so it is recorded for this plate alone and does not
    // outlast the list.
    const GRxPushedState pushed(&target);
    target.SetCamera(camera);
    Plate(c_blue, -4, -4, -3, -3);
  }
  EXPECT_TRUE(IsAbout(PixelAt(0.5, 0.5), c_white));  // recorded, not drawn

  GRxWorldCamera moved = camera;
  // The camera goes two units to the right, so what it looks at moves two to the left: the red
  // plate from 0.5 to -1.5. The blue one was recorded with a camera and stays at -3.5.
  moved.Dolly({2, 0, 0});
  target.SetCamera(moved);
  target.DrawList(plain);
  target.DrawList(fixed);
  // A number that belongs to no list is passed over. So is that of a deleted one further down.
  target.DrawList(12345);
  target.DrawMovedList(plain, OlGeMatrix3d::translation({0, -2, 0}));
  EXPECT_TRUE(IsAbout(PixelAt(0.5, 0.5), c_white));
  EXPECT_TRUE(IsAbout(PixelAt(-1.5, 0.5), c_red));
  EXPECT_TRUE(IsAbout(PixelAt(-1.5, -1.5), c_red));
  EXPECT_TRUE(IsAbout(PixelAt(-3.5, -3.5), c_blue));

  target.DeleteList(plain);
  target.Clear(GRxBuffer::ColorAndDepth);
  target.DrawList(plain);
  EXPECT_TRUE(IsAbout(PixelAt(-1.5, 0.5), c_white));
}

// Large meshes are painted by several threads, small ones are not: that must not show.
TEST_F(GRxSoftwareTargetTest, AMeshLooksTheSameInOnePieceOnSeveralThreadsAndInMany) {
  constexpr std::uint32_t c_side = 240;
  std::vector<GRxPoint3f> points;
  std::vector<GRxVector3f> normals;
  std::vector<std::uint32_t> triangles;
  for (std::uint32_t i = 0; i < c_side * c_side; ++i) {
    const float x = 12.0f * static_cast<float>(i % c_side) / c_side - 6,
                y = 12.0f * static_cast<float>(i / c_side) / c_side - 6;
    points.emplace_back(x + std::sin(3 * y), y + std::cos(4 * x), std::sin(2 * x + y));  // folds over itself
    normals.emplace_back(std::sin(5 * x), std::sin(3 * y), 1.0f);
    const std::uint32_t next = i + c_side;
    // Points in the last column or the last row begin no square. That leaves 239 * 239 squares of
    // two triangles.
    if (i % c_side + 1 < c_side && next < c_side * c_side)
      triangles.insert(triangles.end(), {i, next, i + 1, i + 1, next, next + 1});
  }
  triangles[300] = 1'000'000;  // belongs to no point: that triangle alone is missing
  const std::span<const std::uint32_t> all(triangles);
  // The colours belong to triangles and not to points, so a piece of the mesh needs the matching
  // piece of the colours.
  std::vector<GRxColor> ofTriangles;
  for (std::size_t i = 0; i < all.size() / 3; ++i)
    ofTriangles.emplace_back(static_cast<float>(i % 7) / 7, static_cast<float>(i % 5) / 5, 1.0f, 1.0f);
  const std::span<const GRxColor> colors(ofTriangles);

  const auto compare = [&](bool areColored, float opacity = 1) {
    SCOPED_TRACE(testing::Message() << areColored << ' ' << opacity);
    target.SetColor({0.7f, 0.5f, 0.3f, opacity});
    target.EnableTransparency(opacity < 1);
    // Counts in triangles, hence the factor 3 for the indices. The points and normals are handed
    // over whole for every piece.
    const auto draw = [&](std::size_t from, std::size_t count) {
      target.DrawIndexedMesh(points, all.subspan(3 * from, 3 * count), normals,
                             areColored ? colors.subspan(from, count) : std::span<const GRxColor>());
    };
    target.Clear(GRxBuffer::ColorAndDepth);
    draw(0, colors.size());
    const std::vector<std::uint32_t> whole = target.Picture().colors;
    target.Clear(GRxBuffer::ColorAndDepth);
    // 115 pieces of up to 1000 triangles in the same order as before. Where the mesh folds over
    // itself at equal depth or is see-through, the order decides, so this would show a difference.
    for (std::size_t i = 0; i < colors.size(); i += 1000) draw(i, std::min<std::size_t>(1000, colors.size() - i));
    EXPECT_EQ(target.Picture().colors, whole);

    // Lives until the end of the lambda, so the next comparison starts with the usual threads
    // again.
    const LastThreads one(1);
    target.Clear(GRxBuffer::ColorAndDepth);
    draw(0, colors.size());
    EXPECT_EQ(target.Picture().colors, whole);
  };
  compare(false);
  compare(true);
  compare(true, 0.4f);
  camera.SetProjectionType(GRxCamera::Perspective);  // with the eye amid the mesh
  // The eye is inside the surface, so many triangles reach behind it and have to be cut before
  // they are painted.
  camera.SetPositionTargetUpVector({0, 0, 0.2}, {1, 0, 0}, OlGeVector3d::kZAxis);
  camera.SetDepthLimits(-0.1, -20);
  target.SetCamera(camera);
  compare(false);
  compare(true);
  compare(true, 0.4f);
}

// As files of scans have them: each facet has corners of its own.
TEST_F(GRxSoftwareTargetTest, AMeshWithManyPointsIsPaintedOnSeveralThreads) {
  if (GRxThreadCount() < 4) GTEST_SKIP() << "needs four cores";
  // Processor time is measured instead of elapsed time, so other programs on the machine disturb
  // the result less.
  const auto secondsOf = [](clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
  };
  GRxDisplay large({0, 0, 1000, 700});
  GRxSoftwareTarget window(&large);
  window.SetCamera(camera);
  constexpr int c_columns = 130;
  std::vector<GRxPoint3f> points;
  std::vector<std::uint32_t> triangles;
  for (int i = 0; i < c_columns * c_columns; ++i) {
    // Six points for each square and none shared between triangles, which makes 101400 points and
    // as many indices.
    for (const auto& [right, up] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 0}, {1, 1}, {0, 1}}) {
      triangles.push_back(static_cast<std::uint32_t>(points.size()));
      const auto at = [](int place) { return 10.0f * static_cast<float>(place) / c_columns - 5; };
      points.push_back({at(i % c_columns + right), at(i / c_columns + up), 0});
    }
  }
  GRxImage image;
  ASSERT_TRUE(image.SetSize(8, 8));
  window.EnableTexture(true, &image, false);
  const std::vector<GRxTexCoord2> coordinates(points.size());
  const double own = secondsOf(CLOCK_THREAD_CPUTIME_ID), all = secondsOf(CLOCK_PROCESS_CPUTIME_ID);
  window.DrawIndexedMesh(points, triangles, {}, {}, coordinates);
  // Waits for what is still to be painted; otherwise part of the work would fall outside the
  // measurement.
  window.Finish();
  // The calling thread may have done no more than 60 percent of the work, so the rest must have
  // run on others. That includes the handling of the points, which outweighs the painting here.
  EXPECT_LT(secondsOf(CLOCK_THREAD_CPUTIME_ID) - own, 0.6 * (secondsOf(CLOCK_PROCESS_CPUTIME_ID) - all));
}

// What waits is painted in bands of rows, on several threads; what is asked for after each piece is not.
TEST_F(GRxSoftwareTargetTest, ManySmallThingsLookTheSameOnSeveralThreadsAndOneByOne) {
  GRxDisplay large({0, 0, 1000, 700});
  for (const auto edges : {GRxSoftwareTarget::Hard, GRxSoftwareTarget::Smooth}) {
    GRxSoftwareTarget window(&large, edges);
    window.SetCamera(camera);
    GRxLineStyle dashed(GRxLineStyle::Custom, 3);
    dashed.SetCustomPattern(2, 0x0f37);
    const GRxLineStyle styles[] = {{GRxLineStyle::Solid, 1}, {GRxLineStyle::Solid, 5}, dashed};
    const GRxTextStyle text({.height = 0.3f});
    const auto picture = [&](bool oneByOne) {
      // Seeded anew for each picture, so both calls draw exactly the same things.
      std::mt19937 random(1);
      const auto at = [&](float reach) { return std::uniform_real_distribution<float>(-reach, reach)(random); };
      window.Clear(GRxBuffer::ColorAndDepth);
      for (int i = 0; i < 3000; ++i) {
        const GRxPoint3f a(at(5), at(5), at(9));
        const GRxPoint3f points[] = {
            a, {a.x + at(1), a.y + at(1), a.z + at(1)}, {a.x + at(1), a.y + at(3), a.z + at(1)}};
        window.SetColor({std::abs(at(1)), std::abs(at(1)), std::abs(at(1)), 1});
        window.SetLineStyle(styles[i % 3]);
        // Pushed after colour and line style were set, it undoes the depth function and the depth
        // writing at the end of each round.
        const GRxPushedState state(&window);
        window.SetDepthFunction(i % 11 == 0 ? GRxDepthFunction::Farther : GRxDepthFunction::NearerOrEqual);
        // Blocks of 500 things take turns in writing depths. Together with the reversed depth
        // function this makes the result depend on the order, which painting in bands has to keep.
        if (i / 500 % 2) window.EnableDepthModify(false);
        if (i % 2) window.DrawTriFan(points);
        else if (i % 50 == 0) window.DrawMarker2D(OlGePoint3d(a), i % 5);
        else if (i % 50 == 2) window.DrawText(OlGePoint3d(a), {1, at(1), 0}, {0, 1, 0}, u"M8", text);
        else window.DrawLineStrip(points);
        // Finishing after each thing leaves no queue that could be shared out among threads.
        if (oneByOne) window.Finish();
      }
      return window.Picture().colors;
    };
    EXPECT_EQ(picture(false), picture(true)) << edges;
  }
}

// Icons, previews, what is lit up under the cursor: starting a thread takes longer than painting all of it.
TEST_F(GRxSoftwareTargetTest, SmallPicturesStartNoThreads) {
  struct Case {
    CRect size;
    GRxSoftwareTarget::EEdges edges;
    int lines;
  };
  // Three ways of being small: a large picture with few lines, a small one with smooth edges, and
  // a middling one with many lines that are tiny.
  for (const auto& [size, edges, lines] :
       {Case{{0, 0, 1920, 1080}, GRxSoftwareTarget::Hard, 10}, Case{{0, 0, 320, 240}, GRxSoftwareTarget::Smooth, 10},
        Case{{0, 0, 640, 480}, GRxSoftwareTarget::Hard, 5000}}) {
    GRxDisplay screen(size);
    GRxSoftwareTarget window(&screen, edges);
    const int left = LastThreads::s_left;
    for (int i = 0; i < lines; ++i)
      window.DrawLine({-1 + 0.2 * i / lines, -1, 0}, {-1 + 10.0 / lines, -1 + 10.0 / lines, 0});
    // Asking for the picture makes the target paint what is waiting; without this the count would
    // be compared too early.
    window.Picture();
    EXPECT_EQ(LastThreads::s_left, left) << lines << " lines, " << size.Width() << " pixels wide";
  }
}

TEST_F(GRxSoftwareTargetTest, AProcessWithOneCorePaintsOnOneThread) {
  // In this style the child is a fresh run of the test program that goes straight to this test, so
  // a count kept from earlier tests cannot reach it.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto countOnOneCore = [] {
    cpu_set_t one;
    CPU_ZERO(&one);
    CPU_SET(sched_getcpu(), &one);
    // Ties the child to the core it is running on. The parent and the tests after this one keep
    // all of theirs.
    sched_setaffinity(0, sizeof one, &one);
    return static_cast<int>(GRxThreadCount());
  };
  // The number of threads travels back as the exit code, so 1 is the expected count and not an
  // error.
  EXPECT_EXIT(std::_Exit(countOnOneCore()), testing::ExitedWithCode(1), "");
}

// Lists skip what is out of sight; that must never show.
TEST_F(GRxSoftwareTargetTest, ListsGiveTheSamePictureAsDrawingDirectly) {
  std::mt19937 random(5);
  const auto number = [&](double low, double high) { return std::uniform_real_distribution(low, high)(random); };
  std::vector<std::array<double, 7>> plates(80);
  for (auto& plate : plates) {
    // Places go up to 7 while the view ends at 5, so some plates are partly or wholly out of
    // sight.
    const double x = number(-7, 7), y = number(-7, 7);
    // In order: left, bottom, right, top, height, the red of the colour and the opacity, which is
    // one half for about a quarter of the plates.
    plate = {x, y, x + number(0, 3), y + number(0, 3), number(-3, 3), number(0, 1), number(0, 4) < 1 ? 0.5 : 1.0};
  }
  const auto draw = [&](const std::array<double, 7>& p) {
    Plate({static_cast<float>(p[5]), 0.5f, 0, static_cast<float>(p[6])}, p[0], p[1], p[2], p[3], p[4]);
    target.SetColor(c_black);
    target.SetLineStyle(GRxLineStyle(GRxLineStyle::Solid, 3));
    // The line runs along the diagonal of the plate at its own height, and being three pixels wide
    // it sticks out at the corners. A box around the bare points would be too small for it.
    target.DrawLine({p[0], p[1], p[4]}, {p[2], p[3], p[4]});
  };
  std::vector<std::int32_t> lists;
  for (const auto& plate : plates) {
    const GRxOpenList list(&target);
    lists.push_back(list.Id());
    draw(plate);
  }
  for (const std::int32_t projection : {GRxCamera::Parallel, GRxCamera::Perspective}) {
    camera.SetProjectionType(projection);
    camera.SetPositionTargetUpVector({2, -3, 8}, {0, 0, 0}, OlGeVector3d::kYAxis);
    camera.SetDepthLimits(-6, -20);
    target.SetCamera(camera);
    target.Clear(GRxBuffer::ColorAndDepth);
    for (const auto& plate : plates) draw(plate);
    // Painted directly, this is what the lists are measured by, and it must be equal to the last
    // bit in both projections.
    const std::vector<std::uint32_t> direct = target.Picture().colors;
    target.Clear(GRxBuffer::ColorAndDepth);
    for (const std::int32_t list : lists) target.DrawList(list);
    EXPECT_EQ(target.Picture().colors, direct) << projection;
  }
}

// Most of them cover no pixel's centre, and together they cover all.
TEST_F(GRxSoftwareTargetTest, ListsOfWhatIsSmallerThanAPixelLeaveNoGaps) {
  constexpr int c_side = 32;
  constexpr double c_size = 1.0 / 16;  // 0.625 pixels
  std::int32_t tile;
  {
    const GRxOpenList list(&target);
    tile = list.Id();
    Plate(c_red, 0, 0, c_size, c_size);
  }
  for (int i = 0; i < c_side * c_side; ++i)
    target.DrawMovedList(tile, OlGeMatrix3d::translation({c_size * (i % c_side), c_size * (i / c_side), 0}));
  // 32 tiles of 0.625 pixels make 20 pixels each way. A tile that is skipped although it covers a
  // pixel's centre leaves a hole, and the count falls below 400.
  EXPECT_EQ(std::ranges::count(target.Picture().colors, 0xff0000ffu), 20 * 20);
}

TEST_F(GRxSoftwareTargetTest, OffScreenPicturesComeToTheirPlace) {
  const BBox box({-1, -1, 0}, {1, 1, 0});
  GRxOffScreen* picture = target.BeginOffScreen(box, CRect(60, 10, 80, 30), c_green, 1);
  ASSERT_NE(picture, nullptr);
  // Between begin and end the target draws into the small picture: the viewport starts at zero and
  // has the size of the rectangle, and the box fills it.
  EXPECT_EQ(target.GetViewport(), CRect(0, 0, 20, 20));
  Plate({1, 0, 0, 0.5f}, -1, 0, 1, 1);  // see-through: must be in the picture before it moves
  target.EndOffScreen(picture);
  // Ending brings back the viewport and the camera from before.
  EXPECT_EQ(target.GetViewport(), CRect(0, 0, 100, 100));
  EXPECT_EQ(target.GetCamera().GetPosition(), camera.GetPosition());
  // The upper half is red at half opacity over the green background, hence equal parts of both.
  // Pixel (80, 30) is the first one outside the rectangle.
  EXPECT_TRUE(IsAbout(target.GetPixel(60, 10), {0.5f, 0.5f, 0, 1}));
  EXPECT_TRUE(IsAbout(target.GetPixel(79, 29), c_green));
  EXPECT_TRUE(IsAbout(target.GetPixel(80, 30), c_white));

  // Kept by the caller; nothing reaches the screen.
  const std::unique_ptr<GRxOffScreen> kept(target.BeginOffScreen(box, CRect(0, 0, 10, 10), c_blue, 1));
  Plate(c_red, -1, -1, 0, 0);
  target.EndOffScreen(nullptr);
  EXPECT_TRUE(IsAbout(target.GetPixel(2, 7), c_white));
  const HBITMAP bitmap = kept->GetDC()->GetCurrentObject(CDC::c_bitmap);
  // Bytes of the bitmap begin with blue, so index 2 is red here and index 0 is blue below.
  EXPECT_EQ(bitmap->Pixel(2, 2)[2], 255);  // the lower left quarter: red
  EXPECT_EQ(bitmap->Pixel(7, 7)[0], 255);

  // A list that is open rests meanwhile, and holds the picture afterwards.
  target.Clear(GRxBuffer::ColorAndDepth);
  std::int32_t recorded;
  {
    const GRxOpenList list(&target);
    recorded = list.Id();
    // The list is still open when the picture is made, so what ends up in it is the finished
    // picture and its place on the screen.
    target.EndOffScreen(target.BeginOffScreen(box, CRect(0, 0, 10, 10), c_blue, 1));
  }
  EXPECT_TRUE(IsAbout(target.GetPixel(5, 5), c_white));
  target.DrawList(recorded);
  EXPECT_TRUE(IsAbout(target.GetPixel(5, 5), c_blue));

  // A failed begin is ended like any other.
  EXPECT_EQ(target.BeginOffScreen(box, CRect(0, 0, 0, 10), c_blue, 1), nullptr);
  // An empty rectangle and one that is too wide both give null. Each of these calls still needs
  // its own end, which is why there are two below.
  EXPECT_EQ(target.BeginOffScreen(box, CRect(0, 0, 20000, 10), c_blue, 1), nullptr);
  target.EndOffScreen(nullptr);
  target.EndOffScreen(nullptr);
  // Shows that the target draws on the screen as usual after the failed attempts.
  Plate(c_red, -5, -5, 5, 5);
  EXPECT_TRUE(IsAbout(PixelAt(0, 0), c_red));
}

// Priorities move things before others within their band of depths, never into another band.
TEST_F(GRxSoftwareTargetTest, PrioritiesStayWithinTheirDepthRange) {
  target.SetDepthRange(0.051, 0.2);
  Plate(c_red, -4, -4, 4, 4, -5);
  target.SetDepthRange(0.21, 1);
  target.SetDepthPriority(100000);
  // Blue is nearer to the eye and has an enormous priority, yet its range begins at 0.21 and that
  // of red ends at 0.2, so red stays in front.
  Plate(c_blue, -4, -4, 4, 4, 5);
  EXPECT_TRUE(IsAbout(PixelAt(0, 0), c_red));

  target.Clear(GRxBuffer::ColorAndDepth);
  target.SetDepthPriority(1);
  // Both plates lie in one plane, where the later would win. One step of priority is enough to
  // keep the earlier one on top.
  Plate(c_red, -4, -4, 4, 4);
  target.SetDepthPriority(0);
  Plate(c_blue, -4, -4, 4, 4);
  EXPECT_TRUE(IsAbout(PixelAt(0, 0), c_red));

  // One without depth comes before all, lines too.
  target.SetColor(c_black);
  target.DrawLine({-3, 0, 5}, {3, 0, 5});
  // A range without any extent puts everything at the very front, before the black line that is
  // nearer to the eye.
  target.SetDepthRange(0, 0);
  target.SetDepthPriority(1);
  Plate(c_green, -4, -4, 4, 4);
  EXPECT_EQ(std::ranges::count(target.Picture().colors, 0xff000000u), 0);
}

// As a highlight covers an edge, however steeply that leads away from the eye.
TEST_F(GRxSoftwareTargetTest, AWideLineBeforeAThinOneCoversIt) {
  for (const OlGePoint3d& end : {OlGePoint3d(4, 1, -19), {1, 4, -19}, {4, 3.9, -1}, {-3, 1.3, -19}}) {
    const OlGePoint3d start(-end.x, -end.y, 9 - 19);
    target.Clear(GRxBuffer::ColorAndDepth);
    target.SetColor(c_black);
    target.SetLineStyle({GRxLineStyle::Solid, 1});
    target.DrawLine(start, end);
    const GRxPushedState state(&target);
    // The wider line takes the same way as the black one and is moved forward by a single step of
    // priority. Along the whole line that step must outweigh the differences in depth that come
    // from the two widths.
    target.SetColor(c_red);
    target.SetLineStyle({GRxLineStyle::Solid, 4});
    target.SetDepthPriority(1);
    target.DrawLine(start, end);
    for (std::int32_t y = 0; y < 100; ++y)
      for (std::int32_t x = 0; x < 100; ++x) ASSERT_FALSE(IsAbout(target.GetPixel(x, y), c_black)) << x << ' ' << y;
  }
}

// Joints are painted once; but a line that comes back before a face has not been painted where it went behind it.
TEST_F(GRxSoftwareTargetTest, ALineThatTurnsBackShowsWhereItWasHiddenOnItsWay) {
  for (const auto edges : {GRxSoftwareTarget::Hard, GRxSoftwareTarget::Smooth}) {
    GRxSoftwareTarget window(&display, edges);
    window.SetCamera(camera);
    window.SetColor(c_blue);
    const GRxPoint3f plate[] = {{-3, -3, 0}, {3, -3, 0}, {3, 3, 0}, {-3, 3, 0}};
    window.DrawTriFan(plate);
    window.SetColor(c_red);
    window.SetLineStyle({GRxLineStyle::Solid, 4});
    // The way there runs below the plate at z = 0 and is hidden by it. The way back rises from -1
    // to 9 and passes the height of the plate at x = 3.2, so it lies before the plate all the way
    // across.
    const GRxPoint3f wayAndBack[] = {{-4, 0, -5}, {4, 0, -1}, {-4, 0, 9}};
    window.DrawLineStrip(wayAndBack);
    // Both ways fall on the same pixels. If the return skipped those already visited, the stretch
    // over the plate would stay blue.
    for (std::int32_t x = 12; x < 88; ++x) ASSERT_TRUE(IsAbout(window.GetPixel(x, 50), c_red)) << edges << ' ' << x;
  }
}

TEST_F(GRxSoftwareTargetTest, FacesThatAreNotShownStillHide) {
  // With 0 no colour is written, but depths still are. The blue plate is therefore missing where
  // the unseen one lies before it.
  target.SetDrawTo(0);
  Plate(c_red, -4, -4, 4, 4, 1);
  target.SetDrawTo(1);
  Plate(c_blue, -5, -5, 5, 5, 0);
  EXPECT_TRUE(IsAbout(PixelAt(0, 0), c_white));
  EXPECT_TRUE(IsAbout(PixelAt(4.5, 0), c_blue));
}

TEST_F(GRxSoftwareTargetTest, HiddenAndVisibleLinesAreToldApart) {
  Plate(c_green, -1, -5, 1, 5, 1);
  const auto draw = [&] { target.DrawLine({-4, 0, 0}, {4, 0, 0}); };
  const GRxColor dim{0.5f, 0.5f, 0.5f, 1};
  {
    // While this object lives, lines show just where something lies before them: over the green
    // strip, not beside it.
    const GRxHiddenLineStrategy hidden(&target);
    target.SetColor(dim);
    draw();
  }
  EXPECT_TRUE(IsAbout(PixelAt(0, 0), dim));
  EXPECT_TRUE(IsAbout(PixelAt(3, 0), c_white));
  {
    // The opposite: the line now appears beside the strip, and the dim part over the strip must
    // stay as it was.
    const GRxVisibleLineStrategy visible(&target);
    target.SetColor(c_black);
    draw();
  }
  EXPECT_TRUE(IsAbout(PixelAt(0, 0), dim));
  EXPECT_TRUE(IsAbout(PixelAt(3, 0), c_black));
  {
    const GRxVisibleLineStrategy visible(&target);
    target.SetLineStyle({GRxLineStyle::Solid, 2});
    // The line is two pixels wide and has its middle half a pixel inside the border at x = 1. The
    // part that sticks out beyond the strip must be left out as well, or hidden edges would show
    // as thin lines along outlines.
    target.DrawLine({0.95, -4, 0}, {0.95, 4, 0});  // half a pixel behind the border
  }
  for (const double x : {0.9, 1.0}) EXPECT_FALSE(IsAbout(PixelAt(x, 3), c_black)) << x;
}

TEST_F(GRxSoftwareTargetTest, SavedDepthsComeBack) {
  const CRect upperHalf(0, 0, 100, 50);
  // Saving and restoring an untouched picture must change nothing for what follows.
  target.Restore(target.Save(GRxBuffer::ColorAndDepth, upperHalf), GRxBuffer::ColorAndDepth);
  Plate(c_red, -4, -4, 4, 4, 0);
  void* saved = target.Save(GRxBuffer::Depth, upperHalf);
  Plate(c_green, -4, -4, 4, 4, 2);
  // More is asked for than was saved. The depths go back to those of the red plate, while the
  // colours stay green.
  target.Restore(saved, GRxBuffer::ColorAndDepth);  // of which the depths were saved
  EXPECT_TRUE(IsAbout(PixelAt(0, 1), c_green));
  // The first restore has used up what was saved, so this one must do nothing.
  target.Restore(saved, GRxBuffer::Depth);  // gone
  Plate(c_blue, -4, -4, 4, 4, 1);
  // Blue at z = 1 lies before the restored depth 0 in the upper half. In the lower half the green
  // plate at 2 still hides it.
  EXPECT_TRUE(IsAbout(PixelAt(0, 1), c_blue));
  EXPECT_TRUE(IsAbout(PixelAt(0, -1), c_green));
}

// A sphere lit from the eye is brightest in the middle; a lamp from the right lights the right, and the inside as well.
TEST_F(GRxSoftwareTargetTest, LightFallsPerPixelOnBothSides) {
  const GRxPoint3f points[] = {{-4, -4, 0}, {4, -4, 0}, {4, 4, 0}, {-4, 4, 0}};
  const std::uint32_t triangles[] = {0, 1, 2, 0, 2, 3};
  const float s = std::sqrt(0.5f);
  for (const float side : {1.0f, -1.0f}) {  // outward or inward: a bulge from left to right
    // The normals lean 45 degrees to the left and right at the borders. In the middle they add up
    // to one that points at the eye, which gives full light if it is worked out for each pixel,
    // but 0.8 if colours were mixed from the corners.
    const GRxVector3f normals[] = {
        {-s * side, 0, s * side}, {s * side, 0, s * side}, {s * side, 0, s * side}, {-s * side, 0, s * side}};
    target.Clear(GRxBuffer::ColorAndDepth);
    target.SetMaterial(GRxMaterial(c_white));
    target.DrawIndexedMesh(points, triangles, normals);
    EXPECT_TRUE(IsAbout(PixelAt(0, 0), c_white)) << side;
    // Without any lamps of its own the target lights from the eye with 0.3 everywhere and 0.7 by
    // the angle, here cos 45°.
    const float edge = 0.3f + 0.7f * s;
    EXPECT_TRUE(IsAbout(PixelAt(3.9, 0), {edge, edge, edge, 1})) << side;

    const GRxPushedState pushed(&target);
    GRxLight lamp;
    lamp.space = GRxLight::World;
    // The direction is the way the light travels, to the left and away from the eye, so it comes
    // from the right.
    lamp.direction = {-1, 0, -1};
    target.AddLight(lamp);
    target.Clear(GRxBuffer::ColorAndDepth);
    target.DrawIndexedMesh(points, triangles, normals);
    EXPECT_GT(PixelAt(3.9, 0).red, 0.95f);
    // Far below 0.3: a lamp that is added takes the place of the usual light along with its even
    // part.
    EXPECT_LT(PixelAt(-3.9, 0).red, 0.05f);
  }
}

// Along the outline of a drum two corners of a triangle may look away, though one sees its outer side.
TEST_F(GRxSoftwareTargetTest, WhatIsSeenOfARoundThingInTheShadeIsDark) {
  target.AddLight({.space = GRxLight::Eye, .ambient = c_black, .direction = {1, 0, 0}, .position{}});
  const GRxPoint3f points[] = {{-4, -4, 0}, {4, -4, -2}, {4, 4, -2}};
  // Light travels to the right here, so faces that look to the right are in the shade. If the
  // normals that point slightly away were turned round towards the eye, they would face the lamp
  // and shine.
  const GRxVector3f turned(1, 0, 0.1f), away(1, 0, -0.1f);
  target.SetColor(c_white);
  // Without indices the points are taken in threes as they come.
  target.DrawIndexedMesh(points, {}, std::array{turned, away, away});
  EXPECT_LT(PixelAt(2, -1).red, 0.1f);
}

// Its corners beside the eye lie millions of pixels outside the picture. A narrow strip lies closely above it.
TEST_F(GRxSoftwareTargetTest, ARailThatRunsPastTheEyeLooksLikeOneThatBeginsBeforeIt) {
  camera.SetProjectionType(GRxCamera::Perspective);
  camera.SetDepthLimits(-1e-4, -5000);
  target.SetCamera(camera);
  target.AddLight({.space = GRxLight::World, .direction = {-0.6, -0.8, 0}});
  // Draws a level strip around x = -50 that leads to z = -4000. Normals and colours differ between
  // its left and right side, so errors across the strip show as well.
  const auto draw = [&](float from, float y, float width, const GRxColor& left, const GRxColor& right) {
    const float minX = -50 - width / 2, maxX = -50 + width / 2, to = -4000;
    const GRxPoint3f points[] = {{minX, y, from}, {maxX, y, from}, {maxX, y, to}, {minX, y, to}};
    const GRxVector3f toLeft(-0.6f, 0.8f, 0), toRight(0.6f, 0.8f, 0);
    const std::uint32_t triangles[] = {0, 1, 2, 0, 2, 3};
    target.DrawIndexedMesh(points, triangles, std::array{toLeft, toRight, toRight, toLeft},
                           std::array{left, right, right, left});
  };
  const auto picture = [&](float from) {
    // The eye is at z = 10: a rail from 100 begins behind it, one from 5 just before it. Both must
    // look alike, since what differs lies outside the view.
    target.Clear(GRxBuffer::ColorAndDepth);
    draw(from, -50, 20, c_red, c_blue);
    draw(5, -49.5f, 4, c_green, c_green);
    return target.Picture().colors;
  };
  const std::vector<std::uint32_t> passing = picture(100), before = picture(5);
  // Makes sure that there is something to compare, as two empty pictures would be equal too.
  EXPECT_GT(std::ranges::count_if(before, [](std::uint32_t pixel) { return pixel != 0xffffffff; }), 400);
  for (std::size_t i = 0; i < before.size(); ++i) {
    // Takes red, green and blue out of the pixel one after the other and allows two steps of
    // difference.
    for (const int part : {0, 8, 16}) ASSERT_NEAR(passing[i] >> part & 255, before[i] >> part & 255, 2) << i;
  }
}

// What lies behind the eye, beside the picture or behind a wall is found out by its box. One more point, which belongs
// to none of the pieces, makes that box so large that all are painted: that must not show.
TEST_F(GRxSoftwareTargetTest, ThingsAroundTheEyeShowHoweverTightTheirBoxesAre) {
  camera.SetProjectionType(GRxCamera::Perspective);
  camera.SetPositionTargetUpVector({0, 0, 0}, {1, 0.2, 0.1}, OlGeVector3d::kZAxis);
  camera.SetDepthLimits(-0.01, -20);
  target.SetCamera(camera);
  GRxLineStyle wide(GRxLineStyle::Solid, 0.1f);
  wide.SetLineDefinition(1);  // in the model
  const GRxLineStyle styles[] = {{GRxLineStyle::Solid, 1}, {GRxLineStyle::Solid, 5}, wide};
  const auto picture = [&](bool hasWall, bool areTight) {
    // The same seed for each picture, so the pieces are identical and just the number of points
    // handed over differs.
    std::mt19937 random(3);
    const auto at = [&](float reach) { return std::uniform_real_distribution<float>(-reach, reach)(random); };
    target.Clear(GRxBuffer::ColorAndDepth);
    const GRxPoint3f wall[] = {{5, -9, -9}, {5, 9, -9}, {5, 9, 9}, {5, -9, 9}};
    if (hasWall) Draw(c_red, wall);
    for (int i = 0; i < 2000; ++i) {
      const GRxPoint3f a(at(6), at(6), at(6)), b(a.x + at(3), a.y + at(3), a.z + at(3));
      // The indices below name the first three points at most. The last two stretch the box to 99
      // each way without adding anything that can be seen.
      const GRxPoint3f points[] = {a, b, {b.x + at(0.1f), b.y + at(0.1f), b.z}, {-99, -99, -99}, {99, 99, 99}};
      const std::span used(points, areTight ? 3 : 5);
      target.SetColor({std::abs(at(1)), std::abs(at(1)), std::abs(at(1)), 1});
      target.SetLineStyle(styles[i % 3]);
      if (i % 2) target.DrawIndexedMesh(used, std::array<std::uint32_t, 3>{0, 1, 2});
      else target.DrawLineSet(used, std::array<std::uint32_t, 2>{0, 1});
    }
    return target.Picture().colors;
  };
  // With tight boxes pieces may be skipped, with the large ones they have to be painted. A
  // difference means that something visible was skipped.
  for (const bool hasWall : {false, true}) EXPECT_EQ(picture(hasWall, true), picture(hasWall, false)) << hasWall;
}

TEST_F(GRxSoftwareTargetTest, LampsLightWhatFacesThemAndShineOnPolishedFaces) {
  const GRxPoint3f points[] = {{-4, -4, 0}, {4, -4, 0}, {0, 4, 0}};
  const GRxColor grey{0.5f, 0.5f, 0.5f, 1};
  // The eye looks along the z axis. Matt: the normal and the way to the lamp give 0.6 * 0.96 + 0.8
  // * 0.28 = 0.8, and half of that for the grey is 0.4. The normal (0.6, 0, 0.8) is also exactly
  // halfway between lamp and eye, so polished it shows the full highlight of 0.5.
  const struct {
    const char* name;
    OlGeVector3d travel;
    GRxVector3f normal;
    float shininess;
    float light, highlight;
  } cases[] = {{"from behind", {0, 0, 1}, {0, 0, 1}, 50, 0, 0},
               {"from the far side of a slope", {1, 0, 0}, {0.8f, 0, 0.6f}, 0, 0, 0},
               {"matt", {-0.96, 0, -0.28}, {0.6f, 0, 0.8f}, 0, 0.4f, 0},
               {"mirrored to the eye", {-0.96, 0, -0.28}, {0.6f, 0, 0.8f}, 50, 0.4f, 0.5f},
               {"the same, inside out", {-0.96, 0, -0.28}, {-0.6f, 0, -0.8f}, 50, 0.4f, 0.5f},
               {"beside a small highlight", {-0.96, 0, -0.28}, {0.8f, 0, 0.6f}, 128, 0.468f, 0},
               {"within a large one", {-0.96, 0, -0.28}, {0.8f, 0, 0.6f}, 10, 0.468f, 0.33f}};
  for (const auto& [name, travel, normal, shininess, light, highlight] : cases) {
    const GRxPushedState pushed(&target);
    target.AddLight({.space = GRxLight::Eye, .specular = c_white, .direction = travel, .position{}});
    // The highlight is red alone, so the other two channels show the plain light by itself.
    target.SetMaterial(GRxMaterial(grey, c_black, c_black, {0.5f, 0, 0, 1}, shininess));
    target.DrawIndexedMesh(points, {}, std::array{normal, normal, normal});
    // With the normal (0.8, 0, 0.6) the direction halfway is met by 0.96. To the power of 128 next
    // to nothing remains, to the power of 10 it is 0.66, and half of that is the 0.33 in the
    // table.
    EXPECT_TRUE(IsAbout(PixelAt(0, 0), {light + highlight, light, light, 1})) << name;
  }
}

TEST_F(GRxSoftwareTargetTest, ListsClearSaveAndRestoreEachTimeTheyAreDrawn) {
  Plate(c_red, -5, -5, 5, 5, 4);
  std::int32_t recorded;
  {
    const GRxOpenList list(&target);
    recorded = list.Id();
    // What is saved belongs to the moment the list is drawn and not to its recording, so both
    // frames must come out right.
    void* saved = target.Save(GRxBuffer::Depth, CRect(0, 0, 100, 50));
    target.Clear(GRxBuffer::Depth);
    Plate(c_green, 0, -5, 5, 5, 0);
    target.Restore(saved, GRxBuffer::Depth);
    // In the upper half the old depths are back and the red plate at 4 hides this one. In the
    // lower half they stay cleared, so it shows although red is nearer.
    Plate(c_blue, -5, -5, 5, 5, 2);
  }
  for (int frame = 0; frame < 2; ++frame) {
    // Paints over what the frame before has left, so that the second frame starts from the same
    // picture as the first.
    Plate(c_red, -5, -5, 5, 5, 4);
    target.DrawList(recorded);
    EXPECT_TRUE(IsAbout(PixelAt(-2, 2), c_red));
    EXPECT_TRUE(IsAbout(PixelAt(2, 2), c_green));
    EXPECT_TRUE(IsAbout(PixelAt(2, -2), c_blue));
  }
}

TEST_F(GRxSoftwareTargetTest, TexturesAreAddressedByTheirMode) {
  GRxImage image;  // left half red, right half blue, the upper right texel see-through
  ASSERT_TRUE(image.SetSize(4, 4));
  for (int i = 0; i < 16; ++i) {
    std::uint8_t* texel = image.GetPixels() + 4 * i;
    // Rows begin at the bottom, so the last of the 16 texels is the upper right one, which gets
    // opacity 0.
    texel[i % 4 < 2 ? 0 : 2] = 255;
    texel[3] = i == 15 ? 0 : 255;
  }
  image.SetTolerance(0.01f);
  const GRxPoint3f points[] = {{-4, -4, 0}, {4, -4, 0}, {4, 4, 0}, {-4, 4, 0}};
  const std::uint32_t triangles[] = {0, 1, 2, 0, 2, 3};
  const GRxTexCoord2 coordinates[] = {{-1, -1}, {3, -1}, {3, 3}, {-1, 3}};  // a texture is two units wide
  struct {
    GRxImage::ECoordinates mode;
    GRxColor at[4];  // at x = -3.5, -1.5, 0.9 (in the next tile) and 3.5
  } const cases[] = {{GRxImage::Clamped, {c_red, c_red, c_blue, c_blue}},
                     {GRxImage::Repeated, {c_red, c_red, c_red, c_blue}},
                     {GRxImage::NothingOutside, {c_white, c_red, c_white, c_white}}};
  for (const auto& [mode, expected] : cases) {
    image.SetCoordinateMode(mode, mode);
    target.Clear(GRxBuffer::ColorAndDepth);
    const GRxPushedState pushed(&target);
    target.SetColor(c_white);
    target.EnableTexture(true, &image, false);
    target.DrawIndexedMesh(points, triangles, {}, {}, coordinates);
    // In the texture these places are -0.8, 0.2, 1.2 and 2.8. Clamped, the outer ones take the
    // nearest border; repeated, they become 0.2, 0.2, 0.2 and 0.8; with nothing outside, only the
    // second lies on the texture.
    const double places[4] = {-3.6, -1.6, 0.4, 3.6};
    for (int i = 0; i < 4; ++i) EXPECT_TRUE(IsAbout(PixelAt(places[i], -1.6), expected[i])) << mode << ' ' << i;
  }
  image.SetCoordinateMode(GRxImage::Clamped, GRxImage::Clamped);
  target.Clear(GRxBuffer::ColorAndDepth);
  target.SetColor(c_white);
  target.EnableTexture(true, &image, false);
  target.DrawIndexedMesh(points, triangles, {}, {}, coordinates);
  // Both coordinates are 2.75 here and are clamped to the last texel, which is the invisible one.
  EXPECT_TRUE(IsAbout(PixelAt(3.5, 3.5), c_white));  // the see-through texel

  // Normals are those of the model, behind a mirror too.
  image.SetCoordinateMode(GRxImage::Normals, GRxImage::Normals);
  target.EnableLighting(false);
  // A normal that leans to the right picks the right, blue half. If the mirror turned it round, it
  // would pick the red half.
  const std::vector<GRxVector3f> normals(4, GRxVector3f(OlGeVector3d(0.8, 0, 0.6)));
  for (const OlGeMatrix3d& place : {OlGeMatrix3d(), OlGeMatrix3d::mirroring({{}, OlGeVector3d::kYAxis})}) {
    target.Clear(GRxBuffer::ColorAndDepth);
    target.SetModelingMatrix(place);
    target.EnableTexture(true, &image, false);
    target.DrawIndexedMesh(points, triangles, normals);
    EXPECT_TRUE(IsAbout(PixelAt(-1, -1), c_blue));
  }
}

// A floor that leads to the horizon, with tiles whose numbers begin anywhere.
TEST_F(GRxSoftwareTargetTest, FarAwayATextureShowsTheMeanOfItsTexels) {
  camera.SetProjectionType(GRxCamera::Perspective);
  camera.SetDepthLimits(-0.1, -5000);
  target.SetCamera(camera);
  GRxImage image;  // a black half below a white one
  ASSERT_TRUE(image.SetSize(1, 2));
  // The first three bytes are the black of the lower texel; its opacity and the whole upper texel
  // are 255.
  for (int i = 0; i < 8; ++i) image.GetPixels()[i] = i < 3 ? 0 : 255;
  target.SetColor(c_white);
  target.EnableTexture(true, &image, false);
  const GRxPoint3f points[] = {{-500, -4, 9}, {500, -4, 9}, {500, -4, -900}, {-500, -4, -900}};
  const std::uint32_t triangles[] = {0, 1, 2, 0, 2, 3};
  for (const float first : {0.0f, 1000.0f}) {
    // The floor is 909 units deep and the texture repeats once for each. Starting at 1000 must
    // give the same as starting at 0, though large numbers leave fewer digits for the fraction.
    const GRxTexCoord2 coordinates[] = {{0, first}, {1, first}, {1, first + 909}, {0, first + 909}};
    target.Clear(GRxBuffer::ColorAndDepth);
    target.DrawIndexedMesh(points, triangles, {}, {}, coordinates);
    // Gives the darkest and the lightest pixel of a stretch of rows in the middle column.
    const auto extremes = [&](std::int32_t fromRow, std::int32_t toRow) {
      float least = 1, most = 0;
      for (std::int32_t y = fromRow; y < toRow; ++y) {
        const float red = target.GetPixel(50, y).red;
        least = std::min(least, red), most = std::max(most, red);
      }
      return std::pair(least, most);
    };
    // Close to the eye a tile covers many pixels, so black and white must both appear clearly.
    const auto [darkBefore, lightBefore] = extremes(85, 100);
    EXPECT_LT(darkBefore, 0.1f) << first;
    EXPECT_GT(lightBefore, 0.9f) << first;
    // Towards the horizon many tiles fall into one pixel. Reading single texels would give a
    // flicker of black and white instead of a grey near one half.
    const auto [darkBehind, lightBehind] = extremes(57, 62);
    EXPECT_NEAR(darkBehind, 0.5f, 0.15f) << first;
    EXPECT_NEAR(lightBehind, 0.5f, 0.15f) << first;
  }
}

// Each pixel covers dozens of texels: black and white ones, and see-through ones that would be red.
TEST_F(GRxSoftwareTargetTest, SmallTexturesShowTheMeanOfWhatIsSeenInThem) {
  const GRxPoint3f points[] = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};
  const std::uint32_t triangles[] = {0, 1, 2, 0, 2, 3};
  const GRxTexCoord2 coordinates[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
  // Sizes that are no powers of two, and such that are a single texel across, so that halving them
  // repeatedly leaves remainders.
  const std::pair<int, int> sizes[] = {{1, 1000}, {777, 1}, {333, 517}, {512, 512}};
  for (const auto& [width, height] : sizes) {
    GRxImage image;
    ASSERT_TRUE(image.SetSize(width, height));
    std::uint8_t* texel = image.GetPixels();
    for (int i = 0; i < width * height; ++i, texel += 4) {
      // Of five texels one is invisible, two are black and two are white, so the mean of those
      // that count is exactly one half.
      const int kind = (i % width + 2 * (i / width)) % 5;
      // The red stays in the texel with an opacity of 0. If it were mixed in without regard to
      // that, red would come out higher than green, which the check for equal channels finds.
      if (kind == 0) texel[0] = 255;
      else std::fill_n(texel, 3, kind < 3 ? 0 : 255), texel[3] = 255;
    }
    for (const auto mode : {GRxImage::Clamped, GRxImage::Repeated, GRxImage::NothingOutside}) {
      image.SetCoordinateMode(mode, mode);
      target.Clear(GRxBuffer::ColorAndDepth);
      target.SetColor(c_white);
      target.EnableTexture(true, &image, false);
      target.DrawIndexedMesh(points, triangles, {}, {}, coordinates);
      // The square is 20 pixels wide, and all of its 400 pixels are looked at, those along its
      // border included.
      for (int i = 0; i < 400; ++i) {
        const GRxColor color = target.GetPixel(40 + i % 20, 40 + i / 20);
        ASSERT_TRUE(std::abs(color.red - 0.5f) < 0.04f && color.red == color.green && color.red == color.blue)
            << width << " x " << height << ", mode " << mode << ", pixel " << i << ": " << color.red << ' '
            << color.green;
      }
    }
  }
}

// A pixel covers a twentieth of a column, and 50 rows of one colour and another by turns.
TEST_F(GRxSoftwareTargetTest, TexturesStaySharpWhereOnlyTheOtherDirectionIsSmall) {
  GRxImage image;
  ASSERT_TRUE(image.SetSize(8, 64));
  for (int i = 0; i < 8 * 64; ++i) {
    std::uint8_t* texel = image.GetPixels() + 4 * i;
    // Left half red and right half blue, with rows of 255 and 155 by turns. Their mean is 205, or
    // 0.804.
    texel[i % 8 < 4 ? 0 : 2] = i / 8 % 2 ? 255 : 155;
    texel[3] = 255;
  }
  const GRxPoint3f points[] = {{-5, -5, 0}, {5, -5, 0}, {5, 5, 0}, {-5, 5, 0}};
  const std::uint32_t triangles[] = {0, 1, 2, 0, 2, 3};
  // Across, the square shows 10/16 of the texture, which is 5 columns in 100 pixels. Upwards it
  // shows 5000 rows, which is 50 in each pixel.
  const float left = 0.5f - 5.0f / 16, right = 0.5f + 5.0f / 16, rows = 50 * 100 / 64.0f;
  const GRxTexCoord2 coordinates[] = {{left, 0}, {right, 0}, {right, rows}, {left, rows}};
  target.SetColor(c_white);
  target.EnableTexture(true, &image, false);
  target.DrawIndexedMesh(points, triangles, {}, {}, coordinates);
  for (int y = 0; y < 100; ++y) {
    // The pixel is 15 away from the border between red and blue, less than one column. Smoothing
    // across as much as upwards would mix some blue into it.
    EXPECT_TRUE(IsAbout(target.GetPixel(35, y), {0.804f, 0, 0, 1})) << y;
    EXPECT_TRUE(IsAbout(target.GetPixel(65, y), {0, 0, 0.804f, 1})) << y;
  }
}

// A blue picture with a red or see-through frame, as thin as a texel, of which a pixel covers 6 to 50.
TEST_F(GRxSoftwareTargetTest, BeyondAClampedTextureItsBorderGoesOn) {
  const GRxPoint3f points[] = {{-5, -5, 0}, {5, -5, 0}, {5, 5, 0}, {-5, 5, 0}};
  const std::uint32_t triangles[] = {0, 1, 2, 0, 2, 3};
  // The texture itself takes the unit square around the middle, which is 10 x 10 pixels. The rest
  // of the picture lies beyond its borders.
  const GRxTexCoord2 coordinates[] = {{-4.5f, -4.5f}, {5.5f, -4.5f}, {5.5f, 5.5f}, {-4.5f, 5.5f}};
  target.SetColor(c_white);
  for (const auto& [size, frame, isRed] : {std::tuple(60, 4, true), {60, 1, true}, {61, 1, false}, {500, 1, false}}) {
    SCOPED_TRACE(testing::Message() << size << ' ' << frame);
    GRxImage image;
    ASSERT_TRUE(image.SetSize(size, size));
    std::uint8_t* texel = image.GetPixels();
    for (int i = 0; i < size * size; ++i, texel += 4) {
      const int x = i % size, y = i / size;
      // Measures how far the texel is from the nearest border of the image.
      const bool isFrame = std::min({x, y, size - 1 - x, size - 1 - y}) < frame;
      texel[isFrame ? 0 : 2] = 255;
      texel[3] = isFrame && !isRed ? 0 : 255;
    }
    image.SetCoordinateMode(GRxImage::Clamped, GRxImage::Clamped);
    image.SetTolerance(0.01f);
    target.Clear(GRxBuffer::ColorAndDepth);
    target.EnableTexture(true, &image, false);
    target.DrawIndexedMesh(points, triangles, {}, {}, coordinates);
    EXPECT_TRUE(IsAbout(PixelAt(0, 0), c_blue));
    // At 1.0 one is five pixels beyond the texture, at 4.0 far outside. In both places the frame
    // must show unmixed with the blue beside it, even where it is 1 of 50 texels in a pixel; an
    // invisible frame leaves the white background.
    for (const double far : {-4.0, -1.0, 1.0, 4.0}) {
      EXPECT_TRUE(IsAbout(PixelAt(far, 0), isRed ? c_red : c_white)) << far;
      EXPECT_TRUE(IsAbout(PixelAt(0, far), isRed ? c_red : c_white)) << far;
      EXPECT_TRUE(IsAbout(PixelAt(far, far), isRed ? c_red : c_white)) << far;
    }
  }
}

TEST_F(GRxSoftwareTargetTest, TexturesThatHaveChangedShowSoFromAfar) {
  GRxImage image;
  ASSERT_TRUE(image.SetSize(64, 64));
  const GRxPoint3f points[] = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};
  const std::uint32_t triangles[] = {0, 1, 2, 0, 2, 3};
  const GRxTexCoord2 coordinates[] = {{0, 0}, {9, 0}, {9, 9}, {0, 9}};
  const GRxColor colors[] = {c_red, c_green, c_blue};
  for (int round = 0; round < 3; ++round) {
    // The pixels are asked for anew in each round, before they are changed.
    std::uint8_t* texels = image.GetPixels();
    // Makes the whole image red, then green, then blue. Any smaller version that was kept from the
    // round before would show the former colour.
    for (int i = 0; i < 4 * 64 * 64; ++i) texels[i] = i % 4 == round || i % 4 == 3 ? 255 : 0;
    GRxSoftwareTarget other(&display);  // nobody holds the texture when the next round changes it
    other.SetCamera(camera);
    other.SetColor(c_white);
    other.EnableTexture(true, &image, false);
    // Nine repeats of 64 texels fall on 20 pixels, about 29 to a pixel, so the mean of many texels
    // is shown and not a single one.
    other.DrawIndexedMesh(points, triangles, {}, {}, coordinates);
    EXPECT_TRUE(IsAbout(other.GetPixel(50, 50), colors[round]));
  }
}

TEST_F(GRxSoftwareTargetTest, SavedPicturesAreWhatWasDrawn) {
  Plate(c_red, -5, 0, 5, 5);
  const ScratchFolder folder;
  const WString path = folder.path + u"plate.png";
  ASSERT_TRUE(target.SaveImage(path));
  std::int32_t width, height;
  std::vector<std::uint8_t> pixels;
  ASSERT_TRUE(ReadImageFile(path, width, height, pixels));
  ASSERT_EQ(width * height, 10000);
  // Byte 1 is green, which is 255 in white and 0 in red. The first and the last pixel thus tell
  // which way up the file is.
  EXPECT_EQ(pixels[1], 255);           // the bottom row comes first: white
  EXPECT_EQ(pixels[4 * 9999 + 1], 0);  // the top one is red
}

TEST_F(GRxSoftwareTargetTest, NothingOfASeeThroughBackgroundIsInTheColoursOfAPng) {
  // White but wholly see-through: its white must not find its way into the colours that are saved.
  target.answers.background = {1, 1, 1, 0};
  target.Clear(GRxBuffer::ColorAndDepth);
  Plate({0, 0, 1, 0.2f}, -5, -5, 5, 0);
  const auto lowerLeft = [&](const WString& name) {
    const ScratchFolder folder;
    const WString path = folder.path + name;
    std::int32_t width, height;
    std::vector<std::uint8_t> pixels;
    EXPECT_TRUE(target.SaveImage(path) && ReadImageFile(path, width, height, pixels));
    // Red, blue and opacity of the first pixel, which lies at the lower left, under the blue
    // plate.
    return std::array{pixels.at(0) / 255.0f, pixels.at(2) / 255.0f, pixels.at(3) / 255.0f};
  };
  const auto [red, blue, opacity] = lowerLeft(u"glass.png");
  // The colour is the pure blue of the plate and the opacity carries the rest. Mixed with the
  // white background, red would be 0.8 instead of 0.
  EXPECT_NEAR(red, 0, 0.02);
  EXPECT_NEAR(blue, 1, 0.02);
  EXPECT_NEAR(opacity, 0.2, 0.01);
  // Without opacity in the file the plate is mixed with the white: 1 - 0.2 leaves 0.8 of red.
  EXPECT_NEAR(lowerLeft(u"glass.jpg")[0], 0.8, 0.03);  // nothing shows through there
}

// Print has several dots for each pixel: everything takes as much of the picture as on the screen.
TEST_F(GRxSoftwareTargetTest, FinerDotsMakeNothingSmallerOrThinner) {
  // Three things whose size is given in pixels or in units: a thin line, a wide line with a
  // pattern of bits and a marker.
  void (*const draw[])(GRxDrawTarget&) = {
      [](GRxDrawTarget& on) {
        on.DrawLine({-4, -3, 0}, {4, 2, 0});
      },
      [](GRxDrawTarget& on) {
        GRxLineStyle dashes(GRxLineStyle::Custom, 3);
        dashes.SetCustomPattern(1, 0x0F0F);
        on.SetLineStyle(dashes);
        on.DrawLine({-4, -3, 0}, {4, 2, 0});
      },
      [](GRxDrawTarget& on) {
        on.DrawMarker3D({1, 1, 0}, GRxMarker::Square, 1);
      },
  };
  for (const auto edges : {GRxSoftwareTarget::Hard, GRxSoftwareTarget::Smooth}) {
    for (const auto& what : draw) {
      // Adds up the darkness of a picture with the given number of dots for each pixel and divides
      // it by the dots in a pixel, so the results for 1 and 4 are in the same measure.
      const auto ink = [&](std::int32_t dotsPerPixel) {
        GRxSoftwareTarget page(&display, edges, dotsPerPixel);
        page.SetCamera(camera);
        page.SetColor(c_black);
        what(page);
        const GRxFrame& picture = page.Picture();
        EXPECT_EQ(picture.width, 100 * dotsPerPixel);
        double sum = 0;
        for (std::int32_t y = 0; y < picture.height; ++y)
          for (std::int32_t x = 0; x < picture.width; ++x) sum += 1 - page.GetPixel(x, y).red;
        return sum / (dotsPerPixel * dotsPerPixel);
      };
      const double onScreen = ink(1);
      // Without any ink the ratio below would mean nothing.
      EXPECT_GT(onScreen, 10);
      EXPECT_NEAR(ink(4) / onScreen, 1, 0.2) << edges << ' ' << &what - draw;
    }
  }
}

// What is drawn between places that somebody picked, which have more digits than meshes.
TEST_F(GRxSoftwareTargetTest, PickedPointsShowAlikeInMapCoordinates) {
  // Moves the camera and the figures by the same amount, so the picture should not depend on the
  // place.
  const auto draw = [&](const OlGeVector3d& place) {
    camera.SetPositionTargetUpVector(OlGePoint3d(0, 0, 10) + place, OlGePoint3d() + place, OlGeVector3d::kYAxis);
    target.SetCamera(camera);
    target.Clear(GRxBuffer::ColorAndDepth);
    target.EnableLighting(false);
    const auto at = [&](double x, double y) { return OlGePoint3d(x, y, 0) + place; };
    const auto figures = [&] {
      target.SetColor(c_black);
      // The figures go through the different calls that take exact points: lines, strips, curves
      // drawn directly and by way of GRxCurve, triangles, a marker and text.
      target.DrawLine(at(-4, -4), at(4, -3));
      target.DrawLineStrip(std::array{at(-4, -2), at(0, -1), at(4, -2)});
      const OlGeLineSeg3d line(at(-4, 0), at(4, 0.5));
      target.DrawCurve(&line);
      const OlGeLineSeg3d sampled(at(-4, 1), at(4, 1.5));
      target.DrawCurve(GRxCurve(&sampled));
      target.DrawTriangles(std::array{at(-4, 2), at(-1, 2), at(-2, 4)});
      target.DrawMarker2D(at(1, 3), GRxMarker::Square);
      GRxTextStyleTemplate letters;
      letters.height = 1;
      target.DrawText(at(2, 2.5), OlGeVector3d::kXAxis, OlGeVector3d::kYAxis, u"16", GRxTextStyle(letters));
    };
    // Recorded first and then drawn, so that the list too has to keep the places with enough
    // digits.
    const std::int32_t list = target.BeginList();
    figures();
    target.EndList();
    target.DrawList(list);
    return target.Picture().colors;
  };
  // In single precision neighbouring numbers are 32 apart at 351 million and 64 at 580 million,
  // much more than the ten units that are seen. Rounding the points before the camera is taken off
  // would collapse the picture.
  const auto near = draw({}), far = draw({351'240'000, 580'470'000, 0});
  int drawn = 0, different = 0;
  for (std::size_t i = 0; i < near.size(); ++i) drawn += near[i] != near[0], different += near[i] != far[i];
  // Pixels that differ from the corner are the drawn ones. There must be plenty of them, as two
  // empty pictures would agree as well.
  EXPECT_GT(drawn, 600);
  EXPECT_LT(different, 20);
}

TEST_F(GRxSoftwareTargetTest, MarkersStandOnTheirPointsToHalfADot) {
  GRxImage picture;  // black
  picture.SetSize(1, 1);
  picture.GetPixels()[3] = 255;
  GRxMarkerStyle::Supply(1, picture);
  GRxMarkerStyle pictures;
  pictures.AddImage(1);
  // Chosen off the middle and the borders of a pixel, so that rounding has something to decide for
  // each number of dots.
  const OlGePoint2d point(50.13, 40.71);  // on the screen
  for (const auto edges : {GRxSoftwareTarget::Hard, GRxSoftwareTarget::Smooth}) {
    for (const std::int32_t dots : {1, 2, 3, 4}) {
      for (const bool isPicture : {false, true}) {
        GRxSoftwareTarget page(&display, edges, dots);
        page.SetCamera(camera);
        page.SetColor(c_black);
        if (isPicture) page.SetMarkerStyle(&pictures);
        // Turns the place on the screen back into the model, at ten pixels a unit and with y
        // upwards.
        page.DrawMarker2D({(point.x - 50) / 10, (50 - point.y) / 10, 0}, isPicture ? 0 : GRxMarker::Square);
        OlGePoint2d lowerLeft(1e9, 0);
        for (std::int32_t y = 0; y < 100 * dots; ++y) {
          for (std::int32_t x = 0; x < 100 * dots; ++x) {
            if (page.GetPixel(x, y).red > 0.5f) continue;
            // Keeps the leftmost column and the lower border of the lowest row that are dark. Rows
            // count downwards, so the lowest is the greatest, and one more is its lower border.
            lowerLeft = {std::min<double>(lowerLeft.x, x), std::max<double>(lowerLeft.y, y + 1)};
          }
        }
        // The square is five pixels wide around its point. A picture has the point in the middle
        // of its lower left pixel, so it reaches half a pixel to the left and down.
        const double reach = isPicture ? 0.5 : 2.5;  // pixels; a picture stands on its lower-left one
        // A marker has to begin on a whole dot, and rounding to the nearest one moves it by half a
        // dot at most. The small rest allows for inexact arithmetic.
        EXPECT_NEAR(lowerLeft.x, (point.x - reach) * dots, 0.501) << edges << ' ' << dots << ' ' << isPicture;
        EXPECT_NEAR(lowerLeft.y, (point.y + reach) * dots, 0.501) << edges << ' ' << dots << ' ' << isPicture;
      }
    }
  }
}

}  // namespace
