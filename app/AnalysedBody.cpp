/*
 * Draws bodies with the surface analyses that are in force in the view. The solid body keeps an
 * analysis pass alive around its base class while it realizes and renders, then draws its faces
 * once more for the analyses and adds lines last. The T-spline body only adds the lines once its
 * base class has drawn. Both go through DrawLines, which takes curvature combs from the modeller's
 * faces and cross sections from the display list.
 */
#include "app/AnalysedBody.h"

#include "app/CurvatureComb.h"
#include "bodydl/BodyDLDraw.h"
#include "bodydl/analysis/AnalysisPass.h"
#include "framework/Registry.h"
#include "host/graphics/GRxSlicerCapper.h"
#include "host/modeler/mix.h"
#include "host/scene/TGxGraphicsContext.h"
#include "host/scene/TGxRealizationContext.h"
#include "host/scene/TGxRenderContext.h"

KWTG_REGISTER_TRANSIENT(AnalysedBody, TGxBodyDLNode)
KWTG_REGISTER_TRANSIENT(AnalysedTSpline, TGxTSBodyDLNode)

namespace {

// Analyses that show lines on the body.
template <class BodyDL>
void DrawLines(BodyDL& body, const MIxENTITY& live, const AnalysisPass::Analyses& analyses, TGxGraphicsContext& view,
               const OlGeMatrix3d& toWorld) {
  const GRxPushedState state(view.GetDrawTarget());
  view.GetDrawTarget()->SetModelingMatrix(toWorld);
  view.GetDrawTarget()->SetColor(GRxColor(0.1f, 0.3f, 0.75f, 1));
  for (const auto& analysis : analyses) {
    TGxAnalysisStyle* style = analysis->GetStyle().GetTarget();
    if (const auto* comb = dynamic_cast<TGxCurvatureCombAnalysisStyle*>(style))
      for (const MIxFACE& face : mix::get_all_faces(live)) DrawCurvatureCombs(face, *comb, *view.GetDrawTarget());

    if (!style || !style->IsCrossSection()) continue;
    constexpr std::int32_t c_sections = 12;
    const BBox box = body.GetBoundingBox();
    for (std::int32_t i = 0; i < c_sections; ++i) {
      // Planes lie in the middle of 12 equal slices, so none falls on an end of the box: from x =
      // 0 to 24 they stand at 1, 3 and so on up to 23.
      const double x = box.min.x + (box.max.x - box.min.x) * (i + 0.5) / c_sections;
      // The box is in the body's own coordinates; taking the axis to the world along with the
      // point makes the sections turn with the body.
      const OlGePlane plane(toWorld * OlGePoint3d(x, 0, 0), toWorld * OlGeVector3d::kXAxis);
      GRxSlicerCapper1Q1H3Q cut;
      cut.SetPlanes(GRxSlicerCapper::Half, {&plane, 1}, toWorld);
      body.Draw(BodyDrawMask::SliceOutline, &view, view.GetPrimAttrCtx(), &cut);
    }
  }
}

}  // namespace

void AnalysedBody::RealizeNode(TGxRealizationContext* context) {
  // The level that is chosen suits the analyses.
  const TGxRenderContext& render = *context->GetRenderContext();
  // Has a name so that it lives until the base class is done.
  const AnalysisPass analyses(AnalysisPass::InForce(render), *render.GraphicsContext());
  TGxBodyDLNode::RealizeNode(context);
}

void AnalysedBody::Render(TGxRenderContext* context) {
  TGxGraphicsContext& view = *context->GraphicsContext();
  const AnalysisPass::Analyses inForce = AnalysisPass::InForce(*context);
  const AnalysisPass analyses(inForce, view);
  // Handlers have to be in the builder before the base class renders below.
  analyses.InstallHandlers([&](std::int32_t slot, TGxAnalysisStyle& style) {
    m_bodyDL.GetBuilder()->SetSpecialHandler(slot, style.GetSpecialHandler());
  });
  TGxBodyDLNode::Render(context);

  const GRxPushedState state(view.GetDrawTarget());
  view.GetDrawTarget()->SetModelingMatrix(context->NetXform());
  analyses.Draw(3, [&](TGxAnalysisStyleAttribute& analysis) {
    // Without a face list an analysis covers the whole body, otherwise just the faces listed.
    if (!analysis.UseFaceList()) return m_bodyDL.DrawFaces(&view, view.GetPrimAttrCtx());
    for (const MIxDualCurrency& face : analysis.GetFaceList()) m_bodyDL.DrawFace(face, &view, view.GetPrimAttrCtx());
  });
  DrawLines(m_bodyDL, m_bodyDL.GetBody(), inForce, view, context->NetXform());
}

void AnalysedTSpline::Render(TGxRenderContext* context) {
  TGxTSBodyDLNode::Render(context);
  DrawLines(m_bodyDL, m_bodyDL.GetBody().GetEntity(), AnalysisPass::InForce(*context), *context->GraphicsContext(),
            context->NetXform());
}
