/*
 * Fills a component node of a cached scene from its cache when it is compiled, and finds, makes
 * and drops the leaves below it. PreCompile is the entry: it adds the missing attributes and has
 * the scene builder read either the storage of the rep's document or a file. Lookups by path,
 * dirty marks and new leaves go through that builder too, which may end before the node, so the
 * methods ask GetSceneBuilder anew and accept null. The path key of the observing instance names
 * the node to the builder and begins the cache id of its leaves.
 */
#include "cachedgraphics/scene/KWxCachedGraphicsComponentNode.h"

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "cachedgraphics/base/CachedAttributes.h"
#include "cachedgraphics/base/CachedKeys.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/CachedBodyNodes.h"
#include "cachedgraphics/scene/SCxCachedGraphicsSketchNode.h"
#include "framework/core/Children.h"
#include "framework/core/Registry.h"
#include "host/cachedgraphics/CGxCacheFile.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSceneEvents.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/utility/UTx.h"

#include <string>

RSE_REGISTER_TRANSIENT(KWxCachedGraphicsComponentNode, KWxComponentNode)

namespace {

using Component = KWxCachedGraphicsComponentNode;
using LeafRef = RSeRef<TGxCachedGraphicsSceneNode>;

// The id is asked first: among the thousand bodies of a part that costs far less than the class.
template <class T>
RSeRef<T> ChildWithId(const TGxGroupNode& group, std::uint32_t id) {
  // A child with the right id but another class does not end the search, since nodes of different
  // kinds may share an id.
  for (const RSeRef<TGxSceneNode>& child : group.GetChildren())
    if (TGxSceneNode* node = child.GetTarget(); node && node->GetNodeId() == id)
      if (T* found = RSe::Cast<T>(node)) return found;
  return {};
}

}  // namespace

Component::KWxCachedGraphicsComponentNode(std::uint32_t options) : m_usesCacheGraphics(true), m_options(options) {}

Component::KWxCachedGraphicsComponentNode(const WString& fileName, std::uint32_t options)
    : m_fileName(fileName), m_options(options) {}

// The entry in the builder's map goes first, because the builder may be deleted right after.
// Without a cached instance the key is empty and nothing is removed. A builder that was handed in
// from elsewhere is left alone.
Component::~KWxCachedGraphicsComponentNode() {
  KWxCachedGraphicsSceneBuilder* builder = GetSceneBuilder();
  if (!builder) return;
  if (const WString key = Component::PassivePathStr(); !key.empty()) builder->Remove(key);
  if (m_ownsBuilder) delete builder;
}

// --- Its place in the scene ------------------------------------------------------------------------------------------

KWxCachedGraphicsSceneBuilder* Component::MakeSceneBuilder(UFRxRep* rep, AMxCachedGraphicsInstanceNode* instance,
                                                           TGxSpatialDBBridge* bridge,
                                                           UFRxLWNotificationManager* notifications,
                                                           KWxCachedGraphicsSceneBuilder::EUpdateContext context) {
  if (KWxCachedGraphicsSceneBuilder* builder = GetSceneBuilder()) return builder;
  auto* builder = new KWxCachedGraphicsSceneBuilder(rep, instance, this, bridge, notifications);  // sets itself
  // Has to follow the construction: the builder's constructor calls SetSceneBuilder on this node,
  // which clears the flag for a builder that the node did not have yet.
  m_ownsBuilder = true;
  builder->AddUpdateContext(context);
  return builder;
}

// A builder of another class counts as none and leaves an empty link. Setting the present builder
// again keeps the ownership; any change ends it, so that the destructor does not delete a builder
// that belongs to another node.
void Component::SetSceneBuilder(TGxCachedGraphicsSceneBuilder* builder) {
  const auto* own = dynamic_cast<KWxCachedGraphicsSceneBuilder*>(builder);
  if (own != GetSceneBuilder()) m_ownsBuilder = false;
  m_builder = own ? own->Link() : BuilderLink();
}

AMxCachedGraphicsInstanceNode* Component::CachedInstance() const {
  return RSe::Cast<AMxCachedGraphicsInstanceNode>(m_instance.GetTarget());
}

WString Component::PassivePathStr() {
  const AMxCachedGraphicsInstanceNode* instance = CachedInstance();
  return instance ? instance->PassivePath().MakePassiveKey() : WString();
}

void Component::AddChild(RSeRef<TGxSceneNode> child, bool announce) {
  if (announce) AddChild(child);
  else AppendChildSilently(child);
}

RSeRef<KWxCachedGraphicsWeldBeadInstanceNode> Component::FindWeldBeadInstanceNode() const {
  return FindChild<KWxCachedGraphicsWeldBeadInstanceNode>(*this);
}

// Null without a builder, just as for a key that is not in its map.
RSeRef<TGxSceneNode> Component::GetNodeAtOccPath(const WString& key) {
  return GetSceneBuilder() ? GetSceneBuilder()->Find(key) : nullptr;
}

RSeRef<TGxSceneNode> Component::GetNodeAtOccPath(const UFRxPassiveOccPath& path) {
  return path.InstanceIds().empty() ? nullptr : GetNodeAtOccPath(path.MakePassiveKey());
}

bool Component::RemoveNodeAtOccPath(const WString& key) { return GetSceneBuilder() && GetSceneBuilder()->Remove(key); }

bool Component::RemoveNodeAtOccPath(const UFRxPassiveOccPath& path) {
  return !path.InstanceIds().empty() && RemoveNodeAtOccPath(path.MakePassiveKey());
}

// --- Loading ---------------------------------------------------------------------------------------------------------

void Component::Replace(const WString& fileName, std::uint32_t options) {
  constexpr RSeEventSet c_allBeforeTheChange = 0x1555555555555555;
  m_fileName = fileName;
  // LoadCache now prefers the storage of the rep's document; the file name serves where there is
  // no rep or no scene document.
  m_usesCacheGraphics = true;
  m_options = options;
  // Opens the guard in PreCompile again. Nothing is read here, and the fields are complete before
  // the event goes out, so a listener already sees the new source.
  m_isLoaded = false;
  TGxSceneNodeUpdateEvent event(this, TGxSceneNodeUpdateEvent::GraphicsReplaced);
  RSeNotifier::NotifyOf(event, c_allBeforeTheChange);
}

void Component::PreCompile(TGxCompileContext* context) {
  // A node with neither flag nor file name has no cache of its own. It leaves here at each compile
  // and is filled from above.
  if (m_isLoaded || (!m_usesCacheGraphics && m_fileName.empty())) return;
  KWxCachedGraphicsSceneBuilder* builder = GetSceneBuilder();
  if (!builder) {
    // Without a builder nothing could take in the cache, so the node counts as loaded and later
    // compiles do not try again until Replace clears the flag.
    m_isLoaded = true;
    return;
  }
  SetAttributes();
  LoadCache(*builder, context ? context->GraphicsContext() : nullptr);
}

// What fails, or leaves the node empty, is tried again at the next compile.
void Component::LoadCache(KWxCachedGraphicsSceneBuilder& builder, TGxGraphicsContext* graphics) {
  TGxCGIOCmdArgs args{.filePath = m_fileName.empty() ? nullptr : m_fileName.c_str(),
                      .clientValue = graphics,
                      .mode = m_options,
                      .builder = &builder,
                      .schemaRevision = CGx::CacheStorage::GetCurrentSchemaRevisionNumber()};

  // Declared outside the branch below, so that the holder lives until the load that reads
  // args.storage is over.
  UTxHolder<Ns::IStorageBase> storage;
  const UFRxRep* rep = m_usesCacheGraphics ? GetUFRxRep() : nullptr;
  if (const FWxSceneDoc* document = rep ? rep->SceneDoc(UFRxDocument::MayLoad) : nullptr) {
    storage = document->GraphicsCacheStorage();
    args.storage = storage.object;
    args.cacheProperty = document->CacheProperty();
    // A document that was found is the only source. If it has no storage, both sources are now
    // null and the load is skipped, even when a file name is set.
    args.filePath = nullptr;
  }
  if (!args.storage && !args.filePath) return;

  const KWxCachedGraphicsSceneBuilder::LocalRootKeeper keeper(builder);
  builder.SetLocalRootOccPath(RSeRef<TGxSceneNode>(this));
  m_isLoaded = builder.LoadCachedGraphics(&args) && !GetChildren().empty();
}

// --- Leaves ----------------------------------------------------------------------------------------------------------

LeafRef Component::GetOrAddCachedBodyNode(std::int32_t id, ENodeType kind, bool announce,
                                          const TGxCustomNodeIds& customIds, const TGxMeshNodeIds& meshIds) {
  const LeafRef found = GetCachedBodyNode(id, kind, customIds, meshIds);
  // A lookup without result, also for a kind that GetCachedBodyNode does not know, leads to a new
  // leaf.
  return found.HasTarget() ? found : AddCachedBodyNode(id, kind, announce, customIds, meshIds);
}

LeafRef Component::GetCachedBodyNode(std::int32_t id, ENodeType kind, const TGxCustomNodeIds& customIds,
                                     const TGxMeshNodeIds& meshIds) {
  // The same cast as in AddCachedBodyNode, so a negative id is found again: -1 is stored and
  // sought as 4294967295.
  const auto nodeId = static_cast<std::uint32_t>(id);
  KWxCachedGraphicsSceneBuilder* builder = GetSceneBuilder();
  // Asked before the switch, because all kinds of work features share one class of leaf.
  if (IsWorkFeature(kind)) return ChildWithId<KWxCachedGraphicsGeometrySceneNode>(*this, nodeId);
  switch (kind) {
    case Body:
      return ChildWithId<PMxCachedGraphicsBodyNode>(*this, nodeId);
    case CustomBody:
      // Custom graphics and meshes are not direct children that the id alone would find: the
      // builder looks in the groups that the further ids name. Without a builder they count as
      // absent.
      return builder ? builder->GetCachedGraphicsCustomBodyNode(this, customIds, id) : nullptr;
    case CustomGraphicsGroup:
      return builder ? builder->GetCachedGraphicsCustomGroupDLNode(this, customIds, id) : nullptr;
    case MeshBody:
      return builder ? builder->GetCachedGraphicsMeshBodyNode(this, meshIds, id) : nullptr;
    case Sketch3D:
      return ChildWithId<S3xCachedGraphicsSketch3dNode>(*this, nodeId);
    case CachedSketch:
      return ChildWithId<TGxCachedGraphicsSketchDisplayListNode>(*this, nodeId);
    case PlanarSketch: {
      // The curves of planar sketches are not direct children but hang below a sketch node. Only
      // the first such node is searched.
      const SCxCachedGraphicsSketchNode* first = FindChild<SCxCachedGraphicsSketchNode>(*this).GetTarget();
      return first ? ChildWithId<TGxCachedGraphicsSketchDisplayListNode>(*first, nodeId) : nullptr;
    }
    default:
      return {};
  }
}

// Asks each mesh group in turn and ends with the first that has the feature. Only the feature id
// is filled in; the other mesh ids keep their defaults.
RSeRef<Component> Component::GetCachedMeshFeatureNode(std::int32_t id) {
  KWxCachedGraphicsSceneBuilder* builder = GetSceneBuilder();
  if (!builder) return {};
  const TGxMeshNodeIds ids{.meshFeatureId = static_cast<std::uint32_t>(id)};
  for (KWxCachedGraphicsMeshGroupNode* group : ChildrenOf<KWxCachedGraphicsMeshGroupNode>(*this))
    if (const auto feature = builder->GetCachedGraphicsMeshFeatureNode(group, ids); feature.HasTarget()) return feature;
  return {};
}

// Makes the leaf in any case, without looking for one that has the id; GetOrAddCachedBodyNode does
// that first. Nothing is returned when there is no builder or it makes no leaf.
LeafRef Component::AddCachedBodyNode(std::int32_t id, ENodeType kind, bool announce, const TGxCustomNodeIds& customIds,
                                     const TGxMeshNodeIds& meshIds) {
  KWxCachedGraphicsSceneBuilder* builder = GetSceneBuilder();
  const LeafRef leaf = builder ? MakeLeaf(*builder, kind, announce, customIds, meshIds) : nullptr;
  if (!leaf.HasTarget()) return {};
  leaf->SetNodeId(static_cast<std::uint32_t>(id));
  // For id 7 this is the key of the instance, the separator and "7". The signed id is written, so
  // -1 ends in "-1" although the node id is 4294967295.
  leaf->SetCacheId(PassivePathStr() + CachedKey::BeforeLeaf + FromUtf8(std::to_string(id)));
  // A leaf exists only if there was a builder, so the pointer needs no second test.
  leaf->SetDbBridge(builder->GetSpatialDBBridge());
  return leaf;
}

LeafRef Component::MakeLeaf(KWxCachedGraphicsSceneBuilder& builder, ENodeType kind, bool announce,
                            const TGxCustomNodeIds& customIds, const TGxMeshNodeIds& meshIds) {
  switch (kind) {
    case CustomBody:
      return builder.MakeCachedGraphicsCustomBodyNode(this, customIds, announce);
    case CustomGraphicsGroup:
      return builder.MakeCachedGraphicsCustomDLNode(this, customIds, announce);
    case MeshBody:
      return builder.MakeCachedGraphicsMeshBodyNode(this, meshIds, announce);
    // Bodies, sketches and work features need no further ids and hang directly where the builder
    // puts them for their kind.
    default:
      return builder.MakeCachedGraphicsSceneNode(this, kind, announce);
  }
}

// --- When the model takes over ---------------------------------------------------------------------------------------

bool Component::DropFullGraphics(TGxSceneNode* node) {
  auto* leaf = RSe::Cast<TGxCachedGraphicsSceneNode>(node);
  if (!leaf || !leaf->GetUseFullGfxNode()) return false;
  // Let go of first, so that a leaf which stays during externalizing no longer refers to the live
  // node.
  leaf->SetFullGfxNode({});
  if (!RSe::IsExternalizingLocalDoc()) leaf->Destroy(false);
  return true;
}

bool Component::DropEmptySketch(TGxGroupNode& group) {
  // A planar sketch that still has children is kept, so its leaves have to be dropped before this
  // is called.
  if (group.NodeType() != PlanarSketch || !group.GetChildren().empty()) return false;
  group.Destroy(false);
  return true;
}

void Component::MarkDirty() {
  // The mark lies in the builder under the path of the instance, not in the node. Without a
  // builder there is nothing to refresh, and the call has no effect.
  if (GetSceneBuilder()) GetSceneBuilder()->SetDirty(PassivePathStr());
}

// --- Attributes ------------------------------------------------------------------------------------------------------

void Component::SetAttributes() {
  // Pushes only what the stack lacks, so a second load leaves attributes that were set meanwhile
  // as they are.
  SmartPtr<TGxAttributeStack> stack = GetAttributeStack();
  if (!stack) {
    stack = RSe::New<TGxAttributeStack>(this);
    SetAttributeStack(stack);
  }
  RSeSegment* segment = RSe::TransientSegment();
  if (!stack->Find<TGxSceneVisibilityAttr>()) stack->Push(RSe::New<TGxSceneVisibilityAttr>(segment, true));
  if (!stack->Find<TGxSceneSelectabilityAttr>()) stack->Push(RSe::New<TGxSceneSelectabilityAttr>(segment, false));
  if (!stack->Find<PMxPartDrawAttr>()) {
    const SmartPtr<PMxPartDrawAttr> look = RSe::New<PMxPartDrawAttr>(segment);
    look->SetPriority(TGxAttributePriority(1));
    stack->Push(look);
  }
}

void Component::SetColor(RSeRef<TGxSceneNode> node, RSeRef<FWxRenderingStyle> style) { SetNodeColor(node, style); }

void Component::SetVisibility(RSeRef<TGxSceneNode> node, RSeRef<TGxSceneNode> source) {
  CopyVisibilityAttribute(node, source);
}
void Component::SetOpacity(RSeRef<TGxSceneNode> node, RSeRef<TGxSceneNode> source) {
  CopyOpacityAttribute(node, source);
}
void Component::SetTransparency(RSeRef<TGxSceneNode> node, RSeRef<TGxSceneNode> source) {
  CopyTransparencyAttribute(node, source);
}
void Component::SetTextStyleMgr(RSeRef<TGxSceneNode> node, RSeRef<TGxSceneNode> source) {
  CopyTextStyleMgrAttribute(node, source);
}

// --- As a scene node -------------------------------------------------------------------------------------------------

void Component::Accept(TGxVisitor* visitor) {
  if (TGxSceneContext* context = visitor->Context()) context->EnterGroup(this);
  // Calls TGxGroupNode and not the direct base, so an Accept of KWxComponentNode would be passed
  // over. Render and Invalidate do likewise.
  TGxGroupNode::Accept(visitor);
}

void Component::Render(TGxRenderContext* context) {
  if (context) context->BeginComponent();
  TGxGroupNode::Render(context);
}

void Component::Invalidate(bool deep, std::int32_t code) {
  if (deep)
    for (const RSeRef<TGxSceneNode>& child : std::vector(GetChildren()))
      if (child.HasTarget()) child->Invalidate(deep, code);
  TGxGroupNode::Invalidate(deep, code);
}

const OlGeMatrix3d& Component::Matrix(TGxSceneContext*) {
  // The reference points into the node, so it holds only until the override matrix is replaced or
  // the node ends.
  return m_overrideMatrix ? *m_overrideMatrix : OlGeMatrix3d::kIdentity;
}

void Component::RealizeNode(TGxRealizationContext* context) {
  if (!context) return;
  context->IsLODNode(true);
  context->SetActiveLOD(0);
  context->DisplayMode(TGxRealizationContext::DisplaysBody);
}

void Component::Dump_Name(std::list<WString>& names) {
  KWxComponentNode::Dump_Name(names);
  names.push_back(u"\"" + UTxPath::FileName(m_fileName) + u"\"");
}

void Component::Dump_Attributes(RSeDumpAttrs& attrs) {
  KWxComponentNode::Dump_Attributes(attrs);
  attrs.AddAttr(u"FileName", m_fileName);
  attrs.AddAttr(u"Loaded", m_isLoaded);
  attrs.AddAttr(u"UseCacheGraphics", m_usesCacheGraphics);
  attrs.AddAttr(u"Options", m_options, true);
}
