/*
 * Turns a lighting style into the lighting settings of a retained scene, and tells what differs
 * between two such settings. The ground matrix is found first, because both the orientation of a
 * surrounding picture and the lamps that stand on the ground depend on it. The image-based part is
 * then filled or cleared, and lamps, shadows and environment follow. The comparison takes two
 * finished settings, so a caller can fill a second object and hold it against the one it kept.
 */
#include "drawingviews/retained/ModelLighting.h"

#include "drawingviews/pictures/ViewLighting.h"
#include "host/framework/documents/FWxIBLMgr.h"
#include "host/framework/documents/FWxLightingStyle.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/graphics/values/GRxDriverSettings.h"
#include "host/scene/nodes/TGxModelLighting.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxVisualStyle.h"

#include <bit>
#include <optional>

namespace {

// 1 to 4 name a lamp among those that are on; the higher ones are fixed directions.
std::int32_t ShadowLightOf(const FWxLightingStyle& style) {
  using Style = FWxLightingStyle;
  const std::int32_t mode = style.GetShadowMode();
  // These four modes give their code whether or not any lamp is on.
  for (const auto& [direction, code] :
       {std::pair(Style::FromLeft, 6), {Style::FromRight, 5}, {Style::FromAbove, 7}, {Style::FromEnvironment, 8}})
    if (mode == direction) return code;
  // The mode bit moves up by one for each lamp, and the code counts the enabled lamps below it.
  // With enabled bits 1101 and the mode of lamp 2, the mask is 0011, one enabled lamp lies below,
  // and the code is 2.
  for (std::int32_t lamp = 0; lamp < 4; ++lamp)
    if (mode == Style::FromFirstLight << lamp && style.IsLightEnabled(lamp))
      return 1 + std::popcount(style.GetEnabledLights() & ((1u << lamp) - 1));
  // Also the answer when the mode names a lamp that is switched off.
  return 0;
}

// The ground plane of the view wins, and the document's is used when the view has none. The
// optional keeps that temporary plane alive until its matrix has been copied out. An empty result
// means no ground, which differs from a ground whose matrix is the identity.
std::optional<OlGeMatrix3d> GroundOf(TGxGraphicsContext* view, FWxSceneDoc* document) {
  TGxGroundPlane* ground = view ? view->GetGroundPlane() : nullptr;
  std::optional<TGxGroundPlane> ofDocument;
  if (!ground && document && document->GroundPlaneSource().HasTarget())
    ground = &ofDocument.emplace(document->GroundPlaneSource());
  if (!ground) return {};
  ground->Update();
  return ground->GetMatrix();
}

// From the axes of a picture of surroundings to those of the ground. The identity until any model has had a ground.
const OlGeMatrix3d& AxisChange(bool hasGround) {
  static OlGeMatrix3d s_change;
  if (hasGround) s_change.setCoordSystem({}, {0, -1, 0}, {0, 0, 1}, {-1, 0, 0});
  return s_change;
}

// Without a view or a visual style this is false, and the setup takes the branch with the usual
// values.
bool IsImageBased(const FWxLightingStyle& style, const TGxGraphicsContext* view) {
  constexpr std::int32_t c_forLighting = 1;
  const TGxVisualStyle* visual = view ? view->GetVisualStyle() : nullptr;
  return style.IsImageBased() && GetQVRSupport() != GRxQVRSupport::Immediate && visual &&
         visual->IsEVSupported(c_forLighting);
}

void LightByImage(const FWxLightingStyle& style, TGxModelLighting& lighting,
                  const std::optional<OlGeMatrix3d>& ground) {
  // The source may be null. The identifier, directory and brightness are set all the same, but
  // there is no reflection and the exposure becomes 0.
  const FWxIBLSource* source = FWxIBLMgr::Get()->GetIBLSource(style.IBLImageSource());
  GRxImageBasedLighting& image = lighting.ImageBased();
  image.SetID(style.IBLImageSource());
  image.SetDirectory(FWxIBLMgr::Get()->GetIBLSourceDirectory());
  image.SetBrightness(style.GetBrightness());
  if (ground) {
    // The style holds degrees, so 90 becomes about 1.5708. The turn stands between the ground
    // matrix and the axis change, and so goes about the z axis of the ground.
    const OlGeMatrix3d turn = OlGeMatrix3d::rotation(style.GetRotation() / 180 * 3.1415926, OlGeVector3d::kZAxis);
    image.SetRotation(*ground * turn * AxisChange(true));
  }
  if (source && source->DoesReflectionImageExist()) {
    image.SetReflection(source->GetReflectionImage());
    image.SetMapTypeByDimension(source->GetDimension());
    image.SetExposureBase(source->GetExposureBase());
  }
  lighting.SetImageBasedOn(true);
  lighting.SetExposure(source ? source->GetExposureBase() : 0);
  // Map type and orientation are read back from the image settings, so the two places agree even
  // when no source or ground has set them here.
  lighting.SetMapType(image.GetDimension());
  lighting.SetOrientation(image.GetRotation());
  lighting.SetEnvironmentDirection(image.GetRotation() * style.GetEnvironmentDirection());
}

}  // namespace

bool SetupModelLighting(FWxLightingStyle* style, TGxModelLighting& lighting, TGxGraphicsContext* view, bool noSpecular,
                        FWxSceneDoc* document, bool& lightMoved) {
  if (!style) return false;
  const std::optional<OlGeMatrix3d> ground = GroundOf(view, document);
  const OlGeMatrix3d toWorld = ground.value_or(OlGeMatrix3d()) * AxisChange(ground.has_value());

  // The caller may pass lighting that was filled before, so a fresh object supplies the values to
  // return to.
  const TGxModelLighting usual;
  lighting.SetTuningValue1(usual.GetTuningValue1());
  lighting.SetTuningValue2(usual.GetTuningValue2());
  lighting.SetTuningValue3(usual.GetTuningValue3());
  if (IsImageBased(*style, view)) {
    LightByImage(*style, lighting, ground);
  } else {
    lighting.ImageBased().Clear();
    lighting.SetImageBasedOn(false);
    lighting.SetExposure(usual.GetExposure());
    lighting.SetMapType(usual.GetMapType());
    lighting.SetOrientation(toWorld);
  }

  lighting.Lights() = LampsOf(*style, noSpecular);
  for (GRxLight& lamp : lighting.Lights()) {
    // `lightMoved` is set to true here and never to false, so the caller must initialise it.
    // Without a ground the lamp keeps both its space and its coordinates.
    if (lamp.space != GRxLight::Ground || !ground) continue;
    lamp.direction.transformBy(toWorld);
    lamp.position.transformBy(toWorld);
    lamp.space = GRxLight::World;
    lightMoved = true;
  }

  lighting.SetShadowValue(style->GetShadowValue());
  lighting.SetShadowLight(ShadowLightOf(*style));
  lighting.SetActiveShadowLight(lighting.GetShadowLight());
  lighting.SetEnvironmentValue(style->GetEnvironmentValue());
  lighting.SetEnvironmentColor(style->GetEnvironmentColor());
  return true;
}

std::uint8_t LightingChanges(const TGxModelLighting& before, const TGxModelLighting& now) {
  using Change = TGxRealizationContext;
  const GRxImageBasedLighting &a = before.ImageBased(), &b = now.ImageBased();
  // A change of texture hides a change of exposure, while a change of lamps is reported beside
  // either. Another image with another brightness and other lamps gives Lights and Texture,
  // without Exposure.
  const bool isSameTexture =
      a.GetID() == b.GetID() && a.GetDirectory() == b.GetDirectory() && a.GetReflection() == b.GetReflection();
  const bool isSameExposure = a.GetBrightness() == b.GetBrightness() && before.GetExposure() == now.GetExposure() &&
                              a.GetRotation() == b.GetRotation();
  std::uint8_t changes = before.Lights() == now.Lights() ? 0 : Change::Lights;
  if (!isSameTexture) changes |= Change::Texture;
  else if (!isSameExposure) changes |= Change::Exposure;
  return changes;
}
