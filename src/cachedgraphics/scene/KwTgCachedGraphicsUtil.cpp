/*
 * Finds cached graphics nodes from a scene root or a document, and loads, previews and refreshes
 * what they show. The lookups go down in fixed steps: the instance below the scene root, the
 * assembly it instances, then an occurrence, component or body by its path. They pass null on, so
 * a scene without cached graphics ends in null or false. The sketch functions walk sketches and
 * rigid sets by turns, since a rigid set may place a further sketch.
 */
#include "cachedgraphics/scene/KwTgCachedGraphicsUtil.h"

#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/AMxCachedGraphicsRootComponentNode.h"
#include "cachedgraphics/scene/PMxCachedGraphicsPartNode.h"
#include "cachedgraphics/scene/SCxCachedGraphicsSketchNode.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/retained/TGxCachedGraphicsPreviewSceneNode.h"

namespace KwTgCachedGraphicsUtil {
namespace {

using Instance = AMxCachedGraphicsInstanceNode;
using RigidSet = SCxCachedGraphicsSketchRigidInstanceNode;
using Sketch = SCxCachedGraphicsSketchNode;

// Null for a document that is not in the light-weight resolved state, even if it has a scene root.
// The lookups built on this thus report no cached scene for it.
RSeRef<TGxGroupNode> LightWeightSceneRoot(const FWxSceneDoc* document) {
  return document && document->IsLWResolvedState() ? document->SceneRoot() : nullptr;
}

AMxCachedGraphicsComponentNode* TopAssembly(RSeRef<TGxGroupNode> sceneRoot) {
  const Instance* root = GetCachedGraphicsSceneRoot(sceneRoot).GetTarget();
  return root ? root->InstancedAssembly() : nullptr;
}

// Null as well when the top assembly is not a root component node.
AMxCachedGraphicsRootComponentNode* RootComponent(RSeRef<TGxGroupNode> sceneRoot) {
  return RSe::Cast<AMxCachedGraphicsRootComponentNode>(TopAssembly(sceneRoot));
}

Sketch* PlacedSketch(const RigidSet& rigidSet) { return RSe::Cast<Sketch>(rigidSet.InstancedNode().GetTarget()); }

// A rigid set that places no sketch counts as an orphan.
bool DeleteOrphanIn(const Sketch& sketch) {
  for (RigidSet* rigidSet : ChildrenOf<RigidSet>(sketch)) {
    const Sketch* placed = PlacedSketch(*rigidSet);
    if (placed && !DeleteOrphanIn(*placed)) continue;
    rigidSet->Destroy(true);
    // Destroying a set changes the children being walked, so the walk ends here and other orphans
    // at this level wait for another call.
    return true;
  }
  return false;
}

}  // namespace

// --- Loading ---------------------------------------------------------------------------------------------------------

bool LoadCacheGraphicsUFR(FWxSceneDoc* document, const UFRxPassiveOccPath& path, UFRxLWNotificationManager* manager) {
  // True means that the records were passed to the manager; it says nothing about what was made of
  // them. A document without an occurrence stream gives false.
  if (!document || !manager) return false;
  const UTxHolder<std::istream> records = document->OccurrenceDataStream();
  if (!records) return false;
  manager->Load(records.object, path);
  return true;
}

void LoadCacheGraphicsMetaData(KWxCachedGraphicsSceneBuilder* builder, FWxSceneDoc* document) {
  // Returns without a word if something is lacking. In particular, a document with no metadata
  // source leaves the builder's nodes untouched.
  if (!builder || !document) return;
  CGx::CacheMetaDataMap metaData;
  if (const UTxHolder<CGx::CacheMetaDataSource> source = document->CacheMetaData()) source->Fill(metaData);
  else return;
  builder->ApplyCacheGraphicsMetaData(metaData);
}

// The first document is the one to show the preview and the second supplies the graphics.
bool IsCachedGraphicsAvailableForPreview(FWxSceneDoc* document, FWxSceneDoc* cached,
                                         const FWxPartAssemblyFileOptions* options) {
  if (!document || !(document->IsLWResolvedState() || document->GetDocumentType() == IFxDocument::Drawing))
    return false;
  // A document with pending changes is refused, as its cache may no longer match it.
  if (!cached || !cached->GraphicsFromCache() || cached->IsDirty(true)) return false;
  // Without options there is no objection to a preview.
  return !options || options->AllowsCachedPreview();
}

bool LoadCachedGraphicsForPreview(RSeRef<TGxGroupNode> sceneRoot, FWxSceneDoc* cached,
                                  RSeRef<AMxTransientInstanceNode>& instance) {
  // The builder comes from the scene that shows the preview, not from the cached document.
  KWxCachedGraphicsSceneBuilder* builder = GetSceneBuilder(sceneRoot);
  if (!cached || !builder) return false;
  const RSeRef<TGxCachedGraphicsPreviewSceneNode> preview = builder->MakeNewPreviewSceneNode();
  // The instance is set before loading, so the caller holds a node even when the load then returns
  // false. It stays untouched if the first check fails.
  instance = RSe::New<AMxTransientInstanceNode>(RSe::TransientSegment(), RSeRef<TGxSceneNode>(preview));
  return builder->LoadCachedGraphicsToPreviewSceneNode(cached, preview.GetTarget());
}

bool ClearPreviewNodesIfNecessary(RSeRef<TGxGroupNode> sceneRoot) {
  KWxCachedGraphicsSceneBuilder* builder = GetSceneBuilder(sceneRoot);
  // False also when the scene has no builder.
  return builder && builder->ClearPreviewNodesIfNecessary();
}

// --- Finding the scene -----------------------------------------------------------------------------------------------

RSeRef<Instance> GetCachedGraphicsSceneRoot(RSeRef<TGxGroupNode> sceneRoot) {
  // The cached root is recognised by its class among the direct children of the scene root.
  const TGxGroupNode* group = sceneRoot.GetTarget();
  return group ? FindChild<Instance>(*group) : nullptr;
}

RSeRef<Instance> GetCachedGraphicsSceneRoot(FWxSceneDoc* document) {
  return GetCachedGraphicsSceneRoot(LightWeightSceneRoot(document));
}

bool HasCachedGraphicsSceneRoot(RSeRef<TGxGroupNode> sceneRoot) {
  return GetCachedGraphicsSceneRoot(sceneRoot).HasTarget();
}

bool HasCachedGraphicsSceneRoot(FWxSceneDoc* document) { return GetCachedGraphicsSceneRoot(document).HasTarget(); }

RSeRef<AMxCachedGraphicsRootComponentNode> GetCachedGraphicsRootComponentNode(FWxSceneDoc* document) {
  return RootComponent(LightWeightSceneRoot(document));
}

// The builder is reached through the top assembly, so none is found until the cached root
// instances one.
KWxCachedGraphicsSceneBuilder* GetSceneBuilder(RSeRef<TGxGroupNode> sceneRoot) {
  const AMxCachedGraphicsComponentNode* top = TopAssembly(sceneRoot);
  return top ? top->GetSceneBuilder() : nullptr;
}

// --- Finding an occurrence -------------------------------------------------------------------------------------------

RSeRef<Instance> GetCachedGraphicsInstanceNode(RSeRef<TGxGroupNode> sceneRoot, const UFRxPassiveOccPath& path) {
  // An empty path means the root, which is answered here because the top assembly is asked just
  // for occurrences below it.
  if (path.InstanceIds().empty()) return GetCachedGraphicsSceneRoot(sceneRoot);
  AMxCachedGraphicsComponentNode* top = TopAssembly(sceneRoot);
  return top ? top->GetCachedGraphicsInstanceNode(path) : nullptr;
}

RSeRef<KWxCachedGraphicsComponentNode> GetCachedGraphicsComponentNode(FWxSceneDoc* document,
                                                                      const UFRxPassiveOccPath& path) {
  // Takes the document's scene root directly, without the state check in LightWeightSceneRoot.
  const Instance* instance =
      document ? GetCachedGraphicsInstanceNode(document->SceneRoot(), path).GetTarget() : nullptr;
  return instance ? instance->InstancedComponent() : nullptr;
}

RSeRef<TGxCachedGraphicsSceneNode> GetCachedGraphicsBodyNode(RSeRef<TGxGroupNode> sceneRoot,
                                                             const UFRxPassiveOccPath& path, std::uint32_t bodyId) {
  // The path has to lead to a component first; without one the result is an empty reference and no
  // body is searched for.
  AMxCachedGraphicsComponentNode* top = TopAssembly(sceneRoot);
  KWxCachedGraphicsComponentNode* component = top ? top->GetCachedGraphicsComponentNode(path).GetTarget() : nullptr;
  if (!component) return {};
  return component->GetCachedBodyNode(static_cast<std::int32_t>(bodyId), TGxSceneNode::Body, {}, {});
}

bool GetCachedGraphicsScenePath(RSeRef<TGxGroupNode> sceneRoot, const UFRxPassiveOccPath& path, TGxScenePath& scenePath,
                                bool includeSceneRoot) {
  AMxCachedGraphicsRootComponentNode* root = RootComponent(sceneRoot);
  if (!root) return false;
  const TGxScenePath below = root->GetInstanceScenePath(RDxPassiveOccPath(path));
  // The path below is empty for the root and for an occurrence that was not found. Without the
  // scene root that is a failure, and scenePath has not been touched yet.
  if (below.Empty() && !includeSceneRoot) return false;

  if (includeSceneRoot) scenePath.Push(sceneRoot);
  // The order is that of the tree: scene root if wanted, root instance, then the nodes from the
  // root component downwards.
  scenePath.Push(GetCachedGraphicsSceneRoot(sceneRoot));
  if (below.Empty()) scenePath.Push(root);
  else scenePath.Append(below);

  // An instance and a component for the root and for each level below it.
  const std::size_t cachedNodes = scenePath.Size() - (includeSceneRoot ? 1 : 0);
  return cachedNodes >= 2 * (path.InstanceIds().size() + 1);
}

// Asks with MayLoad, so unlike the design view lookups in the builder this call can load the
// document.
RSeRef<TGxSceneNode> GetRootSceneNode(UFRxInstance* instance) {
  const UFRxRep* rep = instance ? instance->Rep() : nullptr;
  const FWxSceneDoc* document = rep ? rep->SceneDoc(UFRxDocument::MayLoad) : nullptr;
  return document ? document->SceneRoot() : nullptr;
}

bool GetLeafBodyNodes(UFRxInstance* instance,
                      std::vector<RSeRef<PMxBodyNode>, RSeAllocator<RSeRef<PMxBodyNode>>>& bodies) {
  const RSeRef<TGxSceneNode> root = GetRootSceneNode(instance);
  if (!root.HasTarget()) return false;

  // Collected apart and then copied, because the caller's vector uses another allocator and is
  // thus a different type.
  std::vector<RSeRef<PMxBodyNode>> found;
  if (const auto* group = RSe::Cast<TGxGroupNode>(root.GetTarget()))
    for (const RSeRef<TGxSceneNode>& child : std::vector(group->GetChildren()))
      if (auto* component = RSe::Cast<KWxComponentNode>(child.GetTarget())) component->GetBodyNodes(found);
  bodies.insert(bodies.end(), found.begin(), found.end());
  // Bodies that the caller's vector held before the call count here too.
  return !bodies.empty();
}

// --- Sketches --------------------------------------------------------------------------------------------------------

bool FindSketchRigidInstanceNode(std::uint32_t id, RSeRef<PMxCachedGraphicsPartNode> part, TGxScenePath& path) {
  // Sketches are tried in turn. One that fails takes itself off the path again, so the next starts
  // from the same path.
  if (!part.HasTarget()) return false;
  for (Sketch* sketch : ChildrenOf<Sketch>(*part.GetTarget()))
    if (FindSketchRigidInstanceNode(id, RSeRef<Sketch>(sketch), path)) return true;
  return false;
}

bool FindSketchRigidInstanceNode(std::uint32_t id, RSeRef<Sketch> sketch, TGxScenePath& path) {
  if (!sketch.HasTarget()) return false;
  // Pushed before the search and popped after a failure, so path grows by the full chain or not at
  // all. If sketch 4 holds set 9, which places sketch 7 with set 12, a search for 12 adds these
  // four in that order.
  path.Push(sketch);
  for (RigidSet* rigidSet : ChildrenOf<RigidSet>(*sketch.GetTarget())) {
    if (rigidSet->GetNodeId() == id) {
      path.Push(rigidSet);
      return true;
    }
    // The sketch placed by this set is searched before the next set of the same sketch.
    if (FindSketchRigidInstanceNode(id, RSeRef<RigidSet>(rigidSet), path)) return true;
  }
  path.Pop();
  return false;
}

// Does not compare the id of the set passed in; the overload for sketches has done that before it
// calls this one. A set that places no sketch is popped again.
bool FindSketchRigidInstanceNode(std::uint32_t id, RSeRef<RigidSet> rigidSet, TGxScenePath& path) {
  if (!rigidSet.HasTarget()) return false;
  path.Push(rigidSet);
  if (FindSketchRigidInstanceNode(id, RSeRef<Sketch>(PlacedSketch(*rigidSet.GetTarget())), path)) return true;
  path.Pop();
  return false;
}

bool DeleteOrphanedSketchInstanceNodes(RSeRef<KWxCachedGraphicsComponentNode> component) {
  const auto* part = RSe::Cast<PMxCachedGraphicsPartNode>(component.GetTarget());
  // The predicate does the deleting, and the search stops at the first sketch where it removed
  // something. Repeat the call until it returns false to clear the part. A component that is not a
  // part gives false at once.
  return part && FindChild<Sketch>(*part, DeleteOrphanIn).HasTarget();
}

bool CollectSketchDisplayListNodes(RSeRef<TGxSceneNode> node,
                                   std::vector<RSeRef<TGxCachedGraphicsSketchDisplayListNode>>& leaves) {
  // Adds the node itself if it is a display list, then goes on through the children of a sketch,
  // reached directly or through the rigid set that places it. Nodes of other kinds are not
  // entered.
  if (auto* leaf = RSe::Cast<TGxCachedGraphicsSketchDisplayListNode>(node.GetTarget())) leaves.emplace_back(leaf);
  const auto* rigidSet = RSe::Cast<RigidSet>(node.GetTarget());
  if (const Sketch* sketch = rigidSet ? PlacedSketch(*rigidSet) : RSe::Cast<Sketch>(node.GetTarget()))
    for (const RSeRef<TGxSceneNode>& child : sketch->GetChildren()) CollectSketchDisplayListNodes(child, leaves);
  // Tells whether the list holds something now, including entries from before the call.
  return !leaves.empty();
}

// --- Keeping up to date ----------------------------------------------------------------------------------------------

void UpdateCachedGraphicsScene(RSeRef<TGxGroupNode> sceneRoot) {
  // Does nothing if the top of the scene is not a root component node.
  if (AMxCachedGraphicsRootComponentNode* root = RootComponent(sceneRoot)) root->RefreshIfDirty();
}

bool ReactCacheGraphicsUFR(UFRxRep* rep) {
  UFRxLWNotificationManager* manager =
      rep && rep->Component() ? rep->Component()->LWNotificationManager(false) : nullptr;
  if (manager) manager->React();
  // True means that a manager was there and was asked to react, not that something changed.
  return manager != nullptr;
}

}  // namespace KwTgCachedGraphicsUtil
