/*
 * Draws a sheet of a bearing block, changes the bore in the model and draws the same sheet again,
 * then sets it beside a copy loaded from bytes. Block and drawing live in the inner scope, so the
 * copy has no model to fall back on.
 */
#include "app/drawing/SheetView.h"
#include "app/drawingviews/SampleViews.h"
#include "app/model/MachineParts.h"
#include "app/scenes/Scenes.h"

SCENE(drawing,
      "views, a section and a detail of a bearing block, all worked out from the model; then with another bore") {
  RSeBytes stored;
  Canvas both(2, 1, 1260, 980);
  {
    BearingBlock block;
    Drawing drawing;
    block.DrawOn(drawing);
    Canvas canvas(1, 1, 2130, 1515);
    SheetView(canvas, 0, drawing).Draw();
    pictures.Save(canvas, u"drawing", "six views");

    // Made before the change and drawn on both sides of it: the second drawing has to pick up the
    // new bore by itself.
    SheetView window(both, 0, drawing);
    window.Draw();
    block.part.Resize(block.bush, Bush{.bore = 1.2}.Shape());
    for (sheet::LinDim* dimension : drawing.Items<sheet::LinDim>())  // dimensions are not tied to edges
      if (dimension->Get().wording.suffix == u" H7")
        dimension->Edit([](sheet::Length& bore) {
          // From -0.6 to 0.6 is 1.2, the bore given to the bush above; the two must be changed
          // together.
          bore.from.y = -0.6, bore.to.y = 0.6;
          bore.place.y = -2.5;  // there is no room between them, nor among the lines of the other fit
        });
    window.Draw();
    both.Caption(0, u"a smaller bore in the model: every view follows");
    stored = drawing.Save();
  }
  Drawing alone(stored);
  SheetView(both, 1, alone).Draw();
  both.Caption(1, u"loaded without its model: stored lines and a stored picture");
  pictures.Save(both, u"drawing-changed", std::to_string(stored.size()) + " bytes stored");
}
