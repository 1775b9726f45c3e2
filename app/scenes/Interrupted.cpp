/*
 * Draws the same holed box in three panels, one for each Stage, with a new Document and view each
 * time. Every stage begins with a coarse drawing; the later two then ask for a much finer
 * tolerance while a timeout is forced, and Idle draws once more after that.
 */
#include "app/model/Document.h"
#include "app/model/Part.h"
#include "app/model/UserSettings.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "host/modeler/bodies/MIxFACET.h"
#include "host/modeler/bodies/MIxPartition.h"

namespace {

// The values 0, 1 and 2 also serve as panel numbers of the canvas, so their order is the order of
// the pictures.
enum Stage { Coarse, OutOfTime, Idle };

// Brings a view of a new part to that stage.
void Draw(Canvas& canvas, Stage stage) {
  Document document;
  Part part(document);
  part.SetHole(part.Add(mix::make_box(document.Partition(), {8, 6, 2})), 1.8);

  CanvasView view(canvas, stage, document.SceneRoot());
  view.AsOnScreen().Context().SetModelTolerance(1.5);
  view.From({0.6, -1.4, 1.1}).Draw();
  if (stage == Coarse) return;

  view.Context().SetModelTolerance(0.003);  // finer than the saved levels, which are always made to the end
  view.Context().SetFlag(TGxGraphicsContext::MayInterruptFaceting | TGxGraphicsContext::FacetingTimerArmed, true);
  mix::zsk_timer_interrupt_enabler::ForceTimeoutAfter(2);
  view.Draw();
  // Taken back before the Idle drawing, which is meant to finish without the forced timeout.
  mix::zsk_timer_interrupt_enabler::ForceTimeoutAfter(-1);
  if (stage == Idle) view.Draw();
}

}  // namespace

SCENE(interrupted, "a finer level that runs out of time, and is finished in an idle frame") {
  UserSettings settings;
  settings.SetLeastCircleSides(0);
  settings.SetFacetingTimeout(1);
  Canvas canvas(3);
  for (const auto& [stage, caption] :
       {std::pair{Coarse, u"coarse"}, {OutOfTime, u"finer, out of time: it stays"}, {Idle, u"the next frame"}}) {
    Draw(canvas, stage);
    canvas.Caption(stage, caption);
  }
  pictures.Save(canvas, u"interrupted", "3 frames");
}
