/*
 * Turns a lighting style into lamps for a draw target and keeps the texture for mirrored
 * surroundings up to date. The lamps are worked out afresh from the style at each call and handed
 * to the target one by one. The surroundings come by two routes: the scene manager's environment
 * texture is loaded from the colour scheme, while a document's own choice goes into a global
 * setting or is bound as an image on the target. Where the texture, the target or the service that
 * knows a document's surroundings is null, nothing is changed.
 */
#include "drawingviews/pictures/ViewLighting.h"

#include "host/framework/documents/FWxLightingStyle.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/documents/FWxThumbnailUtil.h"
#include "host/framework/documents/SVxApp.h"
#include "host/framework/services/IFxDrawingViews.h"
#include "host/graphics/images/GRxImage.h"
#include "host/graphics/images/GRxImageUtils.h"
#include "host/platform/Files.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxSceneManager.h"
#include "host/scene/view/TGxTextureStyleManager.h"
#include "host/utility/UTx.h"

namespace {

constexpr GRxColor c_black{0, 0, 0, 1};

GRxColor Scaled(const GRxColor& color, float factor) {
  return {color.red * factor, color.green * factor, color.blue * factor, color.alpha};
}

IFxDrawingAnnoUtil* Surroundings() { return RSe::StaticService<IFxDrawingAnnoUtil>(); }

}  // namespace

std::vector<GRxLight> LampsOf(const FWxLightingStyle& style, bool noSpecular) {
  constexpr std::uint32_t c_ownAmbientColors = 128;
  const bool keepsAmbient = DisplayPreferences().IsGeneralDisplayStyleOn(c_ownAmbientColors);
  std::vector<GRxLight> lamps;
  for (std::int32_t i = 0; i < style.GetNumLights(); ++i) {
    GRxLight lamp;
    if (!style.IsLightEnabled(i) || !style.GetLight(i, lamp)) continue;
    if (lamp.space == GRxLight::Unset) lamp.space = GRxLight::Eye;
    lamp.diffuse = Scaled(lamp.diffuse, style.GetLightScale());
    lamp.specular = Scaled(lamp.specular, style.GetLightScale());
    // Outside 0 to 1 the lamp keeps its ambient colour unscaled. Inside, the base is the diffuse
    // colour, already scaled above, unless the display style keeps ambient colours: diffuse 0.8,
    // light scale 0.5 and ambient scale 0.25 give 0.8 * 0.5 * 0.25 = 0.1.
    if (const float ambient = style.GetAmbientScale(); ambient >= 0 && ambient <= 1)
      lamp.ambient = Scaled(keepsAmbient ? lamp.ambient : lamp.diffuse, ambient);
    if (lamp.diffuse == c_black && lamp.specular == c_black && lamp.ambient == c_black)
      lamp.diffuse = {0.01f, 0.01f, 0.01f, 1};  // a lamp without any light would count as none
    if (noSpecular) lamp.specular = c_black;
    lamps.push_back(lamp);
  }
  return lamps;
}

void SetupLightsForShadedImage(FWxSceneDoc* document, GRxDrawTarget* target) {
  const FWxLightingStyle* style = FWxLightingStyle::DefaultOf(document);
  if (!style || !target) return;
  target->EnableLighting(true);
  for (const GRxLight& lamp : LampsOf(*style, true)) target->AddLight(lamp);
}

void PrepareEnvironmentTexture() {
  TGxSceneManager& scenes = *TGxSceneManager::Get();
  const TGxTextureStyle* style = scenes.GetTextureStyleManager()->GetStyle(TGxTextureStyleManager::Environment);
  GRxImage* texture = style ? style->GetTexture() : nullptr;
  if (!texture) return;
  FWxColorSchemePreferences& preferences = *FWxColorSchemePreferences::GetColorSchemePreferences();
  const FWxColorScheme& scheme = *preferences.GetCurrentScheme();
  const bool isCube = texture->IsCubeTexture();
  WString path = isCube ? scheme.GetEnvironmentCubeTexturePath() : scheme.GetEnvironmentTexturePath();

  // With no path to use, the texture has to be empty, so it is cleared unless the helper says that
  // it already stands for the empty path.
  if (!preferences.GetUseEnvironmentTexturePath() || path.empty()) {
    if (!scenes.GetImageLoadHelper()->IsLoaded(1, texture, {}, false)) texture->Clear();
    return;
  }
  // The folder gets a separator only where it ends in neither kind: "tex" and "a.png" become
  // "tex\a.png".
  if (const WString& folder = SVxUtil::GetPreferences()->GetTextureDir(); IsFileSpec(path) && !folder.empty())
    path = folder + (folder.ends_with(u'\\') || folder.ends_with(u'/') ? u"" : u"\\") + path;
  // Spares reading the file again while the same path and kind are loaded.
  if (scenes.GetImageLoadHelper()->IsLoaded(1, texture, path, isCube)) return;

  const GRxImage::ECoordinates mode = isCube ? GRxImage::CubeMap : GRxImage::SphereMap;
  texture->SetCoordinateMode(mode, mode);
  texture->LoadFile(path);
  if (!texture->IsValid()) return;
  texture->SetOn(true);
  texture->SetTextureMode(GRxImage::Modulate);
}

void ChooseEnvironmentOf(FWxSceneDoc* document) {
  if (!Surroundings()) return;
  WString path;
  bool isBuiltIn = true;
  Surroundings()->GetEnvironmentTexture(document, path, isBuiltIn);
  // A document's file that no longer exists is handled like the built-in surroundings.
  FWxThumbnailUtil::SetGlobalEnvTextureMap(isBuiltIn || !UTx::DoesFileExist(path), path);
}

void EnableEnvironmentMap(TGxGraphicsContext& view, FWxSceneDoc* document) {
  constexpr std::int32_t c_allUnits = -1;
  if (document && Surroundings())
    view.GetDrawTarget()->EnableTexture(c_allUnits, true, Surroundings()->GetEnvironmentImage(document));
}
