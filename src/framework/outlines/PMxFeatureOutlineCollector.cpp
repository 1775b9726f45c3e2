/*
 * Keeps at most one outline for a node; the hook answers GetOutlineForNode and can use Find and
 * AddFeatureOutline to do so.
 */
#include "framework/outlines/PMxFeatureOutlineCollector.h"
#include "host/framework/model/ModelObjects.h"

KWTG_HOOK(PMxFeatureOutlineCollector, c_pExtra)

PMxFeatureOutline* PMxFeatureOutlineCollector::GetOutlineForNode(RSeRef<RDxNode> node) {
  return c_pExtra->GetOutlineForNode(this, node);
}

PMxFeatureOutline* PMxFeatureOutlineCollector::Find(RSeRef<RDxNode> node) const {
  const auto found = m_outlines.find(node);
  return found == m_outlines.end() ? nullptr : found->second.get();
}

bool PMxFeatureOutlineCollector::AddFeatureOutline(RSeRef<RDxNode> node, PMxFeatureOutline* outline) {
  // Tested before emplace, which may build the owning element even for a taken key and destroy it
  // again.
  if (!outline || m_outlines.contains(node)) return false;
  outline->SetOwner(this);
  m_outlines.emplace(node, outline);
  return true;
}
