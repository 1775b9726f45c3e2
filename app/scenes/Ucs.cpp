/*
 * Draws a ramped block with its coordinate system and centre of gravity in six panels: near, far,
 * in perspective, with a plane on the ramp, after growing, and after saving and loading. The first
 * five share one document, so the growth comes after the panels that show the block as it was.
 */
#include "app/model/Document.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "app/work/PlanePreview.h"
#include "app/work/SampleWork.h"
#include "sketchnodes/work/KWxCOGNode.h"

SCENE(ucs, "a coordinate system and the centre of gravity, of one size from near and far; a plane on a slanted face") {
  const OlGeVector3d from(1.2, -1.5, 0.9);
  const BBox all({-3, -2, 0}, {5.5, 2, 3.6});
  Document document;
  RampedBlock block(document);
  Canvas canvas(3, 2, 560, 460);
  // Asks afresh at each call, so the text after Grow is that of the grown block.
  const auto centre = [&] {
    CString text;
    block.work.CentreOfGravity().GetCachedCGWithUnits(text, {});
    return WString(text);
  };

  CanvasView(canvas, 0, document.SceneRoot()).From(from, all).Draw();
  canvas.Caption(0, centre());
  CanvasView(canvas, 1, document.SceneRoot()).From(from, all).Zoom(0.45).Draw();
  canvas.Caption(1, u"from far");
  {
    CanvasView view(canvas, 2, document.SceneRoot());
    view.Context().GetCamera().SetProjectionType(GRxCamera::Perspective);
    view.From({-1, -1.3, 0.7}, all).Draw();
    canvas.Caption(2, u"in perspective, from behind the ramp");
  }
  {
    // Lives in this block alone, so that the panels after it are drawn without the preview.
    const PlanePreview preview(block.part.Node(), block.ramp);
    CanvasView(canvas, 3, document.SceneRoot()).From(from, all).Draw();
    canvas.Caption(3, u"a transient plane on the ramp");
  }

  // Reaches to x = -6 instead of -3, to leave room for the growth; the loaded copy uses the same
  // box, so the last two panels can be compared.
  const BBox grown({-6, -2, 0}, all.max);
  CanvasView view(canvas, 4, document.SceneRoot());
  // Drawn once before the block grows, so the second draw has to bring an existing view up to date
  // and not just build a new one.
  view.From(from, grown).Draw();
  block.Grow();
  view.Draw();
  canvas.Caption(4, u"grown: " + centre());

  const Document loaded(block.part.Save());
  CanvasView(canvas, 5, loaded.SceneRoot()).From(from, grown).Draw();
  canvas.Caption(5, u"saved and loaded");
  pictures.Save(canvas, u"ucs", "centre of gravity at " + ToUtf8(centre()));
}
