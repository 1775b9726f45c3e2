/*
 * Decides when a 3D symbol counts as fixed to the window and where it may then show, and prepares
 * the draw target for annotations. FilledByHook asks IsAvailableInContext before it draws or
 * picks, then holds an AnnotationDrawState while the hook renders, by default through
 * DrawAnnotationList.
 */
#include "annotations/spatial/AnnotationFamily.h"

#include "framework/core/Registry.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/scene/view/TGxGraphicsContext.h"

RSE_REGISTER_PLAIN(KWx3DNoteNode, KWx3DAnnotationNode)
RSE_REGISTER_PLAIN(KWx3DDimensionNode, KWx3DAnnotationNode)
RSE_REGISTER_PLAIN(KWx3DSymbolNode, KWx3DAnnotationNode)

static bool IsListOnScreen(TGxDisplayListItem* item) {
  return item && item->AsList() && item->FindAttribute(TGxPrimitiveAttrType::ScreenSpace);
}

bool KWx3DSymbolNode::IsOnScreen() const {
  TGxDisplayList* list = m_displayList.GetTarget();
  // Looks no further than the first item: a screen-space list in second place does not count.
  return list && (IsListOnScreen(list) || IsListOnScreen(list->GetItem(0).GetTarget()));
}

bool KWx3DSymbolNode::IsAvailableInContext(TGxSceneContext* context) const {
  if (!IsOnScreen()) return true;
  FWxSceneDoc* document = SVxDocUtil::DocumentOf(this);
  // Tested before the view, so a symbol of another document is unavailable even without a context.
  if (document != SVxDocUtil::GetServerDocument(document)) return false;
  const TGxGraphicsContext* view = context ? context->GraphicsContext() : nullptr;
  return !view || !view->TestFlagAny(TGxGraphicsContext::NoScreenSpaceAnnotations);
}

// The context must have a graphics context. The state is pushed before the body changes anything,
// and includes the camera only where that is replaced. The projection is changed on a copy, not on
// the view's camera.
AnnotationDrawState::AnnotationDrawState(TGxRenderContext& context, bool isOnScreen)
    : m_state(context.GraphicsContext()->GetDrawTarget(),
              isOnScreen ? GRxState::ModelingMatrix | GRxState::Camera : GRxState::ModelingMatrix) {
  TGxGraphicsContext& view = *context.GraphicsContext();
  view.GetDrawTarget()->SetModelingMatrix(context.NetXform());
  if (!isOnScreen) return;
  GRxWorldCamera camera = view.GetCamera();
  camera.SetProjectionType(GRxCamera::Parallel);
  view.GetDrawTarget()->SetCamera(camera);
}

void DrawAnnotationList(const KWx3DAnnotationNode& node, TGxRenderContext* context) {
  TGxGraphicsContext* view = context ? context->GraphicsContext() : nullptr;
  TGxDisplayList* list = node.GetDisplayList().GetTarget();
  if (view && list) list->DrawInContext(view, view->GetPrimAttrCtx());
}
