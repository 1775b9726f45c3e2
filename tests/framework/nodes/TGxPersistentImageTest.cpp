/*
 * Checks an image that is saved with its document: pixels are painted into it, SetValid(true)
 * takes them over into a cache, and it is the cache that gets saved, copied out and cloned. Until
 * that call, new paint does not show in the cache. Further tests cover who releases the image, and
 * formats older and newer than the current one.
 */
#include "framework/nodes/TGxPersistentImage.h"

#include "app/model/Document.h"
#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/view/TGxTextureStyleManager.h"
#include "tests/support/OldVersion.h"

#include <gtest/gtest.h>

namespace {

constexpr std::uint8_t c_red[] = {250, 10, 20, 255}, c_blue[] = {10, 20, 250, 128};

void Paint(GRxImage* image, std::int32_t width, std::int32_t height, const std::uint8_t (&color)[4]) {
  // SetSize has to come first, as it provides the pixels written below. A failure here ends Paint
  // but not the test that called it.
  ASSERT_TRUE(image && image->SetSize(width, height));
  for (std::int32_t i = 0; i < 4 * width * height; ++i) image->GetPixels()[i] = color[i % 4];
}

bool Shows(GRxImage* image, std::int32_t width, std::int32_t height, const std::uint8_t (&color)[4]) {
  GRxImage expected;
  Paint(&expected, width, height, color);
  return image && *image == expected;
}

class TGxPersistentImageTest : public testing::Test {
 protected:
  TGxPersistentImage* Load(RSeDatabase& loaded) {
    // Makes the picture a root of its segment, where it can be found again as number 2. The result
    // belongs to the database passed in and is gone with it.
    document.Graphics()->AddRoot(picture);
    loaded.Restore(document.Save());
    return RSe::Cast<TGxPersistentImage>(loaded.FindSegment(u"PmGraphicsSegment")->Root(2).Target());
  }

  Document document;
  RSeDatabase loaded;
  TGxPersistentImage* picture = RSe::New<TGxPersistentImage>(document.Graphics());
};

TEST_F(TGxPersistentImageTest, ComesBackWithItsDocument) {
  EXPECT_FALSE(picture->SetValid(true)) << "nothing painted yet";
  EXPECT_FALSE(picture->IsValid() || picture->HasImage());
  Paint(picture->GetImage(), 3, 2, c_red);
  EXPECT_TRUE(picture->SetValid(true));

  TGxPersistentImage* restored = Load(loaded);
  ASSERT_TRUE(restored);
  EXPECT_TRUE(restored->IsValid());
  EXPECT_TRUE(Shows(restored->GetImage(), 3, 2, c_red));
  EXPECT_TRUE(restored->GetImage()->IsOn());
  EXPECT_FLOAT_EQ(restored->GetImage()->GetTolerance(), 0.01f);
  // Without an image to fill the answer is false, even though the cache is valid.
  EXPECT_FALSE(restored->FillImageFromCache(nullptr));
}

TEST_F(TGxPersistentImageTest, KeepsWhatWasPaintedLast) {
  Paint(picture->GetImage(), 3, 2, c_red);
  picture->SetValid(true);
  // Painting into a new blank image leaves the cache with the 3 by 2 red one, until SetValid takes
  // over the 1 by 4 blue one.
  Paint(picture->GetNewBlankImage(), 1, 4, c_blue);
  GRxImage copy;
  EXPECT_TRUE(picture->FillImageFromCache(&copy));
  EXPECT_TRUE(Shows(&copy, 3, 2, c_red)) << "until it is told";
  EXPECT_TRUE(picture->SetValid(true));
  EXPECT_TRUE(Shows(Load(loaded)->GetImage(), 1, 4, c_blue));
}

TEST_F(TGxPersistentImageTest, ClonesAreOnTheirOwn) {
  Paint(picture->GetImage(), 2, 2, c_red);
  picture->SetValid(true);
  auto* clone = static_cast<TGxPersistentImage*>(RSeCloneCommander().Copy({picture}, document.Graphics()).at(0));
  EXPECT_TRUE(clone->IsValid());
  Paint(clone->GetNewBlankImage(), 2, 2, c_blue);
  clone->SetValid(true);
  GRxImage copy;
  EXPECT_TRUE(picture->FillImageFromCache(&copy));
  EXPECT_TRUE(Shows(&copy, 2, 2, c_red));
  // The clone has to keep its pixels when the original goes.
  delete picture;
  EXPECT_TRUE(Shows(clone->GetImage(), 2, 2, c_blue));
}

TEST_F(TGxPersistentImageTest, LeavesAPictureAloneThatAnotherHasTaken) {
  TGxTextureStyle style;
  Paint(picture->GetImage(), 2, 2, c_red);
  const std::int32_t id = style.AddImage(picture->GetImage());
  // The style holds the image now. This has to be said before the delete, or the picture would
  // release what the style still shows.
  picture->SetProviderToHandleImageRelease(false);
  delete picture;
  EXPECT_TRUE(Shows(style.GetImage(id), 2, 2, c_red));
}

// Version 0 did not say whether the pixels are valid, and what a newer one says about them is not known here.
TEST_F(TGxPersistentImageTest, OfAnotherVersionIsToBeValidated) {
  for (const std::uint16_t version : {std::uint16_t{0}, VersionAfter<TGxPersistentImage>()}) {
    StoreAs<TGxPersistentImage>(document, version, [version](const TGxPersistentImage&, RSeStream& stream) {
      stream.Write(true), stream.Write(true);
      // The height comes first, then the width: 1 and 2 give a picture two wide and one high.
      stream.Write(std::int32_t{1}), stream.Write(std::int32_t{2});
      for (int spare = 0; spare < 5; ++spare) stream.Write(std::uint8_t{0});
      for (int pixel = 0; pixel < 2; ++pixel) stream.Write(c_blue, 4);
      // A newer version goes on with values this reader does not know, after pixels that it does.
      if (version > 0) stream.Write(true), stream.Write(1.5);
    });
    // A fresh database for each version, hiding the fixture's.
    RSeDatabase loaded;
    TGxPersistentImage* restored = Load(loaded);
    EXPECT_FALSE(restored->IsValid());
    // The pixels were read although they were not valid, so they can be validated without painting
    // again.
    EXPECT_TRUE(restored->SetValid(true));
    EXPECT_TRUE(Shows(restored->GetImage(), 2, 1, c_blue));
  }
}

}  // namespace
