/*
 * Draws a colour scale with labels at the right edge of a panel, for curvature styles and for
 * draft styles that use the standard hues; other styles get nothing. DrawLegend picks the mapper,
 * the values to ask it for and the values to print, and DrawScale paints both over the finished
 * picture.
 */
#include "app/view/Legend.h"

#include "app/view/Canvas.h"
#include "bodydl/analysis/TGxCurvatureAnalysisStyle.h"
#include "bodydl/analysis/TGxDraftAnalysisStyle.h"
#include "host/runtime/RSeMetaType.h"

#include <cmath>
#include <numbers>

namespace {

struct Range {
  double low, high;

  // Shares below 0 or above 1 run on past the ends, which DrawScale uses for the colours beyond.
  double At(double share) const { return low + (high - low) * share; }
};

// The mapper is asked for `mapped`; the reader is told `named`. A little of what lies beyond shows at both ends.
void DrawScale(CanvasOverlay& overlay, const TGxAnalysisColorMapper& mapper, const Range& mapped, const Range& named,
               const WString& unit) {
  constexpr float c_width = 14, c_beyond = 10, c_letters = 10;
  constexpr int c_steps = 4;
  const float left = overlay.Width() - 68, bottom = 70, height = overlay.Height() - 130;
  overlay.Fill(left - 1, bottom - c_beyond - 1, c_width + 2, height + 2 * c_beyond + 2, CanvasOverlay::c_ink);
  // One strip for each pixel row, coloured by its middle. In a panel 360 high the scale has 230,
  // so the lowest row asks for share -9.5 / 230, about -0.04.
  for (float y = -c_beyond; y < height + c_beyond; ++y)
    overlay.Fill(left, bottom + y, c_width, 1, mapper.GetMappedColor(mapped.At((y + 0.5) / height)));
  for (int step = 0; step <= c_steps; ++step) {
    const float y = bottom + height * step / c_steps;
    const double value = named.At(double(step) / c_steps);
    // Rounding may leave a tiny remainder where a range crosses zero, and that would be printed
    // with an exponent.
    const bool isZero = std::abs(value) < 1e-9 * std::abs(named.high - named.low);
    overlay.Fill(left + c_width, y - 0.5f, 4, 1, CanvasOverlay::c_ink);
    overlay.Write(left + c_width + 7, y - c_letters / 2, Format(u"%.3g", isZero ? 0 : value), c_letters);
  }
  overlay.Write(left, bottom + height + c_beyond + 8, unit, c_letters);
}

}  // namespace

void DrawLegend(Canvas& canvas, std::int32_t panel, TGxAnalysisStyle& style) {
  CanvasOverlay overlay(canvas, panel);
  if (auto* curvature = RSe::Cast<TGxCurvatureAnalysisStyle>(&style); curvature && curvature->GetColorMapper()) {
    Range named;
    curvature->GetMinMaxCurvatures(named.low, named.high);
    const bool isProduct = curvature->GetDisplayChannel() == TGxCurvatureAnalysisStyle::Gaussian;
    // This mapper is asked for shares from 0 to 1, while the labels show real curvatures.
    DrawScale(overlay, *curvature->GetColorMapper(), {0, 1}, named, isProduct ? u"1/cm²" : u"1/cm");
  }
  auto* draft = RSe::Cast<TGxDraftAnalysisStyle>(&style);
  if (auto* hues = draft ? RSe::Cast<TGxStandardHueAnalysisColorMapper>(draft->GetColorMapper()) : nullptr) {
    constexpr double c_degree = std::numbers::pi / 180;
    Range angles;
    hues->GetValue(angles.low, true);
    hues->GetValue(angles.high, false);
    // The mapper keeps radians, and only the labels are converted: pi / 2 reads 90.
    DrawScale(overlay, *hues, angles, {angles.low / c_degree, angles.high / c_degree}, u"degrees");
  }
}
