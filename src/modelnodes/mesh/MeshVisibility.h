#pragma once

#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"

// The attribute by which a mesh node is shown and hidden; made where the node has none.
inline SmartPtr<TGxSceneVisibilityAttr> VisibilityAttrOf(TGxSceneNode& node) {
  const SmartPtr<TGxAttributeStack> stack = node.GetAttributeStack();
  if (SmartPtr<TGxSceneVisibilityAttr> found = stack ? stack->FindVisibilityAttr() : nullptr) return found;
  return PushAttr<KWxUserVisibilityAttr>(node, TGxAttributePriority(0), true);
}
