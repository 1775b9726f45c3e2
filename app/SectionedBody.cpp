/*
 * Draws a body cut by the section in force, or in the ordinary way when there is none. Realization
 * tells the view's capper which realization it serves for as long as the body is being drawn. In a
 * capping pass it goes straight to Render; otherwise the base class realizes the body.
 */
#include "app/SectionedBody.h"

#include "bodydl/BodyDLDraw.h"
#include "framework/Registry.h"
#include "host/graphics/GRxSlicerCapper.h"
#include "host/scene/TGxDataUtil.h"
#include "host/scene/TGxGraphicsContext.h"
#include "host/scene/TGxRealizationContext.h"
#include "host/scene/TGxRenderContext.h"
#include "host/scene/TGxSceneAttributes.h"

KWTG_REGISTER_TRANSIENT(SectionedBody, TGxBodyDLNode)

namespace {

// While it lives, what is drawn in the view is cut on behalf of that realization.
class Cutting {
 public:
  Cutting(TGxGraphicsContext& view, TGxRealizationContext* context)
      : m_capper(static_cast<TGxGCAttachedCapper&>(*view.GetAttachment(TGxGCAttachment::Capper))) {
    m_capper.Begin(context);
  }
  // Runs on every way out of the block, so the capper isn't left with a context whose realization
  // is over.
  ~Cutting() { m_capper.Begin(nullptr); }

 private:
  TGxGCAttachedCapper& m_capper;
};

}  // namespace

void SectionedBody::Render(TGxRenderContext* context) {
  TGxSceneSliceCapAttr* section = context->SliceAttribute();
  if (!section || !section->GetSlicingMode()) return TGxBodyDLNode::Render(context);

  const GRxMaterial& caps = section->GetCapMaterial();
  GRxSlicerCapper1Q1H3Q capper;
  // Caps are switched on only when the section has a material for them.
  TGxDataUtil::InitSlicerCapper(capper, section, context, caps, caps != GRxMaterial::notAMaterial);
  TGxGraphicsContext* view = context->GraphicsContext();
  const GRxPushedState state(view->GetDrawTarget());
  view->GetDrawTarget()->SetModelingMatrix(context->NetXform());
  m_bodyDL.Draw(BodyDrawMaskOf(*view) | BodyDrawMask::SliceOutline, view, view->GetPrimAttrCtx(), &capper);
}

void SectionedBody::RealizeNode(TGxRealizationContext* context) {
  TGxGraphicsContext& view = *context->GetRenderContext()->GraphicsContext();
  constexpr std::uint8_t capping = TGxGraphicsContext::FirstCappingPass | TGxGraphicsContext::SecondCappingPass;
  if (view.SectionState() & capping) {
    const Cutting cutting(view, context);
    Render(context->GetRenderContext());
  } else {
    // A null context here is what leaves the caps to the view.
    const Cutting cutting(view, m_capsAtOnce ? context : nullptr);
    TGxBodyDLNode::RealizeNode(context);
  }
}
