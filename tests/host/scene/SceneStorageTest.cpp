/*
 * Builds a small scene tree with attributes and checks that it comes back whole from a saved
 * document, from a clone and from a copy by value. MakeTree and CheckTree belong together: what
 * the one sets the other expects, so a change to the tree has to be made in both. Further tests
 * add objects of transient classes, which must leave no trace in a document, and groups that
 * contain themselves, which must be refused. Where something should not be stored, the size of the
 * saved document before and after is the evidence.
 */
#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeLayout.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxCustomGraphicsNodes.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

#include <gtest/gtest.h>

namespace {

// Holds a pointer, which is a stored index until its fix-up.
class OwningGroup : public TGxGroupNode {
  RSE_CLASS(OwningGroup)
 public:
  OwningGroup() = default;
  // Just the base is built from the stream here. The pointer is made known to the runtime as a
  // field by RSE_REGISTER_FIELDS below.
  explicit OwningGroup(const RSeStream* stream) : TGxGroupNode(stream) {}
  RSeOwned<TGxSceneNode> owned;
};

// Registered as transient: a node of this class takes its place in the tree in memory, but
// documents and clones leave it out.
class PassingNode : public TGxSceneNode {
  RSE_CLASS(PassingNode)
 public:
  explicit PassingNode(const RSeStream* stream = nullptr) : TGxSceneNode(stream) {}
};

// The counterpart of PassingNode for attribute stacks.
class PassingAttr : public TGxAttribute {
  RSE_CLASS(PassingAttr)
 public:
  explicit PassingAttr(const RSeStream* stream = nullptr) : TGxAttribute(stream) {}
};

}  // namespace

RSE_REGISTER_TRANSIENT(PassingNode, TGxSceneNode)
RSE_REGISTER_TRANSIENT(PassingAttr, TGxAttribute)
RSE_REGISTER_FIELDS(OwningGroup, TGxGroupNode, RSeField(&Self::owned))

namespace {

// Three different amounts, so that exchanged axes would show in the comparison.
const OlGeMatrix3d c_matrix = OlGeMatrix3d::translation({1, 2, 3});

// A root with attributes over a display list and two instances of it.
TGxGroupNode* MakeTree(RSeSegment* segment) {
  auto* root = RSe::New<TGxGroupNode>(segment);
  auto* node = RSe::New<TGxCustomGraphicsGroupDLNode>(segment);
  TGxDisplayListBuilder::GenItemLine(node->GetDisplayList(), {0, 0, 0}, {1, 0, 0});
  node->Enable2DComponent(true);
  root->AddChild(node);
  // The node is a child of the root and also what the instance shows. A faithful copy has to lead
  // both references to one and the same new object.
  root->AddChild(RSe::New<TGxInstanceNode>(segment, c_matrix, node));
  auto* client = RSe::New<TGxCustomGraphicsNode>(segment);
  client->SetClientID(u"client");
  root->AddChild(client);

  SmartPtr<TGxAttributeStack> stack = RSe::New<TGxAttributeStack>(segment);
  SmartPtr<TGxSceneVisibilityAttr> hidden = RSe::New<TGxSceneVisibilityAttr>(segment, false);
  hidden->SetPriority(1);
  // The path limits the attribute to this node and is one more reference into the tree that has to
  // survive storing and cloning.
  hidden->PersistentPath().LocalPath().Push(node);
  stack->Push(hidden);
  auto* slice = RSe::New<TGxSceneSliceCapAttr>(segment);
  slice->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  slice->SetPlane(0, OlGePlane({1, 0, 0}, OlGeVector3d::kXAxis));
  // An exception path refers to the client from within the attribute, so references nested in a
  // list of paths are covered too.
  TGxScenePath exception;
  exception.Push(client);
  slice->SetExceptionPaths({exception});
  stack->Push(slice);
  root->SetAttributeStack(stack);
  return root;
}

// Finds the children by position: the display list node, the instance, the client. A failed ASSERT
// leaves just this function, so the calling test goes on after it.
void CheckTree(TGxGroupNode* root) {
  ASSERT_TRUE(root);
  ASSERT_EQ(root->GetChildren().size(), 3u);
  auto* node = RSe::Cast<TGxCustomGraphicsGroupDLNode>(root->GetChildren()[0].GetTarget());
  auto* instance = RSe::Cast<TGxInstanceNode>(root->GetChildren()[1].GetTarget());
  auto* client = RSe::Cast<TGxCustomGraphicsNode>(root->GetChildren()[2].GetTarget());
  ASSERT_TRUE(node && instance && client);
  EXPECT_EQ(node->GetParent(), RSeRef<TGxGroupNode>(root));
  EXPECT_TRUE(node->Has2DComponent());
  ASSERT_TRUE(node->GetDisplayList().HasTarget());
  EXPECT_EQ(node->GetDisplayList()->Size(), 1);
  // References are compared with the children of the tree at hand. One that still led to the tree
  // it was copied from would fail here.
  EXPECT_EQ(instance->InstancedNode(), root->GetChildren()[0]);
  EXPECT_EQ(instance->Matrix(nullptr), c_matrix);
  EXPECT_EQ(client->GetClientID(), u"client");

  const SmartPtr<TGxAttributeStack> stack = root->GetAttributeStack();
  ASSERT_TRUE(stack);
  const SmartPtr<TGxSceneVisibilityAttr> hidden = stack->FindVisibilityAttr();
  const SmartPtr<TGxSceneSliceCapAttr> slice = stack->Find<TGxSceneSliceCapAttr>();
  ASSERT_TRUE(hidden && slice);
  EXPECT_FALSE(hidden->IsVisible());
  EXPECT_EQ(hidden->GetPriority().value, 1);
  EXPECT_EQ(hidden->GetOccurrencePath()->Top(), root->GetChildren()[0]);
  EXPECT_EQ(slice->GetSlicingMode(), TGxSceneSliceCapAttr::OnePlane);
  EXPECT_EQ(slice->GetPlane(0).normal(), OlGeVector3d::kXAxis);
  ASSERT_EQ(slice->GetExceptionPaths().size(), 1u);
  EXPECT_EQ(slice->GetExceptionPaths()[0].Top(), root->GetChildren()[2]);
}

TEST(SceneStorageTest, ATreeWithAttributesComesBack) {
  RSeDatabase saved, restored;
  RSeSegment* segment = saved.CreateSegment(u"PmGraphicsSegment");
  segment->AddRoot(RSeRef<TGxGroupNode>(MakeTree(segment)));
  // The document is read into a second database, so what is found afterwards must have come from
  // the stored bytes.
  ASSERT_FALSE(restored.Restore(saved.Save()).IsError());

  // The first root added to a segment has the number 1.
  const RSeRef<RSeIDed> root = restored.FindSegment(u"PmGraphicsSegment")->Root(1);
  CheckTree(RSe::Cast<TGxGroupNode>(root.GetTarget()));
}

TEST(SceneStorageTest, AClonedTreeSharesNothing) {
  RSeDatabase database;
  RSeSegment* segment = database.CreateSegment(u"PmGraphicsSegment");
  TGxGroupNode* root = MakeTree(segment);
  RSeCloneCommander commander;
  const std::vector<RSeVMeta*> copies = commander.Copy({root}, segment);
  ASSERT_EQ(copies.size(), 1u);
  auto* copy = RSe::Cast<TGxGroupNode>(copies[0]);
  ASSERT_NE(copy, root);
  ASSERT_EQ(copy->GetChildren().size(), 3u);
  EXPECT_NE(copy->GetChildren()[0], root->GetChildren()[0]);

  // The original goes before the copy is checked, so a reference from the copy back into the old
  // tree could no longer pass for a good one.
  root->Destroy(true);
  CheckTree(copy);
}

TEST(SceneStorageTest, ANodeThatIsCopiedByValueHasAttributesOfItsOwn) {
  RSeDatabase database;
  RSeSegment* segment = database.CreateSegment(u"PmGraphicsSegment");
  const TGxGroupNode& root = *MakeTree(segment);
  const std::size_t size = database.Save().size();
  // Three ways to copy by value: construction, assignment, and a new object in the segment that is
  // marked as unsaved. The size check below shows that none of them adds to the document.
  TGxGroupNode constructed(root), assigned;
  assigned = root;
  const auto* unsaved = RSe::New<TGxGroupNode>(RSe::Unsaved(segment), root);
  EXPECT_EQ(database.Save().size(), size);

  // The change is made to the original's attribute alone. The copies must still be hidden, which
  // shows that their stacks hold attributes of their own.
  root.Attributes()->FindVisibilityAttr()->SetVisibility(true);
  // as_const gives the three pointers one type, without which the loop could not deduce the type
  // of its list.
  for (const TGxGroupNode* copy : {&std::as_const(constructed), &std::as_const(assigned), unsaved}) {
    ASSERT_EQ(copy->Attributes()->Size(), 2u);
    const SmartPtr<TGxSceneVisibilityAttr> hidden = copy->Attributes()->FindVisibilityAttr();
    EXPECT_FALSE(hidden->IsVisible());
    // The attributes are copied but not the nodes they speak of: the path still leads to the
    // original's child.
    EXPECT_EQ(hidden->GetOccurrencePath()->Top(), root.GetChildren()[0]);
  }
}

// The tree is checked again: neither copies nor documents hold an empty place for what has passed.
TEST(SceneStorageTest, WhatIsNeverStoredLeavesNoGap) {
  RSeDatabase database;
  RSeSegment* segment = database.CreateSegment(u"PmGraphicsSegment");
  TGxGroupNode* root = MakeTree(segment);
  const std::size_t size = database.Save().size();
  const RSeRef<TGxSceneNode> node = RSe::New<PassingNode>(segment);
  // At the front it shifts the stored children by one. A place kept for it in the copy would put
  // each child that CheckTree looks up one position off.
  root->GetChildren().insert(root->GetChildren().begin(), node);
  root->GetAttributeStack()->Push(RSe::New<PassingAttr>(segment));
  EXPECT_EQ(database.Save().size(), size);
  // Saving skips the node but must not take it out of the living tree.
  EXPECT_EQ(root->GetChildren().front(), node);

  auto* copy = RSe::Cast<TGxGroupNode>(RSeCloneCommander().Copy({root}, segment)[0]);
  CheckTree(copy);
  // The original's stack holds three attributes, of which the transient one is not copied.
  EXPECT_EQ(copy->GetAttributeStack()->Size(), 2u);
}

TEST(SceneStorageTest, WhatIsPushedBesideWhatIsNeverStoredComesBack) {
  RSeDatabase saved, restored;
  RSeSegment* segment = saved.CreateSegment(u"PmGraphicsSegment");
  auto* node = RSe::New<TGxGroupNode>(segment);
  segment->AddRoot(RSeRef<TGxGroupNode>(node));
  const std::size_t size = saved.Save().size();
  node->AttachAttribute(RSe::New<PassingAttr>(segment));  // makes the stack
  // A stack that holds nothing storable is left out together with its attribute.
  EXPECT_EQ(saved.Save().size(), size);

  // The same stack now has something to store. That it was skipped at the save before must not
  // keep it out of this one.
  node->GetAttributeStack()->Push(RSe::New<TGxSceneVisibilityAttr>(segment, false));
  ASSERT_FALSE(restored.Restore(saved.Save()).IsError());
  const RSeRef<RSeIDed> root = restored.FindSegment(u"PmGraphicsSegment")->Root(1);
  const TGxAttributeStack* stack = RSe::Cast<TGxGroupNode>(root.GetTarget())->Attributes();
  EXPECT_TRUE(stack && stack->FindVisibilityAttr());
}

TEST(SceneStorageTest, NodesThatContainThemselvesAreRefused) {
  enum ELoop { None, OverGroups, OverInstances };
  // Group 2 holds 1 and 0, group 1 holds 0, and group 0 holds the instance. That 0 hangs below two
  // groups is sharing and no loop, so the first case has to pass.
  for (const ELoop loop : {None, OverGroups, OverInstances}) {
    SCOPED_TRACE(loop);
    RSeDatabase saved, restored;
    RSeSegment* segment = saved.CreateSegment(u"PmGraphicsSegment");
    auto* instance = RSe::New<TGxInstanceNode>(segment);
    OwningGroup* groups[3];
    for (OwningGroup*& group : groups) {
      group = RSe::New<OwningGroup>(segment);
      group->owned.reset(RSe::New<TGxSceneNode>(segment));
    }
    groups[2]->AddChild(groups[1]);
    groups[1]->AddChild(groups[0]);
    groups[2]->AddChild(groups[0]);
    groups[0]->AddChild(instance);
    groups[1]->AddChild(groups[1]);  // old documents do: the group merely forgets itself
    // Closes the circle 2, 1, 0, 2 through children alone.
    if (loop == OverGroups) groups[0]->AddChild(groups[2]);
    // Closes the circle 1, 0, instance, 1, which is found just by following what an instance
    // shows.
    if (loop == OverInstances) instance->SetInstancedNode(groups[1]);

    if (loop != None) {
      RSeLayout layout;
      EXPECT_THROW(saved.Save(), UTxException);
      // SaveUnchecked writes the loop all the same, so that the check made on reading is reached
      // as well.
      EXPECT_THROW(restored.Restore(saved.SaveUnchecked(layout)), UTxException);
      continue;
    }
    segment->AddRoot(RSeRef<TGxGroupNode>(groups[1]));
    ASSERT_FALSE(restored.Restore(saved.Save()).IsError());
    const RSeRef<RSeIDed> root = restored.FindSegment(u"PmGraphicsSegment")->Root(1);
    // Group 0 is what remains. The entry by which group 1 held itself is gone.
    EXPECT_EQ(RSe::Cast<TGxGroupNode>(root.GetTarget())->GetChildren().size(), 1u);
  }
}

}  // namespace
