// The cached nodes of sketches, work features and the graphics of clients.

#include "cachedgraphics/scene/PMxCachedGraphicsPartNode.h"
#include "cachedgraphics/scene/SCxCachedGraphicsSketchNode.h"
#include "framework/attributes/WorkFeatureAttributes.h"
#include "host/scene/nodes/TGxCustomGraphicsNodes.h"
#include "host/scene/nodes/TGxSceneContext.h"
#include "modelnodes/custom/TGxCustomBodyNode.h"
#include "sketchnodes/sketch/SketchAttributes.h"
#include "tests/cachedgraphics/MetaFixture.h"

namespace {

using Kind = TGxSceneNode;

class CachedLeaves : public meta::MetaTest {
 protected:
  // Asks the builder for a leaf below component 1. An id that is already there gives the same leaf
  // again, even for another kind of sketch, so tests that want separate leaves must pass separate
  // ids.
  TGxCachedGraphicsSceneNode& Leaf(Kind::ENodeType kind, std::int32_t id = 9) {
    return *tree.builder.Add(u"1", id, kind, {}, {}).GetTarget();
  }

  template <class T, class... A>
  T* Live(TGxGroupNode* parent, std::uint32_t id, A&&... arguments) {
    T* node = RSe::New<T>(bolt.document.Graphics(), std::forward<A>(arguments)...);
    node->SetNodeId(id);
    if (parent) parent->AddChild(node);
    return node;
  }

  meta::CachedTree tree{top};
  PMxCachedGraphicsPartNode& part = *tree.At(u"1")->InstancedPart();
};

// Counts what views are told of a node's matrix.
class Moves final : public TGxNodeWatch {
 public:
  // Registers itself with the node and takes itself off in the destructor, which reaches through
  // the reference. The node must therefore outlive its watch.
  explicit Moves(TGxSceneNode& node) : m_node(node) { node.Watches().Add(*this); }
  ~Moves() { m_node.Watches().Remove(*this); }
  int count = 0;

 private:
  // Counts changes of whatever sort without looking at them, so a test must change nothing but the
  // matrix while it counts.
  void OnNodeChanged(const TGxNodeChange&) override { ++count; }
  void OnNodeGone() override {}
  TGxSceneNode& m_node;
};

template <class A>
SmartPtr<TGxAttribute> Hiding() {
  const SmartPtr<A> attribute = new A;
  attribute->SetVisibility(false);
  return attribute;
}

// Puts each of the 12 leaves under each of the 12 attributes, 144 pairs in all. A leaf may vanish
// only under the attribute of its own row; the last row has none and stays visible throughout.
TEST_F(CachedLeaves, AreHiddenByTheAttributeOfTheirKindAlone) {
  const struct {
    Kind::ENodeType kind;
    std::int32_t role;
    SmartPtr<TGxAttribute> hiding;
  } cases[] = {
      {Kind::WorkPoint, 1, Hiding<KWxUCSWorkPointAttribute>()},
      {Kind::WorkPoint, 2, Hiding<KWxOriginWorkPointAttribute>()},
      {Kind::WorkPoint, 3, Hiding<KWxWorkPointAttribute>()},
      {Kind::WorkAxis, 1, Hiding<KWxUCSWorkAxisAttribute>()},
      {Kind::WorkAxis, 2, Hiding<KWxOriginWorkAxisAttribute>()},
      {Kind::WorkAxis, 3, Hiding<KWxWorkAxisAttribute>()},
      {Kind::WorkPlane, 1, Hiding<KWxUCSWorkPlaneAttribute>()},
      {Kind::WorkPlane, 2, Hiding<KWxOriginWorkPlaneAttribute>()},
      {Kind::WorkPlane, 3, Hiding<KWxWorkPlaneAttribute>()},
      {Kind::Sketch3D, 0, Hiding<KWxSketch3dNodeVisAttribute>()},
      {Kind::CachedSketch, 0, Hiding<KWxSketchNodeVisAttribute>()},
      {Kind::WorkPlane, 4, nullptr},
  };
  for (const auto& asked : cases) {
    // The id depends on the kind alone, so the three roles of a work point share one leaf. The
    // role is therefore set again for each row.
    TGxCachedGraphicsSceneNode& leaf = Leaf(asked.kind, 10 + asked.kind);
    leaf.SetSecondaryNodeType(asked.role);
    EXPECT_TRUE(leaf.IsVisible(nullptr));
    for (const auto& above : cases) {
      TGxAttributeStack stack;
      stack.Push(above.hiding);
      TGxSceneContext context;
      context.PushAttributes(stack);
      context.Push(&leaf);
      // Row 0 under its own attribute is hidden and under that of row 1 visible. The last row
      // meets itself with a null attribute, which the second half of the condition allows for.
      EXPECT_EQ(leaf.IsVisible(&context), &asked != &above || !above.hiding) << &asked - cases << " " << &above - cases;
    }
  }
}

TEST_F(CachedLeaves, TellViewsOfEveryMatrixAndKeepItWhenAnOverrideEnds) {
  auto& plane = dynamic_cast<KWxCachedGraphicsWorkPlaneNode&>(Leaf(Kind::WorkPlane));
  EXPECT_EQ(plane.InstanceObserver(), RSeRef<TGxInstanceNode>(tree.At(u"1")));
  const Moves moves(plane);
  plane.SetMatrix(At(2));
  // The same matrix again is still reported, and so is the end of the override: two settings and
  // one clearing make 3.
  plane.SetMatrix(At(2));
  plane.ClearOverrideMatrix();
  EXPECT_EQ(moves.count, 3);
  EXPECT_EQ(plane.Matrix(nullptr), At(2));
}

TEST_F(CachedLeaves, OfASketchApplyItsMatrixOnce) {
  auto& curves = dynamic_cast<TGxCachedGraphicsSketchDisplayListNode&>(Leaf(Kind::CachedSketch));
  curves.SetMatrix(At(2));
  // The curves give up their own matrix when the sketch above already has it, or they would move
  // twice. A difference of 0.00005 still counts as equal and leaves 0; with 0.001 they differ and
  // the curves keep their 2.
  for (const auto& [ofSketch, ofCurves] : {std::pair{0.0, 2.0}, {2.00005, 0.0}, {2.001, 2.0}}) {
    curves.GetParent()->SetMatrix(At(ofSketch));
    EXPECT_EQ(meta::XOf(curves), ofCurves);
  }
}

TEST_F(CachedLeaves, AndTheirSketchOutliveEachOther) {
  TGxCachedGraphicsSceneNode& curves = Leaf(Kind::CachedSketch);
  SCxCachedGraphicsSketchNode& sketch = *tree.At<SCxCachedGraphicsSketchNode>(u"1_9");
  EXPECT_EQ(&Leaf(Kind::PlanarSketch), &curves);
  EXPECT_EQ(curves.CacheId(), u"_9");
  // Set on the leaf but read from its sketch. Once the leaf is destroyed the sketch must stop
  // reporting it.
  curves.SetUseFullGfxNode(true, false);
  EXPECT_TRUE(sketch.GetUseFullGfxNode());
  curves.Destroy(false);
  EXPECT_FALSE(sketch.GetUseFullGfxNode());

  // Destroying the sketch must leave this leaf usable: visible, with an identity matrix and no
  // reach for the lost parent. The reference is held here because the leaf is destroyed by hand at
  // the end.
  const RSeRef<TGxSceneNode> orphan = sketch.AddCachedBodyNode(9, Kind::CachedSketch, true, {}, {});
  sketch.Destroy(false);
  EXPECT_FALSE(tree.builder.Remove(u"1_9"));
  EXPECT_TRUE(orphan->IsVisible(nullptr));
  EXPECT_EQ(orphan->Matrix(nullptr), OlGeMatrix3d());
  orphan->Destroy(false);
}

TEST_F(CachedLeaves, ASketchOutlivesItsBuilder) {
  RSeRef<SCxCachedGraphicsSketchNode> sketch;
  {
    // The tree and its builder end with this block while the sketch is still held outside. It must
    // by then have forgotten the builder, so that destroying it does not go through a dangling
    // pointer.
    meta::CachedTree other(sub);
    sketch = other.builder.GetOrAddSketchNode({}, u"5_1:2", 3);
  }
  EXPECT_EQ(sketch->GetSceneBuilder(), nullptr);
  sketch->Destroy(true);
}

// "6.1(7.2* 7.3(5.4*))": kind and id of each node; a star where a leaf has a live node.
std::string Outline(const TGxGroupNode& group) {
  std::string text;
  for (const RSeRef<TGxSceneNode>& child : group.GetChildren()) {
    text += (text.empty() ? "" : " ") + std::to_string(child->NodeType()) + "." + std::to_string(child->GetNodeId());
    // Groups are written by recursion. A child that is no group is taken to be a cached leaf,
    // without a check.
    if (const auto* below = RSe::Cast<TGxGroupNode>(child.GetTarget())) text += "(" + Outline(*below) + ")";
    else if (RSe::Cast<TGxCachedGraphicsSceneNode>(child.GetTarget())->GetFullGfxNode().HasTarget()) text += "*";
  }
  return text;
}

TEST_F(CachedLeaves, FollowTheGraphicsOfAClient) {
  const auto addBody = [&](TGxGroupNode* group, std::uint32_t id) {
    auto* body = RSe::New<TGxCustomBodyNode>(group, mix::make_box(bolt.document.Partition(), {1, 1, 1}), id);
    group->AddChild(body);
    return body;
  };
  auto* live = Live<TGxClientGraphicsCollectionNode>(nullptr, 0);
  auto* custom = Live<TGxCustomGraphicsNode>(live, 1);
  auto* list = Live<TGxCustomGraphicsGroupDLNode>(custom, 2);
  auto* container = Live<TGxCustomGraphicsGroupDLNode>(custom, 3);
  auto* body = addBody(container, 4);
  Live<TGxGroupNode>(live, 8);  // no custom node

  // Ids lead from the client's feature downwards: {7, 1} names custom node 1 below feature 7, and
  // {7, 1, 3} its container 3.
  TGxCustomNodeIds ids{7};
  KWxCachedGraphicsClientFeatureNode& feature =
      *tree.builder.MakeCachedGraphicsClientFeatureNode(&part, ids, true).GetTarget();
  // Removes what no longer has a live counterpart before adding what is new, then writes down the
  // result. Deleting first clears the way for a node that changes between leaf and group.
  const auto follow = [&] {
    feature.DeleteNodes(live);
    feature.AddNodes(&tree.builder, live, ids);
    return Outline(feature);
  };
  // Without a builder nothing can be made, and the feature stays empty.
  feature.AddNodes(nullptr, live, ids);
  EXPECT_EQ(Outline(feature), "");
  EXPECT_EQ(follow(), "6.1(7.2* 7.3(5.4*))");

  // Adding again links display lists anew; bodies wait for the update.
  tree.builder.GetCachedGraphicsCustomGroupDLNode(&part, {7, 1}, 2)->SetFullGfxNode({});
  tree.builder.GetCachedGraphicsCustomBodyNode(&part, {7, 1, 3}, 4)->SetFullGfxNode({});
  EXPECT_EQ(follow(), "6.1(7.2* 7.3(5.4))");
  // Unlike AddNodes, the update also links the body again, which brings back the star at 5.4.
  feature.Update(RSeRef<TGxSceneNode>(live));
  feature.DeleteNodes(body);  // no group
  EXPECT_EQ(Outline(feature), "6.1(7.2* 7.3(5.4*))");

  addBody(container, 5);
  body->Destroy(true);
  EXPECT_EQ(follow(), "6.1(7.2* 7.3(5.5*))");
  // The two lists change places: 2 gains a body and turns from leaf to group, while 3 loses its
  // children and turns from group to leaf.
  addBody(list, 6);
  container->RemoveAllChildren();
  EXPECT_EQ(follow(), "6.1(7.2(5.6*) 7.3*)");
  list->Destroy(true);
  EXPECT_EQ(follow(), "6.1(7.3*)");
  // Destroying the custom node takes the remaining list with it, so the feature ends up empty.
  custom->Destroy(true);
  EXPECT_EQ(follow(), "");
}

}  // namespace
