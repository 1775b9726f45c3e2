#include "app/model/Document.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/NMxThreadUtil.h"
#include "host/modeler/MIxPartition.h"
#include "host/modeler/mix.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

namespace {

constexpr GRxColor c_steel{0.66f, 0.7f, 0.74f, 1}, c_brass{0.85f, 0.7f, 0.35f, 1};

// Between two heights.
NMxThreadData ThreadFrom(double low, double high, double pitch, bool rightHanded = true) {
  return {pitch, 2, {0, 0, low}, {0, 0, 1}, {0, 0, high}, {0, 0, -1}, true, rightHanded};
}

MIxFACE SideOf(const MIxBODY& cylinder) { return mix::get_all_faces(cylinder).front(); }

void AddBolt(Document& document, Part& part, const OlGePoint3d& place, double tip, const GRxColor& color,
             const NMxThreadData& thread) {
  const auto add = [&](double bottom, double top, double height, double z) {
    const MIxBODY body = mix::make_cone(document.Partition(), bottom, top, height,
                                        OlGeMatrix3d::translation(place.asVector() + OlGeVector3d(0, 0, z)));
    part.Add(body, color);
    return body;
  };
  add(1.6, 1.6, 0.9, 0);
  NMxThreadUtil::SetThreads(SideOf(add(1, tip, 6, 0.9)), {thread});
}

}  // namespace

SCENE(thread, "screw threads on shafts and in holes") {
  Document document;
  Part part(document);
  AddBolt(document, part, {0, 0, 0}, 1, c_steel, ThreadFrom(3, 6.5, 0.4));
  AddBolt(document, part, {4.5, 0, 0}, 1, c_brass, ThreadFrom(1.5, 6.9, 0.6, false));
  AddBolt(document, part, {9, 0, 0}, 0.7, c_steel, ThreadFrom(2, 6.9, 0.4));

  Canvas canvas(3, 2);
  const OlGeVector3d from(0.1, -1, 0.15);
  const auto draw = [&](std::int32_t panel, Document& shown, const OlGeVector3d& eye, const BBox& box,
                        const WString& caption) {
    CanvasView(canvas, panel, shown.SceneRoot()).From(eye, box).Draw();
    canvas.Caption(panel, caption);
  };
  draw(0, document, from, {{-1.6, -1.6, 0}, {10.6, 1.6, 6.9}}, u"right-handed, left-handed, tapered");
  draw(1, document, from, {{-0.8, -1, 2.5}, {0.8, 0, 4}}, u"from near");
  draw(2, document, from, {{-15, -6, -15}, {24, 6, 22}}, u"from afar");

  Document nut;
  Part threaded(nut);
  const MIxBODY plate = mix::make_box(nut.Partition(), {6, 6, 3});
  PMxBodyNode& node = threaded.Add(plate, c_steel);
  threaded.SetHole(node, 1.5);
  for (const MIxFACE& face : mix::get_all_faces(plate))
    if (mix::is_CylindricalFace(face)) NMxThreadUtil::SetThreads(face, {ThreadFrom(1, 3, 0.3)});
  draw(3, nut, {0.5, -1, 1.5}, {{0, 0, 0}, {6, 6, 3}}, u"in a hole");
  const auto section = PushAttr<TGxSceneSliceCapAttr>(threaded.Node());
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  section->SetPlane(0, OlGePlane({0, 3, 0}, OlGeVector3d::kYAxis));
  threaded.Node().Invalidate(true, TGxSceneNode::Appearance);
  draw(4, nut, {0.3, -1, 0.5}, {{0, 3, 0}, {6, 6, 3}}, u"cut through the middle");
  Document loaded(threaded.Save());
  draw(5, loaded, {0.3, -1, 0.5}, {{0, 3, 0}, {6, 6, 3}}, u"saved and loaded");
  pictures.Save(canvas, u"thread", "3 bolts and a nut");
}
