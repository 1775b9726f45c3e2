#pragma once

#include "host/geometry/BBox.h"
#include "host/scene/nodes/TGxDisplayListNode.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"

// What emblems and the tables that are none have in common.

// Draws the node as a plain display-list node does, between the front and that depth.
inline void RenderInFront(TGxDisplayListNode& node, TGxRenderContext& context, float farthest) {
  GRxDrawTarget* target = context.GraphicsContext()->GetDrawTarget();
  const GRxPushedState state(target, GRxState::DepthRange);
  target->SetDepthRange(0, farthest);
  node.TGxDisplayListNode::Render(&context);
}

// The origin stands for an empty box.
inline BBox BoxOnSheet(BBox box, bool keepsDepth = false) {
  if (box.IsEmpty()) box.min = box.max = {};
  if (!keepsDepth) box.min.z = box.max.z = 0;
  return {box.min, box.max};
}
