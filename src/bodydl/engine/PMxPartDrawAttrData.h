#pragma once

#include "framework/core/Export.h"
#include "host/graphics/values/GRxMaterial.h"
#include "host/utility/UTxGUID.h"
#include "host/utility/WString.h"

#include <cstdint>

class FWxRenderingStyle;
class PMxPartDrawAttr;

// What a rendering style showed when it was captured.
struct KWTG_API FWxRenderingStyleData {
  FWxRenderingStyleData() = default;
  explicit FWxRenderingStyleData(const FWxRenderingStyle& style);

  // Whether both look alike: names, identifiers and the file of the cutout do not count.
  bool LooksLike(const FWxRenderingStyleData& other) const;

  WString name;
  UTxGUID asset;
  bool showsBackFaces = false;
  double refraction = 1;
  GRxMaterial material;

  WString textureFile;  // without one the next five do not count
  bool isTextureMasked = false;
  float textureOpacity = 100, textureScale = 1, textureRotation = 0;
  GRxColor textureMask{0, 0, 0, 0};

  WString reflectionFile;
  WString bumpFile;
  double bumpAmount = 1, bumpScale = 1, bumpRotation = 0;

  WString cutoutFile;
  bool isCutoutInverted = false;
  double cutoutScale = 1, cutoutRotation = 0;

  WString category;
};

// How a part was drawn when a drawing of it was kept.
struct KWTG_API PMxPartDrawAttrData {
  PMxPartDrawAttrData() = default;
  explicit PMxPartDrawAttrData(const PMxPartDrawAttr& attribute);

  // False when nothing is set. A style that the attribute lacks matches any.
  bool Matches(const PMxPartDrawAttr& attribute) const;

  FWxRenderingStyleData faceStyle, edgeStyle;
  std::int32_t drawMode = 0;
  bool isSet = false;
};
