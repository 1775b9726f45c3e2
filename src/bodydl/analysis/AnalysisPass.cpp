/*
 * Draws the faces of a body once more for each surface analysis that is shown, on top of its usual
 * looks. Before that, the analyses can look up their faces and ask the view for finer facets and
 * special handlers. Those requests overwrite settings of the view, so an AnalysisSettingsKept must
 * be made before them; it puts the old values back when it goes.
 */
#include "bodydl/analysis/AnalysisPass.h"

#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/engine/ViewTolerance.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/attributes/TGxTexturePrimAttr.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"

#include <algorithm>

AnalysisPass::Attributes AnalysisPass::InForce(const TGxSceneContext& context) {
  Attributes shown;
  for (const auto& analysis : FindAllAttrs<TGxAnalysisStyleAttribute>(&context))
    if (analysis->IsShown()) shown.push_back(analysis);
  return shown;
}

AnalysisPass::AnalysisPass(const Attributes& attributes) {
  for (const SmartPtr<TGxAttribute>& attribute : attributes)
    if (auto* analysis = RSe::Cast<TGxAnalysisStyleAttribute>(attribute.get()); analysis && analysis->IsShown())
      m_analyses.push_back(analysis);
}

void AnalysisPass::LookUpFaces() const {
  for (TGxAnalysisStyleAttribute* analysis : m_analyses) {
    const RSeRef<TGxAnalysisSetup> setup = analysis->GetSetup();
    if (!setup.HasTarget() || setup->IsPart()) continue;
    // Emptied first, so that faces from an earlier lookup do not linger in the list that is filled
    // next.
    analysis->ClearFaces();
    setup->GetFaceList(analysis->GetFaceList(), false);
  }
}

// The smallest wish above 0 wins, but never below the finest length: with a finest of 0.1, wishes
// of 0.5 and 0.02 give 0.1. If no analysis has a wish, 0 goes to LimitFacetLength.
void AnalysisPass::AskForFacetLength(TGxGraphicsContext& view) const {
  double length = 0;
  for (const TGxAnalysisStyleAttribute* analysis : m_analyses) {
    const double wanted = analysis->GetStyle()->GetMaxFacetLength();
    if (wanted > 0 && (length == 0 || wanted < length)) length = std::max(wanted, FinestFacetLength());
  }
  view.SetMaxFacetLength(LimitFacetLength(length));
}

void AnalysisPass::AskForHandlers(TGxGraphicsContext& view, const Install& install) const {
  std::int32_t handlers = 0;
  for (const TGxAnalysisStyleAttribute* analysis : m_analyses) {
    TGxAnalysisStyle& style = *analysis->GetStyle().GetTarget();
    const std::int32_t slot = style.GetSpecialHandlerSlot();
    if (slot < 0) continue;
    // One bit for each slot: slots 0 and 3 give 1 | 8 = 9. A negative slot means no handler and
    // must not reach the shift.
    handlers |= 1 << slot;
    install(slot, style);
  }
  view.SetSpecialHandlerMask(handlers);
}

void AnalysisPass::Draw(TGxGraphicsContext& view, std::int32_t depth, const DrawFaces& drawFaces) const {
  constexpr std::int32_t c_priority = 100;  // above all that bodies say of their looks
  TGxMultiPassPrimAttr onePass(c_priority);
  onePass.AddPass(new TGxPrimAttrStack);
  onePass.SetMode(TGxMultiPassPrimAttr::PlainFirst);
  TGxDepthPriorityPrimAttr above(depth, c_priority);
  TGxTexturePrimAttr notTheBodys(-1, 0, nullptr, c_priority);
  for (TGxAnalysisStyleAttribute* analysis : m_analyses) {
    // Declared before the scope, and so destroyed after it: the look outlives the scope it is
    // applied to.
    TGxAnalysisStylePrimAttr look(analysis->GetStyle(), analysis->GetSetup(), c_priority);
    TGxPrimAttrCtx::Scope scope(*view.GetPrimAttrCtx(), view.GetDrawTarget());
    scope.Apply(onePass);
    scope.Apply(above);
    scope.Apply(notTheBodys);
    scope.Apply(look);
    if (analysis->GetStyle()->ColorsFaces()) drawFaces(*analysis);
  }
}

// Holds a reference to the view, which must therefore outlive this object.
AnalysisSettingsKept::AnalysisSettingsKept(TGxGraphicsContext& view)
    : m_view(view), m_facetLength(view.GetMaxFacetLength()), m_handlers(view.GetSpecialHandlerMask()) {}

AnalysisSettingsKept::~AnalysisSettingsKept() {
  m_view.SetMaxFacetLength(m_facetLength);
  m_view.SetSpecialHandlerMask(m_handlers);
}
