/*
 * Five solids in a row along x each get the same picture on one face, then the part is drawn from
 * several sides and once more after saving and loading. The local add does both steps for a solid:
 * it puts the body into the part and hangs a Decal on the resulting node.
 */
#include "app/model/Decal.h"

#include "app/model/Document.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"

SCENE(decal, "pictures on faces: flat, wrapped around them, and projected") {
  Document document;
  Part part(document);
  const RSeRef<TGxPersistentImage> label = DrawSign(document.Graphics());
  // The face is an index into the list that get_all_faces gives for this body. It must exist, and
  // another shape needs its index chosen anew.
  const auto add = [&](const MIxBODY& body, std::size_t face, const OlGeMatrix3d& placement, bool isWrapped) {
    PushAttr<Decal>(part.Add(body), mix::get_all_faces(body)[face], label, placement, isWrapped);
  };
  const OlGeVector3d x = OlGeVector3d::kXAxis, z = OlGeVector3d::kZAxis;
  const RSeRef<MIxPartition> partition = document.Partition();
  const auto at = [](double along) { return OlGeMatrix3d::translation({along, 0, 0}); };
  // The directions x + z and z - x turn the picture by 45 degrees on the box's front.
  add(mix::make_box(partition, {4, 4, 4}, OlGeMatrix3d::translation({-2, -2, 0})), 2,
      Placed({0, -2, 2}, x + z, z - x, 2), false);
  add(mix::make_cone(partition, 2, 2, 4, at(5)), 0, Placed({5, -2, 2}, x, z, 3), true);
  add(mix::make_cone(partition, 2, 2, 4, at(10)), 0, Placed({10, -2, 2}, x, z, 3), false);
  // The radius falls from 2.4 to 1 over a height of 4. Halfway up it is 1.7, hence y = -1.7, and
  // the side leans inwards by 1.4 / 4 = 0.35 for each unit of height, hence the direction (0,
  // 0.35, 1). Change the cone and both must follow.
  add(mix::make_cone(partition, 2.4, 1, 4, at(15)), 0, Placed({15, -1.7, 2}, x, OlGeVector3d(0, 0.35, 1), 2.4), true);
  add(mix::make_torus(partition, 0, 2, at(20)), 0, Placed({20, -2, 2}, x, z, 2), false);

  Canvas canvas(2, 2, 720, 300);
  const auto draw = [&](std::int32_t panel, Document& shown, const OlGeVector3d& from, const WString& caption) {
    CanvasView(canvas, panel, shown.SceneRoot()).From(from).Draw();
    canvas.Caption(panel, caption);
  };
  draw(0, document, {0, -1, 0.15}, u"flat, wrapped, projected; on a cone, on a sphere");
  draw(1, document, {0.5, -1, 0.4}, u"from the side");
  Document loaded(part.Save());
  draw(2, loaded, {-0.5, -1, 0.4}, u"saved and loaded");
  CanvasView(canvas, 3, document.SceneRoot()).From({0.3, -1, 0.3}, {{5.5, -2, 2.7}, {6.5, -1, 3.7}}).Draw();
  canvas.Caption(3, u"the border from near");
  pictures.Save(canvas, u"decal", "5 labels");
}
