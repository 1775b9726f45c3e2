/*
 * Draws one body from a look that has already been worked out. DrawBody readies the view, the
 * display list and the analyses, then draws the body under that look, whole or through
 * DrawCutBody, and lays the analyses and the tolerance colours over it. What it changes on the way
 * is held by scoped objects, so the order in which they are made and the inner block that ends
 * them are part of the logic. Its result tells the caller whether the same picture would do again.
 */
#include "modelnodes/part/BodyDrawing.h"

#include "bodydl/analysis/AnalysisPass.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Held.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "modelnodes/part/BodyLook.h"
#include "modelnodes/part/BodySectionCaps.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxCompiledBodyAttribute.h"
#include "modelnodes/part/PMxPartNode.h"

namespace {

// Deep inside an assembly there are too many bodies to tessellate each for the view, unless it is about this one.
bool MayRefacet(const PMxBodyNode& node, const PMxCompiledBodyAttribute& inputs, const TGxRenderContext& render) {
  // A path of 3 entries passes at once; from 4 on, a body at the end of its own path has to earn
  // it by the tests below, unless it is a weldment.
  constexpr std::size_t c_deep = 4;
  const TGxScenePath& path = render.Path();
  if (path.Size() < c_deep || path.Top() != &node || node.GetSubType() == PMxBodyNode::Weldment) return true;
  if (render.GraphicsContext()->GetDerivedDeviceTolerance() < 1) return true;
  // Without a role attribute there is no edited occurrence, and a deep body then keeps the facets
  // it has.
  const TGxScenePath* edited = inputs.GetRoleAttr() ? inputs.GetRoleAttr()->GetOccurrencePath() : nullptr;
  return edited && RSe::Cast<PMxPartNode>(edited->Top().GetTarget());
}

// Uses the same tolerance limit as MayRefacet, so a view fine enough to activate the node here is
// also allowed to refacet it.
void ActivateForQuality(PMxBodyNode& node, const TGxGraphicsContext& view) {
  const std::uint32_t options = TGxDisplayPreferences::GetDisplayPreferences()->GetFacetingOptions();
  if (view.GetDerivedDeviceTolerance() < 1 && options & TGxDisplayPreferences::ActivatesForQuality) node.Activate();
}

// Bodies of other documents stay whole, or go with all that is cut away.
bool IsCut(PMxBodyNode& node, const PMxCompiledBodyAttribute& inputs, const TGxRenderContext& render,
           const TGxRealizationContext* realization) {
  // A capped body is cut in a drawing for this frame, and in a realization unless that forbids
  // capping.
  if (inputs.IsCapped()) return !realization || !realization->TestFlag(TGxRealizationContext::NoCapping);
  // Sliced but not capped: dropped only if its box lies wholly on the cut side. The box goes to
  // world space first, as IsCutAway expects. In a realization such a body stays whole.
  return !realization && inputs.IsSliced() &&
         IsCutAway(*inputs.GetSCAttr(), node.GetBodyDL()->GetBoundingBox().TransformedBy(render.NetXform()));
}

void DrawAnalysedFaces(PMxBodyNode& node, const PMxCompiledBodyAttribute& inputs, TGxAnalysisStyleAttribute& analysis,
                       TGxRenderContext& render) {
  TGxGraphicsContext* view = render.GraphicsContext();
  // Slicing is asked first, so the overlay ends at the same cut as the body; the capper gets an
  // empty material because it is there for its planes.
  if (inputs.IsSliced()) {
    GRxSlicerCapper1Q1H3Q open;
    PMxBodyNodeUtil::InitSlicerCapper(open, inputs.GetSCAttr(), &render, {}, false, inputs.GetSectionViewAttr());
    node.GetBodyDL()->Draw(BodyDrawMask::Faces, view, view->GetPrimAttrCtx(), &open);
  } else if (analysis.UseFaceList()) {
    for (const MIxDualCurrency& face : analysis.GetFaceList()) node.DrawFace(face, view, view->GetPrimAttrCtx());
  } else {
    node.DrawFaces(view, view->GetPrimAttrCtx());
  }
}

}  // namespace

bool DrawBody(PMxBodyNode& node, const PMxCompiledBodyAttribute& inputs, const BodyLook& look, TGxRenderContext& render,
              TGxRealizationContext* realization) {
  TGxGraphicsContext& view = *render.GraphicsContext();
  TGxBodyDisplayList& list = *node.GetBodyDL();
  view.GetDrawTarget()->SetModelingMatrix(render.NetXform());
  ActivateForQuality(node, view);
  // Lives to the end of the function, so the analyses are drawn under the same permission as the
  // body.
  const Held refaceting(list.GetRefacetAtWill(), MayRefacet(node, inputs, render),
                        [&](bool may) { list.SetRefacetAtWill(may); });

  // Otherwise the pass is empty, and the steps below run on it without special cases.
  const bool showsAnalyses =
      look.HasFaces() && inputs.IsActivePart() && !view.IsRenderStyleOn(TGxRenderStyle::ShadowPass);
  const AnalysisPass analyses(showsAnalyses ? AnalysisPass::InForce(render) : AnalysisPass::Analyses(), view);
  analyses.InstallHandlers([&](std::int32_t slot, TGxAnalysisStyle& style) {
    list.GetBuilder()->SetSpecialHandler(slot, style.GetSpecialHandler());
  });
  // Comes after the handlers are installed and before the first draw, so meshes made for the
  // analyses can use them.
  if (analyses.NeedsOwnMeshes()) node.Activate();
  // Set in both cases, since a list that was last drawn with analyses has to lose the aspect
  // again.
  list.GetBuilder()->SetAspect(BodyDLEngine::AnalysisAspect, !analyses.IsEmpty());

  bool isPlain = analyses.IsEmpty();
  {
    KWxBodyTransparencyAttr* opacity = inputs.GetTransparencyAttr();
    // A null target turns the override off without a second code path.
    const PMxBodyTransparencyOverrideLogicContext overrides(
        realization && opacity && opacity->GetOverride() ? view.GetDrawTarget() : nullptr);
    const BodyLookInForce inForce(look, node, list, view);
    const bool isCut = IsCut(node, inputs, render, realization);
    // Each call gets a copy of the look narrowed to its own mask, so one call can't affect the
    // next.
    DrawByStyles(view, look.mask, look.onlyHides, [&](std::int32_t mask) {
      BodyLook part = look;
      part.mask = mask;
      if (isCut) DrawCutBody(node, inputs, part, render, realization);
      else list.Draw(mask, &view, view.GetPrimAttrCtx(), nullptr);
    });
    // Has to be read while the look is in force. A whole body with thin solid edges gives true; a
    // wire weld, 5 wide, has a line style and gives false, as do silhouettes, which move with the
    // viewer.
    isPlain = isPlain && !isCut && !inForce.HasLineStyle() && !(look.mask & BodyDrawMask::Silhouettes);
  }
  // The block above has ended, so the overlay doesn't inherit the look's line style or attributes.
  analyses.Draw(3, [&](TGxAnalysisStyleAttribute& analysis) { DrawAnalysedFaces(node, inputs, analysis, render); });
  if (!analyses.IsEmpty()) view.SetRenderStyle(TGxRenderStyle::TransparentContent, true);
  DrawToleranceStatus(node, render);
  return isPlain;
}
