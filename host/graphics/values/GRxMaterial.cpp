#include "host/graphics/values/GRxMaterial.h"

#include "host/runtime/RSeRow.h"

#include <algorithm>
#include <cmath>

template <>
inline constexpr bool RSeIsPlainData<GRxMaterial::Look> = true;

template <>
struct RSeRow<GRxMaterial> {
  using Parent = void;
  static constexpr UTxLiteralStr name = u"GRxMaterial";
  static constexpr std::tuple fields{RSeField(&GRxMaterial::m_look), RSeField(&GRxMaterial::m_transparency)};
};
RSE_REGISTER_VALUE(GRxMaterial)

GRxMaterial::GRxMaterial(const GRxColor& color) : m_transparency(std::min(std::abs(color.alpha), 1.0f)) {
  SetColor(color, Diffuse);
  SetColor(color, Ambient);
}
