// Loading a cache, and the nodes that its items become.

#include "cachedgraphics/base/CachedKeys.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/CachedBodyNodes.h"
#include "cachedgraphics/scene/KWxCachedGraphicsSceneBuilder.h"
#include "cachedgraphics/scene/PMxCachedGraphicsPartNode.h"
#include "cachedgraphics/scene/SCxCachedGraphicsSketchNode.h"
#include "host/cachedgraphics/CGxCacheFile.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/retained/TGxSpatialDBBridge.h"
#include "host/scene/view/TGxSVxClientContext.h"

#include <optional>

namespace {

using Builder = KWxCachedGraphicsSceneBuilder;
using Node = RSeRef<TGxSceneNode>;

using Component = KWxCachedGraphicsComponentNode;
using ClientFeature = KWxCachedGraphicsClientFeatureNode;
using Custom = KWxCachedGraphicsCustomNode;
using Container = KWxCachedGraphicsCustomGraphicsGroupDLContainerNode;
using CustomBody = KWxCachedGraphicsCustomBodyNode;
using CustomList = KWxCachedGraphicsCustomGraphicsGroupDLNode;
using MeshGroup = KWxCachedGraphicsMeshGroupNode;
using MeshFeature = KWxCachedGraphicsMeshFeatureNode;
using MeshBody = KWxCachedGraphicsMeshBodyNode;

// Callers hand in empty references as well as nodes of other classes, and take a null result for
// "not there". The getters below rely on this to pass a missing link on without a check of their
// own.
template <class T>
T* As(const RSeRefBase& node) {
  return RSe::Cast<T>(node.Target());
}

// One link of a chain: the first child of that kind and id, if it is a T. The parent may be null.
template <class T>
T* Child(const TGxGroupNode* parent, TGxSceneNode::ENodeType kind, std::uint32_t id) {
  // The id and the kind choose the child, and the cast comes only afterwards. A child that matches
  // both but is of another class therefore gives null, and the search does not go on to a later
  // one.
  return parent ? As<T>(parent->FindChildNode(id, kind)) : nullptr;
}

// Without a parent the node is made all the same, and is the caller's.
template <class T, class Owner>
T* NewChild(Component* parent, const Owner& owner, bool announce) {
  // The parent, where the child hangs, and the owner, which its constructor gets, are separate
  // arguments because they can differ: a custom body hangs below its container but is given the
  // component. The child is attached before any id is set on it.
  T* child = RSe::New<T>(RSe::TransientSegment(), owner);
  if (parent) parent->AddChild(child, announce);
  return child;
}

template <class T>
T* NewGroup(Component* parent, RSeRef<Component> owner, std::uint32_t id, bool announce) {
  // Unlike NewChild, this makes nothing without a parent, so a failed cast in a caller ends here
  // as null.
  if (!parent) return nullptr;
  T* group = NewChild<T>(parent, owner, announce);
  // Child searches by this id, so without it the next leaf with the same ids would not find the
  // group and would make a second one.
  group->SetNodeId(id);
  return group;
}

// Answers the custom node for the ids and makes up to two links on the way. The component must not
// be null; both callers check that first.
Custom* FindOrMakeCustomNode(Builder& builder, Component* component, const TGxCustomNodeIds& ids, bool announce) {
  RSeRef<ClientFeature> feature = builder.GetCachedGraphicsClientFeatureNode(component, ids);
  if (!feature.HasTarget()) feature = builder.MakeCachedGraphicsClientFeatureNode(component, ids, announce);
  // The search starts again at the component and passes through the client feature. If the feature
  // was made just now it has no children yet, so this finds nothing and the custom node is made
  // below it.
  RSeRef<Custom> custom = builder.GetCachedGraphicsCustomNode(component, ids);
  if (!custom.HasTarget()) custom = builder.MakeCachedGraphicsCustomNode(feature, ids, announce);
  return custom.GetTarget();
}

// A last id 0 stands for the occurrence before it.
WString OccurrenceKey(const WString& key) {
  // Two ids take at least three characters: a digit, a separator and a digit. A shorter key holds
  // a single id and is left alone, so that the key "0" does not lose its only id and turn into the
  // empty key of the root.
  constexpr std::size_t c_shortestOfTwoIds = 3;
  if (key.size() < c_shortestOfTwoIds) return key;
  UFRxPassiveOccPath path(key, true);
  // With the ids 4, 7, 0 the result is the key of 4, 7, while 4, 7 comes back unchanged. Only one
  // trailing 0 is dropped.
  if (path.Back() != 0) return key;
  path.PopBack();
  return path.MakePassiveKey();
}

}  // namespace

// --- Loading ---------------------------------------------------------------------------------------------------------

bool Builder::LoadCachedGraphics(TGxCGIOCmdArgs* args) {
  // The arguments must name a source, either an open storage or a file path; the storage wins when
  // both are given. The structure belongs to the caller but is written to here: the path is
  // cleared, the list of deferred paths is set, and the cache property is filled in when the file
  // is opened here.
  if (!args || !(args->storage || args->filePath) || !m_bridge) return false;

  // Both stand outside the block below because the bridge reads from the storage after that block
  // ends. The holder is declared after the file, so it is released before the file goes.
  std::optional<CGx::CacheStorage> file;
  UTxHolder<Ns::IStorageBase> opened;
  if (!args->storage) {
    file.emplace(args->filePath);
    if (file->IsOpen()) opened = file->GetQVRCacheStorage(false);
    // The storage is put into the arguments only after the property was read, so a failure here
    // leaves them without a pointer to a storage that is about to be released.
    if (!opened || !file->ReadProperty(CGx::CacheProperty, &args->cacheProperty)) return false;
    args->storage = opened.object;
  }
  args->filePath = nullptr;
  // The bridge gets the builder's own list, not a copy. The pointer stays in the arguments after
  // the call, so it must not be used once the builder is gone.
  args->deferredPaths = &m_deferredPaths;
  const bool isLoaded = m_bridge->LoadCachedGraphics(args);
  // Only a storage opened here is taken out again; one that the caller supplied stays in the
  // arguments.
  if (opened) args->storage = nullptr;  // it closes here
  return isLoaded;
}

// Loads the document's own cache below a preview node. Storage and metadata are both fetched
// before anything is loaded, so if either is missing the preview stays untouched.
bool Builder::LoadCachedGraphicsToPreviewSceneNode(FWxSceneDoc* document, TGxCachedGraphicsPreviewSceneNode* preview) {
  if (!document || !m_bridge) return false;
  const UTxHolder<Ns::IStorageBase> storage = document->GraphicsCacheStorage();
  if (!storage) return false;

  CGx::CacheMetaDataMap metaData;
  if (const UTxHolder<CGx::CacheMetaDataSource> source = document->CacheMetaData()) source->Fill(metaData);
  else return false;

  TGxSVxClientContext* client = TGxSVxClientContext::Get();
  TGxCGIOCmdArgs args{.storage = storage.object,
                      .clientValue = client ? client->GetGraphicsContext(document) : nullptr,
                      .mode = TGxCGIOCmdArgs::Addition,
                      .builder = this,
                      .cacheProperty = document->CacheProperty(),
                      .schemaRevision = CGx::CacheStorage::GetCurrentSchemaRevisionNumber(),
                      .flag = 1,
                      .previewNode = preview};
  const bool isLoaded = m_bridge->LoadCachedGraphics(&args);
  // The metadata is applied even if the load reported failure, and its own result is dropped: the
  // answer speaks for the load alone.
  ApplyCacheGraphicsMetaDataForPreview(metaData, preview);
  return isLoaded;
}

void Builder::GetCachedGraphicsDebugInfo(std::vector<TGxCacheDebugNode*>& nodes) {
  if (m_bridge) m_bridge->GetDebugInfo(nodes);
}

// Turns one item of a cache into its leaf. The key leads to the instance node, and what that node
// holds decides the rest: a rigid set takes a sketch of its own, a sketch goes through
// GetOrAddSketchNode, and other kinds are left to the component. An unknown occurrence gives an
// empty reference, not a new instance.
RSeRef<TGxCachedGraphicsSceneNode> Builder::Add(const WString& key, std::int32_t id, TGxSceneNode::ENodeType kind,
                                                const TGxCustomNodeIds& customIds, const TGxMeshNodeIds& meshIds) {
  const WString occurrence = OccurrenceKey(key);
  auto* instance = FindInstanceNode(occurrence);
  if (!instance) return {};
  // The rigid set gets the key as it came, not the shortened one, because AddToRigidSet cuts it at
  // another separator and builds the sketch key from the whole of it.
  if (RSe::Cast<SCxCachedGraphicsSketchRigidInstanceNode>(instance)) return AddToRigidSet(*instance, key, id);

  Component* component = instance->InstancedComponent();
  if (!component || component->IsRoot()) return {};
  // The sketch node is only the holder; what the cache fills is the display list below it, so that
  // is what is returned.
  if (kind == TGxSceneNode::PlanarSketch || kind == TGxSceneNode::CachedSketch)
    return GetOrAddSketchNode(component, occurrence, id)->GetDisplayListNode();
  return component->GetOrAddCachedBodyNode(id, kind, true, customIds, meshIds);
}

RSeRef<TGxCachedGraphicsSceneNode> Builder::AddToRigidSet(AMxCachedGraphicsInstanceNode& rigidSet, const WString& key,
                                                          std::int32_t sketchId) {
  // Without the separator, find gives npos and substr keeps the whole key.
  const WString occurrence = key.substr(0, key.find(CachedKey::BeforeLeaf));
  const auto* instance = FindInstanceNode(occurrence);
  if (!instance || !instance->InstancedComponent()) return {};

  // With no component the sketch gets no parent, so the set has to take it over in the lines
  // below.
  const RSeRef<SCxCachedGraphicsSketchNode> sketch = GetOrAddSketchNode({}, key, sketchId);
  // A set holds one sketch node at a time. Loading the same sketch again finds the registered
  // node, which must survive; a different sketch id destroys the old node before the new one takes
  // its place.
  if (rigidSet.InstancedNode() != sketch) rigidSet.DestroyInstancedNode();  // nobody else would
  rigidSet.SetInstancedNode(sketch);
  return sketch->GetDisplayListNode();
}

RSeRef<SCxCachedGraphicsSketchNode> Builder::GetOrAddSketchNode(RSeRef<Component> component, const WString& key,
                                                                std::int32_t sketchId) {
  const auto id = static_cast<std::uint32_t>(sketchId);
  Component* parent = component.GetTarget();
  WString sketchKey = key;
  // The separator tells the two uses apart, so a sketch below a component and one in a rigid set
  // get different keys even for the same occurrence and id.
  AppendOccIdKey(sketchKey, id, true, parent ? CachedKey::BeforeLeaf : CachedKey::BeforeId);

  // The map is asked first, then the children of the component. Only when both fail is a node
  // made, given its key, attached if there is a parent, and registered for the next call.
  if (auto* registered = RSe::Cast<SCxCachedGraphicsSketchNode>(m_nodes->Find(sketchKey))) return registered;
  if (auto* child = Child<SCxCachedGraphicsSketchNode>(parent, TGxSceneNode::Plain, id)) return child;

  auto* sketch = RSe::New<SCxCachedGraphicsSketchNode>(RSe::TransientSegment(), this, sketchId);
  sketch->PassivePathStr(sketchKey);
  if (parent) parent->AddChild(sketch, true);
  m_nodes->Add(sketchKey, sketch);
  return sketch;
}

// --- Leaves right below a component ----------------------------------------------------------------------------------

RSeRef<TGxCachedGraphicsSceneNode> Builder::MakeCachedGraphicsSceneNode(Node parent, TGxSceneNode::ENodeType kind,
                                                                        bool announce) {
  auto* owner = As<Component>(parent);
  if (!owner) return {};
  switch (kind) {
    case TGxSceneNode::Body:
      return MakeCachedGraphicsBodyNode(parent, announce);
// Each entry of the included list becomes one case that makes its cached node class, with the
// component as both parent and owner. A work feature added to that list needs no line here.
#define WORK_FEATURE(Kind, Node, CachedNode, ...) \
  case TGxSceneNode::Kind:                        \
    return NewChild<CachedNode>(owner, owner, announce);
#include "framework/attributes/WorkFeatures.def"
    case TGxSceneNode::Sketch3D:
      return NewChild<S3xCachedGraphicsSketch3dNode>(owner, owner, announce);
    case TGxSceneNode::CachedSketch:
      // For this kind the parent has to be the sketch node itself, since the display list takes it
      // as its owner.
      return NewChild<TGxCachedGraphicsSketchDisplayListNode>(owner, As<SCxCachedGraphicsSketchNode>(parent), announce);
    // The remaining kinds are spelled out instead of falling under a default label, so that a
    // compiler which warns about unhandled enumerators points here when a kind is added.
    case TGxSceneNode::ClientFeature:  // these stand in groups of their own
    case TGxSceneNode::CustomBody:
    case TGxSceneNode::CustomGraphics:
    case TGxSceneNode::CustomGraphicsGroup:
    case TGxSceneNode::MeshBody:
    case TGxSceneNode::MeshGroup:
    case TGxSceneNode::MeshFeature:
    case TGxSceneNode::PlanarSketch:
    case TGxSceneNode::RigidSetInstance:
    case TGxSceneNode::PatternInstance:
    case TGxSceneNode::Plain:  // and these in no cache
    case TGxSceneNode::PointCloud:
    case TGxSceneNode::OrlaEntity:
    case TGxSceneNode::SketchImage:
    case TGxSceneNode::Annotation3D:
      break;
  }
  return {};
}

RSeRef<PMxCachedGraphicsBodyNode> Builder::MakeCachedGraphicsBodyNode(Node parent, bool announce) {
  auto* owner = As<Component>(parent);
  return owner ? NewChild<PMxCachedGraphicsBodyNode>(owner, owner, announce) : nullptr;
}

// Only looks, and makes nothing. The key must be that of the occurrence itself, as a trailing 0 is
// not dropped here the way Add does it. Custom and mesh ids are passed empty; the leaves of those
// chains have getters that take the ids.
RSeRef<TGxCachedGraphicsSceneNode> Builder::GetCachedGraphicsComponentSceneNode(const WString& key, std::int32_t id,
                                                                                TGxSceneNode::ENodeType kind) {
  const auto* instance = FindInstanceNode(key);
  Component* component = instance ? instance->InstancedComponent() : nullptr;
  return component ? component->GetCachedBodyNode(id, kind, {}, {}) : nullptr;
}

RSeRef<PMxCachedGraphicsBodyNode> Builder::GetCachedGraphicsBodyNode(const WString& key, std::int32_t id) {
  const auto* instance = FindInstanceNode(key);
  PMxCachedGraphicsPartNode* part = instance ? instance->InstancedPart() : nullptr;
  return part ? As<PMxCachedGraphicsBodyNode>(part->GetCachedBodyNode(id, TGxSceneNode::Body, {}, {})) : nullptr;
}

RSeRef<TGxCachedGraphicsSketchDisplayListNode> Builder::GetCachedGraphicsSketchNode(const WString& key,
                                                                                    std::int32_t id) {
  return As<TGxCachedGraphicsSketchDisplayListNode>(
      GetCachedGraphicsComponentSceneNode(key, id, TGxSceneNode::PlanarSketch));
}

RSeRef<S3xCachedGraphicsSketch3dNode> Builder::GetCachedGraphicsSketch3dNode(const WString& key, std::int32_t id) {
  return As<S3xCachedGraphicsSketch3dNode>(GetCachedGraphicsComponentSceneNode(key, id, TGxSceneNode::Sketch3D));
}

// --- The graphics of clients -----------------------------------------------------------------------------------------

RSeRef<ClientFeature> Builder::GetCachedGraphicsClientFeatureNode(Node parent, const TGxCustomNodeIds& ids) {
  return Child<ClientFeature>(As<Component>(parent), TGxSceneNode::ClientFeature, ids.clientFeatureId);
}

// Each getter of this chain takes the component and walks down anew through the getter before it,
// so the first missing link makes the whole search answer null.
RSeRef<Custom> Builder::GetCachedGraphicsCustomNode(Node parent, const TGxCustomNodeIds& ids) {
  const ClientFeature* feature = GetCachedGraphicsClientFeatureNode(parent, ids).GetTarget();
  return Child<Custom>(feature, TGxSceneNode::CustomGraphics, ids.customNodeId);
}

RSeRef<Container> Builder::GetCachedGraphicsCustomGroupDLContainerNode(Node parent, const TGxCustomNodeIds& ids) {
  const Custom* custom = GetCachedGraphicsCustomNode(parent, ids).GetTarget();
  return Child<Container>(custom, TGxSceneNode::CustomGraphicsGroup, ids.containerId);
}

// Display lists stand right below the custom node, beside the containers and under the same kind.
// The search tells the two apart by id alone, and the class is checked only on the child it found.
RSeRef<CustomList> Builder::GetCachedGraphicsCustomGroupDLNode(Node parent, const TGxCustomNodeIds& ids,
                                                               std::int32_t id) {
  const Custom* custom = GetCachedGraphicsCustomNode(parent, ids).GetTarget();
  return Child<CustomList>(custom, TGxSceneNode::CustomGraphicsGroup, static_cast<std::uint32_t>(id));
}

RSeRef<CustomBody> Builder::GetCachedGraphicsCustomBodyNode(Node parent, const TGxCustomNodeIds& ids, std::int32_t id) {
  const Container* container = GetCachedGraphicsCustomGroupDLContainerNode(parent, ids).GetTarget();
  return Child<CustomBody>(container, TGxSceneNode::CustomBody, static_cast<std::uint32_t>(id));
}

RSeRef<ClientFeature> Builder::MakeCachedGraphicsClientFeatureNode(Node parent, const TGxCustomNodeIds& ids,
                                                                   bool announce) {
  auto* component = As<Component>(parent);
  return NewGroup<ClientFeature>(component, component, ids.clientFeatureId, announce);
}

// The parent here is the client feature, whereas the getter of the same name starts at the
// component. The new node is still owned by the component, which the feature hands on.
RSeRef<Custom> Builder::MakeCachedGraphicsCustomNode(Node parent, const TGxCustomNodeIds& ids, bool announce) {
  auto* feature = As<ClientFeature>(parent);
  return feature ? NewGroup<Custom>(feature, feature->ComponentNode(), ids.customNodeId, announce) : nullptr;
}

RSeRef<Container> Builder::MakeCachedGraphicsCustomDLContainerNode(Node parent, const TGxCustomNodeIds& ids,
                                                                   bool announce) {
  auto* custom = As<Custom>(parent);
  return custom ? NewGroup<Container>(custom, custom->ComponentNode(), ids.containerId, announce) : nullptr;
}

RSeRef<CustomBody> Builder::MakeCachedGraphicsCustomBodyNode(Node parent, const TGxCustomNodeIds& ids, bool announce) {
  auto* component = As<Component>(parent);
  if (!component) return {};
  Custom* custom = FindOrMakeCustomNode(*this, component, ids, announce);
  // The custom node is there by now, so this search can fail only at the container, which is then
  // made below it.
  RSeRef<Container> container = GetCachedGraphicsCustomGroupDLContainerNode(parent, ids);
  if (!container.HasTarget()) container = MakeCachedGraphicsCustomDLContainerNode(custom, ids, announce);
  return NewChild<CustomBody>(container.GetTarget(), component, announce);
}

RSeRef<TGxCachedGraphicsSceneNode> Builder::MakeCachedGraphicsCustomDLNode(Node parent, const TGxCustomNodeIds& ids,
                                                                           bool announce) {
  auto* component = As<Component>(parent);
  if (!component) return {};
  // No container is made here: the list hangs directly on the custom node, where
  // GetCachedGraphicsCustomGroupDLNode looks for it.
  return NewChild<CustomList>(FindOrMakeCustomNode(*this, component, ids, announce), component, announce);
}

// --- Meshes ----------------------------------------------------------------------------------------------------------

RSeRef<MeshGroup> Builder::GetCachedGraphicsMeshGroupNode(Node parent, const TGxMeshNodeIds& ids) {
  return Child<MeshGroup>(As<TGxGroupNode>(parent), TGxSceneNode::MeshGroup, ids.meshGroupId);
}

RSeRef<MeshFeature> Builder::GetCachedGraphicsMeshFeatureNode(Node group, const TGxMeshNodeIds& ids) {
  return Child<MeshFeature>(As<MeshGroup>(group), TGxSceneNode::MeshFeature, ids.meshFeatureId);
}

RSeRef<MeshBody> Builder::GetCachedGraphicsMeshBodyNode(Node parent, const TGxMeshNodeIds& ids, std::int32_t id) {
  const RSeRef<MeshFeature> feature =
      GetCachedGraphicsMeshFeatureNode(GetCachedGraphicsMeshGroupNode(parent, ids), ids);
  return Child<MeshBody>(feature.GetTarget(), TGxSceneNode::MeshBody, static_cast<std::uint32_t>(id));
}

RSeRef<MeshGroup> Builder::MakeCachedGraphicsMeshGroupNode(Node parent, const TGxMeshNodeIds& ids, bool announce) {
  auto* component = As<Component>(parent);
  return NewGroup<MeshGroup>(component, component, ids.meshGroupId, announce);
}

// Takes the mesh group, not the component. In this chain the owner is the node directly above,
// where the custom chain passes the component all the way down.
RSeRef<MeshFeature> Builder::MakeCachedGraphicsMeshFeatureNode(Node parent, const TGxMeshNodeIds& ids, bool announce) {
  auto* group = As<MeshGroup>(parent);
  return NewGroup<MeshFeature>(group, group, ids.meshFeatureId, announce);
}

RSeRef<MeshBody> Builder::MakeCachedGraphicsMeshBodyNode(Node parent, const TGxMeshNodeIds& ids, bool announce) {
  if (!As<Component>(parent)) return {};
  // With group 2 and feature 5, the first body makes both links, a second body with the same ids
  // finds both and adds only itself, and one with feature 6 reuses the group and makes just the
  // feature.
  RSeRef<MeshGroup> group = GetCachedGraphicsMeshGroupNode(parent, ids);
  if (!group.HasTarget()) group = MakeCachedGraphicsMeshGroupNode(parent, ids, announce);
  RSeRef<MeshFeature> feature = GetCachedGraphicsMeshFeatureNode(group, ids);
  if (!feature.HasTarget()) feature = MakeCachedGraphicsMeshFeatureNode(group, ids, announce);
  // GetCachedGraphicsMeshBodyNode finds this body by its id, so it can do so only after the caller
  // has set one.
  return NewChild<MeshBody>(feature.GetTarget(), feature, announce);
}
