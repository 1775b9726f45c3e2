/*
 * Paints the textures that show analysis values as colours, and makes the matrix that leads an
 * address to its column. Apply works out the first row, asking the derived filter's ColorAt for
 * the colour at a share of the width, and copies that row to the others. The filters hold their
 * mapper by reference, so it must outlive them, and they ask it about bands only when they are
 * constructed.
 */
#include "bodydl/analysis/ColorRamp.h"

#include "bodydl/analysis/TGxAnalysisColorMapper.h"

#include <algorithm>
#include <cmath>
#include <cstring>

OlGeMatrix3d RampMatrix(const OlGeVector3d& gradient, double offset) {
  return {{{gradient.x, gradient.y, gradient.z, offset}, {0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 1}}};
}

void ColorRampFilter::Apply(std::uint32_t* pixels, std::int32_t width, std::int32_t height) {
  if (!pixels || width < 1 || height < 1) return;
  for (std::int32_t i = 0; i < width; ++i) {
    const GRxColor color = width == 1   ? ColorAt(0)
                           : m_hasBands ? ColorInBands(i, width)
                                        : ColorAt(static_cast<double>(i) / (width - 1));
    const auto byte = [](float component) {
      // The comparison also turns a NaN into 0, and the minimum keeps a component above 1 from
      // overflowing the byte. The fraction is cut off: 0.5 gives 127.
      return static_cast<std::uint8_t>(component > 0 ? std::min(component, 1.0f) * 255 : 0);
    };
    const std::uint8_t pixel[4] = {byte(color.red), byte(color.green), byte(color.blue), 255};
    std::memcpy(pixels + i, pixel, sizeof pixel);
  }
  for (std::int32_t row = 1; row < height; ++row)
    std::copy_n(pixels, width, pixels + static_cast<std::size_t>(row) * width);
}

GRxColor ColorRampFilter::ColorInBands(std::int32_t column, std::int32_t width) const {
  // Column centres lie at (column + 0.5) / width, and blending reaches as far as the next centre.
  // So column 3 of 10 has a part in numbers up to 0.45.
  const auto largestIn = [&](double which) { return ColorAt((which + 1.5) / width); };
  for (const double common : m_common) {
    constexpr double c_justAbove = 1e-11;  // of a column, so that no rounding leads below an equal limit
    // For 0 this is -1, so columns 0 and 1 are treated; for 0.5 in 256 columns it is 127, so
    // columns 127 to 129 are.
    const double first = std::floor(common * width - 0.5);  // it lies between this column and the next
    if (column < first || column > first + 2) continue;
    const GRxColor own = ColorAt(common + c_justAbove / width);
    if (largestIn(first) != own || largestIn(first + 1) != own) return own;
  }
  return largestIn(column);
}

TGxThematicColorTextureImageFilter::TGxThematicColorTextureImageFilter(const TGxAnalysisColorMapper& mapper,
                                                                       double flat)
    : ColorRampFilter(mapper.GetNumBands() > 0, {flat, 0}), m_mapper(mapper) {}

GRxColor TGxThematicColorTextureImageFilter::ColorAt(double share) const { return m_mapper.GetMappedColor(share); }

// Upright walls and undersides are common.
TGxDraftAnalysisColorTextureImageFilter::TGxDraftAnalysisColorTextureImageFilter(const TGxAnalysisColorMapper& mapper)
    : ColorRampFilter(mapper.GetNumBands() > 0, {0.5, c_rampMargin}), m_mapper(mapper) {}

GRxColor TGxDraftAnalysisColorTextureImageFilter::ColorAt(double share) const {
  // Undoes the margins: a share of 0.01 gives -1 and 0.99 gives 1. Shares beyond them are clamped,
  // because asin has no value there. The mapper gets radians, so its limits must be in radians
  // too.
  const double sine = (share - 0.5) * 2 / (1 - 2 * c_rampMargin);
  return m_mapper.GetMappedColor(std::asin(std::clamp(sine, -1.0, 1.0)));
}
