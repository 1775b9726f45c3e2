/*
 * Shows a preview, where it can, with the retained graphics of a live occurrence instead of
 * drawing it anew. While an occurrence is associated, Accept sends retained rendering along that
 * occurrence's path and may take bounds from its cached box; other visitors walk the node in the
 * usual way. When retained drawing fails, the association is dropped, so later visits take the
 * usual way too. Apart from this, the node can hold an occurrence tree with its own spatial
 * database, and Tree keeps track of whether that is the node's to destroy.
 */
#include "modelnodes/assembly/AMxTransientInstanceNode.h"

#include "framework/core/IsA.h"
#include "framework/core/Registry.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxVisitorUtils.h"
#include "host/scene/retained/TGxSpatialDBFactory.h"
#include "host/scene/view/TGxGraphicsContext.h"

// Declared only, which is enough for the type test in WantsDummyPass and needs no header from the
// higher folder.
class AMxCachedGraphicsInstanceNode;

RSE_REGISTER_TRANSIENT(AMxTransientOccurrenceTree, TGxOccurrenceTree)
RSE_REGISTER_TRANSIENT(AMxTransientInstanceNode, TGxInstanceNode)

namespace {

constexpr std::int32_t c_previewDatabase = 2, c_previewCapacity = 16;

// Switches the visitor's retained state off, and on again at the end if it was.
class RetainedStateAside {
 public:
  explicit RetainedStateAside(TGxVisitor& visitor)
      : m_visitor(visitor), m_wasOn(visitor.RendererState(TGxVisitor::Retained)) {
    visitor.SetRendererState(TGxVisitor::Retained, false);
  }
  // A copy would restore the state a second time, at the wrong moment.
  RetainedStateAside(const RetainedStateAside&) = delete;
  ~RetainedStateAside() {
    if (m_wasOn) m_visitor.SetRendererState(TGxVisitor::Retained, true);
  }

 private:
  TGxVisitor& m_visitor;
  bool m_wasOn;
};

}  // namespace

AMxTransientOccurrenceTree::AMxTransientOccurrenceTree(RSeRef<TGxOccurrenceTree> outer)
    : TGxOccurrenceTree(outer),
      m_ownBridge(TGxSpatialDBFactory::CreateSpatialDBBridge(c_previewDatabase, c_previewCapacity)) {
  // The base gets a plain pointer while m_ownBridge keeps ownership. This has to wait for the
  // body, as the base is constructed before the member exists.
  SetSpatialDBBridge(m_ownBridge.get());
}

TGxDummyRenderVisitor::TGxDummyRenderVisitor(TGxRenderContext* context, GRxDrawTarget* target)
    : TGxRenderVisitor(context, target) {
  // Pushed before the changes, so that the destructor's Pop brings the old settings back. Drawing
  // to depth only, with depth writes off, leaves both colour and depth as they were. Whatever is
  // pushed while the visitor lives must be popped before it ends.
  target->Push(GRxState::DrawTo | GRxState::DepthFunction | GRxState::DepthModify | GRxState::DepthTest, 0);
  target->EnableDepthModify(false);
  target->SetDrawTo(GRxDrawTo::DepthOnly);
}

TGxDummyRenderVisitor::~TGxDummyRenderVisitor() { DrawTarget()->Pop(); }

void TGxDummyRenderVisitor::Visit(RSeRef<TGxGroupNode> node) {
  // On a group the flag is a mark that the pass has been there: it is set after the visit, and a
  // group that carries it is skipped, in this pass and in later ones, for as long as it stays on.
  if (!node.HasTarget() || node->IsAccessFlagOn(TGxSceneNode::DummyPassWanted)) return;
  TGxRenderVisitor::Visit(node);
  node->SetAccessFlag(TGxSceneNode::DummyPassWanted, true);
}

// --- The node --------------------------------------------------------------------------------------------------------

void AMxTransientInstanceNode::AssociatedInstance(RSeRef<TGxInstanceNode> instance, const TGxScenePath& path) {
  m_associated = instance;
  m_associatedPath = path;
}

void AMxTransientInstanceNode::BuildLocalOccurrenceTree(TGxGraphicsContext* graphics, RSeRef<TGxOccurrenceTree> outer) {
  if (m_tree.ref.HasTarget()) return;
  // The tree is made in the same segment as the compile context whose node list it takes over.
  RSeSegment* segment = TransientSegment() ? TransientSegment() : RSe::TransientSegment(1);
  TGxCompileBuildContext context(graphics, segment);
  TGxCompileVisitor visitor(&context);
  TGxNodeVisitFilter filter;
  filter.SetFilterFlag(TGxNodeVisitFilter::CachedOccurrences, true);
  visitor.VisitFilter(&filter);
  // This visit fills the context's node list, which the tree receives below.
  Accept(&visitor);

  ClearLocalOccurrenceTree();
  auto* tree = RSe::New<AMxTransientOccurrenceTree>(segment, outer);
  tree->NodeList(context.NodeList());
  if (tree->NodeList()) tree->NodeList()->SetTree(tree);
  // The member shared is left as it is, so the new tree differs from it and Clear will delete it.
  m_tree.ref = tree;
}

void AMxTransientInstanceNode::Tree::Clear() {
  // Right after a copy both refs are equal, and the source's tree is spared. Once the copy has
  // built its own, they differ and that one is deleted.
  if (ref != shared) delete ref.GetTarget();
  ref = {};
}

AMxTransientInstanceNode::Tree& AMxTransientInstanceNode::Tree::operator=(const Tree& source) {
  // Without this test, assigning a node's tree to itself would clear it first and then copy an
  // empty ref.
  if (this == &source) return *this;
  Clear();
  ref = shared = source.ref;
  return *this;
}

void AMxTransientInstanceNode::Render(TGxRenderContext* context) {
  if (TGxSceneNode* shown = InstancedNode().GetTarget()) shown->Render(context);
}

void AMxTransientInstanceNode::Select(TGxSelectionContextBase* context) {
  if (TGxSceneNode* shown = InstancedNode().GetTarget()) shown->Select(context);
}

BBox AMxTransientInstanceNode::NetBoundingBox(TGxSceneContext* context) {
  if (!IsAccessFlagOn(CachesNetBox)) return TGxInstanceNode::NetBoundingBox(context);
  // The box is not told of changes to what is shown; ClearCachedBBox makes the next call compute
  // it again. An empty result is computed anew each time.
  if (m_box.IsEmpty()) m_box = TGxInstanceNode::NetBoundingBox(context);
  return m_box;
}

// --- Visits ----------------------------------------------------------------------------------------------------------

void AMxTransientInstanceNode::Accept(TGxVisitor* visitor) {
  if (visitor && IsAssociated()) {
    if (visitor->VisitorType() == TGxVisitor::RetainedRendering) return AcceptRetained(*visitor);
    // Without a usable cached box, the bounding visitor goes on to the usual walk.
    if (visitor->VisitorType() == TGxVisitor::Bounding && AcceptCachedBox(*visitor)) return;
  }
  TGxInstanceNode::Accept(visitor);
}

void AMxTransientInstanceNode::AcceptRetained(TGxVisitor& visitor) {
  // An association needs only one of its two parts, so if the path is empty the instance is there,
  // and forms a path of one node.
  if (m_associatedPath.Empty()) m_associatedPath.Push(m_associated);
  const bool wantsDummyPass = WantsDummyPass();
  const RetainedStateAside aside(visitor);
  // The state was switched off just before, so finding it on means that the visit itself took up
  // retained drawing; both signs are needed for success.
  if (TGxVisitorUtils::RetainedModeVisit(m_associatedPath, m_associated, &visitor) &&
      visitor.RendererState(TGxVisitor::Retained)) {
    if (wantsDummyPass) RunDummyPass(visitor);
  } else {
    // The visitor is told of the failure, and this visit ends without the usual walk. With the
    // association gone, the next Accept goes to the base class.
    visitor.SetRendererState(TGxVisitor::RetainedFailed, true);
    ClearAssociation();
  }
}

bool AMxTransientInstanceNode::WantsDummyPass() const {
  const TGxSceneNode* top = m_associatedPath.Top().GetTarget();
  return IsAccessFlagOn(DummyPassWanted) || (top && IsA<AMxCachedGraphicsInstanceNode>(*top));
}

void AMxTransientInstanceNode::RunDummyPass(TGxVisitor& visitor) {
  TGxGraphicsContext* graphics = visitor.Context() ? visitor.Context()->GraphicsContext() : nullptr;
  if (!graphics || graphics->IsFeatureEnabled(TGxGraphicsContext::NoDummyPass)) return;
  TGxRenderContext context(graphics);
  TGxDummyRenderVisitor dummy(&context, graphics->GetDrawTarget());
  // Calls the base class directly, to walk what the preview itself shows and not consult the
  // association again. The visitor's destructor restores the draw target on return.
  TGxInstanceNode::Accept(&dummy);
}

bool AMxTransientInstanceNode::AcceptCachedBox(TGxVisitor& visitor) {
  // A cast across to an unrelated interface, hence dynamic_cast; it gives null for instances that
  // keep no such box.
  auto* cached = dynamic_cast<CachedBoxSource*>(m_associated.GetTarget());
  if (!cached || !visitor.Context() || !IsAccessFlagOn(DummyPassWanted)) return false;
  const TGxVisitedNode visited(visitor.Context(), this);
  cached->AcceptForBBox(&visitor);
  return true;
}
