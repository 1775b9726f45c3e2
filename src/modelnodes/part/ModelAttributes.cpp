#include "modelnodes/part/ModelAttributes.h"

#include "framework/core/Registry.h"
#include "modelnodes/part/PMxBodyNode.h"

KWTG_REGISTER_BOOL_ATTR(KWxCnstrSurfaceVisAttribute, TGxOccSpecAttribute)
KWTG_REGISTER_BOOL_ATTR(KWxGlobalWeldVisibilityAttribute, TGxAttribute)
KWTG_REGISTER_FIELDS(AMxNodeOverrideAttribute, TGxOccSpecAttribute, RSeField(&AMxNodeOverrideAttribute::m_node))

RSeRef<TGxSceneNode> AMxNodeOverrideAttribute::GetOverrideNode(bool surrogate) const {
  const auto* body = surrogate ? RSe::Cast<PMxBodyNode>(m_node.GetTarget()) : nullptr;
  return body && body->HasSurrogateNode() ? body->GetSurrogateNode() : m_node;
}
