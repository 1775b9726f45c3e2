/*
 * Keeps the placement of catalog nodes and a feature's drawing switch as registered fields;
 * setters store the value before they notify, with Transform for a matrix and Rebuild for the
 * switch, and a feature switched off skips its display list.
 */
#include "modelnodes/part/CatalogNodes.h"

#include "framework/core/Registry.h"

RSE_REGISTER_FIELDS(PMxCatalogFeatureNode, TGxDisplayListNode, RSeField(&Self::m_matrix), RSeField(&Self::m_renders))
RSE_REGISTER_FIELDS(PMxCatalogIntermediateNode, TGxGroupNode, RSeField(&Self::m_matrix),
                    RSeField(&Self::m_computedOffset))

void PMxCatalogFeatureNode::SetMatrix(const OlGeMatrix3d& matrix) {
  m_matrix = matrix;
  NotifyChanges(Transform);
}

void PMxCatalogFeatureNode::EnableRender(bool enable) {
  m_renders = enable;
  NotifyChanges(Rebuild);
}

void PMxCatalogFeatureNode::Render(TGxRenderContext* context) {
  if (m_renders) TGxDisplayListNode::Render(context);
}

void PMxCatalogIntermediateNode::SetMatrix(const OlGeMatrix3d& matrix) {
  m_matrix = matrix;
  NotifyChanges(Transform);
}
