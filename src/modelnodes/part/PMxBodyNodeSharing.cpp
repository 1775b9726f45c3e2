// Occurrences of a body that look alike share one retained drawing. It is kept with the body's source mesh.

#include "bodydl/caps/BLxSourceMeshMap.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Held.h"
#include "host/framework/model/IFxDocument.h"
#include "host/graphics/values/ISpatialLODNode.h"
#include "host/scene/nodes/TGxCompiledSceneNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneEvents.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxInstancingStatistic.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "modelnodes/body/BodyFilter.h"
#include "modelnodes/body/PMxBodyNodeUtil.h"
#include "modelnodes/body/PMxCompiledBodyAttribute.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

namespace {

using Realization = TGxRealizationContext;

bool SharesLook(const Realization& context) {
  return context.TestFlag(Realization::SharesPerDrawAttribute) &&
         context.TestFlag(Realization::DrawAttributeNodeChosen);
}

// The drawing that all occurrences share, unless it is no longer of use.
ISpatialLODNode* SharedDrawing(const TGxBodyDLBuilder& builder) {
  BLxSourceMeshMap* cache = builder.GetCachedSourceMesh();
  ISpatialLODNode* shared = cache ? cache->GetCachedQVRNode() : nullptr;
  if (!shared || !shared->IsStale()) return shared;
  cache->ClearCachedQVRNode();
  return nullptr;
}

void KeepDrawing(TGxBodyDLBuilder& builder, const Realization& context) {
  if (!builder.HasCachedQVRNode()) builder.CachedSourceMesh().SetCachedQVRNode(context.CurrentSpatialLODNode());
}

// Dashed lines are made for one view.
bool HasOwnLines(const TGxGraphicsContext& view) {
  const bool hasLines = view.IsRenderStyleOn(TGxRenderStyle::Edges | TGxRenderStyle::HiddenLines);
  return hasLines && (view.IsRenderStyleOn(TGxRenderStyle::AlwaysSetsLineStyle) || HasDashedHiddenLines(view));
}

}  // namespace

bool PMxBodyNode::ShareGeometryForDrawing(Realization::ERealizeAction action, TGxRealizationContext* context) {
  if (!context || !context->TestFlag(Realization::SharingOn)) return false;
  TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  if (action == Realization::OfferSharedNode) {
    const bool isOffered = !context->BodyHashCode() && builder.HasCachedQVRNode() && AllowGeometrySharing(*context);
    context->CurrentSpatialLODNode(isOffered ? SharedDrawing(builder) : nullptr);
    return true;
  }
  if (action != Realization::KeepSharedNode) return false;
  if (context->BodyHashCode()) return true;
  if (context->CurrentUFRxRootRep() || !Realization::IsFeatureOn(Realization::SharedLevels)) return false;
  if (context->TestFlag(Realization::MayShareGeometry)) KeepDrawing(builder, *context);
  return true;
}

bool PMxBodyNode::ShareGeometryForModeling(Realization::ERealizeAction action, TGxRealizationContext* context) {
  if (!context || (action != Realization::KeepSharedNode && action != Realization::OfferSharedNode)) return false;
  TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  if (action == Realization::KeepSharedNode) {
    if (!Realization::IsFeatureOn(Realization::SharedLevels) || !context->TestFlag(Realization::MayShareGeometry))
      return true;
    if (!SharesLook(*context)) KeepDrawing(builder, *context);
    else if (TGxRenderContext* render = context->GetRenderContext())
      builder.CachedSourceMesh().SetCachedPatternQVRNode(Inputs(*render)->GetDrawAttr(),
                                                         context->CurrentSpatialLODNode());
    return true;
  }

  if (context->BodyHashCode()) return true;
  context->CurrentSpatialLODNode(nullptr);
  if (!AllowGeometrySharing(*context)) return true;
  constexpr std::int32_t c_nothing = 0, c_colorsIt = 2;
  if (SharesLook(*context)) context->PostRealizeAction(c_nothing);
  else context->CurrentSpatialLODNode(SharedDrawing(builder));
  if (context->CurrentSpatialLODNode() && context->TestFlag(Realization::SharesPerDrawAttribute))
    context->PostRealizeAction(c_colorsIt);
  return true;
}

bool PMxBodyNode::LooksAsOthersDo(TGxRealizationContext& context, const PMxCompiledBodyAttribute& inputs) {
  return !IsConstructionSurface() && !IsWireWeld() && inputs.GetDrawAttr() && inputs.IsActivePart() &&
         !inputs.GetTransparencyAttr() && UsingBuildinPartDrawAttr(context, inputs.GetDrawAttr());
}

bool PMxBodyNode::AllowGeometrySharing(TGxRealizationContext& context) {
  TGxRenderContext* render = context.GetRenderContext();
  const TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  const bool hasNothing = !builder.HasCachedPatternQVRNode() && !builder.HasCachedQVRNode();
  if (!render || (context.TestFlag(Realization::SharesPerDrawAttribute) && hasNothing)) return false;

  const SmartPtr<PMxCompiledBodyAttribute> inputs = Inputs(*render);
  if (inputs->GetAnalysisStyleAttr() || !LooksAsOthersDo(context, *inputs)) return false;
  const bool isCut = inputs->IsCapped() && !context.TestFlag(Realization::NoCapping);
  const TGxGraphicsContext* view = render->GraphicsContext();
  if (!isCut && !(view && HasOwnLines(*view))) return true;
  context.CurrentSpatialLODNode(nullptr);
  return false;
}

bool PMxBodyNode::UsingBuildinPartDrawAttr(TGxRealizationContext& context, PMxPartDrawAttr* look) {
  TGxRenderContext& render = *context.GetRenderContext();
  TGxSceneNode* compiled = render.CompiledSceneNode() ? render.CompiledSceneNode()->SceneNode().GetTarget() : nullptr;
  const bool isPerLook = context.TestFlag(Realization::SharesPerDrawAttribute);
  context.SetFlag(Realization::DrawAttributeNodeChosen, false);
  if (render.GetStatistics()->flags & TGxRenderStatistics::DrawAttributeIsParts) return true;

  if (!look->IsDocSpecific() && !(isPerLook && compiled && compiled->IsCachedNode())) {
    const auto* overridden = m_partNode.HasTarget() ? nullptr : RSe::Cast<PMxBodyNode>(compiled);
    const PMxPartNode* part = (overridden ? overridden->m_partNode : m_partNode).GetTarget();
    return FindAttr<PMxPartDrawAttr>(*this).get() == look || (part && FindAttr<PMxPartDrawAttr>(*part).get() == look);
  }
  if (!isPerLook) return false;

  BLxSourceMeshMap& cache = m_bodyDL.GetBuilder()->CachedSourceMesh();
  bool isKnown = false;
  ISpatialLODNode* shared = cache.GetCachedPatternQVRNode(look, isKnown);
  if (shared && shared->IsStale()) {
    cache.ClearPatternQVRNode();
    shared = nullptr;
  }
  context.CurrentSpatialLODNode(shared);
  context.SetFlag(Realization::DrawAttributeNodeChosen, true);
  return isKnown;
}

// --- Identical instances ---------------------------------------------------------------------------------------------

bool PMxBodyNode::MayShareDrawing(TGxRealizationContext& context, const PMxCompiledBodyAttribute& inputs) {
  if (!LooksAsOthersDo(context, inputs)) return false;
  if (!PMxBodyNodeUtil::IsSliceCappingEnabled(inputs.GetSCAttr(), inputs.IsPartDocument())) DetectInstancing(context);
  return true;
}

void PMxBodyNode::DetectInstancing(TGxRealizationContext& context) {
  const TGxRenderContext& render = *context.GetRenderContext();
  TGxGraphicsContext& view = *render.GraphicsContext();
  if (!view.IsFeatureEnabled(TGxGraphicsContext::DetectsInstancing) || !context.TestFlag(Realization::MayRetain))
    return;
  const auto* document = RSe::Service<IFxDocument>(render.Path().Root());
  if (!document || document->GetDocumentType() != IFxDocument::Assembly) return;
  if (TestSceneFlag(c_hasManyInstances | c_hasFewInstances | c_isBeingCounted)) return;

  TGxInstancingDetectEvent question(this, TGxInstancingDetectEvent::CountInstances);
  {
    const Held counting(false, true, [this](bool is) { SetSceneFlag(c_isBeingCounted, is); });
    RSeNotifier::NotifyOf(question);
  }
  constexpr std::int32_t c_usuallyFew = 5;
  TGxInstancingStatistic* statistic = context.InstancingStatistic();
  const bool isMany = question.GetCount() > (statistic ? statistic->Threshold() : c_usuallyFew);
  SetSceneFlag(c_hasManyInstances, isMany);
  SetSceneFlag(c_hasFewInstances, !isMany && question.GetCount() > 0);
  if (!isMany || !statistic) return;
  statistic->InstancedNodeCount(question.GetCount(), this);
  view.GetPrimAttrCtx()->SetInstancingStatistic(statistic);
}
