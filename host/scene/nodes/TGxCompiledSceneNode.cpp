/*
 * Builds the node for one occurrence from what is handed in, with a retained counterpart if the
 * hook supplies one.
 */
#include "host/scene/nodes/TGxCompiledSceneNode.h"

#include "host/runtime/RSeRow.h"

#include <utility>

RSE_REGISTER_TRANSIENT(TGxCompiledSceneNode, TGxSceneNode)

std::function<std::shared_ptr<TGxRetainedSceneNode>()> TGxCompiledSceneNode::s_makeRetainedNode;

TGxCompiledSceneNode::TGxCompiledSceneNode(RSeRef<TGxSceneNode> node, SmartPtr<TGxAttributeStack> attributes,
                                           const OlGeMatrix3d& transform, const BBox& box, bool)
    : m_node(node), m_transform(transform), m_box(box) {
  SetAttributeStack(std::move(attributes));
  // Asked only here: a node made while the hook is empty stays without one.
  if (s_makeRetainedNode) m_retained = s_makeRetainedNode();
}
