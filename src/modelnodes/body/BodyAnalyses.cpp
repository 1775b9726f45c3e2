#include "modelnodes/body/BodyAnalyses.h"

#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/solid/TGxBodyDisplayList.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "modelnodes/body/BodySectionCaps.h"
#include "modelnodes/body/PMxCompiledBodyAttribute.h"

BodyAnalyses AnalysesInForce(const PMxCompiledBodyAttribute& inputs, const TGxSceneContext& context) {
  if (!inputs.GetAnalysisStyleAttr() || !inputs.IsActivePart()) return {};
  BodyAnalyses analyses = AnalysisPass::InForce(context);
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
  const bool needsOwnMeshes = view.GetMaxFacetLength() > 0 || view.GetSpecialHandlerMask();
  if (needsOwnMeshes) list.SetRefacetAtWill(true);
  return needsOwnMeshes;
}

void BeginPlainFaces(TGxBodyDisplayList& list) {
  constexpr std::int32_t c_priority = 100;  // above the passes of single faces
  const SmartPtr<TGxMultiPassPrimAttr> onePass = new TGxMultiPassPrimAttr(c_priority);
  onePass->AddPass(new TGxPrimAttrStack);
  onePass->SetMode(TGxMultiPassPrimAttr::PlainFirst);
  const SmartPtr<TGxPrimAttrStack> faces = list.GetAttributes(BodyGroup::Faces, true);
  if (!faces) return;
  faces->Mark();
  faces->Push(onePass);
}

PlainFacesEnd::PlainFacesEnd(TGxBodyDisplayList* list) {
  if (list) m_faces = list->GetAttributes(BodyGroup::Faces, false);
}

PlainFacesEnd::~PlainFacesEnd() {
  if (m_faces) m_faces->Pop();
}

void DrawAnalyses(TGxBodyDisplayList& list, TGxGraphicsContext& view, const BodyAnalyses& analyses, BodyCut* cut) {
  if (analyses.empty()) return;
  constexpr std::int32_t c_aboveBody = 3;
  AnalysisPass(analyses).Draw(view, c_aboveBody, [&](TGxAnalysisStyleAttribute& analysis) {
    if (cut) return cut->Draw(list, BodyDrawMask::Faces);
    if (!analysis.UseFaceList()) return list.DrawFaces(&view, view.GetPrimAttrCtx());
    for (const MIxDualCurrency& face : analysis.GetFaceList()) list.DrawFace(face, &view, view.GetPrimAttrCtx());
  });
  view.SetMaxFacetLength(0);
  view.SetSpecialHandlerMask(0);
}
