/*
 * Turns numbers into colours, either from lists of colours and limits or by running through the
 * hues between two values. GetMappedColor gives the colour of any number, which is what the ramp
 * textures are painted with. GetValue and GetColor describe the scale by index for legends, and
 * GetNumBands says whether it has steps or is a gradient. The rows at the top tell the registry
 * which members are stored.
 */
#include "bodydl/analysis/TGxAnalysisColorMapper.h"

#include "bodydl/analysis/AnalysisClassId.h"
#include "framework/core/Registry.h"
#include "host/graphics/targets/GRxUtil.h"

#include <algorithm>
#include <cmath>

template <>
struct RSeRow<TGxAnalysisColorMapper> {
  using Parent = RSeVMeta;
  static constexpr UTxLiteralStr name = u"TGxAnalysisColorMapper";
  static constexpr UTxGUID guid = AnalysisClassId(0xFD1E8991);
  static constexpr bool basePartOnly = true;
};
RSE_REGISTER(TGxAnalysisColorMapper)

template <>
struct RSeRow<TGxColorBandAnalysisColorMapper> {
  using Parent = TGxAnalysisColorMapper;
  using Embedded = std::tuple<GRxColor>;
  static constexpr UTxLiteralStr name = u"TGxColorBandAnalysisColorMapper";
  static constexpr UTxGUID guid = AnalysisClassId(0xFD1E8993);
  static constexpr std::tuple fields{RSeField(&TGxColorBandAnalysisColorMapper::m_colors),
                                     RSeField(&TGxColorBandAnalysisColorMapper::m_values).Finite()};
};
RSE_REGISTER(TGxColorBandAnalysisColorMapper)

template <>
struct RSeRow<TGxStandardHueAnalysisColorMapper> {
  using Parent = TGxAnalysisColorMapper;
  static constexpr UTxLiteralStr name = u"TGxStandardHueAnalysisColorMapper";
  static constexpr UTxGUID guid = AnalysisClassId(0xFD1E8992);
  static constexpr std::int32_t c_mostBands = 65536;  // legends go through them; no texture has as many columns
  static constexpr std::tuple fields{RSeField(&TGxStandardHueAnalysisColorMapper::m_lowerHue).Finite(),
                                     RSeField(&TGxStandardHueAnalysisColorMapper::m_upperHue).Finite(),
                                     RSeField(&TGxStandardHueAnalysisColorMapper::m_lower).Finite(),
                                     RSeField(&TGxStandardHueAnalysisColorMapper::m_upper).Finite(),
                                     RSeField(&TGxStandardHueAnalysisColorMapper::m_bands).Within(0, c_mostBands)};
};
RSE_REGISTER(TGxStandardHueAnalysisColorMapper)

// --- Bands and gradients ---------------------------------------------------------------------------------------------

void TGxColorBandAnalysisColorMapper::SetColor(const GRxColor& color, std::uint32_t index) {
  // An index past the end is ignored; the list grows only through AddColor or SetColors.
  if (index < m_colors.size()) m_colors[index] = color;
}

void TGxColorBandAnalysisColorMapper::SetValue(double value, std::uint32_t index) {
  if (index < m_values.size()) m_values[index] = value;
}

void TGxColorBandAnalysisColorMapper::Clear() {
  m_colors.clear();
  m_values.clear();
}

GRxColor TGxColorBandAnalysisColorMapper::GetMappedColor(double value) const {
  if (m_values.empty()) return {0, 0, 0, 0};
  // Strictly greater, so a number equal to a limit goes to the band above it. With limits 0 and
  // 10, the number 0 finds 10 and gets band 1, while 10 finds nothing and gets band 2. This relies
  // on ascending values.
  const auto above = std::ranges::find_if(m_values, [&](double limit) { return limit > value; });
  const auto band = static_cast<std::int32_t>(above - m_values.begin());
  // With bands there is one colour more than values, so even the index past the last limit has a
  // colour.
  if (GetNumBands()) return GetColor(band);
  // Besides choosing the first colour, this makes sure that `above` is not the first value, so
  // that above[-1] below exists.
  if (value <= m_values.front()) return GetColor(0);
  // Written as a negation so that a NaN ends here as well; past this line `above` points to a
  // value. Without colours the index is -1, for which GetColor returns the transparent colour.
  if (!(value < m_values.back())) return GetColor(static_cast<std::int32_t>(m_colors.size()) - 1);

  // Here from <= value < to, so the difference is never 0, even if neighbouring values are equal.
  // For 2.5 between 0 and 10 the share is 0.25: three parts of the lower colour and one of the
  // upper. Alpha is not blended but taken from the lower colour.
  const double from = above[-1], to = *above;
  const auto share = static_cast<float>((value - from) / (to - from));
  const GRxColor lower = GetColor(band - 1), upper = GetColor(band);
  const auto blend = [&](float a, float b) { return (1 - share) * a + share * b; };
  return {blend(lower.red, upper.red), blend(lower.green, upper.green), blend(lower.blue, upper.blue), lower.alpha};
}

double TGxColorBandAnalysisColorMapper::GetValue(std::int32_t index) const {
  return index >= 0 && static_cast<std::size_t>(index) < m_values.size() ? m_values[index] : 0;
}

// GetMappedColor counts on this check: when there are fewer colours than the values call for, its
// index can lie outside the list.
GRxColor TGxColorBandAnalysisColorMapper::GetColor(std::int32_t index) const {
  return index >= 0 && static_cast<std::size_t>(index) < m_colors.size() ? m_colors[index] : GRxColor(0, 0, 0, 0);
}

bool TGxColorBandAnalysisColorMapper::IsEqual(const TGxAnalysisColorMapper& other) const {
  const auto* same = RSe::Cast<TGxColorBandAnalysisColorMapper>(&other);
  return same && m_values == same->m_values && m_colors == same->m_colors;
}

// --- Hues ------------------------------------------------------------------------------------------------------------

GRxColor TGxStandardHueAnalysisColorMapper::GetMappedColor(double value) const {
  // Negative when the lower value is the greater one; the two tests below then change direction,
  // so a scale may also run downwards.
  const double range = m_upper - m_lower;
  const bool isLow = range >= 0 ? value < m_lower : value > m_lower;
  const bool isHigh = range >= 0 ? value > m_upper : value < m_upper;

  // Low and high are settled before the division. If both limits are equal, a number that equals
  // them gets the middle hue instead of a division by 0.
  double share = isLow ? 0 : isHigh ? 1 : range == 0 ? 0.5 : (value - m_lower) / range;
  const std::int32_t inner = m_bands - 2;
  // Moves the share to the middle of its inner band. With 5 bands from 0 to 30 there are 3 inner
  // ones: 12 has the share 0.4, which lies in band 1 and becomes 1.5 / 3 = 0.5. With fewer than
  // three bands the share stays as it is, and the hue changes smoothly.
  if (inner > 0 && range != 0 && !isLow && !isHigh) share = (std::floor(inner * share) + 0.5) / inner;

  GRxColor color(0, 0, 0, 1);
  // The hue moves in a straight line and may go down: from 2/3 to 0 it passes from blue through
  // green to red.
  const double hue = (m_upperHue - m_lowerHue) * share + m_lowerHue;
  GRxUtil::HLStoRGB(static_cast<float>(hue), 0.5f, 1, color.red, color.green, color.blue);
  return color;
}

double TGxStandardHueAnalysisColorMapper::GetValue(std::int32_t index) const {
  // Spreads as many values as there are bands evenly from m_lower to m_upper: 5 bands from 0 to 30
  // give 0, 7.5, 15, 22.5 and 30. One band would divide by 0, hence the test. The index is not
  // checked, and GetColor also asks for the value one step past the end.
  return m_bands > 1 ? m_lower + (m_upper - m_lower) * index / (m_bands - 1) : 0;
}

GRxColor TGxStandardHueAnalysisColorMapper::GetColor(std::int32_t index) const {
  if (m_bands <= 0) return {0, 0, 0, 0};
  if (index == 0 || index == m_bands) return GetMappedColor(GetValue(index));
  // Takes the number halfway between two neighbouring values, so that the colour does not depend
  // on which side of a limit rounding falls.
  return GetMappedColor((GetValue(index - 1) + GetValue(index)) / 2);
}

bool TGxStandardHueAnalysisColorMapper::IsEqual(const TGxAnalysisColorMapper& other) const {
  const auto* same = RSe::Cast<TGxStandardHueAnalysisColorMapper>(&other);
  // Limits and hues may differ by rounding, but the number of bands must match exactly. The
  // tolerance is absolute, whatever the size of the values.
  const auto isNear = [](double a, double b) { return std::abs(a - b) <= 1e-8; };
  return same && m_bands == same->m_bands && isNear(m_lowerHue, same->m_lowerHue) &&
         isNear(m_upperHue, same->m_upperHue) && isNear(m_lower, same->m_lower) && isNear(m_upper, same->m_upper);
}
