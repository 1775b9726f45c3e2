/*
 * Draws one flange drawing in two ways: first as a whole page through PrintedPage, then through
 * PrintPasses into a canvas of six panels. A panel runs a single pass, so its share shows alone,
 * and the last one runs them all together.
 */
#include "app/drawing/Printer.h"
#include "app/drawing/SampleDrawings.h"
#include "app/drawing/SheetView.h"
#include "app/scenes/Scenes.h"

SCENE(print, "the A3 sheet printed at 300 dpi, and what each pass adds to it") {
  Drawing drawing;
  DrawFlange(drawing);
  {
    PrintedPage page(drawing);
    pictures.Save([&](const WString& path) { return page.Save(path); }, u"print",
                  std::to_string(page.Dots().Width()) + " by " + std::to_string(page.Dots().Height()) + " dots");
  }

  const std::pair<std::uint32_t, const char16_t*> passes[] = {
      {PrintRegionFills, u"filled regions"},        {PrintRegionHatches, u"hatched regions"},
      {PrintStructureNodes, u"sketches and forms"}, {PrintEmblems, u"annotations"},
      {PrintCrossHatches, u"cross hatches"},        {c_allPrintPasses, u"all passes"}};
  Canvas canvas(3, 2, 700, 560);
  std::int32_t panel = 0;
  for (const auto& [pass, caption] : passes) {
    SheetView view(canvas, panel, drawing);
    canvas.Target().SetViewport(canvas.Panel(panel));
    PrintPasses(view.Walk(), view.Context(), pass);
    // The index moves on only here, after the view, the viewport and the caption have used it.
    canvas.Caption(panel++, caption);
  }
  pictures.Save(canvas, u"print-passes", "one frame a pass");
}
