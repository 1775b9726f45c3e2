// The bodies of a drawing view in its retained scene.

#include "drawingviews/view/DLxBodyDisplayList.h"
#include "drawingviews/view/DLxHLRViewNode.h"
#include "host/graphics/values/ISpatialLODNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"
#include "host/utility/Held.h"
#include "modelnodes/part/PMxBodyNode.h"

using Realization = TGxRealizationContext;

// --- Drawn one by one ------------------------------------------------------------------------------------------------

void DLxBodyDisplayList::DrawRetained(TGxGraphicsContext& graphics) {
  Realization& realization = *DLxHLRViewNode::GetRealizationContext();
  // Bodies are drawn here only in the state that lets them be realized. In any other state, or
  // without a live body, the call leaves no trace.
  if (realization.GetState() != Realization::BodyMayRealize || !HasLiveBody()) return;
  const bool usesLevels =
      realization.CurrentSpatialLODNode() && Realization::IsFeatureOn(Realization::RetainedSynchronisation);
  // The record goes into GetTessellation as a request and comes back with the source body and hash
  // that RealizeBody reads.
  BodyRecord record{.m_bUseSpatialLOD = usesLevels && !Realization::IsFeatureOn(Realization::SharedLevels)};
  TGxSceneNode* node = GetTessellation(&record).GetTarget();
  if (!node) return;
  DrawNode(graphics, *node, usesLevels,
           [&](TGxRenderContext& render) { RealizeBody(*node, record, render, realization); });
}

void DLxBodyDisplayList::RealizeBody(TGxSceneNode& node, const BodyRecord& record, TGxRenderContext& render,
                                     Realization& realization) {
  // The node is realized with the render context that DrawNode supplies, not with the one the
  // realization had before.
  const Held here(realization.GetRenderContext(), &render,
                  [&](TGxRenderContext* context) { realization.SetRenderContext(context); });
  // The hash has to be in place before RealizeNode, which works with the state of the realization
  // as it finds it.
  if (realization.CurrentSpatialLODNode() && record.m_pSource) realization.BodyHashCode(record.m_bodyHashCode);
  node.RealizeNode(&realization);
  // Without a source body there is nothing to name in the tessellation info, and sharing is
  // switched off for the realization.
  if (!record.m_pSource) return realization.SetFlag(Realization::MayShareGeometry, false);

  realization.GetTessellationInfo() = {true, record.m_pSource};
  if (realization.GetIndex() == -1 && realization.GetIndexRef() >= 0) {  // reference bodies share nothing
    realization.BodyHashCode(0);
    realization.SetFlag(Realization::MayShareGeometry, false);
  }
}

// --- Entered in it ---------------------------------------------------------------------------------------------------

bool DLxBodyDisplayList::RegisterWithNestedView(TGxSceneContext* context) {
  if (!HasLiveBody()) return false;
  BodyRecord record{.m_bUseSpatialLOD = Realization::IsFeatureOn(Realization::RetainedSynchronisation) &&
                                        !Realization::IsFeatureOn(Realization::SharedLevels),
                    .m_bForNestedView = true};
  // True means that the body has a node, not that the view took it in: AddToNestedView returns the
  // node even where there is no view to enter it in. The bounds are renewed only when there is a
  // node.
  TGxSceneNode* node = AddToNestedView(context ? context->GraphicsContext() : nullptr, &record, true).GetTarget();
  if (node) m_bounds = node->BoundingBox(context);
  return node;
}

// Gets the body's node and, if asked to, enters it in the nested scene of the view. The lambda
// fixes what is the same for each entry: transform, reference mark and source body. Callers may
// pass a null record, which then counts as no source and a hash of 0.
RSeRef<TGxSceneNode> DLxBodyDisplayList::AddToNestedView(TGxGraphicsContext* graphics, BodyRecord* record, bool add) {
  const RSeRef<TGxSceneNode> node = GetTessellation(record);
  DLxHLRViewNode* view = GetHLRViewNode().GetTarget();
  if (!node.GetTarget() || !add || !view) return node;
  const bool isReference = GetKind() == DLxViewEnums::ReferenceBody;
  const auto enter = [&](TGxSpatialDBBridge* bridge, RSeRef<TGxSceneNode> cached, ISpatialLODNode* drawing) {
    return view->AddSceneNodeToNestedView(bridge, cached, BodyTransform(), isReference,
                                          record ? record->m_pSource : nullptr, drawing, false);
  };

  // A plain node is not handed over itself. The view gets the body's transform and source, and a
  // shared drawing if there is one.
  if (!node->IsCachedNode()) {
    // Reference bodies share nothing, and other kinds of node than PMxBodyNode are not asked for a
    // shared drawing.
    const bool mayShare = !isReference && Realization::IsFeatureOn(Realization::RetainedSynchronisation) &&
                          node->GetMeta() == RSeMeta<PMxBodyNode>::Get();
    enter(nullptr, {},
          mayShare ? SharedDrawingOf(*node.GetTarget(), graphics, record ? record->m_bodyHashCode : 0) : nullptr);
    return node;
  }
  const auto* cached = RSe::Cast<TGxCachedGraphicsSceneNode>(node.GetTarget());
  if (!cached || enter(view->GetSpatialDBBridge(), node, nullptr)) return node;
  enter(nullptr, {}, nullptr);
  return cached->GetFullGfxNode();
}

// What the body has drawn already for another view, if anything. Without a hash it is told apart by its look.
ISpatialLODNode* DLxBodyDisplayList::SharedDrawingOf(TGxSceneNode& node, TGxGraphicsContext* graphics,
                                                     std::uint32_t hash) {
  // A realization of its own is run over the node just to see which spatial node it ends up with,
  // so the state of the caller's realization is not touched. Action, sharing flag and hash must
  // all be set before RealizeNode.
  TGxRenderContext render(graphics);
  Realization realization(nullptr);
  if (!hash && Realization::IsFeatureOn(Realization::SharedLevels)) {
    ApplyAttributes(&render, &node, true, false);
    realization.SetRenderContext(&render);
  }
  realization.SetRealizeAction(Realization::OfferSharedNode);
  realization.SetFlag(Realization::SharingOn, true);
  realization.BodyHashCode(hash);
  node.RealizeNode(&realization);

  ISpatialLODNode* drawing = realization.CurrentSpatialLODNode();
  // The drawing may come from another view, so it is given the visibility id that this body has in
  // this one.
  if (drawing && m_view.GetTarget()) drawing->SetVisibilityId(m_view->GetBodyDisplayListVisibilityID(this));
  return drawing;
}
