/*
 * Draws a row of simple bodies twice, with a coarse and a fine tolerance, and then a table of
 * machine parts. Bodies are made in the document's partition and added to a part, whose count of
 * triangles goes into captions and summaries. That count belongs to the latest drawing, so it is
 * read after each one.
 */
#include "app/model/Document.h"
#include "app/model/Freeform.h"
#include "app/model/MachineParts.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "host/modeler/bodies/MIxPartition.h"

#include <numbers>

namespace {

std::vector<MIxBODY> MakeBodies(const RSeRef<MIxPartition>& partition) {
  double x = 0;
  // Gives the middle of the next place in the row and moves on by its width and a gap of 0.7, so
  // the order of calls is the order in the row. Widths of 2.6 and 2.6 give x = 1.3 and then 4.6.
  const auto next = [&](double width) {
    const OlGeMatrix3d place = OlGeMatrix3d::translation({x + width / 2, 0, 0});
    x += width + 0.7;
    return place;
  };
  const auto corner = [&] {  // of a box of 2 by 2, turned so that two of its sides show
    // Applied from right to left: the box is centred on the axis, turned, then moved to its place.
    // Turned by 0.42, a side of 2 takes 2 * (cos 0.42 + sin 0.42), about 2.6.
    return next(2.6) * OlGeMatrix3d::rotation(0.42, OlGeVector3d::kZAxis) * OlGeMatrix3d::translation({-1, -1, 0});
  };

  const MIxBODY box = mix::make_box(partition, {2, 2, 2}, corner());
  const MIxBODY drilled = mix::make_box(partition, {2, 2, 1.2}, corner());
  // Changes the body itself; const only holds the handle.
  mix::set_hole(drilled, 0.6);
  const MIxBODY cylinder = mix::make_cone(partition, 1, 1, 2, next(2));
  const MIxBODY cone = mix::make_cone(partition, 1, 0.4, 2, next(2));
  const MIxBODY sphere = mix::make_torus(partition, 0, 1, next(2));
  // The width is twice the sum of both radii, 2 * (1.1 + 0.45) = 3.1.
  const MIxBODY ring = mix::make_torus(partition, 1.1, 0.45, next(3.1));
  constexpr OlGePoint2d c_vase[] = {{0.65, 0}, {1, 0.6}, {0.85, 1.3}, {0.4, 1.9}, {0.65, 2.4}};
  return {box, drilled, cylinder, cone, sphere, ring, MakeTurnedShell(partition, c_vase, next(2))};
}

// On a table, in two rows.
void AddMachineParts(Part& part, const RSeRef<MIxPartition>& partition) {
  constexpr GRxColor c_steel{0.72f, 0.75f, 0.78f, 1}, c_bronze{0.85f, 0.64f, 0.33f, 1}, c_paint{0.3f, 0.52f, 0.74f, 1};
  const auto at = [](double x, double y, double z = 0) { return OlGeMatrix3d::translation({x, y, z}); };
  const auto tipped = [](const OlGeVector3d& about) { return OlGeMatrix3d::rotation(std::numbers::pi / 2, about); };
  // Tipped about x, the bracket stands upright, and the height of its bore's centre lifts it onto
  // the table.
  part.Add(MakeBody(partition, Bracket{}, at(0, 7, Bracket{}.centreHeight) * tipped(OlGeVector3d::kXAxis)), c_paint);
  part.Add(MakeBody(partition, Flange{}, at(10, 7.5)), c_paint);
  part.Add(MakeBody(partition, SpurGear{}, at(18.5, 8.5)), Metal(c_steel));
  part.Add(MakeBody(partition, Shaft{}, at(-2, -1.5, 1.5) * tipped(OlGeVector3d::kYAxis)), Metal(c_steel));
  part.Add(MakeBody(partition, Bush{}, at(12, 0)), Metal(c_bronze));
  const HexBolt bolt{.diameter = 1.2, .length = 4, .threadLength = 2.8};
  part.Add(MakeBody(partition, bolt, at(16, 1, 1) * tipped(-OlGeVector3d::kYAxis)), Metal(c_steel));
  // Takes its size from the bolt, so that the two keep fitting.
  part.Add(MakeBody(partition, HexNut{bolt.diameter}, at(22.5, 1.5)), Metal(c_steel));
}

void DrawMachineParts(Pictures& pictures) {
  Document document;
  Part part(document);
  AddMachineParts(part, document.Partition());
  Canvas canvas(1, 1, 1280, 640);
  CanvasView(canvas, 0, document.SceneRoot()).From({0.4, -2, 1.5}).Zoom(1.35).Draw();
  canvas.Caption(0, u"bracket, flange, spur gear; shaft, bush, bolt and nut");
  pictures.Save(canvas, u"bodies-parts", std::to_string(part.ShownTriangles()) + " triangles");
}

}  // namespace

SCENE(bodies, "the simple bodies of the modeller, coarse and fine; and machine parts, extruded and turned") {
  Document document;
  Part part(document);
  for (const MIxBODY& body : MakeBodies(document.Partition())) part.Add(body);

  Canvas canvas(1, 2, 1280, 300);
  std::string counts;
  for (const auto& [panel, tolerance, name] : {std::tuple{0, 0.2, u"coarse: "}, std::tuple{1, 0.008, u"fine: "}}) {
    CanvasView view(canvas, panel, document.SceneRoot());
    // Has to be set before drawing, which is when the bodies are divided into triangles.
    view.Context().SetModelTolerance(tolerance);
    view.From({0, -2, 1.1}).Draw();
    // Read before the next panel, which divides the same bodies anew.
    const std::string triangles = std::to_string(part.ShownTriangles()) + " triangles";
    canvas.Caption(panel, name + FromUtf8(triangles));
    counts += (panel ? " and " : "") + triangles;
  }
  pictures.Save(canvas, u"bodies", counts);
  DrawMachineParts(pictures);
}
