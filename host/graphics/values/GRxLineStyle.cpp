/*
 * Describes the fields of a line style for storage and builds its two dashed forms: lengths that
 * follow the width, and sixteen bits with a factor.
 */
#include "host/graphics/values/GRxLineStyle.h"

#include "host/runtime/RSeRow.h"

template <>
struct RSeRow<GRxLineStyle> {
  using Parent = void;
  static constexpr UTxLiteralStr name = u"GRxLineStyle";
  static constexpr std::tuple fields{RSeField(&GRxLineStyle::pattern),    RSeField(&GRxLineStyle::width),
                                     RSeField(&GRxLineStyle::factor),     RSeField(&GRxLineStyle::bits),
                                     RSeField(&GRxLineStyle::definition), RSeField(&GRxLineStyle::dashes),
                                     RSeField(&GRxLineStyle::spare1),     RSeField(&GRxLineStyle::scale),
                                     RSeField(&GRxLineStyle::spare2),     RSeField(&GRxLineStyle::spare3)};
};
RSE_REGISTER_VALUE(GRxLineStyle)

GRxLineStyle GRxLineStyle::Drafting(EDraftingType type, double width) {
  GRxLineStyle style(DrawingSolid, static_cast<float>(width));
  style.SetLineDefinition(1);
  // For a width of 0.5 the gap is 1.5, the dash 6, the long dash 12 and the dot 0.5, so a chain
  // becomes 12, 1.5, 0.5, 1.5. Continuous matches no case below and keeps its dashes empty.
  const double gap = 3 * width, dash = 12 * width, longDash = 24 * width, dot = width;
  if (type == Dashed) style.dashes = {dash, gap};
  if (type == Chain) style.dashes = {longDash, gap, dot, gap};
  if (type == DoubleChain) style.dashes = {longDash, gap, dot, gap, dot, gap};
  return style;
}

void GRxLineStyle::SetCustomPattern(std::uint16_t newFactor, std::uint16_t newBits) {
  // Without this the style would stay Solid, which also means that there is nothing to apply.
  pattern = Custom;
  factor = newFactor;
  bits = newBits;
}
