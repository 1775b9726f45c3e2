/*
 * Gives the pictures and blocks of a sketch their child nodes in the scene and keeps these in step
 * with the model. AddMissingChildren makes the nodes and DropStrayChildren removes those whose
 * entity is gone, while the two Extra classes answer the host's callbacks for them. The nodes
 * observe their entities, and searches rely on this too: SketchNodeSearch is an event sent to a
 * model's observers, which a node answers if it fits. Overrides move a block within one placement
 * only; they hang on the node of the sketch around it.
 */
#include "app/sketch/SketchChildren.h"

#include "app/sketch/SketchNodes.h"
#include "framework/core/Children.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/graphics/images/GRxImage.h"
#include "host/graphics/images/GRxImageProvider.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "sketchnodes/sketch/SCxImageNode.h"
#include "sketchnodes/sketch/SCxRigidSetInstanceNode.h"
#include "sketchnodes/sketch/SCxSketchNode.h"

#include <memory>
#include <utility>

namespace {

// Asks for every kind of event, so that searches reach the node as well as changes. A model that
// is no sketch entity is not observed.
void Observe(RSeRef<RSeIDed> model, RSeObjectObserver* node) {
  if (As<SketchEntity>(model)) RSeNotifier::NotifyOnEventTo(model, ~RSeEventSet(), node);
}

// Reads its picture when it is first drawn. One that cannot be read is not tried again.
class PictureProvider : public GRxImageProvider {
 public:
  explicit PictureProvider(RSeRef<RDxPicture> picture)
      : GRxImageProvider(TGxDataUtil::GetGraphicsFactory()), m_picture(picture) {}

  // The caller takes over the image. An embedded picture goes before a file if there are both, and
  // an image that cannot be filled is freed here.
  GRxImage* CreateImage() override {
    const auto* picture = As<SketchPicture>(m_picture);
    if (!picture) return nullptr;
    std::unique_ptr<GRxImage> image(GRxImageProvider::CreateImage());
    if (picture->embedded ? picture->embedded->FillImageFromCache(image.get()) : image->LoadFile(picture->file)) {
      image->SetCoordinateMode(GRxImage::Clamped, GRxImage::Clamped);
      return image.release();
    }
    // Without its picture, the next call ends at the check above instead of reading again.
    m_picture = {};
    return nullptr;
  }

 private:
  RSeRef<RDxPicture> m_picture;
};

class Pictures : public SCxImageNode::Extra {
  static constexpr std::uint32_t c_embeddedItem = 1;  // each picture holds its own

  RSeRef<SCxImageNode> BuildSceneNode(RSeRef<RDxPicture> model, FWxSceneDoc* document, bool) override {
    const auto* picture = As<SketchPicture>(model);
    if (!picture || !document) return {};
    auto* node = RSe::New<SCxImageNode>(document->GetSegment(), RSeRef<RDxPlanarSketch>(picture->sketch), model);
    // The node has neither place nor size yet; BuildDisplayList copies them from the model.
    node->Invalidate(false, SCxImageNode::Rebuild);
    return node;
  }

  void BuildDisplayList(SCxImageNode* node, TGxGraphicsContext*) override {
    const auto* picture = As<SketchPicture>(node->GetPicture());
    if (!picture) return;
    node->SetMatrix(picture->place);
    node->SetWidth(picture->width);
    node->SetHeight(picture->height);
    node->SetTransparencyMode(1);
    // A picture with neither a file nor embedded data gets false here and item 0 below, by which
    // DropStrayChildren knows that it has lost its source.
    node->IsImageFile(!picture->file.empty());
    node->SetCntrItem(picture->embedded ? c_embeddedItem : 0);
  }

  void SetCntrItem(SCxImageNode* node, std::uint32_t) override { Provide(*node); }
  void Render(SCxImageNode* node, TGxRenderContext*) override { Provide(*node); }  // for clones

  // May be called at each drawing: a node that has its provider keeps it, and with it the image
  // already read.
  static void Provide(SCxImageNode& node) {
    if (!node.GetImageProvider() && As<SketchPicture>(node.GetPicture()))
      node.SetImageProvider(new PictureProvider(node.GetPicture()));
  }

  // A picture has no item: the hit's path ends at its node.
  void OnSelect(SCxImageNode*, TGxSelectionContextBase* pick, OlGePoint3d& point) override {
    pick->TakeHit(new TGxSelection({}, point));
  }

  void OnInitialize(SCxImageNode* node, RSeRef<RSeIDed> picture) override { Observe(picture, node); }
  void OnTerminate(SCxImageNode* node, RSeRef<RSeIDed> picture) override {
    RSeNotifier::EraseObserverOf(picture, node);
  }
  void Erased(SCxImageNode* node, void*) override { node->Destroy(false); }

  // A search comes in as an event too. It is answered first, so that looking for a node does not
  // rebuild it.
  bool OnEvent(SCxImageNode* node, const RSeEvent* event) override {
    if (SketchNodeSearch::Answer(*node, event) || event->Event() != RSeEvent::ObjectChanged) return false;
    node->Invalidate(false, SCxImageNode::Rebuild);
    return true;
  }
} s_pictures;

using Override = SCxInstancePositionOverrideAttribute;

// Those that move blocks within this placement. They hang on the node of the sketch in which it stands.
std::vector<SmartPtr<Override>> OverridesIn(const SCxRigidSetInstanceNode& placement) {
  // Collects into a list of its own, so that callers can detach what they get without changing the
  // stack during a walk over it. Without a parent sketch node the list is empty.
  std::vector<SmartPtr<Override>> found;
  const SCxSketchNode* sketch = placement.GetParentSketchNode().GetTarget();
  if (const SmartPtr<TGxAttributeStack> stack = sketch ? sketch->GetAttributeStack() : nullptr)
    for (const SmartPtr<TGxAttribute>& attribute : *stack)
      if (auto* own = RSe::Cast<Override>(attribute.get()); own && own->GetOwnerInstance().GetTarget() == &placement)
        found.emplace_back(own);
  return found;
}

// Shows a block through a sketch node of its definition, which placements may share.
class Blocks : public SCxRigidSetInstanceNode::Extra {
  using Node = SCxRigidSetInstanceNode;

  void InitializeData(Node* node) override {
    const auto* block = As<SketchBlock>(node->GetLogical());
    if (!block || !block->definition.HasTarget() || node->InstancedNode().HasTarget()) return;
    // A node can be shared if it lies in the same segment, in a storage no greater than this
    // node's, and has no parent or is meant for cached scenes. One that ended earlier would leave
    // this placement without its content.
    const auto staysAsLong = [own = RSe::Owner(node)](const TGxSceneNode& other) {
      const RSe::Owner its(&other);
      const bool isOfNoWindow = !other.GetParent().HasTarget() || SCxSketchNode::IsForCachedScenes(&other);
      return isOfNoWindow && its.segment == own.segment && its.storage <= own.storage;
    };
    const RSeRef<TGxSceneNode> shared = SketchNodeSearch::First(block->definition, staysAsLong);
    node->SetInstancedNode(shared.HasTarget() ? shared : RSe::New<SCxSketchNode>(node, block->definition));
  }

  void OnInitialize(Node* node) override { Observe(node->GetLogical(), node); }
  void OnTerminate(Node* node) override { RSeNotifier::EraseObserverOf(node->GetLogical(), node); }

  void Erased(Node* node, void*) override {
    // The overrides hang on the parent's node and would outlast the placement, so they go first.
    // If there are any, that parent exists, since they were found on it.
    for (const SmartPtr<Override>& own : OverridesIn(*node)) node->GetParentSketchNode()->DetachAttribute(own);
    node->Destroy(false);
  }

  bool OnEvent(Node* node, const RSeEvent* event) override {
    if (SketchNodeSearch::Answer(*node, event)) return false;
    const auto* block = As<SketchBlock>(node->GetLogical());
    if (!block || event->Event() != RSeEvent::ObjectChanged) return false;
    // Must be read before SetPosition replaces the matrix. Say the placement goes from x = 2 to x
    // = 5 and an override puts a block at x = 3, which is 1 within the definition: 5 - 2 + 3 gives
    // 6, again 1 from the placement.
    const OlGeMatrix3d fromFormerPlace = node->Matrix(nullptr).inverse();
    node->SetPosition(block->place);
    // Overrides lead to the frame around the placement: left alone, their blocks would stay behind.
    for (const SmartPtr<Override>& own : OverridesIn(*node))
      own->SetTransform(node->Matrix(nullptr) * fromFormerPlace * own->GetTransform());
    node->Invalidate(false, Node::Transform);
    return true;
  }

  // While no sketch is being edited, the path stays as the host passed it.
  void GetEditTargetSketchPath(Node*, TGxScenePath& path) override {
    if (!EditedSketch::Path().Empty()) path = EditedSketch::Path();
  }
} s_blocks;

// Other kinds of children give an empty reference, and DropStrayChildren then destroys them.
EntityRef ModelOf(const RSeRef<TGxSceneNode>& child) {
  if (const auto* picture = As<SCxImageNode>(child)) return picture->GetPicture();
  if (const auto* block = As<SCxRigidSetInstanceNode>(child)) return block->GetLogical();
  return {};
}

// Expects a block or a picture: whatever is not a block is built as a picture.
RSeRef<TGxSceneNode> NewChild(SCxSketchNode& parent, EntityRef entity) {
  const auto* block = As<SketchBlock>(entity);
  if (!block) return SCxImageNode::BuildSceneNode(RSeRef<RDxPicture>(entity), SVxDocUtil::DocumentOf(&parent), false);
  auto* node = RSe::New<SCxRigidSetInstanceNode>(&parent, RSeRef<RDxRigidSetInstance2>(entity), block->place);
  // OverridesIn starts from this link; without it, no override of the placement would be found.
  node->SetParentSketchNode(&parent);
  return node;
}

}  // namespace

void AddMissingChildren(SCxSketchNode& node, const std::vector<EntityRef>& entities) {
  // An entity may have nodes in several scenes, so only one under this very node counts. Calling
  // again with the same entities therefore adds nothing.
  const auto standsHere = [&](const TGxSceneNode& child) { return child.StandsIn(node); };
  for (const EntityRef& entity : entities) {
    if (!As<SketchBlock>(entity) && !As<SketchPicture>(entity)) continue;
    if (!SketchNodeSearch::First(entity, standsHere).HasTarget()) node.AddChild(NewChild(node, entity));
  }
}

void DropStrayChildren(SCxSketchNode& node) {
  // Walks over a copy, since destroying a child can change the node's own list.
  for (const RSeRef<TGxSceneNode>& child : std::vector(node.GetChildren())) {
    const auto* entity = As<SketchEntity>(ModelOf(child));
    const auto* picture = As<SCxImageNode>(child);
    const bool hasLostItsSource = picture && !picture->IsImageFile() && !picture->GetCntrItemID();
    if (child.HasTarget() && (!entity || entity->sketch != node.GetSketch() || hasLostItsSource)) child->Destroy(false);
  }
}

RSeRef<SCxRigidSetInstanceNode> BlockNodeOf(const SCxSketchNode& node, EntityRef block) {
  return FindChild<SCxRigidSetInstanceNode>(node, [&](const auto& child) { return child.GetLogical() == block; });
}

// Gives the block a new place within this one placement, while the definition and its other
// placements stay as they are. Nothing happens if the placement or the block has no node here.
void OverrideInPlacement(SCxSketchNode& node, EntityRef placement, EntityRef block, const OlGeMatrix3d& place) {
  const RSeRef<SCxRigidSetInstanceNode> owner = BlockNodeOf(node, placement);
  const auto* definition = owner.HasTarget() ? As<SCxSketchNode>(owner->InstancedNode()) : nullptr;
  if (!definition || !BlockNodeOf(*definition, block).HasTarget()) return;
  // The path leads from the placement through the definition's node to the block, and so tells
  // apart overrides of different blocks in one placement.
  TGxScenePath path;
  path.Push(owner);
  path.Push(definition);
  path.Push(BlockNodeOf(*definition, block));
  // A former override of the same block is replaced, so that there is one for each path.
  for (const SmartPtr<Override>& former : OverridesIn(*owner.GetTarget()))
    if (former->PersistentPath().LocalPath() == path) node.DetachAttribute(former);
  // The place is meant within the definition, but an override counts from the frame around the
  // placement: with the placement at x = 2, a place at x = 1 is kept as 3. OnEvent relies on this
  // when the placement moves.
  auto* override = RSe::New<Override>(&node, owner, owner->Matrix(nullptr) * place);
  override->PersistentPath().LocalPath() = path;
  node.AttachAttribute(override);
  node.NotifyBoxChanged();
}

// The answer is read right after the event was sent, and is empty if no observing node fits.
RSeRef<TGxSceneNode> SketchNodeSearch::First(const RSeRef<RSeIDed>& model, Test fits) {
  SketchNodeSearch search(model, std::move(fits));
  RSeNotifier::NotifyOf(search);
  return search.m_found;
}

// True for any search, even if this node does not fit, so that the caller does not take it for a
// change. Once a node is found, the test is not run for later ones.
bool SketchNodeSearch::Answer(const TGxSceneNode& node, const RSeEvent* event) {
  const auto* search = dynamic_cast<const SketchNodeSearch*>(event);
  if (search && !search->m_found.HasTarget() && search->m_fits(node)) search->m_found = &node;
  return search;
}
