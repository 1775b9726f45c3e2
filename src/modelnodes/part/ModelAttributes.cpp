#include "modelnodes/part/ModelAttributes.h"

#include "framework/core/IsA.h"
#include "framework/core/Registry.h"

class AMxNodeOverrideAttribute;

KWTG_REGISTER_BOOL_ATTR(KWxCnstrSurfaceVisAttribute, TGxOccSpecAttribute)
KWTG_REGISTER_BOOL_ATTR(KWxGlobalWeldVisibilityAttribute, TGxAttribute)

// Asked of all attributes above each occurrence of a body, so the slow cast is kept for those that pass.
const NodeOverride* NodeOverride::Of(const TGxAttribute& attribute) {
  return IsA<AMxNodeOverrideAttribute>(attribute) ? dynamic_cast<const NodeOverride*>(&attribute) : nullptr;
}
