#include "app/model/Document.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/modeler/MIxPartition.h"
#include "host/modeler/mix.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

// Paints the faces of a body. Where it is cut, its own colour shows.
static void Paint(PMxBodyNode& body, const GRxColor& color) {
  constexpr std::int32_t c_aboveTheBodys = 20;  // priority
  const GRxMaterial paint(color);
  body.PopulateWhenNeeded();
  for (const MIxFACE& face : mix::get_all_faces(body.GetModelerBody()))
    FindOrPush<TGxColorMaterialPrimAttr>(*body.GetBodyDL()->GetAttributes(face, true),
                                         TGxPrimitiveAttrType::ColorMaterial, paint, c_aboveTheBodys)
        ->SetMaterial(paint);
}

SCENE(section, "a drilled plate and a ring, cut by one plane and by two, with capped and hatched cuts") {
  constexpr GRxColor c_metal(0.95f, 0.72f, 0.5f, 1);
  Document document;
  Part part(document);
  PMxBodyNode& plate = part.Add(mix::make_box(document.Partition(), {8, 6, 2}), c_metal);
  part.SetHole(plate, 1.6);
  PMxBodyNode& ring =
      part.Add(mix::make_torus(document.Partition(), 2.4, 1, OlGeMatrix3d::translation({12.5, 3, 0})), c_metal);

  const auto section = PushAttr<TGxSceneSliceCapAttr>(part.Node());
  section->SetPlane(0, OlGePlane({0, 3, 0}, OlGeVector3d::kYAxis));
  section->SetPlane(1, OlGePlane({0, 0, 1}, -OlGeVector3d::kZAxis));

  Canvas canvas(2, 2, 480, 260);
  const auto draw = [&](std::int32_t panel, std::int32_t mode, float opacity, const OlGeVector3d& from,
                        const WString& caption) {
    section->SetSlicingMode(mode);
    Paint(plate, {0.42f, 0.6f, 0.78f, opacity});
    Paint(ring, {0.62f, 0.7f, 0.56f, opacity});
    document.SceneRoot()->Invalidate(true, TGxSceneNode::Appearance);
    CanvasView(canvas, panel, document.SceneRoot()).From(from).Draw();
    canvas.Caption(panel, caption);
  };
  draw(0, TGxSceneSliceCapAttr::OnePlane, 1, {0.5, -1.6, 1.1}, u"one plane");
  draw(1, TGxSceneSliceCapAttr::CutByBoth, 1, {0.5, -1.6, 1.1}, u"what lies behind both planes is cut away");
  draw(2, TGxSceneSliceCapAttr::CutByEither, 1, {0.5, -1.6, 1.1}, u"what lies behind either");
  draw(3, TGxSceneSliceCapAttr::OnePlane, 0.4f, {0.5, 1.6, 1.1}, u"see-through bodies, from behind");
  pictures.Save(canvas, u"section", "2 bodies");
}
