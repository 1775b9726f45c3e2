// Drawing a body node at once, and picking in it.

#include "framework/attributes/VisibilityAttributes.h"
#include "framework/outlines/PMxBodyOutline.h"
#include "host/runtime/RSeInterfaces.h"
#include "host/scene/nodes/TGxCompiledSceneNode.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/utility/Held.h"
#include "modelnodes/body/BodyAnalyses.h"
#include "modelnodes/body/BodyDrawing.h"
#include "modelnodes/body/BodyFilter.h"
#include "modelnodes/body/BodyLook.h"
#include "modelnodes/body/BodySectionCaps.h"
#include "modelnodes/body/PMxCompiledBodyAttribute.h"
#include "modelnodes/part/ModelAttributes.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

#include <optional>

// --- Steps that realizing takes too ----------------------------------------------------------------------------------

PMxBodyNode::DrawingSettingsKept::DrawingSettingsKept(PMxBodyNode& node, TGxGraphicsContext& view)
    : m_list(node.m_bodyDL), m_view(view), m_analysis(view), m_refacetsAtWill(m_list.GetRefacetAtWill()) {}

// Runs on early returns too. The view's attribute context outlives this drawing, so it must not go
// on pointing to a statistic of it.
PMxBodyNode::DrawingSettingsKept::~DrawingSettingsKept() {
  m_list.SetRefacetAtWill(m_refacetsAtWill);
  m_view.GetPrimAttrCtx()->SetInstancingStatistic(nullptr);
}

// Deep inside an assembly there are too many bodies to tessellate each for the view, unless it is about this one.
void PMxBodyNode::RefacetAtwill(TGxRenderContext* render, PMxPartRoleAttr* role) {
  if (!render || !render->GraphicsContext()) return;
  constexpr std::size_t c_deep = 4;
  const TGxScenePath& path = render->Path();
  const TGxScenePath* edited = role ? role->GetOccurrencePath() : nullptr;
  const bool isEditedInPlace = edited && RSe::Cast<PMxPartNode>(edited->Top().GetTarget());
  const bool isForQuality = render->GraphicsContext()->GetDerivedDeviceTolerance() < 1;
  m_bodyDL.SetRefacetAtWill(path.Size() < c_deep || isEditedInPlace || isForQuality || path.Top() != this ||
                            m_subType == Weldment);
  // A tolerance below 1 asks for finer facets, and the user's option decides whether the body is
  // activated for them.
  if (isForQuality && DisplayPreferences().GetFacetingOptions() & TGxDisplayPreferences::ActivatesForQuality)
    Activate();
}

// Without a view the default filter applies, and a body without a role attribute is filtered as an
// active one.
static BodyFilter FilterOf(const TGxGraphicsContext* graphics, const PMxPartRoleAttr* role) {
  return graphics ? BodyFilter::OfPartBody(*graphics, role ? role->GetRole() : PMxPartRoleAttr::Active) : BodyFilter();
}

std::int32_t PMxBodyNode::GenerateFilter(TGxGraphicsContext* graphics, PMxPartRoleAttr* role) {
  return FilterOf(graphics, role).mask;
}

bool PMxBodyNode::DoBlankFace(TGxGraphicsContext* graphics, PMxPartRoleAttr* role) {
  return FilterOf(graphics, role).onlyHides;
}

void PMxBodyNode::DrawInLook(TGxRenderContext& render, const BodyLook& look, BodyCut* cut, BodyAnalyses& analyses) {
  // The look is set first and therefore released last: plainFaces, declared later, ends the plain
  // faces while the look is still in force. BeginPlainFaces runs only if there are analyses, so
  // only then does plainFaces get a list to end.
  const BodyLookInForce inForce(look, m_bodyDL, render);
  if (!analyses.empty()) BeginAnalysisHandling(render.GraphicsContext(), analyses);
  const PlainFacesEnd plainFaces(analyses.empty() ? nullptr : &m_bodyDL);
  DrawBody(m_bodyDL, look, *render.GraphicsContext(), cut);
}

// --- The node that an assembly shows instead -------------------------------------------------------------------------

PMxBodyNode* PMxBodyNode::ShownInstead(TGxSceneContext* context, TGxCompiledAttribute* compiled, PMxBodyNode*& found) {
  // Compiled inputs already hold the answer; otherwise the attributes of the context are searched.
  const auto* inputs = RSe::Cast<PMxCompiledBodyAttribute>(compiled);
  found = inputs ? inputs->GetOverrideBodyNode().GetTarget() : GetOverrideBodyNode(context);
  // The found node is handed out even if it is hidden or is this node itself. Only the return
  // value tells whether it takes over.
  return found && found != this && found->IsVisible() ? found : nullptr;
}

PMxBodyNode* PMxBodyNode::ShownInstead(TGxSceneContext& context) {
  PMxBodyNode* found;
  return ShownInstead(&context, context.CompiledAttribute(), found);
}

// After false, other may still point to a node, for example a hidden one, so it may be used only
// after true.
bool PMxBodyNode::IsOverrideBody(TGxRenderContext* render, TGxCompiledAttribute* compiled, PMxBodyNode*& other) {
  return ShownInstead(render, compiled, other);
}

// Returns all hints unless an override attribute of this occurrence names the very node that is
// shown, which gives 16. All doubtful cases, such as a missing attribute stack, fall back to all
// hints.
std::int32_t PMxBodyNode::GetDrawHints(TGxRenderContext* context) {
  constexpr std::int32_t c_every = -1, c_overridden = 16;
  const bool isAsked = context && context->GetStatistics()->flags & TGxRenderStatistics::WantsDrawHints;
  PMxBodyNode* other = isAsked && context->CompiledAttribute() ? ShownInstead(*context) : nullptr;
  if (!other || RSe::InterfaceSet(other) == RSe::InterfaceSet(context->Path().Root())) return c_every;

  const SmartPtr<TGxAttributeStack> stack = context->AttributeStack();
  if (!stack) return c_every;
  bool isOfThisNode = false;
  for (const SmartPtr<TGxAttribute>& attribute : *stack) {
    const NodeOverride* candidate = NodeOverride::Of(*attribute);
    if (!candidate || !context->Concerns(*attribute)) continue;
    if (candidate->GetOverrideNode(false) == other) return c_overridden;
    // Remembered across the whole loop, because a later attribute may still name the shown node
    // and end the search with the other answer.
    isOfThisNode = isOfThisNode || (attribute->GetOccurrencePath() && attribute->GetOccurrencePath()->Top() == this);
  }
  if (isOfThisNode && context->CompiledSceneNode())
    *context->CompiledSceneNode()->RecordFlags() |= TGxCompiledSceneNode::OverrideIsOfOccurrence;
  return c_every;
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

// Whether a body throws a shadow is up to the user, for surfaces and for what can be seen through.
static bool HasShadow(const PMxBodyNode& node, const BodyLook& look) {
  if (node.IsConstructionSurface() && !node.IsShrinkWrap() &&
      !DisplayPreferences().GetShadowOption(TGxDisplayPreferences::SurfaceBodyShadow))
    return false;
  // GetTransparency() works as opacity here: 0 is invisible and 1 opaque, as IsSeenThrough reads
  // it too. Faces at 0.3 are there and throw a shadow; at 0 it takes visible edges or the user's
  // option.
  const bool isThere = (look.HasFaces() && look.colors.faceMaterial.GetTransparency() > 0) ||
                       (look.mask & BodyDrawMask::Edges && look.colors.edgeColor.alpha > 0);
  return isThere || DisplayPreferences().GetShadowOption(TGxDisplayPreferences::TransparentBodyShadow);
}

// Draws straight into the view, without a list. An override node takes over first, unless the
// statistics say to ignore overrides; then follow the look, the cut body, and the analyses and
// tolerances over it.
void PMxBodyNode::Render(TGxRenderContext* context) {
  TGxGraphicsContext* view = context ? context->GraphicsContext() : nullptr;
  if (!view) return;
  m_bodyDL.GetBuilder()->SetAspect(BodyDLEngine::CoalescedItemsAspect, true);
  const bool mayHandOver = !(context->GetStatistics()->flags & TGxRenderStatistics::IgnoresOverrides);
  if (PMxBodyNode* other = nullptr; mayHandOver && IsOverrideBody(context, context->CompiledAttribute(), other))
    return other->Render(context);

  // Counted only after the hand-over, so a body drawn by its override is counted once, by that
  // node.
  ++context->GetStatistics()->drawnBodies;
  PopulateWhenNeeded();
  const SmartPtr<PMxCompiledBodyAttribute> inputs = Inputs(*context);
  const DrawingSettingsKept kept(*this, *view);
  RefacetAtwill(context, inputs->GetRoleAttr());
  BodyLook look = PartBodyLook::InView(Kind(), *inputs, *view);
  const bool isShadow = view->IsRenderStyleOn(TGxRenderStyle::ShadowPass);
  // A shadow pass needs only the shape of the body, so analyses are left out of it.
  BodyAnalyses analyses = look.HasFaces() && !isShadow ? AnalysesInForce(*inputs, *context) : BodyAnalyses();

  // False means that the section took the whole body away, so no analysis or tolerance colours may
  // be drawn in its place.
  if ((!isShadow || HasShadow(*this, look)) && !RenderInLook(*context, *inputs, look, analyses)) return;
  if (!analyses.empty()) view->SetRenderStyle(TGxRenderStyle::TransparentContent, true);
  EndAnalysisHandling(context, analyses, inputs->GetSCAttr(), look.colors.faceMaterial, nullptr);
  ToleranceAnalysisHandling(context, inputs->GetSCAttr(), look.colors.faceMaterial, nullptr);
}

// Bodies of other documents stay whole, or go with all that is cut away. False: it is gone.
bool PMxBodyNode::RenderInLook(TGxRenderContext& render, const PMxCompiledBodyAttribute& inputs, const BodyLook& look,
                               BodyAnalyses& analyses) {
  TGxGraphicsContext& view = *render.GraphicsContext();
  const bool ignoresSection = view.IsRenderStyleOn(TGxRenderStyle::EdgesAndSilhouettes);
  // Edges and silhouettes are drawn uncut, so that style drops the section along with its caps.
  TGxSceneSliceCapAttr* section = inputs.IsSliced() && !ignoresSection ? inputs.GetSCAttr() : nullptr;
  std::optional<BodyCut> cut;
  if (section) {
    // In a shadow pass even a solid counts as open.
    const bool isClosed = GetType() != FBx::Surface && !view.IsRenderStyleOn(TGxRenderStyle::ShadowPass);
    cut.emplace(section, nullptr, look.colors, isClosed, render);
    // If capping is not enabled for this document, the cut serves only to test the bounding box. A
    // box wholly cut away makes the body vanish; one that is merely crossed leaves it whole, and
    // the cut is discarded.
    if (!PMxBodyNodeUtil::IsSliceCappingEnabled(section, inputs.IsPartDocument())) {
      if (cut->LeavesNothingOf(m_bodyDL.GetBoundingBox())) return false;
      cut.reset();
    }
  }

  const bool isSilhouette = !ignoresSection && look.mask & BodyDrawMask::Silhouettes && !look.HasFaces();
  const GCRenderStyleSetter opaque(&view, TGxRenderStyle::OpaqueFaces,
                                   look.HasOpaqueFaces() && !section && !isSilhouette);
  DrawInLook(render, look, cut ? &*cut : nullptr, analyses);
  return true;
}

// The eye is brought into the body's own space, because the box is not transformed. Only a
// perspective camera has an eye that can stand inside a body, so a parallel view gives false.
static bool IsEyeWithin(const BBox& box, const TGxSceneContext& occurrence) {
  const GRxCamera& camera = occurrence.GraphicsContext()->GetCamera();
  const OlGePoint3d eye = occurrence.NetXform().inverse() * camera.GetPosition();
  return camera.GetProjectionType() == GRxCamera::Perspective && box.Contains({eye, eye});
}

bool PMxBodyNode::IsSeenThrough(const TGxSceneContext& occurrence) {
  const SmartPtr<PMxCompiledBodyAttribute> inputs = PMxCompiledBodyAttribute::Of(occurrence);
  TGxGraphicsContext& view = *occurrence.GraphicsContext();
  const BodyLook look = PartBodyLook::InView(Kind(), *inputs, view);
  const auto isOpaqueInList = [&] {  // which frames draw: there fewer bodies count as opaque
    return PartBodyLook::ColorsInList(Kind(), *inputs, view).faceMaterial.GetTransparency() >= 1;
  };
  // The list colours are looked up only if the earlier tests leave the matter open. Opaque faces
  // whose list material stands at 0.5 count as seen through, and at 1 they do not; faces that only
  // hide skip that last test.
  return !look.HasFaces() || !look.HasOpaqueFaces() || !(look.onlyHides || isOpaqueInList());
}

// Nothing is culled from the highlight if the body can be seen through and the eye is outside its
// box. From within, or for an opaque body, the usual hidden sides apply.
std::int32_t PMxBodyNode::HiddenSidesOfHighlight(const TGxSceneContext& occurrence) {
  const bool isInPlainSight = IsSeenThrough(occurrence) && !IsEyeWithin(m_bodyDL.GetBoundingBox(), occurrence);
  return isInPlainSight ? GRxCulling::Off : HiddenSides(m_bodyDL, occurrence);
}

void PMxBodyNode::DrawEdges(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  // The outline replaces the edges only if it is wanted and exists; otherwise the edges of the
  // list are drawn.
  if (ShouldDrawBodyOutline() && m_outline) m_outline->Draw(graphics, {});
  else m_bodyDL.DrawEdges(graphics, attributes);
}

// Lines that are drawn by themselves, to be highlighted, follow the faces as they are.
template <class Draw>
static bool AsTheyAre(TGxBodyDisplayList& list, Draw draw) {
  const std::uint32_t options = DisplayPreferences().GetFacetingOptions();
  // Can only switch refaceting off, never on: a list that allows it keeps it if the user's option
  // is set and loses it for this drawing if not. New facets under lines alone would no longer
  // match the faces already shown.
  const bool mayRefacet = options & TGxDisplayPreferences::EdgesLeaveRefaceting && list.GetRefacetAtWill();
  const Held refaceting(list.GetRefacetAtWill(), mayRefacet, [&](bool may) { list.SetRefacetAtWill(may); });
  draw();
  return true;
}

bool PMxBodyNode::DrawEdges(const MIxDualCurrency& face, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  std::vector<MIxDualCurrency> edges;
  // Works on a passive node too, since GetEdgeList then answers from the stored ids. The result is
  // true even if the face has no edges.
  GetEdgeList(face, edges);
  return AsTheyAre(m_bodyDL, [&] { m_bodyDL.Draw(edges, graphics, attributes); });
}

bool PMxBodyNode::DrawSilhouettes(const MIxDualCurrency& face, TGxGraphicsContext* graphics,
                                  TGxPrimAttrCtx* attributes) {
  return AsTheyAre(m_bodyDL, [&] { m_bodyDL.DrawSilhouettes(face, graphics, attributes); });
}

// --- Picking and bounding --------------------------------------------------------------------------------------------

void PMxBodyNode::Select(TGxSelectionContextBase* context) {
  if (!context) return;
  // The other node picks by its own inputs, so this comes before the cut is judged by those of
  // this node.
  if (PMxBodyNode* other = ShownInstead(*context)) return other->Select(context);
  if (context->Cut().mode && !Inputs(*context)->IsCapped()) context->Cut({});  // it is drawn whole
  c_pExtra->Select(this, context);
}

// Without a context the box is in the body's own coordinates and overrides are not considered.
// With one, the volume of interest gets the untransformed box, while the caller gets it moved to
// the place of the occurrence.
BBox PMxBodyNode::BoundingBox(TGxSceneContext* context) {
  if (PMxBodyNode* other = context ? ShownInstead(*context) : nullptr) return other->BoundingBox(context);
  PopulateWhenNeeded();
  const BBox box = m_bodyDL.GetBoundingBox();
  if (!context) return box;
  context->VolumeOfInterest(box);
  return box.TransformedBy(context->NetXform());
}
