/*
 * Brings a cached scene up to date in one walk from the root's instance observer down, and keeps
 * the dirty mark in the builder. RefreshIfDirty asks for that mark, runs the walk and then clears
 * it. The walk updates an instance before it goes below it, since an update may put another node
 * there. While m_isRefreshing is set, a further call of the public refresh returns at once.
 */
#include "cachedgraphics/scene/AMxCachedGraphicsRootComponentNode.h"

#include "cachedgraphics/base/CachedKeys.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/CachedSceneUpdater.h"
#include "framework/core/Registry.h"
#include "host/utility/Held.h"

RSE_REGISTER_TRANSIENT(AMxCachedGraphicsRootComponentNode, AMxCachedGraphicsComponentNode)

using Root = AMxCachedGraphicsRootComponentNode;

// A cache that waited for the next compile would bring back what the updates have found outdated.
static void LoadCacheBelow(const RSeRef<AMxCachedGraphicsInstanceNode>& instance) {
  if (TGxSceneNode* component = instance.HasTarget() ? instance->InstancedNode().GetTarget() : nullptr)
    component->PreCompile(nullptr);
}

Root::AMxCachedGraphicsRootComponentNode(std::uint32_t options, UFRxRep* rep)
    : AMxCachedGraphicsComponentNode(options, rep) {}

Root::AMxCachedGraphicsRootComponentNode(const WString& fileName, std::uint32_t options, UFRxRep* rep)
    : AMxCachedGraphicsComponentNode(fileName, options, rep) {}

Root::~AMxCachedGraphicsRootComponentNode() { delete GetSceneBuilder(); }

WString Root::PassivePathStr() { return CachedKey::Root; }

bool Root::IsCacheDirty() {
  KWxCachedGraphicsSceneBuilder* builder = GetSceneBuilder();
  // Asking also records: once an occurrence was found pending, the mark stays set after the
  // builder has nothing pending any more, until SetCacheDirty(false).
  if (builder && builder->HasPending()) builder->SetCacheDirty(true);
  return builder && builder->IsCacheDirty();
}

void Root::SetCacheDirty(bool dirty) {
  if (GetSceneBuilder()) GetSceneBuilder()->SetCacheDirty(dirty);
}

void Root::RefreshIfDirty() {
  if (!IsCacheDirty()) return;
  RefreshCachedScene();
  SetCacheDirty(false);
}

void Root::RefreshCachedScene() {
  if (m_isRefreshing) return;
  const Held refreshing(m_isRefreshing, true);
  RefreshCachedScene(InstanceObserver());
  // Comes after the walk, because each Update in it is handed the same builder whose dirty map is
  // cleaned here.
  CleanMaps();
}

void Root::RefreshCachedScene(RSeRef<TGxSceneNode> node) {
  if (const RSeRef<AMxCachedGraphicsInstanceNode> instance(node); instance.HasTarget()) {
    LoadCacheBelow(instance);
    instance->Update(GetSceneBuilder());
    LoadCacheBelow(instance);  // it may have been resolved just now
    // Read only after Update, which may have replaced the instanced node or dropped the instance;
    // a null node ends this branch at the group test.
    node = instance.HasTarget() ? instance->InstancedNode() : nullptr;
  }
  const RSeRef<TGxGroupNode> group(node);
  // Instances inside a planar sketch, such as its rigid sets, get no Update from this walk.
  if (!group.HasTarget() || group->NodeType() == PlanarSketch) return;
  // The updates may add and replace children.
  for (std::size_t i = 0; group.HasTarget() && i < group->GetChildren().size(); ++i)
    RefreshCachedScene(group->GetChildren()[i]);
}

void Root::CleanMaps() {
  if (GetSceneBuilder()) GetSceneBuilder()->CleanDirtyMap();
  CachedSceneUpdater::Get().ClearLoadedTextureStyles();
}

TGxScenePath Root::GetInstanceScenePath(const RDxPassiveOccPath& occurrence) {
  const std::vector<std::uint32_t>& ids = occurrence.InstanceIds();
  TGxScenePath path;
  if (ids.empty()) return path;
  // Room for two nodes per id and one for the root, so three ids reserve 7; further groups on the
  // way may still make it longer.
  path.Reserve(2 * ids.size() + 1);
  PassiveOccConstRange rest{ids.data(), ids.data() + ids.size(), true};
  FillInstanceScenePath(rest, path);
  // The path was filled from the deepest node upwards, while callers expect the root first.
  path.Reverse();
  return path;
}

void Root::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  AMxCachedGraphicsComponentNode::Dump_Children(kind, name, children);
  if (kind == AllChildren && GetSceneBuilder()) children.push_back(GetSceneBuilder());
}

void Root::Dump_Attributes(RSeDumpAttrs& attrs) {
  AMxCachedGraphicsComponentNode::Dump_Attributes(attrs);
  attrs.AddAttr(u"IsCacheDirty", IsCacheDirty());
  attrs.AddAttr(u"RefreshingCachedScene", m_isRefreshing);
}
