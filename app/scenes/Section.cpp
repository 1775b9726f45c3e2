#include "app/Document.h"
#include "app/Scenes.h"
#include "app/SectionedBody.h"
#include "app/Sheet.h"

#include "framework/NodeAttributes.h"
#include "host/modeler/MIxMake.h"
#include "host/modeler/MIxPartition.h"
#include "host/scene/TGxSceneAttributes.h"

SCENE(section, "a drilled plate and a ring, cut by one plane and by two, with capped cuts") {
  Document part;
  const MIxBODY plate = mix::make_box(part.Partition(), {8, 6, 2});
  mix::set_hole(plate, 1.6);
  const MIxBODY ring = mix::make_torus(part.Partition(), 2.4, 1, OlGeMatrix3d::translation({12.5, 3, 0}));
  std::vector<SectionedBody*> bodies;
  for (const MIxBODY& body : {plate, ring}) {
    bodies.push_back(RSe::New<SectionedBody>(part.Graphics(), body));
    part.SceneRoot()->AddChild(bodies.back());
  }
  const auto paint = [&](float opacity) {
    bodies[0]->SetFaceMaterial(GRxMaterial(GRxColor(0.42f, 0.6f, 0.78f, opacity)));
    bodies[1]->SetFaceMaterial(GRxMaterial(GRxColor(0.62f, 0.7f, 0.56f, opacity)));
  };

  const auto section = PushAttr<TGxSceneSliceCapAttr>(*part.SceneRoot().GetTarget());
  section->SetCapMaterial(GRxMaterial(GRxColor(0.9f, 0.45f, 0.3f, 1)));
  section->SetPlane(0, OlGePlane({0, 3, 0}, OlGeVector3d::kYAxis));
  section->SetPlane(1, OlGePlane({0, 0, 1}, -OlGeVector3d::kZAxis));

  Sheet sheet(2, 2, 480, 260);
  const auto draw = [&](std::int32_t panel, std::int32_t mode, float opacity, const OlGeVector3d& from,
                        const WString& caption) {
    section->SetSlicingMode(mode);
    paint(opacity);
    part.SceneRoot()->Invalidate(true, TGxSceneNode::Appearance);
    View(sheet, panel, part.SceneRoot()).From(from).Draw();
    sheet.Caption(panel, caption);
  };
  draw(0, TGxSceneSliceCapAttr::OnePlane, 1, {0.5, -1.6, 1.1}, u"one plane");
  draw(1, TGxSceneSliceCapAttr::CutByBoth, 1, {0.5, -1.6, 1.1}, u"what lies behind both planes is cut away");
  draw(2, TGxSceneSliceCapAttr::CutByEither, 1, {0.5, -1.6, 1.1}, u"what lies behind either");
  draw(3, TGxSceneSliceCapAttr::OnePlane, 0.4f, {0.5, 1.6, 1.1}, u"see-through bodies, from behind");
  pictures.Save(sheet, u"section", "2 bodies");
}
