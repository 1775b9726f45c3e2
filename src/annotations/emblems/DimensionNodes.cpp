/*
 * Registers the dimension nodes with the runtime and defines their hooks. Apart from the base
 * line, their clones are set up once more, and the two ordinate classes also run SetUpRestored
 * after loading. The 3D classes name DLxEmblemNode as parent although they derive from
 * SpatialDimensionNode, which adds only an override and no field.
 */
#include "annotations/emblems/DimensionNodes.h"

#include "framework/core/Registry.h"

KWTG_REGISTER_THIN_EMBLEM(DLxLinDimNode, DLxEmblemNode)
KWTG_REGISTER_THIN_EMBLEM(DLxAngDimNode, DLxEmblemNode)
KWTG_REGISTER_THIN_EMBLEM(DLxRadDimNode, DLxEmblemNode)
KWTG_REGISTER_THIN_EMBLEM(DLxDiamDimNode, DLxEmblemNode)
KWTG_REGISTER_THIN_EMBLEM(DLxChainLinDimSetNode, DLxEmblemNode)
KWTG_REGISTER_THIN_EMBLEM(DLx3DLinDimNode, DLxEmblemNode)
KWTG_REGISTER_THIN_EMBLEM(DLx3DAngDimNode, DLxEmblemNode)
KWTG_REGISTER_THIN_EMBLEM(DLx3DRadDimNode, DLxEmblemNode)
KWTG_REGISTER_THIN_EMBLEM(DLx3DDiamDimNode, DLxEmblemNode)

// Its clones are only initialised.
RSE_REGISTER_PLAIN(DLxBaseLineNode, DLxEmblemNode)
KWTG_HOOK(DLxBaseLineNode, c_pExtra)

#define REGISTER_ORDINATES(T)                                                       \
  KWTG_REGISTER_EMBLEM(T, DLxEmblemNode, static constexpr bool basePartOnly = true; \
                       static constexpr auto PostRestore = &T::SetUpRestored)
REGISTER_ORDINATES(DLxOrdDimNode)
REGISTER_ORDINATES(DLxOrdinateNode)
