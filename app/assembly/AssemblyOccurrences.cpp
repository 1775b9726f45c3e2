// What an assembly says of single occurrences. How its own instances look is said on their nodes; everything else lies
// on the root's stack, with the ids of the occurrence.

#include "app/assembly/Assembly.h"
#include "app/assembly/OccurrenceLooks.h"
#include "app/model/Announce.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "host/scene/nodes/TGxSceneTagMap.h"
#include "modelnodes/assembly/AMxNodeOverrideAttribute.h"
#include "modelnodes/assembly/AMxPositionOverrideAttribute.h"
#include "modelnodes/part/PMxBodyNode.h"

namespace {

// Whether an attribute of the root is about that occurrence. Each edit asks thousands of them.
bool IsAt(const OccurrenceIds& look, const InstanceIds& occurrence) { return look.Ids().InstanceIds() == occurrence; }
bool IsAt(const AMxNodeOverrideAttribute& replacing, const InstanceIds& occurrence) {
  // Compares the whole path but not the body: an occurrence may have several replaced bodies, and
  // callers that mean one of them test its id as well.
  const AmRxOccurrenceOverride* record = replacing.GetOccurrenceOverride().GetTarget();
  return record && record->GetOccurrencePath().InstanceIds() == occurrence;
}
bool IsAt(const AMxPositionOverrideAttribute& position, const InstanceIds& occurrence) {
  // A position is kept in two parts: the path of the sub-assembly's instance, and the id of what
  // is moved inside it. Occurrence 3, 7, 2 is stored as the path 3, 7 and the node id 2.
  const AmRxPositionOverride* moved = position.GetPositionOverride().GetTarget();
  const AmRxOccurrenceOverride* record = position.GetOccurrenceOverride().GetTarget();
  if (!moved || !record) return false;
  const InstanceIds& around = record->GetOccurrencePath().InstanceIds();
  // The sizes are compared first: only then is the occurrence known to have a last id, and as many
  // ids before it as the stored path.
  return occurrence.size() == around.size() + 1 && occurrence.back() == moved->GetNodeId() &&
         std::equal(around.begin(), around.end(), occurrence.begin());
}

// The root's own instance in which that occurrence stands; 0 for other attributes.
std::uint32_t InstanceOf(const TGxAttribute& attribute) {
  // An empty path gives 0, which no member has, since ids count from 1.
  const auto first = [](const RDxPassiveOccPath& occurrence) {
    return occurrence.InstanceIds().empty() ? 0 : occurrence.InstanceIds().front();
  };
  if (const auto* look = dynamic_cast<const OccurrenceIds*>(&attribute)) return first(look->Ids());
  const auto* overriding = RSe::Cast<AMxOverrideAttributeBase>(&attribute);
  const AmRxOccurrenceOverride* record = overriding ? overriding->GetOccurrenceOverride().GetTarget() : nullptr;
  return record ? first(record->GetOccurrencePath()) : 0;
}

// The node's attributes of class A that pass the test; a copy, so they may be removed.
template <class A, class Test>
std::vector<SmartPtr<A>> AttributesOf(const TGxSceneNode& node, Test test) {
  // Holding the attributes here also keeps them alive after they are detached, which Remove needs
  // to reach their records. A node without a stack gives an empty list.
  std::vector<SmartPtr<A>> found;
  if (const SmartPtr<TGxAttributeStack> stack = node.GetAttributeStack())
    for (const SmartPtr<TGxAttribute>& attribute : *stack)
      if (A* wanted = RSe::Cast<A>(attribute.get()); wanted && test(*wanted)) found.emplace_back(wanted);
  return found;
}

// With what the model has kept for it.
void Remove(TGxSceneNode& node, const SmartPtr<TGxAttribute>& attribute) {
  node.DetachAttribute(attribute);
  // The records were made in the model for this one attribute, so they are deleted with it. A
  // target that is already gone is null, and deleting that does nothing.
  if (const auto* overriding = RSe::Cast<AMxOverrideAttributeBase>(attribute.get()))
    delete overriding->GetOccurrenceOverride().GetTarget();
  if (const auto* position = RSe::Cast<AMxPositionOverrideAttribute>(attribute.get()))
    delete position->GetPositionOverride().GetTarget();
  if (const auto* replacing = RSe::Cast<AMxNodeOverrideAttribute>(attribute.get()))
    if (const auto* body = RSe::Cast<PMxBodyNode>(replacing->GetOverrideNode(false).GetTarget()))
      delete body->GetBody().GetTarget();  // and its node goes with it
}

template <class A, class Test>
void RemoveAt(AMxAssmNode& root, const InstanceIds& occurrence, Test test) {
  // The class A selects the overload of IsAt, so one template serves looks, bodies and positions,
  // each with its own way of storing the occurrence.
  const auto isMeant = [&](const A& attribute) { return IsAt(attribute, occurrence) && test(attribute); };
  for (const SmartPtr<A>& attribute : AttributesOf<A>(root, isMeant)) Remove(root, attribute);
}
template <class A>
void RemoveAt(AMxAssmNode& root, const InstanceIds& occurrence) {
  RemoveAt<A>(root, occurrence, [](const A&) { return true; });
}

// What the assembly shows has changed: for its caches, and for all who measure it.
void AnnounceShown(AssemblyModel& model) {
  // The workspace takes note before the observers hear of it, as these may ask for the assembly's
  // boxes in answer.
  model.Announce({AssemblyChange::Structure});
  AnnounceChange(&model);
}

void RemovePosition(AMxAssmNode& root, const InstanceIds& occurrence, const UTxGUID& state) {
  // The state must match exactly. A null state removes only the position that holds in all states,
  // and leaves those of single states alone.
  RemoveAt<AMxPositionOverrideAttribute>(
      root, occurrence, [&](const AMxPositionOverrideAttribute& position) { return position.GetPRId() == state; });
}

// Above that of parts and bodies; and the assembly further out has the last word.
std::int32_t PriorityAt(const InstanceIds& occurrence) { return 1 + static_cast<std::int32_t>(occurrence.size()); }

}  // namespace

TGxScenePath Assembly::PathOf(const InstanceIds& occurrence) const {
  return FindOccurrence(Node(), RDxPassiveOccPath(occurrence));
}

void Assembly::ForgetOccurrencesOfDeleted() {
  // Only the first id of an occurrence is looked up, as only that one belongs to this model.
  // Attributes that concern no occurrence give 0 and are kept.
  const auto isOfDeleted = [&](const TGxAttribute& attribute) {
    const std::uint32_t instance = InstanceOf(attribute);
    return instance && !Model().Find(instance);
  };
  for (const SmartPtr<TGxAttribute>& attribute : AttributesOf<TGxAttribute>(Node(), isOfDeleted))
    Remove(Node(), attribute);
}

// --- Looks -----------------------------------------------------------------------------------------------------------

bool Assembly::SetHidden(const InstanceIds& occurrence, bool hidden) {
  Model().Announce({AssemblyChange::Looks});
  if (AMxComponentInstanceNode* own = occurrence.size() == 1 ? NodeOf(occurrence[0]) : nullptr) {
    // The former attribute goes in either case: hiding twice leaves just one, and showing is no
    // more than its removal.
    own->DetachAttribute(FindAttr<KWxUserVisibilityAttr>(*own));
    if (hidden) own->AttachAttribute(RSe::New<KWxUserVisibilityAttr>(own, PriorityAt(occurrence), false));
    return true;
  }
  // The occurrence must exist before anything is attached, or the root would keep an attribute for
  // something that is not there.
  if (PathOf(occurrence).Empty()) return false;
  RemoveAt<OccurrenceVisibility>(Node(), occurrence);
  if (!hidden) return true;
  auto* visibility = RSe::New<OccurrenceVisibility>(m_node, m_node, RDxPassiveOccPath(occurrence));
  visibility->SetVisibility(false);
  // The priority grows with the depth: 3 for an occurrence of two ids, 4 for one of three.
  visibility->SetPriority(PriorityAt(occurrence));
  Node().AttachAttribute(visibility);
  return true;
}

bool Assembly::SetColor(const InstanceIds& occurrence, const GRxColor& color) {
  Model().Announce({AssemblyChange::Looks});
  // Shared by both cases below, which differ in the node that carries the look and in its class.
  // It answers true so that they can return it directly.
  const auto attach = [&](TGxSceneNode& node, PMxPartDrawAttr* look) {
    look->SetPartMaterial(Model().StyleOf(color));
    look->SetPriority(PriorityAt(occurrence));
    node.AttachAttribute(look);
    return true;
  };
  if (AMxComponentInstanceNode* own = occurrence.size() == 1 ? NodeOf(occurrence[0]) : nullptr) {
    own->DetachAttribute(FindAttr<PMxPartDrawAttr>(*own));
    return attach(*own, RSe::New<PMxPartDrawAttr>(own));
  }
  if (PathOf(occurrence).Empty()) return false;
  // Takes away the former colour of just this occurrence; those of occurrences inside it have
  // longer paths and stay.
  RemoveAt<OccurrenceColor>(Node(), occurrence);
  return attach(Node(), RSe::New<OccurrenceColor>(m_node, m_node, RDxPassiveOccPath(occurrence)));
}

// --- Bodies ----------------------------------------------------------------------------------------------------------

PMxBodyNode* Assembly::ReplaceBody(const InstanceIds& occurrence, std::uint32_t bodyId, const MIxBODY& modelerBody) {
  const auto* instance = RSe::Cast<AMxComponentInstanceNode>(PathOf(occurrence).Top().GetTarget());
  KWxComponentNode* part = instance ? instance->GetComponentNode().GetTarget() : nullptr;
  // All conditions are tested before the earlier replacement is removed, so a refused call leaves
  // that in place. Sub-assemblies are refused: a body is replaced in the part that has it.
  if (!part || RSe::Cast<AMxAssmNode>(part) || !part->GetBodyNode(bodyId, false).HasTarget() || modelerBody.IsNULL())
    return nullptr;
  // Other replaced bodies of the same occurrence stay; only one for the same body id gives way.
  RemoveAt<AMxNodeOverrideAttribute>(Node(), occurrence, [&](const AMxNodeOverrideAttribute& replacing) {
    return replacing.GetOriginalBodyNodeId() == bodyId;
  });

  // The body and the record are made in the model, the node and the attribute at the root node.
  // Remove relies on this set: it starts from the attribute and deletes the other three.
  auto* body = RSe::New<RDxBody>(m_model);
  body->SetBody(modelerBody);
  auto* node = RSe::New<PMxBodyNode>(m_node, nullptr, body, true, PMxBodyNode::None);
  auto* record = RSe::New<AmRxOccurrenceOverride>(m_model, RDxPassiveOccPath(occurrence));
  // Pairs the id of the new node with that of the body it stands in for.
  record->SetOriginalNodeId(node->GetNodeId(), bodyId);
  Node().AttachAttribute(RSe::New<AMxNodeOverrideAttribute>(m_node, node, record, m_node, false));
  AnnounceShown(Model());
  return node;
}

void Assembly::RestoreBodies(const InstanceIds& occurrence) {
  RemoveAt<AMxNodeOverrideAttribute>(Node(), occurrence);
  AnnounceShown(Model());
}

// --- Places ----------------------------------------------------------------------------------------------------------

bool Assembly::SetPosition(const InstanceIds& occurrence, const OlGeMatrix3d& place, const UTxGUID& state) {
  // A single id is an instance of this assembly, whose place is in its own model and is changed by
  // Move. Refusing short paths also makes it valid to split off the last id below.
  if (occurrence.size() < 2) return false;
  const RDxPassiveOccPath around(InstanceIds(occurrence.begin(), occurrence.end() - 1));
  const auto* instance = RSe::Cast<AMxComponentInstanceNode>(FindOccurrence(Node(), around).Top().GetTarget());
  auto* subAssembly = instance ? RSe::Cast<AMxAssmNode>(instance->GetComponentNode().GetTarget()) : nullptr;
  // The last id must be found in the sub-assembly itself, since the record made below names it by
  // that id alone.
  if (!subAssembly || subAssembly->GetNodeScenePath(occurrence.back()).Empty()) return false;
  // An occurrence has at most one position for each state, besides one for all states; setting it
  // again replaces it.
  RemovePosition(Node(), occurrence, state);

  // A null state means a position for all states, so it does not get the flag that ties it to one.
  const std::uint32_t flags = state.IsNull() ? 0u : AmRxPositionOverride::OfPositionalView;
  auto* record = RSe::New<AmRxOccurrenceOverride>(m_model, around);
  auto* position = RSe::New<AmRxPositionOverride>(m_model, occurrence.back(), place, state, flags);
  Node().AttachAttribute(RSe::New<AMxPositionOverrideAttribute>(m_node, m_node, record, position));
  AnnounceShown(Model());
  return true;
}

void Assembly::RestorePosition(const InstanceIds& occurrence, const UTxGUID& state) {
  RemovePosition(Node(), occurrence, state);
  AnnounceShown(Model());
}

void Assembly::SetPositionalState(const UTxGUID& state) {
  Model().SetPositionalState(state);
  const auto isOfState = [](const AMxPositionOverrideAttribute& position) { return !position.GetPRId().IsNull(); };
  // These attributes have not changed themselves, but whether they count depends on the state just
  // set, so each is announced as if it had. Positions without a state are not affected.
  for (const auto& position : AttributesOf<AMxPositionOverrideAttribute>(Node(), isOfState))
    Node().NotifyAttributeChanged(*position);
  AnnounceShown(Model());
}

// What is edited in place shows more of itself, wherever it stands: in other documents too.
static void AnnounceEdited(const TGxGroupNode& root) {
  const RSeRef<TGxSceneNode> component = EditedOccurrence(FindAttr<TGxEditTargetAttr>(root).get()).Top();
  // Asking whether it is loaded keeps this from reading a file only to tell a component that
  // nobody shows.
  if (component.IsLoaded()) component->NotifyChanges(TGxSceneNode::Appearance);
}

// Which overrides count depends on what is edited, so everything is shown anew: here, and where the user comes from.
bool Assembly::Activate(const InstanceIds& edited) {
  if (!edited.empty() && PathOf(edited).Empty()) return false;
  // Must be asked before the next line, which makes this document the active one.
  const FWxSceneDoc* former = SVxDocUtil::GetActiveDocument();
  SVxDocUtil::SetActiveDocument(SVxDocUtil::DocumentOf(m_node));
  if (TGxGroupNode* root = former ? former->SceneRoot().GetTarget() : nullptr) {
    // The edited occurrence is found through the attribute, so it has to be told before that is
    // detached. The former document may be this one; then this also clears the way for the new
    // edit target.
    AnnounceEdited(*root);
    root->DetachAttribute(FindAttr<TGxEditTargetAttr>(*root));
    root->NotifyChanges(TGxSceneNode::Appearance);
  }
  if (!edited.empty())  // on the heap, since it is not to be stored
    Node().AttachAttribute(new TGxEditTargetAttr(Node().GetInstanceScenePath(RDxPassiveOccPath(edited), true)));
  // Comes after the new target is attached, since it is looked up from there.
  AnnounceEdited(Node());
  Node().NotifyChanges(TGxSceneNode::Appearance);
  return true;
}

Assembly::Drag::Drag(const Assembly& assembly, const InstanceIds& occurrence)
    : m_root(&assembly.Node()),
      m_path(assembly.PathOf(occurrence)),
      m_own(occurrence.size() == 1 ? assembly.Model().Find(occurrence[0]) : nullptr) {}

Assembly::Drag::~Drag() {
  const RSeFailuresDropped dropped;
  // The position goes before anyone is told, so those who ask in answer find the place of the
  // model again.
  if (m_root.HasTarget()) m_root->DetachAttribute(m_position);
  Announce(nullptr);
  if (m_root.HasTarget()) AnnounceChange(m_root->GetLogicalComponent());  // who has measured it meanwhile does so again
}

void Assembly::Drag::Announce(const OlGeMatrix3d* place) const {
  if (m_own.HasTarget()) AnnounceChange(m_own);
  if (m_root.HasTarget() && m_path.IsValid())
    Assembly(*m_root.GetTarget()).Model().Announce({AssemblyChange::Drag, OccurrenceAlong(m_path), place});
}

void Assembly::Drag::MoveTo(const OlGeMatrix3d& place) {
  if (!m_root.HasTarget() || !m_path.IsValid()) return;
  // Each step replaces the one before, so places are absolute and do not add up over a drag.
  m_root->DetachAttribute(m_position);
  m_position = new AMxPositionOverrideAttribute(m_path, place);
  m_root->AttachAttribute(m_position);
  Announce(&place);
}

OlGeMatrix3d ShownPlaceOf(const InstanceModel& instance) {
  const RSeRef<TGxSceneNode> node = TGxSceneTagMap::Get().GetScene(&instance, typeid(AMxComponentInstanceNode));
  // Without a node nothing shows the instance, so the place in the model is the answer.
  if (!node.HasTarget()) return instance.GetTransform();
  TGxScenePath path;
  // Collected from the node upwards and then reversed, as the context has to be filled from the
  // root down.
  for (RSeRef<TGxSceneNode> above = node; above.HasTarget(); above = above->GetParent()) path.Push(above);
  path.Reverse();
  TGxSceneContext context;
  for (const RSeRef<TGxSceneNode>& step : path) context.Push(step);
  // The context has passed the root, where a Drag attaches its position; that is how the dragged
  // place gets into the result.
  return node->Matrix(&context);
}
