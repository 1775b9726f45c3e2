/*
 * Sets a wall and a pipe on a base plate and lays a weld bead at the foot of each. The beads are
 * ordinary solids of triangular section, one extruded along the wall and one turned about the
 * pipe's axis, and their sizes and places repeat those of the bodies they touch. Two panels show
 * the whole and the pipe's foot.
 */
#include "app/model/Document.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "host/framework/model/ModelObjects.h"
#include "host/modeler/bodies/MIxPartition.h"

#include <numbers>

SCENE(weld, "weld beads along an edge and around a pipe") {
  Document document;
  Part part(document);
  const RSeRef<MIxPartition> partition = document.Partition();
  const auto at = [](double x, double y, double z) { return OlGeMatrix3d::translation({x, y, z}); };
  part.Add(mix::make_box(partition, {12, 8, 0.6}));
  part.Add(mix::make_box(partition, {5, 0.6, 4}, at(0.5, 4, 0.6)));
  // Equal radii at both ends make the cone a cylinder.
  part.Add(mix::make_cone(partition, 1.3, 1.3, 4, at(9, 4, 0.6)));

  // Beads lie beside the part, whose colour is not theirs.
  const auto weld = [&](const MIxBODY& bead) {
    auto* body = RSe::New<RDxBody>(document.Model());
    body->SetBody(bead);
    document.SceneRoot()->AddChild(
        RSe::New<PMxBodyNode>(document.Graphics(), &part.Node(), body, true, PMxBodyNode::Weldment));
  };
  // Turns the extrusion (x, y, z) into (z, -y, x): its length runs along the wall, the outline's x
  // goes up and its y comes out in front. With the move to (0.5, 4, 0.6), the outline's corner (0,
  // 0.4) lands at y = 3.6 on the plate and (0.4, 0) at z = 1 on the wall.
  const OlGeMatrix3d alongWall = OlGeMatrix3d::rotation(std::numbers::pi / 2, OlGeVector3d::kYAxis) *
                                 OlGeMatrix3d::rotation(std::numbers::pi, OlGeVector3d::kZAxis);
  weld(mix::make_extrusion(partition, {.outline = {{0, 0}, {0.4, 0}, {0, 0.4}}, .height = 5},
                           at(0.5, 4, 0.6) * alongWall));
  // Starts at 1.3, the pipe's radius, so that the bead touches it.
  weld(mix::make_revolution(partition, {.profile = {{1.3, 0}, {1.7, 0}, {1.3, 0.4}}}, at(9, 4, 0.6)));

  Canvas canvas(2);
  CanvasView(canvas, 0, document.SceneRoot()).From({0.4, -1, 0.8}).Draw();
  canvas.Caption(0, u"two beads");
  CanvasView(canvas, 1, document.SceneRoot()).From({0.4, -1, 0.8}, {{7, 2, 0}, {11, 4, 1.5}}).Draw();
  canvas.Caption(1, u"from near");
  pictures.Save(canvas, u"weld", "3 bodies and 2 beads");
}
