/*
 * Shows how sketches on one part can look different without being changed themselves. The first
 * picture fades or dims them through objects and attributes that are switched on for a panel and
 * off again. The second places the part three times through instance nodes and puts an attribute
 * on each instance, so the one profile sketch appears in three ways.
 */
#include "app/model/Document.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/sketch/SampleSketches.h"
#include "app/sketch/SketchNodes.h"
#include "app/view/Canvas.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "sketchnodes/sketch/SCxSketchNode.h"
#include "sketchnodes/sketch/SketchAttributes.h"

namespace {

// Two bolt holes on the low front face of the wedge.
Sketch& BoltHoles(Document& document) {
  // Sketch x runs along model x and sketch y along model z, with the normal pointing out at
  // negative y. The point (1.9, 0.8) thus lies at (1.9, 0, 0.8) in the model.
  const OlGeMatrix3d front = OlGeMatrix3d().setCoordSystem({}, OlGeVector3d::kXAxis, OlGeVector3d::kZAxis, {0, -1, 0});
  Sketch& sketch = *RSe::New<Sketch>(document.Model(), front, 0.4);
  const EntityRef left = sketch.Point({1.9, 0.8, 0}), right = sketch.Point({13.9, 0.8, 0});
  sketch.Circle(left, 0.4);
  sketch.Dimension<RDxDiameter2>({sketch.Circle(right, 0.4)}, {15, -0.9, 0});
  sketch.ConstructionLine(left, right);
  // Measures between the two centres: 13.9 - 1.9 = 12.
  sketch.Dimension<RDxDistance2>({left, right}, {7.9, -1, 0});
  return sketch;
}

// A bore through its right end.
Sketch& Bore(Document& document) {
  // Sketch x runs along model y and sketch y along model z, so the centre (6.2, 2.8) lies at
  // (15.8, 6.2, 2.8).
  const OlGeMatrix3d end =
      OlGeMatrix3d().setCoordSystem({15.8, 0, 0}, OlGeVector3d::kYAxis, OlGeVector3d::kZAxis, OlGeVector3d::kXAxis);
  Sketch& sketch = *RSe::New<Sketch>(document.Model(), end, 0.45);
  const EntityRef centre = sketch.Point({6.2, 2.8, 0});
  sketch.Dimension<RDxDiameter2>({sketch.Circle(centre, 1.8)}, {6.8, 3.2, 0});
  sketch.Dimension<RDxDirectedDistance2>({sketch.Point({}), centre}, {3.1, -1, 0});
  return sketch;
}

TGxScenePath PathTo(const TGxSceneNode& node) {
  TGxScenePath path;
  path.Push(&node);
  return path;
}

void Draw(Canvas& canvas, std::int32_t panel, RSeRef<TGxSceneNode> root, const WString& caption) {
  const OlGeVector3d direction(0.6, -1, 0.75);
  // The first draw gives the dimensions their size, so the second From can fit them in.
  CanvasView(canvas, panel, root).From(direction).Draw().From(direction).Zoom(1.04).Draw();
  canvas.Caption(panel, caption);
}

}  // namespace

SCENE(sketchedit,
      "sketches faded while another is edited, dimmed for inference, and shown differently in each placement") {
  Document document;
  Part part(document);
  SCxSketchNode& profile = Show(BracketSketch(document, AddWedge(document, part)).sketch, part.Node());
  SCxSketchNode& holes = Show(BoltHoles(document), part.Node());
  SCxSketchNode& bore = Show(Bore(document), part.Node());

  Canvas canvas(2, 2, 820, 600);
  {
    // The panel is drawn while this object lives. The block ends it before the next sketch is
    // edited.
    const EditedSketch editing(part.Node(), PathTo(profile));
    Draw(canvas, 0, document.SceneRoot(), u"editing the profile");
  }
  {
    const EditedSketch editing(part.Node(), PathTo(bore));
    Draw(canvas, 1, document.SceneRoot(), u"editing the bore");
  }
  const auto dimming = PushAttr<KWxOccGraphicsAttribute>(profile);
  dimming->EnableConstraintInferenceScope();
  Draw(canvas, 2, document.SceneRoot(), u"the profile dimmed for inference");
  dimming->DisableConstraintInferenceScope();
  Draw(canvas, 3, document.SceneRoot(), u"afterwards: nothing stays");
  pictures.Save(canvas, u"sketchedit", "3 sketches");

  // Leaves the profile as the only sketch on the part. Neither reference may be used after this.
  holes.Destroy(true);
  bore.Destroy(true);
  auto* placements = RSe::New<TGxGroupNode>(document.Graphics());
  // All instances refer to the same part node, so nothing is copied. The wedge ends at 15.8, and
  // steps of 17 leave a gap of 1.2 between neighbours.
  const auto place = [&](double x) -> TGxSceneNode& {
    auto* instance = RSe::New<TGxInstanceNode>(placements, OlGeMatrix3d::translation({x, 0, 0}), &part.Node());
    placements->AddChild(instance);
    return *instance;
  };
  GRxLineStyle dashed;
  dashed.SetCustomPattern(1, 0x03FF);
  // The flags limit what is imposed to colour and line pattern.
  PushAttr<KWxOccGraphicsAttribute>(place(0), GRxColor(0.8f, 0.05f, 0.1f, 1), dashed,
                                    KWxOccGraphicsAttribute::Color | KWxOccGraphicsAttribute::LinePattern);
  PushAttr<KWxSketchDimsVisAttribute>(place(17), false);
  PushAttr<KWxSketchNodeVisAttribute>(place(34), false);

  Canvas row(1, 1, 2100, 580);
  const OlGeVector3d direction(0, -0.8, 1);
  // The root here is the group of placements, not the document's scene root.
  CanvasView(row, 0, placements).From(direction).Draw();
  row.Caption(0, u"one part three times: colour and dashes imposed, without dimensions, hidden");
  pictures.Save(row, u"sketchedit_placed", "1 sketch node, 3 occurrences");
}
