/*
 * Tests how a part node deals with the body nodes below it: it finds and sorts them, passes a
 * rebuild on, pairs them with a surrogate's and shows them rolled back. Many tests start from a
 * shown part with one box and add bodies or switch something through the part. Those about kinds
 * of shapes or a part without bodies start from an empty document.
 */
#include "app/model/Freeform.h"
#include "framework/core/Children.h"
#include "host/framework/model/PartObjects.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "tests/support/PartFixture.h"

#include <gtest/gtest.h>

namespace {

TEST(PartNode, FindsTheLastBodyNodeThatShowsAnEntity) {
  ShownPart shown;
  PMxPartNode& part = shown.part.Node();
  const MIxBODY body = shown.box.GetModelerBody();
  const MIxEDGE edge = mix::get_all_edges(body).front();
  EXPECT_EQ(part.GetBodyNode(edge, false), &shown.box);
  // Puts the same body in a second node, so the edge belongs to both and the later one has to win.
  PMxBodyNode& later = shown.part.Add(body);
  EXPECT_EQ(part.GetBodyNode(edge, false), &later);
  EXPECT_EQ(part.GetBodyNode(later.GetNodeId(), false), &later);
  // A null entity and an unknown id give an empty reference and do not throw.
  EXPECT_FALSE(part.GetBodyNode(MIxENTITY(), false).HasTarget());
  EXPECT_FALSE(part.GetBodyNode(4711u, false).HasTarget());
}

TEST(PartNode, SortsBodiesByKind) {
  ShownPart shown;
  PMxPartNode& part = shown.part.Node();
  PMxBodyNode& surface = shown.part.Add(mix::make_box(shown.document.Partition(), {1, 1, 1}));
  surface.SetType(FBx::Surface);
  PMxBodyNode& construction = shown.part.Add(mix::make_box(shown.document.Partition(), {1, 1, 1}));
  construction.SetType(FBx::Surface);
  construction.SetUse(FBx::Construction);
  std::vector<RSeRef<PMxBodyNode>> solids, all;
  part.GetSolidBodyNodes(solids, false);
  part.GetSolidBodyNodes(all, true);
  EXPECT_EQ(solids, (std::vector<RSeRef<PMxBodyNode>>{&shown.box}));
  // The flag lets in the plain surface but not the construction body, and the later node comes
  // first.
  EXPECT_EQ(all, (std::vector<RSeRef<PMxBodyNode>>{&surface, &shown.box}));
}

// Which show their inner sides too.
TEST(PartNode, OpenShellsAreSurfaces) {
  Document document;
  Part part(document);
  // Neither end of the profile reaches 0 in its first coordinate, so the turned shell stays open
  // at both ends.
  constexpr OlGePoint2d c_cup[] = {{1, 0}, {1.5, 1}, {1, 2}};
  const RSeRef<MIxPartition> partition = document.Partition();
  EXPECT_EQ(part.Add(MakeTurnedShell(partition, c_cup, {})).GetType(), FBx::Surface);
  for (const MIxBODY& solid : {mix::make_box(partition, {1, 1, 1}), mix::make_cone(partition, 1, 0.5, 1),
                               mix::make_torus(partition, 2, 1), mix::make_torus(partition, 0, 1)})
    EXPECT_EQ(part.Add(solid).GetType(), FBx::Solid);
}

TEST(PartNode, IsABaseFeatureWhileNothingIsSolid) {
  Document document;
  Part part(document);
  EXPECT_TRUE(part.Node().IsBaseFeature());
  // A body node alone does not end the state; an empty body still counts as nothing solid.
  part.Add(mix::make_empty(document.Partition()));
  EXPECT_TRUE(part.Node().IsBaseFeature());
  part.Add(mix::make_box(document.Partition(), {1, 1, 1}));
  EXPECT_FALSE(part.Node().IsBaseFeature());
}

TEST(PartNode, OnlyARebuildReachesTheBodies) {
  ShownPart shown;
  ASSERT_TRUE(shown.box.IsDisplayListValid());
  // The flag for passing on is set both times, so the kind of invalidation alone makes the
  // difference.
  shown.part.Node().Invalidate(true, TGxSceneNode::Appearance);
  EXPECT_TRUE(shown.box.IsDisplayListValid());
  shown.part.Node().Invalidate(true, TGxSceneNode::Rebuild);
  EXPECT_FALSE(shown.box.IsDisplayListValid());
}

TEST(PartNode, PairsItsBodiesWithThoseOfASurrogate) {
  ShownPart shown;
  PMxPartNode& part = shown.part.Node();
  auto* surrogate = RSe::New<PMxPartNode>(shown.document.Graphics(), part.GetPart());
  // Made from the same body as the box, which is what lets the two be paired.
  auto* body =
      RSe::New<PMxBodyNode>(shown.document.Graphics(), surrogate, shown.box.GetBody(), true, PMxBodyNode::None);
  surrogate->AddChild(body);
  part.SetSurrogateNode(surrogate);
  EXPECT_TRUE(part.HasSurrogateNode());
  // Setting the surrogate on the part is enough to link the body nodes as well.
  EXPECT_EQ(shown.box.GetSurrogateNode(), body);
  EXPECT_TRUE(body->IsSurrogate());
  body->GetModelerBody();
  PMxBodyNode& added = shown.part.Add(mix::make_box(shown.document.Partition(), {1, 1, 1}));
  EXPECT_EQ(surrogate->GetBodyNode(added.GetNodeId(), false), &added);  // both show what is new

  // Undoes the links of the part and of the box. The surrogate's body node still counts as a
  // surrogate afterwards.
  part.SetSurrogateNode({});
  EXPECT_FALSE(part.HasSurrogateNode());
  EXPECT_FALSE(shown.box.HasSurrogateNode());
  EXPECT_TRUE(body->IsSurrogate());
}

TEST(PartNode, WhatIsSwitchedWhileItIsRolledBackShowsAtOnce) {
  ShownPart shown;
  // Shows the small box in place of the body with this id.
  shown.part.RollBack({{shown.box.GetNodeId(), mix::make_box(shown.document.Partition(), {1, 1, 1})}});
  EXPECT_EQ(shown.view.Frame(GRxPrimitive::Triangles).size(), 1u);
  // Held here because the same attribute is needed again to detach it.
  const SmartPtr<TGxAttribute> off = RSe::New<TGxSceneVisibilityAttr>(&shown.part.Node(), false);
  shown.part.Node().AttachAttribute(off);
  EXPECT_TRUE(shown.view.Frame(GRxPrimitive::Triangles).empty());
  shown.part.Node().DetachAttribute(off);
  EXPECT_EQ(shown.view.Frame(GRxPrimitive::Triangles).size(), 1u);
}

TEST(PartNode, TakesTheDocumentsComponentWhenItWasStoredWithoutOne) {
  ShownPart saved;
  saved.part.Node().SetLogicalComponent({});
  Document elsewhere;
  // Comes from another document, so it cannot be mistaken for anything in the saved one.
  const RSeRef<RDxComponent> component = RSe::New<RDxPart>(elsewhere.Model());
  RSeDatabase database;
  FWxSceneDoc document(&database, IFxDocument::Part);
  // Set before Restore, so that it is there when the part node is read without a component of its
  // own.
  document.SetComponent(component);
  database.Restore(saved.document.Save());
  EXPECT_EQ(FindChild<PMxPartNode>(*document.SceneRoot().GetTarget())->GetPart(), component);
}

}  // namespace
