/*
 * Draws a body, lays its highlighted faces and edges over it, and passes picks on to PickBody.
 * Highlight replaces the list and invalidates the node, and Render reads the list the next time it
 * runs. Realization wraps the base class in an interrupt scope of the builder.
 */
#include "app/InteractiveBody.h"

#include "app/Picking.h"
#include "framework/Registry.h"
#include "host/scene/TGxColorMaterialPrimAttr.h"
#include "host/scene/TGxGraphicsContext.h"
#include "host/scene/TGxPrimAttrCtx.h"
#include "host/scene/TGxPrimAttrs.h"
#include "host/scene/TGxRealizationContext.h"
#include "host/scene/TGxRenderContext.h"

KWTG_REGISTER_TRANSIENT(InteractiveBody, TGxBodyDLNode)

void InteractiveBody::Highlight(std::vector<MIxDualCurrency> identities) {
  m_highlighted = std::move(identities);
  Invalidate(false, Color);
}

void InteractiveBody::Render(TGxRenderContext* context) {
  TGxBodyDLNode::Render(context);
  if (m_highlighted.empty()) return;

  TGxGraphicsContext* graphics = context->GraphicsContext();
  const GRxPushedState state(graphics->GetDrawTarget());
  graphics->GetDrawTarget()->SetModelingMatrix(context->NetXform());
  TGxColorMaterialPrimAttr orange(GRxMaterial(GRxColor(1, 0.55f, 0.15f, 1)), 100);
  TGxLineStylePrimAttr thick(GRxLineStyle(GRxLineStyle::Solid, 4), 100);
  TGxDepthPriorityPrimAttr inFront(1, 100);
  // Declared after the three attributes, so it is destroyed before them and never outlives what
  // was applied to it.
  TGxPrimAttrCtx::Scope scope(*graphics->GetPrimAttrCtx(), graphics->GetDrawTarget());
  for (TGxPrimitiveAttr* look : std::initializer_list<TGxPrimitiveAttr*>{&orange, &thick, &inFront}) scope.Apply(*look);
  m_bodyDL.Draw(m_highlighted, graphics, graphics->GetPrimAttrCtx());
}

void InteractiveBody::RealizeNode(TGxRealizationContext* context) {
  TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  const TGxBodyDLBuilder::InterruptScope interrupt(builder, context->GetRenderContext()->GraphicsContext());
  // The flag is cleared again after the base call, or later realizations through this builder
  // would facet anew as well.
  if (context->TestFlag(TGxRealizationContext::ForceRefaceting)) builder.SetForceRefaceting(true);
  TGxBodyDLNode::RealizeNode(context);
  builder.SetForceRefaceting(false);
}

void InteractiveBody::Select(TGxSelectionContextBase* context) { PickBody(m_bodyDL, *context); }
