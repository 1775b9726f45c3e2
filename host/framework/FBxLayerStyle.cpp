/*
 * Registers the layer style and the primitive attribute that refers to one, each with its parent
 * and its own fields. Both compare by the parent's equality first and by their fields after that.
 */
#include "host/framework/FBxLayerStyle.h"

#include "host/runtime/RSeRow.h"
#include "host/scene/view/TGxFields.h"

template <>
struct RSeRow<FBxLayerStyle> {
  using Parent = FWxStyle;
  using Embedded = std::tuple<GRxColor, GRxLineStyle>;
  static constexpr UTxLiteralStr name = u"FBxLayerStyle";
  static constexpr std::tuple fields{RSeField(&FBxLayerStyle::m_Color), RSeField(&FBxLayerStyle::m_LineStyle),
                                     RSeField(&FBxLayerStyle::m_Visible)};
};
RSE_REGISTER(FBxLayerStyle)

template <>
struct RSeRow<TGxLayerPrimAttr> {
  using Parent = TGxPrimitiveAttr;
  static constexpr UTxLiteralStr name = u"TGxLayerPrimAttr";
  static constexpr std::tuple fields{RSeField(&TGxLayerPrimAttr::m_style), RSeField(&TGxLayerPrimAttr::m_scale)};
};
RSE_REGISTER(TGxLayerPrimAttr)

bool FBxLayerStyle::operator==(const FWxStyle& other) const {
  // Another kind of style turns the cast into null and so counts as unequal before any field is
  // read.
  const auto* layer = dynamic_cast<const FBxLayerStyle*>(&other);
  return layer && FWxStyle::operator==(other) && TGxSameFields(*this, *layer);
}

// An attribute without a style counts as visible, and m_style is followed only when it has a
// target.
bool TGxLayerPrimAttr::IsVisible() const { return !m_style.HasTarget() || m_style->Visible(); }

bool TGxLayerPrimAttr::operator==(TGxPrimitiveAttr& other) {
  return TGxPrimitiveAttr::operator==(other) && TGxSameFields(*this, static_cast<TGxLayerPrimAttr&>(other));
}
