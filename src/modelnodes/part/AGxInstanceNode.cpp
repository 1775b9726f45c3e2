/*
 * Sets up a node that places a group in a part's scene, and answers questions about the multi-body
 * nodes in that group. The answers are looked up at each call, from the target of the instanced
 * reference through the group's children, so nothing has to be kept in step here when children
 * come or go. A target that is not a group gives an empty answer.
 */
#include "modelnodes/part/AGxInstanceNode.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Children.h"
#include "framework/core/Registry.h"
#include "host/framework/model/PartObjects.h"
#include "modelnodes/part/AGxMultiBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

template <>
struct RSeRow<AGxInstanceNode> {
  using T = AGxInstanceNode;
  using Parent = TGxInstanceNode;
  static constexpr UTxLiteralStr name = u"AGxInstanceNode";
  static constexpr std::tuple fields{RSeField(&T::m_partNode), RSeField(&T::m_collector)};
  static constexpr auto PostRestore = &T::InitializeRestored;
};
RSE_REGISTER(AGxInstanceNode)
KWTG_HOOK(AGxInstanceNode, c_pExtra)

AGxInstanceNode::AGxInstanceNode(RSeRef<PMxPartNode> part, RSeRef<TGxSceneNode> group, RSeRef<EExCollector> collector)
    : Observing(group), m_partNode(part), m_collector(collector) {
  KWxUserVisibilityAttr::Show(*PushAttr<AGxVisibilityAttr>(*this), false);
  SetSceneFlag(c_isVisible | c_alwaysSet, true);
  Initialize(collector);
}

AGxInstanceNode::~AGxInstanceNode() { Terminate(); }

RSeRef<AGxMultiBodyNode> AGxInstanceNode::GetMultiBodyNode() const {
  const auto* group = RSe::Cast<TGxGroupNode>(InstancedNode().GetTarget());
  return group ? FindChild<AGxMultiBodyNode>(*group) : RSeRef<AGxMultiBodyNode>();
}

void AGxInstanceNode::GetMultiBodyNodes(std::vector<RSeRef<AGxMultiBodyNode>>& nodes) const {
  // Emptied before the cast, so that a target that is not a group leaves no earlier nodes behind.
  nodes.clear();
  if (const auto* group = RSe::Cast<TGxGroupNode>(InstancedNode().GetTarget()))
    for (AGxMultiBodyNode* node : ChildrenOf<AGxMultiBodyNode>(*group)) nodes.push_back(node);
}

void AGxInstanceNode::GetCollectors(std::vector<RSeRef<EExCollector>>& collectors) const {
  collectors.clear();
  std::vector<RSeRef<AGxMultiBodyNode>> nodes;
  GetMultiBodyNodes(nodes);
  // Nodes whose collector has no target are left out, so positions here need not match those from
  // GetMultiBodyNodes.
  for (const RSeRef<AGxMultiBodyNode>& node : nodes)
    if (node->GetCollector().HasTarget()) collectors.push_back(node->GetCollector());
}
