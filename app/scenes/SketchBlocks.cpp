/*
 * Places one block definition twice in a layout sketch and draws it, then overrides one link in
 * the second placement, saves, loads and draws again. The second picture comes from the loaded
 * document, so it shows that the override is stored too.
 */
#include "app/model/Document.h"
#include "app/scenes/Scenes.h"
#include "app/sketch/SampleSketches.h"
#include "app/sketch/SketchChildren.h"
#include "app/sketch/SketchNodes.h"
#include "app/view/Canvas.h"
#include "host/runtime/RSeNew.h"
#include "sketchnodes/sketch/SCxSketchNode.h"

SCENE(blocks, "a linkage of nested sketch blocks, placed twice; an override swings one link in one placement") {
  Document document;
  const Linkage linkage(document);
  Sketch& layout = *RSe::New<Sketch>(document.Model());
  layout.Block(linkage.definition, {});
  // The reference is kept because the override below needs it to name the placement it applies to.
  const EntityRef second = layout.Block(linkage.definition, OlGeMatrix3d::translation({11.5, 0, 0}));
  layout.ConstructionLine(layout.Point({-1.5, -1.2, 0}), layout.Point({20, -1.2, 0}));
  SCxSketchNode& node = Show(layout, *document.SceneRoot().GetTarget());

  Canvas canvas(1, 2, 1100, 440);
  // One fixed box for both panels keeps them at the same scale, even though the lever swings.
  const BBox both({-1.5, -1.4, 0}, {21, 7.6, 0});
  CanvasView(canvas, 0, document.SceneRoot()).From(OlGeVector3d::kZAxis, both, OlGeVector3d::kYAxis).Draw();

  OverrideInPlacement(node, second, linkage.lever, Linkage::LeverAt(115));
  Document loaded(document.Save());
  CanvasView(canvas, 1, loaded.SceneRoot()).From(OlGeVector3d::kZAxis, both, OlGeVector3d::kYAxis).Draw();
  canvas.Caption(0, u"one definition, placed twice");
  canvas.Caption(1, u"the lever swung in the right placement alone; saved and loaded");
  pictures.Save(canvas, u"blocks", "2 placements of 6 blocks, with 8 pins each");
}
