/*
 * Writes small generated pictures to a scratch folder and checks what comes back, both as decoded
 * pixels and as raw bytes at fixed places of the PNG, JPEG and BMP formats. Gradient makes the
 * pixels, four bytes each with the bottom row first, which is also the order in which the readers
 * hand them back. ReadBytes fetches a written file as it lies on the disk, so that a test can look
 * into it or damage it before giving it to ReadImage. The last two tests cover a picture saved
 * through GDI+ and a PNG of sixteen bits a channel.
 */
#include "host/platform/ImageFile.h"

#include "host/platform/Files.h"
#include "host/platform/GdiPlus.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdio>
#include <cstdlib>
#include <random>

#include <jpeglib.h>

namespace {

using Bytes = std::vector<std::uint8_t>;

// Smooth, so that a JPEG keeps it nearly: red grows to the right, green upwards, alpha too.
Bytes Gradient(std::int32_t width, std::int32_t height) {
  // The divisions are of whole numbers, so no part reaches 255: at a width of 2 the reds are 0 and
  // 127.
  Bytes rgba;
  for (std::int32_t y = 0; y < height; ++y)
    for (std::int32_t x = 0; x < width; ++x)
      for (std::int32_t part : {255 * x / width, 255 * y / height, 40, 255 * y / height})
        rgba.push_back(static_cast<std::uint8_t>(part));
  return rgba;
}

Bytes ReadBytes(const WString& path) {
  // One megabyte is the most that is read; the buffer then shrinks to the count that Read returns.
  // A larger file would come back cut.
  Bytes bytes(1 << 20);
  HostFile file;
  EXPECT_TRUE(file.Open(path));
  bytes.resize(file.Read(bytes.data(), static_cast<std::uint32_t>(bytes.size())));
  return bytes;
}

}  // namespace

TEST(ImageFile, ComesBackAsItWasWritten) {
  const ScratchFolder folder;
  const Bytes picture = Gradient(37, 21);
  // PNG must return each byte unchanged, JPEG may be off by 12. The endings in capitals show that
  // case does not matter when the format is chosen.
  const struct {
    const char16_t* name;
    int tolerance;
    bool alpha;
  } cases[] = {{u"a.png", 0, true}, {u"b.PNG", 0, true}, {u"c.jpg", 12, false}, {u"d.JPEG", 12, false}};
  for (const auto& c : cases) {
    ASSERT_TRUE(WriteImageFile(folder.path + c.name, 37, 21, picture.data(), 254));
    std::int32_t width = 0, height = 0;
    Bytes read;
    ASSERT_TRUE(ReadImageFile(folder.path + c.name, width, height, read));
    EXPECT_EQ(width, 37);
    EXPECT_EQ(height, 21);
    ASSERT_EQ(read.size(), picture.size());
    int worst = 0;
    // Every fourth byte is alpha, which JPEG cannot store, so 255 is expected there instead of
    // what was written.
    for (std::size_t i = 0; i < read.size(); ++i)
      worst = std::max(worst, std::abs(read[i] - (i % 4 == 3 && !c.alpha ? 255 : picture[i])));
    EXPECT_LE(worst, c.tolerance) << ToUtf8(c.name);
  }
  // An ending that is not supported, a folder that does not exist and a width of zero each make
  // the writer return false.
  EXPECT_FALSE(WriteImageFile(folder.path + u"e.gif", 37, 21, picture.data(), 96));
  EXPECT_FALSE(WriteImageFile(folder.path + u"no\\folder.png", 37, 21, picture.data(), 96));
  EXPECT_FALSE(WriteImageFile(folder.path + u"f.png", 0, 21, picture.data(), 96));
}

TEST(ImageFile, RecordsTheResolution) {
  const ScratchFolder folder;
  const Bytes picture = Gradient(2, 3);
  ASSERT_TRUE(WriteImageFile(folder.path + u"a.png", 2, 3, picture.data(), 254));
  ASSERT_TRUE(WriteImageFile(folder.path + u"a.jpg", 2, 3, picture.data(), 254));
  ASSERT_TRUE(WriteImageFile(folder.path + u"a.bmp", 2, 3, picture.data(), 254));
  const Bytes png = ReadBytes(folder.path + u"a.png"), jpg = ReadBytes(folder.path + u"a.jpg"),
              bmp = ReadBytes(folder.path + u"a.bmp");
  // 254 dots an inch are 254 / 0.0254 = 10000 a metre, or 0x2710, here with the high byte first.
  // The closing 1 says that the unit is the metre.
  const Bytes perMetre = {'p', 'H', 'Y', 's', 0, 0, 0x27, 0x10, 0, 0, 0x27, 0x10, 1};  // 10000 a metre
  // The signature takes 8 bytes, the IHDR chunk 25 and the length of the next chunk 4, so the name
  // of that chunk starts at 37.
  EXPECT_TRUE(std::equal(perMetre.begin(), perMetre.end(), png.begin() + 37));
  // The JFIF header has its unit at byte 13, where 1 means dots an inch, followed by both
  // densities in two bytes each, high byte first.
  EXPECT_EQ(Bytes(jpg.begin() + 13, jpg.begin() + 18), (Bytes{1, 0, 254, 0, 254}));
  // BMP also counts by the metre, but with the low byte first.
  EXPECT_EQ(Bytes(bmp.begin() + 38, bmp.begin() + 42), (Bytes{0x10, 0x27, 0, 0}));
  // Two pixels a row and two bytes to fill it up; the bottom left pixel comes first, blue before red.
  ASSERT_EQ(bmp.size(), 54u + 3 * 8);
  EXPECT_EQ(Bytes(bmp.begin() + 54, bmp.begin() + 62), (Bytes{40, 0, 0, 40, 0, 127, 0, 0}));
}

// As programs for print save them: cyan, magenta, yellow and black.
static Bytes PrintersJpeg(const std::array<std::uint8_t, 4>& values, bool isMarked) {
  // jpeg_mem_dest allocates the buffer, and jpeg_destroy_compress does not release it. It is
  // therefore copied after jpeg_finish_compress has set its final size, then freed here.
  unsigned char* file = nullptr;
  unsigned long size = 0;
  jpeg_compress_struct jpeg;
  jpeg_error_mgr errors;
  jpeg.err = jpeg_std_error(&errors);
  jpeg_create_compress(&jpeg);
  jpeg_mem_dest(&jpeg, &file, &size);
  jpeg.image_width = jpeg.image_height = 1;
  jpeg.input_components = 4;
  jpeg.in_color_space = JCS_CMYK;
  jpeg_set_defaults(&jpeg);
  // This has to follow jpeg_set_defaults, which makes its own choice about the marker from the
  // colour space.
  jpeg.write_Adobe_marker = isMarked;
  jpeg_start_compress(&jpeg, TRUE);
  Bytes row(values.begin(), values.end());
  for (JSAMPROW from = row.data(); jpeg.next_scanline < jpeg.image_height;) jpeg_write_scanlines(&jpeg, &from, 1);
  jpeg_finish_compress(&jpeg);
  jpeg_destroy_compress(&jpeg);
  const Bytes bytes(file, file + size);
  std::free(file);
  return bytes;
}

// With the Adobe marker the inks are stored inverted, so 255 means no ink. Both files describe the
// same colour: no cyan, full magenta and yellow, and a fifth of black, which leaves 255 * 204 /
// 255 = 204 of red. The unmarked one says it with 51 of black, as 255 - 51 = 204.
TEST(ImageFile, MixesTheInksOfJpegsForPrint) {
  for (const auto& [file, isTurnedRound] :
       {std::pair(PrintersJpeg({255, 0, 0, 204}, true), true), {PrintersJpeg({0, 255, 255, 51}, false), false}}) {
    std::int32_t width = 0, height = 0;
    Bytes read;
    ASSERT_TRUE(ReadImage(file, width, height, read)) << isTurnedRound;
    ASSERT_EQ(read.size(), 4u);
    EXPECT_NEAR(read[0], 204, 3) << isTurnedRound;  // a darker red
    EXPECT_LE(read[1] + read[2], 6) << isTurnedRound;
    EXPECT_EQ(read[3], 255);
  }
}

TEST(ImageFile, PassesOverThePaddingOfJpegsButNotOverLeftData) {
  const ScratchFolder folder;
  ASSERT_TRUE(WriteImageFile(folder.path + u"a.jpg", 64, 48, Gradient(64, 48).data(), 96));
  const Bytes whole = ReadBytes(folder.path + u"a.jpg");
  std::int32_t width = 0, height = 0;
  Bytes expected, read;
  ASSERT_TRUE(ReadImage(whole, width, height, expected));
  Bytes padded = whole, continued = whole;
  // The last two bytes are the end marker, so the zeros land between the picture's data and that
  // marker.
  padded.insert(padded.end() - 2, 40, 0);
  // These are the last 40 bytes of the picture's own data once more. Unlike zeros they look like
  // more picture, so the decoder must refuse the file.
  continued.insert(continued.end() - 2, whole.end() - 42, whole.end() - 2);
  EXPECT_TRUE(ReadImage(padded, width, height, read));
  EXPECT_EQ(read, expected);
  EXPECT_FALSE(ReadImage(continued, width, height, read));
}

TEST(ImageFile, DamagedOnesAreRefusedOrWhole) {
  const ScratchFolder folder;
  // A fixed seed gives the same damage in each run, so a failure can be repeated.
  std::mt19937 random(11);
  for (const char16_t* name : {u"a.png", u"a.jpg"}) {
    ASSERT_TRUE(WriteImageFile(folder.path + name, 64, 48, Gradient(64, 48).data(), 96));
    const Bytes whole = ReadBytes(folder.path + name);
    int refused = 0;
    for (int i = 0; i < 4000; ++i) {
      Bytes damaged = whole;
      // One round in four cuts the file short; the others overwrite one to three bytes, which may
      // happen to keep their value.
      if (i % 4 == 0) damaged.resize(random() % whole.size());
      else
        for (int change = 0; change < 1 + i % 3; ++change) damaged[random() % whole.size()] = random() & 0xff;
      // These values cannot come from a picture that was read, so they show whether a refusal left
      // the caller's variables alone.
      std::int32_t width = -1, height = -1;
      Bytes rgba = {1, 2, 3};
      if (ReadImage(damaged, width, height, rgba)) {
        EXPECT_EQ(rgba.size(), std::size_t{4} * width * height);
      } else {
        ++refused;
        EXPECT_EQ(rgba, (Bytes{1, 2, 3}));
        EXPECT_EQ(width, -1);
      }
      // A cut of 20 bytes or less may take only the end of the file and leave the picture
      // complete, so just the longer ones must be refused.
      if (i % 4 == 0 && damaged.size() + 20 < whole.size()) {
        EXPECT_EQ(width, -1) << "of " << whole.size() << " bytes " << damaged.size() << " were left";
      }
    }
    // Only 1000 of the 4000 rounds are cuts, so some of the overwritten files have to be refused
    // as well.
    EXPECT_GT(refused, 1000);
  }
}

TEST(GdiPlus, SavesTheTopRowFirst) {
  const ScratchFolder folder;
  Bytes pixels = {1, 2, 3, 255, 0, 0, 0, 255, 7, 8, 9, 128, 0, 0, 0, 255};  // blue, green, red, alpha
  GpBitmap* bitmap = nullptr;
  // The 8 is the length of a row in bytes: two pixels of four bytes.
  ASSERT_EQ(GdipCreateBitmapFromScan0(2, 2, 8, PixelFormat32bppARGB, pixels.data(), &bitmap), 0);
  EXPECT_EQ(GdipBitmapSetResolution(bitmap, 300, 300), 0);
  // The name has no ending, so the encoder alone decides the format, and the file is recognised by
  // its contents when it is read below.
  EXPECT_EQ(GdipSaveImageToFile(bitmap, folder.path + u"picture", &c_pngEncoder, nullptr), 0);
  EXPECT_NE(GdipSaveImageToFile(bitmap, folder.path + u"none\\picture", &c_pngEncoder, nullptr), 0);
  EXPECT_EQ(GdipDisposeImage(bitmap), 0);
  std::int32_t width, height;
  Bytes rgba;
  ASSERT_TRUE(ReadImageFile(folder.path + u"picture", width, height, rgba));
  // ReadImageFile puts the bottom row first, so the pixel that began the second row given to GDI+
  // now leads, with blue and red exchanged.
  EXPECT_EQ(Bytes(rgba.begin(), rgba.begin() + 4), (Bytes{9, 8, 7, 128}));
}

TEST(DeepPng, IsNoBrighterThanOneOfEightBits) {
  constexpr std::uint8_t c_file[] =  // one pixel of 0x4040, 0x8080, 0xc0c0, and no gamma chunk
      "\x89\x50\x4e\x47\x0d\x0a\x1a\x0a\x00\x00\x00\x0d\x49\x48\x44\x52\x00\x00\x00\x01\x00\x00\x00\x01"
      "\x10\x02\x00\x00\x00\xc0\xe7\x8f\x9d\x00\x00\x00\x0f\x49\x44\x41\x54\x78\x9c\x63\x70\x70\x68\x68"
      "\x38\x70\x00\x00\x08\x87\x03\x01\xb3\x71\xbd\xd3\x00\x00\x00\x00\x49\x45\x4e\x44\xae\x42\x60\x82";
  std::int32_t width, height;
  std::vector<std::uint8_t> rgba;
  ASSERT_TRUE(ReadImage(c_file, width, height, rgba));
  // Each channel is scaled linearly, 0x4040 to 0x40. A gamma correction on the way would change
  // the values.
  EXPECT_EQ(rgba, (std::vector<std::uint8_t>{0x40, 0x80, 0xc0, 0xff}));
}
