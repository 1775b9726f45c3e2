#pragma once

#include "annotations/emblems/EmblemFamily.h"

// The dimensions of a drawing.

KWTG_EMBLEM(DLxLinDimNode, ThinNode, DLxLinDimInstance, DLxEmblemNode);
KWTG_EMBLEM(DLxAngDimNode, ThinNode, DLxAngDimInstance, DLxEmblemNode);
KWTG_EMBLEM(DLxRadDimNode, ThinNode, DLxRadDimInstance, DLxEmblemNode);
KWTG_EMBLEM(DLxDiamDimNode, ThinNode, DLxDiamDimInstance, DLxEmblemNode);
KWTG_EMBLEM(DLxChainLinDimSetNode, ThinNode, DLxChainLinDimSetInstance, DLxEmblemNode);
KWTG_EMBLEM(DLxBaseLineNode, ThinNode, DLxBaseLineInstance, DLxEmblemNode);

// A set of ordinate dimensions, and one of its members. Both are set up once more after loading.
KWTG_EMBLEM(DLxOrdDimNode, ThinNode, DLxOrdDimSetInstance, DLxEmblemNode);
KWTG_EMBLEM(DLxOrdinateNode, ThinNode, DLxOrdDimMemInstance, DLxEmblemNode);

// Dimensions in a pictorial view, whose boxes keep their depth.
class KWTG_API SpatialDimensionNode : public DLxEmblemNode {
 public:
  using DLxEmblemNode::DLxEmblemNode;

 protected:
  bool Is3DEntity() const override { return true; }
};
KWTG_EMBLEM(DLx3DLinDimNode, ThinNode, DLx3DLinDimInstance, SpatialDimensionNode);
KWTG_EMBLEM(DLx3DAngDimNode, ThinNode, DLx3DAngDimInstance, SpatialDimensionNode);
KWTG_EMBLEM(DLx3DRadDimNode, ThinNode, DLx3DRadDimInstance, SpatialDimensionNode);
KWTG_EMBLEM(DLx3DDiamDimNode, ThinNode, DLx3DDiamDimInstance, SpatialDimensionNode);
