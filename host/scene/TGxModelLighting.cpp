/*
 * Copies the source node's matrix; a target of another kind leaves the previous matrix.
 */
#include "host/scene/TGxModelLighting.h"

#include "host/runtime/RSeMetaType.h"
#include "host/scene/TGxSceneNode.h"

void TGxGroundPlane::Update() {
  if (auto* node = RSe::Cast<TGxSceneNode>(m_source.GetTarget())) m_matrix = node->Matrix(nullptr);
}
