/*
 * Draws a sheet of sample annotations and saves it, then sweeps a cursor over each cell,
 * highlights the annotation it meets and saves the sheet again. The counts of cells and of hits go
 * out with the two pictures, so a missed pick shows as a difference between them.
 */
#include "app/drawing/SampleDrawings.h"
#include "app/drawing/SheetView.h"
#include "app/scenes/Scenes.h"

SCENE(symbols, "every class of dimension, symbol, note and table; then each one picked and highlighted") {
  Drawing drawing;
  DrawAllSymbols(drawing);
  Canvas canvas(1, 1, 2130, 1515);
  SheetView view(canvas, 0, drawing);
  view.Draw();
  const std::vector<sheet::DraftView*> cells = drawing.Items<sheet::DraftView>();
  pictures.Save(canvas, u"symbols", std::to_string(cells.size()) + " classes");

  // The cursor sweeps each cell until it meets the annotation, which is the cell's last child.
  int picked = 0;
  for (const sheet::DraftView* cell : cells) {
    const auto sweep = [&] {
      const BBox box = cell->Get().extent.TransformedBy(cell->Get().Place());
      // From the top down in steps of 0.23 and rightwards in steps of 0.1; an annotation that fits
      // between these points is not met.
      for (double y = box.max.y; y > box.min.y; y -= 0.23)
        for (double x = box.min.x; x < box.max.x; x += 0.1)
          for (const auto& hit : view.Pick({x, y, 0}))
            if (hit.path.Top() == Inside(*cell).GetChildren().back()) return view.Highlight().Add(hit.path), true;
      return false;
    };
    picked += sweep();
  }
  view.Draw();
  pictures.Save(canvas, u"symbols-picked", std::to_string(picked) + " picked");
}
