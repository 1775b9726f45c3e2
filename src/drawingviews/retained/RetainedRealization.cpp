// Realizing a drawing view for a retained scene: as a whole, body by body, or within another view.

#include "annotations/sheet/ContextInterface.h"
#include "drawingviews/retained/DLxHLRRasterNode3D.h"
#include "drawingviews/retained/DLxSyncRetainedNodeContext.h"
#include "drawingviews/retained/ModelLighting.h"
#include "drawingviews/retained/RetainedView.h"
#include "drawingviews/targets/CModelToleranceScale.h"
#include "drawingviews/targets/TransparencyFilters.h"
#include "drawingviews/view/DLxHLRViewNodeExtra.h"
#include "drawingviews/view/EdgeLook.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "host/cachedgraphics/UFRxInstance.h"
#include "host/framework/documents/FWxLightingStyle.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/services/IFxDrawing.h"
#include "host/scene/nodes/TGxModelLighting.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/retained/TGxDrawingConditions.h"
#include "host/scene/retained/TGxSpatialDBBridge.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/utility/Held.h"
#include "modelnodes/part/PMxBodyNode.h"

#include <utility>

using Realization = TGxRealizationContext;
using Retained = TGxRetainedSceneNode;

// An index of 0 or more names a model body, and otherwise the reference index is used. If that is
// -1 as well, it becomes a huge unsigned number, fails the bounds test and gives null.
static DLxBodyDisplayList* BodyNamedBy(const Realization& context, const DLxHLRViewNode& view) {
  const bool isOfModel = context.GetIndex() >= 0;
  const DLxHLRViewNode::BodyLists& lists = isOfModel ? view.GetFaceList() : view.GetReferenceBodyList();
  const auto index = static_cast<std::size_t>(isOfModel ? context.GetIndex() : context.GetIndexRef());
  return index < lists.size() ? lists[index].GetTarget() : nullptr;
}

// --- One call --------------------------------------------------------------------------------------------------------

class DLxHLRViewNode::RetainedRealization {
 public:
  // Made for one call of RealizeRetained. The render context is dereferenced here, so the
  // realization must have one.
  RetainedRealization(DLxHLRViewNode& view, Realization& context)
      : m_view(view), m_context(context), m_render(*context.GetRenderContext()) {}

  void HandOverToBodyNode();
  void OfferBody();
  void CheckLighting();
  void DiscardImage();
  void Draw();

 private:
  void WholeView();
  bool UpdateRetainedNode(Retained& retained);
  void FollowCamera(Retained& retained);
  bool IsLabelShown();
  bool HandOverToRetainedNode(TGxSpatialDBBridge* bridge);
  void RealizeAsAnyNode(TGxSpatialDBBridge* updated);
  void SynchronizeBodies(Retained& retained);
  void AddBodiesAnew(Retained& retained);
  void NestedView();
  void MakeImage(bool nested);
  void OneBody();

  bool IsLeftToRetainedScene() const {
    return m_context.TestFlag(Realization::RetainedSceneStandsForView | Realization::NoCameraOnlyUpdate);
  }

  DLxHLRViewNode& m_view;
  Realization& m_context;
  TGxRenderContext& m_render;
};

// True means that the request was dealt with, even if there was nothing to do for it. False comes
// only from the default case, for a view that is not retaining, is not nested and is not asked for
// a single body. The caller must then realize it in another way.
bool DLxHLRViewNode::RealizeRetained(Realization& context) {
  RetainedRealization realization(*this, context);
  switch (context.GetRealizeAction()) {
    case Realization::KeepSharedNode:
      realization.HandOverToBodyNode();
      return true;
    case Realization::OfferSharedNode:
      realization.OfferBody();
      return true;
    case Realization::CheckLighting:
      realization.CheckLighting();
      return true;
    case Realization::DropCachedNode:
      realization.DiscardImage();
      return true;
    default:
      if (!IsRetaining() && !NamesBody(context) && !context.IsNestedViewNode()) return false;
      realization.Draw();
      return true;
  }
}

// The image object stays and merely loses its validity. The view's own flag is cleared along with
// it, so that the two do not disagree.
void DLxHLRViewNode::RetainedRealization::DiscardImage() {
  if (!m_view.m_cachedImage.GetTarget()) return;
  m_view.m_cachedImage->SetValid(false);
  m_view.UnsetViewFlag(ImageIsValid);
}

// --- Drawings that bodies share --------------------------------------------------------------------------------------

void DLxHLRViewNode::RetainedRealization::HandOverToBodyNode() {
  // Either a hash code or leave to share geometry is needed before the body is realized on its
  // own.
  if (!m_context.BodyHashCode() && !m_context.TestFlag(Realization::MayShareGeometry)) return;
  TGxSceneNode* body = m_context.CurrentBodyNode().GetTarget();
  if (body && body->NodeType() == Body && !body->IsCachedNode()) body->RealizeNode(&m_context);
}

// Realizes one body of the view so that its drawing can be shared. The record carries the request
// into GetPMxBodyNode and brings the source and hash code back.
void DLxHLRViewNode::RetainedRealization::OfferBody() {
  DLxBodyDisplayList* list = BodyNamedBy(m_context, m_view);
  if (!list) return;
  const bool sharesLevels = Realization::IsFeatureOn(Realization::SharedLevels);
  DLxBodyDisplayList::BodyRecord record{.m_bUseSpatialLOD = !sharesLevels, .m_bForNestedView = true};
  PMxBodyNode* body = list->GetPMxBodyNode(&record).GetTarget();
  if (!body) return;
  // Source and hash code are put into the context before the body is realized, so they are in
  // place while it runs.
  m_context.GetTessellationInfo().source = record.m_pSource;
  m_context.BodyHashCode(record.m_bodyHashCode);

  // The view's attributes are applied around the body only if levels are shared and the body has
  // no hash code. Both lambdas test the same constant, so attributes are popped exactly when they
  // were pushed.
  const bool needsLook = sharesLevels && !record.m_bodyHashCode;
  const Opened look(
      [&] {
        if (needsLook) list->ApplyAttributes(&m_render, body, true, false);
      },
      [&] {
        if (needsLook) m_render.PopAttributes();
      });
  body->RealizeNode(&m_context);
  // Set after the body has been realized, so this is the transform the context holds when the call
  // returns.
  m_context.DLBodyTransform(list->BodyTransform());
}

// --- Its lights ------------------------------------------------------------------------------------------------------

// The context holds the lighting that the picture was made under, and leaves with that of now.
void DLxHLRViewNode::RetainedRealization::CheckLighting() {
  // Leaves the context as it came, including its change bits.
  if (m_view.IsDeferredUpdateDocument()) return;
  // Must be read before the next line resets the bits, since the request arrives in the same field
  // that carries the answer.
  const bool onlyFills = m_context.LightingChanges() == Realization::Filled;
  m_context.LightingChanges(0);
  TGxModelLighting* known = m_context.ModelLighting();
  if (!known) return;

  const UFRxInstance* instance = c_pExtra->GetUFRxInstance(&m_view);
  FWxSceneDoc* model = instance ? m_view.GetModelDoc(instance->Rep()) : nullptr;
  FWxLightingStyle* style = m_view.GetModelLightingStyle(model);
  // The known lighting stays as it was, and the answer says that no style was found.
  if (!style) return m_context.LightingChanges(Realization::NotFound);

  TGxGraphicsContext* graphics = m_render.GraphicsContext();
  // Another style makes a shaded picture obsolete even if its values turn out equal. This also
  // holds for a request that only fills.
  if (style->GetId() != m_view.m_lightingStyleId && m_view.IsShaded(graphics)) DiscardImage();

  auto* options = RSe::Service<IFxDrawingOptions>(&m_view);
  const bool noSpecular = options && !options->QueryLightingOption();
  // A filling request starts from the known lighting, so whatever the setup does not write is
  // kept. A check starts from the defaults.
  TGxModelLighting now = onlyFills ? *known : TGxModelLighting();
  bool lightMoved = false;
  m_context.LightingResult(SetupModelLighting(style, now, graphics, noSpecular, model, lightMoved));
  // Compared before the new lighting replaces the known one, as afterwards there would be no
  // difference to find. A filling request gets its own mark back instead of a comparison.
  m_context.LightingChanges(onlyFills ? std::uint8_t{Realization::Filled} : LightingChanges(*known, now));
  if (!onlyFills && m_context.LightingChanges()) DiscardImage();
  *known = now;
}

// --- The whole view --------------------------------------------------------------------------------------------------

void DLxHLRViewNode::RetainedRealization::Draw() {
  // The branches below use the graphics context without testing it again.
  if (!m_render.GraphicsContext()) return;
  m_view.PopulateHLRRasterNode();
  const GCFlagSetter realizing(m_render.GraphicsContext(), TGxGraphicsContext::DrawingViewRealizes);
  const CurrentRealization current(&m_context);
  // Nesting is tested first, so a nested view that also names a body is still treated as nested.
  // The two guards above stay in force through whichever branch is taken.
  if (m_context.IsNestedViewNode()) NestedView();
  else if (NamesBody(m_context)) OneBody();
  else WholeView();
}

// Tries the cheapest way first: a retained node that still holds needs only its camera moved. Next
// the view may be handed over to a retained scene, and if that fails or is not allowed, it is
// realized like any other node.
void DLxHLRViewNode::RetainedRealization::WholeView() {
  const GRx2DRetainedLogicContextHolder retains2D(m_render.GraphicsContext()->GetDrawTarget(), true,
                                                  DisplayPreferences().GetUse2DRetained());
  m_view.PrepareRealizationContext();
  bool isBridgeDue = true;
  TGxSpatialDBBridge* bridge = m_context.GetSpatialDBBridge(isBridgeDue);

  // Remembered now because the steps below may create or drop the node. Bodies are synchronized at
  // the end only if there was a node at the start and there is one still.
  const bool wasRetained = m_view.RetainedNode();
  if (wasRetained && UpdateRetainedNode(*m_view.RetainedNode())) return;
  const bool isDead = c_pExtra->HasDeadBodies(&m_view);
  // Dead bodies, or a realization already left to the retained scene, also keep the view from
  // being handed over.
  const bool mayRetain = m_context.TestFlag(Realization::MayRetain) && !IsLeftToRetainedScene();
  if (mayRetain && !isDead && HandOverToRetainedNode(bridge)) return;

  const ForceRetainedRealization forced(&m_view, m_context.TestFlag(Realization::RetainedSceneStandsForView));
  const bool needsImage = !m_view.UseRetainedNode() && m_view.IsImageDue(m_render.GraphicsContext());
  // The bridge is told of an update only for a cached view, and then only if the bridge is due or
  // a picture is needed. Otherwise null selects the plain realization.
  RealizeAsAnyNode(m_view.IsCached() && (isBridgeDue || needsImage) ? bridge : nullptr);

  if (wasRetained && m_view.RetainedNode() && Realization::IsFeatureOn(Realization::RetainedSynchronisation) &&
      !m_context.TestFlag(Realization::NoCameraOnlyUpdate))
    SynchronizeBodies(*m_view.RetainedNode());
}

// True when that was all there was to do.
bool DLxHLRViewNode::RetainedRealization::UpdateRetainedNode(Retained& retained) {
  const TGxDrawingFlaggedCondition flagged;
  // A node flagged for update is realized before it is judged, so the tests below see its new
  // state.
  if (retained.NeedsUpdate(&flagged) && !IsLeftToRetainedScene()) m_view.InternalRealizeRetainedNode(&m_context);
  m_context.CurrentRetainedNode(&retained);

  const TGxDrawingSimpleCondition manner(&m_context);
  // The node must be enabled and valid, must not compute everything and must not need an update
  // for this manner of drawing. If one of these fails, WholeView carries on.
  const bool holds = m_view.EnabledRetainedNode() && !retained.TestFlag(Retained::ComputesAll) &&
                     retained.IsValid(nullptr) && !retained.NeedsUpdate(&manner) &&
                     !m_context.TestFlag(Realization::NoCameraOnlyUpdate);
  if (holds) FollowCamera(retained);
  else retained.SetFlag(Retained::KeepsImage, false);
  return holds;
}

// Moves the retained scene from the old view transform to the new one without realizing the
// bodies.
void DLxHLRViewNode::RetainedRealization::FollowCamera(Retained& retained) {
  TGxUpdateViewTransformParameter turn({}, m_view.m_viewCamera.GetViewingMatrix());
  // A transform that the node already has pending supplies both matrices. Only without one is the
  // camera synchronized here and the difference worked out.
  const bool isPending = retained.GetPendingViewTransform(turn.before, turn.now);
  if (!isPending) {
    c_pExtra->SynchronizeCameraSettings(&m_view);
    // Read after the synchronization, so the comparison is between the node's camera and the
    // updated camera of the view. A node without a camera counts as having a default matrix.
    turn = {retained.GetCamera() ? retained.GetCamera()->GetViewingMatrix() : OlGeMatrix3d(),
            m_view.m_viewCamera.GetViewingMatrix()};
  }
  m_view.SynchronizeCameraSettings(!isPending, false);
  if (IsLabelShown()) m_context.SetFlag(Realization::ViewLabelIsVisible, true);

  // No realization is current during the edit, so code that asks for one does not take this for
  // part of the realization in progress.
  const CurrentRealization over(nullptr);
  // Equal matrices with nothing pending need no edit.
  if (isPending || turn.before != turn.now) retained.DoImmediateEdit(Retained::ViewTransform, &turn);
}

// The label must exist, have content and be switched visible. An empty list does not count as
// shown.
bool DLxHLRViewNode::RetainedRealization::IsLabelShown() {
  const TGxDisplayList* own = m_view.GetDisplayList().GetTarget();
  if (!own) return false;
  const RSeRef<TGxDisplayList> label(own->FindItem(std::uint32_t(DLxViewEnums::LabelItem), TGxDisplayList::c_anyDepth));
  return label.GetTarget() && label->Size() > 0 && c_pExtra->IsViewLabelVisible(&m_view);
}

// True when the retained scene stands for the view from now on.
bool DLxHLRViewNode::RetainedRealization::HandOverToRetainedNode(TGxSpatialDBBridge* bridge) {
  DLxHLRRasterNode3D* child = m_view.m_rasterNode3D.GetTarget();
  if (!child) return false;
  if (c_pExtra->HasZones(m_view)) child->EnableRetainedNode(false);
  // The order matters: enabling is asked about only after the graphics have been created for the
  // bridge.
  if (!child->CreateRetainedGraphcis(bridge) || !child->EnableRetainedNode()) return false;

  // The node is realized first, because its validity decides whether it can stand for the view.
  // The same validity test also fills `nesting`, which is read further down.
  m_view.InternalRealizeRetainedNode(&m_context);
  const TGxDrawingNestedViewCheckingCondition nesting;
  Retained* retained = m_view.RetainedNode();
  if (!retained || !retained->IsValid(&nesting)) {
    // Takes back both the enabling and the flag, so WholeView can go on to realize the view like
    // any other node.
    child->EnableRetainedNode(false);
    m_context.SetFlag(Realization::RetainedSceneStandsForView, false);
    return false;
  }

  m_context.SetFlag(Realization::RetainedSceneServesNestedView, false);
  const FWxSceneDoc* document = SVxDocUtil::DocumentOf(&m_view);
  if (nesting.isFound && document && !document->GetFirstViewPosition()) {  // no window will make its picture
    // MakeImage links the retained node to whatever bridge node the context holds, so this must be
    // set before the call.
    m_context.CurrentSpatialDBBridgeNode(retained->LinkedSpatialDBBridgeNode());
    MakeImage(false);
  }
  // Raised after the picture is made. RetainedPainting reacts to this flag, for example by
  // filtering its target to one tile, and would do so for that picture too.
  m_context.SetFlag(Realization::RetainedSceneStandsForView, true);
  m_view.SynchronizeCameraSettings(false, false);
  return true;
}

// With a bridge, as an update of what that keeps of the view.
void DLxHLRViewNode::RetainedRealization::RealizeAsAnyNode(TGxSpatialDBBridge* updated) {
  // The qualified name calls the base class directly, without going through the view's own
  // override.
  if (!updated) return m_view.TGxSceneNode::RealizeNode(&m_context);
  m_context.CurrentRetainedNode(m_view.RetainedNode());
  // Opened around the realization, so that EndUpdate follows BeginUpdate when the method is left.
  const Opened update([&] { updated->BeginUpdate(&m_view); }, [&] { updated->EndUpdate(&m_view); });
  m_view.TGxSceneNode::RealizeNode(&m_context);
}

// Lets the node compare itself with the body lists of the view, and adds all bodies again if it
// does not end up with the same number.
void DLxHLRViewNode::RetainedRealization::SynchronizeBodies(Retained& retained) {
  const BodyLists &model = m_view.m_faceList, &reference = m_view.m_referenceBodyList;
  DLxSyncRetainedNodeContext bodies(&model, &reference, TGxSyncRetainedNodeContext::DuringRealization);
  // Filled before Synchronize, because the node can fetch this data from the context during that
  // call.
  c_pExtra->GetRepresentationData(&m_view, *bodies.GetExtraData());
  bodies.realization = &m_context;
  retained.Synchronize(&bodies);

  // With five model bodies in the view and four in the node, this is false. The comparison handles
  // mixed signs, so a count of -1 does not pass for a very large size.
  const bool holdsAll =
      std::cmp_equal(bodies.modelBodies, model.size()) && std::cmp_equal(bodies.referenceBodies, reference.size());
  // A view without any bodies, or one that is not cached, is left as it is.
  if (m_view.IsCached() && !(model.empty() && reference.empty()) && !holdsAll) AddBodiesAnew(retained);
}

void DLxHLRViewNode::RetainedRealization::AddBodiesAnew(Retained& retained) {
  // The bodies are cleared first, as adding them to those still held would leave duplicates.
  retained.Clear(Retained::ClearsBodies, 0);
  for (const BodyLists* lists : {&m_view.m_faceList, &m_view.m_referenceBodyList})
    for (const RSeRef<DLxBodyDisplayList>& list : *lists) {
      if (!list.GetTarget()) continue;
      DLxBodyDisplayList::BodyRecord record{.m_bForNestedView = true};
      // GetTessellation gets the record by address, so it must be called before the source is read
      // from it below.
      const RSeRef<TGxSceneNode> node = list->GetTessellation(&record);
      // The address of the list tells the node whether a body is a reference body. An equal list
      // at another address would not do.
      m_view.AddSceneNodeToNestedView(nullptr, node, list->BodyTransform(), lists == &m_view.m_referenceBodyList,
                                      record.m_pSource, nullptr, false);
    }
}

void DLxHLRViewNode::RetainedRealization::NestedView() {
  // The picture is made even if the nested view is to draw nothing, because the test for that
  // comes later.
  MakeImage(true);
  // MakeImage sets this action only when it has generated a picture, so a valid one that was left
  // alone causes no edit.
  const bool hasNewImage = m_context.GetRealizeAction() == Realization::ImageMadeFromRetained;
  if (hasNewImage && m_context.TestFlag(Realization::ImmediateEdit) && m_view.EnabledRetainedNode())
    m_view.EnabledRetainedNode()->DoImmediateEdit(Retained::NestedImage, nullptr);
  if (m_context.TestFlag(Realization::NestedViewDrawsNothing)) return;
  m_view.PrepareRealizationContext();
  m_view.Render(&m_render);
}

void DLxHLRViewNode::RetainedRealization::MakeImage(bool nested) {
  // Nothing is made unless the retained scene may render the picture, no bodies are dead, and the
  // view is either shaded or raster.
  if (!m_view.UseRetainedRenderForImageCache() || c_pExtra->HasDeadBodies(&m_view)) return;
  if (!c_pExtra->IsShaded(&m_view) && !m_view.IsRasterView()) return;
  // The status is recorded before the validity test, so a nested view gets it even if its picture
  // is still good.
  if (nested && m_context.CurrentSpatialDBBridgeNode())
    m_view.ChangeRetainedNodeStatus(DLxHLRRasterNode3D::RendersImage, true, true);
  if (m_view.IsCachedImageValid()) return;

  // Looks the node up on each call, so removing the link also works if the node went away while
  // the picture was being drawn.
  const auto link = [this](ISpatialDBBridgeNode* place) {
    if (m_view.RetainedNode()) m_view.RetainedNode()->LinkedSpatialDBBridgeNode(place);
  };
  // DrawRetained takes a linked node as placed and skips its validity test. The link must
  // therefore last through the generation of the picture and be gone afterwards.
  const Opened linked([&] { link(m_context.CurrentSpatialDBBridgeNode()); }, [&] { link(nullptr); });
  m_view.GenerateImageCache(&m_render, m_render.GraphicsContext()->GetPrimAttrCtx(),
                            m_view.GetPersistentShadedModelBBox());
  m_context.SetRealizeAction(Realization::ImageMadeFromRetained);
}

// Copies the view's state into the current realization, and does nothing if there is none. Draw
// makes the context current before the branches that call this.
void DLxHLRViewNode::PrepareRealizationContext() {
  if (!GetRealizationContext()) return;
  Realization& context = *GetRealizationContext();
  const DLxViewEnums::EViewReferenceDataState references = GetReferenceDataState();
  // IsShaded has to cope with a null graphics context, which is passed if the realization has no
  // render context.
  const bool isShaded = IsShaded(context.GetRenderContext() ? context.GetRenderContext()->GraphicsContext() : nullptr);

  context.IsDoReferenceNode(HasReferenceData() && references != DLxViewEnums::ReferenceDataNotShown);
  context.IsRefUnRefSeparate(IsRefAndNonRefTreatmentSeparate());
  context.IsRefLineStyle(references == DLxViewEnums::ReferenceDataInOwnStyle ||
                         references == DLxViewEnums::RetainedReferenceDataInOwnStyle);
  context.IsShadedView(isShaded);
  context.IsTransient(IsRasterView());
  context.IsHLR(GetViewStyle() == DLxViewEnums::eHiddenLineRemoved);
  context.HLRViewScale(m_cachedScale);
  context.IsRefBodyShaded(IsRefBodyShaded());

  const EdgeLook hidden(GetHiddenEdgeStyle()), visible(GetVisibleEdgeStyle()), reference(GetReferenceBodyEdgeStyle());
  context.DrawingHiddenLineColor(hidden.color);
  context.DrawingHiddenLineLS(hidden.style);
  context.IsHiddenLineVisible(hidden.isShown);
  context.DrawingVisibleLineColor(visible.color);
  context.DrawingVisibleLineLS(visible.style);
  context.IsVisibleLineVisible(visible.isShown);
  context.DrawingRefLineColor(reference.color);
  context.DrawingRefLineLS(reference.style);
  context.IsRefLineVisible(reference.isShown);

  // Cleared first because the loop appends, and flags from an earlier call would shift the new
  // ones.
  context.ClearOcclusionFlag();
  for (const RSeRef<DLxBodyDisplayList>& list : m_faceList) {
    const std::uint32_t flags = list.GetTarget() ? list->GetFlags() : 0;
    // Every entry appends one flag, even one without a target, so positions match the face list.
    // In a shaded view, a body that occludes, a missing one, and one that occludes only unless
    // shaded give true, false, false. Unshaded, the last is true.
    context.AppendOcclusionFlag(flags & DLxBodyDisplayList::Occludes &&
                                !(flags & DLxBodyDisplayList::OnlyUnlessShaded && isShaded));
  }
}

// --- One body --------------------------------------------------------------------------------------------------------

void DLxHLRViewNode::RetainedRealization::OneBody() {
  TGxGraphicsContext& graphics = *m_render.GraphicsContext();
  GRxDrawTarget& target = *graphics.GetDrawTarget();
  const bool isRaster = m_view.IsRasterView();
  // Set here because this path does not go through PrepareRealizationContext.
  m_context.IsTransient(isRaster);

  TGxRasterViewLogicContext raster;
  TGxPreciseViewLogicContext precise;
  // Both contexts are constructed but only one is applied. The cast gives the two branches a
  // common type, so a reference is chosen and nothing is copied.
  const AppliedLogicalContext subject(&target, isRaster ? static_cast<GRxLogicalContext&>(raster) : precise);
  const CModelToleranceScale tolerance(&graphics, m_view.m_cachedScale);
  const GCRenderStyleSetter recording(&graphics, TGxRenderStyle::RecordingList);
  // The guards are undone in reverse order, so the content is closed while the style, tolerance
  // and logical context still apply.
  const ContextCodeBracket content(target, GRxOpensContent, GRxClosesContent);

  // A zone index of -1 means no zone and turns clipping off. The body is drawn even if the target
  // does not accept shaded drawing, since `drawAnyway` is true.
  m_view.DoRealizeNode(&m_context, &m_render, graphics.GetPrimAttrCtx(), true, OlGeMatrix3d::kIdentity,
                       m_context.GetZoneIndex() != -1, true);
  // Both values are written again after the body, so whatever its drawing left in them does not
  // stay in the context.
  m_context.IsLODNode(false);
  m_context.HLRViewScale(m_view.m_cachedScale);
}

void DLxHLRViewNode::DoRealizeNode(TGxRealizationContext* context, TGxRenderContext* render, TGxPrimAttrCtx* attributes,
                                   bool drawAnyway, const OlGeMatrix3d& transform, bool clip, bool doIt) {
  TGxGraphicsContext* graphics = render ? render->GraphicsContext() : nullptr;
  // The realization that is current wins, and the argument is used only if there is none.
  Realization* current = GetRealizationContext() ? GetRealizationContext() : context;
  if (!doIt || !graphics || !current) return;
  GRxDrawTarget& target = *graphics->GetDrawTarget();
  if (!target.DrawShadedOK() && !drawAnyway) return;

  const CurrentRealization realizing(current);
  const GCRenderStyleSetter shaded(graphics, TGxRenderStyle::Shaded);
  // Pushed before the matrix, clipping and depth range are changed, so the caller's values return
  // when the method ends.
  const GRxPushedState state(&target, GRxState::DepthRange | GRxState::Clipping | GRxState::ModelingMatrix);
  target.SetModelingMatrix(transform * target.GetModelingMatrix());
  target.EnableClipping(clip);
  target.SetDepthRange(c_nearestOfBodies, 1);
  const GCRenderStyleSetter opaque(graphics, TGxRenderStyle::TransparentContent, false);
  const StackedFilter<TGxOpaqueSurfaceDrawtarget> filter(graphics->GetDrawTargetStack());

  // Null if the context names no body of this view. The state still runs from BodyMayRealize to
  // BodyDone, but nothing is drawn.
  DLxBodyDisplayList* list = BodyNamedBy(*current, *this);
  current->NodeVisibilityID(GetBodyDisplayListVisibilityID(list));
  // The second lambda runs as the method is left, so BodyDone is set after the list has been
  // drawn.
  const Opened due([&] { current->SetState(Realization::BodyMayRealize); },
                   [&] { current->SetState(Realization::BodyDone); });
  if (list) list->Draw(graphics, attributes);
}
