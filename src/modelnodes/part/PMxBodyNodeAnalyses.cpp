// What analyses add to the drawing of a body node.

#include "bodydl/analysis/TGxToleranceAnalysisAttribute.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "host/framework/services/IFx3daUtils.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "modelnodes/body/BodyAnalyses.h"
#include "modelnodes/body/PMxBodyNodeUtil.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

// Surrounds the drawing of a body with what analyses and tolerances ask for. BeginAnalysisHandling
// comes before the body is drawn: it activates the node if the analyses need it for their meshes,
// then begins the plain faces that PlainFacesEnd closes in DrawInLook. EndAnalysisHandling follows
// the drawing and puts the analyses on top from the same display list. ToleranceAnalysisHandling
// comes last and draws the faces that carry tolerances once more, each in the colour of its
// status, but only while the part is being edited inside an assembly.
void PMxBodyNode::BeginAnalysisHandling(TGxGraphicsContext* graphics, BodyAnalyses& analyses) {
  if (!graphics) return;
  if (AskForAnalysisMeshes(m_bodyDL, *graphics, analyses)) Activate();
  BeginPlainFaces(m_bodyDL);
}

void PMxBodyNode::EndAnalysisHandling(TGxRenderContext* render, BodyAnalyses& analyses, TGxSceneSliceCapAttr* section,
                                      GRxMaterial& faces, TGxSectionViewAttr*) {
  if (!analyses.empty() && render && render->GraphicsContext())
    DrawAnalyses(m_bodyDL, *render, analyses, section, GetType(), faces);
}

// --- The state of tolerances -----------------------------------------------------------------------------------------

namespace {

// The body's part is being edited where the context stands.
bool IsEditedInAssembly(const TGxScenePath& path) {
  TGxScenePath part = PathInDocument(path);
  const TGxScenePath::Node root = part.Root();
  const auto* document = RSe::Service<IFxDocument>(root);
  if (!document || document->GetDocumentType() != IFxDocument::Assembly) return false;
  // Both paths have to start below the root to be comparable. Pop takes off the last node, so that
  // an occurrence one step above it is compared, and an empty rest is refused before it could
  // equal an empty edited occurrence.
  part.MakeRelativeTo(root);
  part.Pop();
  return !part.Empty() && part == EditedOccurrence(FindAttr<TGxEditTargetAttr>(*root.GetTarget()).get());
}

}  // namespace

bool PMxBodyNode::HasToleranceAnalysis() const {
  const PMxPartNode* part = m_partNode.GetTarget();
  return part && FindAttr<TGxToleranceAnalysisAttribute>(*part);
}

void PMxBodyNode::ToleranceAnalysisHandling(TGxRenderContext* render, TGxSceneSliceCapAttr* section,
                                            GRxMaterial& material, TGxSectionViewAttr*) {
  TGxGraphicsContext* view = render ? render->GraphicsContext() : nullptr;
  if (!view || !HasToleranceAnalysis() || !IsEditedInAssembly(render->Path())) return;
  // HasToleranceAnalysis() has already found both the part and this attribute, so neither is
  // tested again.
  const auto analysis = FindAttr<TGxToleranceAnalysisAttribute>(*m_partNode.GetTarget());
  const auto* annotations = RSe::Service<IFx3daUtils>(this);
  if (!annotations) return;
  std::vector<MIxDualCurrency> faces;
  bool showUnheld = false;
  annotations->GetToleranceFaces(faces, showUnheld);

  constexpr std::int32_t c_priority = 100, c_depth = 3;  // above all that the body says of its look
  TGxMultiPassPrimAttr onePass(c_priority);
  onePass.AddPass(new TGxPrimAttrStack);
  TGxDepthPriorityPrimAttr above(c_depth, c_priority);
  const FacesLikeBody likeBody(m_bodyDL, *render, section, GetType(), material);
  for (const MIxDualCurrency& face : faces) {
    // The colour differs from face to face, so this attribute and its scope are made anew in each
    // turn, while the two attributes above serve all faces.
    TGxColorMaterialPrimAttr status(TGxToleranceAnalysisAttribute::GetColor(analysis->GetFaceStatus(face), showUnheld),
                                    c_priority);
    TGxPrimAttrCtx::Scope scope(*view->GetPrimAttrCtx(), view->GetDrawTarget());
    scope.Apply(onePass);
    scope.Apply(above);
    scope.Apply(status);
    DrawFace(face, view, view->GetPrimAttrCtx());
  }
}
