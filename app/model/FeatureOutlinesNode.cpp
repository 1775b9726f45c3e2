/*
 * Draws a component's feature outlines and tells the box around them. Both methods go through the
 * component's current outlines and apply the context's net transform, Render as the modelling
 * matrix and BoundingBox to the finished box, so a change to one has to be made in the other.
 */
#include "app/model/FeatureOutlinesNode.h"

#include "app/model/Features.h"
#include "framework/outlines/KWxComponentNode.h"
#include "framework/outlines/PMxFeatureOutline.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"

RSE_REGISTER_FIELDS(FeatureOutlinesNode, TGxSceneNode, RSeField(&Self::m_component))

void FeatureOutlinesNode::Render(TGxRenderContext* context) {
  TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  const KWxComponentNode* component = m_component.GetTarget();
  if (!graphics || !component) return;
  GRxDrawTarget* target = graphics->GetDrawTarget();
  // Holds the target's state for this method, since the matrix and the colours set below are meant
  // for the outlines alone.
  const GRxPushedState state(target);
  target->SetModelingMatrix(context->NetXform());
  for (const auto& [id, outline] : component->FeatureOutlines()) {
    const bool isPattern = outline->GetFeatureType() == PMxFeatureOutline::PolarPattern;
    target->SetColor(isPattern ? GRxColor(0.85f, 0.45f, 0.1f, 1) : GRxColor(0.1f, 0.3f, 0.6f, 1));
    outline->Draw(graphics, {}, nullptr);
  }
}

BBox FeatureOutlinesNode::BoundingBox(TGxSceneContext* context) {
  BBox box;
  if (const KWxComponentNode* component = m_component.GetTarget())
    for (const auto& [id, outline] : component->FeatureOutlines()) box.Extend(outline->GetBox());
  // Without a context the box stays in the component's own coordinates.
  return context ? box.TransformedBy(context->NetXform()) : box;
}
