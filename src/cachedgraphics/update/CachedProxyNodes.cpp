/*
 * Builds and runs the transient nodes that stand in a cached component for a live scene node. The
 * static builders find the cached component of an occurrence, pick a class from a table by the
 * type number, and add the new proxy to that component. From then on the proxy keeps a reference
 * to the live node and passes drawing, picking and matrix requests on to it, doing nothing or
 * giving identity once the reference is empty. Events of the live node come back through OnEvent,
 * which redraws the proxy or ends it. Proxies for groups differ in that a visitor is led into the
 * live group itself.
 */
#include "cachedgraphics/update/CachedProxyNodes.h"

#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/KWxCachedGraphicsComponentNode.h"
#include "cachedgraphics/scene/KwTgCachedGraphicsUtil.h"
#include "cachedgraphics/update/KwTgPathUtil.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Registry.h"
#include "host/scene/nodes/TGxCustomGraphicsNodes.h"
#include "host/scene/nodes/TGxDisplayListNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxVisitor.h"

// CachedGroupProxyNode has no registration of its own, so the three classes derived from it name
// KWxCachedGraphicsProxyNode as their base here.
RSE_REGISTER_TRANSIENT(KWxCachedGraphicsProxyNode, TGxCachedGraphicsSceneNode)
RSE_REGISTER_TRANSIENT(KWxCachedGraphicsDisplayListProxyNode, KWxCachedGraphicsProxyNode)
RSE_REGISTER_TRANSIENT(KWxCachedGraphicsWorkplaneProxyNode, KWxCachedGraphicsDisplayListProxyNode)
RSE_REGISTER_TRANSIENT(KWxCachedGraphicsWorkaxisProxyNode, KWxCachedGraphicsDisplayListProxyNode)
RSE_REGISTER_TRANSIENT(KWxCachedGraphicsWorkpointProxyNode, KWxCachedGraphicsDisplayListProxyNode)
RSE_REGISTER_TRANSIENT(KWxCachedGraphicsSketchProxyNode, KWxCachedGraphicsDisplayListProxyNode)
RSE_REGISTER_TRANSIENT(KWxCachedGraphicsSketch3dProxyNode, KWxCachedGraphicsDisplayListProxyNode)
RSE_REGISTER_TRANSIENT(KWxCachedGraphicsPointCloudProxyNode, KWxCachedGraphicsProxyNode)
RSE_REGISTER_TRANSIENT(KWxCachedGraphicsClientFeatureProxyNode, KWxCachedGraphicsProxyNode)
RSE_REGISTER_TRANSIENT(KWxCachedGraphicsCollectionProxyNode, KWxCachedGraphicsProxyNode)
RSE_REGISTER_TRANSIENT(KWxCachedGraphicsGroupProxyNode, KWxCachedGraphicsProxyNode)

namespace {

using Proxy = KWxCachedGraphicsProxyNode;

constexpr RSeEventSet c_changesOrGoes = 0x4800;  // after it has changed, and before it goes

template <class T>
Proxy* Make(RSeRef<TGxSceneNode> live) {
  return RSe::New<T>(RSe::TransientSegment(), live);
}

// In the order of the types.
constexpr Proxy* (*c_makers[])(RSeRef<TGxSceneNode>) = {
    Make<KWxCachedGraphicsWorkplaneProxyNode>,     Make<KWxCachedGraphicsWorkaxisProxyNode>,
    Make<KWxCachedGraphicsWorkpointProxyNode>,     Make<KWxCachedGraphicsSketchProxyNode>,
    Make<KWxCachedGraphicsSketch3dProxyNode>,      Make<KWxCachedGraphicsPointCloudProxyNode>,
    Make<KWxCachedGraphicsClientFeatureProxyNode>, Make<KWxCachedGraphicsCollectionProxyNode>,
    Make<KWxCachedGraphicsGroupProxyNode>,
};

// The live node's may be of any class; the proxy's is the plain one.
void CopySelectabilityAttribute(Proxy& proxy, const TGxSceneNode& live) {
  // A live node without an attribute stack counts as one without the attribute, so the proxy then
  // loses its own.
  const SmartPtr<TGxSceneSelectabilityAttr> source =
      live.Attributes() ? live.Attributes()->FindSelectabilityAttr() : nullptr;
  const SmartPtr<TGxSceneSelectabilityAttr> own = FindAttr<TGxSceneSelectabilityAttr>(proxy);
  if (!source) {
    proxy.DetachAttribute(own);
  } else if (own) {
    own->SetSelectability(source->IsSelectable());
    own->SetPriority(source->GetPriority());
    proxy.NotifyAttributeChanged(*own);
  } else {
    PushAttr<TGxSceneSelectabilityAttr>(proxy, source->IsSelectable());
  }
}

}  // namespace

// An empty live reference is accepted: the proxy then has an empty attribute stack and observes
// nothing.
KWxCachedGraphicsProxyNode::KWxCachedGraphicsProxyNode(RSeRef<TGxSceneNode> live, ENodeType type) : m_type(type) {
  SetFullGfxNode(live);
  // Must follow SetFullGfxNode, since it reads the live node back from there.
  SetAttributes();
  if (live.HasTarget()) RSeNotifier::NotifyOnEventTo(live, c_changesOrGoes, this, RSeNotifier::AtOnce);
}

// Takes the proxy out of its component just when SetParent was called; otherwise m_parent is empty
// and nothing is removed here.
KWxCachedGraphicsProxyNode::~KWxCachedGraphicsProxyNode() {
  if (m_parent.HasTarget()) m_parent->RemoveChild(this);
}

// The stack is the proxy's own but holds the same attribute objects as the live node's. An
// attribute that the live node gets later is therefore not in it.
void KWxCachedGraphicsProxyNode::SetAttributes() {
  const SmartPtr<TGxAttributeStack> stack = RSe::New<TGxAttributeStack>(this);
  if (const TGxSceneNode* live = GetFullGfxNode().GetTarget(); live && live->Attributes())
    for (const SmartPtr<TGxAttribute>& attribute : *live->Attributes()) stack->Push(attribute);
  SetAttributeStack(stack);
}

// --- Making them -----------------------------------------------------------------------------------------------------

RSeRef<Proxy> KWxCachedGraphicsProxyNode::BuildProxyNode(RSeRef<TGxSceneNode> live, ENodeType type) {
  // Guards the table lookup below, which has no check of its own: types 0 to 8 have a maker, while
  // -1 or 9 gives an empty reference.
  if (type < WorkplaneProxy || type > GroupProxy) return {};
  // A caller may ask for a client feature without knowing that the node is a collection. Type 6
  // then becomes 7, which changes both the class made and what Type() returns.
  if (type == ClientFeatureProxy && RSe::Cast<TGxClientGraphicsCollectionNode>(live.GetTarget()))
    type = CollectionProxy;

  Proxy* proxy = c_makers[type](live);
  // The test for a target is needed because the helper takes the live node by reference.
  if ((type == ClientFeatureProxy || type == CollectionProxy) && live.GetTarget())
    CopySelectabilityAttribute(*proxy, *live.GetTarget());
  return proxy;
}

RSeRef<Proxy> KWxCachedGraphicsProxyNode::BuildCachedGraphicsProxyNode(RSeRef<TGxSceneNode> live, TGxScenePath& path,
                                                                       ENodeType type) {
  // This changes the caller's path and is not undone, not even when no proxy is built.
  path.Push(live);
  if (!path.Top().HasTarget()) return {};
  RDxPassiveOccPath occurrence;
  KwTgPathUtil::PathToPath(path, occurrence, false);
  return BuildCachedGraphicsProxyNode(path.Top(), RSeRef<TGxGroupNode>(path.Root()), occurrence, type, true);
}

RSeRef<Proxy> KWxCachedGraphicsProxyNode::BuildCachedGraphicsProxyNode(RSeRef<TGxSceneNode> live,
                                                                       RSeRef<TGxGroupNode> sceneRoot,
                                                                       UFRxPassiveOccPath& path, ENodeType type,
                                                                       bool setParent) {
  // The occurrence leads to an instance node, and the proxy goes into the component which that one
  // instances. Both lookups come before the proxy is made, so a failed one leaves no proxy without
  // a group.
  const auto instance = KwTgCachedGraphicsUtil::GetCachedGraphicsInstanceNode(sceneRoot, path);
  if (!instance.HasTarget()) return {};
  const RSeRef<KWxCachedGraphicsComponentNode> component(instance->InstancedNode());
  if (!component.HasTarget()) return {};

  const RSeRef<Proxy> proxy = BuildProxyNode(live, type);
  if (!proxy.HasTarget()) return {};
  component->AddChild(proxy, true);
  // Without this the proxy is a child all the same, but GetParent() is empty and the destructor
  // does not remove it from the component.
  if (setParent) proxy->SetParent(component);
  return proxy;
}

// --- Standing for the live node --------------------------------------------------------------------------------------

void KWxCachedGraphicsProxyNode::Render(TGxRenderContext* context) {
  if (TGxSceneNode* live = GetFullGfxNode().GetTarget()) live->Render(context);
}

void KWxCachedGraphicsProxyNode::Select(TGxSelectionContextBase* context) {
  if (TGxSceneNode* live = GetFullGfxNode().GetTarget()) live->Select(context);
}

const OlGeMatrix3d& KWxCachedGraphicsProxyNode::Matrix(TGxSceneContext* context) {
  TGxSceneNode* live = GetFullGfxNode().GetTarget();
  // The result is a reference, so the fallback has to be the static identity and not a local
  // matrix.
  return live ? live->Matrix(context) : OlGeMatrix3d::kIdentity;
}

void KWxCachedGraphicsProxyNode::RealizeNode(TGxRealizationContext* context) {
  if (!context) return;
  context->IsLODNode(false);
  context->SetRenderList(-1);
  context->RenderingMode(TGxRealizationReport::RendersEveryFrame);
}

// A change of the live node redraws the proxy and reports false. When the live node goes, the
// proxy destroys itself, so nothing of it may be touched after that call.
bool KWxCachedGraphicsProxyNode::OnEvent(const RSeEvent* event) {
  if (event->Event() == RSeEvent::ObjectChanged) Invalidate(false, Appearance);
  if (event->Event() != RSeEvent::ObjectGoes) return false;
  Destroy(false);
  return true;
}

void KWxCachedGraphicsDisplayListProxyNode::OnTranslateAttributes(TGxSceneContext* context,
                                                                  TGxDLNodePrimAttrStack* stack) {
  if (auto* live = RSe::Cast<TGxDisplayListNode>(GetFullGfxNode().GetTarget()))
    live->TranslateAttributes(context, stack);
}

void CachedGroupProxyNode::Accept(TGxVisitor* visitor) {
  // Has to be a named local: it keeps the proxy entered in the visitor's context until the live
  // group has been visited, and leaves it at the end of the scope.
  const TGxVisitedNode visited(visitor->Context(), this);
  if (TGxSceneNode* live = GetFullGfxNode().GetTarget()) live->Accept(visitor);
}

const OlGeMatrix3d& CachedGroupProxyNode::Matrix(TGxSceneContext* context) {
  // A visit goes on into the live group, which applies its own matrix. If that is a shift by 10,
  // the proxy gives identity and the total is 10; giving the matrix here too would make it 20.
  // Without a context there is no visit, so the caller gets the live group's matrix.
  return context ? OlGeMatrix3d::kIdentity : KWxCachedGraphicsProxyNode::Matrix(nullptr);
}
