/*
 * Checks numbered text and texture styles, textures that paint themselves, and the outlines and
 * caps of bodies cut by planes. Drawing goes to a recording target, and the tests read from its
 * calls which style, texture or points arrived there. Styles are handed out by managers under
 * numbers, and drawables carry the number, so the tests also follow how long a number stays valid.
 * The capping tests feed triangles to an outline that stands in the place of the draw target.
 */
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/attributes/TGxTexturePrimAttr.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxSliceOutlineDT.h"
#include "host/scene/view/TGxTextStyleManager.h"
#include "host/scene/view/TGxTextureStyleManager.h"

#include <gtest/gtest.h>

namespace {

TEST(TextStyles, SurviveADocumentAndServeTexts) {
  RSeDatabase database;
  RSeSegment* segment = database.CreateSegment(u"DlDirectorySegment");
  auto* manager = RSe::New<TGxTextStyleManager>(segment);
  segment->AddRoot(RSeRef<TGxTextStyleManager>(manager));
  GRxTextStyleTemplate large;
  large.height = 5;
  EXPECT_EQ(manager->AddStyle(7, large), Added);
  // A number that is taken is refused and keeps its style. The restored manager below still knows
  // the large one and not the default.
  EXPECT_EQ(manager->AddStyle(7, {}), AlreadyThere);
  EXPECT_EQ(manager->GetAvailableId(), 8);

  RSeDatabase restored;
  ASSERT_FALSE(restored.Restore(database.Save()).IsError());
  // The cast relies on the manager being the first root of its segment.
  auto* loaded = static_cast<TGxTextStyleManager*>(restored.FindSegment(u"DlDirectorySegment")->Root(1).GetTarget());
  std::int32_t id = -1;
  EXPECT_TRUE(loaded->Exists(large, id));
  EXPECT_EQ(id, 7);
  EXPECT_FALSE(loaded->Exists({}, id));
  // A search that fails leaves the caller's number as it was.
  EXPECT_EQ(id, 7);

  GRxRecordingTarget target;
  TGxGraphicsContext view(&target);
  TGxDisplayListText text(u"A", {}, {1, 0, 0});
  text.SetTextStyle(7);
  // The text knows just the number 7. The attribute brings the manager in which drawing looks that
  // number up.
  text.PushAttribute(new TGxTextStyleManagerPrimAttr(loaded, 1));
  text.Draw(&view, nullptr);
  EXPECT_EQ(target.Find("DrawText").at(0)->primitives.at(0).writing->style, large);
}

TEST(TextureStyles, NeverUseANumberTwice) {
  TGxTextureStyleManager manager;
  EXPECT_EQ(manager.GetStyle(860), nullptr);
  // 1 reports a style that was added, 0 one that was there already.
  EXPECT_EQ(manager.AddStyle(860), 1);
  EXPECT_EQ(manager.AddStyle(860), 0);
  TGxTextureStyle& style = *manager.GetStyle(860);
  // Image numbers begin at 1, so 0 finds nothing.
  EXPECT_EQ(style.GetImage(0), nullptr);
  EXPECT_EQ(style.AddImage(new GRxImage), 1);
  style.RemoveImage(1);
  EXPECT_EQ(style.GetImage(1), nullptr);
  // The number of the removed image is not given out again. Whoever still holds 1 finds nothing
  // instead of a different picture.
  EXPECT_EQ(style.AddImage(new GRxImage), 2);
  // A picture that cannot be loaded gives -1 in place of a number.
  EXPECT_EQ(style.LoadImage(u"/no/such/picture.png"), -1);
  // The built-in style is present without having been added by the test.
  EXPECT_TRUE(manager.GetStyle(TGxTextureStyleManager::BuiltIn)->GetImage(TGxTextureStyleManager::WeldBead)->IsValid());
}

// Paints itself in a grey that changes with every call.
class Grey : public TGxDynamicTexturePrimAttr {
  RSE_CLASS(Grey)
 public:
  // 220 is the texture style that takes up the picture. The test adds it to the manager before the
  // first draw.
  Grey() : TGxDynamicTexturePrimAttr(220, 0, nullptr, 1) {}
  explicit Grey(const RSeStream* stream) : TGxDynamicTexturePrimAttr(stream) {}
  bool FillTexture(GRxImage* image) override {
    // One pixel of four bytes, so the size has to be set before the pixels are written. The bytes
    // hold the number of calls, by which the test tells one filling from the next.
    image->SetSize(1, 1);
    std::fill_n(image->GetPixels(), 4, static_cast<std::uint8_t>(++fills));
    return false;
  }
  int fills = 0;
};

}  // namespace

RSE_REGISTER_PLAIN(Grey, TGxDynamicTexturePrimAttr)

namespace {

TEST(TextureStyles, DynamicTexturesAreMadeWhenNeeded) {
  TGxTextureStyleManager& manager = *TGxDataUtil::GetSceneManager()->GetTextureStyleManager();
  manager.AddStyle(220);
  GRxRecordingTarget target;
  TGxGraphicsContext view(&target);
  TGxDisplayListLine line({}, {1, 0, 0});
  SmartPtr<Grey> grey = new Grey;
  line.PushAttribute(grey);
  // Draws the line once and returns the first byte of the texture in force, or 0 when there is
  // none. The calls are cleared first, so that at(0) means this draw.
  const auto shown = [&] {
    target.calls.clear();
    line.Draw(&view, nullptr);
    const auto texture = target.Find("DrawLineSet").at(0)->state->texture;
    return texture && texture->picture.pixels ? texture->picture.pixels->at(0) : 0;
  };
  EXPECT_EQ(shown(), 1);
  // A second draw uses the finished picture: the count stays at 1.
  EXPECT_EQ(shown(), 1);
  const std::int32_t id = grey->GetTextureID();
  grey->Invalidate();
  // After Invalidate the picture is painted again, but under the same number.
  EXPECT_EQ(shown(), 2);
  EXPECT_EQ(grey->GetTextureID(), id);

  RSeDatabase database;
  const auto copies = RSeCloneCommander().Copy({grey.get()}, database.CreateSegment(u"x"));
  EXPECT_EQ(static_cast<Grey*>(copies.at(0))->GetTextureID(), -1);  // a picture of its own, later
  delete copies.at(0);
  // Deleting the copy must not take the original's picture from the style.
  EXPECT_TRUE(manager.GetStyle(220)->GetImage(id));
  // The line's attributes and grey both hold the attribute. The picture leaves the style when the
  // last of them lets go.
  line.SetAttributes(nullptr);
  grey = nullptr;
  EXPECT_FALSE(manager.GetStyle(220)->GetImage(id));
}

TEST(SliceCapping, DrawsTheOutlineInPlaceOfTheFaces) {
  const std::vector<OlGePlane> planes{{{1, 0, 0}, {1, 0, 0}}, {{0, 1, 0}, {0, 1, 0}}};
  // The triangle has its corners at (0, 0), (4, 0) and (0, 4), and the planes are x = 1 and y = 1.
  // Half follows x = 1 from y = 0 to the slanted edge at y = 3. The other two modes split both
  // lines where they cross, at (1, 1), and take the outer parts or the inner ones.
  const struct {
    std::int32_t slicing;
    std::vector<GRxPoint3f> ends;
  } cases[] = {
      {GRxSlicerCapper::Half, {{1, 0, 0}, {1, 3, 0}}},
      {GRxSlicerCapper::QuarterStays, {{1, 1, 0}, {1, 3, 0}, {3, 1, 0}, {1, 1, 0}}},
      {GRxSlicerCapper::ThreeQuartersStay, {{1, 0, 0}, {1, 1, 0}, {1, 1, 0}, {0, 1, 0}}},
  };
  for (const auto& test : cases) {
    GRxRecordingTarget target;
    TGxGraphicsContext view(&target);
    TGxDisplayListMesh mesh;
    mesh.SetPoints(std::vector<GRxPoint3f>{{0, 0, 0}, {4, 0, 0}, {0, 4, 0}});
    // The second triangle names a point 9 that does not exist. It has to be skipped, so the
    // expected ends come from the first alone.
    mesh.SetConnectivity(std::vector<std::uint32_t>{0, 1, 2, 0, 1, 9});
    GRxSlicerCapper1Q1H3Q capper;
    capper.SetPlanes(test.slicing, planes);
    TGxSliceOutlineDT outline(&capper, GRxColor(1, 0, 0, 1));
    view.GetDrawTargetStack().Push(&outline);
    mesh.Draw(&view, nullptr);
    view.GetDrawTargetStack().Pop();

    // The outline takes the mesh and passes on lines in its own colour. The faces themselves must
    // not get through.
    EXPECT_TRUE(target.Find("DrawIndexedMesh").empty());
    const GRxCall& drawn = *target.Find("DrawLineSet").at(0);
    EXPECT_EQ(drawn.state->color, GRxColor(1, 0, 0, 1));
    const auto& points = drawn.primitives.at(0).points;
    EXPECT_EQ(std::vector(points.begin(), points.end()), test.ends) << test.slicing;
  }
}

// Two solids along the line in which the planes meet, the first of which draws its faces twice.
TEST(SliceCapping, ACreaseIsDrawnWithinWhatIsClosed) {
  // The planes x = 0 and y = 0 meet in the z axis.
  const std::vector<OlGePlane> planes{{{0, 0, 0}, {1, 0, 0}}, {{0, 0, 0}, {0, 1, 0}}};
  GRxSlicerCapper1Q1H3Q capper;
  capper.SetPlanes(GRxSlicerCapper::ThreeQuartersStay, planes);
  GRxRecordingTarget target;
  TGxSliceOutlineDT outline(&capper, GRxColor(1, 0, 0, 1));
  outline.SetTarget(&target);
  const auto draw = [&](float z, std::vector<std::uint32_t> triangles) {  // of a tetrahedron with a corner on the line
    // The axis enters through the base at z and leaves through the tip at z + 2, so a closed body
    // gives a crease of length 2.
    const std::vector<GRxPoint3f> corners{{-3, -3, z}, {3, -3, z}, {0, 3, z}, {0, 0, z + 2}};
    outline.DrawIndexedMesh(corners, triangles, {}, {}, {}, 0, -1, nullptr);
  };
  const auto crease = [&] {
    target.calls.clear();
    outline.DrawCrease();
    const auto drawn = target.Find("DrawLineSet");
    return drawn.empty()
               ? std::vector<GRxPoint3f>()
               : std::vector(drawn[0]->primitives.at(0).points.begin(), drawn[0]->primitives.at(0).points.end());
  };
  // Base and sides are handed over separately, so that a body is closed only after both have come.
  const std::vector<std::uint32_t> base{0, 2, 1}, sides{0, 1, 3, 1, 2, 3, 2, 0, 3};
  draw(5, sides);
  // The faces come mixed between the bodies, with those at 0 given twice. Neither the order nor
  // the repetition may change the result: one piece from 0 to 2 and one from 5 to 7.
  for (const float z : {0.0f, 5.0f, 0.0f}) draw(z, base);
  draw(0, sides);
  draw(0, sides);
  EXPECT_EQ(crease(), (std::vector<GRxPoint3f>{{0, 0, 0}, {0, 0, 2}, {0, 0, 5}, {0, 0, 7}}));
  // One more base comes without its sides, and no crease is drawn.
  draw(0, base);
  EXPECT_TRUE(crease().empty());
}

TEST(SliceCapping, CapsGetNormalsAndTextureCoordinates) {
  const std::vector<GRxPoint3f> points{{0, 0, 5}, {2, 0, 5}, {0, 2, 5}};
  std::vector<GRxVector3f> normals;
  std::vector<GRxTexCoord2> texCoords;
  // The triangle with point 8 is out of range and must be skipped, while the three valid points
  // still get their normals.
  TGxCapperContext::CalculateVertexData(points, std::vector<std::uint32_t>{0, 1, 2, 0, 1, 8}, normals, texCoords, true);
  EXPECT_EQ(normals, std::vector(3, GRxVector3f(0, 0, 1)));
  ASSERT_EQ(texCoords.size(), 3u);
  // The distance between the points is the square root of 2² + 2². Comparing lengths leaves open
  // how the texture is turned or shifted on the cap.
  EXPECT_NEAR(std::hypot(texCoords[1].u - texCoords[2].u, texCoords[1].v - texCoords[2].v), std::sqrt(8), 1e-5);
}

}  // namespace
