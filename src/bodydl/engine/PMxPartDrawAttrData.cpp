/*
 * Captures by value how a part was drawn, and later tells whether an attribute would still draw it
 * alike. The constructor of PMxPartDrawAttrData copies the two styles and the draw mode; Matches
 * captures the attribute's present styles in the same way and compares them through LooksLike.
 * Later changes to a style therefore show up as a difference.
 */
#include "bodydl/engine/PMxPartDrawAttrData.h"

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "host/framework/styles/FWxRenderingStyle.h"

#include <cmath>

FWxRenderingStyleData::FWxRenderingStyleData(const FWxRenderingStyle& style)
    : name(style.GetStyleName()),
      asset(style.GetSilvaneAssetGUID()),
      showsBackFaces(style.IsShowBackFaces()),
      refraction(style.GetRefraction()),
      material(style.GetRenderAttributes()),
      textureFile(style.GetTextureFileName()),
      isTextureMasked(style.GetIsTextureMasked()),
      textureOpacity(style.GetTextureOpacity()),
      textureScale(style.GetTextureScale()),
      textureRotation(style.GetTextureRotation()),
      textureMask(style.GetTextureMask()),
      reflectionFile(style.GetReflectionImageFilename()),
      bumpFile(style.GetBumpMapImageFile()),
      bumpAmount(style.GetBumpMapAmount()),
      bumpScale(style.GetBumpMapScale()),
      bumpRotation(style.GetBumpMapRotation()),
      cutoutFile(style.GetCutoutImageFileName()),
      isCutoutInverted(style.IsCutoutImageInverted()),
      cutoutScale(style.GetCutoutMaskScale()),
      cutoutRotation(style.GetCutoutMaskRotation()),
      category(style.GetCategory()) {}

bool FWxRenderingStyleData::LooksLike(const FWxRenderingStyleData& other) const {
  const auto isSame = [&](auto FWxRenderingStyleData::*part) { return this->*part == other.*part; };
  const auto isNear = [&](double tolerance, auto... parts) {
    // Each of the listed members must lie within the tolerance; the first that does not ends the
    // test.
    return (... && (std::abs(this->*parts - other.*parts) <= tolerance));
  };
  using Data = FWxRenderingStyleData;

  if (!isSame(&Data::showsBackFaces) || !isNear(1e-12, &Data::refraction) || !isSame(&Data::material)) return false;
  // Settings of a texture count only if there is one, and its mask colour only if it is masked.
  // With no file here but one in the other, the comparison of the file names at the end still
  // fails.
  if (!textureFile.empty()) {
    if (!isSame(&Data::isTextureMasked) || (isTextureMasked && !isSame(&Data::textureMask))) return false;
    if (!isNear(1e-6, &Data::textureOpacity, &Data::textureScale, &Data::textureRotation)) return false;
  }
  if (!cutoutFile.empty() &&
      (!isSame(&Data::isCutoutInverted) || !isNear(1e-12, &Data::cutoutScale, &Data::cutoutRotation)))
    return false;
  if (!bumpFile.empty() && !isNear(1e-12, &Data::bumpAmount, &Data::bumpScale, &Data::bumpRotation)) return false;
  return isSame(&Data::category) && isSame(&Data::textureFile) && isSame(&Data::reflectionFile) &&
         isSame(&Data::bumpFile);
}

PMxPartDrawAttrData::PMxPartDrawAttrData(const PMxPartDrawAttr& attribute) : drawMode(attribute.GetDrawMode()) {
  const auto capture = [this](FWxRenderingStyleData& data, const RSeRef<FWxRenderingStyle>& style) {
    // A missing style leaves its data at the defaults. One style of the two is enough for isSet;
    // with neither, Matches is false even for the attribute just captured.
    if (!style.HasTarget()) return;
    data = FWxRenderingStyleData(*style.GetTarget());
    isSet = true;
  };
  capture(faceStyle, attribute.GetPartMaterial());
  capture(edgeStyle, attribute.GetEdgeMaterial());
}

bool PMxPartDrawAttrData::Matches(const PMxPartDrawAttr& attribute) const {
  const RSeRef<FWxRenderingStyle> faces = attribute.GetPartMaterial(), edges = attribute.GetEdgeMaterial();
  const auto looksAs = [](const FWxRenderingStyleData& data, const RSeRef<FWxRenderingStyle>& style) {
    return !style.HasTarget() || data.LooksLike(FWxRenderingStyleData(*style.GetTarget()));
  };
  // Where the attribute has one style for both, the faces decide and the kept edge style is not
  // looked at, which saves capturing the same style twice.
  return isSet && looksAs(faceStyle, faces) && (edges == faces || looksAs(edgeStyle, edges)) &&
         attribute.GetDrawMode() == drawMode;
}
