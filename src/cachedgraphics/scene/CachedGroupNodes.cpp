/*
 * Brings the cached tree of client graphics in line with the live one, level by level, matching
 * children by node id. AddNodes has the builder make missing nodes, DeleteNodes takes out what
 * lost its twin or changed its kind, and Update only renews the links from cached leaves to live
 * ones. Client feature and custom node pass matching pairs down to the next level. After a change
 * of kind DeleteNodes must come before AddNodes, which would otherwise add a second node for the
 * same id.
 */
#include "cachedgraphics/scene/CachedGroupNodes.h"

#include "cachedgraphics/base/AMxCachedGraphicsUtil.h"
#include "cachedgraphics/scene/KWxCachedGraphicsSceneBuilder.h"
#include "framework/core/Registry.h"
#include "host/scene/nodes/TGxCustomGraphicsNodes.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/retained/TGxCacheItems.h"
#include "modelnodes/custom/TGxCustomBodyNode.h"

RSE_REGISTER_TRANSIENT(KWxCachedGraphicsClientFeatureNode, KWxCachedGraphicsComponentNode)
RSE_REGISTER_TRANSIENT(KWxCachedGraphicsCustomNode, KWxCachedGraphicsComponentNode)
RSE_REGISTER_TRANSIENT(KWxCachedGraphicsCustomGraphicsGroupDLContainerNode, KWxCachedGraphicsComponentNode)
RSE_REGISTER_TRANSIENT(KWxCachedGraphicsMeshGroupNode, KWxCachedGraphicsComponentNode)
RSE_REGISTER_TRANSIENT(KWxCachedGraphicsMeshFeatureNode, KWxCachedGraphicsComponentNode)
RSE_REGISTER_TRANSIENT(KWxCachedGraphicsCustomBodyNode, TGxCachedGraphicsSceneNode)
RSE_REGISTER_TRANSIENT(KWxCachedGraphicsCustomGraphicsGroupDLNode, TGxCachedGraphicsSceneNode)

void CachedGroupNode::Dump_Attributes(RSeDumpAttrs& attrs) {
  KWxCachedGraphicsComponentNode::Dump_Attributes(attrs);
  attrs.AddAttr(u"NodeId", m_nodeId);
}

RSeRef<TGxInstanceNode> CachedLeafNode::ObserverOfOwner() const {
  return m_owner.HasTarget() ? m_owner->InstanceObserver() : RSeRef<TGxInstanceNode>();
}

bool KWxCachedGraphicsCustomBodyNode::IsVisible(TGxSceneContext* context) {
  // The live body is known through the link that StandFor and Update set. Without it, or without a
  // live parent, only the leaf's own test counts.
  const TGxSceneNode* live = ShownFullGfxNode();
  TGxGroupNode* group = live ? live->GetParent().GetTarget() : nullptr;
  return (!group || group->IsVisible(context)) && CachedLeafNode::IsVisible(context);
}

namespace {

using Builder = KWxCachedGraphicsSceneBuilder;
using Container = KWxCachedGraphicsCustomGraphicsGroupDLContainerNode;
using Leaf = TGxCachedGraphicsSceneNode;
using NodeRef = RSeRef<TGxSceneNode>;

// The child of `parent` with the id of the other node; null without one, and when it is no T.
template <class T>
T* Twin(const NodeRef& parent, const TGxSceneNode& other) {
  const auto id = static_cast<std::int32_t>(other.GetNodeId());
  // The class is checked after the id, so a display list with the right id is no twin for a caller
  // that wants a container.
  return RSe::Cast<T>(AMxCachedGraphicsUtil::GetSubNode(parent, id).GetTarget());
}

template <class Live, class F>
void ForEachLiveChild(const NodeRef& live, F f) {
  if (auto* group = RSe::Cast<TGxGroupNode>(live.GetTarget()))
    for (const NodeRef& child : group->GetChildren())
      if (auto* expected = RSe::Cast<Live>(child.GetTarget())) f(*expected);
}

// Destroys the children of that class that have no live twin; `stays` gets the others, each with its twin.
template <class Cached, class F>
void DeleteWithoutTwin(TGxGroupNode& cached, const NodeRef& live, F stays) {
  // A node that is no group cannot tell which children are gone, so nothing is deleted on its
  // word.
  if (!RSe::Cast<TGxGroupNode>(live.GetTarget())) return;
  // Walks a copy, since removing or destroying a child may change the list. With cached 1, 2, 3
  // and live 1, 3, child 2 goes and the others reach stays.
  for (const NodeRef& node : std::vector(cached.GetChildren())) {
    auto* child = RSe::Cast<Cached>(node.GetTarget());
    if (!child) continue;
    if (auto* twin = Twin<TGxSceneNode>(live, *child)) {
      stays(*child, *twin);
    } else {
      cached.RemoveChild(node);
      child->Destroy(true);
    }
  }
}

bool HasChildren(TGxSceneNode& node) {
  // False for a plain node and for an empty group. The custom node's three methods share this
  // test, so they agree on which kind of cached node is due.
  const auto* group = RSe::Cast<TGxGroupNode>(&node);
  return group && !group->GetChildren().empty();
}

void StandFor(Leaf& leaf, TGxSceneNode& live, Builder& builder) {
  // Twin finds the leaf by this id; without it the next AddNodes would miss the leaf and make
  // another.
  leaf.SetNodeId(live.GetNodeId());
  leaf.SetDbBridge(builder.GetSpatialDBBridge());
  leaf.SetFullGfxNode(&live);
}

}  // namespace

// --- Client features -------------------------------------------------------------------------------------------------

bool KWxCachedGraphicsClientFeatureNode::IsVisible(TGxSceneContext*) {
  return !ComponentNode().HasTarget() || !ComponentNode()->IsRoot();
}

void KWxCachedGraphicsClientFeatureNode::AddNodes(Builder* builder, NodeRef live, TGxCustomNodeIds& ids) {
  if (!builder) return;
  ForEachLiveChild<TGxCustomGraphicsNode>(live, [&](TGxSceneNode& child) {
    // The ids grow by one per level: feature 7 with custom node 3 gives 7, 3 here, and its display
    // list 12 gives 7, 3, 12 below.
    TGxCustomNodeIds below{ids.clientFeatureId, child.GetNodeId()};
    auto* custom = Twin<KWxCachedGraphicsCustomNode>(this, child);
    if (!custom) custom = builder->MakeCachedGraphicsCustomNode(this, below, true).GetTarget();
    if (custom) custom->AddNodes(builder, &child, below);
  });
}

void KWxCachedGraphicsClientFeatureNode::DeleteNodes(NodeRef live) {
  DeleteWithoutTwin<KWxCachedGraphicsCustomNode>(
      *this, live, [](KWxCachedGraphicsCustomNode& custom, TGxSceneNode& twin) { custom.DeleteNodes(&twin); });
}

void KWxCachedGraphicsClientFeatureNode::Update(NodeRef live) {
  ForEachLiveChild<TGxCustomGraphicsNode>(live, [&](TGxSceneNode& child) {
    if (auto* custom = Twin<KWxCachedGraphicsCustomNode>(this, child)) custom->Update(NodeRef(&child));
  });
}

// --- Custom nodes ----------------------------------------------------------------------------------------------------

void KWxCachedGraphicsCustomNode::AddNodes(Builder* builder, NodeRef live, TGxCustomNodeIds& ids) {
  if (!builder) return;
  ForEachLiveChild<TGxCustomGraphicsGroupDLNode>(live, [&](TGxSceneNode& child) {
    TGxCustomNodeIds below{ids.clientFeatureId, ids.customNodeId, child.GetNodeId()};
    if (HasChildren(child)) {
      auto* container = Twin<Container>(this, child);
      if (!container) container = builder->MakeCachedGraphicsCustomDLContainerNode(this, below, true).GetTarget();
      if (container) container->AddNodes(builder, &child, below);
      return;
    }
    auto* list = Twin<Leaf>(this, child);
    if (!list) list = builder->MakeCachedGraphicsCustomDLNode(ComponentNode(), below, true).GetTarget();
    if (!list) return;
    StandFor(*list, child, *builder);
    // Runs for an existing display list too, so each AddNodes carries over the place of the live
    // node.
    list->SetMatrix(child.Matrix(nullptr));
  });
}

// A group that has got its first body, or lost its last one, needs a cached node of the other kind.
void KWxCachedGraphicsCustomNode::DeleteNodes(NodeRef live) {
  DeleteWithoutTwin<TGxSceneNode>(*this, live, [](TGxSceneNode& child, TGxSceneNode& twin) {
    auto* container = RSe::Cast<Container>(&child);
    // Group 12 was empty and has a body now: true against false, so its display list goes, and
    // AddNodes, finding no container 12, makes one.
    if (HasChildren(twin) != (container != nullptr)) child.Destroy(true);
    else if (container) container->DeleteNodes(&twin);
  });
}

void KWxCachedGraphicsCustomNode::Update(NodeRef live) {
  ForEachLiveChild<TGxCustomGraphicsGroupDLNode>(live, [&](TGxSceneNode& child) {
    if (!HasChildren(child)) {
      // Until a change of kind has been mirrored, Twin finds no node of the class asked for and
      // the child is passed over.
      if (auto* list = Twin<Leaf>(this, child)) list->SetFullGfxNode(&child);
    } else if (auto* container = Twin<Container>(this, child)) {
      container->Update(NodeRef(&child));
    }
  });
}

// --- Containers ------------------------------------------------------------------------------------------------------

void KWxCachedGraphicsCustomGraphicsGroupDLContainerNode::AddNodes(Builder* builder, NodeRef live,
                                                                   TGxCustomNodeIds& ids) {
  if (!builder) return;
  ForEachLiveChild<TGxCustomBodyNode>(live, [&](TGxSceneNode& child) {
    if (Twin<Leaf>(this, child)) return;
    // The ids pass unchanged, as they end at the container; the body's own id comes by StandFor.
    if (Leaf* body = builder->MakeCachedGraphicsCustomBodyNode(ComponentNode(), ids, true).GetTarget())
      StandFor(*body, child, *builder);
  });
}

void KWxCachedGraphicsCustomGraphicsGroupDLContainerNode::DeleteNodes(NodeRef live) {
  // Bodies are leaves, so those that stay need nothing more.
  DeleteWithoutTwin<TGxSceneNode>(*this, live, [](TGxSceneNode&, TGxSceneNode&) {});
}

void KWxCachedGraphicsCustomGraphicsGroupDLContainerNode::Update(NodeRef live) {
  ForEachLiveChild<TGxCustomBodyNode>(live, [&](TGxSceneNode& child) {
    if (auto* body = Twin<Leaf>(this, child)) body->SetFullGfxNode(&child);
  });
}
