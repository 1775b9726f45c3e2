#include "host/scene/nodes/TGxVisitor.h"

#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxInstanceNode.h"

void TGxVisitor::Visit(RSeRef<TGxInstanceNode> node) { Visit(RSeRef<TGxSceneNode>(node)); }
void TGxVisitor::Visit(RSeRef<TGxGroupNode> node) { Visit(RSeRef<TGxSceneNode>(node)); }

void TGxRenderVisitor::Visit(RSeRef<TGxSceneNode> node) {
  if (!m_context->IsNodeHidden() && node->IsVisible(m_context)) node->Render(m_context);
}

void TGxBoundsVisitor::Visit(RSeRef<TGxSceneNode> node) {
  if (!m_context.IsNodeHidden() && node->IsVisible(&m_context)) m_bounds.Extend(node->BoundingBox(&m_context));
}
