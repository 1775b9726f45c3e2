#include "app/model/Document.h"
#include "app/model/Freeform.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "host/modeler/MIxPartition.h"

namespace {

std::vector<MIxBODY> MakeBodies(const RSeRef<MIxPartition>& partition) {
  double x = 0;
  const auto next = [&](double width) {
    const OlGeMatrix3d place = OlGeMatrix3d::translation({x + width / 2, 0, 0});
    x += width + 0.7;
    return place;
  };
  const auto corner = [&] {  // of a box of 2 by 2, turned so that two of its sides show
    return next(2.6) * OlGeMatrix3d::rotation(0.42, OlGeVector3d::kZAxis) * OlGeMatrix3d::translation({-1, -1, 0});
  };

  const MIxBODY box = mix::make_box(partition, {2, 2, 2}, corner());
  const MIxBODY drilled = mix::make_box(partition, {2, 2, 1.2}, corner());
  mix::set_hole(drilled, 0.6);
  const MIxBODY cylinder = mix::make_cone(partition, 1, 1, 2, next(2));
  const MIxBODY cone = mix::make_cone(partition, 1, 0.4, 2, next(2));
  const MIxBODY sphere = mix::make_torus(partition, 0, 1, next(2));
  const MIxBODY ring = mix::make_torus(partition, 1.1, 0.45, next(3.1));
  constexpr OlGePoint2d c_vase[] = {{0.65, 0}, {1, 0.6}, {0.85, 1.3}, {0.4, 1.9}, {0.65, 2.4}};
  return {box, drilled, cylinder, cone, sphere, ring, MakeTurnedShell(partition, c_vase, next(2))};
}

}  // namespace

SCENE(bodies, "every kind of body that the modeller makes, at a coarse and at a fine tolerance") {
  Document document;
  Part part(document);
  for (const MIxBODY& body : MakeBodies(document.Partition())) part.Add(body);

  Canvas canvas(1, 2, 1280, 300);
  std::string counts;
  for (const auto& [panel, tolerance, name] : {std::tuple{0, 0.2, u"coarse: "}, std::tuple{1, 0.008, u"fine: "}}) {
    CanvasView view(canvas, panel, document.SceneRoot());
    view.Context().SetModelTolerance(tolerance);
    view.From({0, -2, 1.1}).Draw();
    const std::string triangles = std::to_string(part.ShownTriangles()) + " triangles";
    canvas.Caption(panel, name + FromUtf8(triangles));
    counts += (panel ? " and " : "") + triangles;
  }
  pictures.Save(canvas, u"bodies", counts);
}
