/*
 * Checks small graphics values and the holders around them: that values survive a trip through
 * their codec, that colours, markers and curves follow their numeric rules, and that shared data
 * is let go when its owner ends. Lifetimes are read from the use count of a shared pointer, which
 * returns to 1 once the holder has released its copy. The tests share no state of their own, apart
 * from the template that stores a value and loads it again.
 */
#include "host/geometry/OlGeCurve3d.h"
#include "host/graphics/images/GRxImage.h"
#include "host/graphics/images/GRxMarkerStyle.h"
#include "host/graphics/values/GRxCurveCache.h"
#include "host/graphics/values/GRxGeometryResource.h"
#include "host/graphics/values/GRxLineStyle.h"
#include "host/graphics/values/GRxMaterial.h"
#include "host/graphics/values/GRxPoint3f.h"
#include "host/graphics/values/GRxTransactedNonRSeData.h"
#include "host/runtime/RSeCodec.h"
#include "host/runtime/RSeDatabase.h"

#include <gtest/gtest.h>

namespace {

template <class T>
T StoredAndLoaded(const T& value) {
  // Saves and loads in memory with one context. Bytes left over at the end mean that Load reads
  // less than Save wrote, which equal values alone would not show.
  RSeMetaContext context;
  RSeStream out(context);
  RSeCodec<T>::Save(value, out);
  const RSeBytes bytes = out.TakeBytes();
  RSeStream in(bytes, context);
  T loaded;
  RSeCodec<T>::Load(loaded, in);
  EXPECT_EQ(in.Remaining(), 0u);
  return loaded;
}

TEST(GRxValues, AreStoredWhole) {
  // The numbers all differ, so fields that were swapped or skipped come back unequal.
  GRxMaterial material({1, 2, 3, 4}, {5, 6, 7, 8}, {9, 10, 11, 12}, {13, 14, 15, 16}, 17);
  material.SetTransparency(0.25f);
  EXPECT_EQ(StoredAndLoaded(material), material);
  EXPECT_EQ(StoredAndLoaded(GRxMaterial::notAMaterial), GRxMaterial::notAMaterial);

  GRxLineStyle style(3, 0.5f);
  style.SetCustomPattern(2, 0xf0f0);
  style.SetLineDefinition(1);
  style.SetDashPattern(std::vector<double>{0.1, 0.2, 0.3});
  style.SetScale(4);
  style.spare1 = 5, style.spare2 = 6, style.spare3 = true;
  EXPECT_EQ(StoredAndLoaded(style), style);

  const std::vector<GRxColor> colors = {{1, 2, 3, 4}, GRxColor::specialColor2};
  EXPECT_EQ(StoredAndLoaded(colors), colors);
  const std::vector<GRxPoint3f> points = {{1, 2, 3}, {4, 5, 6}};
  EXPECT_EQ(StoredAndLoaded(points), points);
}

TEST(GRxMaterial, TakesItsOpacityFromTheColour) {
  // An alpha from 0 to 1 is kept, and one outside that range counts as 1. It is not clamped to the
  // nearer end: -1 gives 1, not 0.
  const struct { float alpha, transparency; } cases[] = {{1, 1}, {0.25f, 0.25f}, {-1, 1}, {3, 1}, {0, 0}};
  for (const auto& test : cases) {
    const GRxColor color(0.1f, 0.2f, 0.3f, test.alpha);
    const GRxMaterial material(color);
    EXPECT_EQ(material.GetTransparency(), test.transparency);
    EXPECT_EQ(material.GetColor(GRxMaterial::Diffuse), color);
    EXPECT_EQ(material.GetColor(GRxMaterial::Ambient), color);
    EXPECT_EQ(material.GetColor(GRxMaterial::Specular), GRxColor(0, 0, 0, 1));
  }
}

TEST(GRxMarkerStyle, NumbersThePicturesThatTheApplicationSupplies) {
  GRxMarkerStyleManager manager;
  EXPECT_EQ(manager.GetStyle(3), nullptr);
  // The answer is 1 when the style was made and 0 when the number was there already.
  EXPECT_EQ(manager.AddStyle(3), 1);
  EXPECT_EQ(manager.AddStyle(3), 0);
  GRxMarkerStyle* style = manager.GetStyle(3);
  ASSERT_NE(style, nullptr);
  GRxImage supplied;
  supplied.SetSize(3, 2);
  GRxMarkerStyle::Supply(4822, supplied);
  // Pictures are numbered from 0 in the order in which they are added, so the supplied 4822 gets
  // index 1 and the last one gets 39. Index 40 and index -1 find nothing.
  for (std::int32_t i = 0; i < 40; ++i) ASSERT_EQ(style->AddImage(4821 + i), i);
  EXPECT_EQ(*style->GetPicture(1).pixels, *supplied.SharedPixels());
  EXPECT_EQ(style->GetPicture(1).height, 2);
  EXPECT_EQ(style->GetPicture(2).height, GRxMarkerStyle::c_size) << "a stand-in";
  EXPECT_EQ(style->GetPicture(-1).pixels, nullptr);
  EXPECT_EQ(style->GetPicture(40).pixels, nullptr);
  style->Reset();
  // Reset starts the numbering again at 0.
  EXPECT_EQ(style->AddImage(23550), 0);
}

TEST(GRxCurve, SamplesRoundCurvesCloselyAtAnySize) {
  for (double radius : {0.001, 1.0, 1e6}) {
    const OlGeCircArc3d circle({}, {radius, 0, 0}, {0, radius, 0}, 0, 6.283185307179586);
    const std::vector<OlGePoint3d> points = GRxSampleCurve(circle);
    EXPECT_LT(points.size(), 100u);
    for (std::size_t i = 1; i < points.size(); ++i) {
      // The middle of a chord is where it strays furthest from the arc. With n equal chords it
      // falls short by 1 - cos(pi / n) of the radius, so 0.001 needs at least 71 of them, while
      // the limit of 100 points keeps the sampling from growing with the radius.
      const OlGeVector3d middle = (points[i].asVector() + points[i - 1].asVector()) / 2;
      EXPECT_NEAR(middle.length() / radius, 1, 0.001);
    }
  }
  EXPECT_TRUE(GRxCurve(nullptr).Points().empty());
}

TEST(GRxGeometryResource, LivesAsLongAsItsSegment) {
  const auto points = std::make_shared<std::vector<GRxPoint3f>>(3);
  {
    RSeDatabase database;
    GRxGeometryResource* resource = GRxGeometryResource::Create(database.CreateSegment(u"PmGraphicsSegment"));
    ASSERT_NE(resource, nullptr);
    resource->SetRenderGeometry(points);
    // One use is the variable here and the other is the resource, which ends with the database and
    // its segment.
    EXPECT_EQ(points.use_count(), 2);
  }
  EXPECT_EQ(points.use_count(), 1);
}

TEST(GRxGeometryResourceList, KeepsAListForEachLevel) {
  const SmartPtr<GRxGeometryResourceList> faces(new GRxGeometryResourceList);
  EXPECT_FALSE(faces->HasEntries());
  // GetChild only looks and makes nothing. EnsureList makes a list on the first call and returns
  // the same one afterwards.
  EXPECT_EQ(faces->GetChild(2), nullptr);
  GRxGeometryResourceList* level = faces->EnsureList(2);
  EXPECT_EQ(faces->EnsureList(2), level);
  EXPECT_EQ(faces->GetChild(2), level);
  EXPECT_EQ(faces->GetChild(1), nullptr);

  const auto points = std::make_shared<int>(1);
  // The address serves as a key: the same key finds the same resource until Release drops it
  // together with its arrays.
  level->EnsureResource(&level)->arrays = points;
  EXPECT_EQ(level->EnsureResource(&level)->arrays, points);
  level->Release(&level);
  EXPECT_EQ(points.use_count(), 1);
  faces->Clear();
  EXPECT_FALSE(faces->HasEntries());
}

// A bulletin may outlive the data that it watches, and the data its bulletin.
TEST(GRxTransactedNonRSeData, BulletinsLoseTheirWayBackWithTheData) {
  struct Data : GRxTransactedNonRSeData {
    void Clear() override {}
    void Register(RSeDatabase*, RSeSegment*) override {}
    void Attach(GRxTransactedNonRSeDataPtrBase* pointer) override {
      // Keeps the first bulletin, so validating again does not cut off those who already hold it.
      if (!bulletin) bulletin = std::make_shared<GRxNonRSeDataHolderBase>(pointer);
    }
    std::shared_ptr<GRxNonRSeDataHolderBase> bulletin;
  };
  std::shared_ptr<GRxNonRSeDataHolderBase> bulletin;
  {
    GRxTransactedNonRSeDataPtrBase pointer;
    // Validating is allowed before there is any data.
    pointer.Validate();
    Data* data = new Data;
    pointer.Set(data);
    pointer.Validate();
    bulletin = data->bulletin;
    ASSERT_NE(bulletin, nullptr);
    EXPECT_EQ(bulletin->GetPointer(), &pointer);
    pointer.Validate();
    EXPECT_EQ(data->bulletin, bulletin);
    // A copy of the pointer starts without data, so the data keeps a single owner.
    EXPECT_EQ(GRxTransactedNonRSeDataPtrBase(pointer).Get(), nullptr);
    // Declared last and so destroyed first, this holder goes while the pointer still lives. The
    // bulletin kept outside the block covers the opposite order.
    const GRxNonRSeDataHolderBase another(&pointer);  // goes first
  }
  EXPECT_EQ(bulletin->GetPointer(), nullptr);
}

}  // namespace
