/*
 * Takes the plane's matrix from its source node; without one, it stays.
 */
#include "host/scene/nodes/TGxModelLighting.h"

#include "host/runtime/RSeMetaType.h"
#include "host/scene/nodes/TGxSceneNode.h"

void TGxGroundPlane::Update() {
  if (auto* node = RSe::Cast<TGxSceneNode>(m_source.GetTarget())) m_matrix = node->Matrix(nullptr);
}
