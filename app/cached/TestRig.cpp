/*
 * Builds some parts and sub-assemblies in a workspace, places them in one assembly and then edits
 * single occurrences there. The parts and sub-assemblies come first, as the rig places them by
 * name. The ids that placing returns are kept as members, and joined into paths from the rig
 * downwards they tell which occurrence an edit is for. The static helpers open their documents by
 * name, so they need no rig object, just a workspace where the rig has been made.
 */
#include "app/cached/TestRig.h"

#include "app/mesh/MeshFolder.h"
#include "app/mesh/Scanner.h"
#include "app/model/MachineParts.h"
#include "app/model/Places.h"
#include "app/model/Review.h"
#include "app/sketch/SampleSketches.h"
#include "app/sketch/SketchNodes.h"
#include "app/work/WorkGeometry.h"
#include "framework/core/Children.h"
#include "framework/nodes/KWxClientFeatureNode.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "sketchnodes/sketch/SCxSketchNode.h"

#include <numbers>

namespace {

constexpr OlGeVector3d c_bedSize{62, 40, 1.6};

OlGeMatrix3d Turned(double degrees) {
  return OlGeMatrix3d::rotation(degrees * std::numbers::pi / 180, OlGeVector3d::kZAxis);
}

// Its top is the plane z = 0.
void MakeBed(Workspace& workspace) {
  Document& document = workspace.New(TestRig::c_bed);
  Part part(document);
  part.SetColor({0.86f, 0.86f, 0.82f, 1});
  // The box grows from the corner it is placed at: x from -31 to 31, y from -20 to 20, z from -1.6
  // to 0. Places on the bed further down rely on this.
  part.Add(mix::make_box(document.Partition(), c_bedSize, At(-c_bedSize.x / 2, -c_bedSize.y / 2, -c_bedSize.z)));

  const Linkage linkage(document);
  // The sketch lies 0.02 above the top of the bed, so its lines do not share a plane with that
  // face.
  Sketch& layout = *RSe::New<Sketch>(document.Model(), At(-27, -17.5, 0.02));
  layout.Block(linkage.definition, {});
  // This one serves as a definition. The layout shows it as a block at 15, 3, and just the layout
  // is passed to Show.
  Sketch& hole = *RSe::New<Sketch>(document.Model());
  hole.Circle(hole.Point({}), 2.2);
  layout.Block(hole, At(15, 3));
  layout.Line(layout.Point({-1.5, -1.2, 0}), layout.Point({20, -1.2, 0}));
  Show(layout, part.Node());

  WorkGeometry work(part.Node());
  // The quarter turn about x stands the plane upright, at y = 19, one short of the edge of the
  // bed.
  work.AddPlane(u"Seat", At(0, 19, 0) * OlGeMatrix3d::rotation(std::numbers::pi / 2, OlGeVector3d::kXAxis));
  work.AddAxis(u"Feed", {0, -7, 0.05}, OlGeVector3d::kXAxis);
  work.AddPoint(u"Datum", {28, -18, 0.05});
}

void MakeGuard(Workspace& workspace) {
  Document& document = workspace.New(u"guard.part");
  Part(document).SetColor({0.95f, 0.75f, 0.15f, 1});
  MeshFolder(document).Import(ScanSheet(9, 6, 2.2, 12));
}

void MakeProbe(Workspace& workspace) {
  constexpr double c_height = 2.4;
  Document& document = workspace.New(u"probe.part");
  Part part(document);
  part.SetColor({0.4f, 0.7f, 0.45f, 1});
  part.Add(
      MakeBody(document.Partition(), Flange{.diameter = 6, .length = c_height, .boltCount = 4, .boltCircle = 4.6}));
  // The tip does not go through Part::Add, so it is no ordinary body of the part. It hangs below a
  // client feature node and starts at c_height, where the flange ends.
  auto* tip = RSe::New<RDxBody>(document.Model());
  tip->SetBody(mix::make_cone(document.Partition(), 1.2, 0.15, 4, At(0, 0, c_height)));
  part.Node().AddChild(KWxClientFeatureNode::BuildSceneNode(part.Node().GetLogicalComponent(), &document.SceneDoc(),
                                                            RSe::New<ReviewBody>(document.Model(), tip), true));
}

void MakePad(Workspace& workspace) {
  Document& document = workspace.New(TestRig::c_pad);
  Part part(document);
  part.SetColor({0.8f, 0.5f, 0.3f, 1});
  part.Add(mix::make_box(document.Partition(), TestRig::c_padSize));
}

}  // namespace

TestRig::TestRig(Workspace& workspace) {
  Gearbox gearbox(workspace);
  const Hinges hinges(workspace);
  MakeBed(workspace);
  MakeGuard(workspace);
  MakeProbe(workspace);
  MakePad(workspace);
  movingLeaf = hinges.movingLeaf;
  housing = gearbox.housing;
  std::ranges::copy(gearbox.shafts, shafts);
  gear = gearbox.gear;
  bolts = gearbox.bolts;
  eachBolt = gearbox.assembly.InstancesOf(bolts);
  gearbox.assembly.Delete(gearbox.oil);  // no cache holds its glyph
  // This is set in the gearbox itself, before the rig places it twice, so the bolt is missing from
  // both. The red of bolt 10 further down goes by a path through gearboxes[1] and is for that one
  // alone.
  gearbox.assembly.SetHidden({eachBolt[5]}, true);

  Assembly rig = workspace.NewAssembly(c_name);
  bed = rig.Place(c_bed);
  gearboxes[0] = rig.Place(Gearbox::c_name, At(-16, 7) * Turned(20));
  gearboxes[1] = rig.Place(Gearbox::c_name, At(12, 7) * Turned(-25));
  hinge = rig.Place(u"hinge.assembly", At(25, -3, 0.5) * Turned(10));
  guard = rig.Place(u"guard.part", At(-5, -17));
  probe = rig.Place(u"probe.part", At(-3, -5));
  // The pads are 4 wide and start at x = 7, 12.5, 18 and 23.5, which leaves gaps of 1.5. The last
  // one ends at 27.5, still on the bed.
  pads = rig.Repeat(c_pad, At(7, -16), {Repetition::Row(4, {5.5, 0, 0})});
  eachPad = rig.InstancesOf(pads);

  rig.SetPosition({hinge, movingLeaf}, Hinges::OpenedBy(70));
  rig.SetColor({gearboxes[1], eachBolt[10]}, {0.85f, 0.15f, 0.12f, 1});
  // This opens the rig by its name and needs a path to a pad, so it has to follow the placing of
  // the pads.
  DrillInAssembly(workspace, {eachPad[3]}, 1.5);
}

PMxBodyNode& TestRig::PadBody(Workspace& workspace) {
  return *FindChild<PMxBodyNode>(Part(*workspace.Open(c_pad)).Node()).GetTarget();
}

WorkFeature& TestRig::Seat(Workspace& workspace) {
  return *WorkGeometry(Part(*workspace.Open(c_bed)).Node()).Find(u"Seat");
}

Sketch& TestRig::Layout(Workspace& workspace) {
  const RSeRef<SCxSketchNode> node = FindChild<SCxSketchNode>(Part(*workspace.Open(c_bed)).Node());
  return *RSe::Cast<Sketch>(node->GetSketch().GetTarget());
}

void TestRig::DrillInAssembly(Workspace& workspace, const InstanceIds& pad, double radius) {
  // The drilled body is a new box of the pad's size in the rig's own partition. The pad's document
  // lends just the id of the body to replace, so the other pads keep theirs whole.
  const MIxBODY drilled = mix::make_box(workspace.Open(c_name)->Partition(), c_padSize);
  mix::set_hole(drilled, radius);
  workspace.OpenAssembly(c_name)->ReplaceBody(pad, PadBody(workspace).GetNodeId(), drilled);
}
