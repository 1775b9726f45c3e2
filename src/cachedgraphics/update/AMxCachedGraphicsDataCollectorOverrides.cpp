#include "cachedgraphics/update/AMxCachedGraphicsDataCollector.h"
#include "cachedgraphics/update/KwTgPathUtil.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/cachedgraphics/UFRxOccurrence.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/model/AmRxOverrides.h"
#include "host/framework/services/IFxAssembly.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "modelnodes/assembly/AMxAssmNode.h"
#include "modelnodes/assembly/AMxNodeOverrideAttribute.h"
#include "modelnodes/assembly/AMxPositionOverrideAttribute.h"
#include "modelnodes/part/PMxBodyNode.h"

#include <vector>

// How the overrides of a live assembly are put for a cache: by ids, in place of nodes.

namespace {

using Collector = AMxCachedGraphicsDataCollector;
using Type = CGx::InstanceType;

// Those of exactly that class on the node's own stack, in its order.
template <class A>
std::vector<A*> OwnAttributes(const TGxSceneNode& node) {
  std::vector<SmartPtr<TGxAttribute>> found;
  if (node.Attributes()) node.Attributes()->FindAll(typeid(A), found);
  std::vector<A*> attributes;
  for (const SmartPtr<TGxAttribute>& attribute : found) attributes.push_back(static_cast<A*>(attribute.get()));
  return attributes;
}

// What a position override says that it moves; none of the types for a node that cannot be moved so.
Type::Enum TypeOfMoved(const TGxSceneNode& node) {
  switch (node.NodeType()) {
#define WORK_FEATURE(Kind, ...) \
  case TGxSceneNode::Kind:      \
    return Type::Kind;
#include "framework/attributes/WorkFeatures.def"
    case TGxSceneNode::PatternInstance:
      return Type::Instance;
    case TGxSceneNode::Plain:
      return RSe::Cast<TGxInstanceNode>(&node) ? Type::Instance : Type::Enum{};
    default:
      return Type::Enum{};
  }
}

struct Moved {
  UFRxPassiveOccPath path;
  Type::Enum type{};
  std::uint32_t nodeId = 0;
};

// An override that reaches into another document names its node by an id there.
bool FindByNodeId(AMxPositionOverrideAttribute& position, Moved& moved) {
  if (!position.GetPositionOverride().HasTarget()) return false;
  moved.nodeId = position.GetPositionOverride()->GetNodeId();
  return Collector::FindPositionOverride(position.GetUFRxOccurrence(), moved.nodeId, moved.path, moved.type);
}

bool FindByScenePath(AMxPositionOverrideAttribute& position, Moved& moved) {
  const TGxScenePath* path = position.GetOccurrencePath();
  if (!path || !path->IsValid() || !RSe::Cast<TGxInstanceNode>(path->Top().GetTarget())) return false;
  RDxPassiveOccPath occurrence;
  KwTgPathUtil::PathToPath(*path, occurrence, false);
  moved = {occurrence, TypeOfMoved(*path->Top().GetTarget()), 0};
  return true;
}

void CollectThoseOfState(const std::vector<AMxPositionOverrideAttribute*>& positions, const UTxGUID& state,
                         Collector::PositionOverrides& overrides) {
  for (AMxPositionOverrideAttribute* position : positions) {
    if (!position->IsValid() || position->GetPRId() != state) continue;
    Moved moved;
    if (position->PersistentPath().IsLocal() ? FindByScenePath(*position, moved) : FindByNodeId(*position, moved))
      overrides.emplace(moved.path,
                        CGx::NodeData{true, moved.type, moved.nodeId, CGx::Matrix(position->GetOverrideMatrix())});
  }
}

}  // namespace

bool Collector::CollectBodyOverrides(RSeRef<TGxSceneNode> node, BodyOverrides& overrides) {
  if (!node.GetTarget()) return false;
  for (const AMxNodeOverrideAttribute* attribute : OwnAttributes<AMxNodeOverrideAttribute>(*node.GetTarget())) {
    const UFRxOccurrence* occurrence = attribute->GetUFRxOccurrence();
    const PMxBodyNode* body =
        occurrence ? RSe::Cast<PMxBodyNode>(attribute->GetOverrideNode(false).GetTarget()) : nullptr;
    if (body && !body->IsModelerBodyNull())
      overrides.emplace(occurrence->PassiveOccPath(), attribute->GetOriginalBodyNodeId());
  }
  return true;
}

// Those of the positional state in force come before those that hold in every state.
bool Collector::CollectPositionOverrides(RSeRef<TGxSceneNode> node, PositionOverrides& overrides, bool ofState) {
  if (!node.GetTarget()) return false;
  const auto positions = OwnAttributes<AMxPositionOverrideAttribute>(*node.GetTarget());
  if (positions.empty()) return true;
  const auto* assembly = ofState ? RSe::Service<IFxAssembly>(node) : nullptr;
  const UTxGUID state = assembly ? assembly->GetPositionalState() : UTxGUID();
  if (!state.IsNull()) CollectThoseOfState(positions, state, overrides);
  CollectThoseOfState(positions, UTxGUID(), overrides);
  return true;
}

bool Collector::FindPositionOverride(UFRxOccurrence* occurrence, std::uint32_t nodeId, UFRxPassiveOccPath& path,
                                     Type::Enum& type) {
  if (!occurrence) return false;
  path = occurrence->PassiveOccPath();
  const FWxSceneDoc* document = occurrence->Rep() ? occurrence->Rep()->SceneDoc(UFRxDocument::MayLoad) : nullptr;
  AMxAssmNode* assembly = document ? RSe::Cast<AMxAssmNode>(document->SceneRoot().GetTarget()) : nullptr;
  const TGxScenePath toNode = assembly ? assembly->GetNodeScenePath(nodeId) : TGxScenePath();
  if (!toNode.IsValid()) return false;

  type = TypeOfMoved(*toNode.Top().GetTarget());
  RDxPassiveOccPath below;
  KwTgPathUtil::PathToPath(toNode, below, false);
  path.PushBack(below);
  return true;
}
