#include "host/framework/styles/PMxColorStylePrimAttr.h"

#include "host/scene/view/TGxFields.h"

template <>
struct RSeRow<PMxColorStylePrimAttr> {
  using Parent = TGxPrimitiveAttr;
  static constexpr UTxLiteralStr name = u"PMxColorStylePrimAttr";
  static constexpr std::tuple fields{RSeField(&PMxColorStylePrimAttr::m_style),
                                     RSeField(&PMxColorStylePrimAttr::m_scalesTextures)};
};
RSE_REGISTER(PMxColorStylePrimAttr)

bool PMxColorStylePrimAttr::operator==(TGxPrimitiveAttr& other) {
  return TGxPrimitiveAttr::operator==(other) && TGxSameFields(*this, static_cast<PMxColorStylePrimAttr&>(other));
}

std::size_t PMxColorStylePrimAttr::Hash() { return std::hash<RSeRefBase>()(GetColorStyle()); }
