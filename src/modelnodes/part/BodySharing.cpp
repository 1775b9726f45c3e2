/*
 * Answers the two actions by which a drawing is shared. On an offer, a cached drawing or null
 * becomes the context's current spatial LOD node; on a keep, that node goes into the cache at the
 * source mesh. The cache has a plain slot and, beside it, drawings filed by draw attribute. Which
 * of them applies is told by two context flags, one of which UsingBuildinPartDrawAttr sets, so the
 * look has to be tested before SharesLook is asked. Colouring an occurrence and counting instances
 * work on the same context, but apart from this exchange.
 */
#include "modelnodes/part/BodySharing.h"

#include "bodydl/caps/BLxSourceMeshMap.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/attributes/WorkFeatureAttributes.h"
#include "host/framework/IFxDocument.h"
#include "host/graphics/values/ISpatialLODNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneEvents.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxInstancingStatistic.h"
#include "modelnodes/part/BodyLook.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxCompiledBodyAttribute.h"
#include "modelnodes/part/PMxPartNode.h"

using Realization = TGxRealizationContext;

namespace {

// Means something only after UsingBuildinPartDrawAttr has judged the current look, since that call
// lowers and raises the second flag.
bool SharesLook(const Realization& context) {
  return context.TestFlag(Realization::SharesPerDrawAttribute) &&
         context.TestFlag(Realization::DrawAttributeNodeChosen);
}

// The drawing that all occurrences share, unless it is no longer of use.
ISpatialLODNode* SharedDrawing(PMxBodyNode& node) {
  BLxSourceMeshMap* cache = node.GetBodyDL()->GetBuilder()->GetCachedSourceMesh();
  ISpatialLODNode* shared = cache ? cache->GetCachedQVRNode() : nullptr;
  if (!shared || !shared->IsStale()) return shared;
  // KeepDrawing fills an empty slot only, so a stale drawing left here would keep its successor
  // out.
  cache->ClearCachedQVRNode();
  return nullptr;
}

void KeepDrawing(PMxBodyNode& node, const Realization& context) {
  BLxSourceMeshMap& cache = node.GetBodyDL()->GetBuilder()->CachedSourceMesh();
  // The first drawing stays: an occurrence that made one of its own later does not replace it.
  if (!cache.GetCachedQVRNode()) cache.SetCachedQVRNode(context.CurrentSpatialLODNode());
}

// Dashed lines are made for one view.
bool HasOwnLines(const TGxGraphicsContext& view) {
  const bool hasLines = view.IsRenderStyleOn(TGxRenderStyle::Edges | TGxRenderStyle::HiddenLines);
  return hasLines && (view.IsRenderStyleOn(TGxRenderStyle::AlwaysSetsLineStyle) || HasDashedHiddenLines(view));
}

// Whether this occurrence looks as others do.
bool AllowGeometrySharing(PMxBodyNode& node, Realization& context) {
  TGxRenderContext* render = context.GetRenderContext();
  const TGxBodyDLBuilder& builder = *node.GetBodyDL()->GetBuilder();
  const bool hasNothing = !builder.HasCachedPatternQVRNode() && !builder.HasCachedQVRNode();
  // With sharing per draw attribute and nothing cached of either kind, the answer is no before any
  // attributes are compiled.
  if (!render || (context.TestFlag(Realization::SharesPerDrawAttribute) && hasNothing)) return false;
  if (node.IsConstructionSurface() || node.IsWireWeld()) return false;

  const SmartPtr<PMxCompiledBodyAttribute> inputs = PMxCompiledBodyAttribute::Of(node, *render);
  if (!inputs->GetDrawAttr() || !inputs->IsActivePart()) return false;
  if (inputs->GetTransparencyAttr() || inputs->GetAnalysisStyleAttr()) return false;
  // More than a test: for a look that is specific to the document, this already puts the matching
  // cached drawing into the context.
  if (!UsingBuildinPartDrawAttr(node, context, inputs->GetDrawAttr())) return false;
  const bool isCut = inputs->IsCapped() && !context.TestFlag(Realization::NoCapping);
  const TGxGraphicsContext* view = render->GraphicsContext();
  if (!isCut && !(view && HasOwnLines(*view))) return true;
  // The look test above may have left a drawing in the context. A cut or view-dependent body must
  // not get it, and the modeling offer returns at once on false without clearing it.
  context.CurrentSpatialLODNode(nullptr);
  return false;
}

}  // namespace

bool ShareGeometryForDrawing(PMxBodyNode& node, Realization& context) {
  if (!context.TestFlag(Realization::SharingOn)) return false;
  switch (context.GetRealizeAction()) {
    case Realization::OfferSharedNode: {
      // A body with a hash code is offered null here, and the action still counts as dealt with.
      const bool isOffered = !context.BodyHashCode() && AllowGeometrySharing(node, context);
      context.CurrentSpatialLODNode(isOffered ? SharedDrawing(node) : nullptr);
      return true;
    }
    case Realization::KeepSharedNode:
      // Without a hash code, keeping needs the SharedLevels feature and no current root rep;
      // otherwise the action is left to the caller.
      if (!context.BodyHashCode() &&
          (context.CurrentUFRxRootRep() || !Realization::IsFeatureOn(Realization::SharedLevels)))
        return false;
      // The answer is true even if the flag is off and nothing has been stored.
      if (context.TestFlag(Realization::MayShareGeometry)) KeepDrawing(node, context);
      return true;
    default:
      return false;
  }
}

bool ShareGeometryForModeling(PMxBodyNode& node, Realization& context) {
  switch (context.GetRealizeAction()) {
    case Realization::OfferSharedNode:
      // Unlike the offer for drawing, this leaves the context's current node as it is.
      if (context.BodyHashCode()) return true;
      // Has to come before the test, which can return early without touching the node and would
      // let an older one stand.
      context.CurrentSpatialLODNode(nullptr);
      if (!AllowGeometrySharing(node, context)) return true;
      // If the look has chosen its own drawing, that one is already in the context, and the plain
      // slot would overwrite it.
      if (!SharesLook(context)) context.CurrentSpatialLODNode(SharedDrawing(node));
      if (context.TestFlag(Realization::SharesPerDrawAttribute))
        context.PostRealizeAction(context.CurrentSpatialLODNode() ? 2 : 0);
      return true;
    case Realization::KeepSharedNode:
      if (!Realization::IsFeatureOn(Realization::SharedLevels) || !context.TestFlag(Realization::MayShareGeometry))
        return true;
      // Filed under the draw attribute in force, the same key by which UsingBuildinPartDrawAttr
      // looks it up at an offer.
      if (SharesLook(context))
        node.GetBodyDL()->GetBuilder()->CachedSourceMesh().SetCachedPatternQVRNode(
            PMxCompiledBodyAttribute::Of(node, *context.GetRenderContext())->GetDrawAttr(),
            context.CurrentSpatialLODNode());
      else KeepDrawing(node, context);
      return true;
    default:
      return false;
  }
}

bool UsingBuildinPartDrawAttr(PMxBodyNode& node, Realization& context, PMxPartDrawAttr* look) {
  // Lowered first, so that no early return below leaves the answer for an earlier look standing.
  context.SetFlag(Realization::DrawAttributeNodeChosen, false);
  if (context.GetRenderContext()->GetStatistics()->flags & TGxRenderStatistics::DrawAttributeIsParts) return true;
  if (!look) return false;
  // Compared by identity, not by value: the look must be the very attribute found on the body or
  // on its part. An equal copy elsewhere does not count.
  if (!look->IsDocSpecific()) {
    const PMxPartNode* part = node.GetPartNode().GetTarget();
    return FindAttr<PMxPartDrawAttr>(node).get() == look || (part && FindAttr<PMxPartDrawAttr>(*part).get() == look);
  }
  if (!context.TestFlag(Realization::SharesPerDrawAttribute)) return false;

  BLxSourceMeshMap& cache = node.GetBodyDL()->GetBuilder()->CachedSourceMesh();
  bool isKnown = false;
  ISpatialLODNode* shared = cache.GetCachedPatternQVRNode(look, isKnown);
  // Dropping a stale drawing does not change isKnown. The answer can thus be true with a null
  // node, for which the modeling offer posts 0 instead of 2.
  if (shared && shared->IsStale()) {
    cache.ClearPatternQVRNode();
    shared = nullptr;
  }
  context.CurrentSpatialLODNode(shared);
  context.SetFlag(Realization::DrawAttributeNodeChosen, true);
  return isKnown;
}

// --- Colours ---------------------------------------------------------------------------------------------------------

void SetColorOfSharedGeometry(PMxBodyNode& node, Realization& context) {
  // The cases below run from weak to strong, each overwriting what earlier ones set: material,
  // work plane, wire frame, weld, and last the transparency attribute, which changes the opacity
  // alone.
  enum EOperation { TheseColors = 0, AsTheMaterialHasThem = 1 };
  const SmartPtr<PMxCompiledBodyAttribute> inputs = PMxCompiledBodyAttribute::Of(node, *context.GetRenderContext());
  GRxChangeData& changes = context.GraphicsChangeData();
  changes.ColorOverrideOp = AsTheMaterialHasThem;
  GRxColor color{0, 0, 0, 0};
  float opacity = 1;

  const PMxPartDrawAttr* look = inputs->GetDrawAttr();
  const RSeRef<FWxRenderingStyle> style = look ? look->GetPartMaterial() : nullptr;
  if (style.HasTarget()) {
    color = style->GetRenderAttributes().GetColor();
    opacity = style->GetRenderAttributes().GetTransparency();
  }
  if (node.IsConstructionSurface() && !node.IsShrinkWrap() && !node.IsQ2V()) {
    const KWxWorkPlaneAttribute* workPlane = inputs->GetWorkPlaneAttr();
    const FWxColorScheme& scheme = *FWxColorSchemePreferences::GetColorSchemePreferences()->GetCurrentScheme();
    const bool hasOwn = workPlane && !workPlane->UseColorScheme();
    // Without a material of its own, the plane takes its colour from the scheme's edge colour, but
    // its opacity from the scheme's plane colour.
    color = hasOwn ? workPlane->GetPlaneMaterial().GetColor() : scheme.GetWorkPlaneEdgeColor();
    opacity = hasOwn ? workPlane->GetPlaneMaterial().GetTransparency() : scheme.GetWorkPlaneColor().alpha;
    changes.ColorOverrideOp = TheseColors;
  }
  if (inputs->IsWireFrame()) {
    // Takes back the work plane's colour and operation, while the opacity found so far stays.
    color = style.HasTarget() ? style->GetRenderAttributes().GetColor() : GRxColor(1, 1, 1, 1);
    changes.ColorOverrideOp = AsTheMaterialHasThem;
  }
  if (node.IsWireWeld()) {
    color = BodyLook::c_weldColor;
    changes.ColorOverrideOp = TheseColors;
  }
  if (inputs->GetTransparencyAttr()) opacity = inputs->GetTransparencyAttr()->GetTransparency();
  // Whatever alpha the chosen colour brought along is replaced here.
  color.alpha = BodyLook::Rounded(opacity);
  changes.colors.SetColor(color);
}

// --- Identical instances ---------------------------------------------------------------------------------------------

void DetectInstancing(PMxBodyNode& node, Realization& context) {
  const TGxRenderContext& render = *context.GetRenderContext();
  const auto* document = RSe::Find<IFxDocument>(RSe::InterfaceSet(render.Path().Root()), UTxGuidForIFxDocument);
  const bool isInAssembly = document && document->GetDocumentType() == IFxDocument::Assembly;
  const bool isWanted = render.GraphicsContext()->IsFeatureEnabled(TGxGraphicsContext::DetectsInstancing);
  if (!isWanted || !isInAssembly || !context.TestFlag(Realization::MayRetain)) return;
  if (node.Instances() != PMxBodyNode::NotCounted) return;  // whoever counts may have the node drawn

  // Set before the question goes out: if a listener has this body drawn, the check above ends the
  // nested call instead of asking again.
  node.Instances(PMxBodyNode::BeingCounted);
  TGxInstancingDetectEvent question(&node, TGxInstancingDetectEvent::CountInstances);
  RSeNotifier::NotifyOf(question);
  TGxInstancingStatistic* statistic = context.InstancingStatistic();
  // The threshold itself still counts as few: with the default of 5, a count of 5 gives Few and 6
  // gives Many. Zero returns the node to NotCounted, so a later realization asks again.
  const std::int32_t count = question.GetCount(), few = statistic ? statistic->Threshold() : 5;
  node.Instances(count <= 0 ? PMxBodyNode::NotCounted : count <= few ? PMxBodyNode::Few : PMxBodyNode::Many);
  if (count > few && statistic) statistic->InstancedNodeCount(count, &node);
}
