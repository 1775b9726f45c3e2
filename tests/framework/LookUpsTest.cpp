#include "app/model/Document.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/nodes/TGxInstanceNode.h"

#include <gtest/gtest.h>

namespace {

TEST(LookUps, FindChildrenByClassInBothDirections) {
  Document document;
  TGxGroupNode& root = *document.SceneRoot().GetTarget();
  std::vector<TGxGroupNode*> groups;
  for (int i = 0; i < 4; ++i) {
    root.AddChild(groups.emplace_back(RSe::New<TGxGroupNode>(document.Graphics())));
    root.AddChild(RSe::New<TGxInstanceNode>(document.Graphics()));
  }
  delete groups[0];  // still listed
  groups.erase(groups.begin());

  EXPECT_TRUE(std::ranges::equal(ChildrenOf<TGxGroupNode>(root), groups));
  std::ranges::reverse(groups);
  EXPECT_TRUE(std::ranges::equal(ChildrenOf<TGxGroupNode>(root) | std::views::reverse, groups));
  EXPECT_EQ(FindChild<TGxGroupNode>(root).GetTarget(), groups[2]);
  EXPECT_EQ(FindChild<TGxGroupNode>(root, [&](auto& child) { return &child != groups[2]; }).GetTarget(), groups[1]);
  EXPECT_FALSE(FindChild<TGxGroupNode>(*groups[0]).HasTarget());
}

TEST(LookUps, MakeAPrimitiveAttributeOnlyWhereThereIsNone) {
  const SmartPtr<TGxPrimAttrStack> stack = new TGxPrimAttrStack;
  constexpr std::int32_t type = TGxPrimitiveAttrType::ColorMaterial;
  const auto find = [&] { return FindOrPush<TGxColorMaterialPrimAttr>(*stack, type, GRxColor(1, 0, 0, 1), 1); };
  const SmartPtr<TGxColorMaterialPrimAttr> color = find();
  ASSERT_TRUE(color);
  EXPECT_EQ(find(), color);
  EXPECT_EQ(stack->Size(), 1);
  EXPECT_FALSE(FindOrPush<TGxVisibilityPrimAttr>(*stack, type, true, 1)) << "another class has the type";
}

}  // namespace
