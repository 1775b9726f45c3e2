/*
 * Holds the two scenes behind a drawing view's 3D child: the root of a model shown from cached
 * graphics, and a compiled node that carries the retained node in the graphics system. The
 * retained node is first created, then realized, then kept in step by edits of its transform;
 * before creation, realization and edits find no node and do nothing. A byte of flags and the last
 * camera record what the node was told, so the view can tell when it lags behind. Nodes made here
 * have a second holder that destroys them when they are replaced or when this object goes.
 */
#include "drawingviews/retained/DLxHLRRasterNode3D.h"

#include "annotations/sheet/DLxTextStyleManager.h"
#include "drawingviews/view/DLxHLRViewNode.h"
#include "framework/core/Registry.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxCompiledSceneNode.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/nodes/TGxVisitorUtils.h"

RSE_REGISTER_TRANSIENT(DLxHLRRasterNode3D, TGxGroupNode)

void DLxHLRRasterNode3D::MadeHere::Reset(RSeRef<TGxSceneNode> node) {
  // The new node is stored before the former one is destroyed, so the holder never points at a
  // dying node. Don't pass the node that is already held, as it would be destroyed.
  if (TGxSceneNode* former = std::exchange(m_node, node).GetTarget()) former->Destroy(true);
}

// --- The model's scene -----------------------------------------------------------------------------------------------

RSeRef<TGxGroupNode> DLxHLRRasterNode3D::InitializeModelRoot() {
  // A root set from outside is returned as it is and stays the property of others. Only one made
  // here goes into m_ownModelRoot.
  if (m_modelRoot.HasTarget()) return m_modelRoot;
  m_modelRoot = RSe::New<TGxGroupNode>(this);
  m_ownModelRoot.Reset(m_modelRoot);
  m_hasMadeModelRoot = true;
  return m_modelRoot;
}

void DLxHLRRasterNode3D::SetModelRoot(RSeRef<TGxGroupNode> root) {
  // The mark is not taken back by RemoveAllNodes, so an empty root is ignored after that too, and
  // m_isValid keeps its value.
  if (m_hasMadeModelRoot && !root.HasTarget()) return;
  m_modelRoot = root;
  m_isValid = root.HasTarget();
}

// Lets go of the root without destroying it: one made here stays in m_ownModelRoot until the next
// is made or this object goes. Being invalid again lets PopulateHLRRasterNode3D load the cached
// graphics anew.
void DLxHLRRasterNode3D::RemoveAllNodes() {
  RemoveAllChildren();
  m_modelRoot = {};
  m_isValid = false;
}

// Without a root the last box is returned. The box is extended and not reset, so a model that
// shrinks from 10 to 4 in width still reports 10.
BBox DLxHLRRasterNode3D::BoundingBox(TGxSceneContext* context) {
  if (!m_modelRoot.HasTarget()) return m_box;
  TGxBoundsVisitor bounds(context ? context->GraphicsContext() : nullptr);
  TGxScenePath path;
  path.Push(m_modelRoot);
  TGxVisitorUtils::VisitUsingOccTree(bounds, path);
  m_box.Extend(bounds.Bounds());
  return m_box;
}

// --- The retained node -----------------------------------------------------------------------------------------------

void DLxHLRRasterNode3D::SetRetainModeFlag(std::uint8_t mask, bool on) {
  m_retainMode = static_cast<std::uint8_t>(on ? m_retainMode | mask : m_retainMode & ~mask);
}

TGxRetainedSceneNode* DLxHLRRasterNode3D::GetRetainedSceneNode() const {
  return m_compiled.GetTarget() ? m_compiled->GetRetainedSceneNode() : nullptr;
}

TGxRetainedSceneNode* DLxHLRRasterNode3D::GetRetainedSceneNodeWithSpatialNode() const {
  return EnableRetainedNode() ? GetRetainedSceneNode() : nullptr;
}

// May be called again and again: a node that is already linked to a bridge is left as it is, and
// an existing compiled node is set up again instead of being replaced.
bool DLxHLRRasterNode3D::CreateRetainedGraphcis(TGxSpatialDBBridge* bridge) {
  if (GetRetainedSceneNode() && GetRetainedSceneNode()->LinkedSpatialDBBridgeNode()) return true;
  if (!m_compiled.HasTarget()) {
    m_compiled = RSe::New<TGxCompiledSceneNode>(this, m_parent, RSe::New<TGxAttributeStack>(this),
                                                OlGeMatrix3d::kIdentity, BBox(), false);
    m_ownCompiled.Reset(m_compiled);
  }
  // This is null as well while retaining is disabled, so the compiled node can exist although the
  // call returns false.
  TGxRetainedSceneNode* retained = GetRetainedSceneNodeWithSpatialNode();
  if (!retained) return false;
  m_compiled->SetBoundingBox({{0, 0, 0}, {1, 1, 1}});  // any that is not empty, until the camera is known
  retained->SetFlag(TGxRetainedSceneNode::WasSetUp, true);
  return retained->Setup(m_compiled.GetTarget(), bridge);
}

bool DLxHLRRasterNode3D::RealizeRetainedGraphcis(RSeRef<DLxDrawing> drawing, TGxSpatialDBBridge* bridge, bool force,
                                                 TGxCompiledSceneNode* source, TGxRealizationContext* context) {
  TGxRetainedSceneNode* retained = GetRetainedSceneNodeWithSpatialNode();
  if (!retained) return false;
  // The view's matrix comes first, and the transform of a source node, where one is given,
  // replaces it below.
  if (DLxHLRViewNode* view = m_parent.GetTarget()) m_compiled->SetTransform(view->Matrix(nullptr));
  if (drawing.HasTarget()) {
    SmartPtr<TGxAttributeStack> attributes = m_compiled->GetAttributeStack();
    if (!attributes) attributes = RSe::New<TGxAttributeStack>(this);
    // Emptied first, or each realization would pile another text style attribute onto the stack.
    // Without a drawing the former attributes stay.
    attributes->Clear();
    attributes->Push(RSe::New<DLxTextStyleMgrAttribute>(this, drawing));
    m_compiled->SetAttributeStack(attributes);
  }
  if (source) m_compiled->SetTransform(source->GetTransform());

  const bool isForced = force || IsAccessFlagOn(ForcesRealization);
  const bool isRealized = retained->Realize(m_compiled.GetTarget(), bridge, isForced, context);
  // The request to force holds for one realization and is used up whether or not that succeeds.
  SetAccessFlag(ForcesRealization, false);
  return isRealized;
}

void DLxHLRRasterNode3D::DeleteRetainedNode() {
  m_ownCompiled.Reset({});
  m_compiled = {};
}

// --- Where it stands and how it is seen ------------------------------------------------------------------------------

BBox DLxHLRRasterNode3D::GetRetainedNodeBBox() const {
  return m_compiled.GetTarget() ? m_compiled->BoundingBox() : BBox();
}

void DLxHLRRasterNode3D::SetRetainedNodeBBox(const BBox& box) {
  if (m_compiled.GetTarget()) m_compiled->SetBoundingBox(box);
}

void DLxHLRRasterNode3D::SetRetainedNodeCamera(const GRxWorldCamera& camera) {
  m_camera = camera;
  m_modelToView = camera.GetViewingMatrix();
  // The node now counts as told about this camera. A pending change of the matrix is a separate
  // flag and stays.
  SetRetainModeFlag(CameraHasChanged, false);
  HasRetainedCamera(true);
}

// Asking for the retained matrix makes the call stricter: it then returns false until the node has
// render parameters. The camera and the model matrix have been filled in by then, so a caller can
// use them even after false, provided that a camera is held.
bool DLxHLRRasterNode3D::GetRetainedNodeCamera(GRxWorldCamera& camera, OlGeMatrix3d* retainedMatrix,
                                               OlGeMatrix3d* modelToView) const {
  if (!HasRetainedCamera()) return false;
  camera = m_camera;
  if (modelToView) *modelToView = m_modelToView;
  if (!retainedMatrix) return true;
  TGxRetainedSceneNode* retained = GetRetainedSceneNode();
  const TGxRetainedRenderParameters* drawnWith = retained ? retained->RenderParameters() : nullptr;
  if (drawnWith) *retainedMatrix = drawnWith->matrix;
  return drawnWith;
}

void DLxHLRRasterNode3D::SetModel2ViewMatrix(const OlGeMatrix3d& matrix) {
  m_modelToView = matrix;
  SetRetainModeFlag(MatrixHasChanged, true);
}

bool DLxHLRRasterNode3D::SyncRetainedNodeTransform(const OlGeMatrix3d& placement) {
  if (!m_compiled.GetTarget() || m_compiled->GetTransform() == placement) return false;
  m_compiled->SetTransform(placement);
  return true;
}

void DLxHLRRasterNode3D::UpdateSpatialDBNodeTransform(const OlGeMatrix3d& before, const OlGeMatrix3d& now) {
  TGxUpdateViewTransformParameter change(before, now);
  if (TGxRetainedSceneNode* retained = GetRetainedSceneNode())
    retained->DoImmediateEdit(TGxRetainedSceneNode::ViewTransform, &change);
}

void DLxHLRRasterNode3D::UpdateSpatialDBNodeTransform(const GRxWorldCamera& camera) {
  TGxRetainedSceneNode* retained = GetRetainedSceneNode();
  if (!retained) return;
  // One of the two flags is enough, as the test is on the joint mask 0x4 | 0x10 = 0x14. With
  // neither set, the edit is sent without a change. The flags are not cleared here; that is left
  // to the callers.
  if (!IsRetainModeFlagOn(CameraHasChanged | MatrixHasChanged))
    return retained->DoImmediateEdit(TGxRetainedSceneNode::ViewTransform, nullptr);
  const TGxRetainedRenderParameters* drawnWith = retained->RenderParameters();
  // A node that has not been drawn has no former camera, so the change starts from a default
  // matrix.
  UpdateSpatialDBNodeTransform(drawnWith ? drawnWith->camera.GetViewingMatrix() : OlGeMatrix3d(),
                               camera.GetViewingMatrix());
}
