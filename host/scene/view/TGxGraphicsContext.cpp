/*
 * Keeps one view's drawing state: its target, camera, tolerance, attachments and open off-screen
 * pictures. Without a target from the caller it makes one of its own that paints off-screen
 * pictures only, so the other methods use the target without a null check. BeginDrawShaded and
 * EndDrawShaded must come in pairs, as they save and restore the camera on a stack.
 */
#include "host/scene/view/TGxGraphicsContext.h"

#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/targets/GRxUtil.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "host/scene/view/TGxVisualStyle.h"

#include <algorithm>

namespace {

// Paints off-screen pictures and nothing else. For tolerances it counts as a screen of a thousand pixels each way.
class TargetWithoutScreen : public GRxSoftwareTarget {
 public:
  TargetWithoutScreen() : GRxSoftwareTarget(&NoPixels()) { SetViewport(answers.tileExtent = {0, 0, 1000, 1000}); }
  GRxDevice* GetDevice() override { return nullptr; }

 private:
  static GRxDisplay& NoPixels() {
    // Allocated once and never destroyed, so it outlasts the targets that point to it.
    static auto& display = *new GRxDisplay({});
    return display;
  }
  void Emit(const GRxPrimitive& primitive, const View& view, const OlGeMatrix3d* movement) override {
    if (CurrentOffScreen()) GRxSoftwareTarget::Emit(primitive, view, movement);
  }
};

}  // namespace

// m_ownTarget must stay declared ahead of m_targets, which takes its pointer here.
TGxGraphicsContext::TGxGraphicsContext(GRxDrawTarget* target)
    : m_ownTarget(target ? nullptr : std::make_unique<TargetWithoutScreen>()),
      m_targets(target ? target : m_ownTarget.get()),
      m_primAttrs(std::make_unique<TGxPrimAttrCtx>(this)) {
  SetAttachment(std::make_unique<TGxGCAttachedCapper>());
}

TGxGraphicsContext::~TGxGraphicsContext() = default;

GRxDisplay* TGxGraphicsContext::GetDisplay() const { return dynamic_cast<GRxDisplay*>(GetDrawTarget()->GetDevice()); }

GRxColor TGxGraphicsContext::LineColor(const GRxColor& own) const {
  const TGxVisualStyle* style = GetVisualStyle();
  if (!style) return own;
  return GRxUtil::MakePreferenceRelatedColor(own, CurrentScheme().GetScreenAverageColor(),
                                             style->UseContrastingColorForEdge(), style->GetRenderingMode());
}

double TGxGraphicsContext::GetModelTolerance() const {
  constexpr double withoutView = 0.01;
  if (IsModelToleranceSet()) return m_modelTolerance;
  double left, right, bottom, top;
  m_camera.GetFieldOfView(left, right, bottom, top);
  // Width of a pixel in model units; the lower limit of 1 avoids a division by zero. A view 2 wide
  // on 1000 pixels gives 0.002, and a device tolerance of 0.5 then makes the result 0.001.
  const double pixel = (right - left) / std::max(GetDrawTarget()->GetViewport().Width(), 1);
  return pixel > 0 && m_DerivedDeviceTolerance > 0 ? pixel * m_DerivedDeviceTolerance : withoutView;
}

TGxGCAttachment* TGxGraphicsContext::GetAttachment(std::uint32_t kind) const {
  for (const auto& attachment : m_attachments) {
    if (attachment->Kind() == kind) return attachment.get();
  }
  return nullptr;
}

void TGxGraphicsContext::SetAttachment(std::unique_ptr<TGxGCAttachment> attachment) {
  if (!attachment) return;
  // Erasing comes first, or the new attachment would go too. Pointers that GetAttachment gave for
  // this kind end here.
  std::erase_if(m_attachments, [&](const auto& other) { return other->Kind() == attachment->Kind(); });
  m_attachments.push_back(std::move(attachment));
}

GRxOffScreen* TGxGraphicsContext::BeginDrawShaded(const BBox& box, const CRect& pixels, const GRxColor& background,
                                                  float quality) {
  // Room is made first, so that saving the camera needs no new storage once the picture is open.
  m_camerasBefore.reserve(m_camerasBefore.size() + 1);
  GRxOffScreen* picture = GetDrawTarget()->BeginOffScreen(box, pixels, background, quality);
  // Saved even when the picture is null, since EndDrawShaded is due then as well and takes one
  // camera off.
  m_camerasBefore.push_back(m_camera);
  if (picture) m_camera = GetDrawTarget()->GetCamera();
  return picture;
}

void TGxGraphicsContext::EndDrawShaded(GRxOffScreen* picture) {
  if (m_camerasBefore.empty()) return;
  m_camera = m_camerasBefore.back();
  m_camerasBefore.pop_back();
  GetDrawTarget()->EndOffScreen(picture);
}
