/*
 * Prints a drawing or a model by walking its scene while device and view are switched to printing.
 * PrintPasses lets the sheet sources catch up, changes the settings, and walks a frame for each
 * wanted pass of a drawing. PrintedPage limits the resolution, sizes a software target in dots and
 * hands its view to PrintPasses. The settings last as long as their scope.
 */
#include "app/drawing/Printer.h"

#include "app/drawing/Drawing.h"
#include "app/drawing/SheetSource.h"
#include "app/drawing/SheetView.h"
#include "host/platform/ImageFile.h"
#include "host/utility/Held.h"

#include <algorithm>
#include <cmath>

static std::uint32_t PassesOf(const TGxGraphicsContext& view) {
  std::uint32_t passes = 0;
  // Shifting the last of the 32 bits out leaves 0, which ends the loop.
  for (std::uint32_t pass = 1; pass; pass <<= 1) passes |= view.IsDrawingPrintPass(pass) ? pass : 0;
  return passes;
}

void PrintPasses(TGxSceneWalk& walk, TGxGraphicsContext& view, std::uint32_t passes) {
  GRxDevice* device = view.GetDrawTarget()->GetDevice();
  if (!device) return;
  SheetSource::CatchUpAll();
  const Held kind(device->GetKind(), std::int32_t{GRxDevice::PushesViews},
                  [&](std::int32_t now) { device->SetKind(now); });
  const Held state(*device->GetState(), GRxDeviceState{1, true},
                   [&](const GRxDeviceState& now) { *device->GetState() = now; });
  const GCFlagSetter printing(&view, TGxGraphicsContext::Printing);
  const GCRenderStyleSetter noPaper(&view, TGxRenderStyle::SheetPaper, false);

  const auto print = [&](std::uint32_t some) {
    // Clears the whole mask before setting the wanted bits, as setting alone would add to those
    // already on.
    const Held only(PassesOf(view), some, [&](std::uint32_t now) {
      view.SetDrawingPrintPass(c_allPrintPasses, false);
      view.SetDrawingPrintPass(now, true);
    });
    walk.Frame();
  };
  const bool isDrawing = RSe::Service<IFxDrawingOptions>(walk.Root());
  if (!isDrawing) return print(passes);  // what lies on no sheet shows whole in each
  // Needs the passes between these two to be consecutive single bits, as each step only shifts.
  for (std::uint32_t pass = PrintViews1; pass <= PrintImages2; pass <<= 1)
    if (passes & pass) print(pass);
}

static constexpr double c_mostDots = 20000;  // on a side

double DotsPerInchFor(const sheet::Paper& paper, double wanted) {
  constexpr double c_mostOnPage = 0.999 * c_mostImagePixels;  // sides are rounded to whole dots
  // Keeps the longer side within c_mostDots and the area within the pixel limit. By the first rule
  // alone, a side of 420 cm allows 47.6 dots per centimetre, about 121 per inch.
  const double mostPerCentimetre = std::min(c_mostDots / std::max(paper.width, paper.height),
                                            std::sqrt(c_mostOnPage / (paper.width * paper.height)));
  return std::min(wanted, 2.54 * mostPerCentimetre);
}

static std::int32_t DotsIn(double centimetres, double dotsPerInch) {
  const double dots = std::round(centimetres / 2.54 * dotsPerInch);
  return dots >= 1 ? static_cast<std::int32_t>(std::min(dots, c_mostDots)) : 1;
}

// The resolution must stay the first member of the class, as the device's size is worked out from
// it.
PrintedPage::PrintedPage(const Drawing& drawing, double dotsPerInch, std::uint32_t passes)
    : m_dotsPerInch(DotsPerInchFor(drawing.Paper(), dotsPerInch)),
      m_device(
          CRect(0, 0, DotsIn(drawing.Paper().width, m_dotsPerInch), DotsIn(drawing.Paper().height, m_dotsPerInch))),
      m_target(&m_device) {
  m_target.Clear(GRxBuffer::ColorAndDepth);
  for (const GRxLight& lamp : StandardLamps()) m_target.AddLight(lamp);
  TGxVisualStyle style;
  style.SetHiddenLinePattern(0x0F0F);  // any: a raster view puts its own in its place
  style.EnabledSilhouettes(true);
  TGxGraphicsContext view(&m_target);
  view.SetVisualStyle(&style);
  // Taken back from whole dots, so that rounding doesn't change the scale: 42 cm at 300 per inch
  // is 4961 dots, seen as 42.003 cm.
  const OlGePoint3d corner(Dots().Width() / DotsPerCentimetre(), Dots().Height() / DotsPerCentimetre(), 0);
  LookAtSheet(view, {{}, corner}, corner.x / corner.y);
  TGxSceneWalk walk(drawing.SceneRoot(), &view);
  PrintPasses(walk, view, passes);
  m_target.Finish();
}
