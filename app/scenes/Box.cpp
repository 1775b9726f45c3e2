/*
 * Saves a part with one box to bytes, loads these into a second document and draws both from the
 * same direction, so that any difference would show.
 */
#include "app/model/Document.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"

SCENE(box, "a box from the modeller, beside the same box after saving and loading") {
  Document document;
  Part part(document);
  part.Add(mix::make_box(document.Partition(), {3, 2, 1}));

  // Taken after the box is added, since only then is there something to store.
  const RSeBytes stored = part.Save();
  Document loaded(stored);

  Canvas canvas(2);
  CanvasView(canvas, 0, document.SceneRoot()).From({1, -1.6, 1.1}).Draw();
  CanvasView(canvas, 1, loaded.SceneRoot()).From({1, -1.6, 1.1}).Draw();
  canvas.Caption(0, u"modelled");
  canvas.Caption(1, u"saved and loaded");
  pictures.Save(canvas, u"box", "1 body, " + std::to_string(stored.size()) + " bytes stored");
}
