/*
 * Shows analysis styles on a solid body by drawing its faces again over the body. The analyses in
 * force are picked first, then the view and the list's builder are told what meshes they need,
 * before the body is activated. The body itself is drawn with plain faces, and DrawAnalyses adds
 * the extra passes on top. The view's facet length and special handler mask carry the request from
 * the early steps to the last one, which sets both back to 0.
 */
#include "modelnodes/body/BodyAnalyses.h"

#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/solid/TGxBodyDisplayList.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "modelnodes/body/BodyDrawing.h"
#include "modelnodes/body/PMxCompiledBodyAttribute.h"

static constexpr std::int32_t c_aboveBodysLook = 100;  // priority; above that of its single faces, too

BodyAnalyses AnalysesInForce(const PMxCompiledBodyAttribute& inputs, const TGxSceneContext& context) {
  if (!inputs.GetAnalysisStyleAttr() || !inputs.IsActivePart()) return {};
  BodyAnalyses analyses = AnalysisPass::InForce(context);
  // DrawAnalyses reads the face lists and looks nothing up itself, so the faces have to be found
  // here.
  AnalysisPass(analyses).LookUpFaces();
  return analyses;
}

bool AskForAnalysisMeshes(TGxBodyDisplayList& list, TGxGraphicsContext& view, const BodyAnalyses& analyses) {
  const AnalysisPass pass(analyses);
  if (pass.IsEmpty()) return false;
  pass.AskForFacetLength(view);
  pass.AskForHandlers(view, [&](std::int32_t slot, TGxAnalysisStyle& style) {
    list.GetBuilder()->SetSpecialHandler(slot, style.GetSpecialHandler());
  });
  // Either one is enough: length 0 with a mask of 4 gives true, while 0 and 0 give false and leave
  // the list's refacet setting as it was.
  const bool needsOwnMeshes = view.GetMaxFacetLength() > 0 || view.GetSpecialHandlerMask();
  if (needsOwnMeshes) list.SetRefacetAtWill(true);
  return needsOwnMeshes;
}

void BeginPlainFaces(TGxBodyDisplayList& list) {
  const SmartPtr<TGxMultiPassPrimAttr> onePass = new TGxMultiPassPrimAttr(c_aboveBodysLook);
  onePass->AddPass(new TGxPrimAttrStack);
  onePass->SetMode(TGxMultiPassPrimAttr::PlainFirst);
  const SmartPtr<TGxPrimAttrStack> faces = list.GetAttributes(BodyGroup::Faces, true);
  if (!faces) return;
  // The mark goes in before the push, so that the one Pop in PlainFacesEnd takes away this
  // attribute and nothing older.
  faces->Mark();
  faces->Push(onePass);
}

PlainFacesEnd::PlainFacesEnd(TGxBodyDisplayList* list) {
  if (list) m_faces = list->GetAttributes(BodyGroup::Faces, false);
}

PlainFacesEnd::~PlainFacesEnd() {
  if (m_faces) m_faces->Pop();
}

static bool HasSeeThroughCaps(FBx::BodyType type, const GRxMaterial& body, const TGxGraphicsContext& view) {
  // All three must hold: a solid of transparency 0.4 passes in a style that shows caps, but one of
  // transparency 1 does not, nor does a surface.
  return type != FBx::Surface && body.GetTransparency() < 1 && TGxVisualStyle::ShowsCaps(view.GetVisualStyle());
}

// The members are undone in reverse order: the attribute scope ends while m_sides still lives, and
// the pushed state goes last, after all that was changed on the target.
FacesLikeBody::FacesLikeBody(TGxBodyDisplayList& list, const TGxRenderContext& render,
                             const TGxSceneSliceCapAttr* section, FBx::BodyType type, const GRxMaterial& ofBody)
    : m_state(render.GraphicsContext()->GetDrawTarget()),
      m_sides(HiddenSides(list, render, HasSeeThroughCaps(type, ofBody, *render.GraphicsContext())), c_aboveBodysLook),
      m_attributes(*render.GraphicsContext()->GetPrimAttrCtx(), render.GraphicsContext()->GetDrawTarget()) {
  m_attributes.Apply(m_sides);
  if (!section || !PMxCompiledBodyAttribute::Of(render)->IsCapped()) return;
  const TGxCut cut = section->CutInWorld(&render).Through(list.GetBoundingBox(), render.NetXform());
  render.GraphicsContext()->GetDrawTarget()->AddSlicingPlanes(cut.Planes(), cut.mode == TGxCut::ByBoth);
}

void DrawAnalyses(TGxBodyDisplayList& list, const TGxRenderContext& render, const BodyAnalyses& analyses,
                  const TGxSceneSliceCapAttr* section, FBx::BodyType type, const GRxMaterial& ofBody) {
  if (analyses.empty()) return;
  constexpr std::int32_t c_aboveBody = 3;
  TGxGraphicsContext& view = *render.GraphicsContext();
  AnalysisPass(analyses).Draw(view, c_aboveBody, [&](TGxAnalysisStyleAttribute& analysis) {
    // Made anew for each analysis and gone when the callback returns, so culling and slicing
    // planes do not pile up. An analysis without a face list takes one DrawFaces; one that lists
    // three faces takes three DrawFace calls.
    const FacesLikeBody likeBody(list, render, section, type, ofBody);
    if (!analysis.UseFaceList()) return list.DrawFaces(&view, view.GetPrimAttrCtx());
    for (const MIxDualCurrency& face : analysis.GetFaceList()) list.DrawFace(face, &view, view.GetPrimAttrCtx());
  });
  view.SetMaxFacetLength(0);
  view.SetSpecialHandlerMask(0);
}
