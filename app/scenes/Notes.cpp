/*
 * Pins three remarks to a flange and draws it in three panels, each enlarged ten times as much as
 * the one before, so that the size of the glyphs can be compared.
 */
#include "app/annotations/Notebook.h"
#include "app/drafting/Dimensions.h"
#include "app/model/Document.h"
#include "app/model/MachineParts.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"

SCENE(notes, "glyphs of remarks on a flange, which keep their size over a zoom of 1:100") {
  Document document;
  const Flange flange;
  Part(document).Add(MakeBody(document.Partition(), flange));
  Notebook notebook(document);
  const OlGePoint3d mouth(0.9, 0.6, flange.length);
  notebook.Pin(u"Ream after welding", mouth);
  notebook.Pin(u"Deburr", {2.6, 0.4, flange.thickness});
  notebook.Pin(u"Stamp the batch here", {-1, -3, flange.thickness});

  Canvas canvas(3);
  const OlGeVector3d reach(4, 4, 2);
  double zoom = 0.3;
  for (std::int32_t panel = 0; panel < 3; ++panel, zoom *= 10) {
    CanvasView view(canvas, panel, document.SceneRoot());
    view.From({0.3, -0.7, 1}, {mouth - reach, mouth + reach});
    // Set after From, so that this window is the one that counts. Zooms of 0.3, 3 and 30 make it
    // 80, 8 and 0.8 wide.
    view.Context().GetCamera().SetFieldOfView(-12 / zoom, 12 / zoom, -9 / zoom, 9 / zoom);
    view.Draw();
    canvas.Caption(panel, u"zoom " + NumberText(zoom));
  }
  pictures.Save(canvas, u"notes", "3 glyphs");
}
