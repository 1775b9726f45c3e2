#include "host/framework/styles/PMxMultiColorStylePrimAttr.h"

#include "host/runtime/RSeRow.h"

template <>
struct RSeRow<PMxMultiColorStylePrimAttr> {
  using Parent = TGxColorMaterialPrimAttr;
  static constexpr UTxLiteralStr name = u"PMxMultiColorStylePrimAttr";
  static constexpr bool basePartOnly = true;
};
RSE_REGISTER(PMxMultiColorStylePrimAttr)
