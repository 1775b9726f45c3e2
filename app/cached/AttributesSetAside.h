#pragma once

#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxSceneNode.h"

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

// While this lives, nodes do without some of their attributes. Nobody is told: views draw nothing meanwhile, and go on
// as before.
class AttributesSetAside {
 public:
  AttributesSetAside() = default;
  AttributesSetAside(const AttributesSetAside&) = delete;
  AttributesSetAside& operator=(const AttributesSetAside&) = delete;
  ~AttributesSetAside() {
    for (const auto& [stack, attributes] : m_stacks) Fill(*stack, attributes);
  }

  // All but those that the test keeps.
  template <class Test>
  void TakeFrom(const TGxSceneNode& node, Test isKept) {
    const SmartPtr<TGxAttributeStack> stack = node.GetAttributeStack();
    const auto test = [&](const Attribute& attribute) { return isKept(*attribute); };
    if (!stack || std::ranges::all_of(*stack, test)) return;
    std::vector<Attribute> all(stack->begin(), stack->end()), kept;
    std::ranges::copy_if(all, std::back_inserter(kept), test);
    Fill(*stack, kept);
    m_stacks.emplace_back(stack, std::move(all));
  }

 private:
  using Attribute = TGxAttributeStack::Attribute;

  static void Fill(TGxAttributeStack& stack, const std::vector<Attribute>& attributes) {
    stack.Clear();
    for (const Attribute& attribute : attributes) stack.Push(attribute);
  }

  std::vector<std::pair<SmartPtr<TGxAttributeStack>, std::vector<Attribute>>> m_stacks;
};
