// A drawing view and the node that keeps its bodies in the graphics system.

#include "annotations/sheet/DLxDisplayListUtils.h"
#include "annotations/sheet/DLxTextStyleManager.h"
#include "drawingviews/retained/DLxHLRRasterNode3D.h"
#include "drawingviews/retained/DLxSyncRetainedNodeContext.h"
#include "drawingviews/retained/RetainedView.h"
#include "drawingviews/view/DLxHLRViewNodeExtra.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/nodes/TGxCompiledSceneNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"
#include "host/scene/retained/TGxDrawingConditions.h"
#include "host/scene/retained/TGxRenderDataUtil.h"
#include "host/scene/retained/TGxSpatialDBBridge.h"
#include "host/scene/view/TGxSVxClientContext.h"
#include "host/scene/walk/TGxOccurrenceTree.h"
#include "host/utility/UTxUtil.h"

#include <algorithm>
#include <utility>

using Child3D = DLxHLRRasterNode3D;
using Retained = TGxRetainedSceneNode;

// All retaining depends on this hook: where none is set, there is nothing that could make a
// retained node.
bool DLxHLRViewNode::IsRetaining() { return TGxCompiledSceneNode::s_makeRetainedNode != nullptr; }

// --- The 3D child ----------------------------------------------------------------------------------------------------

void DLxHLRViewNode::InitializeRasterNode3D() {
  m_rasterNode3D.Reset(RSe::New<Child3D>(RSe::Unsaved(this), RSeRef<DLxHLRViewNode>(this)));
}

void DLxHLRViewNode::ClearRasterNode3D() {
  if (m_rasterNode3D.GetTarget()) m_rasterNode3D->RemoveAllNodes();
}

void DLxHLRViewNode::PopulateHLRRasterNode3D() {
  // A child that SetModelRoot has made valid is not loaded again. RemoveAllNodes makes it invalid
  // and so opens the way for another load.
  if (m_rasterNode3D.GetTarget() && !m_rasterNode3D->IsValid() && IsCached()) LoadCachedGraphics();
}

RSeRef<TGxGroupNode> DLxHLRViewNode::GetModelRoot() {
  return m_rasterNode3D.GetTarget() ? m_rasterNode3D->GetModelRoot() : nullptr;
}

RSeRef<TGxGroupNode> DLxHLRViewNode::InitializeModelRoot() {
  return m_rasterNode3D.GetTarget() ? m_rasterNode3D->InitializeModelRoot() : nullptr;
}

void DLxHLRViewNode::SetModelRoot(RSeRef<TGxGroupNode> root) {
  if (m_rasterNode3D.GetTarget()) m_rasterNode3D->SetModelRoot(root);
  // The flag follows the root that was passed, not the one that the child kept, and it is set even
  // without a child. SynchronizeRetainedBodies relies on it.
  if (root.HasTarget()) SetViewFlag(HasContent);
  else UnsetViewFlag(HasContent);
}

void DLxHLRViewNode::PopulateTesselations() {
  CreateRetainedGraphics(false);
  c_pExtra->PopulateTesselations(this);
  // Set last, so that the next realization that checks access goes ahead without first testing
  // whether the node is stale.
  if (m_rasterNode3D.GetTarget()) m_rasterNode3D->SetAccessFlag(DLxHLRRasterNode3D::NeedsNoTest, true);
}

// The weakest of three getters: it asks only that the node exists. EnabledRetainedNode also wants
// retaining to be enabled, and LinkedRetainedNode wants a link to a bridge on top. Choose by what
// the caller is about to do, since a disabled node can still be cleared or asked for its state.
TGxRetainedSceneNode* DLxHLRViewNode::RetainedNode() const {
  return m_rasterNode3D.GetTarget() ? m_rasterNode3D->GetRetainedSceneNode() : nullptr;
}

TGxRetainedSceneNode* DLxHLRViewNode::EnabledRetainedNode() const {
  return m_rasterNode3D.GetTarget() ? m_rasterNode3D->GetRetainedSceneNodeWithSpatialNode() : nullptr;
}

TGxRetainedSceneNode* DLxHLRViewNode::LinkedRetainedNode() const {
  Retained* retained = EnabledRetainedNode();
  return retained && retained->LinkedSpatialDBBridgeNode() ? retained : nullptr;
}

// --- Making and filling it -------------------------------------------------------------------------------------------

static TGxSpatialDBBridge* BridgeOfCompiledScene(FWxSceneDoc* document) {
  if (!document) return nullptr;
  TGxSVxClientContext* client = TGxSVxClientContext::Get();
  // Without a client context the tree is still asked for, just with no graphics context.
  const RSeRef<TGxOccurrenceTree> tree = TGxRenderDataUtil::GetOccurrenceTree(
      client ? client->GetGraphicsContext(document) : nullptr, document->SceneRoot(), true, true);
  return tree.GetTarget() ? tree->GetSpatialDBBridge() : nullptr;
}

bool DLxHLRViewNode::CreateRetainedGraphics(bool force) {
  if (!m_rasterNode3D.GetTarget()) return false;
  TGxSpatialDBBridge* bridge = GetSpatialDBBridge();
  // The view's own bridge comes first. The way through the document's compiled scene is the
  // fallback, which a server takes only when forced. If both give nothing, the child is called
  // with a null bridge.
  if (!bridge && (force || !UTxUtil::IsServer())) bridge = BridgeOfCompiledScene(SVxDocUtil::DocumentOf(this));
  return m_rasterNode3D->CreateRetainedGraphcis(bridge);
}

bool DLxHLRViewNode::RealizeRetainedGraphics(TGxRenderContext* context) {
  if (!m_rasterNode3D.GetTarget()) return false;
  // Looks the node up at each call, as realization may change what there is. The result is
  // therefore the state after the attempt, not the outcome of the attempt itself.
  const auto isValid = [&] { return RetainedNode() && RetainedNode()->IsValid(nullptr); };
  if (isValid()) return true;
  TGxRealizationContext realization(context);
  InternalRealizeRetainedNode(&realization);
  return isValid();
}

void DLxHLRViewNode::InternalRealizeRetainedNode(TGxRealizationContext* context) {
  TGxRenderContext* render = context ? context->GetRenderContext() : nullptr;
  // The fonts, the compiled source and the target all come from the render context, so nothing can
  // be realized without one.
  if (!render) return;
  const SmartPtr<DLxTextStyleMgrAttribute> fonts = FindAttr<DLxTextStyleMgrAttribute>(render);
  context->CurrentRetainedNode(RetainedNode());
  // A cached view whose numbers of bodies no longer agree with the node is refilled before it is
  // realized; otherwise the old bodies would be realized. An empty box means that there is no
  // shaded model to refill from.
  if (!IsEmptyBBox(m_persistentShadedModelBBox) && IsCached() && !MatchRetainedNode(m_faceList, m_referenceBodyList))
    RefillRetainedNode();
  RealizeRetainedNode(fonts ? fonts->GetDrawing() : nullptr, true, false, render->CompiledSceneNode(), context);
}

void DLxHLRViewNode::RefillRetainedNode() {
  // Bodies are only ever added below, so without clearing them first they would be in the node
  // twice. This kind of clearing leaves the remembered camera alone.
  ClearRetainedNode(Retained::ClearsBodies, 0);
  TGxSceneContext context(nullptr);
  for (const BodyLists* lists : {&m_faceList, &m_referenceBodyList})
    for (const RSeRef<DLxBodyDisplayList>& list : *lists)
      if (list.GetTarget()) list->RegisterWithNestedView(&context);
  // Comes after the bodies, because turning the node ready can send it the view's representation.
  RetainedNodeReady(true);
}

void DLxHLRViewNode::RealizeRetainedNode(RSeRef<DLxDrawing> drawing, bool checkAccess, bool force,
                                         TGxCompiledSceneNode* source, TGxRealizationContext* context) {
  Retained* retained = LinkedRetainedNode();
  // Returning here leaves NeedsNoTest set, so the skipped realization is made up for at a later
  // call.
  if (!retained || retained->TestFlag(Retained::ComputesAll)) return;
  const auto isStale = [&] {
    const TGxDrawingSimpleCondition manner(c_pExtra->IsShaded(this), IsRasterView(),
                                           GetViewStyle() == DLxViewEnums::eHiddenLineRemoved);
    // An invalid node is always stale. A valid one is asked about the present manner of drawing,
    // except while SkipsUpdateTest is on, which InvalidateRetainedNode sets for hidden views.
    return !retained->IsValid(nullptr) ||
           (!retained->TestFlag(Retained::SkipsUpdateTest) && retained->NeedsUpdate(&manner));
  };
  // The flag stands in for the test: with checkAccess on, it leads straight to realization and
  // isStale is not even asked.
  if ((checkAccess && m_rasterNode3D->IsAccessFlagOn(Child3D::NeedsNoTest)) || isStale())
    m_rasterNode3D->RealizeRetainedGraphcis(drawing, GetSpatialDBBridge(), force, source, context);
  // Used up here even when checkAccess was off and the flag had no say.
  m_rasterNode3D->SetAccessFlag(Child3D::NeedsNoTest, false);
}

ISpatialLODNode* DLxHLRViewNode::AddSceneNodeToNestedView(TGxSpatialDBBridge*, RSeRef<TGxSceneNode> node,
                                                          const OlGeMatrix3d& transform, bool isReference,
                                                          RSeIDed* source, ISpatialLODNode* lodNode, bool flag) {
  Retained* retained = RetainedNode();
  if (!retained) return nullptr;
  const auto* cached = RSe::Cast<TGxCachedGraphicsSceneNode>(node.GetTarget());
  const bool isFromCache = cached && !cached->GetUseFullGfxNode();
  // A node that draws from the cache is added itself, without a drawing. For others the node is
  // left out and the caller's drawing, if any, goes in its place; that drawing is also what is
  // returned once it was added.
  ISpatialLODNode* added = isFromCache ? nullptr : lodNode;
  const bool isAdded = retained->Add(isFromCache ? node : nullptr, GetViewModelXform(false), transform,
                                     c_pExtra->HasZones(*this), isReference, source, added, flag);
  return isAdded ? added : nullptr;
}

// --- Keeping it in step ----------------------------------------------------------------------------------------------

void DLxHLRViewNode::SynchronizeRetainedBodies() {
  if (!RetainedNode()) return;
  // New bodies can agree in number with the old ones, so the flag is asked before the numbers are
  // compared.
  if (!IsViewFlagOn(BodiesAreNew) && MatchRetainedNode(m_faceList, m_referenceBodyList)) return;
  // The flag stays on until the view has content, so each call before that refills the node again.
  if (IsViewFlagOn(HasContent)) UnsetViewFlag(BodiesAreNew);
  RefillRetainedNode();
}

// Compares numbers only: three model bodies and one reference body match a node that reports four
// bodies, one of them a reference. One body exchanged for another goes unnoticed here. A view
// without bodies never matches, so its callers refill, which empties the node.
bool DLxHLRViewNode::MatchRetainedNode(const BodyLists& faceList, const BodyLists& referenceList) {
  const auto bodies = std::ranges::count_if(faceList, &RSeRefBase::HasTarget) +
                      std::ranges::count_if(referenceList, &RSeRefBase::HasTarget);
  if (!RetainedNode() || bodies == 0) return false;
  std::int32_t references = 0;
  // Compares by value across signed and unsigned, so a negative count cannot pass for a huge size.
  return RetainedNode()->GetBodyCount(references) == bodies && std::cmp_equal(references, referenceList.size());
}

static bool OwnListHasBodies(DLxHLRViewNode& view) {
  const TGxDisplayList* list = view.GetDisplayList().GetTarget();
  std::vector<RSeRef<TGxDisplayListItem>> items;
  // The items are copied because HasBodyDL wants a vector. A view without a list gives an empty
  // one.
  for (std::int32_t i = 0; list && i < list->Size(); ++i) items.push_back(list->GetItem(i));
  return view.HasBodyDL(items);
}

bool DLxHLRViewNode::RetainedBodyDLChanged() {
  // Asking uses the mark up: a second call in a row no longer sees it and falls through to the
  // test of the lines.
  if (IsRetainedNodeStateOn(Child3D::BodiesHaveChanged, false)) {
    m_rasterNode3D->SetAccessFlag(Child3D::BodiesHaveChanged, false);
    return true;
  }
  const TGxDisplayLineDirtyCondition linesChanged(0);
  // The node is asked about changed lines only where the view's own list has no bodies.
  return !OwnListHasBodies(*this) && EnabledRetainedNode() && EnabledRetainedNode()->NeedsUpdate(&linesChanged);
}

// The design has changed, or the view is shaded now and was not drawn so.
bool DLxHLRViewNode::IsRetainedNodeDirty() {
  using Parameters = TGxRetainedRenderParameters;
  if (c_pExtra->GetViewNodeDesignIntentDirty(this)) return true;
  // The retained node is used unchecked, so callers have to make sure first that there is one.
  const Parameters* drawnWith = RetainedNode()->RenderParameters();
  return drawnWith && (drawnWith->flags & (Parameters::Drawn | Parameters::Shaded)) == Parameters::Drawn &&
         c_pExtra->IsShaded(this);
}

static bool LookAlike(const GRxCamera& a, const GRxCamera& b) {
  // An exact comparison of direction and place. Cameras that differ in anything else count as
  // alike.
  return a.GetUpVector() == b.GetUpVector() && a.GetPosition() == b.GetPosition() && a.GetTarget() == b.GetTarget();
}

DLxHLRViewNode::EClearType DLxHLRViewNode::SyncRetainedNode() {
  // To the caller, a missing node is the same as one that has lost everything.
  if (!RetainedNode()) return Retained::ClearsAll;
  Child3D& child = *m_rasterNode3D.GetTarget();
  c_pExtra->SynchronizeCameraSettings(this);
  if (child.HasRetainedCamera()) {
    GRxWorldCamera camera;
    OlGeMatrix3d placement;
    // The result is not needed: where the node was not drawn yet, the placement keeps its default
    // value and is compared as such.
    child.GetRetainedNodeCamera(camera, &placement, nullptr);
    if (!LookAlike(camera, m_viewCamera) || placement != Matrix(nullptr))
      child.SetRetainModeFlag(Child3D::CameraHasChanged, true);
  }

  DLxSyncRetainedNodeContext bodies(&m_faceList, &m_referenceBodyList, TGxSyncRetainedNodeContext::Synchronize);
  bodies.isDirty = IsRetainedNodeDirty();
  const EClearType dropped = RetainedNode()->Synchronize(&bodies);
  // With everything dropped, the camera remembered for the old content says nothing any more, and
  // the next synchronization skips the comparison.
  if (dropped == Retained::ClearsAll) {
    // SyncRetainedNodeTransform stands first because it also stores the new placement; behind the
    // flag test it would be skipped whenever the camera has changed. The box and the transform are
    // then brought up to date together.
    child.HasRetainedCamera(false);
  } else if (!GetPersistentShadedModelBBox().IsEmpty() && (child.SyncRetainedNodeTransform(Matrix(nullptr)) ||
                                                           child.IsRetainModeFlagOn(Child3D::CameraHasChanged))) {
    child.SetRetainedNodeBBox(BoxOnSheet());
    child.UpdateSpatialDBNodeTransform(m_viewCamera);
  }
  return dropped;
}

void DLxHLRViewNode::BackupRetainedNode() {
  if (!RetainedNode()) return;
  // Goes over the same bodies as SyncRetainedNode, with another purpose given to the context.
  // Camera, box and placement are left alone.
  DLxSyncRetainedNodeContext bodies(&m_faceList, &m_referenceBodyList, TGxSyncRetainedNodeContext::BackUp);
  bodies.isDirty = IsRetainedNodeDirty();
  RetainedNode()->Synchronize(&bodies);
}

void DLxHLRViewNode::RebuildRetainedNode(bool flag, EClearType clearType, std::int32_t number,
                                         TGxCompiledSceneNode* compiled) {
  if (LinkedRetainedNode()) c_pExtra->RebuildRetainedNode(this, flag, clearType, number, compiled);
}

void DLxHLRViewNode::ClearRetainedNode(EClearType clearType, std::int32_t number) {
  if (!RetainedNode()) return;
  RetainedNode()->Clear(clearType, number);
  // Other kinds of clearing keep the camera, since the node then still stands where it stood.
  if (clearType == Retained::ClearsAll) m_rasterNode3D->HasRetainedCamera(false);
}

void DLxHLRViewNode::InvalidateRetainedNode(bool spatial) {
  if (!m_rasterNode3D.GetTarget()) return;
  Child3D& child = *m_rasterNode3D.GetTarget();
  // Without an enabled node there is nothing to invalidate, and the call only settles whether
  // retaining is on: it stays on if it was, and comes back on once the view has no zones.
  if (!EnabledRetainedNode()) return child.EnableRetainedNode(child.EnableRetainedNode() || !c_pExtra->HasZones(*this));
  Retained& retained = *EnabledRetainedNode();
  // A hidden view is spared the update tests, both below and in RealizeRetainedNode, until a call
  // finds it visible again.
  retained.SetFlag(Retained::SkipsUpdateTest, !IsVisible());
  const bool isInUse = retained.IsValid(nullptr) && !retained.TestFlag(Retained::ComputesAll);
  const bool isShaded = c_pExtra->IsShaded(this), isRaster = IsRasterView();

  const bool option = DLxDisplayListUtils::QueryDrawingOption(this);
  // The option counts only for shaded views that are not raster views. When it differs from the
  // one remembered, everything is cleared and the new value is kept, so the next call with the
  // same option passes by.
  if (isInUse && isShaded && !isRaster && child.IsRetainModeFlagOn(Child3D::DrawingOptionWasOn) != option) {
    ClearRetainedNode(Retained::ClearsAll, 0);
    child.SetRetainModeFlag(Child3D::DrawingOptionWasOn, option);
  }
  if (c_pExtra->HasZones(*this)) {  // broken views are not retained
    child.EnableRetainedNode(false);
    return ClearRetainedNode(Retained::ClearsAll, 0);
  }
  if (!isInUse) return;

  const TGxDisplayLineDirtyCondition linesChanged(0);
  // Unless the change is spatial, the costlier comparison is made only if the view's list has
  // bodies or the node reports changed lines.
  if (!spatial && !OwnListHasBodies(*this) && !retained.NeedsUpdate(&linesChanged)) return;
  const TGxDrawingComplexCondition now(isShaded, isRaster, GetViewStyle() == DLxViewEnums::eHiddenLineRemoved,
                                       Matrix(nullptr), m_viewCamera.GetUpVector());
  // Here the matrix and the up vector count as well as the manner of drawing, so a view that was
  // turned loses its content too.
  if (!IsViewFlagOn(AllowsAccessFlags) && !retained.TestFlag(Retained::SkipsUpdateTest) && retained.NeedsUpdate(&now))
    ClearRetainedNode(Retained::ClearsAll, 0);
}

void DLxHLRViewNode::DropRetainedNode() {
  // The child itself stays and can make a new retained node through CreateRetainedGraphics.
  if (m_rasterNode3D.GetTarget()) m_rasterNode3D->DeleteRetainedNode();
}

void DLxHLRViewNode::LeaveRetainedScene() {
  if (TGxSpatialDBBridge* bridge = IsCached() ? BridgeOfScene(*this) : nullptr) bridge->ForgetNode(this);
}

// --- Its flags -------------------------------------------------------------------------------------------------------

void DLxHLRViewNode::ClearComputeAllFlag() { SetRetainedNodePrivateFlags(Retained::ComputesAll, false); }

bool DLxHLRViewNode::RetainedNodeReady() { return GetRetainedNodePrivateFlags(Retained::Ready); }

void DLxHLRViewNode::RetainedNodeReady(bool ready) {
  SetRetainedNodePrivateFlags(Retained::Ready, ready);
  // The flag has been stored by now. Only a node that has just been turned ready, with
  // synchronisation switched on, is also sent the view's representation.
  if (!ready || !RetainedNode() || !TGxRealizationContext::IsFeatureOn(TGxRealizationContext::RetainedSynchronisation))
    return;
  TGxSetupRetainedNodeContext representation;
  c_pExtra->GetRepresentationData(this, *representation.GetExtraData());
  RetainedNode()->Synchronize(&representation);
}

bool DLxHLRViewNode::GetRetainedNodePrivateFlags(std::uint32_t mask) {
  // Every bit of the mask must be set: flags 0x1 fail a mask of 0x3. IsRetainModeFlagOn differs,
  // as one common bit is enough there.
  return RetainedNode() && (RetainedNode()->Flags() & mask) == mask;
}

void DLxHLRViewNode::SetRetainedNodePrivateFlags(std::uint32_t mask, bool on) {
  if (RetainedNode()) RetainedNode()->SetFlag(mask, on);
}

void DLxHLRViewNode::RetainedNodeAttrChange(EAttrChangeOP operation, TGxRetainedNodeAttr::EAttrType type,
                                            const TGxRetainedAttrParam* parameter) {
  if (EnabledRetainedNode()) EnabledRetainedNode()->AttributeChange(operation, type, parameter);
}

void DLxHLRViewNode::ChangeRetainedNodeStatus(std::uint8_t flag, bool on, bool retainMode) {
  Child3D* child = m_rasterNode3D.GetTarget();
  if (!child) return;
  // The same number means different things in the two sets: 0x8 is DrawingOptionWasOn among the
  // retain modes and ForcesRealization among the access flags. The last argument decides which is
  // meant.
  if (retainMode) return child->SetRetainModeFlag(flag, on);
  if (flag == Child3D::KeepsImage) return SetRetainedNodePrivateFlags(Retained::KeepsImage, true);
  if (flag == Child3D::ForcesRealization && !RetainedNode()) return;
  const bool isAboutBodies = flag == Child3D::TracksBodies || flag == Child3D::BodiesHaveChanged;
  // Marks about bodies can be set only while the view allows access flags, but they can be cleared
  // at any time.
  if (isAboutBodies && on && !IsViewFlagOn(AllowsAccessFlags)) return;
  // Once bodies are no longer tracked, an old mark of change must not linger, or
  // RetainedBodyDLChanged would still report it.
  if (flag == Child3D::TracksBodies && !on) child->SetAccessFlag(Child3D::BodiesHaveChanged, false);
  child->SetAccessFlag(flag, on);
}

bool DLxHLRViewNode::IsRetainedNodeStateOn(std::uint8_t flag, bool retainMode) {
  const Child3D* child = m_rasterNode3D.GetTarget();
  return child && (retainMode ? child->IsRetainModeFlagOn(flag) : child->IsAccessFlagOn(flag));
}

// --- Using it --------------------------------------------------------------------------------------------------------

bool DLxHLRViewNode::UseRetainedNode() { return LinkedRetainedNode(); }

bool DLxHLRViewNode::UseRetainedRenderForImageCache() {
  if (UseRetainedNode() || IsRetainedNodeStateOn(Child3D::RendersImage, true)) return true;
  // From here on it is about broken views, for which InvalidateRetainedNode turns retaining off. A
  // node is made for them all the same where possible, and it is enough that it exists; it need
  // not be enabled.
  if (!c_pExtra->HasZones(*this) || UTxUtil::IsServer()) return false;
  if (DLxDisplayListUtils::QueryDrawingOption(this) && !IsRasterView()) return false;
  CreateRetainedGraphics(false);
  return RetainedNode();
}

bool DLxHLRViewNode::UseRetainedIDBuffer(TGxDrawingIDBufferCondition* condition) {
  return RetainedNode() && RetainedNode()->IsValid(condition);
}

std::int32_t DLxHLRViewNode::DrawToIDBuffer(RSeRef<DLxViewInstance> view) {
  CreateRetainedGraphics(false);
  if (IsRetainedNodeStateOn(Child3D::MatrixHasChanged, true)) {
    // The edit comes before the flag is cleared, because it reads the flag to decide whether there
    // is a change to send. In the other order the new matrix could be lost.
    m_rasterNode3D->UpdateSpatialDBNodeTransform(m_viewCamera);
    m_rasterNode3D->SetRetainModeFlag(Child3D::MatrixHasChanged, false);
  }
  ChangeRetainedNodeStatus(Child3D::BodiesHaveChanged, true, false);
  return c_pExtra->DrawToIDBuffer(this, view);
}

bool DLxHLRViewNode::DrawRetainedNodeToIDBuffer(TGxRetainedRenderContext* context) {
  return RetainedNode() && RetainedNode()->Draw(context, Retained::Identities, 0);
}

bool DLxHLRViewNode::IsCachedNodeOpaque(RSeRef<TGxSceneNode> node, TGxGraphicsContext* graphics) {
  // Only nodes of cached graphics can be asked about; for others the answer is no, whatever they
  // look like.
  if (!RetainedNode() || !RSe::Cast<TGxCachedGraphicsSceneNode>(node.GetTarget())) return false;
  TGxInquireOpacityParameter question(node, graphics);
  RetainedNode()->Inquire(TGxRetainedSceneNode::Opacity, &question);
  return question.isOpaque;
}

// For a preview under that transform, where the view is retained and its picture shows it otherwise.
void DLxHLRViewNode::UpdateImageFromRetainedNode(TGxRenderContext& context, const OlGeMatrix3d& transform,
                                                 const BBox& box) {
  TGxRetainedSceneNode* retained = LinkedRetainedNode();
  if (!retained || c_pExtra->HasDeadBodies(this) || !(c_pExtra->IsShaded(this) || IsRasterView())) return;
  GRxWorldCamera camera;
  OlGeMatrix3d before;
  const bool hasCamera = m_rasterNode3D->GetRetainedNodeCamera(camera, nullptr, &before);
  // Where no camera is held, the matrix before is still a default one, and the transform is
  // compared with that.
  const bool hasMoved = before != transform;
  if (!hasMoved && IsCachedImageValid()) return;

  bool isCorrected = false;
  if (hasCamera) _CorrectCamera(context.GraphicsContext(), camera, isCorrected);
  // The move is sent to the node only if the camera was corrected and the node is valid. The new
  // matrix is remembered at the same time, so the next preview under the same transform finds
  // nothing moved.
  if (hasMoved && isCorrected && retained->IsValid(nullptr)) {
    m_rasterNode3D->UpdateSpatialDBNodeTransform(before, transform);
    m_rasterNode3D->SetModel2ViewMatrix(transform);
  }
  // Has to be a named object that lives to the end of the function, so that it spans the making of
  // the image below. The box is passed to it only if the view has moved.
  const ForceRetainedRealizationForPreview preview(this, true, retained, retained->LinkedSpatialDBBridgeNode(),
                                                   hasMoved ? &box : nullptr);
  GenerateImageCache(&context, context.GraphicsContext()->GetPrimAttrCtx(), box);
}
