/*
 * Lays a map of metadata, keyed by occurrence path, over the instance nodes registered with the
 * scene builder. For an entry the structure is settled first: a plain instance may give way to a
 * pattern member or a weld bead instance, and whichever node results then takes the position,
 * overrides, sketches and auxiliary data. Node replacement and sketch creation share the builder's
 * key table, so a node has to be registered under its path key before a later step or entry can
 * find it. The design view functions at the end act through a service that the update context can
 * switch off.
 */
#include "cachedgraphics/base/CachedKeys.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/CachedPatternNodes.h"
#include "cachedgraphics/scene/CachedSceneUpdater.h"
#include "cachedgraphics/scene/KWxCachedGraphicsSceneBuilder.h"
#include "cachedgraphics/scene/KWxCachedGraphicsWeldBeadNode.h"
#include "cachedgraphics/scene/SCxCachedGraphicsSketchNode.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/cachedgraphics/UFRxLWNotification.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/retained/TGxCachedGraphicsPreviewSceneNode.h"

// How the metadata of a cache is laid over the tree of instances.

namespace {

using Builder = KWxCachedGraphicsSceneBuilder;
using Component = KWxCachedGraphicsComponentNode;
using Element = AMxCachedGraphicsPatternElementNode;
using Instance = AMxCachedGraphicsInstanceNode;
using Pattern = AMxCachedGraphicsPatternNode;
using RigidSet = SCxCachedGraphicsSketchRigidInstanceNode;
using Sketch = SCxCachedGraphicsSketchNode;

// The root's path is empty, but it is registered as if it had the id 0.
UFRxPassiveOccPath AsRegistered(const UFRxPassiveOccPath& path) {
  // An empty path becomes {0}; a path such as {3, 5} passes unchanged.
  return path.InstanceIds().empty() ? UFRxPassiveOccPath(std::vector{0u}) : path;
}

// Null if nothing is registered under the path, which callers take as a reason to skip the entry.
Instance* InstanceAt(Builder& builder, const UFRxPassiveOccPath& path) {
  return builder.FindInstanceNode(AsRegistered(path));
}

// Of the occurrence above; null without, and for the root.
Component* ParentComponent(Builder& builder, const Instance& node) {
  // For a node at {3, 5} this looks up {3}. For one at {3} the popped path is empty, so
  // AsRegistered turns it into {0} and the root is found.
  UFRxPassiveOccPath path = node.PassivePath();
  path.PopBack();
  const Instance* parent = InstanceAt(builder, path);
  // The root's lookup can lead back to the root itself, hence the comparison with node.
  return parent && parent != &node ? parent->InstancedComponent() : nullptr;
}

// --- Replacing an instance node by one of a special class ------------------------------------------------------------

// For the same occurrence, whose changes it hears of from now on. It instances nothing and stands nowhere yet.
template <class T>
T* NewSuccessor(Builder& builder, UFRxLWNotificationManager* notifications, Instance& old) {
  // The record moves over from the old node if it has one to give. The notification manager is
  // asked by path as a second choice, and without a manager the successor may start with no
  // record.
  UFRxLWCachedNotificationRecord* record = nullptr;
  if (!old.TransferRecord(&record) && notifications) record = notifications->CachedRecord(old.PassivePath());
  T* node = RSe::New<T>(RSe::TransientSegment(), old.GetUFRxInstance(), record, nullptr);
  // The path has to match the old one exactly, since Succeed registers the successor under the key
  // made from the old node's path.
  node->PassivePath(old.PassivePath());
  node->SetEdited(old.IsEdited());
  node->ShownDocument(old.ShownDocument());
  node->SetBuilder(&builder);
  return node;
}

// The old node, which instances nothing by now, gives up its key, and with its end its place in the group.
void Succeed(Builder& builder, Instance& old, Instance& successor) {
  // The key is taken while the old node still exists. Both nodes share it, so the old entry is
  // removed before the new one is added. The old node loses its builder before Destroy, so that
  // its end cannot reach the table through it, where the key now belongs to the successor.
  const WString key = old.PassivePath().MakePassiveKey();
  builder.Remove(key);
  builder.Add(key, &successor);
  old.SetBuilder(nullptr);
  old.Destroy(false);
}

// --- Sketches --------------------------------------------------------------------------------------------------------

// Finds or makes the nodes along the paths of an occurrence's sketch instances.
class SketchChains {
 public:
  // Sketch keys begin with the occurrence's own key and the BeforeLeaf mark, which keeps equal
  // sketch ids in different occurrences apart.
  SketchChains(Builder& builder, Component& component, const UFRxPassiveOccPath& occurrence, bool announce)
      : m_builder(builder),
        m_component(component),
        m_firstKey(occurrence.MakePassiveKey() + CachedKey::BeforeLeaf),
        m_announce(announce) {}

  // The ids are those of sketches and of rigid sets by turns. The last of either kind that ends the chain is placed.
  void Place(const std::vector<std::uint32_t>& ids, const OlGeMatrix3d& transform) {
    // With the ids {4, 9, 7}, the first round finds sketch 4 in the component and rigid set 9 in
    // that sketch, and the second finds sketch 7 as the one placed by set 9. An odd count thus
    // ends at a sketch and an even count at a rigid set. An empty list does nothing.
    WString key = m_firstKey;
    RigidSet* rigidSet = nullptr;
    for (std::size_t i = 0; i < ids.size(); i += 2) {
      // The flag is false for the first id alone, which follows straight after the BeforeLeaf that
      // ends m_firstKey.
      AppendOccIdKey(key, ids[i], i > 0, CachedKey::BeforeId);
      Sketch& sketch = SketchAt(key, ids[i], rigidSet);
      if (i + 1 == ids.size()) {
        sketch.MoveTo(transform);
      } else {
        // The key keeps growing through the loop, so a node's key holds the ids of the whole chain
        // above it.
        AppendOccIdKey(key, ids[i + 1], true, CachedKey::BeforeId);
        rigidSet = &RigidSetIn(sketch, key, ids[i + 1], transform);
      }
    }
    if (rigidSet) rigidSet->SetPosition(transform);
  }

 private:
  // Reuses the sketch under this key, which lets chains with a common beginning share their nodes.
  // A sketch that is found keeps its parent and observer; placedBy matters for a new one alone.
  Sketch& SketchAt(const WString& key, std::uint32_t id, RigidSet* placedBy) {
    // A node of another class under the key casts to null and counts as not found.
    if (Sketch* found = RSe::Cast<Sketch>(m_builder.Find(key).GetTarget())) return *found;
    Sketch* sketch = RSe::New<Sketch>(RSe::TransientSegment(), &m_builder, static_cast<std::int32_t>(id));
    sketch->PassivePathStr(key);
    // Just the first sketch of a chain is a child of the component. A deeper one is instanced by
    // its rigid set, which also observes it.
    if (placedBy) {
      placedBy->SetInstancedNode(sketch);
      sketch->SetInstanceObserver(placedBy);
    } else {
      m_component.AddChild(sketch, m_announce);
    }
    m_builder.Add(key, sketch);
    return *sketch;
  }

  // Looks among the sketch's children by node id rather than by key. A set that exists already is
  // returned with its matrix untouched; the transform given here goes into a new set, and Place
  // positions the set that ends a chain.
  RigidSet& RigidSetIn(Sketch& sketch, const WString& key, std::uint32_t id, const OlGeMatrix3d& transform) {
    const auto found = FindChild<RigidSet>(sketch, [id](const RigidSet& child) { return child.GetNodeId() == id; });
    if (found.HasTarget()) return *found.GetTarget();

    RigidSet* rigidSet = RSe::New<RigidSet>(RSe::TransientSegment());
    rigidSet->SetNodeId(id);
    rigidSet->SetBuilder(&m_builder);
    rigidSet->PassivePathStr(key);
    rigidSet->SetMatrix(transform);

    // A live sketch that stands in its cached one stays the last child.
    const RSeRef<TGxSceneNode> last = sketch.FindChildNode(sketch.GetNodeId(), TGxSceneNode::PlanarSketch);
    // The live sketch is found by the cached sketch's own node id. It is taken out and put back
    // behind the new set, because AddChild alone would leave the set after it.
    if (last.HasTarget()) sketch.RemoveChild(last);
    sketch.AddChild(rigidSet, m_announce);
    if (last.HasTarget()) sketch.AddChild(last, m_announce);
    m_builder.Add(key, rigidSet);
    return *rigidSet;
  }

  Builder& m_builder;
  Component& m_component;
  WString m_firstKey;
  bool m_announce;
};

// --- Design views ----------------------------------------------------------------------------------------------------

// Null unless the update context allows its use.
IFxAssemblyDesignViewUtil* DesignViewUtil(std::uint32_t updateContext) {
  // The service is not even asked for when the WithDesignViews bit is clear, so callers handle a
  // disabled context and an absent service by the same null check.
  if (!(updateContext & Builder::WithDesignViews)) return nullptr;
  return RSe::StaticService<IFxAssemblyDesignViewUtil>();
}

// A document that is not loaded gives null here, and the design view work that depends on it is
// skipped.
FWxSceneDoc* LoadedDocument(const UFRxRep* rep) { return rep ? rep->SceneDoc(UFRxDocument::OnlyIfLoaded) : nullptr; }

// Accepts null, and a document without a design view manager counts as having no active view.
bool HasActiveDesignView(const FWxSceneDoc* document) {
  return document && document->DesignViewManager() && document->DesignViewManager()->HasActiveDesignView();
}

}  // namespace

// --- Whole maps ------------------------------------------------------------------------------------------------------

bool Builder::ApplyCacheGraphicsMetaData(const CGx::CacheMetaDataMap& metaData) {
  // The paths in the map count from the local root. With a local root at {3}, the entry {5} is
  // meant for the occurrence {3, 5}.
  const UFRxPassiveOccPath localRoot(GetLocalRootOccPath());
  for (const auto& [relative, datum] : metaData) {
    const UFRxPassiveOccPath path = Below(localRoot, relative);
    // An entry without a datum, or for an occurrence with no registered node, is skipped and does
    // not change the result, which is true in either case. The node returned may be a new one, so
    // nothing found before this call may be used after it.
    Instance* node = datum ? ApplyStructure(path, *datum) : nullptr;
    if (!node) continue;
    // This has to follow ApplyStructure, as NewSuccessor copies no matrix from the node it
    // replaces.
    node->SetPosition(datum->GetTransform().ToMatrix3d());
    ApplyBodyOverrides(node, datum->GetBodyOverrideMap());
    ApplyPositionOverrides(node, datum->GetPositionOverrideMap());
    // The results of the overrides and sketches are ignored: an instance that cannot take one kind
    // of data still gets the rest.
    ApplySketchInstances(node, AsRegistered(path), datum->SketchInstances(), false);
    node->SetCachedAuxData(datum->GetObAuxData(false));
  }
  return true;
}

// The steps take the address of node because they may replace it and leave the successor there.
// The weld step comes last: it destroys what the old node instances, and the suppressed patterns
// are built inside that component.
Instance* Builder::ApplyStructure(const UFRxPassiveOccPath& path, const CGx::CacheMetaDatum& datum) {
  Instance* node = InstanceAt(*this, path);
  if (!node) return nullptr;
  ApplyPatternNode(&node, datum.GetPatternPath());
  std::vector<CGx::CacheMetaDatum::PatternPath> suppressed;
  datum.GetSuppressedPatternPaths(suppressed);
  ApplySuppressedPatternNodes(&node, suppressed);
  if (datum.IsFlagOn(CGx::InstanceType::WeldBead)) ApplyWeldNode(&node);
  return node;
}

// Applies an assembly document's metadata below one instance, by making that instance the local
// root for the duration. The answer is true once the checks pass, even if no scene root or service
// was there to supply a map.
bool Builder::ApplyCacheGraphicsMetaData(RSeRef<Instance> node, FWxSceneDoc* document) {
  if (!document || document->GetDocumentType() != IFxDocument::Assembly) return false;
  if (!node.HasTarget() || !node->InstancedComponent()) return false;  // the paths would count from another occurrence

  // The keeper has to be made before the local root is moved, while the builder still holds the
  // previous one.
  const LocalRootKeeper keeper(*this);
  SetLocalRootOccPath(node->InstancedNode());
  // Saved because an entry with an empty path lands on this very node and overwrites its position.
  const OlGeMatrix3d position = node->Matrix(nullptr);
  const UFRxInstance* instance = node->GetUFRxInstance();
  // A document whose graphics do not come from the cache, or one under a local instance, has its
  // metadata collected from its live scene. Otherwise the assembly service is given this builder
  // to deliver to, with the local root already in place.
  if (!document->GraphicsFromCache() || (instance && instance->IsLocal())) {
    const RSeRef<TGxGroupNode> root = document->SceneRoot();
    if (root.HasTarget()) ApplyCacheGraphicsMetaData(CachedSceneUpdater::Get().CollectLive(root));
  } else if (auto* assemblies = RSe::StaticService<IFxAssemblyUtil>()) {
    assemblies->DeliverMetaData(document, this);
  }

  // The document's entry for itself knows nothing of where it is placed here.
  if (node.HasTarget()) node->SetPosition(position);
  return true;
}

// Hands the map's paths to the preview node as they are, with no local root put before them and no
// instance node looked up. Entries without a datum are skipped. The box is dealt with once, after
// the last transform.
bool Builder::ApplyCacheGraphicsMetaDataForPreview(const CGx::CacheMetaDataMap& metaData,
                                                   TGxCachedGraphicsPreviewSceneNode* preview) {
  if (!preview) return false;
  for (const auto& [path, datum] : metaData)
    if (datum) preview->ApplyTransform(path, datum->GetTransform().ToMatrix3d());
  preview->ResetBoxIfNecessary();
  return true;
}

// --- Patterns and weld beads -----------------------------------------------------------------------------------------

bool Builder::ApplyPatternNode(Instance** node, const std::vector<std::uint32_t>& patternPath) {
  // On success *node may point to another object, and the one passed in is then destroyed. True is
  // also the answer when there is nothing to do, as with an empty path or a node that is a pattern
  // instance already.
  if (!node || !*node) return false;
  Instance& old = **node;
  if (patternPath.empty() || RSe::Cast<AMxCachedGraphicsPatternInstanceNode>(&old)) return true;
  // The pattern belongs to the component of the occurrence above, not to the node's own. Without
  // such a component the group is null, no element results and the node stays as it was.
  Element* element = GetOrCreatePathToElement(ParentComponent(*this, old), patternPath);
  if (!element) return false;
  if (old.StandsIn(*element)) return true;

  Instance* member = NewSuccessor<AMxCachedGraphicsPatternInstanceNode>(*this, m_notifications, old);
  member->SetUnresolvedStatus(old.IsUnresolved());
  member->SetSuppressed(old.IsSuppressed());
  // The component itself is kept and passed to the member. Its observer has to change too, or it
  // would still refer to the node about to be destroyed.
  if (Component* component = old.InstancedComponent()) {
    member->SetInstancedNode(component);
    component->SetInstanceObserver(member);
  }
  // Succeed expects an old node that instances nothing; the component must be let go here, since
  // the member now uses it.
  old.SetInstancedNode({});
  element->AddChild(member);
  Succeed(*this, old, *member);
  *node = member;
  return true;
}

// Creates the patterns and elements of the given paths without putting a member in them. Unlike
// ApplyPatternNode, it builds inside the node's own component and leaves *node unchanged.
bool Builder::ApplySuppressedPatternNodes(Instance** node,
                                          const std::vector<std::vector<std::uint32_t>>& patternPaths) {
  if (!node || !*node) return false;
  if (patternPaths.empty()) return true;
  Component* component = (*node)->InstancedComponent();
  if (!component) return false;
  for (const std::vector<std::uint32_t>& path : patternPaths) GetOrCreatePathToElement(component, path);
  return true;
}

// Puts a weld bead instance in the node's place. Here the old component is not passed on, as it is
// for a pattern member, but destroyed, and a new bead node is instanced instead.
bool Builder::ApplyWeldNode(Instance** node) {
  if (!node || !*node) return false;
  Instance& old = **node;
  if (RSe::Cast<KWxCachedGraphicsWeldBeadInstanceNode>(&old)) return true;
  // Looked up before anything is made or changed, so a false here leaves the old node intact.
  Component* parent = ParentComponent(*this, old);
  if (!parent) return false;

  Instance* weld = NewSuccessor<KWxCachedGraphicsWeldBeadInstanceNode>(*this, m_notifications, old);
  auto* beads = RSe::New<KWxCachedGraphicsWeldBeadNode>(RSe::TransientSegment());
  beads->SetSceneBuilder(this);
  beads->SetInstanceObserver(weld);
  weld->SetInstancedNode(beads);

  // The instanced node goes first, because Succeed relies on the old node having none.
  old.DestroyInstancedNode();
  Succeed(*this, old, *weld);
  parent->AddChild(weld, false);
  parent->NotifyChildrenChanged();  // a view may show the parent already
  *node = weld;
  return true;
}

// An id without a partner at the end of the path is passed over.
Element* Builder::GetOrCreatePathToElement(TGxGroupNode* group, std::vector<std::uint32_t> patternPath) {
  // The ids are read in pairs of pattern and element, and the element found becomes the group for
  // the next pair. With {2, 1, 5, 3, 8} the result is element 3 of pattern 5, which stands in
  // element 1 of pattern 2; the 8 is ignored. A null group, an empty path or a single id gives
  // null.
  Element* element = nullptr;
  for (std::size_t i = 0; group && i + 1 < patternPath.size(); i += 2, group = element) {
    Pattern* pattern = Pattern::FindIn(*group, patternPath[i]);
    if (!pattern) {
      pattern = RSe::New<Pattern>(RSe::TransientSegment());
      pattern->SetNodeId(patternPath[i]);
      group->AddChild(pattern);
    }
    element = FindElement(pattern, patternPath[i + 1]);
    if (!element) {
      element = RSe::New<Element>(RSe::TransientSegment());
      element->SetId(patternPath[i + 1]);
      pattern->AddChild(element);
    }
  }
  return element;
}

// With nested set, the search goes depth first: a pattern's own id is compared before the patterns
// inside its elements, and the first match wins. Otherwise just the group itself is searched.
Pattern* Builder::FindPattern(TGxGroupNode* group, std::uint32_t id, bool nested) {
  if (!group) return nullptr;
  if (!nested) return Pattern::FindIn(*group, id);
  for (Pattern* pattern : ChildrenOf<Pattern>(*group)) {
    if (pattern->GetNodeId() == id) return pattern;
    for (Element* element : ChildrenOf<Element>(*pattern))
      if (Pattern* inner = FindPattern(element, id, true)) return inner;
  }
  return nullptr;
}

// Accepts null, so the result of a failed pattern lookup can be passed straight in.
Element* Builder::FindElement(Pattern* pattern, std::uint32_t id) {
  return pattern ? pattern->FindElement(id) : nullptr;
}

// --- Overrides and sketches ------------------------------------------------------------------------------------------

bool Builder::ApplyBodyOverrides(Instance* node, const std::multimap<UFRxPassiveOccPath, std::uint32_t>& overrides) {
  // Overrides are stored in the assembly that the node instances, so a node without one gives
  // false even for an empty map. A path may occur several times, once for each body id.
  AMxCachedGraphicsComponentNode* assembly = node ? node->InstancedAssembly() : nullptr;
  if (!assembly) return false;
  for (const auto& [path, bodyId] : overrides) assembly->InsertBodyOverride(path, bodyId);
  return true;
}

bool Builder::ApplyPositionOverrides(Instance* node,
                                     const std::multimap<UFRxPassiveOccPath, CGx::NodeData>& overrides) {
  AMxCachedGraphicsComponentNode* assembly = node ? node->InstancedAssembly() : nullptr;
  // Needs the WithPositionOverrides bit as well as an assembly; with the bit clear the overrides
  // are left out and the answer is false.
  if (!assembly || !(m_updateContext & WithPositionOverrides)) return false;
  for (const auto& [path, moved] : overrides)
    assembly->InsertPositionOverride(path, {true, moved.kind, moved.nodeId, moved.matrix.ToMatrix3d()});
  return true;
}

// None in the root, whose live sketches show with their blocks.
bool Builder::ApplySketchInstances(RSeRef<Instance> node, const UFRxPassiveOccPath& path,
                                   const std::map<UFRxPassiveOccPath, CGx::SketchBundle>& sketches, bool announce) {
  // Tested first, so that a node without a component still succeeds when there is nothing to
  // apply.
  if (sketches.empty()) return true;
  Component* component = node.HasTarget() ? node->InstancedComponent() : nullptr;
  if (!component) return false;
  if (component->IsRoot()) return true;
  // One object serves the whole map, and sketches made for one chain are found by the next through
  // the builder's keys.
  SketchChains chains(*this, *component, path, announce);
  for (const auto& [ids, bundle] : sketches) chains.Place(ids.InstanceIds(), bundle.matrix.ToMatrix3d());
  return true;
}

// --- Design views ----------------------------------------------------------------------------------------------------

void Builder::LoadDocAndDeferCachedSceneNodeToRealForDesignView(UFRxRep* rep, const UFRxPassiveOccPath& path) {
  // The request goes to the document of the builder's root, and rep merely supplies the component
  // to load. Nothing happens if that root document is not loaded.
  IFxAssemblyDesignViewUtil* designViews = DesignViewUtil(m_updateContext);
  FWxSceneDoc* root = designViews && rep ? LoadedDocument(m_rootRep) : nullptr;
  if (root) designViews->LoadAndDefer(root, rep->Component(), RDxPassiveOccPath(path));
}

void Builder::ReapplyDesignView(const std::vector<UFRxPassiveOccPath>& paths) {
  // HasActiveDesignView also covers a null root, so a disabled context ends here without a call.
  IFxAssemblyDesignViewUtil* designViews = DesignViewUtil(m_updateContext);
  FWxSceneDoc* root = designViews ? LoadedDocument(m_rootRep) : nullptr;
  if (HasActiveDesignView(root)) designViews->Reapply(root, paths);
}

void Builder::ReapplyBodyDesignViewModifiers(FWxSceneDoc* document, const UFRxPassiveOccPath& path) {
  // Works on the document passed in, not on the root's, and uses the view that is active in it.
  IFxAssemblyDesignViewUtil* designViews = DesignViewUtil(m_updateContext);
  if (!designViews || !HasActiveDesignView(document)) return;
  designViews->ReapplyBodyModifiers(document, RDxPassiveOccPath(path),
                                    document->DesignViewManager()->GetActiveDesignView(false));
}
