// Weld beads, simulations and virtual components.
#include "framework/attributes/NodeAttributes.h"
#include "host/runtime/RSeClone.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxXMLContext.h"
#include "modelnodes/assembly/AMxDOFNode.h"
#include "modelnodes/assembly/OwnComponentNodes.h"
#include "modelnodes/part/ModelAttributes.h"
#include "tests/modelnodes/glyphs/GlyphFixture.h"

namespace {

// Adds one helper to the glyph fixture. The tests build weld, simulation and virtual components
// through `top`, then compare what a view shows, what a pick finds and how many objects are left.
class OwnComponentsTest : public GlyphTest {
 protected:
  using Bodies = std::vector<RSeRef<PMxBodyNode>>;

  // The cube is made in the partition of `document`, which matters because Weld answers 0 for a
  // body of another document. Cubes at x 3, 5 and 7 stand apart, so each can be told from the
  // others by its position.
  MIxBODY CubeAt(double x) { return mix::make_box(document.Partition(), {1, 1, 1}, At(x, 5)); }
};

TEST_F(OwnComponentsTest, TheyShowAndArePickedAlsoFromAFile) {
  const std::uint32_t weld = top.Weld({CubeAt(3)}), flow = top.AddSimulation({CubeAt(7)}, c_red);
  const std::uint32_t oil = top.AddVirtual(u"Oil", {0.5, 0.5, -3});
  // Beads are gathered in one component: a second Weld hands back the id of the first instead of
  // making another component.
  EXPECT_EQ(top.Weld({CubeAt(5)}), weld);
  EXPECT_EQ(top.Weld({body.GetModelerBody()}), 0u) << "of another document";

  Document& loaded = Reopened();
  // The same expectations run on the live document and on the reopened one, so ids, colours and
  // markers have to survive saving and loading.
  for (Document* shown : {&document, &loaded}) {
    FaceterLog faceter;
    TopView view(*shown);
    // The marker placed at 0.5, 0.5 is expected at 5 5, so ten pixels go to one unit. The picks
    // below follow from that: 55 55 meets the cube at 5 5, and 75 55 the red one at 7 5.
    EXPECT_EQ(view.Markers(), Marks{"0 at 5 5"});
    EXPECT_EQ(OccurrenceAlong(view.Pick(5, 5)), InstanceIds{oil}) << "though it lies below a cube";
    EXPECT_EQ(OccurrenceAlong(view.Pick(55, 55)), InstanceIds{weld});
    EXPECT_EQ(OccurrenceAlong(view.Pick(75, 55)), InstanceIds{flow});
    EXPECT_EQ(CubesIn(view), AsPlacedBut({}, {"3 5", "5 5", "7 5 red"}));
    // The reopened document has to be drawn from the facets it was stored with, so its views may
    // not have faceted a single face. The live document is not held to this.
    if (shown == &loaded) {
      EXPECT_EQ(faceter.TakeFaces(), 0);
    }
  }
}

TEST_F(OwnComponentsTest, BeadsAreCutReplacedAndSwitchedOffAsAWhole) {
  const std::uint32_t weld = top.Weld({CubeAt(3), CubeAt(5)});
  top.AddSimulation({CubeAt(7)}, c_red);
  Bodies beads, simulated;
  top.Node().GetWeldBodyNodes(beads);
  top.Node().GetSimulationBodyNodes(simulated);
  ASSERT_EQ(beads.size(), 2u);
  ASSERT_EQ(simulated.size(), 1u);
  EXPECT_EQ(simulated[0]->GetSubType(), PMxBodyNode::Simulation);

  RecordedView view(document);
  // The section is put on the top node and not on the beads, so the cut has to reach them from
  // above.
  const auto section = PushAttr<TGxSceneSliceCapAttr>(top.Node());
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  section->SetPlane(0, OlGePlane({0, 5.5, 0}, OlGeVector3d::kYAxis));
  // A cap is recognised by being flat in y at 5.5, the height of the plane. The bounds are local
  // to the primitive and mean nothing before the modelling matrix is applied. The limit of 6.5 in
  // x keeps the simulation at 7 out of the count, so one cap for each of the two beads remains.
  const auto isCap = [](const GRxPrimitive& faces) {
    const BBox box = faces.bounds.TransformedBy(faces.state->modelingMatrix);
    return box.max.x < 6.5 && std::abs(box.min.y - 5.5) < 1e-3 && std::abs(box.max.y - 5.5) < 1e-3;
  };
  EXPECT_EQ(std::ranges::count_if(view.Frame(GRxPrimitive::Triangles), isCap), 2);
  // The section must go before the cubes are compared, since CubesIn expects them whole.
  top.Node().DetachAttribute(section);

  const MIxBODY machined = CubeAt(5);
  mix::set_hole(machined, 0.3);
  // The bead is addressed by the path of its component and the id of its body node. Only the
  // second bead may change; the one at 3 5 stays as it was.
  ASSERT_TRUE(top.ReplaceBody({weld}, beads[1]->GetNodeId(), machined));
  EXPECT_EQ(CubesIn(view), AsPlacedBut({}, {"3 5", "5 5 drilled", "7 5 red"}));
  // The attribute hides both beads together, including the replaced one, and leaves the simulation
  // alone.
  PushAttr<KWxGlobalWeldVisibilityAttribute>(top.Node(), false);
  EXPECT_EQ(CubesIn(view), AsPlacedBut({}, {"7 5 red"}));
}

TEST_F(OwnComponentsTest, NothingIsLeftOfThoseThatAreDeleted) {
  // The braced list is filled before the loop starts, so all three components exist together when
  // the first is deleted.
  const auto addAndDelete = [&] {
    for (const std::uint32_t id :
         {top.Weld({CubeAt(3)}), top.AddSimulation({CubeAt(7)}, c_red), top.AddVirtual(u"Oil", {})})
      EXPECT_TRUE(top.Delete(id));
  };
  addAndDelete();  // their colours stay
  // The count is taken after a first round, so that what outlives a deletion is already in it. The
  // second round then has to come back to exactly this number, while an open view follows it.
  const std::size_t before = Objects();
  TopView view(document);
  addAndDelete();
  EXPECT_EQ(Objects(), before);
  EXPECT_EQ(view.Markers(), Marks());
  EXPECT_EQ(CubesIn(view), c_asPlaced);
}

TEST_F(OwnComponentsTest, OfEqualBodiesTheIdFindsTheFirstAndTheEntityTheLast) {
  const MIxBODY twice = CubeAt(3), other = CubeAt(5);
  KWxComponentNode& node = *top.NodeOf(top.Weld({twice, twice}))->GetComponentNode().GetTarget();
  // A child that is no body node must be passed over: the component still reports just the two
  // bodies.
  node.AddChild(RSe::New<TGxGroupNode>(&node));
  Bodies beads;
  std::vector<MIxBODY> bodies;
  node.GetBodyNodes(beads);
  node.GetModelerBodies(bodies);
  ASSERT_EQ(bodies, (std::vector{twice, twice}));
  // Both nodes hold the same body and so answer to the same id. The search by id stops at the
  // first node, while the search by entity below, which also accepts a face of the body, ends with
  // the last.
  EXPECT_EQ(node.GetBodyNode(beads[1]->GetNodeId(), false), beads[0]);
  EXPECT_EQ(node.GetBodyNode(mix::get_all_faces(twice).front(), false), beads[1]);
  // Neither a body that was never welded here nor a null entity finds a node.
  EXPECT_FALSE(node.GetBodyNode(other, false).HasTarget());
  EXPECT_FALSE(node.GetBodyNode(MIxENTITY(), false).HasTarget());
}

TEST_F(OwnComponentsTest, OnlyASimulationGoesWithItsInstance) {
  // The references show what became of the nodes: HasTarget turns false once a node is destroyed.
  const RSeRef<TGxSceneNode> bead = RSe::New<KWxWeldbeadNode>(&top.Node(), RSeRef<RDxWeldbead>());
  const RSeRef<TGxSceneNode> simulation = RSe::New<KWxSimulationNode>(&top.Node(), RSeRef<RDxSimulation>());
  TGxInstanceNode* ofBead = RSe::New<KWxWeldbeadInstanceNode>(&top.Node(), nullptr, nullptr, At(0));
  TGxInstanceNode* ofSimulation = RSe::New<KWxSimulationInstanceNode>(&top.Node(), nullptr, nullptr, At(0));
  ofBead->SetInstancedNode(bead);
  ofSimulation->SetInstancedNode(simulation);
  // Both instances are destroyed in the same way, so the different outcome comes from their
  // classes: the simulation goes along with its instance, the bead stays.
  ofBead->Destroy(false);
  ofSimulation->Destroy(false);
  EXPECT_TRUE(bead.HasTarget());
  EXPECT_FALSE(simulation.HasTarget());
}

TEST_F(OwnComponentsTest, ASimulationGoesWithItsOwnInstanceAndWithNoCopy) {
  top.Delete(top.AddSimulation({CubeAt(7)}, c_red));  // its colour stays
  const std::size_t before = Objects();
  const std::uint32_t flow = top.AddSimulation({CubeAt(7)}, c_red);
  RecordedView view(document);
  // Copies the top assembly node within the graphics of the same document, so original and copy
  // stand side by side.
  const auto copyRoot = [&] {
    return RSe::Cast<AMxAssmNode>(RSeCloneCommander().Copy({&top.Node()}, document.Graphics())[0]);
  };
  AMxAssmNode* copy = copyRoot();
  // Saved while the copy exists, so the file holds both assemblies and the same rule can be tried
  // on loaded nodes.
  Document stored(document.Save(), IFxDocument::Assembly);
  copy->Destroy(true);
  EXPECT_EQ(CubesIn(view), AsPlacedBut({}, {"7 5 red"}));
  // The last assembly node is taken for the copy. Destroying it must leave the one simulation node
  // that belongs to the original.
  ObjectsIn<AMxAssmNode>(stored.Graphics()).back()->Destroy(true);  // the copy, from a file
  EXPECT_EQ(ObjectsIn<KWxSimulationNode>(stored.Graphics()).size(), 1u);

  // Now the other order: the original is deleted first and the copy afterwards. Nothing may be
  // left over, so the count returns to `before`.
  copy = copyRoot();
  EXPECT_TRUE(top.Delete(flow));
  EXPECT_EQ(CubesIn(view), c_asPlaced);
  copy->Destroy(true);
  EXPECT_EQ(Objects(), before);
}

TEST_F(OwnComponentsTest, TheirXmlNamesTheirClassAndThenItsBase) {
  const AMxComponentInstanceNode* bead = top.NodeOf(top.Weld({CubeAt(3)}));
  const AMxComponentInstanceNode* flow = top.NodeOf(top.AddSimulation({CubeAt(7)}, c_red));
  const std::pair<const TGxSceneNode*, const char*> cases[] = {
      {bead, "KWxWeldbeadInstanceNode AMxComponentInstanceNode"},
      {flow, "KWxSimulationInstanceNode AMxComponentInstanceNode"},
      {bead->GetComponentNode().GetTarget(), "KWxWeldbeadNode KWxComponentNode"},
      {flow->GetComponentNode().GetTarget(), "KWxSimulationNode KWxComponentNode"},
      {top.NodeOf(top.PlaceLoose(u"cube.part", {}))->GetDOFNode().GetTarget(), "AMxDOFNode TGxDisplayListNode"}};
  for (const auto& [node, levels] : cases) {
    TGxXMLContext xml;
    node->AddToXML(&xml);
    // The first child of the root is the element of the node itself, and its own first child is
    // that of the base class. Joining their two types with a space gives the text in the table.
    const TGxXMLContext::Node& own = *xml.Root().children.at(0);
    EXPECT_EQ(ToUtf8(*own.Attribute(u"type") + u' ' + *own.children.at(0)->Attribute(u"type")), levels);
  }
}

TEST_F(OwnComponentsTest, TheHookOfBeadsComesAfterThatOfAllInstances) {
  // It has to be static, because the member functions of a local class cannot use automatic
  // variables of the enclosing function.
  static std::string calls;
  using Instance = AMxComponentInstanceNode;
  using Bead = KWxWeldbeadInstanceNode;
  // Small letters mark the hook for all instances and capitals the one for beads, so the final
  // string shows the order at every stage.
  struct : Instance::Extra {
    void InitializeData(Instance*) override { calls += 'a'; }
    void OnInitialize(Instance*) override { calls += 'b'; }
    // The comma operator logs the call and then returns the answer. This hook says true and that
    // of the beads false, so the false expected below cannot be the answer of this hook alone.
    bool OnEvent(Instance*, const RSeEvent*) override { return calls += 'c', true; }
    void Erased(Instance*, void*) override { calls += 'd'; }
    void OnTerminate(Instance*) override { calls += 'e'; }
  } ofAll;
  struct : Bead::Extra {
    void CtorInit(Bead*) override { calls += 'A'; }
    void OnInitialize(Bead*) override { calls += 'B'; }
    bool OnEvent(Bead*, const RSeEvent*) override { return calls += 'C', false; }
    void Erased(Bead*, void*) override { calls += 'D'; }
    void OnTerminate(Bead*) override { calls += 'E'; }
  } ofBeads;
  calls.clear();
  // Declared after both hooks, the node is destroyed before them.
  Bead node(nullptr, nullptr, At(0));
  node.Initialize(&top.Model());
  EXPECT_FALSE(node.OnEvent(nullptr));
  node.Erased(nullptr);
  node.Terminate();
  EXPECT_EQ(calls, "aAbBcCdDeE");
}

}  // namespace
