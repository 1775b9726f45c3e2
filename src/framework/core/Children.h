#pragma once

#include "host/runtime/RSeMetaType.h"
#include "host/scene/nodes/TGxGroupNode.h"

#include <ranges>
#include <utility>
#include <vector>

// The group's children of class T, in order; `| std::views::reverse` for the other way round. Whoever adds or removes
// children meanwhile walks a copy.
//
//   for (KWxGlyphNode* glyph : ChildrenOf<KWxGlyphNode>(group)) ...
template <class T>
auto ChildrenOf(const TGxGroupNode& group) {
  return group.GetChildren() |
         std::views::transform([](const RSeRef<TGxSceneNode>& child) { return RSe::Cast<T>(child.GetTarget()); }) |
         std::views::filter([](const T* child) { return child != nullptr; });
}

// The first child of class T, or the first that passes the test; empty without one.
template <class T, class Test>
RSeRef<T> FindChild(const TGxGroupNode& group, Test test) {
  for (T* child : ChildrenOf<T>(group))
    if (test(*child)) return child;
  return {};
}
template <class T>
RSeRef<T> FindChild(const TGxGroupNode& group) {
  return FindChild<T>(group, [](const T&) { return true; });
}

// A copy of the group's children in reverse, for whoever removes some on the way.
inline std::vector<RSeRef<TGxSceneNode>> LastToFirst(const TGxGroupNode& group) {
  return {group.GetChildren().rbegin(), group.GetChildren().rend()};
}
