#pragma once

#include "host/framework/styles/FWxStyle.h"
#include "host/graphics/values/GRxMaterial.h"
#include "host/scene/view/TGxValue.h"

// A style that may come from a material library.
class FWxSilvaneStyleBase : public FWxStyle {
  RSE_CLASS(FWxSilvaneStyleBase)
 public:
  using FWxStyle::FWxStyle;

  TGX_GET(UTxGUID, SilvaneAssetGUID)  // null: from none
};

// How surfaces look: a material and the pictures on it. Scales and rotations (in degrees) are those of the pictures.
class FWxRenderingStyle : public FWxSilvaneStyleBase {
  RSE_CLASS(FWxRenderingStyle)
 public:
  using FWxSilvaneStyleBase::FWxSilvaneStyleBase;

  // A copy of the source under that name, in the segment.
  static RSeRef<FWxRenderingStyle> CreateStyle(RSeSegment* segment, const WString& name, std::uint32_t editFlags,
                                               RSeRef<FWxRenderingStyle> source);

  bool operator==(const FWxStyle& other) const override;

  const GRxMaterial& GetRenderAttributes() const { return m_material; }  // callers may keep a pointer to it
  void SetRenderAttributes(const GRxMaterial& material) { m_material = material; }

  TGX_IS(bool, ShowBackFaces, false)
  TGX_GET(double, Refraction, 1)
  TGX_GET(WString, Category)

  TGX_GET(WString, TextureFileName)
  TGX_GET(bool, IsTextureMasked, false)
  TGX_GET(float, TextureOpacity, 100)
  TGX_GET(float, TextureScale, 1)
  TGX_GET(float, TextureRotation, 0)
  TGX_GET(GRxColor, TextureMask)

  TGX_GET(WString, ReflectionImageFilename)

  TGX_GET(WString, CutoutImageFileName)
  TGX_IS(bool, CutoutImageInverted, false)
  TGX_GET(double, CutoutMaskScale, 1)
  TGX_GET(double, CutoutMaskRotation, 0)

  TGX_GET(WString, BumpMapImageFile)
  TGX_GET(double, BumpMapAmount, 1)
  TGX_GET(double, BumpMapScale, 1)
  TGX_GET(double, BumpMapRotation, 0)

  // The pictures as the graphics library knows them in this session: above 0 loaded, -1 still to be loaded, else none.
  TGX_GET(std::int32_t, TextureSessionID, -1)
  TGX_GET(std::int32_t, ReflectiomMapSessionID, -1)
  TGX_GET(std::int32_t, BumpTextureSessionID, -1)
  TGX_GET(std::int32_t, CutoutMaskSessionID, -1)

 private:
  GRxMaterial m_material;
};
