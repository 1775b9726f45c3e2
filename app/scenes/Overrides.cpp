/*
 * Draws an assembly of hinges and plates in four panels: as placed, then with one hinge opened by
 * a positional state, one dragged and one plate drilled, then a further step of the drag, and last
 * as a second Workspace reads it from the folder. The steps build on one another, and the drag
 * object lives to the end, so the saving happens during the drag.
 */
#include "app/assembly/SampleAssemblies.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "host/platform/Files.h"

#include <stdexcept>

SCENE(overrides, "one hinge closed, opened by a positional state and dragged; a hole in one of two equal plates") {
  const OlGeVector3d from(0.25, -1.5, 1.1);
  const BBox all({-1, -11.5, 0}, {21.5, 3.3, 4});
  const WString folder = u"out/hinges";
  // Without this, the later workspace could find documents of an earlier run.
  DeleteFolder(folder);
  Workspace workspace(folder);
  Hinges sample(workspace);
  Assembly& assembly = sample.assembly;
  Canvas canvas(2, 2, 700, 480);
  const auto draw = [&](std::int32_t panel, Assembly& shown, const WString& caption) {
    CanvasView(canvas, panel, &shown.Node()).From(from, all).Zoom(1.15).Draw();
    canvas.Caption(panel, caption);
  };
  draw(0, assembly, u"as placed: one hinge three times, one plate twice");

  const UTxGUID open = assembly.Model().AddPositionalState(u"Open");
  assembly.SetPosition({sample.hinges[1], sample.movingLeaf}, Hinges::OpenedBy(140), open);
  assembly.SetPositionalState(open);
  assembly.Activate();
  Assembly::Drag drag(assembly, {sample.hinges[2], sample.movingLeaf});
  drag.MoveTo(Hinges::OpenedBy(45));
  PMxBodyNode& drilled = sample.Drill(sample.plates[1], 1);
  draw(1, assembly, u"closed, in a positional state, dragged; one plate drilled");

  {
    CanvasView view(canvas, 2, &assembly.Node());
    // The same view draws before and after the changes, so the picture shows an existing view
    // taking them up.
    view.From(from, all).Zoom(1.15).Draw();
    drag.MoveTo(Hinges::OpenedBy(115));
    Part::SetHole(drilled, 2.2);
    view.Draw();
    canvas.Caption(2, u"the next frame: dragged further, the hole larger");
  }

  Workspace later(folder);
  // Opening is tried only if all was saved; a failure of either leads to the exception below.
  std::optional<Assembly> loaded = workspace.SaveAll() ? later.OpenAssembly(Hinges::c_name) : std::nullopt;
  if (!loaded) throw std::runtime_error("cannot keep documents in " + ToUtf8(folder));
  loaded->Activate();
  draw(3, *loaded, u"saved during the drag, and loaded");
  pictures.Save(canvas, u"overrides", "its documents are in " + ToUtf8(folder));
}
