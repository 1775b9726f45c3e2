/*
 * Checks how pictures are loaded, shared, compared and made see-through, and how light rooms
 * divide their directions into lit and dark. Most picture tests start from the same six pixels,
 * either copied into a bitmap or written to a temporary PNG and read back. Their recurring concern
 * is state: what an image keeps after a failed load, what others see when it changes, and who owns
 * what a provider returns. The light rooms are sampled direction by direction, and once through an
 * image they fill.
 */
#include "host/graphics/images/GRxGraphicsFactory.h"
#include "host/graphics/images/GRxImage.h"
#include "host/graphics/images/GRxImageProvider.h"
#include "host/graphics/images/GRxImageUtils.h"
#include "host/graphics/images/GRxLightRoom.h"
#include "host/graphics/values/GRxColor.h"
#include "host/platform/CDC.h"
#include "host/platform/Files.h"
#include "host/platform/ImageFile.h"
#include "host/platform/Ole.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <numbers>
#include <thread>

namespace {

using Bytes = std::vector<std::uint8_t>;

// Two rows of three pixels, all different, the lower right one grey.
const Bytes c_pixels = {255, 0, 0, 255, 0,  255, 0,  255, 77, 77, 77, 255,  //
                        0,   0, 9, 255, 77, 77,  78, 255, 0,  0,  0,  255};

// Joins without a separator, so the temporary path has to end in one.
WString TempFile(const WString& name) {
  WString path;
  GetTempPath(path);
  return path + name;
}

// Besides returning the bytes it leaves GRxImageTest.png in the temporary folder, which
// FailedLoadsLeaveThePictureAsItWas then loads by name.
Bytes PngBytes() {
  const WString path = TempFile(u"GRxImageTest.png");
  EXPECT_TRUE(WriteImageFile(path, 3, 2, c_pixels.data(), 96));
  std::ifstream file(ToUtf8(path), std::ios::binary);
  return Bytes(std::istreambuf_iterator<char>(file), {});
}

TEST(GRxImage, FailedLoadsLeaveThePictureAsItWas) {
  const Bytes png = PngBytes();
  const WString damaged = TempFile(u"GRxImageTestDamaged.png");
  // Half a PNG. The temporary stream closes at the end of the statement, so the file is complete
  // on disk before it is loaded.
  std::ofstream(ToUtf8(damaged), std::ios::binary).write(reinterpret_cast<const char*>(png.data()), png.size() / 2);

  GRxImage image;
  EXPECT_FALSE(image.LoadFile(damaged));
  EXPECT_FALSE(image.IsValid());
  ASSERT_TRUE(image.LoadFile(TempFile(u"GRxImageTest.png")));
  EXPECT_TRUE(image.IsOn());
  EXPECT_EQ(*image.SharedPixels(), c_pixels);

  // Every call below must fail without touching the image, so one comparison with this copy at the
  // end covers them all.
  const GRxImage before = image;
  EXPECT_FALSE(image.LoadFile(damaged));
  EXPECT_FALSE(image.LoadFile(TempFile(u"no such file.png")));
  EXPECT_FALSE(image.LoadBytes({}));
  EXPECT_FALSE(image.FillFromBitmap(nullptr, 0));
  EXPECT_FALSE(image.SetSize(0, 5));
  // 2^40 pixels: each side fits its type, but the product overflows 32 bits.
  EXPECT_FALSE(image.SetSize(1 << 20, 1 << 20));
  EXPECT_EQ(image, before);
  // The image still counts as loaded from its last good file, not from the damaged one tried
  // since.
  EXPECT_TRUE(GRxImageLoadHelper().IsLoaded(1, &image, TempFile(u"GRxImageTest.png"), false));
  EXPECT_FALSE(GRxImageLoadHelper().IsLoaded(1, &image, damaged, false));
}

TEST(GRxImage, SharedPixelsStayWhenTheImageChanges) {
  GRxImage image;
  ASSERT_TRUE(image.SetSize(2, 2));
  image.GetPixels()[0] = 7;
  const auto shared = image.SharedPixels();
  // The buffer handed out above must keep its 7, so the image has to write the 8 into one of its
  // own.
  image.GetPixels()[0] = 8;
  EXPECT_EQ(shared->front(), 7);
  EXPECT_EQ(image.SharedPixels()->front(), 8);
}

TEST(GRxImage, IsComparedAsItIsNow) {
  GRxImage one, other;
  ASSERT_TRUE(one.SetSize(9, 9) && other.SetSize(9, 9));
  // Comparing before the change matters: anything remembered from this comparison is out of date
  // after the next line.
  EXPECT_EQ(one, other);
  // The last byte of 9 * 9 * 4 = 324, so the comparison has to reach the very end.
  one.GetPixels()[323] = 7;
  EXPECT_NE(one, other);
  other.GetPixels()[323] = 7;
  EXPECT_EQ(one, other);
}

TEST(GRxImage, SeveralThreadsShareItsSmallerPictures) {
  GRxImage image;
  ASSERT_TRUE(image.SetSize(300, 200));
  const GRxPicture picture{image.SharedPixels(), 300, 200};
  const void* found[4];
  {
    // The threads join when this vector goes out of scope, before the addresses are read. Each
    // writes only its own element of found.
    std::vector<std::jthread> threads;
    for (const void*& first : found)
      threads.emplace_back([&] { first = image.SharedSmallerPictures()->Of(picture).front().pixels->data(); });
  }
  // Equal addresses show that all threads got the same pixels, not just equal ones.
  for (const void* first : found) EXPECT_EQ(first, found[0]);
}

TEST(GRxImage, OnlyTheExactKeyColourIsSeeThrough) {
  for (std::int32_t bits : {24, 32}) {
    HostBitmap bitmap(3, 2, bits);
    // The bitmap holds blue first and c_pixels red first, hence 2 - part.
    for (std::int32_t i = 0; i < 6; ++i)
      for (int part = 0; part < 3; ++part) bitmap.Pixel(i % 3, i / 3)[2 - part] = c_pixels[4 * i + part];
    const GRxColor grey(77 / 255.0f, 77 / 255.0f, 77 / 255.0f, 1);
    Bytes expected = c_pixels;
    // The alpha of the third pixel, 77, 77, 77. The fifth, 77, 77, 78, is one step away and must
    // stay opaque.
    expected[2 * 4 + 3] = 0;

    GRxImage image;
    ASSERT_TRUE(image.FillFromBitmap(&bitmap, grey.ToGdi()));
    EXPECT_EQ(*image.SharedPixels(), expected);

    // No pixel has this colour, so all of them stay opaque. The key set afterwards has to work on
    // pixels already loaded.
    ASSERT_TRUE(image.FillFromBitmap(&bitmap, 0x010203));
    EXPECT_EQ(*image.SharedPixels(), c_pixels);
    image.SetTransparentColor(grey);
    EXPECT_EQ(*image.SharedPixels(), expected);
  }
}

// A quotient rounded down to a float gives slightly less than the byte when multiplied by 255, so
// cutting off the fraction alone would lose a step. Red ends up in the lowest byte, blue in the
// third.
TEST(GRxColor, BytesSurviveTheWayThroughFloats) {
  for (std::uint32_t byte = 0; byte < 256; ++byte)
    EXPECT_EQ(GRxColor(byte / 255.0f, 0, static_cast<float>(byte / 255.0), 1).ToGdi(), byte | byte << 16);
  // 0.5 gives 127.5, which is cut to 127; 2 and -1 are limited to 255 and 0.
  EXPECT_EQ(GRxColor(0.5f, 2, -1, 1).ToGdi(), 127u | 255u << 8);
}

TEST(GRxImageProvider, ReadsPicturesFromStreams) {
  GRxGraphicsFactory factory;
  GRxImageProvider provider(&factory);
  IStream* stream = nullptr;
  ASSERT_EQ(CreateStreamOnHGlobal(nullptr, true, &stream), S_OK);
  // An empty stream gives no image.
  EXPECT_EQ(provider.GetImageFromStream(stream, false), nullptr);

  const Bytes png = PngBytes();
  ASSERT_EQ(stream->Write(png.data(), static_cast<std::uint32_t>(png.size()), nullptr), S_OK);
  // Writing leaves the stream at its end and nothing here moves it back, so the provider must read
  // from the start by itself, both times. The caller owns the images.
  const std::unique_ptr<GRxImage> plain(provider.GetImageFromStream(stream, false));
  const std::unique_ptr<GRxImage> transparent(provider.GetImageFromStream(stream, true));
  ASSERT_TRUE(plain && transparent);
  EXPECT_EQ(*plain->SharedPixels(), c_pixels);
  EXPECT_EQ(transparent->GetPixels()[2 * 4 + 3], 0);
  EXPECT_EQ(transparent->GetPixels()[4 * 4 + 3], 255);
  // The count drops to zero only if the provider has kept no reference to the stream.
  EXPECT_EQ(stream->Release(), 0u);
}

TEST(GRxImageProvider, MakesItsImageOnceAndAgainWhenInvalidated) {
  struct Provider : GRxImageProvider {
    using GRxImageProvider::GRxImageProvider;
    // Counts the calls, which shows whether GetImage makes an image or returns the one it has.
    GRxImage* CreateImage() override {
      ++made;
      return GRxImageProvider::CreateImage();
    }
    int made = 0;
  };
  GRxGraphicsFactory factory;
  Provider provider(&factory);
  EXPECT_FALSE(provider.HasImage());
  GRxImage* image = provider.GetImage();
  EXPECT_EQ(provider.GetImage(), image);
  EXPECT_EQ(provider.made, 1);

  provider.Invalidate(false);  // now the caller's
  EXPECT_FALSE(provider.HasImage());
  // Invalidate(false) let go of the image without deleting it. After Invalidate(true) this would
  // delete it twice.
  delete image;
  provider.GetImage();
  provider.Invalidate(true);
  EXPECT_FALSE(provider.HasImage());
  EXPECT_EQ(provider.made, 2);
}

// Walks once around the room, or from pole to pole, and counts where light begins.
TEST(GRxLightRoom, HasAsManyLightsAsAskedFor) {
  // The axis is not of unit length and start is not perpendicular to it, so the rooms have to cope
  // with both.
  const OlGeVector3d axis(0, 0, 2), start(3, 0, 1);
  constexpr int c_steps = 7200;
  const auto lights = [&](const GRxLightRoom& room, bool around, double& share) {
    int begins = 0, lit = 0;
    // Around the room, the direction just before the first step decides, so a light across the
    // seam is not counted twice. From pole to pole nothing comes before, so a light on the first
    // pole counts as a beginning.
    bool before = room.Meets(around ? OlGeVector3d(1, -1e-6, 0) : OlGeVector3d(0, 0, -1)) && around;
    for (int i = 0; i < c_steps; ++i) {
      // Half a step off, so that samples avoid round angles, where lights may begin or end.
      const double angle = (i + 0.5) * (around ? 2 : 1) * std::numbers::pi / c_steps;
      const OlGeVector3d d = around ? OlGeVector3d(std::cos(angle), std::sin(angle), 0)
                                    : OlGeVector3d(std::sin(angle), 0, std::cos(angle));
      const bool now = room.Meets(d);
      begins += now && !before;
      lit += now;
      before = now;
    }
    share = static_cast<double>(lit) / c_steps;
    return begins;
  };
  double share;
  // A light every 2 * pi / 9, that is 40 degrees, makes nine in a full turn, each lit for 0.3 of
  // that.
  EXPECT_EQ(lights(GRxCylinderLightRoom(2 * std::numbers::pi / 9, 0.3, axis, start, 0, false), true, share), 9);
  EXPECT_NEAR(share, 0.3, 0.01);
  EXPECT_EQ(lights(GRxRingLightRoom(0, 0.6, 5, axis, start, 0, false), false, share), 5);
  EXPECT_NEAR(share, 0.6, 0.01);

  GRxImage image;
  ASSERT_TRUE(image.SetSize(64, 64));
  // Two rings share 180 degrees and are lit for half of it: from 0 to 45 and from 90 to 135.
  image.Fill(GRxRingLightRoom(0, 0.5, 2, axis, start, 0, false));  // rings around the line of sight
  const auto red = [&](int x, int y) { return image.GetPixels()[4 * (64 * y + x)]; };
  EXPECT_EQ(red(32, 32), 255);  // reflects back to the eye
  EXPECT_EQ(red(32, 52), 0);    // 0.64 of the radius: 80 degrees away, the first ring ends at 45
  EXPECT_EQ(red(32, 57), 255);  // 0.8: 106 degrees, in the second ring
}

}  // namespace
