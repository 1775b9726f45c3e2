/*
 * Puts a colour or a material on the draw target, with any transparency override found in the
 * context worked in. OnApply saves the target's state and calls ToTarget, and OnUnApply restores
 * it, so the two must come in pairs. ToTarget reads through the virtual getters, which is how the
 * scheme-bound class brings in the current scheme's colours without drawing code of its own.
 */
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxFields.h"
#include "host/scene/view/TGxPrimAttrCtx.h"

#include <functional>

template <>
struct RSeRow<TGxColorMaterialPrimAttr> {
  using Parent = TGxPrimitiveAttr;
  static constexpr UTxLiteralStr name = u"TGxColorMaterialPrimAttr";
  using Embedded = std::tuple<GRxColor, GRxMaterial>;
  static constexpr std::tuple fields{RSeField(&TGxColorMaterialPrimAttr::m_usesColor).Named(u"Uses color"),
                                     RSeField(&TGxColorMaterialPrimAttr::m_color).Named(u"Color"),
                                     RSeField(&TGxColorMaterialPrimAttr::m_material)};
};
RSE_REGISTER(TGxColorMaterialPrimAttr)

RSE_REGISTER_FIELDS(TGxColorSchemeColorMaterialPrimAttr, TGxColorMaterialPrimAttr,
                    RSeField(&Self::m_diffuse).Named(u"Scheme item"), RSeField(&Self::m_ambient),
                    RSeField(&Self::m_emissive), RSeField(&Self::m_specular))

TGxColorMaterialPrimAttr::TGxColorMaterialPrimAttr(const GRxColor& color, std::int32_t priority)
    : TGxPrimitiveAttr(priority), m_color(color) {}

// The flag must be cleared here, since its default stands for a colour.
TGxColorMaterialPrimAttr::TGxColorMaterialPrimAttr(const GRxMaterial& material, std::int32_t priority)
    : TGxPrimitiveAttr(priority), m_usesColor(false), m_material(material) {}

void TGxColorMaterialPrimAttr::OnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) {
  // Transparency is saved as well, because ToTarget may switch it on and does not switch it off.
  target->Push(GRxState::Color | GRxState::Material | GRxState::Transparency);
  ToTarget(*target, *context);
}

void TGxColorMaterialPrimAttr::OnUnApply(GRxDrawTarget* target, TGxPrimAttrCtx*) { target->Pop(); }

void TGxColorMaterialPrimAttr::ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx& context) {
  const auto* override =
      RSe::Cast<TGxTransparencyOverridePrimAttr>(context.Find(TGxPrimitiveAttrType::TransparencyOverride));
  // Works on opacity, where 1 is opaque. If the override turns an own value of 1 into 0.5,
  // transparency is enabled and 0.5 goes into the colour; a result of 1 leaves the target's
  // transparency setting alone.
  const auto opacity = [&](float own) {
    const float imposed = override ? override->Opacity(own) : own;
    if (imposed < 1) target.EnableTransparency(true);
    return imposed;
  };
  if (UseColor()) {
    GRxColor color = GetColor();
    color.alpha = opacity(color.alpha);
    target.SetColor(color);
  } else {
    GRxMaterial material = GetMaterial();
    material.SetTransparency(opacity(material.GetTransparency()));
    if (material.GetColor().alpha < 0) target.EnableTransparency(true);  // as far as the texture is see-through
    target.SetMaterial(material);
  }
}

void TGxColorMaterialPrimAttr::AddToDump(CStringArray& lines) {
  TGxPrimitiveAttr::AddToDump(lines);
  TGxFieldsToDump(*this, lines);
}

bool TGxColorMaterialPrimAttr::operator==(TGxPrimitiveAttr& other) {
  // The base comparison must come first: the cast below relies on the other being of this class.
  if (!TGxPrimitiveAttr::operator==(other)) return false;
  auto& same = static_cast<TGxColorMaterialPrimAttr&>(other);
  // A value left over from the setter used earlier does not count; what is compared is the one in
  // use.
  return UseColor() == same.UseColor() &&
         (UseColor() ? GetColor() == same.GetColor() : GetMaterial() == same.GetMaterial());
}

std::size_t TGxColorMaterialPrimAttr::Hash() {
  // Materials that differ in more than this colour share a hash and are told apart by the
  // comparison. The getters are virtual, so for scheme-bound colours the hash changes with the
  // scheme.
  const GRxColor color = UseColor() ? GetColor() : GetMaterial().GetColor();
  std::size_t hash = 0;
  for (const float part : {color.red, color.green, color.blue, color.alpha})
    hash = hash * 31 + std::hash<float>()(part);
  return hash;
}

bool TGxColorMaterialPrimAttr::UseColor() { return m_usesColor; }

GRxColor TGxColorMaterialPrimAttr::GetColor() { return m_usesColor ? m_color : m_material.GetColor(); }

GRxMaterial TGxColorMaterialPrimAttr::GetMaterial() { return m_usesColor ? GRxMaterial(m_color) : m_material; }

void TGxColorMaterialPrimAttr::SetColor(const GRxColor& color) { m_usesColor = true, m_color = color; }

void TGxColorMaterialPrimAttr::SetMaterial(const GRxMaterial& material) { m_usesColor = false, m_material = material; }

TGxColorSchemeColorMaterialPrimAttr::TGxColorSchemeColorMaterialPrimAttr(const GRxColor& color, std::int32_t item,
                                                                         std::int32_t priority)
    : TGxColorMaterialPrimAttr(color, priority), m_diffuse(item) {}

TGxColorSchemeColorMaterialPrimAttr::TGxColorSchemeColorMaterialPrimAttr(const GRxMaterial& material,
                                                                         std::int32_t diffuse, std::int32_t ambient,
                                                                         std::int32_t emissive, std::int32_t specular,
                                                                         std::int32_t priority)
    : TGxColorMaterialPrimAttr(material, priority),
      m_diffuse(diffuse),
      m_ambient(ambient),
      m_emissive(emissive),
      m_specular(specular) {}

static GRxColor SchemeColor(std::int32_t item, const GRxColor& own) {
  // Item 0 means that the attribute's own colour stays.
  return item ? CurrentScheme().GetItemColor(item) : own;
}

GRxColor TGxColorSchemeColorMaterialPrimAttr::GetColor() {
  return SchemeColor(m_diffuse, TGxColorMaterialPrimAttr::GetColor());
}

// The opacity follows the diffuse colour.
GRxMaterial TGxColorSchemeColorMaterialPrimAttr::GetMaterial() {
  // With a plain colour the diffuse item alone matters; GetColor has already looked it up.
  if (UseColor()) return GRxMaterial(GetColor());
  GRxMaterial material = TGxColorMaterialPrimAttr::GetMaterial();
  const std::int32_t items[] = {m_diffuse, m_ambient, m_emissive, m_specular};
  // The order of the items is that of the material's colour indices. With items 5, 0, 0, 7 the
  // colours 0 and 3 come from the scheme, while 1 and 2 stay the material's own.
  for (std::int32_t i = 0; i < 4; ++i) material.SetColor(SchemeColor(items[i], material.GetColor(i)), i);
  // Must follow the loop, which puts the scheme's diffuse colour in place. Without a diffuse item
  // the material keeps its own opacity.
  if (m_diffuse) material.SetTransparency(material.GetColor().alpha);
  return material;
}
