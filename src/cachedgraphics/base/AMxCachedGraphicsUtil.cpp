/*
 * Finds a group's child by node id; the cast yields null for other kinds of node, which gives an
 * empty result.
 */
#include "cachedgraphics/base/AMxCachedGraphicsUtil.h"

#include "host/runtime/RSeMetaType.h"
#include "host/scene/nodes/TGxGroupNode.h"

RSeRef<TGxSceneNode> AMxCachedGraphicsUtil::GetSubNode(RSeRef<TGxSceneNode> node, std::int32_t id) {
  const auto* group = RSe::Cast<TGxGroupNode>(node.GetTarget());
  return group ? group->FindChildNode(static_cast<std::uint32_t>(id), TGxSceneNode::Plain) : nullptr;
}
