/*
 * Lays out precise and raster views of four models on one sheet, picks an edge in one of them, and
 * saves the sheet both as a window picture and as a printed page. A view names its model by a
 * string, which must match the name given to a ViewedModel. The models are therefore set up first,
 * and since they are declared before the drawing they also outlive it. Small helpers add the views
 * in pairs, and their order on the sheet matters to the pick at the end.
 */
#include "app/assembly/SampleAssemblies.h"
#include "app/drawing/Printer.h"
#include "app/drawing/SheetView.h"
#include "app/drawingviews/ModelView.h"
#include "app/drawingviews/SampleViews.h"
#include "app/drawingviews/ViewPicks.h"
#include "app/model/MachineParts.h"
#include "app/scenes/Scenes.h"
#include "host/modeler/bodies/mix.h"
#include "modelnodes/part/PMxBodyNode.h"

#include <numbers>

using sheet::ModelView;
using sheet::Projection;

namespace {

// The same view twice: precise, and raster that far from it.
void AddPair(Drawing& drawing, Projection view, const OlGeVector3d& apart) {
  // Kept apart, because the label is rewritten in each round and would otherwise gather both
  // prefixes.
  const WString what = view.label;
  for (const bool isRaster : {false, true}) {
    view.isRaster = isRaster;
    view.label = (isRaster ? u"raster, " : u"precise, ") + what;
    drawing.Add<ModelView>(view);
    // Moves after the view is added: the precise one stays at the given origin and the raster one
    // lands at origin plus apart. The view is a copy, so the caller's own origin and label do not
    // change.
    view.origin = view.origin + apart;
  }
}

void AddBlocks(Drawing& drawing, const BearingBlock& block) {
  const auto viewAt = [](double x, const WString& label) {
    return Projection{BearingBlock::c_name,  {x, 25.5, 0}, {1, 1, 0.8}, {0, 0, 1},
                      BearingBlock::c_focus, 0.5,          label,       false};
  };
  Projection hidden = viewAt(5, u"hidden"), shaded = viewAt(21, u"shaded"), glass = viewAt(29, u"glass");
  Projection reference = viewAt(37, u"ref.");
  hidden.showsHidden = shaded.isShaded = glass.isShaded = true;
  // Must be the name under which the scene sets up the glass model.
  glass.model = u"glass block";
  reference.referenceBodies = {block.model.Bodies()[0]};
  // Five pairs, 8 apart in x, with the raster ones 6.4 lower. The order is relied on: the scene
  // picks in the fourth view, the raster half of the plain pair.
  for (const Projection& view : {hidden, viewAt(13, u"plain"), shaded, glass, reference})
    AddPair(drawing, view, {0, -6.4, 0});
}

// Shafts, bolts and balls, which a section along their axes leaves whole.
std::vector<sheet::BodyName> WholeBodies(const ViewedModel& gearbox, const Workspace& workspace) {
  std::vector<sheet::BodyName> whole;
  for (const ViewedModel::Body& body : gearbox.Bodies()) {
    const auto isOf = [&](const WString& part) {
      // Compares databases, not names, so all occurrences of a part in the assembly match. The
      // result of Find is used at once: both part files must be in the workspace by now.
      return RSe::DatabaseOf(body.node) == &workspace.Find(part)->Database();
    };
    const auto* solid = RSe::Cast<PMxBodyNode>(body.node.GetTarget());
    // A ball is told by its single face.
    const bool isBall = solid && mix::get_all_faces(solid->GetBody()->GetBody()).size() == 1;
    if (isOf(u"shaft.part") || isOf(u"bolt.part") || isBall) whole.push_back(body);
  }
  return whole;
}

}  // namespace

SCENE(views, "precise and raster views side by side: hidden lines, shading, glass, references, a break, an assembly") {
  BearingBlock block, glass;
  glass.part.SetColor({0.45f, 0.6f, 0.75f, 0.35f});
  glass.bracket.SetColor({});
  const ViewedModel glassModel(u"glass block", glass.document);

  Document shaft;
  // Turns the shaft's z axis onto x, so that it lies along the sheet and the break can be given as
  // two lengths along it.
  const OlGeMatrix3d lying = OlGeMatrix3d::rotation(std::numbers::pi / 2, OlGeVector3d::kYAxis);
  Part(shaft).Add(MakeBody(shaft.Partition(), Shaft{{{1.2, 1.5}, {2, 40}, {1.5, 2}}}, lying),
                  GRxColor(0.7f, 0.7f, 0.72f, 1));
  const ViewedModel shaftModel(u"shaft", shaft);

  Workspace workspace(u"out/views");
  // Puts the assembly and its parts into the workspace, so it has to come before Find.
  const Gearbox gearbox(workspace);
  const ViewedModel gearboxModel(Gearbox::c_name, *workspace.Find(Gearbox::c_name));

  Drawing drawing;
  AddBlocks(drawing, block);
  // The stretch from 3.5 to 40 is left out, 36.5 of the shaft's length.
  Projection broken{.model = u"shaft", .origin = {1.3, 2.4, 0}, .label = u"broken", .breakFrom = 3.5, .breakTo = 40};
  AddPair(drawing, broken, {9.5, 0, 0});
  // Third in the row: 1.3 + 19 = 20.3, twice the step of 9.5 from the first.
  broken.origin.x += 19, broken.isShaded = true, broken.label = u"shaded, broken";
  drawing.Add<ModelView>(broken);

  Projection assembly{Gearbox::c_name, {7.3, 10.6, 0}, {0.5, -1, 0.6}, {0, 0, 1}, {0, 0, 3}, 0.5, u"precise", false};
  drawing.Add<ModelView>(assembly);
  // Changes add up from here: the last of the three is raster and shaded.
  assembly.origin.x = 21, assembly.isRaster = true, assembly.label = u"raster";
  drawing.Add<ModelView>(assembly);
  assembly.origin.x = 34.7, assembly.isShaded = true, assembly.label = u"raster, shaded";
  drawing.Add<ModelView>(assembly);
  drawing.Add<ModelView>({.model = Gearbox::c_name,
                          .origin = {34.7, 2, 0},
                          .focus = {0, 0, 3},
                          .scale = 0.5,
                          .label = u"section",
                          .showsHidden = false,
                          .isSection = true,
                          .wholeBodies = WholeBodies(gearboxModel, workspace)});

  Canvas canvas(1, 1, 2130, 1515);
  SheetView window(canvas, 0, drawing);
  ViewHighlight highlight(drawing.SceneRoot());
  window.Walk().AddObserver(&highlight);
  window.Draw();
  const Projection& plain = drawing.Items<ModelView>()[3]->Get();
  // From the model to the eye, where x and y lie in the plane of the view. The next step scales
  // them and adds the view's origin: at scale 0.5, 2 to the right in the eye's frame is 1 to the
  // right on the sheet.
  const OlGePoint3d onRim = plain.ToEye() * OlGePoint3d(0, Bush().length, Bush().collar / 2 - Bush().chamfer);
  highlight.Add(window.Pick(plain.origin + OlGeVector3d(onRim.x, onRim.y, 0) * plain.scale));
  window.Draw();
  // The highlight is declared after the window and so is destroyed before it; the walk must not be
  // left pointing at it.
  window.Walk().RemoveObserver(&highlight);
  pictures.Save(canvas, u"views", std::to_string(drawing.Items<ModelView>().size()) + " views, an edge picked in one");

  PrintedPage page(drawing, 150);
  pictures.Save([&](const WString& path) { return page.Save(path); }, u"views-printed", "150 dots an inch");
}
