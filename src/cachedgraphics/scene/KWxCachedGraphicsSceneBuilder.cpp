/*
 * Builds and changes the tree of instance nodes that mirrors the occurrence model, and keeps the
 * map from path keys to those nodes. The constructor builds the whole tree below the root;
 * AddInstance later places single occurrences and decides for each whether an assembly's own cache
 * can serve or its document has to be loaded. Both ways end in Instantiate, which ties instance
 * node, component node, builder and map together. State for the next refresh, such as dirty marks,
 * overrides and selected design views, lies in the same map object until CleanDirtyMap empties it.
 */
#include "cachedgraphics/scene/KWxCachedGraphicsSceneBuilder.h"

#include "cachedgraphics/base/CachedKeys.h"
#include "cachedgraphics/scene/AMxCachedGraphicsComponentNode.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/KwTgCachedGraphicsUtil.h"
#include "cachedgraphics/scene/PMxCachedGraphicsPartNode.h"
#include "framework/core/IsA.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/model/AssemblyObjects.h"
#include "host/runtime/RSeNew.h"

#include <algorithm>

// The declaration is enough, since the class is only named as an argument of IsA.
class KWxWeldbeadInstanceNode;

using Builder = KWxCachedGraphicsSceneBuilder;

namespace {

// The parent's path is taken by value, so the caller's own stays unchanged and can serve for the
// next sibling.
UFRxPassiveOccPath PathOf(const UFRxInstance& instance, UFRxPassiveOccPath parentPath) {
  instance.AppendPath(parentPath);
  return parentPath;
}

// Only sets the status and never clears it. An instance that can still be resolved stays unmarked.
void MarkIfUnresolvable(AMxCachedGraphicsInstanceNode& node, const UFRxInstance& instance) {
  if (!(instance.ResolverStatus() & UFRxInstance::Resolvable) && instance.Unresolved()) node.SetUnresolvedStatus(true);
}

bool HasWeldBeads(const UFRxInstance& instance) {
  // A missing rep, document or scene root counts as having no weld beads.
  const FWxSceneDoc* document = instance.Rep() ? instance.Rep()->SceneDoc(UFRxDocument::MayLoad) : nullptr;
  const TGxGroupNode* root = document ? document->SceneRoot().GetTarget() : nullptr;
  return root && FindChild<TGxSceneNode>(*root, IsA<KWxWeldbeadInstanceNode>).HasTarget();
}

}  // namespace

Builder::KWxCachedGraphicsSceneBuilder(UFRxRep* rootRep, AMxCachedGraphicsInstanceNode* rootInstance,
                                       KWxCachedGraphicsComponentNode* rootComponent, TGxSpatialDBBridge* bridge,
                                       UFRxLWNotificationManager* notifications)
    : TGxCachedGraphicsSceneBuilder(bridge),
      m_rootRep(rootRep),
      m_rootComponent(rootComponent),
      m_nodes(std::make_unique<TGxCachedGraphicsNodeMap>()),
      m_notifications(notifications) {
  // Comes before InitSceneGraph, because each new component takes its builder from its parent, and
  // the chain starts at this root.
  if (rootComponent) rootComponent->SetSceneBuilder(this);
  m_nodes->Add(CachedKey::Root, rootInstance);
  // Settled before the graph is built: BuildSceneNodes gives up without a notification manager.
  // One that was passed in is kept.
  if (!m_notifications && rootRep && rootRep->Component())
    m_notifications = rootRep->Component()->LWNotificationManager(true);
  InitSceneGraph();
}

Builder::~KWxCachedGraphicsSceneBuilder() = default;

KWxCachedGraphicsComponentNode* Builder::GetCachedGraphicsRootComponentNode() const {
  return m_rootComponent.GetTarget();
}

// --- Nodes by key ----------------------------------------------------------------------------------------------------

void Builder::Add(const WString& key, RSeRef<TGxSceneNode> node) { m_nodes->Add(key, node); }
bool Builder::Remove(const WString& key) { return m_nodes->Remove(key); }
RSeRef<TGxSceneNode> Builder::Find(const WString& key) { return m_nodes->Find(key); }
RSeRef<TGxSceneNode> Builder::Find(const UFRxPassiveOccPath& path) { return m_nodes->Find(path); }

AMxCachedGraphicsInstanceNode* Builder::FindInstanceNode(const WString& key) const {
  // Null also when the key names a node of another class.
  return RSe::Cast<AMxCachedGraphicsInstanceNode>(m_nodes->Find(key));
}
AMxCachedGraphicsInstanceNode* Builder::FindInstanceNode(const UFRxPassiveOccPath& path) const {
  return FindInstanceNode(path.MakePassiveKey());
}

void Builder::SetLocalRootOccPath(RSeRef<TGxSceneNode> node) {
  auto* component = RSe::Cast<KWxCachedGraphicsComponentNode>(node.GetTarget());
  // The root component gets an empty path, and one below it the key of its instance. A node that
  // is no component leaves the local root as it was.
  if (component) m_localRoot = component == m_rootComponent.GetTarget() ? WString() : component->PassivePathStr();
}

// --- The tree of instances -------------------------------------------------------------------------------------------

bool Builder::InitSceneGraph() {
  KWxCachedGraphicsComponentNode* root = m_rootComponent.GetTarget();
  return m_rootRep && root && BuildSceneNodes(m_rootRep->Component(), *root, {}, false);
}

// Positions come from the model where that is loaded or they are forced, and else from the metadata later on.
bool Builder::BuildSceneNodes(UFRxComponent* component, KWxCachedGraphicsComponentNode& parent,
                              const UFRxPassiveOccPath& parentPath, bool forcePositions) {
  if (!component || !m_notifications) return false;
  for (std::int32_t i = 0, count = component->Instances(); i < count; ++i) {
    UFRxInstance* instance = component->Instance(i);
    // These get neither a node nor an entry in the map, so a later lookup by their path finds
    // nothing.
    if (!instance || instance->IsInstanceToFactory() || instance->HasBoundState(UFRx::Export)) continue;

    const UFRxPassiveOccPath path = PathOf(*instance, parentPath);
    AMxCachedGraphicsInstanceNode* node = NewInstanceNode(*instance, path);
    // Not announced, unlike the nodes that PlaceInstanceNode adds, for here a whole tree is being
    // built.
    parent.AddChild(node, false);
    node->SetBuilder(this);
    if (forcePositions || component->IsSceneDocLoaded()) node->SetPosition(GetTransform(instance));
    BuildInstancedNode(*node, *instance, parent, forcePositions);
  }
  return true;
}

void Builder::BuildInstancedNode(AMxCachedGraphicsInstanceNode& node, UFRxInstance& instance,
                                 KWxCachedGraphicsComponentNode& parent, bool forcePositions) {
  const UFRxPassiveOccPath& path = node.PassivePath();
  UFRxRep* rep = instance.Rep();
  const UFRxDocument* document = rep ? rep->Document() : nullptr;
  // Asked only where there is a document, so an occurrence without one is marked as unresolved but
  // not as suppressed.
  const bool isSuppressed = document && IsSuppressedByRoot(&instance, path);

  if (!document || isSuppressed || ContainsItself(*rep, path)) {
    if (isSuppressed) node.SetSuppressed(true);
    node.SetUnresolvedStatus(true);
    // Registered although it shows nothing, so that a later change can find the node by its path.
    m_nodes->Add(path.MakePassiveKey(), &node);
  } else if (document->Type() == UFRxDocument::Part || instance.IsLocal()) {
    // A local instance is shown as a part whatever the type of its document, and the tree does not
    // go deeper there.
    Instantiate(node, path, *RSe::New<PMxCachedGraphicsPartNode>(RSe::TransientSegment()), parent);
  } else if (document->Type() == UFRxDocument::Assembly) {
    auto* assembly = RSe::New<AMxCachedGraphicsComponentNode>(RSe::TransientSegment(), rep);
    Instantiate(node, path, *assembly, parent);
    // Has to follow Instantiate, which gives the assembly the builder that its children take over.
    // The path grows by one instance with each level.
    BuildSceneNodes(rep->Component(), *assembly, path, forcePositions);
  }
}

// Files may place each other in a circle. The occurrence that closes it stays empty.
bool Builder::ContainsItself(const UFRxRep& rep, const UFRxPassiveOccPath& path) const {
  // Say the root A places B as 1, and B places A as 2. For path {1} the walk compares B with A
  // only, and the result is false. For {1, 2} the first step compares A with A, and the result is
  // true. The component that the last id leads to is never compared, as that is the occurrence
  // itself.
  const UFRxComponent* placed = rep.Component();
  // Without instances there is nothing below to close a circle, so repeated simple components pass
  // at once.
  if (!placed || placed->Instances() == 0) return false;
  // Needs a notification manager; both callers check for it before they come here.
  const UFRxComponent* above = &m_notifications->Component();  // the root's, also where there is no root rep
  for (const std::uint32_t id : path.InstanceIds()) {
    if (above == placed) return true;
    // If an id is not found, the rest of the walk compares with null and the result is false.
    const UFRxInstance* instance = above ? above->FindInstance(id) : nullptr;
    above = instance ? instance->RefdComponent() : nullptr;
  }
  return false;
}

AMxCachedGraphicsInstanceNode* Builder::NewInstanceNode(UFRxInstance& instance, const UFRxPassiveOccPath& path) {
  UFRxLWCachedNotificationRecord* record = m_notifications ? m_notifications->CachedRecord(path) : nullptr;
  auto* node = RSe::New<AMxCachedGraphicsInstanceNode>(RSe::TransientSegment(), &instance, record, nullptr);
  node->PassivePath(path);
  return node;
}

// The one place where a component node is attached. What the instance showed before is destroyed
// first, so an existing node can be used again. The parent must have its builder by now, since the
// component takes it over.
void Builder::Instantiate(AMxCachedGraphicsInstanceNode& node, const UFRxPassiveOccPath& path,
                          KWxCachedGraphicsComponentNode& component, KWxCachedGraphicsComponentNode& parent) {
  const UFRxInstance* instance = node.GetUFRxInstance();
  node.DestroyInstancedNode();
  node.SetInstancedNode(&component);
  node.ShownDocument(instance ? instance->RefdDocument() : nullptr);
  m_nodes->Add(path.MakePassiveKey(), &node);
  component.SetSceneBuilder(parent.GetSceneBuilder());
  component.SetInstanceObserver(&node);
}

// --- Single instances ------------------------------------------------------------------------------------------------

bool Builder::AddInstance(UFRxInstance* instance, KWxCachedGraphicsComponentNode* parent,
                          const UFRxPassiveOccPath& parentPath) {
  parent = ParentOrRoot(parent);
  if (!instance || !parent) return false;
  // The order of the tests counts: a local instance goes its own way even when it is suppressed,
  // and a suppressed one is not asked for its rep.
  if (instance->IsLocal()) return AddLocalInstance(instance, parent, parentPath);
  if (instance->Suppressed()) return AddSuppressedInstance(*instance, *parent, PathOf(*instance, parentPath));
  UFRxRep* rep = instance->Rep();
  if (!rep || !rep->Component()) return AddUnresolvedInstance(instance, parent, parentPath);
  FWxSceneDoc* sceneDoc = rep->SceneDoc(UFRxDocument::MayLoad);
  // No node is placed in this case, unlike for an instance without a rep, which gets an empty one.
  if (!sceneDoc) return false;

  const UFRxPassiveOccPath path = PathOf(*instance, parentPath);
  // Only an assembly can be shown from its own cache here. Anything else goes the long way below,
  // through its document.
  const bool isCacheUsable =
      sceneDoc->GetDocumentType() == IFxDocument::Assembly && CachedGraphicsCanBeUsed(rep->Document(), sceneDoc, path);
  // Set before LoadOwnCache reads the cache of that document.
  if (isCacheUsable) sceneDoc->SetCacheContext(m_rootRep, path);

  const RSeRef<AMxCachedGraphicsInstanceNode> node = PlaceInstanceNode(*instance, *parent, path);
  AddInstancedNode(node, path, isCacheUsable, parent);
  // The metadata is applied to nodes that exist, so the tree below the instance has to be built
  // first.
  ApplyCacheGraphicsMetaData(node, sceneDoc);
  ReactCacheGraphicsUFR();
  if (isCacheUsable) {
    LoadOwnCache(path);
    return true;
  }

  // Reached without a usable cache: the bodies are generated from what is there, and the document
  // is left to the deferred load for the design view.
  if (node.HasTarget()) node->GenerateCachedBodyNodes();
  LoadDocAndDeferCachedSceneNodeToRealForDesignView(rep, path);
  return true;
}

// At once: the bodies that assemblies replace are collected before the next compile, and need their leaves. The planes
// of the assembly's own sketches are not in that cache, so it counts as edited.
void Builder::LoadOwnCache(const UFRxPassiveOccPath& assembly) {
  AMxCachedGraphicsInstanceNode* instance = FindInstanceNode(assembly);
  if (!instance || !instance->InstancedComponent()) return;
  // Works without a compile context, as PreCompile accepts null and then loads without a graphics
  // context.
  instance->InstancedComponent()->PreCompile(nullptr);
  instance->RespondToChange();
}

// Its document may well be there, but a component node would show it as soon as it changes.
bool Builder::AddSuppressedInstance(UFRxInstance& instance, KWxCachedGraphicsComponentNode& parent,
                                    const UFRxPassiveOccPath& path) {
  AMxCachedGraphicsInstanceNode* node = PlaceInstanceNode(instance, parent, path);
  // The node may have been in use before; what it showed has to go, since only new nodes are
  // empty.
  node->DestroyInstancedNode();
  node->SetSuppressed(true);
  node->SetUnresolvedStatus(true);
  m_nodes->Add(path.MakePassiveKey(), node);
  ReactCacheGraphicsUFR();
  return true;
}

bool Builder::AddLocalInstance(UFRxInstance* instance, KWxCachedGraphicsComponentNode* parent,
                               const UFRxPassiveOccPath& parentPath) {
  parent = ParentOrRoot(parent);
  if (!instance || !instance->IsLocal() || !parent) return false;

  const UFRxPassiveOccPath path = PathOf(*instance, parentPath);
  AMxCachedGraphicsInstanceNode* node = PlaceInstanceNode(*instance, *parent, path);
  AddInstancedNode(node, path, false, parent);
  // One weld bead node is enough for a parent, so a second local instance with beads ends here.
  if (!HasWeldBeads(*instance) || parent->FindWeldBeadInstanceNode().HasTarget()) return true;

  // Gets the address of the pointer and may change it, so the node is looked up again by its path
  // afterwards.
  ApplyWeldNode(&node);
  if (auto* weld = FindInstanceNode(path)) weld->GenerateCachedBodyNodes();
  return true;
}

// Leaves an empty node that can be found by its path. It gets the unresolved status only if the
// resolver cannot help, as MarkIfUnresolvable decides.
bool Builder::AddUnresolvedInstance(UFRxInstance* instance, KWxCachedGraphicsComponentNode* parent,
                                    const UFRxPassiveOccPath& parentPath) {
  parent = ParentOrRoot(parent);
  if (!instance || !parent) return false;

  const UFRxPassiveOccPath path = PathOf(*instance, parentPath);
  AMxCachedGraphicsInstanceNode* node = PlaceInstanceNode(*instance, *parent, path);
  node->DestroyInstancedNode();
  m_nodes->Add(path.MakePassiveKey(), node);
  MarkIfUnresolvable(*node, *instance);
  return true;
}

// False leaves the node registered but without a new component. ContainsItself comes last in the
// test below because it relies on the rep and the notification manager that are checked before it.
bool Builder::AddInstancedNode(RSeRef<AMxCachedGraphicsInstanceNode> node, const UFRxPassiveOccPath& path,
                               bool isCacheUsable, KWxCachedGraphicsComponentNode* parent) {
  parent = ParentOrRoot(parent);
  if (!node.HasTarget()) return false;

  const UFRxInstance* instance = node->GetUFRxInstance();
  UFRxRep* rep = instance ? instance->Rep() : nullptr;
  if (!rep || !rep->Document() || !m_notifications || !parent || ContainsItself(*rep, path)) {
    if (instance) MarkIfUnresolvable(*node.GetTarget(), *instance);
    m_nodes->Add(path.MakePassiveKey(), node);
    return false;
  }
  if (rep->Document()->Type() == UFRxDocument::Part || instance->IsLocal()) {
    Instantiate(*node.GetTarget(), path, *RSe::New<PMxCachedGraphicsPartNode>(RSe::TransientSegment()), *parent);
    return true;
  }
  auto* assembly = RSe::New<AMxCachedGraphicsComponentNode>(RSe::TransientSegment(), TGxCGIOCmdArgs::Addition, rep);
  Instantiate(*node.GetTarget(), path, *assembly, *parent);
  // Without a usable cache the positions below are forced from the model. With one, an unloaded
  // component leaves them to the metadata.
  assembly->UseCacheGraphics(isCacheUsable);
  return !rep->Component() || BuildSceneNodes(rep->Component(), *assembly, path, !isCacheUsable);
}

// The node that the occurrence has, or else a new one that views are told of.
AMxCachedGraphicsInstanceNode* Builder::PlaceInstanceNode(UFRxInstance& instance,
                                                          KWxCachedGraphicsComponentNode& parent,
                                                          const UFRxPassiveOccPath& path) {
  // Searched through the parent's builder, so adding the same occurrence twice gives one node.
  // Position, path and builder are set again on a node that was found, as they may have changed.
  auto* node = RSe::Cast<AMxCachedGraphicsInstanceNode>(parent.GetNodeAtOccPath(path).GetTarget());
  if (!node) {
    node = NewInstanceNode(instance, path);
    parent.AddChild(node, true);
  }
  node->SetPosition(GetTransform(&instance));
  node->PassivePath(path);
  node->SetBuilder(this);
  return node;
}

KWxCachedGraphicsComponentNode* Builder::ParentOrRoot(KWxCachedGraphicsComponentNode* parent) const {
  return parent ? parent : m_rootComponent.GetTarget();
}

// --- Asking the occurrence model -------------------------------------------------------------------------------------

bool Builder::CachedGraphicsCanBeUsed(UFRxDocument* document, FWxSceneDoc* sceneDoc, const UFRxPassiveOccPath& path) {
  // A cache shows the document as it was stored, so unsaved changes rule it out, and so does a
  // design view other than the one selected for this path.
  return document && sceneDoc && sceneDoc->GraphicsFromCache() && !sceneDoc->IsDirty(true) &&
         document->LastActiveDesignView() == GetSelectedDVName(path.MakePassiveKey());
}

bool Builder::IsSuppressedByRoot(UFRxInstance* instance, const UFRxPassiveOccPath& path) const {
  // Either way of suppressing is enough. Without a root rep nothing counts as suppressed.
  return m_rootRep &&
         (m_rootRep->IsInstanceSuppressed(instance, path) || m_rootRep->IsSuppressedByLegacySysLOD(instance, path));
}

// With {1, 2, 3} edited in place, assembly {1} has no say over {1, 2, 3, 4}, which lies within the
// edited one, but has over {1, 5} and {1, 5, 6}. An assembly at depth three or more always has it,
// and so has any when nothing is edited. The lengths are compared first because std::equal reads
// as many ids as the edited path has.
bool Builder::HasSayWithin(const UFRxPassiveOccPath& assembly, const UFRxPassiveOccPath& occurrence) const {
  const std::vector<std::uint32_t>&edited = m_editedInPlace.InstanceIds(), &ids = occurrence.InstanceIds();
  const bool isAround = assembly.InstanceIds().size() < edited.size();
  return !isAround || ids.size() < edited.size() || !std::equal(edited.begin(), edited.end(), ids.begin());
}

OlGeMatrix3d Builder::GetTransform(UFRxInstance* instance) {
  const RDxComponentInstance* model = AmRx::InstanceOf(instance).GetTarget();
  // An instance whose model object is not there is placed at the origin of its parent.
  return model ? model->GetTransform() : OlGeMatrix3d::kIdentity;
}

UFRxInstance* Builder::FindUFRxInstance(const UFRxPassiveOccPath& path) const {
  UFRxActiveOccPath active;
  if (m_rootRep) path.ActiveOccPath(m_rootRep, active, nullptr, nullptr, nullptr, nullptr);
  return active.Last();
}

UFRxInstance* Builder::FindUFRxInstance(const char16_t* key) const {
  return key ? FindUFRxInstance(UFRxPassiveOccPath(key)) : nullptr;
}

bool Builder::ReactCacheGraphicsUFR() { return KwTgCachedGraphicsUtil::ReactCacheGraphicsUFR(m_rootRep); }

// --- What the next refresh has to know -------------------------------------------------------------------------------

void Builder::SetDirty(const WString& key) {
  // Stays set when CleanDirtyMap empties the marks, so it tells that something was dirty at some
  // time, not which path.
  m_isCacheDirty = true;
  m_nodes->SetDirty(key);
}
bool Builder::IsDirty(const WString& key) const { return m_nodes->IsDirty(key); }
bool Builder::IsDirtyMapEmpty() const { return m_nodes->IsDirtyMapEmpty(); }

void Builder::LoadNodesOnDeferredList() {
  // The list itself is kept, so a second call marks the same paths again.
  for (const WString& key : m_deferredPaths) SetDirty(key);
}

void Builder::SetDeferred(const WString& key, bool deferred) { m_nodes->SetDeferred(key, deferred); }
bool Builder::IsDeferred(const WString& key) const { return m_nodes->IsDeferred(key); }
void Builder::SetPending(const WString& key, bool pending) { m_nodes->SetPending(key, pending); }
bool Builder::IsPending(const WString& key) const { return m_nodes->IsPending(key); }
bool Builder::HasPending() const { return m_nodes->HasPending(); }

void Builder::AddOverride(const WString& key, const OverrideBodyMap& bodies) { m_nodes->AddOverride(key, bodies); }
OverrideBodyMap Builder::GetOverrideMap(const WString& key) const { return m_nodes->GetOverrideMap(key); }
std::map<WString, OverrideBodyMap> Builder::GetOverrideMap() const { return m_nodes->GetOverrideMap(); }

bool Builder::AddPositionOverride(const WString& key, const PositionOverrideData& position) {
  return m_nodes->AddPositionOverride(key, position);
}
bool Builder::FindPositionOverrides(const WString& key, std::vector<PositionOverrideData>& found) const {
  return m_nodes->FindPositionOverrides(key, found);
}

WString Builder::GetSelectedDVName(const WString& key) { return m_nodes->SelectedDesignViews()[key]; }
void Builder::InsertSelectedDVName(const WString& key, const WString& name) {
  m_nodes->SelectedDesignViews()[key] = name;
}

// Drops overrides and selected design views along with the marks, so a refresh has to read them
// before this call. CachedGraphicsCanBeUsed compares with those names too.
void Builder::CleanDirtyMap() {
  m_nodes->CleanDirtyMap();
  m_nodes->RemoveStalePaths(m_rootRep);
  CleanOverrideMap();
  CleanPositionOverrideMap();
  CleanDVNameMap();
}
void Builder::CleanOverrideMap() { m_nodes->CleanOverrideMap(); }
void Builder::CleanPositionOverrideMap() { m_nodes->CleanPositionOverrideMap(); }
void Builder::CleanDVNameMap() { m_nodes->SelectedDesignViews().clear(); }

// --- Dump ------------------------------------------------------------------------------------------------------------

void Builder::Dump_Name(std::list<WString>& names) {
  TGxCachedGraphicsSceneBuilder::Dump_Name(names);
  names.emplace_back(u"CGSceneBuilder");
}

void Builder::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  TGxCachedGraphicsSceneBuilder::Dump_Children(kind, name, children);
  if (kind != AllChildren) return;
  // Root rep and root component are left out when null, so the list gets no empty entries from
  // here.
  if (m_rootRep) children.push_back(m_rootRep);
  if (TGxSceneNode* root = m_rootComponent.GetTarget()) children.push_back(root);
  children.push_back(m_nodes.get());
}

void Builder::Dump_Attributes(RSeDumpAttrs& attrs) {
  TGxCachedGraphicsSceneBuilder::Dump_Attributes(attrs);
  attrs.AddAttr(u"LocalRootOccPath", m_localRoot);
  attrs.AddAttr(u"CacheDirty", m_isCacheDirty);
}
