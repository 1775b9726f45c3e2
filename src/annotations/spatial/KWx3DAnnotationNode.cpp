/*
 * Implements the base of the 3D annotation nodes: the objects each owns, its stencil masks, its
 * visibility, and how it is stored, migrated and cloned. A node refers to its annotation, keeps a
 * list of marks and an anchor node for faces, and knows its parent node, through which it finds
 * the siblings whose masks it collects. Visibility is settled from the model, the attributes and
 * the edit target, in that order. After loading, nodes are initialised again, and those from older
 * versions are queued for the migrators at the end.
 */
#include "annotations/spatial/KWx3DAnnotationNode.h"

#include "bodydl/solid/TGxBodyDLNode.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Children.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"
#include "framework/nodes/KWx3daViewNode.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "host/framework/model/AnnotationObjects.h"
#include "host/framework/services/IFx3daUtils.h"
#include "host/runtime/RSeSegment.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDLContext.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/utility/UTxUtil.h"
#include "modelnodes/assembly/AMxComponentInstanceNode.h"

#include <algorithm>

namespace {

// The stored versions that first had something.
enum Since : std::uint16_t { OwnedObjects = 1, ParentNode = 2, NodeId = 4, FreshStencils = 5 };

// Each name ties the entries that PostRestoreMigrate queues to a Migrator object below, so both
// sides use the constant.
constexpr UTxLiteralStr c_parentMigrator = u"KWxParentAnnoNodeMigrator";
constexpr UTxLiteralStr c_stencilMigrator = u"KWxRefreshStencilOnPreRev5Migrator";

}  // namespace

template <>
struct RSeRow<KWx3DAnnotationNode> {
  using N = KWx3DAnnotationNode;
  using Parent = TGxDisplayListNode;
  static constexpr UTxLiteralStr name = u"KWx3DAnnotationNode";
  static constexpr std::uint16_t version = 5;
  static constexpr bool finishesNewer = true;
  // A field with Since is absent from data stored before that version; PostRestoreMigrate makes up
  // for it. The node id is not cloned, so a clone does not share its source's.
  static constexpr std::tuple fields{RSeField(&N::m_annotation), RSeField(&N::m_attachedList).Since(OwnedObjects),
                                     RSeField(&N::m_anchor).Since(OwnedObjects),
                                     RSeField(&N::m_parentNode).Since(ParentNode),
                                     RSeField(&N::m_nodeId).Since(NodeId).NotCloned()};
  static constexpr auto PostRestore = &N::PostRestore;
  static constexpr auto PostRestoreMigrate = &N::PostRestoreMigrate;
  static constexpr auto Clone = &N::Clone;
  static constexpr auto PostClone = &N::PostClone;
};
RSE_REGISTER(KWx3DAnnotationNode)
KWTG_HOOK(KWx3DAnnotationNode, c_pExtra)

bool KWx3DAAnnotationStyleEditNotify::m_bIsEnabled = false;

// --- Life ------------------------------------------------------------------------------------------------------------

KWx3DAnnotationNode::KWx3DAnnotationNode(RSeRef<DUx3DAnnotation> annotation) : m_annotation(annotation) {
  // Must come before SetUpAnchor, which does nothing without an anchor.
  MakeOwnedObjects();
  SetUpAnchor();
  PushAttr<KWxUserVisibilityAttr>(*this);
}

KWx3DAnnotationNode::~KWx3DAnnotationNode() { Terminate(); }

// Replaces whatever the two references held with an empty list and an anchor without faces. Nodes
// stored before version 1 get theirs here too.
void KWx3DAnnotationNode::MakeOwnedObjects() {
  m_attachedList.Reset(RSe::New<TGxDisplayList>(this));
  m_anchor.Reset(RSe::New<TGxBodyDLNode>(this, std::vector<MIxFACE>()));
}

// The faces that an annotation is about show through the body, from both sides.
void KWx3DAnnotationNode::SetUpAnchor() {
  constexpr std::int32_t wholeList = 0, priority = 1;
  if (!m_anchor.HasTarget()) return;
  TGxBodyDisplayList& faces = *m_anchor->GetBodyDL();
  TGxGraphicsContext anyView;
  faces.GetBuilder()->ChooseLevel(anyView);
  const SmartPtr<TGxPrimAttrStack> ofAll = faces.GetAttributes(wholeList, true);
  // Squeezes depths into the front tenth of the range: a face at depth 0.6 is drawn at 0.06 and so
  // wins over a body at 0.3.
  ofAll->Push(RSe::New<TGxDepthRangePrimAttr>(this, 0.0, 0.1, priority));
  ofAll->Push(RSe::New<TGxDepthPriorityPrimAttr>(this, 4, priority));
  // Culling is switched off for the faces only, while the two depth attributes above hold for the
  // whole list.
  faces.GetAttributes(BodyGroup::Faces, true)->Push(RSe::New<TGxFaceCullingPrimAttr>(this, GRxCulling::Off, priority));
}

// Both steps belong wholly to the hook of this class; no base version is called. Since c_pExtra is
// static, this is the hook of KWx3DAnnotationNode even when the node is of a derived class.
void KWx3DAnnotationNode::OnInitialize(RSeRef<RSeIDed> model) { c_pExtra->OnInitialize(*this, model); }
void KWx3DAnnotationNode::OnTerminate() { c_pExtra->OnTerminate(*this); }

void KWx3DAnnotationNode::OnRemoveObs(RSeOneObjectObserver* observer) {
  // A late farewell from an earlier observer must not drop the current one.
  if (m_observer == observer) m_observer = nullptr;
}

// Children of other classes are simply added. A new annotation changes the set of masks that its
// siblings collect, so all annotation children are invalidated, the new one included: adding a
// third invalidates three.
void KWx3DAnnotationNode::AddChild(RSeRef<TGxSceneNode> child) {
  TGxGroupNode::AddChild(child);
  auto* added = RSe::Cast<KWx3DAnnotationNode>(child.GetTarget());
  if (!added) return;
  added->SetParentNode(this);
  for (KWx3DAnnotationNode* sibling : ChildrenOf<KWx3DAnnotationNode>(*this)) sibling->Invalidate(false, Rebuild);
}

BBox KWx3DAnnotationNode::BoxOfFacesAndMarks(TGxSceneContext* context) const {
  if (!context || !context->GraphicsContext()) return {};
  TGxDLContext request(context->GraphicsContext(), nullptr);
  BBox box = m_attachedList.HasTarget() ? m_attachedList->BoundingBox(&request) : BBox();
  // The marks' box comes from a display list and still needs the node's transform. The anchor is a
  // node and receives the context itself, so its box is added as it comes.
  box = box.TransformedBy(context->NetXform());
  if (m_anchor.HasTarget()) box.Extend(m_anchor->BoundingBox(context));
  return box;
}

// --- Masks -----------------------------------------------------------------------------------------------------------

static TGxStencilWindows* WindowsOf(const KWx3DAnnotationNode& node) {
  // Null when the display list is no mask list or has no windows; callers take that as nothing to
  // do.
  TGxDisplayListMask* mask = node.MaskList();
  return mask ? mask->GetStencilWindows() : nullptr;
}

TGxDisplayListMask* KWx3DAnnotationNode::MaskList() const {
  return RSe::Cast<TGxDisplayListMask>(m_displayList.GetTarget());
}

void KWx3DAnnotationNode::UseMaskList() {
  auto* mask = RSe::New<TGxDisplayListMask>(this);
  // If no mask list can be made, the node keeps the list it had.
  if (!mask) return;
  mask->SetMask(1);
  SetDisplayList(mask);
}

void KWx3DAnnotationNode::RefreshStencilMasks() {
  TGxStencilWindows* windows = WindowsOf(*this);
  if (!windows) return;
  // Clearing first keeps a repeated refresh from pushing the same masks twice. The loop goes over
  // all annotation children of the parent, so with A, B and C below it, the windows of A receive
  // the masks of A, B and C. A node without a parent ends up with none.
  windows->ClearMasks();
  if (const KWx3DAnnotationNode* parent = m_parentNode.GetTarget())
    for (const KWx3DAnnotationNode* sibling : ChildrenOf<KWx3DAnnotationNode>(*parent))
      if (TGxDisplayListMask* mask = sibling->MaskList()) windows->PushMask(mask);
}

void KWx3DAnnotationNode::Invalidate(bool deep, std::int32_t code) {
  TGxDisplayListNode::Invalidate(deep, code);
  // The masks are only dropped here; RefreshStencilMasks is what collects them again.
  if (TGxStencilWindows* windows = WindowsOf(*this)) windows->ClearMasks();
}

// --- Visibility ------------------------------------------------------------------------------------------------------

namespace {

// True if any node on the path, at whatever depth, is a component instance.
bool LeadsThroughInstance(const TGxScenePath& path) {
  return std::ranges::any_of(
      path, [](const TGxScenePath::Node& node) { return RSe::Cast<AMxComponentInstanceNode>(node.GetTarget()); });
}

SmartPtr<TGxEditTargetAttr> EditTargetAt(const TGxSceneNode* root) {
  const TGxAttributeStack* attributes = root ? root->Attributes() : nullptr;
  return attributes ? attributes->FindEditTargetAttr() : nullptr;
}

// While something is edited in place, only its own annotation views show, and those of the root.
bool SuitsEditTarget(TGxScenePath path) {
  // The edit target is looked up at the root of the path only. Without one, nothing is being
  // edited in place and the annotation suits.
  const SmartPtr<TGxEditTargetAttr> target = EditTargetAt(path.Root().GetTarget());
  if (!target) return true;

  path.MakeRelativeTo(path.Root());
  // Climbs from the annotation towards the root up to the nearest annotation view. What is then
  // left of the path leads to the view's holder: nothing if the view hangs directly from the root,
  // otherwise the occurrence, which must be the edited one. For occurrence, view, annotation, two
  // pops leave the occurrence. The type is compared exactly, so a class derived from
  // KWx3daViewNode does not end the climb.
  while (!path.Empty()) {
    const TGxSceneNode* last = path.Top().GetTarget();
    path.Pop();
    if (last && last->GetTypeId() == typeid(KWx3daViewNode))
      return path.Empty() || path == EditedOccurrence(target.get());
  }
  // An annotation outside any annotation view is hidden during the edit.
  return false;
}

}  // namespace

bool KWx3DAnnotationNode::IsVisible(TGxSceneContext* context) {
  // Comes before all else, so no attribute can show annotations in these two modes.
  if (UTxUtil::IsTessalyView() || UTxUtil::IsVornick()) return false;
  const SmartPtr<TGxAttributeStack> attributes = context ? context->AttributeStack() : nullptr;
  // Where attributes or path are missing there is nothing to judge by, and the node counts as
  // visible.
  return !attributes || context->Path().Empty() || IsVisible(context->Path(), *attributes);
}

bool KWx3DAnnotationNode::IsVisible(const TGxScenePath& path, const TGxAttributeStack& attributes) const {
  // The model has the last word: what it hides on this path no attribute brings back.
  if (IsHiddenByModel(path)) return false;
  // Annotations seen through a component obey the component switch alone, and without that
  // attribute they are hidden. A part that is being edited in place is exempt and goes on to the
  // tests below.
  if (!IsEditedInPlace() && LeadsThroughInstance(path)) {
    const auto inComponents = attributes.Find<KWx3dCompAnnoNodeVisAttribute>();
    return inComponents && inComponents->GetVisibility();
  }
  // If present, this switch decides either way and the edit target is not consulted. If absent, it
  // hides nothing by itself.
  if (const auto switched = attributes.Find<KWx3dAnnoNodeVisAttribute>()) return switched->GetVisibility();
  return SuitsEditTarget(PathInDocument(path));
}

bool KWx3DAnnotationNode::IsHiddenByModel(const TGxScenePath& path) const {
  // An annotation that is not loaded counts as not hidden.
  if (!m_annotation.IsLoaded()) return false;
  auto* model = RSe::Service<IFx3daUtils>(m_annotation);
  return model && model->IsHiddenInPath(m_annotation, path);
}

bool KWx3DAnnotationNode::IsEditedInPlace() const {
  const FWxSceneDoc* own = SVxDocUtil::DocumentOf(this);
  const FWxSceneDoc* active = SVxDocUtil::GetActiveDocument();
  // Holds for a part edited inside an open assembly, where the assembly is the active document and
  // the part the target. Nodes of the assembly fail the test, and so do those of a part that is
  // active itself.
  return own && active && own != active && own == SVxDocUtil::GetDocumentOfEditTarget(active);
}

bool KWx3DAnnotationNode::PassesVisitFilter(TGxNodeVisitFilter* filter) {
  // A set flag means that annotations are to be passed over. Without a filter all pass.
  return !filter || !filter->GetFilterFlag(TGxNodeVisitFilter::Annotations);
}

// --- Descriptions ----------------------------------------------------------------------------------------------------

const std::type_info& KWx3DAnnotationNode::GetTypeId() const { return typeid(KWx3DAnnotationNode); }

void KWx3DAnnotationNode::AddToXML(TGxXMLContext* xml) const {
  XmlLevel(this, xml, [&] {
    // The key is written only if the annotation offers the naming service.
    if (auto* names = RSe::Service<IFxObjectNameKey>(m_annotation))
      xml->Attribute(XmlName::ObjectNameKey, names->GetKey(m_annotation));
  });
}

BBox KWx3daSceneUtils::GetBoundingBox(FWxSceneDoc* document, RSeRef<TGxDisplayListItem> item) {
  if (!item.HasTarget()) return {};
  // There may be no active document either; the item is then measured without a text style
  // manager.
  if (!document) document = SVxDocUtil::GetActiveDocument();
  TGxGraphicsContext* graphics = TGxDataUtil::GetGlobalGraphicsContext();
  // Declared before the scope so that it is destroyed after it, since the scope works with the
  // attribute while it lives.
  SmartPtr<TGxPrimitiveAttr> styles;
  TGxPrimAttrCtx::Scope scope(*graphics->GetPrimAttrCtx(), nullptr);
  if (document) {
    styles = RSe::New<TGxTextStyleManagerPrimAttr>(RSe::TransientSegment(1), document->GetTextStyleManager(), 1);
    scope.Apply(*styles);
  }
  // Uses the same attribute context that the scope has just changed, so texts are measured with
  // the document's styles.
  TGxDLContext request(graphics, graphics->GetPrimAttrCtx());
  return item->BoundingBox(&request);
}

// --- Documents -------------------------------------------------------------------------------------------------------

UTxResult KWx3DAnnotationNode::PostRestore(RSeMetaContext&) {
  // The stored list counts as filled, so FilledByHook does not fill it again. Set before
  // Initialize, so an invalidation during initialisation is not overwritten.
  m_isListValid = true;
  Initialize(m_annotation);
  return {};
}

UTxResult KWx3DAnnotationNode::PostRestoreMigrate(RSeMetaContext& context) {
  PostRestore(context);
  // The tests are independent and add up: version 3 has its node id and stencil queued, version 0
  // goes through all four steps, and version 5 needs none.
  const std::uint16_t version = context.GetMT()->Version();
  if (version < OwnedObjects) MakeOwnedObjects();
  // A child does not look for its parent itself. Each old node is queued in its role as a parent
  // and later tells its children.
  if (version < ParentNode) QueueForMigration(this, RSe::SegmentOf(this), c_parentMigrator);
  // Queued with the segment of the annotation, not with that of the node as in the other two
  // cases.
  if (version < NodeId) QueueForNodeId(this, RSe::SegmentOf(m_annotation));
  if (version < FreshStencils) QueueForMigration(this, RSe::SegmentOf(this), c_stencilMigrator, true);
  return {};
}

// Only direct annotation children are told; a node without any is left unchanged.
static void TellChildren(KWx3DAnnotationNode& parent) {
  for (KWx3DAnnotationNode* child : ChildrenOf<KWx3DAnnotationNode>(parent)) child->SetParentNode(&parent);
}
static Migrator<KWx3DAnnotationNode, TellChildren> s_tellChildren(c_parentMigrator);

static void RefreshStencil(KWx3DAnnotationNode& node) {
  // Having windows implies having a mask list, so MaskList cannot be null further down. The
  // refresh relies on m_parentNode, which nodes from before version 2 get from TellChildren.
  if (!WindowsOf(node)) return;
  node.RefreshStencilMasks();
  node.MaskList()->UpdateStencil(nullptr);
}
static Migrator<KWx3DAnnotationNode, RefreshStencil> s_refreshStencil(c_stencilMigrator);

UTxResult KWx3DAnnotationNode::Clone(KWx3DAnnotationNode* target, RSeCloneCommander*) {
  // The list comes with the clone, so it is marked as filled and not populated anew.
  target->m_isListValid = true;
  return {};
}

UTxResult KWx3DAnnotationNode::PostClone(KWx3DAnnotationNode*, RSeCloneCommander*) {
  const RSeSegment* segment = RSe::SegmentOf(this);
  // A clone made while its segment is loading is not initialised here, nor is one without an
  // annotation. A clone in no segment counts as not loading.
  if (m_annotation.HasTarget() && !(segment && segment->IsLoading())) Initialize(m_annotation);
  return {};
}
