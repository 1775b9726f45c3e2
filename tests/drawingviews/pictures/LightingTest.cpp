/*
 * Checks what light reaches a drawing view's shaded bodies and when a change of light makes the
 * view's picture out of date. The fixture joins a view to a lighting style kept in the model
 * document, and Check runs a realization that does nothing but check the lighting, filling one
 * TGxModelLighting that lives as long as the fixture. Since that object keeps its state between
 * calls, each Check reports changes against the one before. The last test leaves this path and
 * follows the light through rendering and export, where the drawing's own style counts.
 * Process-wide settings are changed on the way and must be put back.
 */
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/cachedgraphics/UFRxInstance.h"
#include "host/framework/documents/FWxIBLMgr.h"
#include "host/framework/documents/FWxLightingStyle.h"
#include "host/framework/documents/FWxThumbnailUtil.h"
#include "host/framework/documents/SVxApp.h"
#include "host/framework/services/IFxDrawingViews.h"
#include "host/graphics/images/GRxImage.h"
#include "host/graphics/values/GRxDriverSettings.h"
#include "host/platform/Files.h"
#include "host/scene/nodes/TGxModelLighting.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextureStyleManager.h"
#include "tests/drawingviews/ViewFixture.h"

namespace {

// The members are built in the order they are declared, so the style is already in the model when
// the constructor body hands its id to the view. The record's finder answers the model's scene
// document for whatever id it is asked.
class ViewLighting : public ViewTest {
 protected:
  struct Placed : ViewAnswers {
    UFRxInstance instance;
    UFRxInstance* GetUFRxInstance(const View*) override { return &instance; }
  } placed;
  UFRxDocument record;
  FWxLightingStyle& style = AddStyle(model);
  TGxModelLighting lighting;

  ViewLighting() {
    placed.isRaster = false, placed.isShaded = true;
    record.SetSceneDocFinder([this](std::int32_t) { return &model.SceneDoc(); });
    placed.instance.SetRep(record.Rep());
    view.SetLightingStyleId(style.GetId());
    Add(Box());
  }
  // The graphics support level and the image source manager are process-wide, so a test that
  // raised the one or filled the other would change the tests that run after it.
  ~ViewLighting() override {
    SetQVRSupport(GRxQVRSupport::Immediate);
    *FWxIBLMgr::Get() = {};
  }

  // Gives back a reference to a style that lives in the given document's model, so the document
  // must outlive its use. The fixture calls it for the model, the last test for the drawing.
  static FWxLightingStyle& AddStyle(Document& document) {
    auto* added = RSe::New<FWxLightingStyle>(document.Model(), WString(u"Lamps"));
    document.SceneDoc()
        .GetStylesManager()
        ->MakeCollection(FBxStylesManager::c_LightingCollection, document.Model())
        ->AddStyle(added);
    return *added;
  }

  // Answers the changes.
  std::uint8_t Check(std::uint8_t asked = 0) {
    // The mask goes in and comes out through the same field of the context: what the caller asks
    // for is set first, and after RealizeNode the field holds the changes found.
    Realization context(&render);
    context.SetRealizeAction(Realization::CheckLighting);
    context.ModelLighting(&lighting);
    context.LightingChanges(asked);
    view.RealizeNode(&context);
    return context.LightingChanges();
  }
};

TEST_F(ViewLighting, DropsThePictureOnlyWhenItHasChanged) {
  // Both settings are needed for the Texture row below: ComesFromAnImageWhereTheSystemCan shows
  // that image based light stays off until retained graphics are supported.
  SetQVRSupport(GRxQVRSupport::Retained);
  window.style.SetEVSupported(1, true);
  style.AddLight({});
  struct Case {
    std::function<void()> change;
    std::uint8_t changes;
    bool keepsPicture = false;
  };
  // Fills the lighting once, so that the first row of the table has something to be equal to and
  // reports 0.
  EXPECT_EQ(Check(Realization::Filled), Realization::Filled);
  // The rows build on each other, as no change is taken back. Render makes the picture valid again
  // before each one. Mask and picture are separate answers: taking the style from the view reports
  // 0 and still drops the picture, while losing the instance's rep reports NotFound and keeps it.
  for (const Case& c : {Case{[] {}, 0, true},
                        {[&] { style.SetLightScale(0.5f); }, Realization::Lights},
                        {[&] { style.SetImageBased(true), style.IBLImageSource(3); }, Realization::Texture},
                        {[&] { style.SetBrightness(2); }, Realization::Exposure},
                        {[&] { view.SetLightingStyleId({}); }, 0},
                        {[&] { placed.instance.SetRep(nullptr); }, Realization::NotFound, true}}) {
    view.Render(&render);
    c.change();
    EXPECT_EQ(Check(), c.changes);
    EXPECT_EQ(view.IsCachedImageValid(), c.keepsPicture);
  }
}

TEST_F(ViewLighting, ScalesItsLampsAndStandsThemOnTheGround) {
  style.AddLight({.diffuse = c_white, .specular = c_white, .ambient = c_red, .position = {}});
  style.AddLight({});
  style.AddLight({.space = GRxLight::Ground, .diffuse = c_black, .direction = {1, 0, 0}, .position = {}});
  // The mask 0b101 enables the first and third light, so the second is skipped and two lights come
  // out, the third one at index 1.
  style.SetEnabledLights(0b101), style.SetLightScale(0.5f), style.SetAmbientScale(0.5f);
  Check();
  ASSERT_EQ(lighting.Lights().size(), 2u);
  const GRxColor half(0.5f, 0.5f, 0.5f, 1);
  // White at a light scale of 0.5 gives 0.5. The ambient part is grey, 1 x 0.5 x 0.5 = 0.25,
  // although the style's light has a red one; the red shows only after the display style is set
  // below.
  EXPECT_EQ(lighting.Lights()[0], (GRxLight{.space = GRxLight::Eye,
                                            .diffuse = half,
                                            .specular = half,
                                            .ambient = {0.25f, 0.25f, 0.25f, 1},
                                            .position = {}}));
  // A black diffuse colour does not stay at zero but comes out as 0.01 in each channel.
  EXPECT_EQ(lighting.Lights()[1].diffuse, GRxColor(0.01f, 0.01f, 0.01f, 1));
  EXPECT_EQ(lighting.Lights()[1].space, GRxLight::Ground);

  TGxGroundPlane ground;
  graphics.SetGroundPlane(&ground);
  preferences.SetGeneralDisplayStyle(128, true);
  Check();
  EXPECT_EQ(lighting.Lights()[0].ambient, GRxColor(0.5f, 0, 0, 1));
  // With a ground plane in the graphics context the light moves from ground space to world space,
  // and its direction turns from (1, 0, 0) to (0, -1, 0). Without a plane it kept its ground space
  // above.
  EXPECT_EQ(lighting.Lights()[1].space, GRxLight::World);
  EXPECT_EQ(lighting.Lights()[1].direction, OlGeVector3d(0, -1, 0));

  // Single bits map to codes in no regular order, and 16 and 64 give 0. So does 3, which joins
  // bits 1 and 2: a combination is not resolved to either of its parts.
  for (const auto& [mode, code] :
       {std::pair(1, 6), {2, 5}, {4, 7}, {8, 1}, {16, 0}, {32, 2}, {64, 0}, {128, 8}, {3, 0}}) {
    style.SetShadowMode(mode);
    Check();
    EXPECT_EQ(lighting.GetShadowLight(), code) << mode;
  }
}

TEST_F(ViewLighting, ComesFromAnImageWhereTheSystemCan) {
  FWxIBLSource source;
  source.SetReflectionImage(u"hall"), source.SetDimension(6), source.SetExposureBase(1.5);
  // The number 3 is the key under which the style asks for this source further on; the fixture's
  // destructor empties the manager again.
  FWxIBLMgr::Get()->SetIBLSource(3, source);
  style.SetImageBased(true), style.IBLImageSource(3), style.SetRotation(90), style.SetEnvironmentDirection({1, 0, 0});
  model.SceneDoc().GroundPlaneSource(model.SceneRoot());
  window.style.SetEVSupported(1, true);
  Check();
  // Without retained support the source is ignored altogether: exposure and map type are not the
  // 1.5 and 6 set above.
  EXPECT_EQ(std::tuple(lighting.IsImageBasedOn(), lighting.GetExposure(), lighting.GetMapType()),
            std::tuple(false, -0.4, 2));

  // Nothing in the style changes between the two checks. The support level alone decides, and it
  // is looked at anew in each Check.
  SetQVRSupport(GRxQVRSupport::Retained);
  Check();
  EXPECT_EQ(std::tuple(lighting.IsImageBasedOn(), lighting.GetExposure(), lighting.GetMapType()),
            std::tuple(true, 1.5, 6));
  EXPECT_NEAR(lighting.GetEnvironmentDirection().x, 1, 1e-6);
}

TEST_F(ViewLighting, OfAPictureIsTheDocumentsWithItsSurroundings) {
  struct Surroundings : IFxDrawingAnnoUtil {
    GRxImage image;
    // Registers itself for as long as it lives. The destructor has to take it out again, or the
    // process-wide set would keep a pointer to a dead local.
    Surroundings() { RSe::StaticInterfaceSet()->Add(GetInterfaceGuid(), this); }
    ~Surroundings() override { RSe::StaticInterfaceSet()->Remove(GetInterfaceGuid()); }
    void GetEnvironmentTexture(FWxSceneDoc*, WString& path, bool& isBuiltIn) override {
      path = u"/none", isBuiltIn = false;
    }
    GRxImage* GetEnvironmentImage(FWxSceneDoc*) override { return &image; }
  } surroundings;
  // The light goes into the drawing's style, not the model's, so the single light found below
  // shows which document is used.
  AddStyle(drawing).AddLight({.diffuse = c_green, .position = {}});
  Balanced([&] { view.Render(&render); });
  ASSERT_EQ(Drawn().front().view->lights.size(), 1u);
  EXPECT_TRUE(Drawn().back().view->lights.empty()) << "on the sheet it is lit as the sheet is";
  // The path is the one answered above, but the flag ends up true although GetEnvironmentTexture
  // answers false.
  EXPECT_TRUE(FWxThumbnailUtil::GlobalEnvironment().isBuiltIn &&
              FWxThumbnailUtil::GlobalEnvironment().path == u"/none");

  // The export is lit likewise, and loads the scheme's surroundings: here what it has written itself.
  WString folder, message;
  BBox box;
  GetTempPath(folder);
  // The first export only produces the file that the second one loads as its surroundings.
  ASSERT_TRUE(view.CreateShadedImage(c_white, 10, folder + u"lit.png", box, message));
  FWxColorSchemePreferences& schemes = *FWxColorSchemePreferences::GetColorSchemePreferences();
  TGxTextureStyleManager& textures = *TGxSceneManager::Get()->GetTextureStyleManager();
  textures.AddStyle(TGxTextureStyleManager::Environment);
  TGxTextureStyle& environment = *textures.GetStyle(TGxTextureStyleManager::Environment);
  GRxImage loaded, *usual = environment.GetTexture();
  // Puts a local image in place of the texture's own, so that the test can look at what the export
  // loads.
  environment.SetTexture(&loaded);
  schemes.SetUseEnvironmentTexturePath(true);
  schemes.GetCurrentScheme()->SetEnvironmentTexturePath(u"lit.png");
  SVxUtil::GetPreferences()->SetTextureDir(folder);
  view.CreateShadedImage(c_white, 10, folder + u"lit.png", box, message);
  ASSERT_TRUE(loaded.IsValid());
  // Four bytes a pixel, red first. In an image of 10 by 6 the middle is pixel 3 x 10 + 5 = 35, at
  // byte 140. No red and much green there means that the drawing's green light was used.
  const std::uint8_t* middle =
      loaded.GetPixels() + 4 * (loaded.GetHeight() / 2 * loaded.GetWidth() + loaded.GetWidth() / 2);
  EXPECT_TRUE(middle[0] == 0 && middle[1] > 100);

  // With the schemes back at their defaults no path is asked for, and the next export must empty
  // the texture instead of keeping the last one.
  schemes = {};
  view.CreateShadedImage(c_white, 10, folder + u"lit.png", box, message);
  EXPECT_FALSE(loaded.IsValid());
  // The usual image has to return before the local one goes out of scope, as the texture style
  // outlives this test.
  environment.SetTexture(usual);
  SVxUtil::GetPreferences()->SetTextureDir({});
  DeleteFile(folder + u"lit.png");
}

}  // namespace
