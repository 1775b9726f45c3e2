/*
 * Gives a drawing item the colour and line style of its layer, where nothing else in force
 * provides them. OnApply saves the target's state and then applies temporary attributes of the
 * lowest priority; OnUnApply restores it, so the two must be called in pairs. Visibility takes
 * another way: OnApply ignores it, and ShowsItem answers it from the layer.
 */
#include "host/framework/styles/FBxLayerStyle.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/view/TGxFields.h"
#include "host/scene/view/TGxPrimAttrCtx.h"

#include <algorithm>
#include <limits>

template <>
struct RSeRow<FBxLayerStyle> {
  using Parent = FWxStyle;
  using Embedded = std::tuple<GRxColor, GRxLineStyle>;
  static constexpr UTxLiteralStr name = u"FBxLayerStyle";
  static constexpr std::tuple fields{RSeField(&FBxLayerStyle::m_Color), RSeField(&FBxLayerStyle::m_LineStyle),
                                     RSeField(&FBxLayerStyle::m_Visible)};
};
RSE_REGISTER(FBxLayerStyle)

RSE_REGISTER_FIELDS(TGxLayerPrimAttr, TGxPrimitiveAttr, RSeField(&Self::m_style), RSeField(&Self::m_scale))

bool FBxLayerStyle::operator==(const FWxStyle& other) const {
  const auto* layer = RSe::Cast<FBxLayerStyle>(&other);
  return layer && FWxStyle::operator==(other) && TGxSameFields(*this, *layer);
}

bool TGxLayerPrimAttr::IsVisible() const { return !m_style.HasTarget() || m_style->Visible(); }

void TGxLayerPrimAttr::OnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) {
  // This comes before the return for a missing layer, because OnUnApply pops in either case.
  target->Push(GRxState::Color | GRxState::Transparency | GRxState::LineStyle);
  const FBxLayerStyle* layer = m_style.GetTarget();
  if (!layer) return;

  constexpr std::int32_t c_belowAll = std::numeric_limits<std::int32_t>::min();
  // A colour attribute already in the context wins outright; the line style relies on its priority
  // alone.
  if (!context->Find(TGxPrimitiveAttrType::ColorMaterial))
    TGxColorMaterialPrimAttr(layer->Color(), c_belowAll).ToTarget(*target, *context);
  GRxLineStyle lines = layer->LineStyle();
  // A scale of zero or less leaves the layer's own; otherwise they multiply, so 0.5 and 4 give 2.
  // The cap keeps the factor within the range of a float.
  if (m_scale > 0) lines.scale *= static_cast<float>(std::min(m_scale, 1e9));
  TGxLineStylePrimAttr(lines, c_belowAll).ToTarget(*target, *context);
}

void TGxLayerPrimAttr::OnUnApply(GRxDrawTarget* target, TGxPrimAttrCtx*) { target->Pop(); }

bool TGxLayerPrimAttr::operator==(TGxPrimitiveAttr& other) {
  return TGxPrimitiveAttr::operator==(other) && TGxSameFields(*this, static_cast<TGxLayerPrimAttr&>(other));
}
