/*
 * Tests blocks, that is, one sketch shown at several places in another, and the overrides that
 * swing a link in just one of them. Both placements instance the same definition node, so a path
 * through the scene is what tells them apart. Most tests change the model or push an override,
 * then compare transforms, picked entities or whole pictures, often once more after undo or after
 * saving and loading.
 */
#include "app/sketch/SketchChildren.h"
#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeTransactions.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "sketchnodes/sketch/SCxRigidSetInstanceNode.h"
#include "tests/sketchnodes/sketch/SketchFixture.h"

namespace {

using Override = SCxInstancePositionOverrideAttribute;
using BlockNode = SCxRigidSetInstanceNode;

// The linkage twice, in a sketch that is lifted and turned.
class BlockTest : public SketchTest {
 protected:
  // The entry for the placement is the one that differs between left and right; the definition and
  // the lever after it are shared.
  TGxScenePath PathToLever(RSeRef<BlockNode> placement) const {
    return PathOf(&root, &node, placement, &definition, lever);
  }

  // Where the pin at the lever's end is, in the frame of its placement.
  OlGePoint3d EndOfLever(RSeRef<BlockNode> placement) const {
    TGxScenePath path = PathToLever(placement);
    // The pin is taken to be the last child of the lever's sketch. Its net transform leads to the
    // world, and undoing the sketch's plane and the placement brings it back into the block's
    // frame, where the same angle gives the same point in both placements.
    path.Append(PathOf(lever->InstancedNode(), As<SCxSketchNode>(lever->InstancedNode())->GetChildren().back()));
    return (layout.Plane() * placement->Matrix(nullptr)).inverse() * (TGxDataUtil::LeafNetXform(path) * OlGePoint3d());
  }
  static OlGePoint3d EndAt(double degrees) { return Linkage::LeverAt(degrees) * OlGePoint3d(3, 0, 0); }

  // The override holds an identity matrix, as its users ask which one is chosen and not where it
  // moves the link.
  SmartPtr<Override> Push(RSeRef<BlockNode> owner, const TGxScenePath& path) {
    const SmartPtr<Override> pushed = PushAttr<Override>(root, owner, OlGeMatrix3d());
    pushed->PersistentPath().LocalPath() = path;
    return pushed;
  }
  SmartPtr<Override> Chosen() const {
    TGxSceneContext context;
    context.Path(PathToLever(right));
    return lever->GetOverrideAttributeFromContext(&context);
  }

  const Linkage linkage{document};
  Sketch& layout = *RSe::New<Sketch>(
      document.Model(), OlGeMatrix3d::translation({0, 1, 0.5}) * OlGeMatrix3d::rotation(0.1, OlGeVector3d::kZAxis));
  const EntityRef leftBlock = layout.Block(linkage.definition, {});
  const EntityRef rightBlock = layout.Block(
      linkage.definition, OlGeMatrix3d::translation({12, 0, 0}) * OlGeMatrix3d::rotation(0.4, OlGeVector3d::kZAxis));
  SCxSketchNode& node = Show(layout, root);
  // These follow from one another in the order of declaration: the nodes exist once Show has run,
  // the definition is reached through the left placement, and the lever through the definition.
  const RSeRef<BlockNode> left = BlockNodeOf(node, leftBlock), right = BlockNodeOf(node, rightBlock);
  SCxSketchNode& definition = *As<SCxSketchNode>(left->InstancedNode());
  const RSeRef<BlockNode> lever = BlockNodeOf(definition, linkage.lever);
};

TEST_F(BlockTest, AnOverrideSwingsOneLinkWithItsPinsInOnePlacement) {
  PlanView plan(&root, {{-3, -3, -1}, {22, 16, 1}});
  // Drawn before the override, so that picking below has to notice the change rather than start
  // afresh.
  plan.Picture();
  EXPECT_EQ(right->InstancedNode(), left->InstancedNode());
  OverrideInPlacement(node, rightBlock, linkage.lever, Linkage::LeverAt(100));
  EXPECT_EQ(EndOfLever(right), EndAt(100));
  EXPECT_EQ(EndOfLever(left), EndAt(30));
  // The node itself keeps 30 degrees. It serves both placements, and writing the swing into it
  // would move the left link as well.
  EXPECT_EQ(lever->Matrix(nullptr), Linkage::LeverAt(30));

  const OlGeMatrix3d toWorld = layout.Plane() * right->Matrix(nullptr);
  EXPECT_TRUE(As<SketchPoint>(plan.ModelAt(toWorld * EndAt(100))));
  EXPECT_FALSE(plan.ModelAt(toWorld * EndAt(30)).HasTarget());
  TGxSceneContext context;
  context.Path(PathOf(&root, &node));
  EXPECT_NEAR(node.BoundingBox(&context).max.y, (toWorld * EndAt(100)).y + 0.45, 0.25);
}

TEST_F(BlockTest, ASwungLinkSwingsAgainAndMovesWithItsPlacement) {
  PlanView plan(&root, {{-3, -3, -1}, {22, 16, 1}});
  const auto isPicked = [&](double degrees) {
    return As<SketchPoint>(plan.ModelAt(layout.Plane() * right->Matrix(nullptr) * EndAt(degrees))) != nullptr;
  };
  // The second angle replaces the first: the link ends at 70 degrees, not at 170.
  for (const double degrees : {100, 70}) {
    OverrideInPlacement(node, rightBlock, linkage.lever, Linkage::LeverAt(degrees));
    EXPECT_EQ(EndOfLever(right), EndAt(degrees));
    EXPECT_TRUE(isPicked(degrees));
  }
  const PlanView::Pixels before = plan.Picture();

  RSeTxnMgr::Begin();
  layout.Place(rightBlock, OlGeMatrix3d::translation({10, 3, 0}));
  RSeTxnMgr::Commit();
  // Placing the block elsewhere leaves the swing alone, since the override counts in the frame of
  // the placement.
  EXPECT_EQ(EndOfLever(right), EndAt(70));
  EXPECT_TRUE(isPicked(70));
  RSeTxnMgr::Undo();
  EXPECT_EQ(plan.Picture(), before);

  // The override has to go with its placement, or it would be stored with a path that leads
  // nowhere.
  layout.Erase(rightBlock);
  EXPECT_FALSE(FindAttr<Override>(node));
  Document loaded(document.Save());
  EXPECT_EQ(PlanView(loaded.SceneRoot()).Picture(), PlanView(&root).Picture());
}

TEST_F(BlockTest, ADragInTheDefinitionIsPickedInEachPlacementWhileItIsFaded) {
  PlanView plan(&root, {{-3, -3, -1}, {22, 16, 1}});
  const EditedSketch editing(root, PathOf(&node, left));
  const EntityRef point = linkage.definition.Point({1, 1, 0});
  plan.Picture();
  // The point was drawn at (1, 1) and is now in another place of the shared definition. It must be
  // found there through both placements, though just the left one is being edited.
  linkage.definition.Move(point, {4, 11, 0});
  for (const RSeRef<BlockNode>& placement : {left, right})
    EXPECT_EQ(plan.ModelAt(layout.Plane() * placement->Matrix(nullptr) * OlGePoint3d(4, 11, 0)), point);
}

TEST_F(BlockTest, AnOverrideWhoseOwnerIsElsewhereMovesNothing) {
  // The path fits the right placement while the owner is the left one. The override is chosen, as
  // the next line makes sure, and still must not move the link.
  Push(left, PathOf(right, &definition, lever));
  ASSERT_TRUE(Chosen());
  EXPECT_EQ(EndOfLever(right), EndAt(30));
}

TEST_F(BlockTest, WhileEditingTheLongestPathFromOutsideWins) {
  // Five candidates: first and last have the same path, one begins at the definition, and one has
  // no path at all. While the sketch node is edited the longest wins, and of two equal ones the
  // later.
  const auto shortest = Push(right, PathOf(lever));
  const auto first = Push(right, PathOf(right, &definition, lever)),
             last = Push(right, PathOf(right, &definition, lever));
  Push(right, PathOf(&definition, lever));
  Push(right, {});
  EXPECT_EQ(Chosen(), shortest);  // the outermost, untested
  {
    const EditedSketch editing(root, PathOf(&node));
    EXPECT_EQ(Chosen(), last);
  }
  // Inside the right placement, what that placement owns no longer comes from outside, nor does
  // the longer path that begins at the sketch node. The short one of the left placement remains.
  const auto foreign = Push(left, PathOf(lever));
  Push(left, PathOf(&node, right, &definition, lever));
  {
    const EditedSketch editing(root, PathOf(&node, right));  // the owner of most, and the root of the last
    EXPECT_EQ(Chosen(), foreign);
  }
}

TEST_F(BlockTest, FollowsItsModelAndLeavesTheDefinition) {
  LoggedView view(&root);
  const std::size_t both = view.Frame().size();
  linkage.definition.Place(linkage.lever, Linkage::LeverAt(60));
  EXPECT_EQ(EndOfLever(left), EndAt(60));
  // The layout already holds this definition, so placing it there would close a circle; it is
  // refused.
  EXPECT_FALSE(linkage.definition.Block(layout, {}).HasTarget());

  // The copy shares the definition and the entity of the right placement, but belongs to no sketch
  // node until it is put into one.
  const BlockNode& twin = *RSe::New<BlockNode>(&node, right);
  EXPECT_EQ(twin.InstancedNode(), right->InstancedNode());
  EXPECT_EQ(twin.GetLogical(), rightBlock);
  EXPECT_FALSE(twin.GetParentSketchNode().HasTarget());

  left->Destroy(true);
  EXPECT_EQ(view.Frame().size(), both / 2);
  layout.Erase(rightBlock);
  EXPECT_TRUE(view.Frame().empty());
  // The definition outlives both of its placements.
  EXPECT_TRUE(lever.HasTarget());
}

TEST_F(BlockTest, EachNodeOfASketchShowsEachBlockAndPictureOnce) {
  SCxSketchNode& other = Show(layout, root);
  PlanView(&root).Picture();
  // Two blocks that were there, and a block and a picture added while two nodes show the sketch.
  // Each node must end up with four children, neither missing one nor holding it twice.
  const EntityRef added[] = {leftBlock, rightBlock, layout.Block(linkage.definition, {}),
                             layout.Picture({{}, u"none.png", {}, {}, 4, 3})};
  const auto moveAll = [&](double x) {
    for (const EntityRef& each : added) layout.Place(each, OlGeMatrix3d::translation({x, 0, 0}));
  };
  moveAll(1);
  for (const SCxSketchNode* each : {&node, &other}) {
    EXPECT_EQ(each->GetChildren().size(), std::size(added));
    for (const EntityRef& block : {added[0], added[1], added[2]}) EXPECT_TRUE(BlockNodeOf(*each, block).HasTarget());
  }
  // The remaining node has to follow the next move without a trace of the other.
  other.Destroy(true);
  moveAll(2);
  EXPECT_EQ(node.GetChildren().size(), std::size(added));
}

// One that is no part of the document shows the block's definition, or the sketch in which it is placed.
TEST_F(SketchTest, ABlockOutlivesTheWindowsInWhichItWasShownBefore) {
  for (const bool showsPlacement : {false, true}) {
    const Linkage linkage(document);
    Sketch& layout = *RSe::New<Sketch>(document.Model());
    TGxGroupNode& window = *RSe::New<TGxGroupNode>(RSe::Unsaved(document.Graphics()));
    // The unsaved window comes first, so that it may already hold a node for the definition when
    // the block is shown under the root. Destroying it must neither change that picture nor leave
    // a gap in the stored document.
    Show(showsPlacement ? layout : linkage.definition, window);
    layout.Block(linkage.definition, {});
    SCxSketchNode& node = Show(layout, root);
    const PlanView::Pixels shown = PlanView(&root).Picture();
    window.Destroy(true);
    EXPECT_EQ(PlanView(&root).Picture(), shown);
    Document loaded(document.Save());
    EXPECT_EQ(PlanView(loaded.SceneRoot()).Picture(), shown);
    node.Destroy(true);
  }
}

TEST_F(BlockTest, ACopyInAnotherDocumentIsStoredThereWithItsBlocks) {
  Document other;
  other.SceneRoot()->AddChild(static_cast<SCxSketchNode*>(RSeCloneCommander().Copy({&node}, other.Graphics())[0]));
  // Moved after the copying: the copy in the other document has to follow the sketch just as the
  // original does, and to be stored in its new state.
  layout.Place(leftBlock, OlGeMatrix3d::translation({1, 0, 0}));
  Document loaded(other.Save());
  EXPECT_EQ(PlanView(loaded.SceneRoot()).Picture(), PlanView(&root).Picture());
}

TEST_F(BlockTest, ALoadedSketchTellsItsBlocksWhoseTheyAre) {
  Document loaded(document.Save());
  SCxSketchNode& sketch = NodeIn<SCxSketchNode>(loaded);
  // The link from a block to its sketch node has to be set again on loading, before anything is
  // drawn.
  for (BlockNode* block : ChildrenOf<BlockNode>(sketch)) EXPECT_EQ(block->GetParentSketchNode().GetTarget(), &sketch);
  EXPECT_EQ(sketch.GetChildren().size(), 2u);
}

}  // namespace
