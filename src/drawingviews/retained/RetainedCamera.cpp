// The retained node follows the camera of its view.

#include "drawingviews/retained/DLxHLRRasterNode3D.h"
#include "drawingviews/view/DLxHLRViewNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <array>
#include <cmath>

using Child3D = DLxHLRRasterNode3D;

// Two empty boxes are the same whatever numbers they hold, and an empty one never equals a filled
// one. Filled boxes must agree exactly, without a tolerance.
static bool AreSame(const BBox& a, const BBox& b) {
  const auto numbers = [](const BBox& box) {
    return std::array{box.min.x, box.min.y, box.min.z, box.max.x, box.max.y, box.max.z};
  };
  return a.IsEmpty() || b.IsEmpty() ? a.IsEmpty() == b.IsEmpty() : numbers(a) == numbers(b);
}

// An empty model box leaves everything as it was. With `keepCamera` the child is not consulted,
// and the present camera of the view is passed on again.
void DLxHLRViewNode::SynchronizeRetainedCamera(bool keepCamera) {
  const BBox box = GetPersistentShadedModelBBox();
  if (IsEmptyBBox(box)) return;
  const BBox onSheet = BoxOnSheet();

  if (Child3D* child = keepCamera ? nullptr : m_rasterNode3D.GetTarget()) {
    const TGxRealizationContext* realization = GetRealizationContext();
    const TGxRenderContext* render = realization ? realization->GetRenderContext() : nullptr;
    const bool isRetaining = render && render->GraphicsContext() && realization->GetCurrentRetainedNode();
    // The child's camera holds while it was fitted to the same box on the sheet and nothing has
    // flagged a change.
    const bool cameraHolds = child->HasRetainedCamera() && AreSame(child->GetRetainedNodeBBox(), onSheet) &&
                             !child->IsRetainModeFlagOn(Child3D::CameraHasChanged);
    // A new camera is fitted only while a retained node is being realized with a graphics context.
    // Otherwise the view takes the one its child keeps, even if that no longer matches the sheet.
    if (isRetaining && !cameraHolds)
      _SynchronizeCameraSettings(render->GraphicsContext()->GetDrawTarget(), onSheet, box, m_viewCamera);
    else child->GetRetainedNodeCamera(m_viewCamera, nullptr, nullptr);
  }
  SetViewCameraToRetainedNode(onSheet, m_cachedCenter, m_cachedScale, m_viewCamera);
}

// The window comes from the box on the sheet and the depth from the padded model box. Box and
// camera are stored in the child together, because the next synchronization judges the camera by
// that box.
void DLxHLRViewNode::_SynchronizeCameraSettings(GRxDrawTarget* target, const BBox& viewBox, const BBox& modelBox,
                                                GRxWorldCamera& camera) {
  Child3D* child = m_rasterNode3D.GetTarget();
  if (!child || !target) return;
  child->SetRetainedNodeBBox(viewBox);
  FitWindow(camera, *target, viewBox);
  const BBox padded = PadBoundingBox(modelBox);
  camera.SetDepthLimits(padded.max.z, padded.min.z);
  child->SetRetainedNodeCamera(camera);
}

// Compares the four sides of the window and nothing else. A side may differ by up to 1e-6.
static bool HaveSameWindow(const GRxCamera& a, const GRxCamera& b) {
  constexpr double c_tolerance = 1e-6;
  std::array<double, 4> ofA, ofB;
  a.GetFieldOfView(ofA[0], ofA[1], ofA[2], ofA[3]);
  b.GetFieldOfView(ofB[0], ofB[1], ofB[2], ofB[3]);
  for (std::size_t side = 0; side < ofA.size(); ++side)
    if (std::abs(ofA[side] - ofB[side]) > c_tolerance) return false;
  return true;
}

void DLxHLRViewNode::_CorrectCamera(const TGxGraphicsContext* graphics, const GRxWorldCamera& camera, bool& corrected) {
  if (!graphics || !m_rasterNode3D.GetTarget()) return;
  // Without the change flag, `corrected` is set even if the windows agree and nothing is refitted.
  // With the flag the camera is refitted without comparing windows, and `corrected` keeps the
  // value it came with.
  if (!m_rasterNode3D->IsRetainModeFlagOn(Child3D::CameraHasChanged)) {
    corrected = true;
    if (HaveSameWindow(m_viewCamera, camera)) return;
  }
  const BBox onSheet = BoxOnSheet();
  _SynchronizeCameraSettings(graphics->GetDrawTarget(), onSheet, GetPersistentShadedModelBBox(), m_viewCamera);
  SetViewCameraToRetainedNode(onSheet, m_cachedCenter, m_cachedScale, m_viewCamera);
}

void DLxHLRViewNode::SetViewCameraToRetainedNode(const OlGePoint2d& center, double scale) {
  if (RetainedNode()) SetViewCameraToRetainedNode(BoxOnSheet(), center, scale, m_viewCamera);
}

// Does nothing unless the retained node is enabled. The other overload tests merely that there is
// a node, so this test is still needed behind it.
void DLxHLRViewNode::SetViewCameraToRetainedNode(const BBox& box, const OlGePoint2d& center, double scale,
                                                 const GRxWorldCamera& camera) {
  if (!EnabledRetainedNode()) return;
  // Collects style, placement, box and camera in one object, so the node receives them in a single
  // call.
  TGxOverrideCamera view(TGxOverrideCamera::WholeView);
  view.SetViewStates(IsViewFlagOn(Raster), IsViewFlagOn(Shaded), m_eViewStyle == DLxViewEnums::eHiddenLineRemoved);
  view.SetTransform(DLxAnnotationInstanceNode::Matrix(nullptr));
  view.SetBox(box);
  view.SetCenter(center);
  view.SetScale(scale);
  view.SetCamera(camera);
  EnabledRetainedNode()->SetOverrideCamera(view);
}
