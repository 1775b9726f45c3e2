/*
 * Draws the caps of bodies cut by a section and tells when a box is cut away altogether. In a
 * capping pass RealizeSectionCaps fetches the compiled attributes of the body and hands a capped
 * body that is no surface to DrawCutBody, which draws the display list through a slicer capper.
 * IsCutAway stands apart from drawing and only tests a box against the section planes.
 */
#include "modelnodes/BodySectionCaps.h"

#include "host/graphics/GRxSlicerCapper.h"
#include "host/graphics/GRxUtil.h"
#include "host/scene/TGxCapperContext.h"
#include "host/scene/TGxRealizationContext.h"
#include "host/scene/TGxRenderContext.h"
#include "host/scene/TGxSceneAttributes.h"
#include "modelnodes/BodyLook.h"
#include "modelnodes/PMxBodyNode.h"
#include "modelnodes/PMxCompiledBodyAttribute.h"

// The context may be null: the capper then gets no section view attribute, and no cap state is
// stored.
void DrawCutBody(PMxBodyNode& node, const PMxCompiledBodyAttribute& inputs, const BodyLook& look,
                 TGxRenderContext& render, TGxRealizationContext* context) {
  TGxGraphicsContext* view = render.GraphicsContext();
  const bool isClosed = node.GetType() != FBx::Surface && !view->IsRenderStyleOn(TGxRenderStyle::ShadowPass);
  GRxSlicerCapper1Q1H3Q capper;
  PMxBodyNodeUtil::InitSlicerCapper(capper, inputs.GetSCAttr(), &render, look.colors.faceMaterial, isClosed,
                                    context ? inputs.GetSectionViewAttr() : nullptr);
  // Named, so that it lives through the Draw call below.
  const CuttingPass cutting(*view, context);
  node.GetBodyDL()->Draw(look.mask, view, view->GetPrimAttrCtx(), &capper);
  if (context) context->GetCapperInfo()[TGxRealizationContext::CapState] = capper.GetCapState();
}

bool RealizeSectionCaps(PMxBodyNode& node, TGxRealizationContext& context) {
  TGxRenderContext& render = *context.GetRenderContext();
  constexpr std::uint8_t c_passes = TGxGraphicsContext::FirstCappingPass | TGxGraphicsContext::SecondCappingPass;
  // False means that this is no capping pass. In such a pass the answer is true even when nothing
  // was drawn, as for a surface.
  if (!(render.GraphicsContext()->SectionState() & c_passes)) return false;
  const SmartPtr<PMxCompiledBodyAttribute> inputs = PMxCompiledBodyAttribute::Of(node, render);
  if (inputs->IsCapped() && node.GetType() != FBx::Surface)
    DrawCutBody(node, *inputs, BodyLook::InList(node, *inputs, context), render, &context);
  return true;
}

bool IsCutAway(const TGxSceneSliceCapAttr& section, const BBox& worldBox) {
  const auto isBehind = [&](std::int32_t plane) {
    return GRxUtil::TestExtentVsPlane(worldBox, section.GetPlane(plane)) < 0;
  };
  switch (section.GetSlicingMode()) {
    case TGxSceneSliceCapAttr::OnePlane:
      return isBehind(0);
    // With a box behind plane 0 but not behind plane 1, CutByEither gives true and CutByBoth gives
    // false.
    case TGxSceneSliceCapAttr::CutByEither:
      return isBehind(0) || isBehind(1);
    case TGxSceneSliceCapAttr::CutByBoth:
      return isBehind(0) && isBehind(1);
    default:
      return false;
  }
}
