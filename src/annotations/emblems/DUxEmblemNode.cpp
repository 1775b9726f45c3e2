#include "annotations/emblems/DUxEmblemNode.h"

#include "annotations/emblems/DUxLogicalContext.h"
#include "annotations/emblems/EmblemDrawing.h"
#include "annotations/sheet/DLxTextStyleManager.h"
#include "annotations/sheet/SheetMigration.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "framework/nodes/FlatDrawing.h"
#include "host/scene/lists/TGxDisplayList.h"

template <>
struct RSeRow<DUxEmblemNode> {
  using Parent = TGxDisplayListNode;
  static constexpr UTxLiteralStr name = u"DUxEmblemNode";
  static constexpr std::uint16_t version = 1;
  static constexpr std::tuple fields{RSeField(&DUxEmblemNode::m_emblem), RSeField(&DUxEmblemNode::m_isVisible)};
  static constexpr auto PostRestore = &DUxEmblemNode::PostRestore;
  static constexpr auto PostRestoreMigrate = &DUxEmblemNode::PostRestoreMigrate;
  static constexpr auto PostClone = &DUxEmblemNode::PostClone;
};
RSE_REGISTER(DUxEmblemNode)
KWTG_HOOK(DUxEmblemNode, c_pExtra)

RSE_REGISTER_PLAIN(DLxEmblemNode, DUxEmblemNode)
KWTG_HOOK(DLxEmblemNode, c_pExtra)

// --- Life ------------------------------------------------------------------------------------------------------------

DUxEmblemNode::DUxEmblemNode(RSeRef<DUxEmblem> emblem) : m_emblem(emblem) { InitializeUnlessLoading(); }

DUxEmblemNode::~DUxEmblemNode() { Terminate(); }

void DUxEmblemNode::InitializeUnlessLoading() {
  const RSeSegment* segment = RSe::SegmentOf(this);
  if (!segment || !segment->IsLoading()) Initialize(m_emblem);
}

void DUxEmblemNode::OnInitialize(RSeRef<RSeIDed> model) { c_pExtra->OnInitialize(this, model); }

void DUxEmblemNode::OnTerminate() { c_pExtra->OnTerminate(this, m_emblem); }

void DUxEmblemNode::SetVisibility(bool visible) {
  m_isVisible = visible;
  Invalidate(false, Color);
}

void DUxEmblemNode::ReplaceDisplayList(RSeRef<TGxDisplayList> list) { SetDisplayList(list); }

// --- Drawing, picking, boxes -----------------------------------------------------------------------------------------

void DUxEmblemNode::Render(TGxRenderContext* context) {
  const TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  if (!graphics || !m_isVisible) return;
  DUxLogicalContext subject(this);
  const AppliedLogicalContext applied(graphics->GetDrawTarget(), subject);
  if (graphics->IsDrawingPrintPass(PrintEmblems)) RenderInFront(*this, *context, 0.05f);
}

void DUxEmblemNode::RealizeNode(TGxRealizationContext* context) { Realize2D(*this, context); }

void DUxEmblemNode::Select(TGxSelectionContextBase* context) {
  if (m_isVisible) TGxDisplayListNode::Select(context);
}

BBox DUxEmblemNode::OnBoundingBox(TGxSceneContext* context, TGxPrimAttrCtx* attributes) {
  return BoxOnSheet(TGxDisplayListNode::OnBoundingBox(context, attributes), Is3DEntity());
}

BBox DLxEmblemNode::BoundingBox(TGxSceneContext* context) {
  return context ? TGxDisplayListNode::BoundingBox(context) : c_pExtra->BoundingBox();
}

void DLxEmblemNode::OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) {
  PushDrawingTextStyles(*this, context, stack);
}

// --- Descriptions ----------------------------------------------------------------------------------------------------

const std::type_info& DUxEmblemNode::GetTypeId() const { return typeid(DUxEmblemNode); }

void DUxEmblemNode::AddToXML(TGxXMLContext* xml) const {
  XmlLevel(this, xml, [&] { xml->Attribute(XmlName::ObjectNameKey, c_pExtra->GetOnk(m_emblem)); });
}

// --- Documents -------------------------------------------------------------------------------------------------------

static constexpr UTxLiteralStr c_orphanMigrator = u"DUxEmblemNodeMigrator";
static void DestroyOrphan(DUxEmblemNode& node) { node.Destroy(false); }
static Migrator<DUxEmblemNode, DestroyOrphan> s_destroyOrphans(c_orphanMigrator);

UTxResult DUxEmblemNode::PostRestore(RSeMetaContext&) {
  if (m_emblem.IsLoaded()) Initialize(m_emblem);
  return {};
}

UTxResult DUxEmblemNode::PostRestoreMigrate(RSeMetaContext&) {
  if (m_emblem.HasTarget()) Initialize(m_emblem);
  else if (c_pExtra->IsTessaly()) QueueInSceneSegment(this, c_orphanMigrator);
  return {};
}

UTxResult DUxEmblemNode::PostClone(DUxEmblemNode*, RSeCloneCommander*) {
  if (m_emblem.HasTarget()) InitializeUnlessLoading();
  return {};
}
