#include "app/BodyGraphics.h"
#include "app/Document.h"
#include "app/Scenes.h"
#include "app/Sheet.h"

#include "host/modeler/MIxMake.h"
#include "host/modeler/MIxPartition.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/TGxDisplayListNode.h"

SCENE(box, "a box from the modeller, beside the same box after saving and loading") {
  Document part;
  auto* node = RSe::New<TGxDisplayListNode>(part.Graphics());
  part.SceneRoot()->AddChild(node);
  BodyGraphics(node->GetDisplayList()).Add(mix::make_box(part.Partition(), {3, 2, 1}));

  const RSeBytes stored = part.Save();
  Document loaded(stored);

  Sheet sheet(2);
  View(sheet, 0, part.SceneRoot()).From({1, -1.6, 1.1}).Draw();
  View(sheet, 1, loaded.SceneRoot()).From({1, -1.6, 1.1}).Draw();
  sheet.Caption(0, u"modelled");
  sheet.Caption(1, u"saved and loaded");
  pictures.Save(sheet, u"box", "6 faces and 12 edges, " + std::to_string(stored.size()) + " bytes stored");
}
