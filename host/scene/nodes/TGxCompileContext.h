#pragma once

#include "host/scene/nodes/TGxSceneContext.h"

// The context in which nodes prepare what they need for drawing. What a node passes to SetCompiledAttribute is kept for
// the occurrence at the end of the path and given back by the contexts of later calls. It may hold plain pointers to
// attributes and nodes: whatever changes is compiled anew before any other use.
class TGxCompileContext : public TGxSceneContext {
 public:
  using TGxSceneContext::TGxSceneContext;
};
