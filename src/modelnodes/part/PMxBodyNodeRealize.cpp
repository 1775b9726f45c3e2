// Drawing a body node into render lists, which views draw again until something changes.

#include "bodydl/engine/BodyDLRealize.h"
#include "framework/core/Held.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "modelnodes/part/BodyDrawing.h"
#include "modelnodes/part/BodyLook.h"
#include "modelnodes/part/BodySectionCaps.h"
#include "modelnodes/part/BodySharing.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxCompiledBodyAttribute.h"

using Realization = TGxRealizationContext;

void PMxBodyNode::Compile(TGxCompileContext* context) {
  Observing::Compile(context);
  context->SetCompiledAttribute(new PMxCompiledBodyAttribute(*this, *context));
}

// Several threads may ask for these at once, so they leave the node as it is.
bool PMxBodyNode::IsMTRealization(Realization::ERealizeAction action) {
  return action == Realization::QueryLevel || action == Realization::ColorOfSharedGeometry ||
         action == Realization::DropCachedNode;
}

void PMxBodyNode::RealizeNode(TGxRealizationContext* context) {
  TGxRenderContext* render = context->GetRenderContext();
  TGxGraphicsContext* view = render ? render->GraphicsContext() : nullptr;
  if (!view) return;
  TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  const Realization::ERealizeAction action = context->GetRealizeAction();
  if (!IsMTRealization(action)) {
    builder.SetAspect(BodyDLEngine::CoalescedItemsAspect, true);
    builder.SetAspect(BodyDLEngine::AnalysisAspect, false);
  } else if (!render->CompiledAttribute()) {
    return context->SetActiveLOD(-1);
  }

  if (ShareGeometryForDrawing(*this, *context)) return;
  if (PMxBodyNode* other = PMxCompiledBodyAttribute::Of(*this, *render)->ShownInsteadOf(*this))
    return other->RealizeNode(context);
  if (ShareGeometryForModeling(*this, *context)) return;

  switch (action) {
    case Realization::DeleteOldCribbedLevels:
      return m_bodyDL.DeleteOldCribbedLODs(context);
    case Realization::ClearSourceMesh:
      return builder.ClearCachedQMTSourceMesh();
    case Realization::DropCachedNode:
      return builder.ClearCachedQVRNode(false);
    case Realization::CappingMaterial:
      return RealizeCappingMaterial(*this, *context);
    case Realization::ColorOfSharedGeometry:
      return SetColorOfSharedGeometry(*this, *context);
    case Realization::QueryLevel:
      context->CurrentWorldTransform(render->NetXform());
      return context->SetActiveLOD(builder.QueryLevelOfDetail(context));
    default:
      break;
  }

  view->GetDrawTarget()->SetModelingMatrix(render->NetXform());
  if (RealizeSectionCaps(*this, *context)) return;
  if (view->TestFlagAll(TGxGraphicsContext::FacetsToTheEnd)) Activate();
  PopulateWhenNeeded();
  switch (action) {
    case Realization::Realize:
      return RealizeLevel(*context);
    case Realization::EnsureAndPopulate:
      return RealizeWhenChanged(*context);
    case Realization::EnsureLevel:
      return context->SetActiveLOD(builder.EnsureLevelOfDetail(view));
    case Realization::RealizeWithoutList:
      DrawForRealization(*context);
      return;
    default:
      return;
  }
}

void PMxBodyNode::RealizeLevel(TGxRealizationContext& context) {
  TGxGraphicsContext& view = *context.GetRenderContext()->GraphicsContext();
  TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  const Held refaceting(false, context.TestFlag(Realization::ForceRefaceting),
                        [&](bool force) { builder.SetForceRefaceting(force); });

  std::int32_t level = context.GetActiveLOD();
  const bool wantsLevelAttached = view.TestFlagAll(TGxGraphicsContext::LevelAttached);
  if (level < 0) {
    view.SetFlag(TGxGraphicsContext::LevelAttached, false);
    level = builder.EnsureLevelOfDetail(&view);
  }
  if (wantsLevelAttached) {
    const bool isLevel = builder.Levels().IsValid(level);
    view.SetFlag(TGxGraphicsContext::LevelAttached, isLevel);
    if (isLevel) view.SetAttachment(std::make_unique<TGxGCAttachedInt>(TGxGCAttachment::ChosenLevel, level));
  }
  context.IsLODNode(true);
  const std::int32_t drawn = DoRealization(context);
  if (drawn >= 0) level = drawn;

  context.SetActiveLOD(level);
  context.IsActiveLODComplete(builder.IsLODComplete(level));
  context.SetActiveLODIncFacetCount(builder.GetIncFacetCount(level));
  context.DisplayMode(TGxRealizationReport::DisplaysBody);
  context.SetFlag(Realization::WantsCribbedLevelForCapping, builder.CheckingCribbedLevelForCapping(level));
  IsSCAttrChanged(*this, context);  // notes what the caps were made for
  const bool isShared = context.BodyHashCode() || context.TestFlag(Realization::MayShareGeometry);
  if (isShared && context.CurrentSpatialLODNode()) context.CurrentBodyNode(this);
}

// Draws only when the view's list of that level is stale.
void PMxBodyNode::RealizeWhenChanged(TGxRealizationContext& context) {
  TGxGraphicsContext* view = context.GetRenderContext()->GraphicsContext();
  TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  std::int32_t level;
  {
    const TGxBodyDLBuilder::InterruptScope interrupt(builder, view);
    level = builder.EnsureLevelOfDetail(view);
    context.SetActiveLOD(level);
    context.IsLODNode(true);
    context.DisplayMode(TGxRealizationReport::DisplaysBody);

    const auto known = context.GetCompactLODMap().find(level);
    const bool isKnown = known != context.GetCompactLODMap().end();
    if (context.IsRealizeHiddenline()) {
      if (isKnown && known->second.isHiddenLineDone) return;
    } else if (IsSCAttrChanged(*this, context)) {
      context.SetCapperRemoveAll(true);
      builder.PopulateLevelOfDetail(view, level);
    } else {
      if (isKnown && known->second.isComplete) return;
      builder.PopulateLevelOfDetail(view, level);
      if (isKnown && known->second.facetCount == builder.GetIncFacetCount(level)) return;
    }
  }
  context.SetRealizeAction(Realization::Realize);
  DoRealization(context);
  context.IsActiveLODComplete(builder.IsLODComplete(level));
  context.SetActiveLODIncFacetCount(builder.GetIncFacetCount(level));
}

std::int32_t PMxBodyNode::DoRealization(TGxRealizationContext& context) {
  TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  const bool needsAll = context.GetActiveLOD() < 0 && (context.GetIndex() >= 0 || context.GetIndexRef() >= 0 ||
                                                       context.TestFlag(Realization::NoCullingWithoutLevel));
  const Held culling(builder.SuppressFrustumCulling(), needsAll || builder.SuppressFrustumCulling(),
                     [&](bool suppress) { builder.SuppressFrustumCulling(suppress); });
  std::int32_t level = -1;
  DrawIntoList(context, [&] { level = DrawForRealization(context); });
  return level;
}

// What the view needs to know of the occurrence besides its drawing.
static void Report(const PMxCompiledBodyAttribute& inputs, TGxRealizationContext& context) {
  if (inputs.GetVisualStyleAttr()) context.SetPartVisualStyle(inputs.GetVisualStyleAttr()->GetStyleId());
  context.SetSectionViewAttr(inputs.GetSectionViewAttr());
  if (inputs.GetRole() <= PMxPartRoleAttr::Background) context.ComponentRole(inputs.GetRole());
}

std::int32_t PMxBodyNode::DrawForRealization(TGxRealizationContext& context) {
  TGxRenderContext& render = *context.GetRenderContext();
  const SmartPtr<PMxCompiledBodyAttribute> inputs = PMxCompiledBodyAttribute::Of(*this, render);
  ++render.GetStatistics()->drawnBodies;
  PopulateWhenNeeded();
  Report(*inputs, context);

  const BodyLook look = BodyLook::InList(*this, *inputs, context);
  if (look.mask & BodyDrawMask::Silhouettes) context.IsLODNode(false);  // another camera needs another list
  const bool isUsual = !IsConstructionSurface() && !IsWireWeld() && !inputs->GetTransparencyAttr() &&
                       inputs->IsActivePart() && inputs->GetDrawAttr();
  const bool mayShare = isUsual && UsingBuildinPartDrawAttr(*this, context, inputs->GetDrawAttr());
  if (mayShare) DetectInstancing(*this, context);
  context.WireWeldNode(IsWireWeld());
  context.IsAnalysisEnabled(look.HasFaces() && inputs->IsActivePart() && inputs->GetAnalysisStyleAttr());
  const bool isPlain = DrawBody(*this, *inputs, look, render, &context);
  context.SetFlag(Realization::MayShareGeometry, mayShare && isPlain);
  context.SuitsOtherPlaces(isPlain);
  return m_bodyDL.GetBuilder()->GetShownLevel();
}
