/*
 * Draws a drawing as built, then stores it as bytes, loads them into a second drawing and shows
 * the same section of that twice: untouched, and after edits, a hidden layer and a highlight.
 */
#include "app/drawing/SampleDrawings.h"
#include "app/drawing/SheetView.h"
#include "app/scenes/Scenes.h"

SCENE(sheet, "a workshop drawing on an A3 sheet; then saved, loaded and edited") {
  Drawing drawing;
  DrawFlange(drawing);
  {
    Canvas canvas(1, 1, 2130, 1515);
    SheetView(canvas, 0, drawing).Draw();
    pictures.Save(canvas, u"sheet", std::to_string(drawing.Nodes().size()) + " nodes");
  }

  const RSeBytes stored = drawing.Save();
  Drawing loaded(stored);
  Canvas canvas(2, 1, 1000, 1100);
  const BBox section({21, 6.5, 0}, {41, 28, 0});
  SheetView(canvas, 0, loaded).Show(section).Draw();
  canvas.Caption(0, u"saved and loaded");

  SheetView edited(canvas, 1, loaded);
  edited.Show(section).Draw().Draw();  // by now optimised copies are drawn
  // The edits come after two draws, so they must also reach what the view has already prepared.
  // Picking follows them and finds the sheet as it now stands.
  loaded.Items<sheet::LinDim>().front()->Edit([](sheet::Length& rim) { rim.wording.suffix = u" h9"; });
  loaded.Items<sheet::DraftView>().back()->Edit([](sheet::ViewFrame& detail) { detail.origin.y -= 5; });
  loaded.ShowLayer(Layer::Hatching, false);
  for (const auto& hit : edited.Pick({29.7, 22.9, 0})) edited.Highlight().Add(hit.path);
  edited.Draw();
  canvas.Caption(1, u"a dimension edited, the detail moved, hatching hidden, a balloon picked");
  pictures.Save(canvas, u"sheet-edited", std::to_string(stored.size()) + " bytes stored");
}
