#include "annotations/imported/RecoveredNodes.h"

#include "annotations/sheet/DLxTextStyleManager.h"
#include "framework/core/Registry.h"
#include "framework/nodes/FlatDrawing.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/runtime/RSeGeometryData.h"
#include "host/scene/view/TGxPrimAttrCtx.h"

#define REGISTER_RECOVERED(T)                                                                              \
  RSE_REGISTER_ROW(T, TGxSpatialDLNode,                                                                    \
                   static constexpr std::tuple fields{RSeField(&T::m_logical), RSeField(&T::m_transform)}; \
                   static constexpr auto PostRestore = &T::InitializeRestored;                             \
                   static constexpr auto PostClone = &T::AddCloneToScene)                                  \
  KWTG_HOOK(T, c_pExtra)

REGISTER_RECOVERED(DLxRecoveredOrlaUnderlayNode)
REGISTER_RECOVERED(DLxRecovered3dSketchNode)

// --- Underlays -------------------------------------------------------------------------------------------------------

DLxRecoveredOrlaUnderlayNode::DLxRecoveredOrlaUnderlayNode(RSeRef<RSeIDed> logical) : RecoveredNode(logical) {
  InitializeUnlessLoading();
}

DLxRecoveredOrlaUnderlayNode::~DLxRecoveredOrlaUnderlayNode() { Terminate(); }

void DLxRecoveredOrlaUnderlayNode::Render(TGxRenderContext* context) {
  FWxSceneDoc* document = IsDue(context) ? SVxDocUtil::DocumentOf(this) : nullptr;
  if (!document) return;
  const SmartPtr<TGxPrimitiveAttr> fonts = NewTextStylesAttr(*this, document->GetTextStyleManager());
  TGxPrimAttrCtx::Scope inForce(*context->GraphicsContext()->GetPrimAttrCtx(), nullptr);
  inForce.Apply(*fonts);
  RenderInDepthRange(this, context, DepthBand::Annotations);
}

void DLxRecoveredOrlaUnderlayNode::RealizeNode(TGxRealizationContext* context) { Realize2D(*this, context); }

void DLxRecoveredOrlaUnderlayNode::OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) {
  PushDrawingTextStyles(*this, context, stack);
}

// --- 3D sketches -----------------------------------------------------------------------------------------------------

DLxRecovered3dSketchNode::DLxRecovered3dSketchNode(RSeRef<DLxRecovered3dSketchInstance> sketch)
    : RecoveredNode(sketch) {
  InitializeUnlessLoading();
}

DLxRecovered3dSketchNode::~DLxRecovered3dSketchNode() { Terminate(); }

void DLxRecovered3dSketchNode::Render(TGxRenderContext* context) {
  if (IsDue(context)) RenderInDepthRange(this, context, DepthBand::Annotations);
}
