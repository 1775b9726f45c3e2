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
    const GRxColor color = ColorAt(width > 1 ? static_cast<double>(i) / (width - 1) : 0);
    const auto byte = [](float component) {
      return static_cast<std::uint8_t>(component > 0 ? std::min(component, 1.0f) * 255 : 0);
    };
    const std::uint8_t pixel[4] = {byte(color.red), byte(color.green), byte(color.blue), 255};
    std::memcpy(pixels + i, pixel, sizeof pixel);
  }
  for (std::int32_t row = 1; row < height; ++row)
    std::copy_n(pixels, width, pixels + static_cast<std::size_t>(row) * width);
}

GRxColor TGxThematicColorTextureImageFilter::ColorAt(double share) const { return m_mapper.GetMappedColor(share); }

GRxColor TGxDraftAnalysisColorTextureImageFilter::ColorAt(double share) const {
  const double column = share * (m_columns - 1), end = (column + 1.5) / m_columns;
  const double sine = (end - 0.5) * 2 / (1 - 2 * c_rampMargin);
  return m_mapper.GetMappedColor(std::asin(std::clamp(sine, -1.0, 1.0)));
}
