/*
 * Takes a node from creation or loading through drawing to its end, with the hook supplying the
 * content. Draw shows the node's own list at first and then has an optimised copy made; later
 * draws put that copy into m_displayList for the length of the call. While it is there
 * IsCopyStandingIn is true, and Invalidate and OnBoundingBox behave differently. Nodes loaded with
 * neither a list nor an instance are queued for migration.
 */
#include "annotations/sheet/DLxAnnotationInstanceNode.h"

#include "annotations/sheet/DLxLogicalContext.h"
#include "annotations/sheet/DLxTextStyleManager.h"
#include "annotations/sheet/SheetMigration.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "framework/nodes/FlatDrawing.h"
#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/utility/Held.h"

template <>
struct RSeRow<DLxAnnotationInstanceNode> {
  using N = DLxAnnotationInstanceNode;
  using Parent = TGxSpatialDLNode;
  static constexpr UTxLiteralStr name = u"DLxAnnotationInstanceNode";
  static constexpr std::uint16_t version = 1;
  // m_optimized is not stored, so a loaded node first draws its own list and then makes a new
  // copy.
  static constexpr std::tuple fields{RSeField(&N::m_instance), RSeField(&N::m_transform), RSeField(&N::m_isVisible)};
  static constexpr auto PostRestore = &N::PostRestore;
  static constexpr auto PostRestoreMigrate = &N::PostRestoreMigrate;
  static constexpr auto PostClone = &N::PostClone;
};
RSE_REGISTER(DLxAnnotationInstanceNode)
KWTG_HOOK(DLxAnnotationInstanceNode, c_pExtra)

static constexpr std::int32_t c_optimizerPasses[] = {1,  3,  4, -1, -1, -1, 5,  7,  6, -1,
                                                     -1, -1, 8, 10, -1, -1, -1, 11, 0};
static constinit OptimizingRules s_optimizing(c_optimizerPasses);

// --- Life ------------------------------------------------------------------------------------------------------------

DLxAnnotationInstanceNode::DLxAnnotationInstanceNode(RSeRef<DLxAnnotationInstance> instance) : m_instance(instance) {
  InitializeUnlessLoading();
}

DLxAnnotationInstanceNode::~DLxAnnotationInstanceNode() { Terminate(); }

// Skipped while the segment is loading, when PostRestore initializes instead. A node without a
// segment is initialized at once.
void DLxAnnotationInstanceNode::InitializeUnlessLoading() {
  const RSeSegment* segment = RSe::SegmentOf(this);
  if (!segment || !segment->IsLoading()) Initialize(m_instance);
}

void DLxAnnotationInstanceNode::OnInitialize(RSeRef<RSeIDed> model) { c_pExtra->OnInitialize(this, model); }

void DLxAnnotationInstanceNode::OnTerminate() { c_pExtra->OnTerminate(this, m_instance); }

void DLxAnnotationInstanceNode::Invalidate(bool deep, bool spatial, std::int32_t code) {
  // An invalidation in the middle of DrawOptimized must not discard the copy that is being drawn.
  if (IsCopyStandingIn()) return;
  m_optimized.Discard();
  // The calls name their class because a plain Invalidate(deep, code) is the override that leads
  // back here, without end.
  if (spatial) TGxSpatialDLNode::Invalidate(deep, code);
  else TGxDisplayListNode::Invalidate(deep, code);
}

// --- Drawing, picking, boxes -----------------------------------------------------------------------------------------

bool DLxAnnotationInstanceNode::IsPrinting(const TGxRenderContext* context, std::uint32_t passes) {
  return context && context->GraphicsContext() && context->GraphicsContext()->IsDrawingPrintPass(passes);
}

// Derived nodes may override this to choose other passes. Here a node whose instance is gone does
// not draw at all.
bool DLxAnnotationInstanceNode::IsOkayToRenderThisPass(TGxRenderContext* context) {
  return m_instance.HasTarget() && IsPrinting(context, PrintStructureNodes);
}

void DLxAnnotationInstanceNode::Render(TGxRenderContext* context) { Draw(context, true); }

void DLxAnnotationInstanceNode::RenderOwnList(TGxRenderContext* context) { Draw(context, false); }

void DLxAnnotationInstanceNode::Draw(TGxRenderContext* context, bool optimizes) {
  const TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  if (!graphics || !m_isVisible || !IsOkayToRenderThisPass(context)) return;
  GRxDrawTarget* target = graphics->GetDrawTarget();
  // Declared before `applied` and so destroyed after it: the target is told to let go of the
  // context while that still exists.
  DLxLogicalContext subject(this);
  const AppliedLogicalContext applied(target, subject);

  // On the first draw there is no copy, so the own list is drawn and the copy made below; the
  // second uses the copy if it serves this device and these rules. RenderOwnList passes false and
  // neither uses nor makes one.
  if (optimizes && m_optimized.Serves(target->GetDevice(), s_optimizing)) DrawOptimized(context);
  else RenderInDepthRange(this, context, DepthBand::Annotations);
  // DrawOptimized has put the own list back by now, so the copy is made from that.
  if (optimizes) m_optimized.MakeIfMissing(GetDisplayList(), s_optimizing);
}

void DLxAnnotationInstanceNode::DrawOptimized(TGxRenderContext* context) {
  // Both Held objects last until the end of the call, after which the own list and the index
  // setting are back.
  const Held list(GetDisplayList(), m_optimized.Get(),
                  [&](RSeRef<TGxDisplayList> drawn) { m_displayList.Exchange(drawn); });
  // The spatial index belongs to the items of the own list, not to those of the copy.
  const Held index(m_useSpatialIndex, false);
  RenderInDepthRange(this, context, DepthBand::Annotations);
}

void DLxAnnotationInstanceNode::Select(TGxSelectionContextBase* context) {
  if (m_isVisible) TGxDisplayListNode::Select(context);
}

BBox DLxAnnotationInstanceNode::BoundingBox(TGxSceneContext* context) {
  if (!context) return c_pExtra->BoundingBox();
  return m_instance.HasTarget() ? TGxDisplayListNode::BoundingBox(context) : BBox();
}

BBox DLxAnnotationInstanceNode::OnBoundingBox(TGxSceneContext* context, TGxPrimAttrCtx* attributes) {
  if (!m_displayList.HasTarget()) return {};
  // With the copy in place the box is taken without the spatial level, whose index does not fit
  // it.
  return IsCopyStandingIn() ? TGxDisplayListNode::OnBoundingBox(context, attributes)
                            : TGxSpatialDLNode::OnBoundingBox(context, attributes);
}

void DLxAnnotationInstanceNode::OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) {
  PushDrawingTextStyles(*this, context, stack);
}

// --- Descriptions ----------------------------------------------------------------------------------------------------

const std::type_info& DLxAnnotationInstanceNode::GetTypeId() const { return typeid(DLxAnnotationInstanceNode); }

void DLxAnnotationInstanceNode::AddToXML(TGxXMLContext* xml) const {
  XmlLevel(this, xml, [&] { xml->Attribute(XmlName::ObjectNameKey, c_pExtra->GetOnk(m_instance)); });
}

// --- Documents -------------------------------------------------------------------------------------------------------

UTxResult DLxAnnotationInstanceNode::PostRestore(RSeMetaContext&) {
  if (m_instance.HasTarget()) Initialize(m_instance);
  return {};
}

UTxResult DLxAnnotationInstanceNode::PostRestoreMigrate(RSeMetaContext& context) {
  // Both must be missing: a node that still has a list or an instance is kept. The orphan is only
  // queued here, not destroyed in the middle of its own restore.
  const bool isOrphan = !m_displayList.HasTarget() && !m_instance.HasTarget();
  if (isOrphan) QueueInSceneSegment(this, {RSeMeta<DLxAnnotationInstanceNode>::Get(), 1});
  return PostRestore(context);
}

UTxResult DLxAnnotationInstanceNode::PostClone(DLxAnnotationInstanceNode*, RSeCloneCommander*) {
  // A clone without an instance stays uninitialized, and so does one in a segment that is still
  // loading.
  if (m_instance.HasTarget()) InitializeUnlessLoading();
  return {};
}

static void DeleteOrphan(TGxSceneNode& node) { node.Destroy(false); }
static Migrator<TGxSceneNode, DeleteOrphan> s_deleteOrphans(u"DLxDeleteOrphanAnnotatonNodesMigrator");
