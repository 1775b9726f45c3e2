// Occurrences of a body that look alike share one retained drawing. It is kept with the body's source mesh: one for
// those that look as their part does, and one for those that the same look was laid over.

#include "bodydl/caps/BLxSourceMeshMap.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/model/IFxDocument.h"
#include "host/graphics/values/ISpatialLODNode.h"
#include "host/scene/nodes/TGxCompiledSceneNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneEvents.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxInstancingStatistic.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "host/utility/Held.h"
#include "modelnodes/body/BodyFilter.h"
#include "modelnodes/body/PMxCompiledBodyAttribute.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

namespace {

using Realization = TGxRealizationContext;

// DrawAttributeNodeChosen is written by JoinSharers, so the answer means something only after
// JoinSharers has run on the same context.
bool HasJoinedOneLook(const Realization& context) {
  return context.TestFlag(Realization::SharesPerDrawAttribute) &&
         context.TestFlag(Realization::DrawAttributeNodeChosen);
}

// Null where there is none, and where it is no longer of use, which ends it.
ISpatialLODNode* TakeDrawingInOwnLook(const TGxBodyDLBuilder& builder) {
  // The map may be absent here, which counts as having no drawing. Nothing is created just to
  // look.
  BLxSourceMeshMap* cache = builder.GetCachedSourceMesh();
  ISpatialLODNode* shared = cache ? cache->GetCachedQVRNode() : nullptr;
  // One test covers two results: null goes back as null and a fresh drawing as itself. Only a
  // stale one falls through to be cleared.
  if (!shared || !shared->IsStale()) return shared;
  cache->ClearCachedQVRNode();
  return nullptr;
}

// Takes the map by reference because JoinSharers has claimed it for its look by then. A stale
// drawing is cleared and null returned, so the caller sees the same as when none was ever kept.
ISpatialLODNode* TakeDrawingInOneLook(BLxSourceMeshMap& cache) {
  ISpatialLODNode* shared = cache.GetSharedPatternQVRNode();
  if (!shared || !shared->IsStale()) return shared;
  cache.ClearPatternQVRNode();
  return nullptr;
}

// The first drawing stays: a later one is not put in its place while the builder still has one.
void KeepDrawing(TGxBodyDLBuilder& builder, const Realization& context) {
  if (!builder.HasCachedQVRNode()) builder.CachedSourceMesh().SetCachedQVRNode(context.CurrentSpatialLODNode());
}

// Dashed lines are made for one view.
bool HasOwnLines(const TGxGraphicsContext& view) {
  const bool hasLines = view.IsRenderStyleOn(TGxRenderStyle::Edges | TGxRenderStyle::HiddenLines);
  return hasLines && (view.IsRenderStyleOn(TGxRenderStyle::AlwaysSetsLineStyle) || HasDashedHiddenLines(view));
}

}  // namespace

// Answers two actions. An offer puts a drawing or null into the context, and a keep stores the
// context's current drawing. Any other action, and a context without SharingOn, gets false.
bool PMxBodyNode::ShareGeometryForDrawing(Realization::ERealizeAction action, TGxRealizationContext* context) {
  if (!context || !context->TestFlag(Realization::SharingOn)) return false;
  TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  if (action == Realization::OfferSharedNode) {
    // JoinSharersAsDrawn comes last because it changes the context. It is not run for a context
    // with a body hash code, nor when there is no drawing in its own look to offer.
    const bool isOffered =
        !context->BodyHashCode() && builder.HasCachedQVRNode() && JoinSharersAsDrawn(*context) != Sharers::None;
    // Overwrites whatever JoinSharers left as the current node, so a declined offer ends with null
    // and not with a drawing from that call.
    context->CurrentSpatialLODNode(isOffered ? TakeDrawingInOwnLook(builder) : nullptr);
    return true;
  }
  if (action != Realization::KeepSharedNode) return false;
  if (context->BodyHashCode()) return true;
  if (context->CurrentUFRxRootRep() || !Realization::IsFeatureOn(Realization::SharedLevels)) return false;
  // Without MayShareGeometry nothing is kept, yet the action still counts as answered.
  if (context->TestFlag(Realization::MayShareGeometry)) KeepDrawing(builder, *context);
  return true;
}

// Uses both places for drawings, the one in the body's own look and the pattern one for a look
// laid over it. ShareGeometryForDrawing hands out and stores only the first.
bool PMxBodyNode::ShareGeometryForModeling(Realization::ERealizeAction action, TGxRealizationContext* context) {
  if (!context || (action != Realization::KeepSharedNode && action != Realization::OfferSharedNode)) return false;
  TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  if (action == Realization::KeepSharedNode) {
    if (!Realization::IsFeatureOn(Realization::SharedLevels) || !context->TestFlag(Realization::MayShareGeometry))
      return true;
    // The look decides the place. A drawing in one look is stored together with its draw
    // attribute, and filed as the body's own it would be handed to occurrences that look
    // different. In that case nothing is kept without a render context, as the look is read from
    // it.
    if (!HasJoinedOneLook(*context)) KeepDrawing(builder, *context);
    else if (TGxRenderContext* render = context->GetRenderContext())
      builder.CachedSourceMesh().SetCachedPatternQVRNode(Inputs(*render)->GetDrawAttr(),
                                                         context->CurrentSpatialLODNode());
    return true;
  }

  // The current node is left untouched here, unlike in ShareGeometryForDrawing, which sets it to
  // null for such a context.
  if (context->BodyHashCode()) return true;
  const Sharers sharers = JoinSharersAsDrawn(*context);
  constexpr std::int32_t c_nothing = 0, c_colorsIt = 2;
  // For OneLook, JoinSharers has already put the drawing or null into the context, so it must not
  // be overwritten. For None the null matters: JoinSharersAsDrawn may turn the answer to None
  // because of a cut or lines after JoinSharers has placed a drawing.
  if (sharers == Sharers::OneLook) context->PostRealizeAction(c_nothing);
  else context->CurrentSpatialLODNode(sharers == Sharers::OwnLook ? TakeDrawingInOwnLook(builder) : nullptr);
  // Runs after the choice above, so when a drawing in one look was found, 2 is posted after 0.
  if (context->CurrentSpatialLODNode() && context->TestFlag(Realization::SharesPerDrawAttribute))
    context->PostRealizeAction(c_colorsIt);
  return true;
}

// --- Who shares a drawing --------------------------------------------------------------------------------------------

PMxBodyNode::Sharers PMxBodyNode::SharersOf(const TGxRealizationContext& context, const PMxPartDrawAttr& look) const {
  // The render context is used unchecked. JoinSharersAsDrawn tests it before coming here, and any
  // other caller has to do the same.
  TGxRenderContext& render = *context.GetRenderContext();
  if (render.GetStatistics()->flags & TGxRenderStatistics::DrawAttributeIsParts) return Sharers::OwnLook;
  TGxSceneNode* compiled = render.CompiledSceneNode() ? render.CompiledSceneNode()->SceneNode().GetTarget() : nullptr;
  const bool isPerLook = context.TestFlag(Realization::SharesPerDrawAttribute);
  // A look that belongs to the document, or one met inside a cached compiled node while sharing
  // per draw attribute, is not compared with the body's own. It is OneLook if sharing goes by
  // look, and None otherwise.
  if (look.IsDocSpecific() || (isPerLook && compiled && compiled->IsCachedNode()))
    return isPerLook ? Sharers::OneLook : Sharers::None;

  // A body node without a part node of its own borrows that of the compiled scene node, if that is
  // a body node too.
  const auto* overridden = m_partNode.HasTarget() ? nullptr : RSe::Cast<PMxBodyNode>(compiled);
  const PMxPartNode* part = (overridden ? overridden->m_partNode : m_partNode).GetTarget();
  // Looks are compared by address, not by content. An equal look held in another attribute object
  // does not count as the body's own.
  const bool isOwn =
      FindAttr<PMxPartDrawAttr>(*this).get() == &look || (part && FindAttr<PMxPartDrawAttr>(*part).get() == &look);
  return isOwn ? Sharers::OwnLook : Sharers::None;
}

// Tells the context whose drawing it is to be, and hands it that of one look, if there is one yet.
PMxBodyNode::Sharers PMxBodyNode::JoinSharers(TGxRealizationContext& context, const PMxCompiledBodyAttribute& inputs) {
  const PMxPartDrawAttr* look = inputs.GetDrawAttr();
  // These cases leave before the context is touched, so the flag and the current node keep what
  // they had.
  if (IsConstructionSurface() || IsWireWeld() || !look || !inputs.IsActivePart() || inputs.GetTransparencyAttr())
    return Sharers::None;
  const Sharers sharers = SharersOf(context, *look);
  // Set both ways, so that OneLook from an earlier call does not linger and send the next drawing
  // to the wrong place.
  context.SetFlag(Realization::DrawAttributeNodeChosen, sharers == Sharers::OneLook);
  if (sharers != Sharers::OneLook) return sharers;

  BLxSourceMeshMap& cache = m_bodyDL.GetBuilder()->CachedSourceMesh();
  // The pattern place serves one look at a time. If the claim fails, the context gets null and the
  // answer is None, although the look itself could have been shared.
  const bool isTheirs = cache.ClaimPatternQVRNode(look);
  context.CurrentSpatialLODNode(isTheirs ? TakeDrawingInOneLook(cache) : nullptr);
  return isTheirs ? sharers : Sharers::None;
}

// The same for a drawing as it was made for others, without cuts and lines of one view.
PMxBodyNode::Sharers PMxBodyNode::JoinSharersAsDrawn(TGxRealizationContext& context) {
  TGxRenderContext* render = context.GetRenderContext();
  const TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  // When sharing goes by look and neither place holds a drawing, this ends before JoinSharers, so
  // the pattern place is not claimed either.
  const bool hasNothing = !builder.HasCachedPatternQVRNode() && !builder.HasCachedQVRNode();
  if (!render || (context.TestFlag(Realization::SharesPerDrawAttribute) && hasNothing)) return Sharers::None;

  const SmartPtr<PMxCompiledBodyAttribute> inputs = Inputs(*render);
  const Sharers sharers = inputs->GetAnalysisStyleAttr() ? Sharers::None : JoinSharers(context, *inputs);
  // Tested after JoinSharers, whose changes to the context stand even if the answer now becomes
  // None. Callers therefore set the current node themselves.
  const bool isCut = inputs->IsCapped() && !context.TestFlag(Realization::NoCapping);
  const TGxGraphicsContext* view = render->GraphicsContext();
  return isCut || (view && HasOwnLines(*view)) ? Sharers::None : sharers;
}

// --- Identical instances ---------------------------------------------------------------------------------------------

void PMxBodyNode::DetectInstancing(TGxRealizationContext& context) {
  // Both the render context and its graphics context must be there, as neither is tested.
  const TGxRenderContext& render = *context.GetRenderContext();
  TGxGraphicsContext& view = *render.GraphicsContext();
  if (!view.IsFeatureEnabled(TGxGraphicsContext::DetectsInstancing) || !context.TestFlag(Realization::MayRetain))
    return;
  const auto* document = RSe::Service<IFxDocument>(render.Path().Root());
  if (!document || document->GetDocumentType() != IFxDocument::Assembly) return;
  // A body found to have few or many instances is not counted again while that flag stands. A
  // count of zero sets neither flag, so it is asked again next time. The third flag stops a second
  // count from starting while the first is under way.
  if (TestSceneFlag(c_hasManyInstances | c_hasFewInstances | c_isBeingCounted)) return;

  TGxInstancingDetectEvent question(this, TGxInstancingDetectEvent::CountInstances);
  {
    // The flag is held for this block only and is down again before the count is judged.
    const Opened counting([this] { SetSceneFlag(c_isBeingCounted, true); },
                          [this] { SetSceneFlag(c_isBeingCounted, false); });
    RSeNotifier::NotifyOf(question);
  }
  constexpr std::int32_t c_usuallyFew = 5;
  TGxInstancingStatistic* statistic = context.InstancingStatistic();
  // Without a statistic the limit is 5: a count of 6 is many, 5 is few, and 0 is neither.
  const bool isMany = question.GetCount() > (statistic ? statistic->Threshold() : c_usuallyFew);
  SetSceneFlag(c_hasManyInstances, isMany);
  SetSceneFlag(c_hasFewInstances, !isMany && question.GetCount() > 0);
  // Only many instances, and only with a statistic to record them, reach the view.
  if (!isMany || !statistic) return;
  statistic->InstancedNodeCount(question.GetCount(), this);
  view.GetPrimAttrCtx()->SetInstancingStatistic(statistic);
}
