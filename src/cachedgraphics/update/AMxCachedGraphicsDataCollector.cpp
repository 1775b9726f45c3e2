/*
 * Walks a live or a cached scene and gathers one metadata packet for each occurrence path it
 * meets, in m_packets. A Traverse method finds the root, then the walk alternates between groups
 * and the instances in them, with the context's path telling where it stands. A working datum
 * travels along with the current pattern path and is copied into a packet when an occurrence is
 * first met; later finds for the same path are merged into that packet. NodeView hides which of
 * the two kinds of scene is being read, so the walk itself is written once.
 */
#include "cachedgraphics/update/AMxCachedGraphicsDataCollector.h"

#include "cachedgraphics/base/CachedAttributes.h"
#include "cachedgraphics/scene/AMxCachedGraphicsComponentNode.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/CachedPatternNodes.h"
#include "cachedgraphics/scene/SCxCachedGraphicsSketchNode.h"
#include "cachedgraphics/update/KwTgPathUtil.h"
#include "framework/core/Children.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/cachedgraphics/UFRxInstance.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "modelnodes/assembly/AMxAssmNode.h"
#include "modelnodes/assembly/ComponentPatternNodes.h"
#include "modelnodes/assembly/OwnComponentNodes.h"
#include "modelnodes/part/PMxPartNode.h"
#include "sketchnodes/sketch/SCxRigidSetInstanceNode.h"
#include "sketchnodes/sketch/SCxSketchNode.h"

#include <utility>

namespace {

using Collector = AMxCachedGraphicsDataCollector;
using Type = CGx::InstanceType;

// What a node can be to the walk, with the class that says so in either kind of scene.
template <class LiveClass, class CachedClass>
struct Role {
  using Live = LiveClass;
  using Cached = CachedClass;
};
using AnInstance = Role<AMxComponentInstanceNode, AMxCachedGraphicsInstanceNode>;
using AComponent = Role<KWxComponentNode, KWxCachedGraphicsComponentNode>;
using APattern = Role<AMxComponentPatternNode, AMxCachedGraphicsPatternNode>;
using AnElement = Role<AMxComponentPatternElementNode, AMxCachedGraphicsPatternElementNode>;
using APatternInstance = Role<AMxComponentPatternInstanceNode, AMxCachedGraphicsPatternInstanceNode>;
using AWeldInstance = Role<KWxWeldbeadInstanceNode, KWxCachedGraphicsWeldBeadInstanceNode>;
using ASketch = Role<SCxSketchNode, SCxCachedGraphicsSketchNode>;
using ARigidInstance = Role<SCxRigidSetInstanceNode, SCxCachedGraphicsSketchRigidInstanceNode>;

std::uint32_t IdOfPattern(const TGxSceneNode& pattern) {
  // Three patterns without an id get 0, 1 and 2 in a first walk, and the next walk goes on with 3.
  // A made-up id therefore does not identify the same pattern again in a later walk.
  static std::uint32_t s_nextMadeUp = 0;  // for patterns that have none, in all walks of the process
  const std::uint32_t id = pattern.GetNodeId();
  return id ? id : s_nextMadeUp++;
}

Collector::MetaDatumPtr NewDatum() { return std::make_shared<CGx::CacheMetaDatum>(); }
// Packets need a copy of their own, because the working datum is changed again for the next
// sibling.
Collector::MetaDatumPtr CopyOf(const CGx::CacheMetaDatum& datum) {
  return std::make_shared<CGx::CacheMetaDatum>(datum);
}

}  // namespace

// A node as the walk sees it, whichever kind of scene it stands in.
class Collector::NodeView {
 public:
  NodeView(TGxSceneNode& node, bool cached) : m_node(node), m_isCached(cached) {}

  TGxSceneNode& Node() const { return m_node; }

  // The flag given at construction decides which class of the role is tested. A node of the other
  // kind of scene therefore does not match by its counterpart's class.
  template <class R>
  bool Is() const {
    if (m_isCached) return RSe::Cast<typename R::Cached>(&m_node) != nullptr;
    return RSe::Cast<typename R::Live>(&m_node) != nullptr;
  }
  bool IsPatternGroup() const { return Is<APattern>() || Is<AnElement>(); }

  // The special kinds are tested first; Instance is what remains.
  std::uint32_t InstanceType() const {
    if (Is<APatternInstance>() || IsPatternGroup()) return Type::Pattern;
    if (Is<AWeldInstance>()) return Type::WeldBead;
    return Is<ASketch>() ? Type::Sketch : Type::Instance;
  }

  // These are for a node of the role that their name says.
  TGxGroupNode& Group() const { return static_cast<TGxGroupNode&>(m_node); }
  std::uint32_t ElementId() const {
    if (m_isCached) return static_cast<AnElement::Cached&>(m_node).GetId();
    return static_cast<AnElement::Live&>(m_node).GetId();
  }
  CGx::Matrix InstanceMatrix(TGxSceneContext& context) const {
    return CGx::Matrix(m_node.Matrix(m_isCached ? nullptr : &context));
  }
  // A live scene has none to offer, so its packets start with null here.
  RSeAuxDataPtr InstanceAuxData() const {
    return m_isCached ? static_cast<AnInstance::Cached&>(m_node).GetCachedAuxData() : nullptr;
  }
  // For a live node the target document must be loaded before the instanced node is even asked
  // for, so a walk passes over what is not loaded. The null it then returns ends the descent in
  // the Iterate methods.
  RSeRef<TGxGroupNode> InstancedComponent() const {
    const UFRxInstance* instance = m_isCached ? nullptr : m_node.GetUFRxInstance();
    const bool isAtHand = m_isCached || (instance && instance->TargetDocumentLoaded());
    return isAtHand && Instanced().IsLoaded() ? InstancedAs<AComponent>() : nullptr;
  }
  RSeRef<TGxGroupNode> InstancedSketch() const { return InstancedAs<ASketch>(); }

 private:
  RSeRef<TGxSceneNode> Instanced() const { return static_cast<TGxInstanceNode&>(m_node).InstancedNode(); }

  // Null when the target is missing or plays another role. The cast needs both classes of the role
  // to be groups.
  template <class R>
  TGxGroupNode* InstancedAs() const {
    TGxSceneNode* node = Instanced().GetTarget();
    return node && NodeView(*node, m_isCached).Is<R>() ? static_cast<TGxGroupNode*>(node) : nullptr;
  }

  TGxSceneNode& m_node;
  bool m_isCached;
};

// --- Where a walk begins ---------------------------------------------------------------------------------------------

RSeRef<PMxPartNode> FindPartSceneNode(FWxSceneDoc* document) {
  // The part is either the root itself or a direct child of it; deeper ones are not searched.
  TGxSceneNode* root = document ? document->PartRoot().GetTarget() : nullptr;
  if (PMxPartNode* part = RSe::Cast<PMxPartNode>(root)) return part;
  const TGxGroupNode* group = RSe::Cast<TGxGroupNode>(root);
  return group ? FindChild<PMxPartNode>(*group) : nullptr;
}

// Returns 1 even for a null root, which merely yields no packets; the 0 of the other Traverse
// methods means that no document was at hand. The packets are not emptied here, so a further walk
// merges into those already there.
std::int32_t Collector::TraverseSceneRoot(RSeRef<TGxGroupNode> root) {
  m_openedReps = 0;
  m_root = root;
  TGxSceneContext context;
  MetaDatumPtr working = NewDatum();
  // m_method picks the kind of walk, whichever Traverse method was called.
  if (m_method == Part) IteratePartNode(root, &context, working);
  else IterateComponentNode(root, &context, working, true);
  return 1;
}

std::int32_t Collector::TraverseAssemblyScene(UFRxComponent* component) {
  const FWxSceneDoc* document = component ? component->SceneDoc(UFRxDocument::OnlyIfLoaded) : nullptr;
  return document ? TraverseSceneRoot(document->SceneRoot()) : 0;
}

std::int32_t Collector::TraverseAssemblyScene(UFRxInstance* instance) {
  UFRxRep* rep = instance ? instance->Rep(UFRxDocument::MayLoad) : nullptr;
  if (!rep) return 0;
  const FWxSceneDoc* document = rep->SceneDoc(UFRxDocument::OnlyIfLoaded);
  // The scene starts below this instance, so its path goes in front of all that the walk finds.
  // Must happen before the walk, as OccurrenceOf() starts each key from it.
  instance->AppendPath(m_frontPath);
  return document ? TraverseSceneRoot(document->SceneRoot()) : 0;
}

std::int32_t Collector::TraversePartScene(UFRxComponent* component) {
  FWxSceneDoc* document = component ? component->SceneDoc(UFRxDocument::OnlyIfLoaded) : nullptr;
  return document ? TraverseSceneRoot(FindPartSceneNode(document)) : 0;
}

// Starts from a copy of m_frontPath, so that keys are seen from the outer assembly: with 4 in
// front, an instance 9 at the top of the scene gets the path 4, 9.
UFRxPassiveOccPath Collector::OccurrenceOf(const TGxScenePath& path) const {
  RDxPassiveOccPath occurrence(m_frontPath);
  KwTgPathUtil::PathToPath(path, occurrence, m_isCached);
  return occurrence;
}

// --- Components and parts --------------------------------------------------------------------------------------------

void Collector::IterateComponentNode(RSeRef<TGxGroupNode> group, TGxSceneContext* context, MetaDatumPtr& working,
                                     bool collectComponentData) {
  if (!group.GetTarget() || !context) return;
  // An empty group has nothing to visit and gets no component data. Only a suppressed pattern or
  // element leaves a trace.
  if (group->GetChildren().empty()) return CollectSuppressedPatternData(group, context->Path(), working);
  // The group is not on the path yet, so the path is still the one under which VisitInstance()
  // stored the instance of this component. Both thus end up in the same packet.
  if (collectComponentData) CollectComponentData(group, context->Path());
  VisitChildren(*group.GetTarget(), EScene::Component, *context, working);
}

void Collector::IteratePartNode(RSeRef<TGxGroupNode> group, TGxSceneContext* context, MetaDatumPtr& working) {
  if (group.GetTarget() && context) VisitChildren(*group.GetTarget(), EScene::Part, *context, working);
}

void Collector::VisitChildren(TGxGroupNode& group, EScene scene, TGxSceneContext& context, MetaDatumPtr& working) {
  // The instance that closes the circle has its packet by now; only the descent stops here.
  if (context.Path().Contains(&group)) return;  // documents that place each other
  const TGxVisitedNode visited(&context, &group);
  const bool hasPatterns = scene == EScene::Component;
  // Counts all elements, also those with an id, so that the place stays right: ids 0, 5, 0 become
  // 1, 5, 3.
  std::uint32_t elements = 0;
  for (TGxSceneNode* node : ChildrenOf<TGxSceneNode>(group)) {
    const NodeView child(*node, m_isCached);
    if (child.Is<AnInstance>()) {
      VisitInstance(child, scene, context, *working);
    } else if (hasPatterns && child.Is<APattern>()) {
      VisitPatternGroup(child.Group(), IdOfPattern(*node), context, working);
    } else if (hasPatterns && child.Is<AnElement>()) {
      const std::uint32_t id = child.ElementId(), place = ++elements;
      VisitPatternGroup(child.Group(), id ? id : place, context, working);
    } else if (child.Is<ASketch>()) {
      VisitSketch(child.Group(), context, working);
    }
  }
}

// Instances inside the group copy the working datum, and with it the path pushed here: in element
// 2 of pattern 7 they carry 7, 2. Push and pop must stay paired, or the siblings that follow would
// seem to belong to this pattern.
void Collector::VisitPatternGroup(TGxGroupNode& group, std::uint32_t id, TGxSceneContext& context,
                                  MetaDatumPtr& working) {
  working->PushPatternPath(id);
  IterateComponentNode(&group, &context, working, false);
  working->PopPatternPath();
}

void Collector::VisitInstance(const NodeView& instance, EScene scene, TGxSceneContext& context,
                              CGx::CacheMetaDatum& working) {
  // Has to come before the path is read, so that the key includes this instance.
  const TGxVisitedNode visited(&context, &instance.Node());
  UFRxPassiveOccPath occurrence = OccurrenceOf(context.Path());

  // Asked for in assembly scenes only; in a part scene an instance is never flagged as hidden.
  bool isVisible = true;
  if (scene == EScene::Component) GetNodeUserVisibility(&instance.Node(), isVisible);
  // The working datum still has the flags of the sibling before.
  working.ClearFlags();
  working.SetFlag(instance.InstanceType());
  if (IsSuppressed(instance, occurrence, scene)) working.SetFlag(Type::Suppressed);
  if (!isVisible) working.SetFlag(Type::HiddenByUser);
  working.SetTransform(instance.InstanceMatrix(context));

  // The key is moved away here, so nothing below may use the occurrence.
  if (MetaDatumPtr& entry = m_packets[std::move(occurrence)]; entry) {
    // Only flags and transform are renewed. Overrides, sketch instances and auxiliary data
    // gathered earlier under this path stay.
    entry->ClearFlags();
    entry->SetFlag(working.GetFlags());
    entry->SetTransform(working.GetTransform());
  } else {
    working.SetObAuxData(instance.InstanceAuxData());
    entry = CopyOf(working);
  }

  // Otherwise the walk ends at the first instances, though those within patterns are still
  // reached.
  if (!IsCollectAll()) return;
  // A new datum, since the pattern path starts afresh below an instance.
  MetaDatumPtr below = NewDatum();
  if (scene == EScene::Part) IteratePartNode(instance.InstancedComponent(), &context, below);
  else IterateComponentNode(instance.InstancedComponent(), &context, below, true);
}

// A cached instance knows its own answer. A live one is suppressed by itself, or, in an assembly
// scene with a representation set, by that representation for this very occurrence.
bool Collector::IsSuppressed(const NodeView& view, const UFRxPassiveOccPath& occurrence, EScene scene) const {
  TGxSceneNode& node = view.Node();
  if (!node.IsUFRxInstancing()) return false;
  if (m_isCached) return static_cast<AMxCachedGraphicsInstanceNode&>(node).IsSuppressed();

  UFRxInstance* instance = node.GetUFRxInstance();
  if (!instance) return false;
  if (instance->Suppressed()) return true;
  if (!m_rep || scene == EScene::Part) return false;
  // The representation counts paths from its own top, so the context in front of this walk is
  // added.
  const UFRxPassiveOccPath full = Below(m_pathContext, occurrence);
  return !full.InstanceIds().empty() &&
         (m_rep->IsInstanceSuppressed(instance, full) || m_rep->IsSuppressedByLegacySysLOD(instance, full));
}

void Collector::MarkAsComponent(CGx::CacheMetaDatum& datum, const NodeView& group,
                                const UFRxPassiveOccPath& occurrence) const {
  datum.ClearFlags();
  datum.SetFlag(Type::Component);
  if (group.IsPatternGroup()) datum.SetFlag(Type::Pattern);
  // No instance stands above the top, so its place comes from the root transform. With a front
  // path the occurrence is not empty and this is left out.
  if (occurrence.InstanceIds().empty()) datum.SetTransform(CGx::Matrix(m_rootTransform));
}

// Overrides come from the live assembly or from the maps a cached one keeps. For any other group
// both maps stay empty, and setting them replaces what the packet had.
void Collector::CollectComponentData(RSeRef<TGxGroupNode> group, const TGxScenePath& path) {
  TGxGroupNode* node = group.GetTarget();
  if (!node || LeavesOut(*node)) return;

  BodyOverrides bodies;
  PositionOverrides positions;
  if (!m_isCached && RSe::Cast<AMxAssmNode>(node)) {
    CollectBodyOverrides(node, bodies);
    // The last argument is true just for the top of the walk, where the path is still empty, and
    // only when the scene is shown by itself.
    CollectPositionOverrides(node, positions, m_isShownByItself && path.Empty());
  } else if (const auto* assembly = m_isCached ? RSe::Cast<AMxCachedGraphicsComponentNode>(node) : nullptr) {
    assembly->GetCachedBodyOverrideMap(bodies);
    assembly->GetCachedPositionOverrideMap(positions);
  }

  const UFRxPassiveOccPath occurrence = OccurrenceOf(path);
  MetaDatumPtr& entry = m_packets[occurrence];
  // Below an instance the packet exists already and keeps its instance flags. One is made here for
  // the top of a walk, which no instance has recorded.
  if (!entry) {
    entry = NewDatum();
    MarkAsComponent(*entry, NodeView(*node, m_isCached), occurrence);
  }
  entry->SetBodyOverrideMap(bodies);
  entry->SetPositionOverrideMap(positions);
}

// A pattern or an element without children is one whose instances are suppressed.
void Collector::CollectSuppressedPatternData(RSeRef<TGxGroupNode> group, const TGxScenePath& path,
                                             MetaDatumPtr& working) {
  if (!group.GetTarget() || LeavesOut(*group.GetTarget())) return;
  const NodeView view(*group.GetTarget(), m_isCached);
  // An ordinary empty component ends here, and so does a pattern group that was not reached
  // through VisitPatternGroup(), as it has no path to report.
  if (!view.IsPatternGroup() || working->GetPatternPath().empty()) return;

  const UFRxPassiveOccPath occurrence = OccurrenceOf(path);
  // The path ends above the group, so the packet is that of whatever holds it. Several suppressed
  // patterns in one assembly add their paths to the same packet.
  if (MetaDatumPtr& entry = m_packets[occurrence]; entry) {
    entry->PushSuppressedPatternPaths(working->GetPatternPath());
    entry->SetFlag(Type::Pattern);
  } else {
    MarkAsComponent(*working, view, occurrence);
    entry = CopyOf(*working);
  }
}

// --- Sketches --------------------------------------------------------------------------------------------------------

void Collector::VisitSketch(TGxGroupNode& sketch, TGxSceneContext& context, MetaDatumPtr& working) {
  // Sketches made for cached scenes are left out altogether, with all that they place.
  if (SCxSketchNode::IsForCachedScenes(&sketch)) return;
  CollectSketchData(&sketch, &context, context.Path());
  IterateSketchNode(&sketch, &context, working);
}

// The blocks in a sketch are placed in its plane, so the cache needs that too.
void Collector::CollectSketchData(RSeRef<TGxGroupNode> sketch, TGxSceneContext* context, const TGxScenePath& path) {
  // Every test comes before the access to m_packets, which would otherwise leave an empty entry
  // behind for a sketch that has nothing to note.
  if (!sketch.GetTarget() || LeavesOut(*sketch.GetTarget())) return;
  const UFRxPassiveOccPath occurrence = OccurrenceOf(path);
  if (occurrence.InstanceIds().empty()) return;
  const OlGeMatrix3d plane = sketch->Matrix(context);
  // A sketch in the default plane needs no entry, as its blocks are in place without one.
  if (plane.isEqualTo(OlGeMatrix3d::kIdentity)) return;
  const auto isBlock = [](const TGxSceneNode& child) { return child.NodeType() == TGxSceneNode::RigidSetInstance; };
  const std::uint32_t id = sketch->GetNodeId();
  if (!id || !FindChild<TGxSceneNode>(*sketch.GetTarget(), isBlock).HasTarget()) return;

  MetaDatumPtr& entry = m_packets[occurrence];
  if (!entry) entry = NewDatum();
  // The path here holds just the sketch's own id: sketch 12 is noted under the path 12, with its
  // plane and the id 12.
  entry->PushSketchInstance(Below({}, id), CGx::Matrix(plane), id);
}

void Collector::IterateSketchNode(RSeRef<TGxGroupNode> sketch, TGxSceneContext* context, MetaDatumPtr& working) {
  // The test against the path stops blocks that place each other.
  if (!sketch.GetTarget() || !context || sketch->GetChildren().empty() || context->Path().Contains(sketch)) return;
  const TGxVisitedNode visited(context, sketch);
  for (TGxSceneNode* node : ChildrenOf<TGxSceneNode>(*sketch.GetTarget())) {
    const NodeView child(*node, m_isCached);
    if (child.Is<ARigidInstance>()) VisitRigidInstance(child, *context, *working);
    else if (child.Is<ASketch>()) IterateSketchNode(&child.Group(), context, working);
  }
}

// Notes where the instance places its sketch, then descends into that sketch. The descent does not
// depend on IsCollectAll(), unlike that of VisitInstance().
void Collector::VisitRigidInstance(const NodeView& instance, TGxSceneContext& context, CGx::CacheMetaDatum& working) {
  const TGxVisitedNode visited(&context, &instance.Node());
  auto* paths = RSe::StaticService<IFxAssemblyPathUtil>();
  UFRxPassiveOccPath sketchPath;
  // Uses the context's path, so the instance must already be on it.
  const bool hasPath = paths && paths->GetSketchPath(context.Path(), sketchPath);
  const RSeRef<TGxGroupNode> shown = instance.InstancedSketch();
  const bool isResolved = hasPath && shown.HasTarget();
  const auto noteIn = [&](CGx::CacheMetaDatum& datum) {
    // Without a sketch path or a loaded sketch, the placement is dropped, or noted with the id 0
    // if invalid keys are allowed.
    if (isResolved || m_allowsInvalidKey)
      datum.PushSketchInstance(sketchPath, instance.InstanceMatrix(context), isResolved ? shown->GetNodeId() : 0);
  };

  working.ClearFlags();
  working.SetFlag(instance.InstanceType());
  // An existing packet keeps its flags and auxiliary data and only gains the placement.
  if (MetaDatumPtr& entry = m_packets[OccurrenceOf(context.Path())]; entry) {
    noteIn(*entry);
  } else {
    working.SetObAuxData(instance.InstanceAuxData());
    noteIn(working);
    entry = CopyOf(working);
  }

  MetaDatumPtr below = NewDatum();
  // A null sketch ends the descent at once.
  IterateSketchNode(shown, &context, below);
}
