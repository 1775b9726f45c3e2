#pragma once

#include "annotations/spatial/KWx3DAnnotationNode.h"
#include "framework/core/Children.h"

// Fills the lists of 3D annotations that are out of date. Due before saving and cloning, which take them all for valid.
inline void PopulateAnnotationsBelow(const TGxGroupNode& group) {
  for (TGxGroupNode* child : ChildrenOf<TGxGroupNode>(group)) {
    auto* annotation = RSe::Cast<KWx3DAnnotationNode>(child);
    if (annotation && !annotation->IsDisplayListValid()) annotation->PopulateDL();
    PopulateAnnotationsBelow(*child);
  }
}
