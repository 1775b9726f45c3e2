/*
 * Checks which pixels the software rasterizer fills for triangles, lines, strokes and squares. The
 * tests build a small frame in memory, describe colour and limits in a paint, hand both to a
 * raster and then look at the pixels of the frame directly. Blending at half opacity shows whether
 * a pixel was hit once or twice, and counting pixels shows gaps. Depths are negative, and the
 * smaller one is nearer.
 */
#include "host/graphics/software/GRxRaster.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

namespace {

// Opacity is in the highest byte and red in the lowest, so masking with 255 reads red.
constexpr std::uint32_t c_blackPixel = 0xff000000;

GRxRasterVertex VertexAt(double x, double y, double z = -0.5) {
  GRxRasterVertex vertex;
  vertex.x = x, vertex.y = y, vertex.z = z;
  return vertex;
}

// Limits painting to the borders of the frame. The paint has to fit the frame it is used with, as
// the raster takes its limits from it.
GRxRasterPaint Everywhere(const GRxFrame& frame, GRxFloat4 color) {
  GRxRasterPaint paint;
  paint.right = frame.width;
  paint.bottom = frame.height;
  paint.diffuse = color;
  return paint;
}

// Triangles around a point that together fill a polygon: each pixel whose centre is inside is blended just once, and no
// other is touched, however the corners lie and whichever way round the triangles turn.
TEST(GRxRaster, SharedEdgesLeaveNoGapsAndBlendNothingTwice) {
  // The fixed seed makes the rounds the same in each run, so a failing round can be repeated.
  std::mt19937 random(7);
  std::uniform_int_distribution<int> half(0, 2), place(8, 40);  // many corners and edges meet pixel centres
  for (int round = 0; round < 200; ++round) {
    GRxFrame frame(48, 48, c_blackPixel);
    GRxRasterPaint paint = Everywhere(frame, GRxFloat4{1, 1, 1, 0.5f});
    // White at half opacity turns black into 128 once and into about 192 the second time, so 0 and
    // 128 are the only values allowed. The depth test is off because it might keep out a second
    // hit and so hide it.
    paint.blends = true;
    paint.depthTest = false;
    GRxRaster raster(frame, paint);

    const double left = 2 + half(random) * 0.5, top = 3 + half(random) * 0.5;
    const double right = 44 + half(random) * 0.5, bottom = 43 + half(random) * 0.5;
    const GRxRasterVertex middle = VertexAt(place(random) + half(random) * 0.5, place(random) + half(random) * 0.5);
    // The second corner lies on the upper side between the two outer ones, so the five triangles
    // together still fill a plain rectangle.
    const GRxRasterVertex corners[] = {VertexAt(left, top), VertexAt(place(random), top), VertexAt(right, top),
                                       VertexAt(right, bottom), VertexAt(left, bottom)};
    for (int i = 0; i < 5; ++i) {
      const GRxRasterVertex &from = corners[i], &to = corners[(i + 1) % 5];
      // Every other triangle is given with its corners in the opposite order, so neighbours turn
      // different ways.
      i % 2 ? raster.Triangle(middle, from, to) : raster.Triangle(to, from, middle);
    }

    // Counts pixel centres from the first border up to, but without, the second: from 2.5 to 44.5
    // these are 2.5 to 43.5, hence 42. A centre on the left or upper border belongs to the shape,
    // one on the right or lower border does not.
    const auto count = [](double from, double to) { return std::ceil(to - 0.5) - std::ceil(from - 0.5); };
    int touched = 0;
    for (std::int32_t y = 0; y < 48; ++y) {
      for (std::int32_t x = 0; x < 48; ++x) {
        const std::uint32_t red = frame.colors[frame.At(x, y)] & 255;
        ASSERT_TRUE(red == 0 || red == 128) << x << ' ' << y << ' ' << red;
        touched += red != 0;
      }
    }
    EXPECT_EQ(touched, count(left, right) * count(top, bottom)) << round;
  }
}

TEST(GRxRaster, TheNearerTriangleWinsInEitherOrder) {
  for (const bool nearFirst : {true, false}) {
    GRxFrame frame(16, 16, c_blackPixel);
    const GRxRasterPaint red = Everywhere(frame, GRxFloat4{1, 0, 0, 1}),
                         blue = Everywhere(frame, GRxFloat4{0, 0, 1, 1});
    // The triangle at -0.8 lies nearer than the one at -0.6, so its red must remain whichever is
    // painted last.
    const auto near = [&] {
      GRxRaster(frame, red).Triangle(VertexAt(0, 0, -0.8), VertexAt(16, 0, -0.8), VertexAt(0, 16, -0.8));
    };
    const auto far = [&] {
      GRxRaster(frame, blue).Triangle(VertexAt(0, 0, -0.6), VertexAt(16, 0, -0.6), VertexAt(0, 16, -0.6));
    };
    nearFirst ? (near(), far()) : (far(), near());
    EXPECT_EQ(frame.colors[frame.At(3, 3)], 0xff0000ffu);
  }
}

// Broken or enormous coordinates come from damaged models and close-ups: they end quickly and stay within the frame.
TEST(GRxRaster, CopesWithAnyCoordinate) {
  constexpr double c_infinite = std::numeric_limits<double>::infinity(),
                   c_none = std::numeric_limits<double>::quiet_NaN();
  const double values[] = {0, 15, -1e9, 1e9, 1e300, -1e300, c_infinite, -c_infinite, c_none};
  GRxFrame frame(16, 16, c_blackPixel);
  const GRxRasterPaint paint = Everywhere(frame, GRxFloat4{1, 1, 1, 1});
  GRxRaster raster(frame, paint);
  for (const double x : values) {
    for (const double y : values) {
      raster.Triangle(VertexAt(3, 1), VertexAt(x, y), VertexAt(y, 7));
      raster.Line(VertexAt(x, 5), VertexAt(4, y));
      raster.Square(VertexAt(x, y), 5);
    }
  }
  // The same raster goes on painting into the frame after its contents were replaced. What the
  // loops left behind is gone, so the count below belongs to the huge triangle alone.
  frame = GRxFrame(16, 16, c_blackPixel);
  raster.Triangle(VertexAt(-1e9, -1e9), VertexAt(1e9, -1e9), VertexAt(0, 1e9));
  EXPECT_EQ(std::ranges::count(frame.colors, 0xffffffffu), 256);
}

// A line along whole pixel borders stays in one row, and polylines hit no pixel twice.
TEST(GRxRaster, ThinLinesAreOnePixelWide) {
  GRxFrame frame(32, 32, c_blackPixel);
  GRxRasterPaint paint = Everywhere(frame, GRxFloat4{1, 1, 1, 0.5f});
  paint.blends = true;
  GRxRaster raster(frame, paint);
  // The ends differ by a hair to either side of the border between rows 9 and 10. Simple rounding
  // would let the line jump from one row to the other.
  raster.Line(VertexAt(2, 10 - 1e-9), VertexAt(20, 10 + 1e-9));
  raster.Line(VertexAt(20, 10), VertexAt(28, 10));
  for (std::int32_t x = 0; x < 32; ++x) {
    // Both lines meet in column 20, which must be blended once. Column 28, where the second one
    // ends, stays empty.
    EXPECT_EQ(frame.colors[frame.At(x, 10)] & 255, x >= 2 && x < 28 ? 128u : 0u) << x;
    EXPECT_EQ(frame.colors[frame.At(x, 9)], c_blackPixel);
  }
}

// The centres of its pixels lie to either side of the plane.
TEST(GRxRaster, ALineAlongAPlaneIsWholeOrGone) {
  GRxRasterVertex from = VertexAt(2, 3), to = VertexAt(28, 14);
  from.color = to.color = GRxFloat4{1, 1, 1, 1};
  const auto painted = [&](double width, double distance) {  // from the plane, in thousandths of a pixel
    GRxFrame frame(32, 32, c_blackPixel);
    GRxRasterPaint paint = Everywhere(frame, GRxFloat4{1, 1, 1, 1});
    // The normal is square to the line, and the last number of the plane makes its value zero at
    // both ends. The distance then moves the whole line to the kept or to the cut side.
    const double right = -(to.y - from.y), down = to.x - from.x;
    // A distance of zero sets no cut at all and gives the picture to compare with.
    if (distance) paint.cuts = {{{{right, down, 0, -right * from.x - down * from.y + distance / 1000}}}};
    GRxRaster raster(frame, paint);
    // A width of zero stands for the thin line, which takes another way through the raster than a
    // stroke.
    if (width) raster.Stroke({.from = from, .to = to, .width = width}, nullptr);
    else raster.Line(from, to);
    return std::ranges::count(frame.colors, 0xffffffffu);
  };
  for (const double width : {0, 1, 4}) {
    EXPECT_GE(painted(width, 0), 26);
    // Just on the kept side no pixel may be missing, and just on the other side none may be left,
    // though the centres of many pixels lie across the plane.
    EXPECT_EQ(painted(width, 1), painted(width, 0)) << width;
    EXPECT_EQ(painted(width, -1), 0) << width;
  }
}

}  // namespace
