/*
 * Draws the same two bodies in four panels, which differ in slicing mode, opacity and viewing
 * direction. The draw lambda builds a new document for a panel, adds the section attribute to the
 * part's node and renders, so no setting carries over to the next panel.
 */
#include "app/model/Document.h"
#include "app/model/MachineParts.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

SCENE(section, "a flange and a ring, cut by one plane and by two, with capped and hatched cuts") {
  Canvas canvas(2, 2, 600, 320);
  const auto draw = [&](std::int32_t panel, std::int32_t mode, float opacity, const OlGeVector3d& from,
                        const WString& caption) {
    Document document;
    Part part(document);
    part.Add(MakeBody(document.Partition(), Flange{}), {0.48f, 0.66f, 0.85f, opacity});
    part.Add(mix::make_torus(document.Partition(), 2.2, 0.9, OlGeMatrix3d::translation({7.5, 0, 0})),
             {0.68f, 0.78f, 0.6f, opacity});
    const auto section = PushAttr<TGxSceneSliceCapAttr>(part.Node());
    section->SetSlicingMode(mode);
    // Plane 0 faces along y, so the half with negative y lies behind it. The first three views
    // look from negative y, straight at the cut; the last looks from the side that is kept.
    section->SetPlane(0, OlGePlane({}, OlGeVector3d::kYAxis));
    // This plane faces down, so what is above 1.2 lies behind it.
    section->SetPlane(1, OlGePlane({0, 0, 1.2}, -OlGeVector3d::kZAxis));
    CanvasView(canvas, panel, document.SceneRoot()).From(from).Zoom(1.2).Draw();
    canvas.Caption(panel, caption);
  };
  draw(0, TGxSceneSliceCapAttr::OnePlane, 1, {0.4, -1.6, 0.9}, u"one plane");
  draw(1, TGxSceneSliceCapAttr::CutByBoth, 1, {0.4, -1.6, 0.9}, u"what lies behind both planes is cut away");
  draw(2, TGxSceneSliceCapAttr::CutByEither, 1, {0.4, -1.6, 0.9}, u"what lies behind either");
  draw(3, TGxSceneSliceCapAttr::OnePlane, 0.4f, {0.4, 1.6, 0.9}, u"see-through bodies, from behind");
  pictures.Save(canvas, u"section", "2 bodies");
}
