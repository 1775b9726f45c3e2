/*
 * Draws the toleranced faces of a body once more, in the colour of their analysis status and with
 * raised depth priority. This happens only if the part carries the analysis and is the occurrence
 * being edited within an assembly, which is found by comparing scene paths.
 */
#include "bodydl/analysis/TGxToleranceAnalysisAttribute.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/IFx3daUtils.h"
#include "host/framework/IFxAssemblyUtil.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "modelnodes/part/BodyDrawing.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

namespace {

// Below the root; empty when nothing is.
TGxScenePath EditedOccurrence(const TGxSceneNode& root) {
  const SmartPtr<TGxAttributeStack> stack = root.GetAttributeStack();
  const SmartPtr<TGxEditTargetAttr> target = stack ? stack->FindEditTargetAttr() : nullptr;
  const TGxScenePath* edited = target ? target->GetOccurrencePath() : nullptr;
  if (!edited || !edited->Top().HasTarget()) return {};
  // The path being drawn is compared with this one, so a path ending in a cached node is
  // translated first. Without the utility it stays empty, which counts as nothing being edited.
  if (!edited->Top()->IsCachedNode()) return *edited;
  TGxScenePath live;
  if (const auto* assemblies = RSe::Find<IFxAssemblyUtil>(RSe::StaticInterfaceSet(), UTxGuidForIFxAssemblyUtil))
    assemblies->GetLivePath(*edited, live);
  return live;
}

// The body's part is being edited where the context stands.
bool IsEditedInAssembly(const TGxScenePath& path) {
  const TGxScenePath::Node root = path.Root();
  const auto* document = RSe::Find<IFxDocument>(RSe::InterfaceSet(root), UTxGuidForIFxDocument);
  if (!document || document->GetDocumentType() != IFxDocument::Assembly) return false;
  TGxScenePath part = path;
  part.MakeRelativeTo(root);
  // The path ends at the body; without that last node it ends at the part, as the edit target
  // does.
  part.Pop();
  // Two empty paths would be equal, so a body with nothing above it but the root is ruled out
  // first.
  return !part.Empty() && part == EditedOccurrence(*root.GetTarget());
}

}  // namespace

void DrawToleranceStatus(PMxBodyNode& node, TGxRenderContext& render) {
  const PMxPartNode* part = node.GetPartNode().GetTarget();
  const auto analysis = part ? FindAttr<TGxToleranceAnalysisAttribute>(*part) : nullptr;
  const auto* annotations = RSe::Find<IFx3daUtils>(RSe::InterfaceSet(&node), UTxGuidForIFx3daUtils);
  if (!analysis || !annotations || !IsEditedInAssembly(render.Path())) return;
  std::vector<MIxDualCurrency> faces;
  bool showUnheld = false;
  annotations->GetToleranceFaces(faces, showUnheld);

  constexpr std::int32_t c_priority = 100, c_depth = 3;  // above all that the body says of its look
  TGxMultiPassPrimAttr onePass(c_priority);
  onePass.AddPass(new TGxPrimAttrStack);
  TGxDepthPriorityPrimAttr above(c_depth, c_priority);
  TGxGraphicsContext* view = render.GraphicsContext();
  for (const MIxDualCurrency& face : faces) {
    TGxColorMaterialPrimAttr status(TGxToleranceAnalysisAttribute::GetColor(analysis->GetFaceStatus(face), showUnheld),
                                    c_priority);
    // Declared after the attributes it applies, so it ends before the face's status colour is
    // destroyed and before the next face begins.
    TGxPrimAttrCtx::Scope scope(*view->GetPrimAttrCtx(), view->GetDrawTarget());
    scope.Apply(onePass);
    scope.Apply(above);
    scope.Apply(status);
    node.DrawFace(face, view, view->GetPrimAttrCtx());
  }
}
