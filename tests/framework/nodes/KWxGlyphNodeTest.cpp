/*
 * Draws and picks a glyph that keeps its size in pixels at any distance, and checks what of it
 * survives saving and cloning. Pin supplies the answers the glyph node asks its subclasses for and
 * writes down what it is told. The fixture puts a pin into a document and renders it with a
 * software target of 200 by 200 pixels, so that size and place can be read from the picture. One
 * test uses a recording target instead, to see the calls themselves.
 */
#include "framework/nodes/KWxGlyphNode.h"

#include "app/model/Document.h"
#include "framework/core/Registry.h"
#include "host/graphics/images/GRxMarkerStyle.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxSceneWalk.h"

#include <gtest/gtest.h>

#include <optional>

namespace {

class Pin : public KWxGlyphNode {
 public:
  using KWxGlyphNode::KWxGlyphNode;

  std::int32_t GetStyleID() override { return 4711; }
  void LoadImages(GRxMarkerStyle* style) override { style->AddImage(3), ++loads; }
  std::int32_t ImageID(TGxRenderContext*) override { return 0; }
  bool CanDraw() override { return canDraw; }
  bool burnThroughOnRender() override { return burnsThrough; }
  // Each of the two reports clears the other, so after a pick just one of hit and missed has a
  // value.
  void OnSelected(TGxSelectionContextBase*, const OlGePoint3d& point) override { hit = point, missed.reset(); }
  void OnNotSelected(TGxSelectionContextBase*, const OlGePoint3d& point) override { missed = point, hit.reset(); }

  // Static, so it counts loading across different pins and fixtures.
  static inline int loads = 0;
  bool canDraw = true;
  bool burnsThrough = true;
  std::optional<OlGePoint3d> hit, missed;
};

class KWxGlyphNodeTest : public testing::Test {
 protected:
  KWxGlyphNodeTest() {
    document.SceneRoot()->AddChild(pin);
    LookFrom(10);
  }

  // A perspective view along z, two units wide at the distance of 10.
  void LookFrom(double distance) {
    GRxWorldCamera& camera = view.GetCamera();
    camera.SetProjectionType(GRxCamera::Perspective);
    camera.SetPositionTargetUpVector({0, 0, distance}, {0, 0, 0}, {0, 1, 0});
    // Half the width is a tenth of the distance. At 10 that is 1, so the 200 pixels cover two
    // units, 100 pixels each.
    camera.SetFieldOfView(-0.1 * distance, 0.1 * distance, -0.1 * distance, 0.1 * distance);
    camera.SetDepthLimits(-1, -10000);
    target.SetCamera(camera);
  }

  // The pixels that differ from the background.
  CRect Shown() {
    target.Clear(GRxBuffer::ColorAndDepth);
    walk.Frame();
    // The corner has to stay free of the glyph, as its color is taken for the background.
    const GRxColor background = target.GetPixel(0, 0);
    // Starts inside out, so the first differing pixel sets all four edges. Right and bottom lie
    // one past the last pixel, which makes Width and Height counts of pixels.
    CRect shown(1000, 1000, -1, -1);
    for (std::int32_t y = 0; y < 200; ++y)
      for (std::int32_t x = 0; x < 200; ++x)
        if (!(target.GetPixel(x, y) == background))
          shown = CRect(std::min(shown.left, x), std::min(shown.top, y), std::max(shown.right, x + 1),
                        std::max(shown.bottom, y + 1));
    return shown;
  }

  Document document;
  // Made under the meta type of KWxGlyphNode, since Pin has none of its own here. The members
  // below build on each other by address, so their order matters.
  Pin* pin = new (RSeMeta<KWxGlyphNode>::Get(), document.Graphics()) Pin(OlGePoint3d(0.5, 0, 0));
  GRxDisplay display{CRect(0, 0, 200, 200)};
  GRxSoftwareTarget target{&display};
  TGxGraphicsContext view{&target};
  TGxSceneWalk walk{document.SceneRoot(), &view};
};

TEST_F(KWxGlyphNodeTest, HasTheSameSizeAtEachZoom) {
  for (const double distance : {10.0, 2.0, 400.0}) {
    SCOPED_TRACE(distance);
    pin->SetLocation({0.05 * distance, 0, 0});  // a quarter from the right
    LookFrom(distance);
    const CRect shown = Shown();
    EXPECT_EQ(shown.Width(), GRxMarkerStyle::c_size);
    EXPECT_EQ(shown.Height(), GRxMarkerStyle::c_size);
    // The location is at half of the half width, 0.05 to 0.1, which gives 100 + 50 = 150 pixels.
    // The marker stands with its lower left corner there, so its bottom is at the middle, 100.
    EXPECT_NEAR(shown.left, 150, 1);
    EXPECT_NEAR(shown.bottom, 100, 1);
  }
  EXPECT_EQ(Pin::loads, 1) << "pictures are loaded once for all";
}

TEST_F(KWxGlyphNodeTest, TouchesTheTargetOnlyToDraw) {
  GRxRecordingTarget recording;
  TGxGraphicsContext recorded(&recording);
  const auto render = [&] {
    recording.calls.clear();
    TGxRenderContext context(&recorded);
    // Rendering is called directly, without a walk, so the pin has to be pushed by hand.
    context.Push(pin);
    pin->Render(&context);
    EXPECT_EQ(recording.PushDepth(), 0);
    return recording.Find("DrawMarker2D").size();
  };
  EXPECT_EQ(render(), 1u);
  // Burning through moves the farthest depth of the call from 1 to 0.1.
  EXPECT_EQ(recording.Find("DrawMarker2D")[0]->state->farthest, 0.1);
  pin->burnsThrough = false;
  EXPECT_EQ(render(), 1u);
  EXPECT_EQ(recording.Find("DrawMarker2D")[0]->state->farthest, 1);
  pin->canDraw = false;
  EXPECT_EQ(render(), 0u);
  // Not even a change of state may be recorded when there is nothing to draw.
  EXPECT_TRUE(recording.calls.empty());
}

// 100 pixels a unit at the glyph, which may also stand behind the eye.
TEST_F(KWxGlyphNodeTest, IsPickedWithinTenPixels) {
  // The instance moves the pin from 0.5 back to 0, right below the first pick point. At 100 pixels
  // a unit, 0.0999 is 9.99 pixels away and hits, 0.1001 is 10.01 and misses. The last direction
  // leads away from the glyph.
  auto* instance = RSe::New<TGxInstanceNode>(document.Graphics(), OlGeMatrix3d::translation({-0.5, 0, 0}), pin);
  for (const auto& [x, along, isHit] :
       {std::tuple(0.0, -1.0, true), {0.0999, -1.0, true}, {0.1001, -1.0, false}, {0.0, 1.0, false}}) {
    TGxSelectionContextBase pick(&view);
    pick.Push(instance);
    pick.Push(pin);
    pick.PickPoint({x, 0, 10});
    pick.PickDirection({0, 0, along});
    pin->Select(&pick);
    ASSERT_EQ(pin->hit.has_value(), isHit) << x;
    // A hit reports the pin's own location, without the shift of the instance. A miss reports the
    // point of the pick line level with the glyph, with the shift applied.
    if (isHit) EXPECT_EQ(*pin->hit, OlGePoint3d(0.5, 0, 0));
    else EXPECT_EQ(*pin->missed, OlGePoint3d(x, 0, 0));
    EXPECT_EQ(pin->BoundingBox(&pick).min, OlGePoint3d::kOrigin);
    EXPECT_EQ(pin->BoundingBox(&pick).max, OlGePoint3d::kOrigin);
  }
}

TEST_F(KWxGlyphNodeTest, KeepsItsPlaceInDocumentsButNotInClones) {
  auto* glyph = RSe::New<KWxGlyphNode>(document.Graphics(), OlGePoint3d(1, 2, 3));
  // Takes out the fixture's pin, so that the glyph is child 0 after loading.
  document.SceneRoot()->RemoveAllChildren();
  document.SceneRoot()->AddChild(glyph);
  Document loaded(document.Save());
  auto* restored = RSe::Cast<KWxGlyphNode>(loaded.SceneRoot()->GetChildren().at(0).GetTarget());
  ASSERT_TRUE(restored);
  EXPECT_EQ(restored->GetLocation(), OlGePoint3d(1, 2, 3));
  EXPECT_TRUE(restored->Has2DComponent());

  auto* clone = RSe::Cast<KWxGlyphNode>(RSeCloneCommander().Copy({glyph}, document.Graphics()).at(0));
  EXPECT_EQ(clone->GetLocation(), OlGePoint3d::kOrigin);
}

}  // namespace
