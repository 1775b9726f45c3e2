/*
 * Shows another node at a further place, under a matrix of its own. Visits and boxes pass through
 * to the instanced node. Each instance also holds a Use, which counts it on that node while it is
 * loaded; a deep Destroy goes by this count to decide whether the node goes too. The count is not
 * stored, so it is built anew after loading and cloning.
 */
#include "host/scene/nodes/TGxInstanceNode.h"

#include "host/runtime/RSeRow.h"
#include "host/runtime/RSeSegment.h"
#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/view/TGxXMLContext.h"

template <>
struct RSeRow<TGxInstanceNode> {
  using Parent = TGxSceneNode;
  static constexpr UTxLiteralStr name = u"TGxInstanceNode";
  static constexpr std::tuple fields{RSeField(&TGxInstanceNode::m_matrix),
                                     RSeField(&TGxInstanceNode::m_node).Followed()};
  static constexpr auto FixPtrs = &TGxInstanceNode::FixPtrs;
  static constexpr auto PostClone = &TGxInstanceNode::PostClone;
};
RSE_REGISTER(TGxInstanceNode)

TGxInstanceNode::Use::Use(const RSeRef<TGxSceneNode>& node) : m_node(node.IsLoaded() ? node : nullptr) {
  // Only a loaded node is counted. The Use holds null otherwise, so its destructor cannot take
  // back a count it never gave.
  if (m_node.IsLoaded()) ++m_node->m_instances;
}

TGxInstanceNode::Use::~Use() {
  if (m_node.IsLoaded()) --m_node->m_instances;
}

void TGxInstanceNode::SetInstancedNode(RSeRef<TGxSceneNode> node) {
  m_node = node;
  // The new Use is built before the old one is given up: setting the same node again takes its
  // count from 1 to 2 and back.
  m_use = Use(node);
  NotifyChanges(Structure);
}

void TGxInstanceNode::Accept(TGxVisitor* visitor) {
  const TGxVisitedNode visited(visitor->Context(), this);
  if (visitor->Takes(*this)) visitor->Visit(RSeRef<TGxInstanceNode>(this));
  // The visitor may take the instance and still decline to go below it.
  if (visitor->GoesBelow()) visitor->VisitBelow(m_node);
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
  if (deep && OwnsInstancedNode()) m_node->Destroy(true);
  else if (deep && m_node.IsLoaded()) m_node->m_isShared = true;
  TGxSceneNode::Destroy(deep);
}

bool TGxInstanceNode::OwnsInstancedNode() {
  if (!m_node.IsLoaded()) return false;
  // A node that was not loaded when the Use was made has not been counted for this instance, and
  // the comparison with 1 below would fail.
  m_use = Use(m_node);  // it may have been loaded since
  const TGxSceneNode& node = *m_node.GetTarget();
  // Owned means that no other instance counts, none was there before, the node has no parent, and
  // it lives in the same database.
  return node.m_instances == 1 && !node.m_isShared && !node.GetParent().HasTarget() &&
         RSe::DatabaseOf(&node) == RSe::DatabaseOf(this);
}

// Goes by the loaded uses alone; the shared mark plays no part.
bool TGxInstanceNode::SharesInstancedNode() const { return m_node.IsLoaded() && m_node->m_instances > 1; }

void TGxInstanceNode::RealizeNode(TGxRealizationContext* context) { RealizeWithoutList(context); }

void TGxInstanceNode::AddToXML(TGxXMLContext* context) const {
  context->Level(u"node", u"TGxInstanceNode", [&] { TGxSceneNode::AddToXML(context); });
}

void TGxInstanceNode::FixPtrs(RSeMetaContext&) { m_use = Use(m_node); }

UTxResult TGxInstanceNode::PostClone(TGxInstanceNode*, RSeCloneCommander*) {
  m_use = Use(m_node);
  return {};
}
