#include "host/graphics/values/GRxColor.h"

#include "host/runtime/RSeRow.h"

#include <algorithm>

template <>
struct RSeRow<GRxColor> {
  using Parent = void;
  static constexpr UTxLiteralStr name = u"GRxColor";
  static constexpr std::tuple fields{RSeField(&GRxColor::red).Finite(), RSeField(&GRxColor::green).Finite(),
                                     RSeField(&GRxColor::blue).Finite(), RSeField(&GRxColor::alpha).Finite()};
};
RSE_REGISTER_VALUE(GRxColor)

std::uint32_t GRxColor::ToGdi() const {
  // Fractions are cut off; what came from a byte must become that byte again.
  auto byte = [](float part) { return static_cast<std::uint32_t>(std::clamp(part, 0.0f, 1.0f) * 255 + 0.001f); };
  return byte(red) | byte(green) << 8 | byte(blue) << 16;
}
