/*
 * Registers the four work proxies and ties each newly constructed one to the display list of the
 * node that shows its model object. The node is found through the scene tag map, and without one
 * the proxy is left with no list item. Planes and axes get their display rebuilt first if their
 * box is not finite, while points and UCSs are taken as they are.
 */
#include "sketchnodes/work/WorkProxies.h"

#include "framework/core/Registry.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxSceneTagMap.h"
#include "sketchnodes/work/KWxUCSNode.h"
#include "sketchnodes/work/KWxWorkaxisNode.h"
#include "sketchnodes/work/KWxWorkplaneNode.h"
#include "sketchnodes/work/KWxWorkpointNode.h"

#define REGISTER_WORK_PROXY(T, storedFlags)                                                \
  RSE_REGISTER_ROW(T, TGxDLModelProxy, static constexpr std::uint32_t flags = storedFlags; \
                   static constexpr std::tuple fields{RSeField(&T::m_component), RSeField(&T::m_model)})

// The axis proxy alone keeps the Identity flag; the three rows below mask it out.
REGISTER_WORK_PROXY(KWxWorkaxisProxy, c_storedWithIdentity)
REGISTER_WORK_PROXY(KWxWorkplaneProxy, c_storedWithIdentity & ~RSeMetaType::Identity)
REGISTER_WORK_PROXY(KWxWorkpointProxy, c_storedWithIdentity & ~RSeMetaType::Identity)
REGISTER_WORK_PROXY(KWxUCSProxy, c_storedWithIdentity & ~RSeMetaType::Identity)

template <class Node>
static Node* NodeOf(const RSeRef<RSeIDed>& model) {
  // Null when there is no scene node for the model or it is of another class, so callers have to
  // check.
  return RSe::Cast<Node>(TGxSceneTagMap::Get().GetScene(model, typeid(Node)).GetTarget());
}

KWxWorkplaneProxy::KWxWorkplaneProxy(RSeRef<RDxComponent> component, RSeRef<RDxPlane> plane)
    : WorkProxy(component, plane) {
  auto* node = NodeOf<KWxWorkplaneNode>(plane);
  if (!node) return;
  // The rebuild comes before the list is fetched, so the proxy gets the list that the node holds
  // afterwards.
  if (!TGxDataUtil::IsBBoxFinite(node->BoundingBox(nullptr))) node->RebuildDisplay();
  SetDisplayListItem(node->GetDisplayList());
}

KWxWorkaxisProxy::KWxWorkaxisProxy(RSeRef<RDxComponent> component, RSeRef<RDxLine3> line) : WorkProxy(component, line) {
  auto* node = NodeOf<KWxWorkaxisNode>(line);
  // The list itself is asked for its box below, so it has to exist, whereas the plane asks its
  // node.
  if (!node || !node->GetDisplayList().HasTarget()) return;
  if (!TGxDataUtil::IsBBoxFinite(node->GetDisplayList()->BoundingBox())) node->RebuildDisplay();
  SetDisplayListItem(node->GetDisplayList());
}

KWxWorkpointProxy::KWxWorkpointProxy(RSeRef<RDxComponent> component, RSeRef<RDxPoint3> point)
    : WorkProxy(component, point) {
  if (auto* node = NodeOf<KWxWorkpointNode>(point)) SetDisplayListItem(node->GetDisplayList());
}

KWxUCSProxy::KWxUCSProxy(RSeRef<RDxComponent> component, RSeRef<RDxUCS> ucs) : WorkProxy(component, ucs) {
  if (auto* node = NodeOf<KWxUCSNode>(ucs)) SetDisplayListItem(node->GetDisplayList());
}
