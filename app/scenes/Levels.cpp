/*
 * Shows how many triangles a view draws of a body, depending on its distance. The levels scene
 * views a flange from three distances, first as a new part and then as one loaded from saved
 * bytes, and repeats the same triangles enlarged below each picture. The field scene sets a
 * thousand pieces in a grid under one perspective camera. The counts come from ShownTriangles,
 * which is asked after a drawing and tells about that drawing.
 */
#include "app/model/Document.h"
#include "app/model/MachineParts.h"
#include "app/model/Part.h"
#include "app/model/UserSettings.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "framework/core/Children.h"
#include "host/modeler/bodies/MIxPartition.h"

#include <algorithm>
#include <array>

namespace {

// A flange with a sealing ring around its hub.
void AddFlange(Document& document) {
  const Flange flange;
  constexpr double c_cord = 0.25;
  Part part(document);
  part.Add(MakeBody(document.Partition(), flange, {}));
  const OlGeMatrix3d onDisc = OlGeMatrix3d::translation({0, 0, flange.thickness});
  // The cord's centre circle runs one cord radius outside the hub, so the ring touches the hub's
  // wall without cutting into it. Its centre lies at the height of the disc's thickness, so half
  // of the cord is above that height and half below.
  part.Add(mix::make_torus(document.Partition(), flange.hub / 2 + c_cord, c_cord, onDisc), {0.75f, 0.35f, 0.25f, 1});
}

constexpr OlGeVector3d c_sight{1.2, -0.9, 1.3};

// The box as it is seen from so many times as far.
BBox Seen(const BBox& box, double farness) {
  // Half of the box's diagonal, scaled. With a farness of 6 a box of 7 by 7 by 2.4 becomes 42 by
  // 42 by 14.4 around the same centre; a farness below 1, such as 0.7, gives a box smaller than
  // the original.
  const OlGeVector3d reach = (box.max - box.min) * (farness / 2);
  return BBox(box.Center() - reach, box.Center() + reach);
}

struct Distance {
  const char16_t* name;
  BBox seen;
};

// Above, what a view shows from each distance; below, the same triangles of the detail. Answers how many there were.
std::string ComeNearer(Canvas& canvas, Document& document, const std::array<Distance, 3>& distances,
                       const BBox& detail) {
  std::string counts;
  std::int32_t panel = 0;
  for (const auto& [name, seen] : distances) {
    CanvasView view(canvas, panel, document.SceneRoot());
    view.AsOnScreen().From(c_sight, seen).Draw();
    // Read before closer draws the same document, since the count has to belong to the upper
    // picture.
    const std::string triangles = std::to_string(Part(document).ShownTriangles()) + " triangles";
    canvas.Caption(panel, name + (u": " + FromUtf8(triangles)));

    CanvasView closer(canvas, panel + 3, document.SceneRoot());
    // Takes over the tolerance of the view above, after that one was drawn, so that the enlarged
    // picture does not ask for a finer level of its own.
    closer.AsOnScreen().Context().SetModelTolerance(view.Context().GetModelTolerance());
    closer.From(c_sight, detail).Draw();
    canvas.Caption(panel + 3, u"the same triangles");
    // The panel is raised only here, after both captions have used it; the first count, at panel
    // 0, gets no comma before it.
    counts += (panel++ ? ", " : "") + triangles;
  }
  return counts;
}

}  // namespace

SCENE(levels, "a part that comes nearer, new and then loaded without the modeller; and what each view draws of it") {
  UserSettings settings;
  settings.SetLeastCircleSides(0);
  settings.SetRefinesLoadedParts(true);
  Document document;
  settings.ApplyTo(document);
  AddFlange(document);

  const BBox whole({-3.5, -3.5, 0}, {3.5, 3.5, 2.4}), boltHole({1.9, -0.6, 0.7}, {3.1, 0.6, 1.1});
  Canvas fresh(3, 2);
  const std::string counts = ComeNearer(
      fresh, document, {{{u"far", Seen(whole, 36)}, {u"half way", Seen(whole, 6)}, {u"near", whole}}}, whole);
  pictures.Save(fresh, u"levels", counts);

  Document loaded(Part(document).Save());
  Canvas stored(3, 2);
  const std::string derived = ComeNearer(
      stored, loaded,
      {{{u"loaded, half way", Seen(whole, 6)}, {u"near", whole}, {u"close, subdivided", Seen(boltHole, 0.7)}}},
      boltHole);
  // Asked after the three views were drawn, so it also tells whether drawing them made a body
  // active.
  const bool isActive = std::ranges::any_of(ChildrenOf<PMxBodyNode>(Part(loaded).Node()), &PMxBodyNode::IsActive);
  pictures.Save(stored, u"levels-loaded", derived + (isActive ? ", with the modeller" : ", without the modeller"));
}

namespace {

// The n-th of a thousand, in the middle of a square of 2 by 2.
MIxBODY MakePiece(const RSeRef<MIxPartition>& partition, std::int32_t n, const OlGeMatrix3d& placement) {
  // The factor 7 shares no divisor with 10, so ten pieces in a row have ten different sizes, from
  // 0.7 to 1.24. For n = 3 it is 21 % 10 = 1 and a size of 0.76. The widest nut measures 2.48,
  // which still fits the grid's step of 2.6.
  const double size = 0.7 + 0.06 * (n * 7 % 10);
  switch (n % 4) {
    case 0: {
      // A box grows from its corner, so it is moved back by half its width to be centred like the
      // round pieces.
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
      // With a ring radius of 0 the torus closes to a ball of radius size.
      return mix::make_torus(partition, 0, size, placement);
  }
}

}  // namespace

SCENE(field, "a thousand bodies, each as fine as its place asks for") {
  constexpr std::int32_t c_columns = 25, c_count = 1000;
  constexpr GRxColor c_colors[] = {{0.42f, 0.6f, 0.78f, 1}, {0.85f, 0.68f, 0.4f, 1}, {0.6f, 0.72f, 0.52f, 1}};
  UserSettings settings;
  settings.SetLeastCircleSides(0);
  Document document;
  Part part(document);
  for (std::int32_t n = 0; n < c_count; ++n) {
    // The integer division has to come before the factor: n = 27 lies in column 2 of row 1, at
    // (5.2, 2.6).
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
