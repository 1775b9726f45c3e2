/*
 * Checks the nodes an assembly shows beside its parts: constraint glyphs, freedoms, interfaces,
 * previews and weld beads. Local hooks count or note when a node asks to be filled, which
 * BoundingBox sets off. Other tests build a scene path or destroy a node and look at what is still
 * visible or alive.
 */
#include "framework/attributes/NodeAttributes.h"
#include "modelnodes/assembly/AMxDOFNode.h"
#include "modelnodes/assembly/AMxTransientInstanceNode.h"
#include "modelnodes/assembly/OwnComponentNodes.h"
#include "modelnodes/glyphs/AMxConstraintNode.h"
#include "modelnodes/glyphs/InterfaceAttributes.h"
#include "tests/assemblies/AssemblyFixture.h"

using GlyphsTest = MachineTest;

TEST_F(GlyphsTest, GlyphsOnOneGeometryStandSideBySide) {
  AMxRelationshipsManager manager;
  RDxPassiveOccPath here, there;
  there.PushBack(1);
  // Each call gives the room taken by those before it: a narrow glyph takes 1.2 and a wide one
  // 2.2, hence 0, 1.2 and 3.4. Another path or a reset starts at 0 again.
  for (const auto& [narrow, offset] : {std::pair{true, 0.0}, {false, 1.2}, {true, 3.4}})
    EXPECT_DOUBLE_EQ(manager.GetRGeometryOffset(here, 7, narrow), offset);
  EXPECT_EQ(manager.GetRGeometryOffset(there, 7, true), 0);
  manager.ResetStatus();
  EXPECT_EQ(manager.GetRGeometryOffset(here, 7, true), 0);
}

TEST_F(GlyphsTest, ConstraintsAreFilledOnceAndNotStored) {
  struct : AMxConstraintNode::Extra {
    int fills = 0;
    void PopulateGlyph(AMxConstraintNode*, TGxSceneContext*) override { ++fills; }
  } hook;
  auto* group = RSe::New<AMxConstraintGroupNode>(&top.Node());
  auto* glyph = RSe::New<AMxConstraintNode>(RSe::TransientSegment(), RSeRef<RDxAssyConstraint>());
  group->AddChild(glyph);
  // The node of an instance is no glyph; the count of one child further down shows that the group
  // does not keep it.
  group->AddChild(top.NodeOf(single));
  top.Node().AddChild(group);
  glyph->BoundingBox(nullptr);
  glyph->BoundingBox(nullptr);
  EXPECT_EQ(hook.fills, 1);
  // Invalidating the group has to reach the glyph below it, which is then filled a second time.
  group->Invalidate(false, TGxSceneNode::Rebuild);
  glyph->BoundingBox(nullptr);
  EXPECT_EQ(hook.fills, 2);

  Document loaded(document.Save(), IFxDocument::Assembly);
  EXPECT_EQ(group->GetChildren().size(), 1u);
  EXPECT_TRUE(Assembly::In(loaded).Node().GetConstraintGroupNode()->GetChildren().empty());
  glyph->Destroy(true);
}

TEST_F(GlyphsTest, FreedomsOfAnExcludedInstanceStayEmpty) {
  struct : AMxDOFNode::Extra {
    bool excludes = false, hasFilled = false;
    bool IsExcluded(RSeRef<RDxComponentInstance>) override { return excludes; }
    void PopulateDOF(AMxDOFNode*, TGxSceneContext*) override { hasFilled = true; }
  } hook;
  // The excluded case has to come first, as hasFilled is not reset between the passes. Each pass
  // needs a new node, since the flag for being populated is set even where nothing was filled in.
  for (const bool excluded : {true, false}) {
    hook.excludes = excluded;
    auto* node = RSe::New<AMxDOFNode>(&top.Node(), RSeRef<RDxComponentInstance>());
    node->BoundingBox(nullptr);
    EXPECT_TRUE(node->IsFlagOn(AMxDOFNode::DLPopulated));
    EXPECT_EQ(hook.hasFilled, !excluded);
  }
}

TEST_F(GlyphsTest, InterfacesShowByTheirRole) {
  using Interface = KWxCompInterfaceNode;
  auto* glyph = RSe::New<Interface>(&cube.Node(), nullptr, nullptr, OlGePoint3d(), Interface::EConstraintType{3});
  cube.Node().AddChild(glyph);
  // Builds the path from the assembly through the occurrence and the cube down to the glyph,
  // because one glyph is shared by all places of the cube and its visibility depends on which is
  // meant.
  const auto showsIn = [&](const InstanceIds& occurrence) {
    TGxSceneContext context;
    context.Push(&top.Node());
    for (const RSeRef<TGxSceneNode>& node : top.PathOf(occurrence)) context.Push(node);
    context.Push(&cube.Node());
    context.Push(glyph);
    return glyph->IsVisible(&context);
  };
  PushAttr<KWxKopletVisibilityContextAttr>(*top.NodeOf(single));
  EXPECT_FALSE(showsIn({single})) << "nothing is active";
  PushAttr<PMxPartRoleAttr>(top.Node());
  EXPECT_TRUE(showsIn({single}));
  EXPECT_FALSE(showsIn({repeated[0]}));

  TGxScenePath picked;
  picked.Push(&top.Node());
  picked.Append(top.PathOf({single}));
  // Turns the answers round: the picked occurrence hides its interface and the other one shows it,
  // though it lacks the attribute that single was given above.
  PushAttr<KWxConstraintInterfaceVisAttribute>(top.Node(), glyph->GetInterfaceType(), picked);
  EXPECT_FALSE(showsIn({single})) << "its partner is sought elsewhere";
  EXPECT_TRUE(showsIn({repeated[0]}));
  EXPECT_FALSE(showsIn({left, first})) << "two levels down";
}

TEST_F(GlyphsTest, APreviewIsDrawnAndOnlyItsBuilderDestroysItsTree) {
  auto* preview = RSe::New<AMxTransientInstanceNode>(RSe::TransientSegment(), &cube.Node());
  preview->SetMatrix(At(30));
  top.Node().AddChild(preview);
  {
    RecordedView view(document);
    EXPECT_EQ(CubesIn(view), AsPlacedBut({}, {"30 0"}));
  }
  preview->BuildLocalOccurrenceTree(nullptr, {});
  // Refers to the tree without keeping it alive, so it can tell when the tree is gone: not with
  // the copy, but with the preview that built it.
  const RSeRef<AMxTransientOccurrenceTree> tree = preview->LocalOccurrenceTree();
  { const AMxTransientInstanceNode copy(*preview); }
  EXPECT_TRUE(tree.HasTarget());
  preview->Destroy(false);
  EXPECT_FALSE(tree.HasTarget());
}

TEST_F(GlyphsTest, OnlyASimulationGoesWithItsInstance) {
  const RSeRef<TGxSceneNode> bead = RSe::New<KWxWeldbeadNode>(&top.Node(), RSeRef<RDxWeldbead>());
  const RSeRef<TGxSceneNode> simulation = RSe::New<KWxSimulationNode>(&top.Node(), RSeRef<RDxSimulation>());
  TGxInstanceNode* ofBead = RSe::New<KWxWeldbeadInstanceNode>(&top.Node(), nullptr, nullptr, At(0));
  TGxInstanceNode* ofSimulation = RSe::New<KWxSimulationInstanceNode>(&top.Node(), nullptr, nullptr, At(0));
  ofBead->SetInstancedNode(bead);
  ofSimulation->SetInstancedNode(simulation);
  // Both instances are destroyed in the same way, so the different outcome comes from their
  // classes alone.
  ofBead->Destroy(false);
  ofSimulation->Destroy(false);
  EXPECT_TRUE(bead.HasTarget());
  EXPECT_FALSE(simulation.HasTarget());
}
