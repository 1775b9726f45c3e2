/*
 * Checks how scene paths compare, shorten and cope with a node that dies, and how an attribute
 * stack chooses among its entries and unwinds its marks. The path tests share a fixture whose five
 * nodes are spelled as letters, so that expected paths read as text. The stack tests fill stacks
 * of their own and look the attributes up again by class, by kind or by the mark they were pushed
 * behind.
 */
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSceneNode.h"

#include <gtest/gtest.h>

#include <array>

namespace {

class ScenePathTest : public testing::Test {
 protected:
  std::array<TGxSceneNode, 5> nodes;

  // Each letter from a names a node.
  TGxScenePath Path(const char* letters) {
    TGxScenePath path;
    // The letter minus 'a' is the index into nodes, so just a to e are valid. The empty string
    // gives an empty path.
    for (; *letters; ++letters) path.Push(&nodes[*letters - 'a']);
    return path;
  }
};

TEST_F(ScenePathTest, PathsCompareFromTheRootAndFromTheEnd) {
  // Roots agree when the shorter path begins the longer one, tails when it ends it: "ab" begins
  // "abc" but does not end it. The empty path agrees at the root, yet has no tail in common even
  // with another empty path.
  const struct {
    const char *one, *other;
    bool sameRoot, sameTail;
  } cases[] = {
      {"abc", "abc", true, true},   {"ab", "abc", true, false}, {"bc", "abc", false, true},
      {"abd", "abc", false, false}, {"", "abc", true, false},   {"", "", true, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.one) + " and " + c.other);
    const TGxScenePath one = Path(c.one), other = Path(c.other);
    EXPECT_EQ(one.HasSameRootPath(other), c.sameRoot);
    // Both comparisons have to be symmetric, so each pair is asked in both directions.
    EXPECT_EQ(other.HasSameRootPath(one), c.sameRoot);
    EXPECT_EQ(one.HasSameTailPath(other), c.sameTail);
    EXPECT_EQ(other.HasSameTailPath(one), c.sameTail);
  }
}

TEST_F(ScenePathTest, APathIsMadeRelativeOnlyToANodeOnIt) {
  TGxScenePath path = Path("abcd");
  // Everything up to and including b goes, which leaves cd.
  EXPECT_TRUE(path.MakeRelativeTo(&nodes[1]));
  EXPECT_EQ(path, Path("cd"));
  // The first call has taken a off the path, so this one fails and must leave the path untouched.
  EXPECT_FALSE(path.MakeRelativeTo(&nodes[0]));
  EXPECT_EQ(path, Path("cd"));
  // Source and destination are the same object here, so the path grows while it is being read.
  path.Append(path);
  EXPECT_EQ(path, Path("cdcd"));
}

TEST_F(ScenePathTest, AnAttributeForgetsAPendingPathWhoseNodeDied) {
  TGxSceneVisibilityAttr attribute(true);
  attribute.PersistentPath().LocalPath() = Path("a");
  auto* mortal = new TGxSceneNode;
  TGxScenePath pending = Path("b");
  pending.Push(mortal);
  attribute.SetPendingPath(pending);
  EXPECT_EQ(*attribute.GetOccurrencePath(), pending);
  EXPECT_FALSE(attribute.HasBadPendingPathTarget());
  // The pending path came first while its node lived. Once the node is gone, the attribute falls
  // back to its local path and reports the loss.
  delete mortal;
  EXPECT_EQ(*attribute.GetOccurrencePath(), Path("a"));
  EXPECT_TRUE(attribute.HasBadPendingPathTarget());
}

TEST(AttributeStackTest, TheHighestPriorityWinsAndTheLastAmongEquals) {
  class SpecialVisibility : public TGxSceneVisibilityAttr {
   public:
    using TGxSceneVisibilityAttr::TGxSceneVisibilityAttr;
  };
  const auto add = [](TGxAttributeStack& stack, TGxAttribute* attribute, std::int32_t priority) {
    attribute->SetPriority(priority);
    stack.Push(attribute);
    return attribute;
  };
  TGxAttributeStack stack;
  EXPECT_FALSE(stack.Find(typeid(TGxSceneVisibilityAttr)));
  add(stack, new TGxSceneVisibilityAttr(true), 1);
  TGxAttribute* last = add(stack, new TGxSceneVisibilityAttr(true), 1);
  add(stack, new TGxSceneVisibilityAttr(true), 0);
  TGxAttribute* special = add(stack, new SpecialVisibility(false), 2);

  // This lookup goes by the exact class. The derived attribute has priority 2 but does not match,
  // so the later of the two with priority 1 wins.
  EXPECT_EQ(stack.Find(typeid(TGxSceneVisibilityAttr)).get(), last);
  // This lookup accepts derived classes too, and there priority 2 wins.
  EXPECT_EQ(stack.FindVisibilityAttr().get(), special);
  EXPECT_FALSE(stack.FindSelectabilityAttr());

  std::vector<SmartPtr<TGxAttribute>> all;
  EXPECT_TRUE(stack.FindAll(typeid(TGxSceneVisibilityAttr), all));
  EXPECT_EQ(all.size(), 3u);
  EXPECT_EQ(all[1].get(), last);
}

TEST(AttributeStackTest, MarksNestAndSurviveRemovals) {
  TGxAttributeStack stack;
  SmartPtr<TGxAttribute> own = new TGxSceneVisibilityAttr;
  stack.Push(own);
  stack.Push(new TGxVisualStyleAttr);
  stack.Mark();
  stack.Push(new TGxVisualStyleAttr);
  stack.Mark();
  stack.Push(new TGxVisualStyleAttr);
  // The attribute lies below both marks, so they must move down with it: from 2 and 3 entries to 1
  // and 2. The last call finds no mark left and removes nothing.
  stack.Remove(own.get());
  EXPECT_EQ(stack.Size(), 3u);
  stack.PopToMark();
  EXPECT_EQ(stack.Size(), 2u);
  stack.PopToMark();
  EXPECT_EQ(stack.Size(), 1u);
  stack.PopToMark();
  EXPECT_EQ(stack.Size(), 1u);
}

}  // namespace
