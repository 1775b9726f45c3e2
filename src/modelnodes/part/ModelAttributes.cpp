#include "modelnodes/part/ModelAttributes.h"

#include "framework/core/Registry.h"

KWTG_REGISTER_BOOL_ATTR(KWxCnstrSurfaceVisAttribute, TGxOccSpecAttribute)
KWTG_REGISTER_BOOL_ATTR(KWxGlobalWeldVisibilityAttribute, TGxAttribute)

// Asked of all attributes above each occurrence of a body, so the slow cast is kept for those that pass.
const NodeOverride* NodeOverride::Of(const TGxAttribute& attribute) {
  static const RSeMetaType* const type = RSeMetaType::Get(u"AMxNodeOverrideAttribute");
  return attribute.GetMeta() == type ? dynamic_cast<const NodeOverride*>(&attribute) : nullptr;
}
