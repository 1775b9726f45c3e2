#pragma once

#include "framework/core/Export.h"
#include "host/graphics/values/GRxMaterial.h"
#include "host/runtime/SmartPtr.h"

#include <cstdint>

class FWxRenderingStyle;
class GRxSlicerCapper1Q1H3Q;
class KWxWorkPlaneAttribute;
class PMxPartDrawAttr;
class PMxPartRoleAttr;
class TGxAttributeStack;
class TGxGraphicsContext;
class TGxRenderContext;
class TGxSceneSliceCapAttr;
class TGxSectionViewAttr;

struct FaceMatAndEdgeCol {
  GRxMaterial faceMaterial;
  GRxColor edgeColor{0, 0, 0, 1};
  std::int32_t facePriority = 0;
  std::int32_t edgePriority = 0;
  FWxRenderingStyle* renderingStyle = nullptr;  // may be null
};

// How bodies are coloured, and whether their sections are closed: the same rules for live, cached and mesh bodies. Any
// attribute may be null.
namespace PMxBodyNodeUtil {

// `surface`: a construction surface. The stack is the body node's own.
KWTG_API FaceMatAndEdgeCol GenerateMaterial(TGxGraphicsContext* graphics, PMxPartRoleAttr* role, PMxPartDrawAttr* look,
                                            KWxWorkPlaneAttribute* workPlane, bool surface, bool opaque,
                                            bool shrinkWrap, bool q2v, SmartPtr<TGxAttributeStack> own);

// From b to a, as t goes from 0 to 1. Opacities are a's.
KWTG_API GRxMaterial MixMaterials(const GRxMaterial& a, const GRxMaterial& b, float t);

// Bodies of other documents stay open, unless the user wants them closed too or sketches are left whole.
KWTG_API bool IsSliceCappingEnabled(TGxSceneSliceCapAttr* section, bool isPartDocument);

KWTG_API void InitSlicerCapper(GRxSlicerCapper1Q1H3Q& capper, TGxSceneSliceCapAttr* section, TGxRenderContext* context,
                               const GRxMaterial& cap, bool capping, TGxSectionViewAttr* sectionView);

}  // namespace PMxBodyNodeUtil
