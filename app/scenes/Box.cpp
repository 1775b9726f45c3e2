#include "app/Document.h"
#include "app/Part.h"
#include "app/Scenes.h"
#include "app/Sheet.h"

SCENE(box, "a box from the modeller, beside the same box after saving and loading") {
  Document document;
  Part part(document);
  part.Add(mix::make_box(document.Partition(), {3, 2, 1}));

  const RSeBytes stored = part.Save();
  Document loaded(stored);

  Sheet sheet(2);
  View(sheet, 0, document.SceneRoot()).From({1, -1.6, 1.1}).Draw();
  View(sheet, 1, loaded.SceneRoot()).From({1, -1.6, 1.1}).Draw();
  sheet.Caption(0, u"modelled");
  sheet.Caption(1, u"saved and loaded");
  pictures.Save(sheet, u"box", "1 body, " + std::to_string(stored.size()) + " bytes stored");
}
