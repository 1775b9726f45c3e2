#include "host/framework/styles/FWxMaterialStyle.h"

#include "host/runtime/RSeRow.h"

template <>
struct RSeRow<FWxMaterialStyle> {
  using Parent = FWxSilvaneStyleBase;
  static constexpr UTxLiteralStr name = u"FWxMaterialStyle";
  static constexpr std::tuple fields{RSeField(&FWxMaterialStyle::m_look)};
};
RSE_REGISTER(FWxMaterialStyle)
