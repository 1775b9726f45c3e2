/*
 * Puts content of foreign kinds on a drawing sheet, draws it, and draws it again after saving and
 * loading beside some of the same entities in a model. Small functions make the figures as lines,
 * circles and text; FillSheet wraps them in items and places them on the sheet. The chart is
 * embedded separately by the scene, after FillSheet.
 */
#include "app/drawing/Drawing.h"
#include "app/drawing/SheetView.h"
#include "app/imported/Embedding.h"
#include "app/imported/ImportedItems.h"
#include "app/model/Document.h"
#include "app/model/MachineParts.h"
#include "app/model/Part.h"
#include "app/model/Places.h"
#include "app/scenes/Scenes.h"

#include <numbers>

using namespace imported;

namespace {

constexpr double c_turn = 2 * std::numbers::pi;
constexpr GRxColor c_red{0.75f, 0.1f, 0.1f, 1}, c_blue{0.1f, 0.3f, 0.75f, 1}, c_green{0, 0.5f, 0.25f, 1};
constexpr GRxColor c_grey{0.5f, 0.5f, 0.55f, 1};

Figure BoltHead() {
  std::vector<OlGePoint3d> corners;
  // Six corners, 60 degrees apart and 0.6 from the centre, make a regular hexagon.
  for (int i = 0; i < 6; ++i) corners.push_back(OlGePoint3d() + Heading(i * c_turn / 6) * 0.6);
  return Figure().Polygon(corners).Circle({}, 0.33);
}

Figure Plate(double side) {
  // The plate is centred on its origin, and the text stands 0.4 above its lower side: for a side
  // of 8 that is y = -3.6.
  const double half = side / 2;
  return Figure()
      .Rectangle({-half, -half, 0}, {half, half, 0})
      .Text(u"BASE PLATE", {0, 0.4 - half, 0}, c_sheetStyle.font, Figure::c_lowerCentre);
}

// One head is stored with four places at the corners of a square. Callers choose a reach 1 less
// than half the plate's side: 3 for a side of 8, 4 for a side of 10.
Inserts Bolts(const OlGeMatrix3d& centre, double reach) {
  Inserts bolts{u"2B", Linework::Of(BoltHead(), c_red), {}};
  for (const double x : {-reach, reach})
    for (const double y : {-reach, reach}) bolts.places.push_back(centre * At(x, y));
  return bolts;
}

Figure ColumnGrid() {
  Figure grid;
  for (int i = 0; i < 3; ++i) {
    // Gives x = 1.5, 5 and 8.5 for A to C, and y = 1, 3.5 and 6 for 1 to 3. The circles have a
    // radius of 0.4 and their centres lie 0.4 beyond the lines, so each line ends on its circle.
    const double x = 1.5 + 3.5 * i, y = 1 + 2.5 * i;
    grid.Line({x, 0, 0}, {x, 7, 0}).Circle({x, 7.4, 0}, 0.4).Line({0.5, y, 0}, {9.5, y, 0}).Circle({0.1, y, 0}, 0.4);
    grid.Text(WString(1, static_cast<char16_t>(u'A' + i)), {x, 7.4, 0}, c_sheetStyle.font, Figure::c_centre);
    grid.Text(Format(u"%d", i + 1), {0.1, y, 0}, c_sheetStyle.font, Figure::c_centre);
  }
  return grid;
}

Linework Coil() {
  std::vector<OlGePoint3d> helix;
  // 60 steps make a turn and raise the coil by 1, so 360 steps give six turns and a height of 6.
  // The loop includes 360 to complete the last turn.
  for (int i = 0; i <= 360; ++i) helix.push_back(OlGePoint3d(0, 0, i / 60.0) + Heading(i * c_turn / 60) * 1.6);
  return {.lines = {helix}, .color = c_green, .width = 0.05};
}

void Label(Drawing& drawing, double x, double y, const WString& text) {
  drawing.Add<sheet::GeneralNote>({.at = {x, y, 0}, .text = text});
}

// Added from the front to the back: the order of the children decides nothing.
void AddLayeredPlate(Drawing& drawing) {
  drawing.Add<sheet::LinDim>({.from = {5.5, 25, 0}, .to = {11.5, 25, 0}, .place = {8.5, 27.2, 0}});
  drawing.Add<sheet::Sketch>(sheet::Curves().Add(Layer::Outline, Figure().Circle({8.5, 22, 0}, 1.8)));
  // Covers the right half of the plate, which reaches from x = 4.5 to 12.5, and a strip beyond it,
  // so that the overlap can be seen.
  drawing.Add<sheet::RegionFill>({{{8.5, 20.5}, {13.5, 20.5}, {13.5, 23.5}, {8.5, 23.5}}, {1, 0.85f, 0.45f, 1}});
  drawing.Add<OrlaEntity>({u"2A", Linework::Of(Plate(8), c_red, 0.05), {At(8.5, 22)}});
  drawing.Add<OrlaEntity>(Bolts(At(8.5, 22), 3));
  Label(drawing, 4.5, 17, u"Orla entities, below a fill and a sketch");
}

void FillSheet(Drawing& drawing) {
  drawing.AddForms({.title = u"Imported content"});
  AddLayeredPlate(drawing);

  drawing.Add<Underlay>({Linework::Of(ColumnGrid(), c_grey), At(17, 18.5)});
  Label(drawing, 17, 17, u"Underlay");
  // The coil rises along z, towards the viewer. Tipping it by 1.25 radians, about 72 degrees, lays
  // its axis nearly along the sheet's y, so it is seen from the side.
  drawing.Add<Sketch3d>({Coil(), At(34, 20) * OlGeMatrix3d::rotation(-1.25, OlGeVector3d::kXAxis)});
  Label(drawing, 31.5, 17, u"Recovered 3D sketch");

  const Figure plates = Figure().Rectangle({4.5, 8, 0}, {12.5, 14, 0}).Line({4.5, 11, 0}, {12.5, 11, 0});
  drawing.Add<sheet::Sketch>(sheet::Curves().Add(Layer::Outline, plates));
  drawing.Add<Weld>({{4.5, 11, 0}, {12.5, 11, 0}, 0.7});
  Label(drawing, 4.5, 7, u"Weld instance");

  Figure stamp = Figure().Rectangle({17.5, 9.5, 0}, {25.5, 12.5, 0}).Rectangle({17.7, 9.7, 0}, {25.3, 12.3, 0});
  stamp.Text(u"RELEASED", {21.5, 11, 0}, DraftStyle(0.8).font, Figure::c_centre);
  drawing.Add<Captured>(Linework::Of(stamp, c_blue, 0.05));
  Label(drawing, 17, 7, u"Captured graphics");
  // This is the caption alone; the scene embeds the chart above it.
  Label(drawing, 30, 7, u"Embedded object");
}

}  // namespace

SCENE(imported, "imported and embedded content on a sheet, before and after saving; Orla entities in a model") {
  // Declared before the drawing that embeds it, and so destroyed after it.
  BarChart chart({0.35, 0.6, 0.9, 0.75, 0.5});
  Drawing drawing;
  FillSheet(drawing);
  Embed(drawing.SheetNode(), chart, {{30, 8, 0}, {39, 14, 0}});
  {
    Canvas canvas(1, 1, 1680, 1200);
    SheetView(canvas, 0, drawing).Draw();
    pictures.Save(canvas, u"imported", std::to_string(drawing.Nodes().size()) + " nodes");
  }

  const RSeBytes stored = drawing.Save();
  // The copy is made from the bytes alone and is never given the chart, so it has to show the
  // picture stored with it.
  const Drawing loaded(stored);
  Canvas canvas(2, 1, 900, 710);
  SheetView(canvas, 0, loaded).Draw().Draw();
  canvas.Caption(0, u"loaded: the chart is its stored picture");

  Document model;
  Part(model).Add(MakeBody(model.Partition(), Flange{}), Metal({0.7f, 0.72f, 0.76f, 1}));
  AddItem<OrlaEntity>(*model.SceneRoot().GetTarget(), {u"2A", Linework::Of(Plate(10), c_red, 0.05)});
  AddItem<OrlaEntity>(*model.SceneRoot().GetTarget(), Bolts({}, 4));
  CanvasView(canvas, 1, model.SceneRoot()).From({0.5, -1, 0.9}).Draw();
  canvas.Caption(1, u"the same entities in a model");
  pictures.Save(canvas, u"imported-loaded", std::to_string(stored.size()) + " bytes stored");
}
