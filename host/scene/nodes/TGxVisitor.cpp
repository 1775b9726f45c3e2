/*
 * Sends visits of instances and groups on to the general one, walks children, and has the render
 * and bounds visitors act only on nodes their context shows.
 */
#include "host/scene/nodes/TGxVisitor.h"

#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxInstanceNode.h"

void TGxVisitor::Visit(RSeRef<TGxInstanceNode> node) { Visit(RSeRef<TGxSceneNode>(node)); }
void TGxVisitor::Visit(RSeRef<TGxGroupNode> node) { Visit(RSeRef<TGxSceneNode>(node)); }

bool TGxVisitor::Takes(TGxSceneNode& node) const { return !m_filter || node.PassesVisitFilter(m_filter); }

void TGxVisitor::VisitBelow(const RSeRef<TGxSceneNode>& node) {
  if (TGxSceneNode* target = node.GetTarget()) target->Accept(this);
}

void TGxVisitor::VisitAllBelow(const std::vector<RSeRef<TGxSceneNode>>& children) {
  if (children.empty() || !GoesBelow()) return;
  // One vector serves as a stack for nested groups. With 2 children of an outer group in it and 3
  // here, this call walks positions 2 to 4; deeper calls append behind them and cut back to their
  // own start.
  const std::size_t first = m_children.size(), end = first + children.size();
  m_children.insert(m_children.end(), children.begin(), children.end());
  for (std::size_t i = first; i < end; ++i) {
    const RSeRef<TGxSceneNode> child = m_children[i];  // the visit makes the vector grow
    VisitBelow(child);
  }
  m_children.resize(first);
}

void TGxRenderVisitor::Visit(RSeRef<TGxSceneNode> node) {
  if (m_context->IsNodeShown()) node->Render(m_context);
}

void TGxBoundsVisitor::Visit(RSeRef<TGxSceneNode> node) {
  if (m_context.IsNodeShown()) m_bounds.Extend(node->BoundingBox(&m_context));
}
