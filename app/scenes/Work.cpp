/*
 * Draws work planes, axes and points in two pictures: on a single flange, and in an assembly that
 * holds one sub-assembly three times. The flange's six panels share a document, apart from the
 * loaded copy, so switching off the origin and growing the body affect the panels after them.
 * Picks go through the camera of a view that has been drawn, as a cursor would. The assembly
 * picture shows that looks and positions can be set for one occurrence without touching the
 * others.
 */
#include "app/assembly/Workspace.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "app/work/SampleWork.h"
#include "app/work/WorkLooks.h"
#include "app/work/WorkPicking.h"
#include "sketchnodes/work/KWxWorkplaneNode.h"

#include <numbers>
#include <stdexcept>

static const OlGeVector3d c_workFrom(1, -1.5, 0.85);

// As the user does it: with the cursor on the plane's upper border.
static WorkHit PickBorder(CanvasView& view, WorkFeature& plane) {
  // A cast to a reference: a feature whose node is not a plane throws here.
  const auto& node = dynamic_cast<KWxWorkplaneNode&>(*WorkGeometry::NodeOf(plane));
  // In the plane's own frame, on the upper border at three tenths of the way from x = 0 to the
  // left corner, so clear of the corner. The frame then takes it into the model and the camera
  // onto the panel.
  const OlGePoint3d border(0.3 * node.GetLowerLeft().x, node.GetUpperRight().y, 0);
  const std::optional<WorkHit> hit = PickWorkFeature(view, PlaceOf(view.Context().GetCamera(), plane.Frame() * border));
  // Another feature in front counts as a miss too, since the scene would otherwise select the
  // wrong one.
  if (!hit || hit->Feature() != &plane) throw std::runtime_error("the pick missed " + ToUtf8(plane.Name()));
  return *hit;
}

static void SwitchOriginOff(TGxSceneNode& above) {
  // Goes by role, so the planes and axes that were added to the part stay on.
  for (const WorkKind kind : {WorkKind::WorkPlane, WorkKind::WorkAxis, WorkKind::WorkPoint})
    SwitchOff(above, kind, WorkRole::OfOrigin);
}

static void DrawPart(Pictures& pictures) {
  Document document;
  LaidOutFlange flange(document);
  const BBox all({-4.5, -4.5, -1}, {4.5, 5.5, 4.6});
  Canvas canvas(3, 2, 560, 460);

  CanvasView(canvas, 0, document.SceneRoot()).From(c_workFrom, all).Draw();
  canvas.Caption(0, u"origin, two more planes, an axis through a hole");
  CanvasView(canvas, 1, document.SceneRoot()).From({-1, 1.5, -0.6}, all).Draw();
  canvas.Caption(1, u"from behind and below");
  {
    CanvasView view(canvas, 2, document.SceneRoot());
    view.Context().SetRenderStyle(TGxRenderStyle::Faces | TGxRenderStyle::Shaded, false);
    view.From(c_workFrom, all).Draw();
    canvas.Caption(2, u"wireframe");
  }

  SwitchOriginOff(*document.SceneRoot().GetTarget());
  {
    // Declared before the view that it observes, so it is still there when the view is destroyed.
    WorkSelection selection(document.SceneRoot());
    CanvasView view(canvas, 3, document.SceneRoot());
    view.Walk().AddObserver(&selection);
    // Sets the camera that PickBorder needs; the draw after the picks shows their effect.
    view.From(c_workFrom, all).Draw();
    selection.Add(PickBorder(view, *flange.offset));
    selection.Hover(PickBorder(view, *flange.slanted));
    view.Draw();
    canvas.Caption(3, u"origin off; a plane selected, one under the cursor");
  }

  CanvasView view(canvas, 4, document.SceneRoot());
  // Drawn before the body grows, so that the second draw has to update what the view already
  // holds. The loaded copy below uses the same zoom and shift, so the two panels should look
  // alike.
  view.From(c_workFrom, all).Zoom(0.77, {0.02, 0.01}).Draw();
  flange.Grow();
  view.Draw();
  canvas.Caption(4, u"the body has grown");

  const Document loaded(flange.part.Save());
  CanvasView(canvas, 5, loaded.SceneRoot()).From(c_workFrom, all).Zoom(0.77, {0.02, 0.01}).Draw();
  canvas.Caption(5, u"saved and loaded");
  pictures.Save(canvas, u"work", std::to_string(flange.work.Features().size()) + " work features");
}

static void DrawAssembly(Pictures& pictures) {
  const auto at = [](double x, double z) { return OlGeMatrix3d::translation({x, 0, z}); };
  Workspace workspace(u"out/work");
  Document& part = workspace.New(u"flange.part");
  Part(part).Add(MakeBody(part.Partition(), Flange()));
  Assembly unit = workspace.NewAssembly(u"unit.assembly");
  unit.Place(u"flange.part");
  // Sits on the assembly's node, not on the part's, so its plane and axis belong to the unit and
  // come along when the unit is placed.
  WorkGeometry work(unit.Node());
  const WorkPlane& seat = work.AddPlane(u"Seat", at(0, 2.4));
  work.AddAxis(u"Shaft", {}, OlGeVector3d::kZAxis);
  // Turned half round the x axis, so this flange faces the first one.
  unit.Place(u"flange.part", OlGeMatrix3d::rotation(std::numbers::pi, OlGeVector3d::kXAxis));

  Assembly row = workspace.NewAssembly(u"row.assembly");
  row.Place(u"unit.assembly");
  // Place returns the new occurrence, and the path made of it limits the switch to that one. The
  // first unit keeps its planes.
  SwitchOff(row, {row.Place(u"unit.assembly", at(11, 0))}, WorkKind::WorkPlane, WorkRole::Ordinary);
  // The path leads through the third occurrence to the plane in it, so the plane moves there and
  // nowhere else. The turn of 0.35 is in radians, about 20 degrees.
  row.SetPosition({row.Place(u"unit.assembly", at(22, 0)), seat.Id()},
                  at(0, 5) * OlGeMatrix3d::rotation(0.35, OlGeVector3d::kYAxis));

  Canvas canvas(1, 1, 1200, 520);
  CanvasView(canvas, 0, &row.Node()).From({0.25, -1.5, 0.6}).Draw();
  canvas.Caption(0, u"one sub-assembly three times: as it is, without planes, with its plane overridden");
  pictures.Save(canvas, u"work-assembly", "three occurrences");
}

SCENE(work, "work planes, axes and a point on a flange: selected, switched off, following the body; in an assembly") {
  DrawPart(pictures);
  DrawAssembly(pictures);
}
