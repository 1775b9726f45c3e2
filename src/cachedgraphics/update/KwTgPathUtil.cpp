/*
 * Walks the steps of a scene path in order and adds one entry to the occurrence path for each that
 * places a component; steps in between add nothing.
 */
#include "cachedgraphics/update/KwTgPathUtil.h"

#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "host/cachedgraphics/UFRxInstance.h"
#include "host/cachedgraphics/UFRxOccurrence.h"
#include "host/scene/nodes/TGxScenePath.h"
#include "modelnodes/assembly/AMxComponentInstanceNode.h"

#include <optional>

// Nothing for a node that places no component.
static std::optional<std::uint32_t> InstanceNodeId(const TGxSceneNode* node) {
  if (const auto* live = RSe::Cast<AMxComponentInstanceNode>(node)) return live->GetId();
  if (const auto* cached = RSe::Cast<AMxCachedGraphicsInstanceNode>(node)) return cached->GetId();
  return std::nullopt;
}

bool KwTgPathUtil::PathToPath(const TGxScenePath& path, RDxPassiveOccPath& out, bool useNodeIds) {
  for (const RSeRef<TGxSceneNode>& step : path) {
    const TGxSceneNode* node = step.GetTarget();
    // What earlier steps have appended stays in `out`, so after false it may hold the beginning of
    // a path.
    if (step.IsTargetUnresolved()) return false;
    const std::optional<std::uint32_t> id = InstanceNodeId(node);
    if (!id) continue;
    if (useNodeIds) {
      // An id of 0 is left out: nodes with the ids 4, 0 and 7 give the path 4, 7.
      if (*id) out.PushBack(*id);
    } else if (const UFRxInstance* instance = node->GetUFRxInstance()) {
      out.PushBack(instance->Id());
    }
  }
  return !out.InstanceIds().empty();
}

bool KwTgPathUtil::PathToPath(const TGxScenePath& path, UFRxActiveOccPath& out) {
  for (std::size_t i = 0; i < path.Size(); ++i) {
    if (!path[i].IsLoaded()) continue;
    const TGxSceneNode& node = *path[i].GetTarget();
    // Of three instancing steps in a row the first two are appended here; the third has no step
    // after it and can count only as an occurrence.
    UFRxInstance* instance = node.IsUFRxInstancing() && i + 1 < path.Size() ? node.GetUFRxInstance() : nullptr;
    if (instance) out.PushBack(instance);
    else if (node.IsUFRxOccurrencing() && node.GetUFRxOccurrence()) out = node.GetUFRxOccurrence()->ActiveOccPath();
  }
  return !out.IsEmpty();
}
