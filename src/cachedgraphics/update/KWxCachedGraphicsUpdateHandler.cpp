/*
 * Brings the cached nodes of one component into line with its live scene node. Run first prepares:
 * it finds the scene builder, the document and the live node, and puts the update off when the
 * document is busy. It then removes cached nodes whose live counterpart has gone, adds those that
 * are new and refreshes the rest. Counterparts are matched by node id and kind. A full update also
 * makes leaves and switches them to live graphics, while any other update refreshes the leaves
 * that already show them. Blocks in sketches are handled by comparing their instances in the
 * cached and the live scene, which are taken before anything is removed.
 */
#include "cachedgraphics/update/KWxCachedGraphicsUpdateHandler.h"

#include "cachedgraphics/base/CachedAttributes.h"
#include "cachedgraphics/base/CachedKeys.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/AMxCachedGraphicsRootComponentNode.h"
#include "cachedgraphics/scene/CachedBodyNodes.h"
#include "cachedgraphics/scene/KwTgCachedGraphicsUtil.h"
#include "cachedgraphics/scene/SCxCachedGraphicsSketchNode.h"
#include "cachedgraphics/update/AMxCachedGraphicsDataCollector.h"
#include "cachedgraphics/update/CachedProxyNodes.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/WorkFeatureAttributes.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "host/framework/styles/FWxRenderingStyle.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxSVxClientContext.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"
#include "modelnodes/mesh/TGxMeshFeatureNode.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "pointcloud/KWxPointCloudUtil.h"
#include "pointcloud/base/KWxPointCloudBaseNode.h"
#include "sketchnodes/sketch/SCxSketchNode.h"

#include <algorithm>
#include <vector>

namespace {

using Handler = KWxCachedGraphicsUpdateHandler;
using Kind = TGxSceneNode;
using Leaf = TGxCachedGraphicsSceneNode;
using Block = SCxCachedGraphicsSketchRigidInstanceNode;
using Sketch = SCxCachedGraphicsSketchNode;

// Those that live, of that class; a copy, so they may come and go meanwhile. None below a node that is no group.
template <class T = TGxSceneNode>
std::vector<RSeRef<T>> CopyOfChildren(const RSeRef<TGxSceneNode>& node) {
  std::vector<RSeRef<T>> found;
  if (const auto* group = RSe::Cast<TGxGroupNode>(node.GetTarget()))
    for (const RSeRef<TGxSceneNode>& child : group->GetChildren())
      if (T* expected = RSe::Cast<T>(child.GetTarget())) found.push_back(expected);
  return found;
}

// The group's child that stands for the same thing of the model. Two kinds of things may use one id.
RSeRef<TGxSceneNode> TwinIn(const RSeRef<TGxSceneNode>& node, const RSeRef<TGxSceneNode>& other) {
  const auto* group = RSe::Cast<TGxGroupNode>(node.GetTarget());
  // A cached sketch is a PlanarSketch node with a CachedSketch leaf below it, both with the id of
  // the one live sketch. So the leaf with id 7 is looked up as PlanarSketch 7.
  const Kind::ENodeType kind = other->NodeType() == Kind::CachedSketch ? Kind::PlanarSketch : other->NodeType();
  return group ? group->FindChildNode(other->GetNodeId(), kind) : nullptr;
}

std::int32_t IdOf(const RSeRef<TGxSceneNode>& node) { return static_cast<std::int32_t>(node->GetNodeId()); }

// The kinds that have one cached leaf for one live node and are refreshed by RefreshGeometryNode.
bool IsGeometry(Kind::ENodeType kind) { return IsWorkFeature(kind) || kind == Kind::Sketch3D; }

void MirrorLeaf(KWxCachedGraphicsComponentNode& parent, const RSeRef<TGxSceneNode>& live, Kind::ENodeType kind,
                const TGxMeshNodeIds& meshIds = {}) {
  if (Leaf* leaf = parent.GetOrAddCachedBodyNode(IdOf(live), kind, true, {}, meshIds).GetTarget())
    leaf->SetSecondaryNodeType(live->SecondaryNodeType());
}

// From now on the live node says whether it shows, not the cache.
void SwitchToFullGraphics(Leaf& leaf) {
  // Has to be read before the switch below, as a leaf that already uses live graphics fails the
  // test. On a later call the visibility attribute therefore stays, since by then it has been set
  // from the live node.
  const bool isHiddenByCache = !leaf.GetUseFullGfxNode() && leaf.GetCacheLeaf() && !leaf.GetCacheLeaf()->isVisible;
  if (const auto hides = isHiddenByCache ? FindAttr<TGxSceneVisibilityAttr>(leaf) : nullptr)
    leaf.DetachAttribute(hides);
  leaf.SetUseFullGfxNode(true, false);
}

// Ids along a path inside a component alternate between sketch and block. {5} is sketch 5, {5, 2}
// is block 2 placed in it, and {5, 2, 9} is sketch 9 below that block.
bool EndsInBlock(const UFRxPassiveOccPath& path) { return path.InstanceIds().size() % 2 == 0; }

// True when the comparison uses up the whole beginning: {5, 2, 9} begins with {5, 2} but not with
// {5, 3}. A path also begins with itself.
bool BeginsWith(const UFRxPassiveOccPath& path, const UFRxPassiveOccPath& beginning) {
  return std::ranges::mismatch(beginning.InstanceIds(), path.InstanceIds()).in1 == beginning.InstanceIds().end();
}

// Busy means that a client context knows the document or a command is at work on it. A service
// that is not there counts as not busy.
bool IsBusy(FWxSceneDoc* document) {
  TGxSVxClientContext* client = TGxSVxClientContext::Get();
  if (client && client->QueryDocument(document)) return true;
  auto* commands = RSe::StaticService<IFxNGxCmdUtil>();
  return commands && commands->IsBusy(document);
}

}  // namespace

Handler::KWxCachedGraphicsUpdateHandler(RSeRef<KWxCachedGraphicsComponentNode> node, UFRxComponent* component,
                                        const UFRxPassiveOccPath& path, bool full)
    : m_node(node), m_component(component), m_isFull(full), m_path(path) {}

// Puts back the builder's local root path whatever way the update ended. Prepare saves the path
// right after it has found a builder, so a builder here means that there is a saved path.
Handler::~KWxCachedGraphicsUpdateHandler() {
  if (m_builder) m_builder->SetLocalRootOccPath(m_savedLocalRoot);
}

// False means that preparation failed or the update was put off, and the scene was not touched.
// Once prepared, the update counts as done: Finish clears the pending mark also when UpdateScene
// had no changes to work on.
bool Handler::Run() {
  if (!Prepare()) return false;
  PrepareComponent();
  UpdateScene();
  Finish();
  return true;
}

bool Handler::Prepare() {
  m_builder = m_node.HasTarget() ? m_node->GetSceneBuilder() : nullptr;
  if (!m_builder) return false;
  m_savedLocalRoot = m_builder->GetLocalRootOccPath();
  m_sceneDoc = m_component ? m_component->SceneDoc(NeedsFullGraphics()) : nullptr;
  if (!m_sceneDoc) return false;
  // The mark is kept under the node's path, the same key that Finish clears. The root is updated
  // even while its document is busy.
  if (!m_node->IsRoot() && IsBusy(m_sceneDoc)) {
    m_builder->SetPending(m_node->PassivePathStr(), true);
    return false;
  }
  return ResolveLiveNode();
}

bool Handler::UpdateScene() {
  if (!CollectChanges()) return false;
  // Both snapshots are needed before the removal, which compares them and destroys cached blocks
  // that the first one describes.
  if (HasSketches()) {
    m_oldSketches = SketchInstancesIn(m_node, true);
    m_newSketches = SketchInstancesIn(m_liveNode, false);
  }
  RemoveStaleNodes();
  AddNewNodes();
  RefreshNodes();
  return true;
}

bool Handler::Finish() {
  m_builder->SetPending(m_node->PassivePathStr(), false);
  return true;
}

// Also true for a plain refresh when a child already shows live graphics, because that child needs
// the live scene to be refreshed from.
bool Handler::NeedsFullGraphics() { return m_isFull || HasFullGraphicsChild(); }

bool Handler::HasFullGraphicsChild() {
  return std::ranges::any_of(m_node->GetChildren(), [](const Node& child) {
    // A child component answers with its own flag, and its children are not searched.
    if (auto* group = RSe::Cast<KWxCachedGraphicsComponentNode>(child.GetTarget())) return group->GetUseFullGfxNode();
    const auto* leaf = RSe::Cast<Leaf>(child.GetTarget());
    // An invisible leaf does not count, so it alone does not make the document provide full
    // graphics.
    return leaf && leaf->GetUseFullGfxNode() && !leaf->IsInvisibleCachedNode();
  });
}

// The root's own sketches and work features are shown by their live nodes, which stand beside the cached scene.
bool Handler::MirrorsLeaves() const { return m_isFull && !m_node->IsRoot(); }

// --- Removing --------------------------------------------------------------------------------------------------------

void Handler::RemoveStaleNodes() {
  RemoveStaleLeaves();
  RemoveStaleSketchInstances();
  RemoveDeadProxies();
}

void Handler::RemoveStaleLeaves() {
  if (!MirrorsLeaves()) return;
  for (const Node& child : CopyOfChildren(m_node)) {
    const Kind::ENodeType kind = child->NodeType();
    if (kind == Kind::Body || IsGeometry(kind)) RemoveIfStale(child);
    else if (kind == Kind::ClientFeature) RemoveStaleClientGraphics(child);
    else if (kind == Kind::MeshGroup) RemoveStaleMeshes(child);
    else if (kind == Kind::PlanarSketch && !TwinIn(m_liveNode, child).HasTarget()) child->Destroy(true);
  }
}

// Forced removal skips the search for a live twin. A node that is no leaf is kept in either case.
void Handler::RemoveLeaf(const Node& cached, bool forced) {
  if (RSe::Cast<Leaf>(cached.GetTarget()) && (forced || !TwinIn(m_liveNode, cached).HasTarget())) cached->Destroy(true);
}

void Handler::RemoveStaleClientGraphics(const Node& cachedFeature) {
  auto* feature = RSe::Cast<KWxCachedGraphicsClientFeatureNode>(cachedFeature.GetTarget());
  if (!feature) return;
  // While the live feature exists, the cached one stays and drops just those of its nodes that
  // have gone; else it goes as a whole.
  if (const Node live = TwinIn(m_liveNode, feature); live.HasTarget()) feature->DeleteNodes(live);
  else feature->Destroy(true);
}

void Handler::RemoveStaleMeshes(const Node& cachedGroup) {
  if (!TwinIn(m_liveNode, cachedGroup).HasTarget()) return cachedGroup->Destroy(true);
  // Features and bodies are looked up by id on the live component, which takes a component node.
  // With a live node of another class, the check of the group above is all that is done.
  auto* live = RSe::Cast<KWxComponentNode>(m_liveNode);
  if (!live) return;
  for (const Node feature : CopyOfChildren<KWxCachedGraphicsMeshFeatureNode>(cachedGroup)) {
    if (!live->GetMeshFeatureNode(feature->GetNodeId()).HasTarget()) feature->Destroy(true);
    for (const Node body : CopyOfChildren<KWxCachedGraphicsMeshBodyNode>(feature))
      if (!live->GetMeshBodyNode(body->GetNodeId()).HasTarget()) body->Destroy(true);
  }
}

// A proxy normally destroys itself in OnEvent when its live node goes. This takes those that are
// still here with an empty reference, and runs in a plain refresh too.
void Handler::RemoveDeadProxies() {
  for (const auto& proxy : CopyOfChildren<KWxCachedGraphicsProxyNode>(m_node))
    if (!proxy->GetFullGfxNode().HasTarget()) proxy->Destroy(false);
}

// --- Adding ----------------------------------------------------------------------------------------------------------

void Handler::AddNewNodes() {
  if (MirrorsLeaves()) AddNewLeaves();
  ApplySketchInstances();
  // The root component gets no proxies for point clouds; those below it do.
  if (!RSe::Cast<AMxCachedGraphicsRootComponentNode>(m_node.GetTarget())) AddPointCloudProxies();
}

void Handler::AddNewLeaves() {
  for (const Node& live : CopyOfChildren(m_liveNode)) {
    const Kind::ENodeType kind = live->NodeType();
    // A work feature or 3D sketch with id 0 gets no leaf, since the id is what leads from a leaf
    // back to its live node.
    if (kind == Kind::Body || (IsGeometry(kind) && live->GetNodeId())) MirrorLeaf(*m_node.GetTarget(), live, kind);
    else if (kind == Kind::ClientFeature) AddClientGraphics(live);
    else if (kind == Kind::MeshGroup) AddMeshes(live);
    else if (kind == Kind::PlanarSketch) AddSketch(live);
  }
}

void Handler::AddClientGraphics(const Node& liveFeature) {
  TGxCustomNodeIds ids{liveFeature->GetNodeId()};
  auto feature = m_builder->GetCachedGraphicsClientFeatureNode(m_node, ids);
  // AddNodes runs for a feature that was found as well as for a new one, so graphics added to an
  // old feature get their nodes too.
  if (!feature.HasTarget()) feature = m_builder->MakeCachedGraphicsClientFeatureNode(m_node, ids, true);
  if (feature.HasTarget()) feature->AddNodes(m_builder, liveFeature, ids);
}

void Handler::AddMeshes(const Node& liveGroup) {
  for (const Node feature : CopyOfChildren<TGxMeshFeatureNode>(liveGroup))
    for (const Node body : CopyOfChildren<TGxMeshBodyNode>(feature))
      MirrorLeaf(*m_node.GetTarget(), body, Kind::MeshBody, {liveGroup->GetNodeId(), feature->GetNodeId()});
}

// The sketch of a block shows only where the block is placed.
void Handler::AddSketch(const Node& liveSketch) {
  const auto* sketch = RSe::Cast<SCxSketchNode>(liveSketch.GetTarget());
  if (!sketch || sketch->IsFlagOn(SCxSketchNode::ForCachedScenes)) return;
  // Two levels are made: the sketch node below the component, then the leaf that draws it, both
  // with the live sketch's id.
  const auto cached = m_builder->GetOrAddSketchNode(m_node, m_path.MakePassiveKey(), IdOf(liveSketch));
  if (cached.HasTarget()) MirrorLeaf(*cached.GetTarget(), liveSketch, Kind::CachedSketch);
}

void Handler::AddPointCloudProxies() {
  using Proxy = KWxCachedGraphicsProxyNode;
  std::vector<RSeRef<KWxPointCloudBaseNode>> clouds;
  KWxPointCloudUtil::GetPointCloudNodes(m_liveNode, clouds, true);
  if (clouds.empty()) return;
  const std::vector<RSeRef<Proxy>> proxies = CopyOfChildren<Proxy>(m_node);
  for (const Node cloud : clouds) {
    // A cloud that already has a proxy keeps it; otherwise each update would add one more.
    if (std::ranges::any_of(proxies, [&](const auto& proxy) { return proxy->GetFullGfxNode() == cloud; })) continue;
    // SetParent is not called, so the destructor of this proxy does not remove it from the
    // component.
    m_node->AddChild(Proxy::BuildProxyNode(cloud, Proxy::PointCloudProxy), true);
  }
}

// --- Refreshing ------------------------------------------------------------------------------------------------------

void Handler::RefreshNodes() {
  SwitchesInForce switches(*m_liveNode);
  const auto refreshSwitches = [&](const Node& cached, const Node& live) {
    // Kinds already in m_switchedOff are masked out, so just the further ones are switched off
    // below this node. With 110 off at the live node and 010 in m_switchedOff, 100 is passed on.
    if (live.HasTarget()) SwitchOffBelow(*cached.GetTarget(), switches.KindsOffAt(*live.GetTarget()) & ~m_switchedOff);
  };
  auto* component = RSe::Cast<KWxComponentNode>(m_liveNode);
  for (const Node& child : CopyOfChildren(m_node)) {
    const Kind::ENodeType kind = child->NodeType();
    if (kind == Kind::Body && component) {
      // Bodies are found through the live component and not by TwinIn. One without a live body is
      // left as it is.
      if (const Node live = component->GetBodyNode(child->GetNodeId(), false); live.HasTarget()) {
        RefreshBodyNode(child, live);
        refreshSwitches(child, live);
      }
    } else if (kind == Kind::ClientFeature) {
      RefreshClientGraphics(child);
    } else if (kind == Kind::MeshGroup) {
      RefreshMeshes(child);
    } else if (IsGeometry(kind)) {
      const Node live = TwinIn(m_liveNode, child);
      // The live node may be empty here. RefreshGeometryNode then returns at once, and
      // refreshSwitches does nothing.
      RefreshGeometryNode(child, live);
      refreshSwitches(child, live);
    } else if (kind == Kind::PlanarSketch) {
      const Node live = TwinIn(m_liveNode, child);
      RefreshSketch(child, live);
      refreshSwitches(child, live);
    }
  }
}

// Tells whether the cached node now shows live graphics. A full update switches the leaf over
// first, so that it gets its live node in the same call; another update relinks a leaf that was
// switched before. False means that the node is no leaf, has no live node or still draws from the
// cache, and callers then leave its attributes alone.
bool Handler::ApplyFullGraphics(const Node& cached, const Node& live) {
  auto* leaf = RSe::Cast<Leaf>(cached.GetTarget());
  if (!leaf || !live.HasTarget()) return false;
  if (m_isFull) SwitchToFullGraphics(*leaf);
  if (leaf->GetUseFullGfxNode()) leaf->SetFullGfxNode(live);
  return leaf->GetUseFullGfxNode();
}

void Handler::RefreshGeometryNode(const Node& cached, const Node& live) {
  if (!ApplyFullGraphics(cached, live)) return;
  // Compared before the matrix is set, as the result also decides how much is invalidated at the
  // end. Differences within the tolerance do not count as a move.
  const bool hasMoved = !live->Matrix(nullptr).isEqualTo(cached->Matrix(nullptr), OlGeContext::gTol);
  if (hasMoved) RSe::Cast<Leaf>(cached.GetTarget())->SetMatrix(live->Matrix(nullptr));
  m_node->SetVisibility(cached, live);
  m_node->SetOpacity(cached, live);
  m_node->SetTextStyleMgr(cached, live);
  if (IsWorkFeature(cached->NodeType())) CopyWorkFeatureAttribute(cached, live);
  cached->Invalidate(false, hasMoved ? Kind::Geometry : Kind::Rebuild);
}

void Handler::RefreshClientGraphics(const Node& cachedFeature) {
  auto* feature = RSe::Cast<KWxCachedGraphicsClientFeatureNode>(cachedFeature.GetTarget());
  // A node of another class gives an empty twin, so the test below also protects the use of
  // feature.
  const Node live = feature ? TwinIn(m_liveNode, feature) : nullptr;
  if (!live.HasTarget()) return;
  feature->Update(live);
  // In a plain refresh the visibility that came from the cache stays in force.
  if (m_isFull) ShowLiveClientGraphics(feature, live);
}

// What a cache has put there would stay on show, whatever has become of the client's graphics.
void Handler::ShowLiveClientGraphics(const Node& cached, const Node& live) {
  m_node->SetVisibility(cached, live);
  // The descent ends at a leaf that shows its live node. A node that is no leaf gives false, and
  // its children are matched with those of the live node, level by level.
  if (ApplyFullGraphics(cached, live)) return cached->Invalidate(false, Kind::Geometry);
  for (const Node& child : CopyOfChildren(cached))
    if (const Node twin = TwinIn(live, child); twin.HasTarget()) ShowLiveClientGraphics(child, twin);
}

void Handler::RefreshMeshes(const Node& cachedGroup) {
  const Node liveGroup = TwinIn(m_liveNode, cachedGroup);
  // In a plain refresh the cache keeps its say on visibility, while transparency follows the live
  // group in both cases.
  if (m_isFull) m_node->SetVisibility(cachedGroup, liveGroup);
  m_node->SetTransparency(cachedGroup, liveGroup);
  for (const Node live : CopyOfChildren<TGxMeshFeatureNode>(liveGroup))
    if (const Node cached = TwinIn(cachedGroup, live); cached.HasTarget()) RefreshMeshFeature(cached, live);
}

void Handler::RefreshMeshFeature(const Node& cached, const Node& live) {
  const auto bodies = CopyOfChildren<KWxCachedGraphicsMeshBodyNode>(cached);
  if (m_isFull)
    for (const auto& body : bodies) SwitchToFullGraphics(*body.GetTarget());
  // One body with live graphics is enough for the whole feature to be refreshed from the live one.
  // With none, the feature is left to the cache.
  if (std::ranges::none_of(bodies, [](const auto& body) { return body->GetUseFullGfxNode(); })) return;
  for (const auto& body : bodies) {
    const Node liveBody = TwinIn(live, body);
    body->SetFullGfxNode(liveBody);
    m_node->SetVisibility(body, liveBody);
    m_node->SetTransparency(body, liveBody);
  }

  bool isOwnStyle = false;
  m_node->SetColor(cached, RSe::Cast<TGxMeshFeatureNode>(live.GetTarget())->GetColor(isOwnStyle));
  m_node->SetVisibility(cached, live);
  m_node->SetOpacity(cached, live);
  m_node->SetTransparency(cached, live);
  // Comes last, so that the bodies are rebuilt with the attributes just set on the feature above
  // them.
  for (const auto& body : bodies) body->Invalidate(true, Kind::Rebuild);
}

void Handler::RefreshSketch(const Node& cachedSketch, const Node& live) {
  std::vector<RSeRef<TGxCachedGraphicsSketchDisplayListNode>> leaves;
  // Without display list leaves the sketch is left untouched, its visibility included.
  if (!KwTgCachedGraphicsUtil::CollectSketchDisplayListNodes(cachedSketch, leaves)) return;
  m_node->SetVisibility(cachedSketch, live);
  // The leaf is looked up below the live component, not below the live sketch: TwinIn turns its
  // kind into that of the sketch, so the twin is the live sketch itself.
  for (const Node leaf : leaves) RefreshGeometryNode(leaf, TwinIn(m_liveNode, leaf));
}

// --- Blocks in sketches ----------------------------------------------------------------------------------------------

// Those of the root's own sketches show with these.
bool Handler::HasSketches() const { return !m_node->IsRoot(); }

// Gives the sketch and block instances of this component alone, by their path inside it. The same
// walk serves the cached and the live side, which is what makes the two maps comparable.
Handler::SketchInstances Handler::SketchInstancesIn(RSeRef<TGxGroupNode> component, bool isCached) const {
  const auto isSketch = [](const TGxSceneNode& child) { return child.NodeType() == Kind::PlanarSketch; };
  if (!FindChild<TGxSceneNode>(*component.GetTarget(), isSketch).HasTarget()) return {};  // which spares a walk
  AMxCachedGraphicsDataCollector collector(AMxCachedGraphicsDataCollector::Part, isCached);
  // The walk starts at the component, so its own occurrence path is put in front; the entry is
  // looked up under that path below.
  collector.SetFrontPendingPath(m_path);
  collector.TraversePartScene(component);
  const auto own = collector.GetPktMap().find(m_path);  // the instances of an assembly have entries too
  // A walk that has found nothing for this component gives an empty map and not an error.
  return own == collector.GetPktMap().end() ? SketchInstances() : own->second->SketchInstances();
}

WString Handler::SketchKey(const UFRxPassiveOccPath& inComponent) const {
  // The component's key comes first, so equal sketch and block ids in two occurrences give
  // different keys. Each lookup of a block or sketch in the builder below has to use this form.
  return m_path.MakePassiveKey() + CachedKey::BeforeLeaf + inComponent.MakePassiveKey();
}

bool Handler::ApplySketchInstances() {
  AMxCachedGraphicsInstanceNode* instance = m_node->CachedInstance();
  if (m_newSketches.empty() || !instance) return true;
  // The builder goes first, because LinkSketchInstance looks nodes up by key and passes over an
  // instance that has none.
  m_builder->ApplySketchInstances(instance, m_path, m_newSketches, true);
  for (const auto& [path, placed] : m_newSketches) LinkSketchInstance(path, placed);
  return true;
}

void Handler::LinkSketchInstance(const UFRxPassiveOccPath& inComponent, const CGx::SketchBundle& placed) {
  // For a block the last id is the block's own, so the sketch it shows comes from the entry. {5}
  // means sketch 5, while {5, 2} with node id 9 means sketch 9.
  const std::uint32_t sketchId = EndsInBlock(inComponent) ? placed.nodeId : inComponent.Back();
  const Node live = sketchId ? m_liveNode->FindChildNode(sketchId, TGxSceneNode::PlanarSketch) : nullptr;
  // Also ends the call for sketch id 0 and for a sketch that is not in the live component, as the
  // cast of nothing gives nothing.
  if (!RSe::Cast<SCxSketchNode>(live.GetTarget())) return;

  const WString key = SketchKey(inComponent);
  TGxSceneNode* cached = m_builder->Find(key).GetTarget();
  if (auto* block = RSe::Cast<Block>(cached)) {
    const auto id = static_cast<std::int32_t>(sketchId);
    // The sketch shown by a block is kept under the block's key and is given no parent, so two
    // placements of one sketch have a node each.
    const RSeRef<Sketch> sketch = m_builder->GetOrAddSketchNode({}, key, id);
    if (SCxSketchNode::IsForCachedScenes(live.GetTarget()))
      sketch->GetOrAddCachedBodyNode(id, TGxSceneNode::CachedSketch, true, {}, {});
    block->SetInstancedNode(sketch);
    sketch->MoveTo(live->Matrix(nullptr));
  } else if (auto* sketch = RSe::Cast<Sketch>(cached); sketch && inComponent.InstanceIds().size() == 1) {
    sketch->MoveTo(MatrixFromCacheTransform(placed.matrix));
  }
}

// Also when the last one has gone, unless the update only refreshes.
void Handler::RemoveStaleSketchInstances() {
  if ((m_newSketches.empty() && !m_isFull) || !m_node->CachedInstance()) return;
  for (const auto& [path, placed] : m_oldSketches) {
    const auto now = m_newSketches.find(path);
    // An instance is stale when its path has gone, and also when the path is still there but now
    // leads to another sketch.
    if (now == m_newSketches.end() || now->second.nodeId != placed.nodeId) RemoveStaleBlocksAlong(path);
    // A sketch carries its matrix only while it has an entry; else its leaf does.
    if (now == m_newSketches.end() && path.InstanceIds().size() == 1)
      if (auto* sketch = RSe::Cast<Sketch>(m_builder->Find(SketchKey(path)).GetTarget())) sketch->MoveTo({});
  }
}

// A block that places another sketch than before is another block.
void Handler::RemoveStaleBlocksAlong(const UFRxPassiveOccPath& inComponent) {
  UFRxPassiveOccPath toBlock;
  // Checks the blocks along the path from the outermost inwards. For {5, 2, 9, 4} these are {5, 2}
  // and {5, 2, 9, 4}; the odd lengths end in a sketch and are passed over.
  for (const std::uint32_t id : inComponent.InstanceIds()) {
    toBlock.PushBack(id);
    if (!EndsInBlock(toBlock)) continue;
    // Finds the first new path that is not before this block. In the map's order those that begin
    // with the block follow there, so one look tells whether it is still in use.
    const auto next = m_newSketches.lower_bound(toBlock);
    // An outer block stays while a new path goes through it, but the block at the end of the path
    // goes regardless, as the caller has found it stale. If {5, 2, 9, 4} gives way to {5, 2, 9,
    // 6}, {5, 2} is kept and {5, 2, 9, 4} is destroyed.
    if (toBlock != inComponent && next != m_newSketches.end() && BeginsWith(next->first, toBlock)) continue;
    if (auto* block = RSe::Cast<Block>(m_builder->Find(SketchKey(toBlock)).GetTarget())) block->Destroy(true);
  }
}
