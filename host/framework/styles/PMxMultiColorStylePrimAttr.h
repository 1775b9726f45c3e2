#pragma once

#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"

// The look of faces whose style has more than one colour. Faces that have it become one item even where others are
// only collected.
class PMxMultiColorStylePrimAttr : public TGxColorMaterialPrimAttr {
  RSE_CLASS(PMxMultiColorStylePrimAttr)
 public:
  using TGxColorMaterialPrimAttr::TGxColorMaterialPrimAttr;
};
