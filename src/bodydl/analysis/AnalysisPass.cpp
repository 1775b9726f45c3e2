#include "bodydl/analysis/AnalysisPass.h"

#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/attributes/TGxTexturePrimAttr.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxSceneContext.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"

#include <cmath>

AnalysisPass::Analyses AnalysisPass::InForce(const TGxSceneContext& context) {
  Analyses analyses;
  std::vector<SmartPtr<TGxAttribute>> found;
  const SmartPtr<TGxAttributeStack> stack = context.AttributeStack();
  if (stack) stack->FindAll(typeid(TGxAnalysisStyleAttribute), found);
  for (const auto& attribute : found) {
    if (!context.Concerns(*attribute)) continue;
    SmartPtr<TGxAnalysisStyleAttribute> analysis = static_cast<TGxAnalysisStyleAttribute*>(attribute.get());
    const RSeRef<TGxAnalysisSetup> setup = analysis->GetSetup();
    if (setup.HasTarget() && !setup->IsPart()) {
      analysis->ClearFaces();
      setup->GetFaceList(analysis->GetFaceList(), false);
    }
    analyses.push_back(analysis);
  }
  return analyses;
}

AnalysisPass::Analyses AnalysisPass::Among(const std::vector<SmartPtr<TGxAttribute>>& attributes) {
  Analyses analyses;
  for (const auto& attribute : attributes)
    if (auto* analysis = dynamic_cast<TGxAnalysisStyleAttribute*>(attribute.get())) analyses.push_back(analysis);
  return analyses;
}

// Of a body's diagonal. Finer facets show nothing new, and a document could ask for millions on each face.
constexpr double c_finestFacet = 0.002;

// The user may want finer facets than the styles do.
static double LimitFacetLength(double length) {
  const std::uint32_t options = TGxDisplayPreferences::GetDisplayPreferences()->GetFacetingOptions();
  const std::uint32_t halvings = (options & TGxDisplayPreferences::FacetLength) >> 12;
  const double limit = std::ldexp(1.0, -static_cast<int>(halvings));
  return halvings && (length == 0 || length > limit) ? limit : length;
}

AnalysisPass::AnalysisPass(Analyses analyses, TGxGraphicsContext& view)
    : m_analyses(std::move(analyses)),
      m_view(view),
      m_outerFacetLength(view.GetMaxFacetLength()),
      m_outerHandlers(view.GetSpecialHandlerMask()) {
  std::erase_if(m_analyses, [](const auto& analysis) { return !analysis->GetStyle().HasTarget(); });
  if (IsEmpty()) return;
  double length = 0;
  std::int32_t handlers = 0;
  for (const auto& analysis : m_analyses) {
    const RSeRef<TGxAnalysisStyle> style = analysis->GetStyle();
    const double wanted = style->GetMaxFacetLength();
    if (wanted > 0 && (length == 0 || wanted < length)) length = std::max(wanted, c_finestFacet);
    if (style->GetSpecialHandlerSlot() >= 0) handlers |= 1 << style->GetSpecialHandlerSlot();
  }
  m_view.SetMaxFacetLength(LimitFacetLength(length));
  m_view.SetSpecialHandlerMask(handlers);
}

AnalysisPass::~AnalysisPass() {
  m_view.SetMaxFacetLength(m_outerFacetLength);
  m_view.SetSpecialHandlerMask(m_outerHandlers);
}

void AnalysisPass::LeaveViewAsItIs() {
  m_outerFacetLength = m_view.GetMaxFacetLength();
  m_outerHandlers = m_view.GetSpecialHandlerMask();
}

bool AnalysisPass::NeedsOwnMeshes() const {
  return !IsEmpty() && (m_view.GetMaxFacetLength() > 0 || m_view.GetSpecialHandlerMask());
}

void AnalysisPass::InstallHandlers(const std::function<void(std::int32_t, TGxAnalysisStyle&)>& install) const {
  for (const auto& analysis : m_analyses) {
    TGxAnalysisStyle& style = *analysis->GetStyle().GetTarget();
    if (style.GetSpecialHandlerSlot() >= 0) install(style.GetSpecialHandlerSlot(), style);
  }
}

void AnalysisPass::Draw(std::int32_t depth, const std::function<void(TGxAnalysisStyleAttribute&)>& drawFaces) const {
  constexpr std::int32_t c_priority = 100;  // above all that bodies say of their looks
  TGxMultiPassPrimAttr onePass(c_priority);
  onePass.AddPass(new TGxPrimAttrStack);
  onePass.SetMode(TGxMultiPassPrimAttr::PlainFirst);
  TGxDepthPriorityPrimAttr above(depth, c_priority);
  TGxTexturePrimAttr notTheBodys(-1, 0, nullptr, c_priority);
  for (const auto& analysis : m_analyses) {
    TGxAnalysisStylePrimAttr look(analysis->GetStyle(), analysis->GetSetup(), c_priority);
    TGxPrimAttrCtx::Scope scope(*m_view.GetPrimAttrCtx(), m_view.GetDrawTarget());
    scope.Apply(onePass);
    scope.Apply(above);
    scope.Apply(notTheBodys);
    scope.Apply(look);
    if (analysis->GetStyle()->ColorsFaces()) drawFaces(*analysis);
  }
}
