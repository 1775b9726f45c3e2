/*
 * Draws the glyphs of an assembly in six panels: constraints and freedoms, the same from near,
 * interfaces in three states, and a component being placed. Table makes the parts and constrains
 * them, and Panel gives the views one common direction and box. DrawInterfaces really joins the
 * bush to a flange, so it changes the table for what follows. The last panel shows the assembly
 * after saving and loading it in a second workspace.
 */
#include "app/assembly/Workspace.h"
#include "app/glyphs/CatalogFeature.h"
#include "app/glyphs/Freedoms.h"
#include "app/glyphs/Interfaces.h"
#include "app/glyphs/Placing.h"
#include "app/model/MachineParts.h"
#include "app/model/Places.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "app/view/Picking.h"
#include "host/modeler/bodies/mix.h"
#include "host/platform/Files.h"

#include <numbers>
#include <stdexcept>

namespace {

using enum ConstraintModel::EKind;

constexpr const char16_t* c_name = u"table.assembly";
constexpr OlGeVector3d c_plate{24, 13, 1}, c_glyphsFrom{0.45, -1.3, 1};
constexpr Flange c_flange;
constexpr Bush c_bush{.bore = 1.1, .diameter = 1.6, .length = 2, .collar = 2.6};
constexpr OlGeVector3d c_up{0, 0, 1}, c_down{0, 0, -1};

// Two flanges and a block on a plate, and a bush that waits to go into a flange.
struct Table {
  explicit Table(Workspace& in) : workspace(in), assembly(in.NewAssembly(c_name)) {
    // The parts are placed by name further down, so they must exist first.
    MakeParts();
    plate = assembly.Place(u"plate.part");
    flanges[0] = assembly.PlaceLoose(u"flange.part", At(4.5, 8.5, c_plate.z));
    flanges[1] = assembly.PlaceLoose(u"flange.part", At(19.5, 8.5, c_plate.z));
    // The block hangs 0.4 above the plate. Its one constraint keeps it parallel, which leaves the
    // height free.
    block = assembly.PlaceLoose(u"block.part", At(9, 9.5, c_plate.z + 0.4));
    bush = assembly.PlaceLoose(u"bush.part", At(3, -4.5, 0));

    // Grips are given in the coordinates of their own part, which is why one bottom serves both
    // flanges and the block.
    const Grip top{1, {c_plate.x / 2, c_plate.y / 2, c_plate.z}, c_up}, bottom{0, {}, c_down};
    for (const std::uint32_t flange : flanges)
      Constrain(assembly, Mate, EndAt(assembly, plate, top), EndAt(assembly, flange, bottom));
    Constrain(assembly, Parallel, EndAt(assembly, plate, top), EndAt(assembly, block, bottom));
    // The second flange was placed at (19.5, 8.5), right over the plate's end of this axis, so
    // both ends agree from the start.
    Constrain(assembly, Coaxial, EndAt(assembly, flanges[1], {2, {0, 0, c_flange.thickness}, c_up}),
              EndAt(assembly, plate, {2, {19.5, 8.5, 0}, c_up}));
  }

  // The body is made by a function because it has to be created in the partition of the document
  // that this call has just opened.
  template <class Make>
  Part NewPart(const WString& name, const GRxColor& color, Make make) {
    Document& document = workspace.New(name);
    Part part(document);
    part.SetColor(color);
    part.Add(make(document.Partition()));
    return part;
  }

  void MakeParts() {
    Part base = NewPart(u"plate.part", {0.72f, 0.76f, 0.8f, 1}, [](auto in) { return mix::make_box(in, c_plate); });
    CatalogFeature slots = CatalogFeature::Slot(5, 1.2, 0.6);
    // Relative to the matrix given to ShowOn: from x = 12 the slots come to lie at 4.5, 12 and
    // 19.5, the outer two in line with the flanges.
    slots.places = {At(-7.5, 0, 0), At(0, 0, 0), At(7.5, 0, 0)};
    slots.ShowOn(base, At(c_plate.x / 2, 2, c_plate.z));
    NewPart(u"block.part", {0.76f, 0.62f, 0.45f, 1}, [](auto in) { return mix::make_box(in, {3, 3, 2}); });

    Part flange = NewPart(u"flange.part", {0.45f, 0.63f, 0.85f, 1}, [](auto in) { return MakeBody(in, c_flange); });
    AddInterface(flange, u"Bore", Insert, {3, {0, 0, c_flange.length}, c_up});
    auto& hole = AddInterface(flange, u"Hole", Coaxial, {4, {c_flange.boltCircle / 2, 0, c_flange.thickness}, c_up});
    auto& face = AddInterface(flange, u"Face", Mate, {5, {-2.2, -1.3, c_flange.thickness}, c_up});
    // Takes the addresses of two interfaces added before, so these must stay where they are when
    // others are added.
    AddCompositeInterface(flange, {0.6, -3.4, 0.4}, {&hole, &face});

    Part sleeve = NewPart(u"bush.part", {0.88f, 0.68f, 0.32f, 1}, [](auto in) { return MakeBody(in, c_bush); });
    AddInterface(sleeve, u"Seat", Insert, {1, {0, 0, c_bush.collarLength}, c_up});
    AddInterface(sleeve, u"End", Flush, {2, {0, 0, c_bush.length}, c_up});
  }

  Workspace& workspace;
  Assembly assembly;
  std::uint32_t plate, flanges[2], block, bush;
};

class Panel : public CanvasView {
 public:
  Panel(Canvas& canvas, std::int32_t number, const Assembly& assembly) : CanvasView(canvas, number, &assembly.Node()) {
    // The box starts at y = -5 to take in the bush, which waits beside the plate at y = -4.5.
    From(c_glyphsFrom, {{0, -5, 0}, {c_plate.x, c_plate.y, 4}}).Zoom(1.15, {0.02, 0});
  }

  // So many pixels right of and above where the point shows.
  TGxScenePath PickNear(const OlGePoint3d& point, double right, double above) {
    const Place at = PlaceOf(Context().GetCamera(), point);
    const CRect pixels = Context().GetDrawTarget()->GetViewport();
    // Positions are fractions of the view, so pixels are divided by its size: 35 pixels in a width
    // of 620 add about 0.056. Without a hit the caller gets an empty path.
    const auto hits = PickAt(*this, {at.x + right / pixels.Width(), at.y + above / pixels.Height()});
    return hits.empty() ? TGxScenePath() : hits.front().path;
  }
};

void DrawConstraints(Canvas& canvas, Table& table) {
  const std::uint32_t loose[] = {table.flanges[0], table.flanges[1], table.bush};
  for (const std::uint32_t instance : loose) ShowFreedoms(table.assembly, instance);
  Panel(canvas, 0, table.assembly).Draw();
  canvas.Caption(0, u"constraints, freedoms, slots from a catalog");

  Panel near(canvas, 1, table.assembly);
  near.Zoom(2.2, {0.19, 0.12}).Draw();
  // The point is the plate's end of its mates. ConstraintOf can give null, which the caption shows
  // as "nothing".
  const ConstraintModel* picked = ConstraintOf(near.PickNear({c_plate.x / 2, c_plate.y / 2, c_plate.z}, 35, 24));
  canvas.Caption(1, u"from near; picked 8 pixels off: " + (picked ? picked->GetName() : u"nothing"));
  // The freedoms are taken away again, so that the panels of the interfaces are not crowded by
  // them.
  for (const std::uint32_t instance : loose) ShowFreedoms(table.assembly, instance, false);
}

void DrawInterfaces(Canvas& canvas, Table& table) {
  {
    // This session ends with the block, before the next one starts on the same assembly.
    const InterfaceSession editing(table.assembly, {table.flanges[0]});
    Panel(canvas, 2, table.assembly).Draw();
    canvas.Caption(2, u"interfaces of the part that is edited");
  }
  InterfaceSession session(table.assembly);
  session.Select(table.bush);
  Panel selected(canvas, 3, table.assembly);
  selected.Draw();
  canvas.Caption(3, u"those of the selected bush");
  // The seat lies at (0, 0, collarLength) in the bush, which stands at (3, -4.5, 0). The view must
  // have been drawn with the bush selected, as its glyph is what the pick has to hit.
  session.SeekPartnerOf(selected.PickNear({3, -4.5, c_bush.collarLength}, 0, 0));

  Panel seeking(canvas, 4, table.assembly);
  seeking.Draw();
  canvas.Caption(4, u"its seat is picked: those that would fit");
  // This is the top of the bore in the first flange, which stands at (4.5, 8.5) on the plate. An
  // empty answer means that nothing was joined.
  if (session.JoinWith(seeking.PickNear({4.5, 8.5, c_plate.z + c_flange.length}, 0, 0)).empty())
    throw std::runtime_error("the bush has found no partner");
  const OlGeMatrix3d upsideDown = OlGeMatrix3d::rotation(std::numbers::pi, OlGeVector3d::kXAxis);
  // Turned over, the seat lies collarLength below the bush's origin. The origin is therefore
  // raised by just that much, which brings the seat to plate height plus flange length, the top of
  // the bore.
  table.assembly.Move(table.bush, At(4.5, 8.5, c_plate.z + c_flange.length + c_bush.collarLength) * upsideDown);
}

}  // namespace

SCENE(glyphs,
      "glyphs of constraints, freedoms and interfaces, a catalog feature, and a component that is being placed") {
  const WString folder = u"out/table";
  DeleteFolder(folder);
  Workspace workspace(folder);
  Table table(workspace);
  Canvas canvas(3, 2, 620, 470);
  DrawConstraints(canvas, table);
  DrawInterfaces(canvas, table);

  ShowFreedoms(table.assembly, table.block);
  Workspace later(folder);
  // A failed save and a failed opening both end as an empty value and in the same exception.
  const std::optional<Assembly> loaded = workspace.SaveAll() ? later.OpenAssembly(c_name) : std::nullopt;
  if (!loaded) throw std::runtime_error("cannot keep documents in " + ToUtf8(folder));
  // Must live through the drawing below, which is to show the flange while it is still being
  // placed.
  const Placing placing(*loaded, u"flange.part", At(13, -5, 0));
  Panel(canvas, 5, *loaded).Draw();
  canvas.Caption(5, u"joined, saved, loaded; a flange is being placed");
  pictures.Save(canvas, u"glyphs", "its documents are in " + ToUtf8(folder));
}
