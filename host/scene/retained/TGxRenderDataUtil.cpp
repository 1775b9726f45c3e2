/*
 * Finds a document's bridge through a replaceable function, and a scene's occurrence tree through
 * its root node.
 */
#include "host/scene/retained/TGxRenderDataUtil.h"

#include "host/scene/nodes/TGxSceneNode.h"

std::function<TGxSpatialDBBridge*(IFxDocument&)> TGxRenderDataUtil::s_bridgeOf;

TGxSpatialDBBridge* TGxRenderDataUtil::GetSpatialDBBridge(IFxDocument* document) {
  // Tested first, since calling an empty std::function throws.
  return document && s_bridgeOf ? s_bridgeOf(*document) : nullptr;
}

RSeRef<TGxOccurrenceTree> TGxRenderDataUtil::GetOccurrenceTree(TGxGraphicsContext*, RSeRef<TGxSceneNode> root, bool,
                                                               bool) {
  return root.GetTarget() ? root->GetOccurrenceTree() : RSeRef<TGxOccurrenceTree>();
}
