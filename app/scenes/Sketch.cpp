/*
 * Shows three sketches and a saved copy of one in a first picture, then picking and dragging in a
 * second. The views in the second look at the same document as the first, so the order of draws
 * and changes decides what a panel shows.
 */
#include "app/model/Document.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/sketch/SampleSketches.h"
#include "app/sketch/SketchNodes.h"
#include "app/sketch/SketchPicking.h"
#include "app/view/Canvas.h"
#include "host/runtime/RSeTransactions.h"
#include "sketchnodes/sketch/SCxSketchNode.h"

// Dimensions have a size only once they were drawn.
static CanvasView& Fit(CanvasView& view, const OlGeVector3d& direction, const OlGeVector3d& up = OlGeVector3d::kZAxis) {
  // The first From can't count dimensions that have no size yet; drawing gives them one, and the
  // second From fits the view again with them. Nothing is drawn after that, so callers can still
  // zoom and must call Draw themselves.
  return view.From(direction, up).Draw().From(direction, up);
}

SCENE(sketch,
      "a dimensioned profile on a slanted face, a 3D sketch of a pipe and a traced picture; picked and dragged") {
  Document document;
  Part part(document);
  const OlGeMatrix3d face = AddWedge(document, part);
  BracketSketch bracket(document, face);
  RSeRef<RDxSpline2> relief(bracket.relief);
  Show(bracket.sketch, part.Node()).AddSplineHandlesToDisplayList(relief, true);

  Document pipe, gasket;
  Show(PipeRoute(pipe).sketch, *pipe.SceneRoot().GetTarget());
  Show(TracedGasket(gasket).sketch, *gasket.SceneRoot().GetTarget());

  const OlGeVector3d aslant(0.28, -0.85, 0.9), normal = face * OlGeVector3d::kZAxis;
  Canvas canvas(2, 2, 820, 600);
  CanvasView onFace(canvas, 0, document.SceneRoot()), route(canvas, 1, pipe.SceneRoot());
  CanvasView traced(canvas, 3, gasket.SceneRoot());
  Fit(onFace, aslant).Zoom(1.06, {0, 0.02}).Draw();
  Fit(route, {0.75, -1, 0.55}).Zoom(1.15).Draw();
  Fit(traced, OlGeVector3d::kZAxis, OlGeVector3d::kYAxis).Draw();

  // The copy is taken before the drag further down, so it keeps the profile as it was built.
  Document loaded(part.Save());
  CanvasView straight(canvas, 2, loaded.SceneRoot());
  Fit(straight, normal).Zoom(1.04, {0, 0.01}).Draw();
  canvas.Caption(0, u"a profile on a slanted face");
  canvas.Caption(1, u"a pipe route");
  canvas.Caption(2, u"the profile saved and loaded, seen straight on");
  canvas.Caption(3, u"traced over a scan");
  pictures.Save(canvas, u"sketch", std::to_string(bracket.sketch.Entities().size()) + " entities in the profile");

  Canvas second(2, 1, 820, 600);
  CanvasView picked(second, 0, document.SceneRoot()), dragged(second, 1, document.SceneRoot());
  Fit(picked, normal).Zoom(1.04, {0, 0.01}).Draw();
  Fit(dragged, normal).Zoom(1.04, {0, 0.01}).Draw();
  SketchSelection selection(document.SceneRoot());
  // The points are in the sketch's own coordinates, and face carries them onto the slanted face in
  // model space, where the picking works.
  for (const OlGePoint3d& under : {OlGePoint3d(9.8, 3.2, 0), {5.5, -1.5, 0}, {1.5, 1.7, 0}, {1.3, 2.8, 0}})
    selection.Add(PickInSketches(picked, face * under));
  // The selection observes the walk for this one draw only, so the highlights appear in the left
  // panel alone.
  picked.Walk().AddObserver(&selection);
  picked.Draw().Walk().RemoveObserver(&selection);

  RSeTxnMgr::Begin();
  bracket.sketch.Move(bracket.nose, {11, 3.2, 0});
  RSeTxnMgr::Commit();
  // Only this view is drawn again after the move. The left panel keeps the profile from before it.
  dragged.Draw();
  second.Caption(0, u"picked: a line, a circle, a dimension, a text");
  second.Caption(1, u"a corner dragged: its dimensions follow");
  pictures.Save(second, u"sketch_drag", "4 picks, 1 drag");
}
