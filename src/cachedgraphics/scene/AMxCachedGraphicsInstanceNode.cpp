/*
 * Places one occurrence in the cached scene and keeps it in step with the model. A change reported
 * by the reactor merely marks the node as edited and the builder's cache as dirty; the work is
 * done in the next update, which resolves the node if needed, updates what it shows and then deals
 * with overrides. The key made from the path links the node to the builder's tables, where it is
 * taken out on destruction. Resolving can replace the node itself, so code after it has to check
 * before touching a member.
 */
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"

#include "cachedgraphics/scene/KWxCachedGraphicsWeldBeadNode.h"
#include "cachedgraphics/scene/PMxCachedGraphicsPartNode.h"
#include "framework/core/Registry.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/scene/nodes/TGxVisitor.h"

RSE_REGISTER_TRANSIENT(AMxCachedGraphicsInstanceNode, TGxInstanceNode)
RSE_REGISTER_TRANSIENT(AMxCachedGraphicsPatternInstanceNode, AMxCachedGraphicsInstanceNode)
RSE_REGISTER_TRANSIENT(KWxCachedGraphicsWeldBeadInstanceNode, AMxCachedGraphicsInstanceNode)
RSE_REGISTER_TRANSIENT(SCxCachedGraphicsSketchRigidInstanceNode, AMxCachedGraphicsInstanceNode)
KWTG_HOOK(AMxCachedGraphicsInstanceNode, c_pExtra)

using Instance = AMxCachedGraphicsInstanceNode;

// --- The reactor -----------------------------------------------------------------------------------------------------

bool AMxCachedGraphicsSceneReactor::OnChange() { return m_node && m_node->RespondToChange(); }

void AMxCachedGraphicsSceneReactor::OnPreDeactivate() {
  if (m_node) m_node->OnPreInstanceDeactivate();
}

bool AMxCachedGraphicsSceneReactor::IsSuppressed() { return m_node && m_node->IsSuppressed(); }

// A target that is already held wins. Otherwise the occurrence is looked up by the node's path,
// and a hit is stored in m_instanceRef.
UFRxInstance* AMxCachedGraphicsSceneReactor::Target() const {
  if (UFRxInstance* held = UFRxLWReactor::Target()) return held;
  UFRxInstance* found = m_node ? m_node->GetUFRxInstanceByPassivePath() : nullptr;
  if (found) m_instanceRef.SetInstance(found);
  return found;
}

// --- What it stands for ----------------------------------------------------------------------------------------------

Instance::AMxCachedGraphicsInstanceNode(UFRxInstance* instance, UFRxLWCachedNotificationRecord* record,
                                        RSeRef<TGxSceneNode> instanced)
    : TGxInstanceNode(nullptr, true, instanced), m_reactor(instance, record) {
  // The reactor learns its node before the early return, so a node made without an occurrence can
  // still find it later by path.
  m_reactor.SetNode(this);
  if (!instance) return;
  m_id = instance->Id();
  SetSuppressed(instance->Suppressed());
}

// A node may have no builder, in which case there is nothing to unregister from.
Instance::~AMxCachedGraphicsInstanceNode() {
  if (Builder()) Builder()->Remove(m_path.MakePassiveKey());
}

// Null resets the link to an empty one.
void Instance::SetBuilder(KWxCachedGraphicsSceneBuilder* builder) {
  m_builder = builder ? builder->Link() : BuilderLink();
}

// The builder is reached through the component that is shown, so the answer is null while nothing
// is shown, and also for an empty path.
UFRxInstance* Instance::GetUFRxInstanceByPassivePath() const {
  const KWxCachedGraphicsComponentNode* component = m_path.InstanceIds().empty() ? nullptr : InstancedComponent();
  const KWxCachedGraphicsSceneBuilder* builder = component ? component->GetSceneBuilder() : nullptr;
  return builder ? builder->FindUFRxInstance(m_path) : nullptr;
}

KWxCachedGraphicsComponentNode* Instance::InstancedComponent() const {
  return RSe::Cast<KWxCachedGraphicsComponentNode>(InstancedNode().GetTarget());
}
AMxCachedGraphicsComponentNode* Instance::InstancedAssembly() const {
  return RSe::Cast<AMxCachedGraphicsComponentNode>(InstancedNode().GetTarget());
}
PMxCachedGraphicsPartNode* Instance::InstancedPart() const {
  return RSe::Cast<PMxCachedGraphicsPartNode>(InstancedNode().GetTarget());
}

// Only a component is destroyed and let go; a node of another kind stays.
void Instance::DestroyInstancedNode() {
  KWxCachedGraphicsComponentNode* component = InstancedComponent();
  if (!component) return;
  component->Destroy(true);
  SetInstancedNode({});
}

// Listeners hear of real moves only, as an equal matrix returns early.
void Instance::SetPosition(const OlGeMatrix3d& matrix) {
  if (matrix == Matrix(nullptr)) return;
  SetMatrix(matrix);
  NotifyChanges(Transform);
}

// --- Changes of the occurrence ---------------------------------------------------------------------------------------

bool Instance::RespondToChange() {
  // Nothing is rebuilt here: the flag makes the next Update call UpdateComponent with `full` set.
  m_isEdited = true;
  const KWxCachedGraphicsComponentNode* component = InstancedComponent();
  if (component && component->GetSceneBuilder()) component->GetSceneBuilder()->SetCacheDirty(true);
  return true;
}

// Only what is shown lets go of its model. Unlike InvalidateLWRefs, this keeps the reactor's own
// reference and does not mark the node as edited.
void Instance::OnPreInstanceDeactivate() {
  if (KWxCachedGraphicsComponentNode* component = InstancedComponent()) component->InvalidateLWRefs();
}

// With an assembly below, this goes on through its instances, down the whole tree.
void Instance::InvalidateLWRefs() {
  m_reactor.InvalidateUFRxLWxRef();
  m_isEdited = true;
  if (KWxCachedGraphicsComponentNode* component = InstancedComponent()) component->InvalidateLWRefs();
}

bool Instance::Update(KWxCachedGraphicsSceneBuilder* builder) {
  if (!builder) return false;
  const WString key = m_path.MakePassiveKey();
  // This comes first because a move is itself a reason to update, and makes the update a full one.
  // A dirty key or a body override alone leads to an update that is not full.
  const bool hasMoved = UpdatePositionOverrides(builder);

  bool result = true;
  if (m_isEdited || hasMoved || builder->IsDirty(key) || !builder->GetOverrideMap(key).empty()) {
    if (IsUnresolved()) {
      // Cleared beforehand, because no member may be touched after a failed resolve. After success
      // it is set again, so that the component just shown gets a full update.
      m_isEdited = false;
      if (!ResolveInstance(builder)) return true;  // this node may be gone
      m_isEdited = true;
    }
    result = UpdateComponent(m_isEdited || hasMoved);
    // That has put the work features of an assembly where their own model has them.
    if (InstancedAssembly()) ApplyPositionOverrides(*builder);
  } else if (!builder->IsDirtyMapEmpty() || builder->IsPending(key)) {  // only an update ends the waiting
    if (PMxCachedGraphicsPartNode* part = InstancedPart()) part->Update(false);
  }

  // Overrides are collected whichever branch was taken, but after the update, which may have
  // changed the assembly.
  if (InstancedAssembly()) {
    CollectBodyOverrides(builder);
    CollectPositionOverrides(builder);
  }
  return result;
}

// An occurrence whose document is busy stays edited.
bool Instance::UpdateComponent(bool full) {
  KWxCachedGraphicsComponentNode* component = InstancedComponent();
  const bool result = component && component->Update(full);
  const KWxCachedGraphicsSceneBuilder* builder = component ? component->GetSceneBuilder() : nullptr;
  // Whether the document was busy is known only after the update, so the flag is settled last: a
  // pending key keeps it set, and anything else clears it.
  m_isEdited = builder && builder->IsPending(component->PassivePathStr());
  return result;
}

// The cheap refusals come before SceneDoc, which may load a document, so that nothing is loaded
// for an occurrence that is local, has no component or is suppressed by the root.
bool Instance::ResolveInstance(KWxCachedGraphicsSceneBuilder* builder) {
  UFRxInstance* instance = GetUFRxInstance();
  if (!builder || !instance || instance->IsLocal()) return false;
  const UFRxRep* rep = instance->Rep();
  if (!rep || !rep->Component() || builder->IsSuppressedByRoot(instance, m_path)) return false;
  FWxSceneDoc* document = rep->SceneDoc(UFRxDocument::MayLoad);
  if (!document) return false;
  const bool fromCache = document->GetDocumentType() == IFxDocument::Assembly && document->GraphicsFromCache();

  // This is the second resolve of an assembly that is shown already. Its boxes are moved by the
  // net position, which must happen once only; clearing the status keeps the next update from
  // doing it again.
  if (AMxCachedGraphicsComponentNode* assembly = InstancedAssembly()) {
    if (fromCache) assembly->ResetCachedBodyTransforms(NetPosition(*builder));
    Reregister(*builder);
    SetUnresolvedStatus(false);
    return true;
  }
  // An occurrence that cannot be resolved is still registered, so that it can be found by its key,
  // but the answer is false.
  if (!(instance->ResolverStatus() & UFRxInstance::Resolvable)) {
    Reregister(*builder);
    return false;
  }
  return ShowDocument(*builder, *document, fromCache);
}

// An assembly counts as unresolved until it is resolved once more, which brings the boxes of its bodies into place.
bool Instance::ShowDocument(KWxCachedGraphicsSceneBuilder& builder, FWxSceneDoc& document, bool fromCache) {
  builder.Remove(m_path.MakePassiveKey());
  builder.AddInstancedNode(this, m_path, fromCache, nullptr);
  const RSeRef<Instance> self(this);  // metadata that calls its own root a weld or an element would replace it
  builder.ApplyCacheGraphicsMetaData(self, &document);
  // The first test guards the second: InstancedNode may be read only while this node still lives.
  if (!self.HasTarget() || !InstancedNode().HasTarget()) return false;

  if (InstancedPart()) SetUnresolvedStatus(false);
  // Without cached graphics to show, the bodies are generated from the model right away.
  if (!fromCache) GenerateCachedBodyNodes();
  Invalidate(false, Structure);
  return true;
}

// Multiplies from the occurrence outwards: for "4:17" the result is first the matrix of 17, then
// that of 4 times it. A step without a registered node is passed over, adding nothing.
OlGeMatrix3d Instance::NetPosition(KWxCachedGraphicsSceneBuilder& builder) const {
  OlGeMatrix3d net;
  for (UFRxPassiveOccPath path = m_path; !path.InstanceIds().empty(); path.PopBack())
    if (TGxSceneNode* node = builder.Find(path).GetTarget()) net = node->Matrix(nullptr) * net;
  return net;
}

// The old entry goes first, since the node map refuses a key while another node lives under it.
void Instance::Reregister(KWxCachedGraphicsSceneBuilder& builder) {
  const WString key = m_path.MakePassiveKey();
  builder.Remove(key);
  builder.Add(key, this);
}

// Parts are updated at once and in full at whatever depth, while each assembly on the way is only
// marked as edited.
bool Instance::GenerateCachedBodyNodes() {
  if (const AMxCachedGraphicsComponentNode* assembly = InstancedAssembly()) {
    for (const RSeRef<TGxSceneNode>& child : LastToFirst(*assembly)) {
      if (auto* instance = RSe::Cast<Instance>(child.GetTarget())) instance->GenerateCachedBodyNodes();
      else if (auto* pattern = RSe::Cast<AMxCachedGraphicsPatternNode>(child.GetTarget()))
        pattern->GenerateCachedBodyNodes();
    }
    RespondToChange();  // its own sketches and work features come with its update
  } else if (PMxCachedGraphicsPartNode* part = InstancedPart()) {
    part->Update(true);
  }
  return true;
}

// --- As a scene node -------------------------------------------------------------------------------------------------

void Instance::Accept(TGxVisitor* visitor) {
  // The filter flag hides the occurrence from rendering only; other visitors go on in spite of it.
  const TGxNodeVisitFilter* filter = visitor->VisitFilter();
  if (filter && filter->GetFilterFlag(TGxNodeVisitFilter::CachedOccurrences) &&
      visitor->VisitorType() == TGxVisitor::Rendering)
    return;
  const TGxVisitedNode visited(visitor->Context(), this);
  // `visited` lasts until this walk is over. The qualified call always runs this class's version,
  // even if a derived class overrides AcceptForBBox.
  Instance::AcceptForBBox(visitor);
}

// The instance itself is visited in any case; what it shows follows only if the visitor goes below
// and it is a component.
void Instance::AcceptForBBox(TGxVisitor* visitor) {
  visitor->Visit(RSeRef<TGxInstanceNode>(this));
  if (visitor->GoesBelow() && InstancedComponent()) visitor->VisitBelow(InstancedNode());
}

// The range is used up on the way down and the path filled on the way back, innermost first. For
// the ids 4 and 17, instance 4 takes its id and passes the rest on; instance 17 takes the last,
// pushes what it shows and then itself, and 4 is pushed after it. A wrong id leaves both range and
// path as they were.
void Instance::FillInstanceScenePath(PassiveOccConstRange& occurrence, TGxScenePath& path) {
  if (occurrence.current == occurrence.end || *occurrence.current != m_id) return;
  ++occurrence.current;
  if (TGxSceneNode* instanced = InstancedNode().GetTarget()) {
    if (occurrence.current == occurrence.end) path.Push(instanced);
    else instanced->FillInstanceScenePath(occurrence, path);
  }
  path.Push(this);
}

// What is shown is invalidated before the instance itself.
void Instance::Invalidate(bool deep, std::int32_t code) {
  if (deep && InstancedNode().HasTarget()) InstancedNode()->Invalidate(deep, code);
  TGxInstanceNode::Invalidate(deep, code);
}

// The quoted name comes last, and so is the one that the node map's dump shows for this node. It
// is left out when no occurrence is found.
void Instance::Dump_Name(std::list<WString>& names) {
  TGxSceneNode::Dump_Name(names);
  if (const UFRxInstance* instance = GetUFRxInstance()) names.push_back(u"\"" + instance->Name() + u"\"");
}

void Instance::Dump_Attributes(RSeDumpAttrs& attrs) {
  TGxInstanceNode::Dump_Attributes(attrs);
  attrs.AddAttr(u"%FN7PassivePath", m_path.MakePassiveKey());
  attrs.AddAttr(u"Edited", m_isEdited);
  attrs.AddAttr(u"Id", m_id);
  attrs.AddAttr(u"IsUnresolved", IsUnresolved());
  attrs.AddAttr(u"IsPositionOutOfDate", IsPositionOutOfDate());
}

// --- Welds and rigid sets --------------------------------------------------------------------------------------------

bool KWxCachedGraphicsWeldBeadInstanceNode::GenerateCachedBodyNodes() {
  if (auto* weld = RSe::Cast<KWxCachedGraphicsWeldBeadNode>(InstancedNode().GetTarget())) weld->Update(true);
  return true;
}

// This key is separate from the key of the path, which the base destructor removes afterwards.
SCxCachedGraphicsSketchRigidInstanceNode::~SCxCachedGraphicsSketchRigidInstanceNode() {
  if (Builder()) Builder()->Remove(m_key);
}
