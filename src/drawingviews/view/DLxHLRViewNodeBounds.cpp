// The boxes of a drawing view, what a change does to it, and picking in it.

#include "annotations/sheet/DLxDisplayListUtils.h"
#include "drawingviews/view/DLxBodyDisplayList.h"
#include "drawingviews/view/DLxHLRRasterNode.h"
#include "drawingviews/view/DLxHLRRasterNode3D.h"
#include "drawingviews/view/DLxHLRViewNodeExtra.h"
#include "framework/core/Held.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/retained/TGxDrawingConditions.h"

#include <algorithm>
#include <cmath>

using Child3D = DLxHLRRasterNode3D;
using Retained = TGxRetainedSceneNode;

// --- Boxes -----------------------------------------------------------------------------------------------------------

bool DLxHLRViewNode::IsEmptyBBox(const BBox& box) {
  return box.IsEmpty() || (box.min.x == box.max.x && box.min.y == box.max.y && box.min.z == box.max.z);
}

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
  const OlGeVector3d pad(0, 0, (box.max.z - box.min.z) / 10);
  return {box.min - pad, box.max + pad};
}

double DLxHLRViewNode::ScaleOrOne() const {
  return m_cachedScale > 0 && std::isfinite(m_cachedScale) ? m_cachedScale : 1;
}

BBox DLxHLRViewNode::GetPersistentShadedModelBBox() const {
  if (HasPlacedImage() && c_pExtra->HasDeadBodies(const_cast<DLxHLRViewNode*>(this))) return m_imageCacheBox;
  if (IsEmptyBBox(m_persistentShadedModelBBox))
    m_persistentShadedModelBBox = const_cast<DLxHLRViewNode*>(this)->GetRenderSceneBounds(true);
  return m_persistentShadedModelBBox;
}

BBox DLxHLRViewNode::BoxOnSheet() { return GetPersistentShadedModelBBox().TransformedBy(Matrix(nullptr)); }

BBox DLxHLRViewNode::GetRenderSceneBounds(bool withReference) {
  const auto isUnknown = [&] { return m_sceneBoxes.model.IsEmpty() && m_sceneBoxes.reference.IsEmpty(); };
  if (isUnknown()) ComputeRenderSceneBounds();
  if (isUnknown()) return {};

  const bool hasHiddenLines = !IsNoAHLCompute();
  const auto inView = [&](const BBox& box) {
    return c_pExtra->TransformModelBBoxInViewSpace(*this, box, false, hasHiddenLines);
  };
  BBox model = m_sceneBoxes.model;
  model.Extend(m_sceneBoxes.separate);
  if (model.IsEmpty()) return inView(m_sceneBoxes.reference);

  BBox box = inView(model);
  if (!withReference || !hasHiddenLines || m_sceneBoxes.reference.IsEmpty()) return box;

  // Reference bodies count only as far as they lie near the model.
  const double margin = GetReferenceDataCullPercent() / ScaleOrOne();
  BBox near = box;
  if (!near.IsEmpty())
    near.min = near.min - OlGeVector3d(margin, margin, 0), near.max = near.max + OlGeVector3d(margin, margin, 0);
  MergeRefBox(near, inView(m_sceneBoxes.reference));
  box.Extend(near);
  return box;
}

void DLxHLRViewNode::ComputeRenderSceneBounds() {
  PopulateHLRRasterNode();
  if (RetainedNode() && (IsViewFlagOn(BodiesAreNew) || !MatchRetainedNode(m_faceList, m_referenceBodyList))) {
    if (IsViewFlagOn(HasContent)) UnsetViewFlag(BodiesAreNew);
    RefillRetainedNode();
  }
  ClearSceneBoxes();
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
    if (kind == DLxViewEnums::ModelBody) m_sceneBoxes.model.Extend(box);
    else if (kind == DLxViewEnums::ReferenceBody) m_sceneBoxes.reference.Extend(box);
    else if (kind == DLxViewEnums::SeparatelyBoundedBody) m_sceneBoxes.separate.Extend(box);
  }
}

// Old documents hold no box for the picture: it covers the lines and the bodies, without label and border.
void DLxHLRViewNode::ComputeModelBoundsForLegacyDrawing(TGxRenderContext* context) {
  SetViewFlag(HasLegacyBounds);
  if (!IsEmptyBBox(m_persistentShadedModelBBox) || !c_pExtra->IsPreR12View(this)) return;

  TGxDisplayList* own = GetDisplayList().GetTarget();
  std::vector<RSeRef<TGxDisplayListItem>> aside;
  const Held without(false, true, [&](bool isOut) {
    if (isOut && own) {
      for (const std::int32_t id : {DLxViewEnums::LabelItem, DLxViewEnums::BorderItem, DLxViewEnums::DecorationItem}) {
        const RSeRef<TGxDisplayListItem> item = own->FindItem(std::uint32_t(id), TGxDisplayList::c_anyDepth);
        if (!item.HasTarget()) continue;
        own->Remove(std::uint32_t(id), false, TGxDisplayList::c_anyDepth);
        aside.push_back(item);
      }
    } else {
      for (const RSeRef<TGxDisplayListItem>& item : aside) own->Add(item, item->GetId());
    }
    if (!aside.empty()) DLxAnnotationInstanceNode::Invalidate(true, true, Geometry);
  });

  BBox box = BoundingBox(context).TransformedBy(Matrix(nullptr).inverse());
  PopulateHLRRasterNode();
  TGxSceneContext fresh(nullptr);
  if (m_rasterNode.GetTarget()) box.Extend(m_rasterNode->BoundingBox(&fresh).TransformedBy(GetViewModelXform(true)));
  m_persistentShadedModelBBox = box;
}

// --- Changes ---------------------------------------------------------------------------------------------------------

void DLxHLRViewNode::Invalidate(bool deep, std::int32_t code) {
  if (code != DropSource) Invalidate(deep, true, code);
  else if (m_rasterNode3D.GetTarget()) m_rasterNode3D->DeleteRetainedNode();
}

void DLxHLRViewNode::Invalidate(bool deep, bool spatial, std::int32_t code) {
  DLxAnnotationInstanceNode::Invalidate(deep, spatial, code == RetainedGraphics ? Appearance : code);
  if (code == RetainedGraphics) RebuildRetainedNode(true, Retained::ClearsAll, 0, nullptr);

  InvalidateImageAndBoxes();
  UnsetViewFlag(ImageIsValid);

  if (Retained* retained = EnabledRetainedNode()) return InvalidateRetainedNode(*retained, spatial);
  Child3D* child = m_rasterNode3D.GetTarget();
  if (child && !child->EnableRetainedNode() && !c_pExtra->HasZones(*this)) child->EnableRetainedNode(true);
}

// Without its model a view could make neither again, so it keeps both. A picture that is out of date keeps its place.
void DLxHLRViewNode::InvalidateImageAndBoxes() {
  if (c_pExtra->HasDeadBodies(this)) return;
  const bool isRaster = IsRasterView();
  if (!isRaster && !c_pExtra->IsShaded(this)) {
    if (!m_cachedImage.HasTarget()) return;
    ClearSceneBoxes();
    m_cachedImage.Reset();
    return;
  }
  if (!isRaster) ClearSceneBoxes();
  if (!m_cachedImage.HasTarget()) m_cachedImage.Reset(RSe::New<TGxPersistentImage>(this));
  const Retained* retained = EnabledRetainedNode();
  if (!retained || !retained->TestFlag(Retained::KeepsImage)) m_cachedImage->SetValid(false);
}

void DLxHLRViewNode::InvalidateRetainedNode(Retained& retained, bool spatial) {
  Child3D& child = *m_rasterNode3D.GetTarget();
  retained.SetFlag(Retained::SkipsUpdateTest, !IsVisible());
  const bool isInUse = retained.IsValid(nullptr) && !retained.TestFlag(Retained::ComputesAll);
  const bool isShaded = c_pExtra->IsShaded(this), isRaster = IsRasterView();

  const bool option = DLxDisplayListUtils::QueryDrawingOption(this);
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
  if (!spatial && !OwnListHasBodies() && !retained.NeedsUpdate(&linesChanged)) return;
  const TGxDrawingComplexCondition now(isShaded, isRaster, GetViewStyle() == DLxViewEnums::eHiddenLineRemoved,
                                       Matrix(nullptr), m_viewCamera.GetUpVector());
  if (!IsViewFlagOn(AllowsAccessFlags) && !retained.TestFlag(Retained::SkipsUpdateTest) && retained.NeedsUpdate(&now))
    ClearRetainedNode(Retained::ClearsAll, 0);
}

// --- Picks -----------------------------------------------------------------------------------------------------------

void DLxHLRViewNode::Select(TGxSelectionContextBase* context) {
  DLxViewNode::Select(context);
  if (IsRasterView() && !c_pExtra->HasDeadBodies(this)) c_pExtra->Select(this, context);
}

void DLxHLRViewNode::SelectBodies(TGxSelectionContextBase* context) {
  if (!IsRasterView()) return;
  PopulateHLRRasterNode();  // saving has emptied the children, and no frame need have drawn the view since
  if (m_rasterNode.GetTarget()) m_rasterNode->Select(context);
  if (m_referenceRasterNode.GetTarget() && GetReferenceDataState() != DLxViewEnums::ReferenceDataNotShown)
    m_referenceRasterNode->Select(context);
}
