/*
 * Implements the scene node of an assembly: it finds instances, scene paths, bodies and feature
 * outlines below the assembly and takes part in saving and restoring. Its own bodies are not
 * children but come from the override attributes on its attribute stack, which OverrideBodies
 * collects for the other body methods. Weld and simulation bodies are reached through instance
 * nodes instead. Initialization, events, feature invalidation and roll operations are handed to
 * c_pExtra. Around a save the cached graphics child is moved to the end, and after a restore old
 * documents are queued for migration.
 */
#include "modelnodes/assembly/AMxAssmNode.h"

#include "framework/core/Children.h"
#include "framework/core/Describe.h"
#include "framework/core/IsA.h"
#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"
#include "framework/outlines/PMxFeatureOutline.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/model/AssemblyObjects.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/utility/UFRxPassiveOccPath.h"
#include "modelnodes/assembly/AMxNodeOverrideAttribute.h"
#include "modelnodes/assembly/ComponentPatternNodes.h"
#include "modelnodes/assembly/OwnComponentNodes.h"
#include "modelnodes/part/PMxBodyNode.h"

#include <algorithm>

template <>
struct RSeRow<AMxAssmNode> {
  using Parent = KWxComponentNode;
  static constexpr UTxLiteralStr name = u"AMxAssmNode";
  // The version written now; PostRestoreMigrate tests the version that came with the stored data.
  static constexpr std::uint16_t version = 2;
  static constexpr bool basePartOnly = true;
  static constexpr auto BeforeSave = &AMxAssmNode::BeforeSave;
  static constexpr auto PostRestoreMigrate = &AMxAssmNode::PostRestoreMigrate;
};
RSE_REGISTER(AMxAssmNode)
KWTG_HOOK(AMxAssmNode, c_pExtra)

AMxAssmNode::AMxAssmNode(RSeRef<RDxAssembly> assembly) : KWxComponentNode(assembly, false) {
  // The base constructor already has the assembly, so only the step specific to this class
  // follows. OnInitialize runs both.
  InitializeSpecific(assembly);
}

RSeRef<RDxAssembly> AMxAssmNode::Logical() const { return RSeRef<RDxAssembly>(GetLogicalComponent()); }

void AMxAssmNode::InitializeSpecific(RSeRef<RSeIDed> model) { c_pExtra->OnInitialize(this, model); }

void AMxAssmNode::OnInitialize(RSeRef<RSeIDed> model) {
  KWxComponentNode::OnInitialize(model);
  InitializeSpecific(model);
}

bool AMxAssmNode::OnEvent(const RSeEvent* event) {
  // The answer of the base class is dropped; the caller gets that of c_pExtra.
  KWxComponentNode::OnEvent(event);
  return c_pExtra->OnEvent(this, event);
}

void AMxAssmNode::Invalidate(bool deep, std::int32_t code) {
  // HeedsInvalidation outweighs IgnoresInvalidation: with both flags set the call goes through.
  if (IsAccessFlagOn(IgnoresInvalidation) && !IsAccessFlagOn(HeedsInvalidation)) return;
  KWxComponentNode::Invalidate(deep, code);
  // Only a rebuild reaches the override bodies, and of those the ones that are not surrogates.
  // Other codes stop at the base class.
  if (code != Rebuild) return;
  for (PMxBodyNode* body : OverrideBodies(false)) body->Invalidate(deep, code);
}

void AMxAssmNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }

// --- What stands below it --------------------------------------------------------------------------------------------

// Those directly below it first; then depth first, from the last pattern on.
RSeRef<AMxComponentInstanceNode> AMxAssmNode::GetInstanceNodeOf(std::uint32_t id) {
  const auto asWanted = [id](TGxSceneNode* node) {
    auto* instance = RSe::Cast<AMxComponentInstanceNode>(node);
    return instance && instance->GetId() == id ? instance : nullptr;
  };
  std::vector<TGxSceneNode*> waiting;
  for (TGxSceneNode* child : ChildrenOf<TGxSceneNode>(*this)) {
    if (AMxComponentInstanceNode* instance = asWanted(child)) return instance;
    // Patterns are set aside until the direct children have been checked, so a direct instance
    // wins over one inside a pattern with the same id.
    if (RSe::Cast<AMxComponentPatternNode>(child)) waiting.push_back(child);
  }
  while (!waiting.empty()) {
    TGxSceneNode* node = waiting.back();
    // Taken from the back, which makes the search depth first. With patterns P and Q waiting in
    // that order, Q and what lies below it are searched before P.
    waiting.pop_back();
    if (AMxComponentInstanceNode* instance = asWanted(node)) return instance;
    // A node that is no pattern group ends its branch, so the search does not go down into the
    // components of instances.
    if (const auto* group = dynamic_cast<PatternGroupNode*>(node))
      for (TGxSceneNode* child : ChildrenOf<TGxSceneNode>(*group)) waiting.push_back(child);
  }
  return {};
}

// Paths are filled from the deepest node up to the root.
static TGxScenePath BelowRoot(TGxScenePath upwards) {
  // The root was added last, so Pop removes it and Reverse puts the rest in order from the top
  // down: c, b, a, root becomes a, b, c.
  upwards.Pop();
  upwards.Reverse();
  return upwards;
}

TGxScenePath AMxAssmNode::GetInstanceScenePath(const RDxPassiveOccPath& occurrence, bool withComponent) {
  const std::vector<std::uint32_t>& ids = occurrence.InstanceIds();
  if (ids.empty()) return {};
  // The range points into the list of ids and does not own it. The occurrence outlives this call,
  // so the pointers stay good while the path is filled.
  PassiveOccConstRange range{ids.data(), ids.data() + ids.size(), withComponent};
  TGxScenePath path;
  // Leaves room for two nodes for each id.
  path.Reserve(2 * ids.size());
  FillInstanceScenePath(range, path);
  return BelowRoot(std::move(path));
}

TGxScenePath AMxAssmNode::GetNodeScenePath(std::uint32_t id) {
  TGxScenePath path;
  FillNodeScenePath(id, path);
  return BelowRoot(std::move(path));
}

RSeRef<AMxConstraintGroupNode> AMxAssmNode::GetConstraintGroupNode() {
  const auto isGroup = [](const RSeRef<TGxSceneNode>& child) {
    const TGxSceneNode* node = child.GetTarget();
    return node && IsA<AMxConstraintGroupNode>(*node);
  };
  const auto found = std::ranges::find_if(GetChildren(), isGroup);
  // The unchecked cast is allowed because isGroup has already tested the type. Without a group the
  // result is null.
  return found == GetChildren().end() ? nullptr : RSeRef<AMxConstraintGroupNode>::UncheckedCast(*found);
}

// --- Bodies ----------------------------------------------------------------------------------------------------------

std::vector<PMxBodyNode*> AMxAssmNode::OverrideBodies(bool surrogate) const {
  std::vector<PMxBodyNode*> bodies;
  const SmartPtr<TGxAttributeStack> stack = GetAttributeStack();
  if (!stack) return bodies;
  for (const SmartPtr<TGxAttribute>& attribute : *stack)
    if (const auto* replacing = RSe::Cast<AMxNodeOverrideAttribute>(attribute.get()))
      if (auto* body = RSe::Cast<PMxBodyNode>(replacing->GetOverrideNode(surrogate).GetTarget()))
        bodies.push_back(body);
  return bodies;
}

void AMxAssmNode::GetBodyNodes(std::vector<RSeRef<PMxBodyNode>>& nodes) {
  // Appends, so a caller can gather the bodies of several components in one list.
  for (PMxBodyNode* node : OverrideBodies(false)) nodes.push_back(node);
}

void AMxAssmNode::GetModelerBodies(std::vector<MIxBODY>& bodies) {
  for (PMxBodyNode* node : OverrideBodies(false)) bodies.push_back(node->GetModelerBody());
}

RSeRef<PMxBodyNode> AMxAssmNode::GetBodyNode(MIxENTITY entity, bool surrogate) {
  // Any entity of a body will do, since it is first traced to the body that owns it. An entity
  // without an owner ends the search, so that a null body is never compared with the nodes.
  const MIxBODY body = mix::find_owning_entity(entity);
  if (body.IsNULL()) return {};
  for (PMxBodyNode* node : OverrideBodies(surrogate))
    if (node->GetModelerBody() == body) return node;
  return {};
}

RSeRef<PMxBodyNode> AMxAssmNode::GetBodyNode(std::uint32_t id, bool surrogate) {
  // Where several bodies share an id, the first on the stack is returned.
  for (PMxBodyNode* node : OverrideBodies(surrogate))
    if (node->GetNodeId() == id) return node;
  return {};
}

template <class Instance>
static void GetBodyNodesBelow(const AMxAssmNode& root, std::vector<RSeRef<PMxBodyNode>>& nodes) {
  // The type of instance selects the bodies. An instance whose component has no target is skipped.
  for (const AMxComponentInstanceNode* instance : ChildrenOf<Instance>(root))
    if (instance->GetComponentNode().HasTarget()) instance->GetComponentNode()->GetBodyNodes(nodes);
}

void AMxAssmNode::GetSimulationBodyNodes(std::vector<RSeRef<PMxBodyNode>>& nodes) {
  GetBodyNodesBelow<KWxSimulationInstanceNode>(*this, nodes);
}

void AMxAssmNode::GetWeldBodyNodes(std::vector<RSeRef<PMxBodyNode>>& nodes) {
  GetBodyNodesBelow<KWxWeldbeadInstanceNode>(*this, nodes);
}

// --- Features of the assembly ----------------------------------------------------------------------------------------

AMxAssemblyFeatureOutline* AMxAssmNode::GetAssemblyFeatureOutline(PMxFeatureOutline* member) {
  if (!member || !member->IsAssemblyFeature()) return nullptr;
  // A linear search through the outlines: the first assembly feature that has the member is the
  // answer.
  for (const auto& [id, outline] : FeatureOutlines())
    if (auto* feature = RSe::Cast<AMxAssemblyFeatureOutline>(outline.get()); feature && feature->HasMember(member))
      return feature;
  return nullptr;
}

void AMxAssmNode::InvalidateAssemblyFeatureOutline(RSeRef<RDxAssemblyFeature> feature) {
  c_pExtra->InvalidateAssemblyFeatureOutline(this, feature);
}

bool AMxAssmNode::CreateRollBodyNodes(RSeSegment* segment, const BodyDataMap& data, SetOfBodyRefs* bodies,
                                      RSeRef<KWxComponentNode>& result) {
  return c_pExtra->CreateRollBodyNodes(this, segment, data, bodies, result);
}
bool AMxAssmNode::DeleteRollBodyNodes(bool flag) { return c_pExtra->DeleteRollBodyNodes(this, flag); }
bool AMxAssmNode::ApplyRollToScene(RSeSegment* segment, RSeRef<KWxComponentNode> rolled, const RSeRef<RDxNode>& model,
                                   TGxScenePath path, bool flag) {
  return c_pExtra->ApplyRollToScene(this, segment, rolled, model, std::move(path), flag);
}
bool AMxAssmNode::ClearRollFromScene() { return c_pExtra->ClearRollFromScene(this); }

// --- Stored form -----------------------------------------------------------------------------------------------------

RSeRef<AMxCachedGraphicsInstanceNode> AMxAssmNode::DisconnectCachedGraphicsRoot() {
  const RSeRef<TGxSceneNode> root = FindChild<TGxSceneNode>(*this, IsA<AMxCachedGraphicsInstanceNode>);
  // Only the entry in the child list goes; the caller gets the reference and can put the node
  // back. Without such a node the list is untouched and the result is null.
  if (root.HasTarget()) GetChildren().erase(std::ranges::find(GetChildren(), root));
  return RSeRef<AMxCachedGraphicsInstanceNode>::UncheckedCast(root);
}

void AMxAssmNode::ReconnectCachedGraphicsRoot(RSeRef<AMxCachedGraphicsInstanceNode> root) {
  // A null root is ignored, so the result of DisconnectCachedGraphicsRoot can be passed straight
  // back.
  if (root.HasTarget()) GetChildren().push_back(RSeRef<TGxSceneNode>::UncheckedCast(root));
}

// The cached scene is transient, so no document gets anything of it. It ends up last among the children.
void AMxAssmNode::BeforeSave(RSeStream&) {
  const RSeRef<AMxCachedGraphicsInstanceNode> root = DisconnectCachedGraphicsRoot();
  // Without a cached root the order of the children has not changed, so nobody is told.
  if (!root.HasTarget()) return;
  // Removing and appending at once moves the node to the end: children a, cached, b become a, b,
  // cached.
  ReconnectCachedGraphicsRoot(root);
  Watches().Tell({TGxNodeChange::Children});  // views alone: nothing was edited
}

void AMxAssmNode::SetLogicalComponentInLoad() {
  // A component that is already set is kept. Otherwise the one of the document is taken, if it has
  // a target.
  if (GetLogicalComponent().HasTarget()) return;
  const RSeInterfaceSet* services = FWx::InterfaceSet(SVxDocUtil::DocumentOf(this));
  const auto* document = RSe::Find<IFxComponent>(services);
  if (document && document->GetComponent().HasTarget()) SetLogicalComponent(document->GetComponent());
}

// Whether the document still holds simple parts that once stood in for the assembly, beside the assembly itself.
static bool HasOldSubstitutes(const UFRxRep* rep) {
  // A representation that is itself a substitute doesn't count, nor does a missing one.
  const UFRxDocument* document = rep && !rep->IsSubstituteRep() ? rep->Document() : nullptr;
  return document && (document->HasLegacyAssemblySubstituteReps() || document->HasLegacyLODDispatcherySubstitute());
}

// Version 0 has no node for the centre of gravity.
UTxResult AMxAssmNode::PostRestoreMigrate(RSeMetaContext& context) {
  RSeSegment* segment = RSe::SegmentOf(this);
  // The two conditions are independent, so one node can be queued for both migrations. They are
  // only queued here, and the empty result is returned either way.
  if (context.GetMT()->Version() == 0) QueueForMigration(this, segment, {RSeMeta<AMxAssmNode>::Get(), 0}, true);
  if (HasOldSubstitutes(UFRx::RepOf(this)))
    QueueForMigration(this, segment, UTxLiteralStr(u"AMxRemoveGRxSubstituteInstanceMigrator"), true);
  return {};
}
