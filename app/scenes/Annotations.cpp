/*
 * Shows annotations on a flange: from two sides, after a change of its bore, after saving and
 * loading, and in an assembly that has the part twice. ShowLegible sets the visibility of
 * annotations in the document itself, so it has to run again before a view from another direction.
 * The order of the panels matters too, since all but the loaded one share a document that changes
 * between them.
 */
#include "app/annotations/SampleAnnotations.h"
#include "app/assembly/Workspace.h"
#include "app/model/StaleAnnotations.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

#include <cmath>

// Hides the annotations whose plane is seen from its edge, as a designer would for a view from there.
static void ShowLegible(const TGxGroupNode& group, const OlGeVector3d& toEye) {
  // Comes before the children are listed, so that what it fills in is there to be judged.
  PopulateAnnotationsBelow(group);
  for (TGxGroupNode* child : ChildrenOf<TGxGroupNode>(group)) {
    ShowLegible(*child, toEye);
    if (auto* annotation = RSe::Cast<KWx3DAnnotationNode>(child)) {
      const auto* content = RSe::Cast<TGxDisplayList>(annotation->GetDisplayList()->GetItem(0).GetTarget());
      const OlGeMatrix3d* plane = content ? content->GetTransform() : nullptr;
      // The plane's normal is compared with the direction to the eye. From above, (0.04, -0.22,
      // 1), a plane facing z gives 1 and stays, one facing y gives 0.22 and goes. The direction is
      // not normalised, so its length counts; without a plane the annotation stays.
      const bool isLegible = !plane || std::abs((*plane * OlGeVector3d::kZAxis).dotProduct(toEye)) > 0.5;
      // Called for both outcomes, so that a view brings back what an earlier one hid.
      KWxUserVisibilityAttr::ShowNode(*annotation, isLegible);
    }
  }
}

static void DrawPlaced(Pictures& pictures) {
  Workspace workspace(u"out/annotations");
  const AnnotatedFlange flange(workspace.New(u"flange.part"));
  Assembly pair = workspace.NewAssembly(u"flanges.assembly");
  pair.Place(u"flange.part");
  // The number of this occurrence is kept to switch off its annotations alone, further down.
  const std::uint32_t turned = pair.Place(
      u"flange.part", OlGeMatrix3d::translation({12, 0, 0}) * OlGeMatrix3d::rotation(0.5, -OlGeVector3d::kYAxis));
  ShowAnnotations(pair, true);
  const OlGeVector3d front(0.15, -1.3, 0.1);
  // Once is enough for both occurrences: the second is turned about y, which leaves planes that
  // face y as they are.
  ShowLegible(*workspace.Find(u"flange.part")->SceneRoot().GetTarget(), front);

  Canvas canvas(1, 2, 1400, 560);
  CanvasView(canvas, 0, &pair.Node()).From(front).Zoom(1.1).Draw();
  canvas.Caption(0, u"two occurrences");

  ShowAnnotations(pair, false, {turned});
  // Pushed after the first panel is drawn, which therefore shows the flanges whole.
  const auto section = PushAttr<TGxSceneSliceCapAttr>(pair.Node());
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  section->SetPlane(0, {{0, 0.01, 0}, OlGeVector3d::kYAxis});
  CanvasView(canvas, 1, &pair.Node()).From(front).Zoom(1.1).Draw();
  canvas.Caption(1, u"in a section, and switched off for one; weld symbols have a switch of their own");
  pictures.Save(canvas, u"annotations-placed", "2 occurrences of 1 annotated part");
}

SCENE(annotations, "a flange with dimensions, symbols and notes in space: changed, loaded, and placed twice") {
  Document document;
  AnnotatedFlange flange(document);
  const OlGeVector3d above(0.04, -0.22, 1), front(0.12, -1, 0.05);

  Canvas canvas(2, 2, 800, 600);
  const auto draw = [&](int panel, Document& shown, const OlGeVector3d& from) {
    ShowLegible(*shown.SceneRoot().GetTarget(), from);
    CanvasView(canvas, panel, shown.SceneRoot()).From(from).Zoom(1.1).Draw();
  };
  draw(0, document, above);
  draw(1, document, front);

  flange.sizes.bore = 2.2;
  // The shape is made from the sizes, so the new bore has to be set before.
  Part(document).Resize(flange.body, flange.sizes.Shape());
  draw(2, document, above);

  const RSeBytes stored = Part(document).Save();
  Document loaded(stored);
  // Without ShowLegible, so this panel rests on what came out of the stored bytes. They were
  // written after the annotations had been set for this same direction.
  CanvasView(canvas, 3, loaded.SceneRoot()).From(above).Zoom(1.1).Draw();

  canvas.Caption(0, u"from above");
  canvas.Caption(1, u"from the front");
  canvas.Caption(2, u"the bore enlarged");
  canvas.Caption(3, u"saved and loaded");
  pictures.Save(canvas, u"annotations", "14 kinds of annotations, " + std::to_string(stored.size()) + " bytes stored");
  DrawPlaced(pictures);
}
