#pragma once

#include "host/scene/nodes/TGxSceneContext.h"
#include "host/scene/nodes/TGxSceneNode.h"

// The context in which nodes prepare what they need for drawing. What a node says here holds for the occurrence at the
// end of the path, until that is compiled again.
//
// What it passes to SetCompiledAttribute is given back by the contexts of later calls. That may hold plain pointers to
// the attributes in force, to the nodes on the path and to watched nodes: when one of them changes or goes, the
// occurrence is compiled anew before any other use. Whatever else it names, it names by RSeRef.
class TGxCompileContext : public TGxSceneContext {
 public:
  using TGxSceneContext::TGxSceneContext;

  // The occurrence shows something of a node that is not below it: an override body, the live node behind a cached one.
  // It changes whenever that node changes or goes, and shares its levels of detail. Null is left out.
  void Watch(TGxSceneNode* node) {
    if (node) m_watched.push_back(node);
  }
  std::vector<RSeRef<TGxSceneNode>>& Watched() { return m_watched; }

  // Occurrences of one shape under the same attributes draw one render list, if it SuitsOtherPlaces. Null: the shape is
  // the node itself. Any address will do that stays the shape's own while the occurrence is unchanged.
  TGX_GET(const void*, Shape, nullptr)

 private:
  std::vector<RSeRef<TGxSceneNode>> m_watched;
};
