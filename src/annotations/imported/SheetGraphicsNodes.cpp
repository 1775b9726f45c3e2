#include "annotations/imported/SheetGraphicsNodes.h"

#include "annotations/sheet/DLxTextStyleManager.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "framework/nodes/FlatDrawing.h"

// --- Welds -----------------------------------------------------------------------------------------------------------

template <>
struct RSeRow<DLxAnnoWeldInstanceNode> {
  using N = DLxAnnoWeldInstanceNode;
  using Parent = TGxSpatialDLNode;
  static constexpr UTxLiteralStr name = u"DLxAnnoWeldInstanceNode";
  static constexpr std::tuple fields{RSeField(&N::m_logical), RSeField(&N::m_bVisibility)};
  static constexpr auto PostRestore = &N::InitializeRestored;
  static constexpr auto PostClone = &N::PostClone;
};
RSE_REGISTER(DLxAnnoWeldInstanceNode)
KWTG_HOOK(DLxAnnoWeldInstanceNode, c_pExtra)

DLxAnnoWeldInstanceNode::DLxAnnoWeldInstanceNode(RSeRef<DLxAnnoWeldInstance> weld)
    : ImportedNode(weld), m_bVisibility(true) {
  InitializeUnlessLoading();
}

DLxAnnoWeldInstanceNode::~DLxAnnoWeldInstanceNode() { Terminate(); }

void DLxAnnoWeldInstanceNode::OnInitialize(RSeRef<RSeIDed> model) { c_pExtra->OnInitialize(this, model); }

void DLxAnnoWeldInstanceNode::OnTerminate() { c_pExtra->OnTerminate(this); }

void DLxAnnoWeldInstanceNode::Render(TGxRenderContext* context) {
  if (m_bVisibility && IsDue(context)) RenderInDepthRange(this, context, DepthBand::Annotations);
}

void DLxAnnoWeldInstanceNode::Select(TGxSelectionContextBase* context) {
  if (m_bVisibility) TGxDisplayListNode::Select(context);
}

BBox DLxAnnoWeldInstanceNode::BoundingBox(TGxSceneContext* context) {
  return context ? TGxDisplayListNode::BoundingBox(context) : BBox();
}

void DLxAnnoWeldInstanceNode::AddToXML(TGxXMLContext* xml) const {
  XmlLevel(this, xml, [&] { xml->Attribute(XmlName::ObjectNameKey, c_pExtra->GetOnk(m_logical)); });
}

UTxResult DLxAnnoWeldInstanceNode::PostClone(DLxAnnoWeldInstanceNode*, RSeCloneCommander*) {
  if (m_logical.HasTarget()) InitializeUnlessLoading();
  return {};
}

// --- Captured graphics -----------------------------------------------------------------------------------------------

template <>
struct RSeRow<DLxCapturedGraphicsNode> {
  using N = DLxCapturedGraphicsNode;
  using Parent = TGxSpatialDLNode;
  static constexpr UTxLiteralStr name = u"DLxCapturedGraphicsNode";
  static constexpr std::tuple fields{RSeField(&N::m_sheetInstance)};
  static constexpr auto PostRestore = &N::PostRestore;
  static constexpr auto PostClone = &N::PostClone;
};
RSE_REGISTER(DLxCapturedGraphicsNode)
KWTG_HOOK(DLxCapturedGraphicsNode, c_pExtra)

DLxCapturedGraphicsNode::DLxCapturedGraphicsNode(RSeRef<DLxSheetInstance> sheet) : m_sheetInstance(sheet) {
  Initialize(sheet);
  c_pExtra->SetSelector(this);
}

DLxCapturedGraphicsNode::~DLxCapturedGraphicsNode() { Terminate(); }

void DLxCapturedGraphicsNode::OnInitialize(RSeRef<RSeIDed> model) {
  c_pExtra->OnInitialize(this, model);
  c_pExtra->SetSelector(this);
}

void DLxCapturedGraphicsNode::OnTerminate() { c_pExtra->OnTerminate(this); }

void DLxCapturedGraphicsNode::Render(TGxRenderContext* context) {
  RenderInDepthRange(this, context, DepthBand::Annotations);
}

void DLxCapturedGraphicsNode::OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) {
  PushDrawingTextStyles(*this, context, stack);
}

UTxResult DLxCapturedGraphicsNode::PostRestore(RSeMetaContext&) {
  if (m_sheetInstance.HasTarget()) Initialize(m_sheetInstance);
  return {};
}

UTxResult DLxCapturedGraphicsNode::PostClone(DLxCapturedGraphicsNode*, RSeCloneCommander*) {
  c_pExtra->SetSelector(this);
  return {};
}
