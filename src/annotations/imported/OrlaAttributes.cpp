#include "annotations/imported/OrlaAttributes.h"

#include "framework/core/Registry.h"
#include "host/framework/services/IFxStandardUtil.h"

KWTG_REGISTER_BOOL_ATTR(KWxOrlaNodeVisAttribute, TGxOccSpecAttribute)

template <>
struct RSeRow<KWxOrlaTextStyleMgrAttribute> {
  using Parent = TGxAttribute;
  static constexpr UTxLiteralStr name = u"KWxOrlaTextStyleMgrAttribute";
  static constexpr std::uint32_t flags = c_storedWithIdentity;
  static constexpr std::tuple fields{RSeField(&KWxOrlaTextStyleMgrAttribute::m_owner)};
};
RSE_REGISTER(KWxOrlaTextStyleMgrAttribute)

TGxTextStyleManager* KWxOrlaTextStyleMgrAttribute::GetTextStyleManager() const {
  auto* standard = RSe::Service<IFxStandardUtil>(m_owner);
  return standard ? standard->GetTextStyleManager(m_owner) : nullptr;
}
