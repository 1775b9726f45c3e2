#include "app/model/Document.h"
#include "app/model/Freeform.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "host/modeler/MIxPartition.h"

namespace {

// A drilled plate with a rounded rim around its hole, a ring, a pin and a dome.
std::vector<MIxBODY> MakeFitting(const RSeRef<MIxPartition>& partition) {
  const MIxBODY plate = mix::make_box(partition, {12, 8, 1.6});
  mix::set_hole(plate, 2);
  const MIxBODY rim = mix::make_torus(partition, 2.3, 0.3, OlGeMatrix3d::translation({6, 4, 1.3}));
  const MIxBODY ring = mix::make_torus(partition, 0.7, 0.5, OlGeMatrix3d::translation({1.8, 6.2, 1.5}));
  const MIxBODY pin = mix::make_cone(partition, 0.7, 0.5, 1.2, OlGeMatrix3d::translation({1.8, 1.8, 1.6}));
  constexpr OlGePoint2d c_dome[] = {{1.7, -0.5}, {1.7, 0.3}, {1.2, 1.3}, {0.5, 1.8}};
  const MIxBODY dome = MakeTurnedShell(partition, c_dome, OlGeMatrix3d::translation({10, 2.2, 1.6}));
  return {plate, rim, ring, pin, dome};
}

// The box as it is seen from so many times as far.
BBox Seen(const BBox& box, double farness) {
  const OlGeVector3d reach = (box.max - box.min) * (farness / 2);
  return BBox(box.Center() - reach, box.Center() + reach);
}

}  // namespace

SCENE(levels, "a part that comes nearer; and what each view draws of it, seen from near") {
  Document document;
  Part part(document);
  for (const MIxBODY& body : MakeFitting(document.Partition())) part.Add(body);

  Canvas canvas(3, 2);
  std::string counts;
  std::int32_t panel = 0;
  for (const auto& [name, farness] : {std::pair{u"far", 36.0}, {u"half way", 6.0}, {u"near", 1.0}}) {
    CanvasView view(canvas, panel, document.SceneRoot());
    view.From({0.6, -1.4, 1.1}, Seen(view.Walk().Bounds(), farness)).Draw();
    const std::string triangles = std::to_string(part.ShownTriangles()) + " triangles";
    canvas.Caption(panel, name + (u": " + FromUtf8(triangles)));

    CanvasView closer(canvas, panel + 3, document.SceneRoot());
    closer.Context().SetModelTolerance(view.Context().GetModelTolerance());
    closer.From({0.6, -1.4, 1.1}).Draw();
    canvas.Caption(panel + 3, u"the same triangles");
    counts += (panel++ ? ", " : "") + triangles;
  }
  pictures.Save(canvas, u"levels", counts);
}

namespace {

// The n-th of a thousand, in the middle of a square of 2 by 2.
MIxBODY MakePiece(const RSeRef<MIxPartition>& partition, std::int32_t n, const OlGeMatrix3d& placement) {
  const double size = 0.7 + 0.06 * (n * 7 % 10);
  switch (n % 4) {
    case 0: {
      const MIxBODY nut =
          mix::make_box(partition, {2 * size, 2 * size, 0.6}, placement * OlGeMatrix3d::translation({-size, -size, 0}));
      mix::set_hole(nut, 0.6 * size);
      return nut;
    }
    case 1:
      return mix::make_torus(partition, 0.6 * size, 0.4 * size, placement);
    case 2:
      return mix::make_cone(partition, size, 0.4 * size, 2 * size, placement);
    default:
      return mix::make_torus(partition, 0, size, placement);
  }
}

}  // namespace

SCENE(field, "a thousand bodies, each as fine as its place asks for") {
  constexpr std::int32_t c_columns = 25, c_count = 1000;
  constexpr GRxColor c_colors[] = {{0.42f, 0.6f, 0.78f, 1}, {0.85f, 0.68f, 0.4f, 1}, {0.6f, 0.72f, 0.52f, 1}};
  Document document;
  Part part(document);
  for (std::int32_t n = 0; n < c_count; ++n) {
    const OlGeMatrix3d place = OlGeMatrix3d::translation({n % c_columns * 2.6, n / c_columns * 2.6, 0});
    part.Add(MakePiece(document.Partition(), n, place), c_colors[n % 3]);
  }

  Canvas canvas(1, 1, 1440, 800);
  CanvasView view(canvas, 0, document.SceneRoot());
  GRxWorldCamera& camera = view.Context().GetCamera();
  camera.SetPositionTargetUpVector({31, -16, 13}, {31, 12, 0}, OlGeVector3d::kZAxis);
  camera.SetProjectionType(GRxCamera::Perspective);
  camera.SetFieldOfView(-18, 18, -11, 9);
  camera.SetDepthLimits(-2, -160);
  view.Draw();
  pictures.Save(canvas, u"field",
                std::to_string(c_count) + " bodies, " + std::to_string(part.ShownTriangles()) + " triangles");
}
