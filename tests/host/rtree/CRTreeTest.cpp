/*
 * Checks a tree of bounding boxes by asking it questions and answering the same ones with plain
 * loops over the boxes. World holds the boxes, the tree and the set of items that ought to be in
 * it; the address of a box serves as its item, so a found item can be turned back into its box.
 * CheckTree compares the structure with that set, while Collector and Frustum gather what a
 * segment or a set of planes meets. World sizes its vector once, because items that point into it
 * would dangle if it grew.
 */
#include "host/rtree/CRTree.h"

#include "host/rtree/CRTreeTraverser.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>

namespace {

using Items = std::set<const void*>;

// Checks a node and all below it, and collects the items; answers the height.
int CheckNode(const CRTree& tree, const CRTreeNode& node, Items& items) {
  EXPECT_EQ(node.Is(CRTreeNode::Root), &node == tree.Root());
  // Exactly one of the two kinds must be set, so a node with both or neither fails.
  EXPECT_NE(node.Is(CRTreeNode::Leaf), node.Is(CRTreeNode::Internal));
  EXPECT_GE(node.childCount, 1);
  EXPECT_LE(node.childCount, 32);
  BBox all;
  std::set<int> heights;
  int children = 0;
  for (const CRTreeNode* child = node.FirstChild(); child; child = node.ChildAfter(child), ++children) {
    all.Extend(child->box);
    EXPECT_EQ(node.Is(CRTreeNode::Leaf), child->Is(CRTreeNode::Entry));
    // An item reached twice fails here, as insert then answers false.
    if (child->Is(CRTreeNode::Entry)) EXPECT_TRUE(items.insert(child->item).second);
    else heights.insert(CheckNode(tree, *child, items));
  }
  EXPECT_EQ(children, node.childCount);
  // The tolerance is zero, so the node's box must be exactly the union of its children. A box left
  // too large after a removal fails as well.
  EXPECT_TRUE(all.min.isEqualTo(node.box.min, {0, 0}) && all.max.isEqualTo(node.box.max, {0, 0}));
  // All subtrees of a node must be equally high, which leaves one height in the set. For a leaf it
  // stays empty, since entries add none, and the leaf counts as 1.
  EXPECT_LE(heights.size(), 1u);
  return heights.empty() ? 1 : *heights.begin() + 1;
}

void CheckTree(const CRTree& tree, const Items& expected) {
  Items items;
  // An empty tree has no root, and then the expected set must be empty too.
  if (tree.Root()) CheckNode(tree, *tree.Root(), items);
  EXPECT_EQ(items, expected);
  EXPECT_EQ(tree.ItemCount(), static_cast<std::int32_t>(expected.size()));
}

class Frustum : public FrustumTraverserContext {
 public:
  Items found;
  std::int32_t VisitEntry(const CRTreeNode&, void* item) override {
    found.insert(item);
    // Nonzero lets the traversal go on; zero would end it at this entry.
    return 1;
  }
};

class Collector : public CRTreeTraverser {
 public:
  Items found;
  std::int32_t OnEntry(CRTreeRecord& record) override {
    found.insert(record.item);
    return 1;
  }
};

struct World {
  std::mt19937 random{7};
  std::vector<BBox> boxes;
  CRTree tree;
  Items inTree;

  explicit World(std::size_t count) : boxes(count) {
    for (BBox& box : boxes) {
      // The offset lies between -1 and 1 on each axis, so the second point may be below the first:
      // the two are opposite corners in no fixed order.
      const OlGePoint3d corner = Point(10);
      box.Set(corner, corner + Point(1).asVector());
    }
  }
  OlGePoint3d Point(double size) {
    std::uniform_real_distribution<double> side(-size, size);
    // Separate initialisers fix the order of the draws, so that the seed gives the same points on
    // each run.
    const double x = side(random), y = side(random);
    return {x, y, side(random)};
  }
  // Moves the box into the tree or out of it and keeps inTree in step. Removals pass the box about
  // half the time and null otherwise, since the item must be found either way.
  void Toggle(BBox& box) {
    if (inTree.erase(&box)) {
      EXPECT_TRUE(tree.Remove(&box, random() % 2 ? &box : nullptr));
    } else {
      inTree.insert(&box);
      tree.Insert(box, &box);
    }
  }
};

// Whether a corner of the box lies on the side of the plane that the normal points to.
bool BoxReaches(const BBox& box, const OlGePoint3d& point, const OlGeVector3d& normal) {
  double most = -1e300;
  // The bits of i choose a corner: 5 has bits 1 and 4, which gives min.x, max.y and min.z.
  for (int i = 0; i < 8; ++i)
    most = std::max(most, (OlGePoint3d(i & 1 ? box.min.x : box.max.x, i & 2 ? box.min.y : box.max.y,
                                       i & 4 ? box.min.z : box.max.z) -
                           point)
                              .dotProduct(normal));
  return most >= 0;
}

// Whether the segment comes within the margin, by cutting it down axis by axis.
bool SegmentMeets(const BBox& box, const OlGePoint3d& from, const OlGePoint3d& to, double margin) {
  double first = 0, last = 1;
  for (auto axis : {&OlGePoint3d::x, &OlGePoint3d::y, &OlGePoint3d::z}) {
    // Where the segment enters and leaves the widened box on this axis, as fractions of its
    // length. From 0 to 10 past a box from 2 to 4 with a margin of 0.25, these are 0.175 and
    // 0.425. The end points must differ on each axis, as the difference is the divisor.
    const double a = (box.min.*axis - margin - from.*axis) / (to.*axis - from.*axis);
    const double b = (box.max.*axis + margin - from.*axis) / (to.*axis - from.*axis);
    first = std::max(first, std::min(a, b));
    last = std::min(last, std::max(a, b));
  }
  // The ranges of all three axes must overlap somewhere between 0 and 1.
  return first <= last;
}

}  // namespace

TEST(CRTree, StaysSoundAndFindsTheSameAsASearchOfAll) {
  World world(1500);
  std::vector<CRTree::Item> first;
  for (std::size_t i = 0; i < 1100; ++i) {
    first.push_back({world.boxes[i], &world.boxes[i]});
    world.inTree.insert(&world.boxes[i]);
  }
  world.tree.Fill(first);
  for (int step = 0; step < 6000; ++step) {
    // Grows further, then shrinks to nothing.
    const std::size_t wanted = step < 3000 ? 1200 : (6000 - step) / 3;
    BBox& box = world.boxes[world.random() % world.boxes.size()];
    // Above the wanted size only boxes in the tree are toggled, otherwise only boxes outside it.
    // With 1100 in the tree and 1200 wanted, a box already in it is left alone and one outside
    // goes in.
    if (world.inTree.contains(&box) == (world.inTree.size() > wanted)) world.Toggle(box);
    if (step % 100) continue;
    CheckTree(world.tree, world.inTree);

    // The ends may lie beyond all boxes, which reach 11 at most.
    const OlGePoint3d from = world.Point(15), to = world.Point(15);
    Collector near;
    EXPECT_TRUE(world.tree.Apply(near, {from, to}, 0.25));
    Frustum above;
    const OlGeVector3d normal = world.Point(1).asVector();
    above.AddPlane(from, normal);
    EXPECT_TRUE(world.tree.Apply(above));
    Items expectedNear, expectedAbove;
    for (const void* item : world.inTree) {
      const BBox& candidate = *static_cast<const BBox*>(item);
      if (SegmentMeets(candidate, from, to, 0.25)) expectedNear.insert(item);
      if (BoxReaches(candidate, from, normal)) expectedAbove.insert(item);
    }
    EXPECT_EQ(near.found, expectedNear);
    EXPECT_EQ(above.found, expectedAbove);
  }
  // Takes out what is left, so that the last removal has to clear the root and the box of the
  // tree.
  for (BBox& box : world.boxes)
    if (world.inTree.contains(&box)) world.Toggle(box);
  EXPECT_EQ(world.tree.Root(), nullptr);
  EXPECT_TRUE(world.tree.Box().IsEmpty());
}

TEST(CRTree, SplitsTheRootAtTheThirtyThirdEntry) {
  CRTree tree;
  std::vector<BBox> boxes(33);
  for (std::size_t i = 0; i < boxes.size(); ++i) {
    // Up to 32 entries fit into a root that is a leaf; this looks before each insertion, the last
    // time with 32 inside.
    EXPECT_TRUE(i == 0 || tree.Root()->Is(CRTreeNode::Leaf));
    boxes[i].Set({1.0 * i, 0, 0}, {i + 1.0, 1, 1});
    tree.Insert(boxes[i], &boxes[i]);
  }
  EXPECT_TRUE(tree.Root()->Is(CRTreeNode::Internal));
  EXPECT_EQ(tree.Root()->childCount, 2);
  EXPECT_EQ(tree.Box().max, OlGePoint3d(33, 1, 1));
  EXPECT_FALSE(tree.Remove(&tree));
  const BBox empty;
  // With a box that does not match, the item is not found and stays in place, as the next removal
  // shows.
  EXPECT_FALSE(tree.Remove(&boxes[0], &empty));
  EXPECT_TRUE(tree.Remove(&boxes[0]));
}

TEST(CRTree, FillsInPlaceOfWhatThereIs) {
  World world(40);
  world.Toggle(world.boxes[0]);
  // One entry, a full leaf, one more than a leaf holds, and nothing at all. Each round must drop
  // the items of the round before.
  for (const std::size_t count : {1, 32, 33, 0}) {
    std::vector<CRTree::Item> items;
    // The item with an empty box adds nothing to its node's box but must still be kept.
    for (std::size_t i = 0; i < count; ++i) items.push_back({i == 5 ? BBox() : world.boxes[i], &world.boxes[i]});
    world.tree.Fill(items);
    Items expected;
    for (const CRTree::Item& item : items) expected.insert(item.item);
    CheckTree(world.tree, expected);
  }
}

TEST(CRTree, WithoutCullingNoBoxIsTested) {
  struct Everything : TraverserContextBase {
    int visited = 0;
    // Answers 1 for 39 visits and 0 at the fortieth. With 60 boxes inside, the final count shows
    // that the traversal really ended there.
    std::int32_t VisitEntry(const CRTreeNode&, void*) override { return ++visited < 40 ? 1 : 0; }
  } context;
  World world(60);
  for (BBox& box : world.boxes) world.Toggle(box);
  EXPECT_TRUE(world.tree.Apply(context));
  // The context does not override the test of boxes, and with culling on no entry gets past it.
  EXPECT_EQ(context.visited, 0);
  world.tree.EnableCulling(false);
  EXPECT_FALSE(world.tree.Apply(context));
  EXPECT_EQ(context.visited, 40);
}

TEST(FrustumTraverserContext, TellsBoxesApart) {
  // The cube from -1 to 1.
  FrustumTraverserContext cube;
  for (const OlGeVector3d& axis : {OlGeVector3d::kXAxis, OlGeVector3d::kYAxis, OlGeVector3d::kZAxis}) {
    // Normals point to the inside: the plane through -1 looks along the axis, the one through 1
    // against it.
    EXPECT_TRUE(cube.AddPlane(OlGePoint3d() - axis, axis));
    EXPECT_TRUE(cube.AddPlane(OlGePoint3d() + axis, -axis));
  }
  // Six planes are the most a context takes.
  EXPECT_FALSE(cube.AddPlane({}, OlGeVector3d::kXAxis));

  const struct {
    const char* what;
    OlGePoint3d min, max;
    bool contains, intersects;
  } cases[] = {
      {"inside", {-0.5, -0.5, -0.5}, {0.5, 0.5, 0.5}, true, true},
      {"across a side", {0.5, -0.5, -0.5}, {3, 0.5, 0.5}, false, true},
      {"around", {-9, -9, -9}, {9, 9, 9}, false, true},
      {"a bar through", {-9, -0.1, -0.1}, {9, 0.1, 0.1}, false, true},
      {"beside", {2, -1, -1}, {3, 1, 1}, false, false},
  };
  for (const auto& c : cases) {
    const BBox box(c.min, c.max);
    EXPECT_EQ(cube.ContainsBox(box), c.contains) << c.what;
    EXPECT_EQ(cube.IntersectsBox(box), c.intersects) << c.what;
  }
  EXPECT_TRUE(cube.IntersectsSegment({-5, 0, 0}, {5, 0.5, 0}));
  // Passes the cube by: at x = -1 the segment is already at y = 4.
  EXPECT_FALSE(cube.IntersectsSegment({-5, 0, 0}, {0, 5, 0}));

  // A wedge whose quick test takes a box beside its edge.
  FrustumTraverserContext wedge;
  wedge.AddPlane({}, {1, 1, 0});
  wedge.AddPlane({}, {1, -1, 0});
  // Inside the wedge x is at least |y|, but here x is at most -1. Still, the corner at (-1, 2)
  // satisfies the first plane and the one at (-1, -2) the second, so testing the planes one by one
  // cannot rule the box out.
  const BBox besides({-3, -2, 0}, {-1, 2, 1});
  EXPECT_TRUE(wedge.AcceptBox(besides));
  EXPECT_FALSE(wedge.IntersectsBox(besides));
}
