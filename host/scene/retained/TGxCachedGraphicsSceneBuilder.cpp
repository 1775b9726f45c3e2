/*
 * Makes preview nodes in the transient segment and keeps a reference to each, so that all can be
 * destroyed together, at the latest with the builder.
 */
#include "host/scene/retained/TGxCachedGraphicsSceneBuilder.h"

#include "host/runtime/RSeNew.h"
#include "host/runtime/RSeSegment.h"
#include "host/scene/retained/TGxCachedGraphicsPreviewSceneNode.h"

#include <utility>

TGxCachedGraphicsSceneBuilder::~TGxCachedGraphicsSceneBuilder() {
  TGxCachedGraphicsSceneBuilder::ClearPreviewNodesIfNecessary();
}

RSeRef<TGxCachedGraphicsPreviewSceneNode> TGxCachedGraphicsSceneBuilder::MakeNewPreviewSceneNode() {
  auto* preview = RSe::New<TGxCachedGraphicsPreviewSceneNode>(RSe::TransientSegment());
  m_previews.emplace_back(preview);
  return preview;
}

bool TGxCachedGraphicsSceneBuilder::ClearPreviewNodesIfNecessary() {
  bool hasCleared = false;
  // The member is emptied before the first Destroy. References whose node is already gone are
  // passed over and do not count as cleared.
  for (const RSeRef<TGxSceneNode>& preview : std::exchange(m_previews, {})) {
    if (!preview.GetTarget()) continue;
    preview->Destroy(false);
    hasCleared = true;
  }
  return hasCleared;
}
