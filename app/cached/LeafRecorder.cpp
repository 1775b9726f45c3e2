/*
 * Walks the live nodes below a component and records those that a cache can hold as leaves, with
 * their ids, shape, matrix and flags. The walk hands its Place down by value, so the path, the
 * group ids and the sketch key hold for one branch and do not leak into the next. Record draws the
 * node at the top of the path, after what no document keeps has been set aside along it. The
 * recordings share one view and one target, so they have to run one after the other.
 */
#include "app/cached/LeafRecorder.h"

#include "app/cached/AttributesSetAside.h"
#include "cachedgraphics/base/CachedAttributes.h"
#include "cachedgraphics/base/CachedKeys.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Children.h"
#include "framework/outlines/KWxComponentNode.h"
#include "host/scene/lists/TGxFrustumContext.h"
#include "host/scene/nodes/TGxCustomGraphicsNodes.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/retained/TGxCacheShape.h"
#include "modelnodes/assembly/AMxAssmNode.h"
#include "modelnodes/custom/TGxCustomBodyNode.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "sketchnodes/sketch/SCxRigidSetInstanceNode.h"
#include "sketchnodes/sketch/SCxSketchNode.h"

#include <utility>
#include <vector>

using Key = CachedKey;
using Node = TGxSceneNode;

namespace {

// Of the things below the attribute's node.
bool IsForOne(TGxAttribute& attribute) {
  // A path of one node means the attribute's own node and everything below it. From two on it
  // names something further down. An attribute with SkipInLWG counts as having no path.
  const TGxScenePath* path = attribute.SkipInLWG() ? nullptr : attribute.GetReach().path;
  return path && path->Size() > 1;
}

// No document keeps what is on only for the moment, such as an analysis, the windows that show a client's graphics, or
// that a component is hidden wherever it stands. So no cache does. And what an assembly switches off for all below it
// is a look of its occurrences, which goes without new leaves. While this lives, the nodes do without both.
class SetAside {
 public:
  explicit SetAside(const TGxScenePath& path) {
    for (const RSeRef<Node>& ref : path) {
      const Node* node = ref.GetTarget();
      if (!node) continue;
      // The exchange returns the frames that the group had, and the destructor puts them back.
      // Until then the group is drawn as if it were tied to no window.
      if (auto* group = RSe::Cast<TGxCustomGraphicsGroupDLNode>(ref.GetTarget()))
        m_groups.emplace_back(group, group->ExchangeVisibleViews({}));
      const bool isComponent = RSe::Cast<KWxComponentNode>(node), isAssembly = RSe::Cast<AMxAssmNode>(node);
      // True means that the attribute stays. One that switches off kinds for a single thing below
      // the assembly stays too, since that belongs to the leaf and not to the look of an
      // occurrence.
      m_attributes.TakeFrom(*node, [&](TGxAttribute& attribute) {
        return RSe::CanPersist(&attribute) && !(isComponent && KWxComponentNode::IsVisibilityOfAll(attribute)) &&
               !(isAssembly && KindsSwitchedOffBy(attribute) && !IsForOne(attribute));
      });
    }
  }
  ~SetAside() {
    for (const auto& [group, frames] : m_groups) group->ExchangeVisibleViews(frames);
  }
  // A copy would put the frames back a second time, and perhaps while the first still needs them
  // gone.
  SetAside(const SetAside&) = delete;
  SetAside& operator=(const SetAside&) = delete;

 private:
  AttributesSetAside m_attributes;
  std::vector<std::pair<TGxCustomGraphicsGroupDLNode*, std::vector<CWnd*>>> m_groups;
};

}  // namespace

LeafRecorder::LeafRecorder() { m_view.SetFlag(TGxGraphicsContext::LightWeight, true); }

ComponentLeaves LeafRecorder::LeavesOf(KWxComponentNode& component) {
  Place place;
  place.path.Push(&component);
  ComponentLeaves leaves;
  // This loops over a copy of the list of children, so drawing may change the list without
  // upsetting the walk.
  for (const RSeRef<Node>& child : std::vector(component.GetChildren()))
    if (child.HasTarget() && !SCxSketchNode::IsForCachedScenes(child.GetTarget()))
      Visit(place, *child.GetTarget(), leaves);
  return leaves;
}

// The body that is replaced lends its colour and its id.
std::shared_ptr<const TGxCacheLeaf> LeafRecorder::LeafOf(KWxComponentNode& part, std::uint32_t bodyId,
                                                         PMxBodyNode& replacing) {
  const RSeRef<PMxBodyNode> replaced = part.GetBodyNode(bodyId, false);
  if (!replaced.HasTarget()) return nullptr;
  // Record draws the top of the path, which is the replacing body. The replaced one stands above
  // it, so its attributes reach the shape as if it were a group.
  Place place;
  place.path.Push(&part);
  place.path.Push(replaced);
  place.path.Push(&replacing);
  place.leaf.id = static_cast<std::int32_t>(bodyId);
  return Record(place);
}

// Take a client feature 7 that holds a graphics group 9 with a custom body 12. The body's leaf
// gets id 12, container id 9 and client feature id 7, since both groups wrote their ids into the
// place before the walk went down.
void LeafRecorder::Visit(Place place, Node& node, ComponentLeaves& leaves) {
  const std::uint32_t id = node.GetNodeId();
  const auto* group = RSe::Cast<TGxGroupNode>(&node);
  TGxCacheLeaf& leaf = place.leaf;
  leaf.id = static_cast<std::int32_t>(id);
  leaf.kind = node.NodeType();
  place.path.Push(&node);
  // It reads the place when it is called, so a kind that is changed in the switch below still gets
  // into the leaf.
  const auto record = [&] { leaves.push_back({place.inSketch, Record(place)}); };

  switch (leaf.kind) {
    case Node::Body:
    case Node::MeshBody:
    case Node::Sketch3D:
      return record();
#define WORK_FEATURE(Kind, ...) case Node::Kind:
#include "framework/attributes/WorkFeatures.def"
      // Each part has seven that are hidden, and only its model can show them.
      return KWxUserVisibilityAttr::IsNodeUserVisible(&node) ? record() : void();
    // The container id comes from a custom graphics group further up. A custom body without such a
    // group gives no leaf.
    case Node::CustomBody:
      return leaf.customIds.containerId ? record() : void();
    // The sketch becomes a leaf of its own under the cached kind, and then its blocks follow with
    // leaves of theirs.
    case Node::PlanarSketch:
      leaf.kind = Node::CachedSketch;
      record();
      return VisitBlocks(place, leaves);
    // A group without children is a leaf itself. One with children merely lends its id, and the
    // walk goes on into it.
    case Node::CustomGraphicsGroup:
      leaf.customIds.containerId = id;
      if (!group || group->GetChildren().empty()) return record();
      break;
    case Node::ClientFeature:
      leaf.customIds.clientFeatureId = id;
      break;
    case Node::CustomGraphics:
      leaf.customIds.customNodeId = id;
      break;
    case Node::MeshGroup:
      leaf.meshIds.meshGroupId = id;
      break;
    case Node::MeshFeature:
      leaf.meshIds.meshFeatureId = id;
      break;
    case Node::Plain:
    case Node::PointCloud:
    case Node::OrlaEntity:
    case Node::SketchImage:
    case Node::Annotation3D:
    case Node::RigidSetInstance:  // VisitBlocks
    case Node::CachedSketch:
    case Node::PatternInstance:
      return;
  }
  // Just the kinds that leave the switch by a break get here. The others have returned, and
  // nothing below them is visited except through blocks.
  if (group)
    for (Node* child : ChildrenOf<Node>(*group)) Visit(place, *child, leaves);
}

// The way to a block names sketches and blocks by turns.
void LeafRecorder::VisitBlocks(const Place& sketch, ComponentLeaves& leaves) {
  const auto* node = RSe::Cast<SCxSketchNode>(sketch.path.Top().GetTarget());
  if (!node) return;
  for (SCxRigidSetInstanceNode* block : ChildrenOf<SCxRigidSetInstanceNode>(*node)) {
    Node* definition = block->InstancedNode().GetTarget();
    // A definition that is on the path already would contain itself, and the walk would never end.
    if (!definition || sketch.path.Contains(definition)) continue;
    Place place = sketch;
    place.path.Push(block);
    // Say sketch 5 has a block 8 of sketch 6, which has a block 9. Leaves of sketch 6 then get a
    // key of 5 and 8, and those of the inner definition one of 5, 8, 6 and 9. The first id of a
    // key is written with another position than those that follow.
    AppendOccIdKey(place.inSketch, node->GetNodeId(), true, place.inSketch.empty() ? Key::BeforeLeaf : Key::BeforeId);
    AppendOccIdKey(place.inSketch, block->GetNodeId(), true, Key::BeforeId);
    Visit(place, *definition, leaves);
  }
}

// The use takes the lowest bit and the type starts at the next, so use 1 with type 2 gives 5. A
// use above 1 would run into the type.
static std::int32_t FlagsOf(const PMxBodyNode& body) {
  return static_cast<std::int32_t>(body.GetUse()) | static_cast<std::int32_t>(body.GetType()) << 1 |
         (body.IsMultiBody() ? TGxRealizationContext::OneOfSeveralBodies : 0) |
         (body.IsShrinkWrap() || body.IsQ2V() ? TGxCacheLeaf::c_isSubstitute : 0) |
         (body.IsOpaque() ? TGxCacheLeaf::c_isOpaque : 0);
}

static bool IgnoresSlicing(const Node& node) {
  if (const auto* mesh = RSe::Cast<TGxMeshBodyNode>(&node)) return !mesh->GetAllowSlicing();
  if (const auto* custom = RSe::Cast<TGxCustomBodyNode>(&node)) return !custom->GetAllowSlicing();
  return node.IsSlicingIgnored();
}

// Whether no pick would meet anything of a client's node, wherever it is aimed.
bool LeafRecorder::LetsClicksThrough(const TGxScenePath& path) {
  // The pushed state gives the target back as it was, so the camera set for the pick does not
  // outlast it.
  const GRxPushedState state(&m_target);
  m_target.SetCamera(m_view.GetCamera());
  TGxFrustumContext everywhere;
  TGxSelectionContextBase pick(&m_view);
  pick.Frustum(&everywhere);
  pick.Path(path);
  // A node that cannot be selected is not asked at all. It has no hits then, and counts as letting
  // clicks through.
  if (pick.IsNodeSelectable()) path.Top()->Select(&pick);
  return pick.Hits().empty();
}

std::shared_ptr<const TGxCacheLeaf> LeafRecorder::Record(const Place& place) {
  Node& node = *place.path.Top().GetTarget();
  // This has to come before the context and last to the end, since the box, the visibility and the
  // shape are all to be taken without those attributes.
  const SetAside aside(place.path);
  TGxSceneContext context(&m_view);
  context.Path(place.path);

  const BBox box = node.BoundingBox(&context);
  // A box without extent gives the camera nothing to fit, so it stays where it was.
  if (box.Diagonal() > 0) m_view.GetCamera().Fit(box, 1);
  // A body with a diagonal of 50 is drawn to within 0.05. This is set before the shape is taken,
  // which is drawn through this view.
  m_view.SetModelTolerance(c_tolerance * box.Diagonal());

  auto leaf = std::make_shared<TGxCacheLeaf>(place.leaf);
  // A hidden node is recorded too, and marked, so it can be shown later without its model.
  leaf->isVisible = context.IsNodeShown();
  leaf->shape = TGxCacheShape::Take(place.path, m_view);
  leaf->matrix = node.Matrix(&context);
  leaf->secondaryType = node.SecondaryNodeType();
  leaf->ignoresSlicing = IgnoresSlicing(node);
  if (const auto* body = RSe::Cast<PMxBodyNode>(&node)) leaf->bodyFlags = FlagsOf(*body);
  const bool isOfClient = leaf->kind == Node::CustomBody || leaf->kind == Node::CustomGraphicsGroup;
  // The pick uses the camera that was fitted to this node above, so the test has to follow that
  // step.
  if (isOfClient && LetsClicksThrough(place.path)) leaf->bodyFlags = TGxCacheLeaf::c_isNeverPicked;
  // Faces with a colour of their own do not fade. Where they are most of the body, nothing tells how it does.
  const auto faded = TGxCacheLeaf::IsBody(leaf->kind) ? FindAttr<KWxBodyTransparencyAttr>(&context) : nullptr;
  if (faded && leaf->shape && leaf->shape->MainMaterial().GetTransparency() == faded->GetTransparency())
    leaf->SetFaded(faded->GetPriority().value);
  return leaf;
}
