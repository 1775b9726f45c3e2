/*
 * Layers flat content by depth and decides whether it is recorded or drawn anew in each frame.
 * Realize2D is the entry for realizing: when graphics are retained it records on Realize and
 * merely picks level 0 on the two ensuring actions, else it hands over to RealizeEveryFrame. The
 * user's preferences are read at each call, so a change counts from the next one.
 */
#include "framework/nodes/FlatDrawing.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/targets/GRxLogicalContext.h"
#include "host/scene/nodes/TGxDisplayListNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"

namespace {

struct Band {
  float nearest, farthest;
};
constexpr Band c_front{0.051f, 0.2f}, c_back{0.91f, 1.0f};

// Kind 1 gives 0.051 to 0.2, kind 3 gives 0.91 to 1.0 or the front band, and kind 2 gives null,
// which leaves the depth range alone.
const Band* BandOf(std::int32_t kind) {
  if (kind == DepthBand::Annotations) return &c_front;
  if (kind != DepthBand::Imported) return nullptr;
  return DisplayPreferences().GetDrawOrlaNodeTop() ? &c_front : &c_back;
}

void Record(TGxSceneNode& node, TGxRealizationContext& context, const Retained2D& how) {
  TGxGraphicsContext* graphics = context.GetRenderContext() ? context.GetRenderContext()->GraphicsContext() : nullptr;
  if (!graphics) return;
  // Both holders last until the end of the function, so the drawing calls made by RealizeNode fall
  // within them.
  const GRx2DRetainedLogicContextHolder retained(graphics->GetDrawTarget(), how.contentId);
  const TGx2DRetainedGraphicsContextHolder marked(how.marksView ? graphics : nullptr);
  // The qualified call skips the node's own override, which would come back here if it uses
  // Realize2D. The settings below follow it so that they are the ones that stand.
  node.TGxSceneNode::RealizeNode(&context);
  context.SetActiveLOD(0);
  context.IsActiveLODComplete(true);
  context.RenderingMode(TGxRealizationContext::DrawsList);
  context.DisplayMode(TGxRealizationContext::DisplaysPlain);
}

}  // namespace

void RenderInDepthRange(TGxDisplayListNode* node, TGxRenderContext* context, std::int32_t kind) {
  TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
  if (!node || !graphics) return;
  GRxDrawTarget* target = graphics->GetDrawTarget();
  // Pushed before the range is changed, so that the band ends with this node.
  const GRxPushedState state(target, GRxState::DepthRange);
  if (const Band* band = BandOf(kind)) target->SetDepthRange(band->nearest, band->farthest);
  node->TGxDisplayListNode::Render(context);
}

bool IsLeftOutOfShadows(const TGxGraphicsContext* view, std::int32_t kind) {
  return view && view->IsRenderStyleOn(TGxRenderStyle::ShadowPass) && !DisplayPreferences().GetShadowOption(kind);
}

bool Retains2D() { return DisplayPreferences().GetUse2DRetained(); }

void Realize2D(TGxSceneNode& node, TGxRealizationContext* context, const Retained2D& how) {
  if (!context || !Retains2D()) return RealizeEveryFrame(context);
  switch (context->GetRealizeAction()) {
    case TGxRealizationContext::Realize:
      return Record(node, *context, how);
    case TGxRealizationContext::EnsureAndPopulate:
    case TGxRealizationContext::EnsureLevel:
      return context->SetActiveLOD(0);
    default:
      return;
  }
}

void RealizeEveryFrame(TGxRealizationContext* context) {
  if (!context) return;
  context->IsLODNode(false);
  context->SetRenderList(-1);
  context->RenderingMode(TGxRealizationContext::RendersEveryFrame);
}
