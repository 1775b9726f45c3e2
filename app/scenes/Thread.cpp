/*
 * Builds threaded bolts and a threaded nut and draws them in six panels. A thread is data set on a
 * face of a finished body, so a bolt is made first and its shank face is then given the thread.
 * Panels 0 to 2 look at one document with three bolts from different distances. Panels 3 to 5
 * follow the nut: whole, cut by a plane, then saved and loaded again.
 */
#include "app/model/Document.h"
#include "app/model/MachineParts.h"
#include "app/model/Part.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/model/NMxThreadUtil.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

namespace {

constexpr GRxColor c_steelBolt{0.66f, 0.7f, 0.74f, 1}, c_brassBolt{0.85f, 0.7f, 0.35f, 1};

// Between two heights.
NMxThreadData ThreadFrom(double low, double high, double pitch, bool rightHanded = true) {
  // The two ends lie on the z axis and their directions point at each other. The axis is the same
  // wherever the bolt stands, since no place comes in here.
  return {pitch, 2, {0, 0, low}, {0, 0, 1}, {0, 0, high}, {0, 0, -1}, true, rightHanded};
}

// Standing on its head. The shank may taper.
void AddBolt(Document& document, Part& part, const OlGePoint3d& place, double tip, const GRxColor& color,
             const NMxThreadData& thread) {
  constexpr std::size_t c_shank = 8;  // after the faces of the head
  MIxExtrusion shape = HexBolt{.diameter = 2}.Shape();
  shape.height = 0.9;
  // Pairs of radius and height, from the head to the axis. With tip 1 the shank is straight up to
  // 5.8 and ends in a chamfer of 0.2 by 0.2; with tip 0.7 it narrows from 1 to 0.7 on the way.
  shape.stud = {{1, 0}, {tip, 5.8}, {tip - 0.2, 6}, {0, 6}};
  const MIxBODY bolt = MakeBody(document.Partition(), shape, OlGeMatrix3d::translation(place.asVector()));
  // Goes by the order of the faces, so another shape of head needs another index.
  NMxThreadUtil::SetThreads(mix::get_all_faces(bolt)[c_shank], {thread});
  part.Add(bolt, color);
}

}  // namespace

SCENE(thread, "screw threads on shafts and in holes") {
  Document document;
  Part part(document);
  AddBolt(document, part, {0, 0, 0}, 1, c_steelBolt, ThreadFrom(3, 6.5, 0.4));
  AddBolt(document, part, {4.5, 0, 0}, 1, c_brassBolt, ThreadFrom(1.5, 6.9, 0.6, false));
  AddBolt(document, part, {9, 0, 0}, 0.7, c_steelBolt, ThreadFrom(2, 6.9, 0.4));

  Canvas canvas(3, 2);
  const OlGeVector3d from(0.1, -1, 0.15);
  const auto draw = [&](std::int32_t panel, Document& shown, const OlGeVector3d& eye, const BBox& box,
                        const WString& caption) {
    CanvasView(canvas, panel, shown.SceneRoot()).From(eye, box).Draw();
    canvas.Caption(panel, caption);
  };
  draw(0, document, from, {{-1.9, -1.6, 0}, {10.9, 1.6, 6.9}}, u"right-handed, left-handed, tapered");
  draw(1, document, from, {{-0.8, -1, 2.5}, {0.8, 0, 4}}, u"from near");
  draw(2, document, from, {{-15, -6, -15}, {24, 6, 22}}, u"from afar");

  Document nut;
  Part threaded(nut);
  threaded.Add(MakeBody(nut.Partition(), HexNut{3.4}, OlGeMatrix3d::translation({3, 3, 0})), c_steelBolt);
  draw(3, nut, {0.5, -1, 1.5}, {{0, 0, 0}, {6, 6, 3}}, u"in a nut");
  const auto section = PushAttr<TGxSceneSliceCapAttr>(threaded.Node());
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  // The nut is placed at (3, 3), so this plane goes through its middle, and the boxes of the next
  // two panels start at the same y.
  section->SetPlane(0, OlGePlane({0, 3, 0}, OlGeVector3d::kYAxis));
  threaded.Node().Invalidate(true, TGxSceneNode::Appearance);
  draw(4, nut, {0.3, -1, 0.5}, {{0, 3, 0}, {6, 6, 3}}, u"cut through the middle");
  Document loaded(threaded.Save());
  draw(5, loaded, {0.3, -1, 0.5}, {{0, 3, 0}, {6, 6, 3}}, u"saved and loaded");
  pictures.Save(canvas, u"thread", "3 bolts and a nut");
}
