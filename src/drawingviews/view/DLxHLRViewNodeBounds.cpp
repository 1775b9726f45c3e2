// The boxes and the camera of a drawing view, what a change does to it, and picking in it.

#include "drawingviews/view/DLxBodyDisplayList.h"
#include "drawingviews/view/DLxHLRRasterNode.h"
#include "drawingviews/view/DLxHLRViewNodeExtra.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/utility/Held.h"

#include <algorithm>
#include <cmath>

// --- Boxes -----------------------------------------------------------------------------------------------------------

bool DLxHLRViewNode::IsEmptyBBox(const BBox& box) {
  // A box shrunk to a single point counts as empty too, which is what PadBoundingBox returns for
  // an empty one. A box that is flat in only one or two directions does not.
  return box.IsEmpty() || (box.min.x == box.max.x && box.min.y == box.max.y && box.min.z == box.max.z);
}

// Cuts the box to the reference across x and y, but spans both in depth. With x 0 to 10 against 4
// to 20, and z 0 to 1 against -5 to 0.5, the result covers x 4 to 10 and z -5 to 1. Boxes that
// merely touch give a flat result, boxes that lie apart an empty one.
void DLxHLRViewNode::MergeRefBox(BBox& box, const BBox& reference) {
  if (box.IsEmpty()) return;
  const OlGePoint3d low(std::max(box.min.x, reference.min.x), std::max(box.min.y, reference.min.y),
                        std::min(box.min.z, reference.min.z));
  const OlGePoint3d high(std::min(box.max.x, reference.max.x), std::min(box.max.y, reference.max.y),
                         std::max(box.max.z, reference.max.z));
  box = low.x <= high.x && low.y <= high.y ? BBox(low, high) : BBox();
}

BBox DLxHLRViewNode::PadBoundingBox(const BBox& box) {
  if (box.IsEmpty()) return {{}, {}};
  // A tenth of the depth goes on at each end, so z 0 to 20 becomes -2 to 22. A box without depth
  // gets no padding.
  const OlGeVector3d pad(0, 0, (box.max.z - box.min.z) / 10);
  return {box.min - pad, box.max + pad};
}

double DLxHLRViewNode::ScaleOrOne() const {
  // Callers divide by the result, so a zero, negative, infinite or NaN scale gives 1. NaN already
  // fails the first comparison.
  return m_cachedScale > 0 && std::isfinite(m_cachedScale) ? m_cachedScale : 1;
}

BBox DLxHLRViewNode::GetPersistentShadedModelBBox() const {
  if (HasPlacedImage() && c_pExtra->HasDeadBodies(const_cast<DLxHLRViewNode*>(this))) return m_imageCacheBox;
  // Worked out on first demand and then kept. An empty result does not count as kept, so the next
  // call tries again.
  if (IsEmptyBBox(m_persistentShadedModelBBox))
    m_persistentShadedModelBBox = const_cast<DLxHLRViewNode*>(this)->GetRenderSceneBounds(true);
  return m_persistentShadedModelBBox;
}

BBox DLxHLRViewNode::BoxOnSheet() { return GetPersistentShadedModelBBox().TransformedBy(Matrix(nullptr)); }

BBox DLxHLRViewNode::GetRenderSceneBounds(bool withReference) {
  // The separate box alone does not make the bounds known: it only adds to a model or reference
  // box.
  const auto isUnknown = [&] { return m_sceneBoxes.model.IsEmpty() && m_sceneBoxes.reference.IsEmpty(); };
  if (isUnknown()) ComputeRenderSceneBounds();
  if (isUnknown()) return {};

  const bool hasHiddenLines = !IsNoAHLCompute();
  const auto inView = [&](const BBox& box) {
    return c_pExtra->TransformModelBBoxInViewSpace(*this, box, false, hasHiddenLines);
  };
  BBox model = m_sceneBoxes.model;
  model.Extend(m_sceneBoxes.separate);
  // Without model bodies the reference box is the whole answer, even if withReference is false.
  if (model.IsEmpty()) return inView(m_sceneBoxes.reference);

  BBox box = inView(model);
  if (!withReference || !hasHiddenLines || m_sceneBoxes.reference.IsEmpty()) return box;

  // Reference bodies count only as far as they lie near the model.
  const double margin = GetReferenceDataCullPercent() / ScaleOrOne();
  // Take a box with x 0 to 100, a cull percent of 5 and a scale of 0.5: the margin is 10 and near
  // becomes -10 to 110. A reference from 50 to 300 cuts that to 50 to 110, so the result is 0 to
  // 110. A reference starting at 120 leaves near empty.
  BBox near = box;
  if (!near.IsEmpty())
    near.min = near.min - OlGeVector3d(margin, margin, 0), near.max = near.max + OlGeVector3d(margin, margin, 0);
  MergeRefBox(near, inView(m_sceneBoxes.reference));
  box.Extend(near);
  return box;
}

void DLxHLRViewNode::ComputeRenderSceneBounds() {
  PopulateHLRRasterNode();
  if (IsRetaining()) SynchronizeRetainedBodies();
  // The overload called below only extends the boxes, so extents from an earlier run would survive
  // without this.
  ClearSceneBoxes();
  // Unscaled, so the stored boxes stay in the view camera's eye; GetRenderSceneBounds takes them
  // on into the node's frame.
  const OlGeMatrix3d modelToView = GetViewModelXform(false);
  ComputeRenderSceneBounds(m_faceList, modelToView);
  ComputeRenderSceneBounds(m_referenceBodyList, modelToView);
}

void DLxHLRViewNode::ComputeRenderSceneBounds(const BodyLists& lists, const OlGeMatrix3d& modelToView) {
  TGxSceneContext context(nullptr);
  for (const RSeRef<DLxBodyDisplayList>& list : lists) {
    if (!list.GetTarget()) continue;
    const std::int32_t kind = list->GetKind();
    const BBox box = list->ComputeBoundingBox(&context).TransformedBy(modelToView * list->BodyTransform());
    // The body's own kind picks the box, not the list it came from. Bodies of other kinds add
    // nothing.
    if (kind == DLxViewEnums::ModelBody) m_sceneBoxes.model.Extend(box);
    else if (kind == DLxViewEnums::ReferenceBody) m_sceneBoxes.reference.Extend(box);
    else if (kind == DLxViewEnums::SeparatelyBoundedBody) m_sceneBoxes.separate.Extend(box);
  }
}

// Old documents hold no box for the picture: it covers the lines and the bodies, without label and border.
void DLxHLRViewNode::ComputeModelBoundsForLegacyDrawing(TGxRenderContext* context) {
  // Set before the checks, so the flag is on even when no box is worked out here.
  SetViewFlag(HasLegacyBounds);
  if (!IsEmptyBBox(m_persistentShadedModelBBox) || !c_pExtra->IsPreR12View(this)) return;

  TGxDisplayList* own = GetDisplayList().GetTarget();
  std::vector<RSeRef<TGxDisplayListItem>> aside;
  const auto invalidate = [&] {
    if (!aside.empty()) DLxAnnotationInstanceNode::Invalidate(true, true, Geometry);
  };
  const auto takeOut = [&] {
    for (const std::int32_t id : {DLxViewEnums::LabelItem, DLxViewEnums::BorderItem, DLxViewEnums::DecorationItem}) {
      const RSeRef<TGxDisplayListItem> item =
          own ? own->FindItem(std::uint32_t(id), TGxDisplayList::c_anyDepth) : nullptr;
      if (!item.HasTarget()) continue;
      own->Remove(std::uint32_t(id), false, TGxDisplayList::c_anyDepth);
      // This reference holds the item while it is out of the list, so that putBack can add it
      // again.
      aside.push_back(item);
    }
    invalidate();
  };
  const auto putBack = [&] {
    for (const RSeRef<TGxDisplayListItem>& item : aside) own->Add(item, item->GetId());
    invalidate();
  };
  const Opened without(takeOut, putBack);

  // The inverse brings the box from the sheet back into the node's frame, since BoxOnSheet applies
  // Matrix again.
  BBox box = BoundingBox(context).TransformedBy(Matrix(nullptr).inverse());
  PopulateHLRRasterNode();
  TGxSceneContext fresh(nullptr);
  if (m_rasterNode.GetTarget()) box.Extend(m_rasterNode->BoundingBox(&fresh).TransformedBy(GetViewModelXform(true)));
  m_persistentShadedModelBBox = box;
}

// --- Its camera ------------------------------------------------------------------------------------------------------

// Both go to whole numbers, away from each other.
static void RoundApart(double& a, double& b) {
  // The pair may run either way: 2.3 and 7.1 become 2 and 8, while 7.1 and 2.3 become 8 and 2.
  const bool rises = a <= b;
  a = rises ? std::floor(a) : std::ceil(a);
  b = rises ? std::ceil(b) : std::floor(b);
}

// A viewport has whole pixels, so the window is widened to them: the bodies then lie exactly under the sheet's lines.
CRect DLxHLRViewNode::FitWindow(GRxWorldCamera& camera, GRxDrawTarget& target, const BBox& onSheet) const {
  // An empty box is replaced by the origin, so the camera still gets a window from real numbers,
  // though the returned rectangle is empty.
  const BBox box = onSheet.IsEmpty() ? BBox({}, {}) : onSheet;
  double depth = 0;
  OlGePoint2d from = target.WorldToDevice({box.min.x, box.max.y, 0}, depth);
  OlGePoint2d to = target.WorldToDevice({box.max.x, box.min.y, 0}, depth);
  RoundApart(from.x, to.x);
  RoundApart(from.y, to.y);
  const CRect pixels(from.x, from.y, to.x, to.y);

  const auto inEye = [&](double x, double y) {
    const OlGePoint3d point = target.DeviceToWorld(OlGePoint2d{x, y}, depth);
    // Undoes centre and scale: with centre 100 and scale 2, a sheet x of 110 becomes 5 in the eye.
    return OlGePoint2d{(point.x - m_cachedCenter.x) / ScaleOrOne(), (point.y - m_cachedCenter.y) / ScaleOrOne()};
  };
  const OlGePoint2d upperLeft = inEye(pixels.left, pixels.top), lowerRight = inEye(pixels.right, pixels.bottom);
  camera.SetFieldOfView(upperLeft.x, lowerRight.x, lowerRight.y, upperLeft.y);
  return onSheet.IsEmpty() ? CRect() : pixels;
}

void DLxHLRViewNode::SynchronizeCameraSettings(bool hookDone, bool keepCamera) {
  // The hook sets the scale and centre that FitWindow reads, and it runs before the retained
  // camera is brought into line.
  if (!hookDone) c_pExtra->SynchronizeCameraSettings(this);
  if (IsRetaining()) SynchronizeRetainedCamera(keepCamera);
}

// --- Changes ---------------------------------------------------------------------------------------------------------

void DLxHLRViewNode::Invalidate(bool deep, std::int32_t code) {
  if (code == DropSource) DropRetainedNode();
  else Invalidate(deep, true, code);
}

void DLxHLRViewNode::Invalidate(bool deep, bool spatial, std::int32_t code) {
  // The base class is told of a plain appearance change in place of RetainedGraphics, which is
  // dealt with on the next line.
  DLxAnnotationInstanceNode::Invalidate(deep, spatial, code == RetainedGraphics ? Appearance : code);
  if (code == RetainedGraphics) RebuildRetainedNode(true, TGxRetainedSceneNode::ClearsAll, 0, nullptr);
  InvalidateImageAndBoxes();
  UnsetViewFlag(ImageIsValid);
  if (IsRetaining()) InvalidateRetainedNode(spatial);
}

// Without its model a view could make neither again, so it keeps both. A picture that is out of date keeps its place.
void DLxHLRViewNode::InvalidateImageAndBoxes() {
  if (c_pExtra->HasDeadBodies(this)) return;
  const bool isRaster = IsRasterView();
  // A view that is neither raster nor shaded gives up its picture; if it has none, its scene boxes
  // are left alone as well.
  if (!isRaster && !c_pExtra->IsShaded(this)) {
    if (!m_cachedImage.HasTarget()) return;
    ClearSceneBoxes();
    m_cachedImage.Reset();
    return;
  }
  if (!isRaster) ClearSceneBoxes();
  if (!m_cachedImage.HasTarget()) m_cachedImage.Reset(RSe::New<TGxPersistentImage>(this));
  const TGxRetainedSceneNode* retained = EnabledRetainedNode();
  // A retained node that keeps the image spares it from being marked out of date here, but
  // Invalidate clears the ImageIsValid flag regardless.
  if (!retained || !retained->TestFlag(TGxRetainedSceneNode::KeepsImage)) m_cachedImage->SetValid(false);
}

// --- Picks -----------------------------------------------------------------------------------------------------------

void DLxHLRViewNode::Select(TGxSelectionContextBase* context) {
  DLxViewNode::Select(context);
  // The hook comes back through SelectBodies, which does the picking in the raster nodes.
  if (IsRasterView() && !c_pExtra->HasDeadBodies(this)) c_pExtra->Select(this, context);
}

void DLxHLRViewNode::SelectBodies(TGxSelectionContextBase* context) {
  if (!IsRasterView()) return;
  PopulateHLRRasterNode();  // saving has emptied the children, and no frame need have drawn the view since
  if (m_rasterNode.GetTarget()) m_rasterNode->Select(context);
  if (m_referenceRasterNode.GetTarget() && GetReferenceDataState() != DLxViewEnums::ReferenceDataNotShown)
    m_referenceRasterNode->Select(context);
}
