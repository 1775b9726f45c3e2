#include "host/scene/nodes/TGxInstanceNode.h"

#include "host/runtime/RSeRow.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/view/TGxXMLContext.h"

template <>
struct RSeRow<TGxInstanceNode> {
  using Parent = TGxSceneNode;
  static constexpr UTxLiteralStr name = u"TGxInstanceNode";
  static constexpr std::tuple fields{RSeField(&TGxInstanceNode::m_matrix),
                                     RSeField(&TGxInstanceNode::m_node).Followed()};
};
RSE_REGISTER(TGxInstanceNode)

void TGxInstanceNode::SetInstancedNode(RSeRef<TGxSceneNode> node) {
  m_node = node;
  NotifyChanges(Structure);
}

void TGxInstanceNode::Accept(TGxVisitor* visitor) {
  const TGxVisitedNode visited(visitor->Context(), this);
  if (PassesVisitFilter(visitor->VisitFilter())) visitor->Visit(RSeRef<TGxInstanceNode>(this));
  if (TGxSceneNode* node = m_node.GetTarget()) node->Accept(visitor);
}

// Sketches ask their children without pushing them.
BBox TGxInstanceNode::BoundingBox(TGxSceneContext* context) {
  const TGxVisitedNode placed(context && context->Path().Top().GetTarget() != this ? context : nullptr, this);
  return BoxBelow(m_node, context, &TGxSceneNode::BoundingBox);
}

BBox TGxInstanceNode::NetBoundingBox(TGxSceneContext* context) {
  return BoxBelow(m_node, context, &TGxSceneNode::NetBoundingBox);
}

void TGxInstanceNode::Destroy(bool deep) {
  if (TGxSceneNode* node = deep ? m_node.GetTarget() : nullptr) node->Destroy(true);
  TGxSceneNode::Destroy(deep);
}

void TGxInstanceNode::RealizeNode(TGxRealizationContext* context) { RealizeWithoutList(context); }

void TGxInstanceNode::AddToXML(TGxXMLContext* context) const {
  context->Level(u"node", u"TGxInstanceNode", [&] { TGxSceneNode::AddToXML(context); });
}
