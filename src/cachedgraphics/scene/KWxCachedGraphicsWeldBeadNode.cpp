/*
 * Refreshes a weld bead node by passing it to the shared scene updater, together with the
 * component and path of the instance that shows it.
 */
#include "cachedgraphics/scene/KWxCachedGraphicsWeldBeadNode.h"

#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/CachedSceneUpdater.h"
#include "framework/core/Registry.h"
#include "host/cachedgraphics/UFRxInstance.h"

RSE_REGISTER_TRANSIENT(KWxCachedGraphicsWeldBeadNode, AMxCachedGraphicsComponentNode)

bool KWxCachedGraphicsWeldBeadNode::Update(bool full) {
  const auto* node = RSe::Cast<KWxCachedGraphicsWeldBeadInstanceNode>(CachedInstance());
  const UFRxInstance* instance = node ? node->GetUFRxInstance() : nullptr;
  // Without a weld bead instance, its UFRx instance or a referenced component there is nothing to
  // update from, and a bound Export state rules an update out.
  if (!instance || instance->HasBoundState(UFRx::Export) || !instance->RefdComponent()) return false;
  return CachedSceneUpdater::Get().UpdateWeld({this, instance->RefdComponent(), node->PassivePath(), full});
}
