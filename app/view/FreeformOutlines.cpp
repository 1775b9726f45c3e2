/*
 * Looks through the direct children of the root for T-spline bodies and has their display lists
 * draw silhouettes, cut by the section the root itself carries. A root that is not a group gets
 * none.
 */
#include "app/view/FreeformOutlines.h"

#include "bodydl/engine/BodyDLDraw.h"
#include "bodydl/tspline/TGxTSBodyDLNode.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxGraphicsContext.h"

void FreeformOutlines::OnRenderScene(TGxGraphicsContext* view) {
  auto* root = RSe::Cast<TGxGroupNode>(Root().GetTarget());
  if (!root) return;
  GRxSlicerCapper1Q1H3Q cuts;
  TGxDataUtil::InitSlicerCapper(cuts, FindAttr<TGxSceneSliceCapAttr>(*root).get(), nullptr, GRxMaterial::notAMaterial,
                                false);
  const GRxPushedState state(view->GetDrawTarget());
  // Bodies right below the root are drawn without a placement of their own; the pushed state
  // brings the former matrix back.
  view->GetDrawTarget()->SetModelingMatrix({});
  for (TGxTSBodyDLNode* node : ChildrenOf<TGxTSBodyDLNode>(*root))
    node->GetTSBodyDisplayList()->Draw(BodyDrawMask::Silhouettes, view, view->GetPrimAttrCtx(),
                                       cuts.IsEnabled() ? &cuts : nullptr);
}
