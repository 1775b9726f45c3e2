// Drawing a multi-body node, into render lists and at once, and picking in it.

#include "bodydl/engine/BodyDLRealize.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/framework/styles/FWxRenderingStyle.h"
#include "host/graphics/values/GRxDriverSettings.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "host/utility/Held.h"
#include "modelnodes/body/BodyDrawing.h"
#include "modelnodes/body/BodyFilter.h"
#include "modelnodes/body/BodyLook.h"
#include "modelnodes/body/BodySectionCaps.h"
#include "modelnodes/body/PMxCompiledBodyAttribute.h"
#include "modelnodes/part/AGxMultiBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

#include <optional>

namespace {

using Inputs = PMxCompiledBodyAttribute;
using Mask = BodyDrawMask;
using Realization = TGxRealizationContext;
using Role = PMxPartRoleAttr;
using Style = TGxRenderStyle;
using View = TGxGraphicsContext;

// For the edges of inactive parts and for faces that only hide. The priority is otherwise 1, or
// that of the draw attribute.
constexpr std::int32_t c_aboveOwnColors = 10;

bool IsRetained() { return GetQVRSupport() == GRxQVRSupport::Retained; }
// A missing role counts as that of the active part.
std::int32_t RoleOf(const Role* role) { return role ? role->GetRole() : Role::Active; }

View* ViewOf(const Realization* context) {
  return context && context->GetRenderContext() ? context->GetRenderContext()->GraphicsContext() : nullptr;
}

// The setting is held only as long as the result lives, so callers keep it in a local until their
// drawing is done.
auto RefacetingAtWill(TGxBodyDisplayList& list, bool may) {
  return Held(list.GetRefacetAtWill(), may, [&list](bool on) { list.SetRefacetAtWill(on); });
}

// Of all lines, where the view shows hidden ones and does not want them solid.
std::optional<std::uint16_t> DashesIn(const View& view) {
  if (!view.IsRenderStyleOn(Style::HiddenLines)) return {};
  // The preference for solid lines counts only where the graphics are not retained. Retained
  // graphics go by the pattern of the visual style alone.
  if (!IsRetained() && DisplayPreferences().GetSolidLinesForHiddenEdges()) return {};
  const TGxVisualStyle* style = view.GetVisualStyle();
  const std::uint16_t ofStyle = style ? style->GetHiddenLinePattern() : 0;
  const std::uint16_t pattern = IsRetained() ? ofStyle : DisplayPreferences().GetHiddenLinePattern();
  // A pattern has 16 bits. With none set there is no pattern to use, and with all set the line is
  // solid, so both mean no dashes. 0x0F0F is returned as it is.
  return pattern == 0 || pattern == 0xFFFF ? std::nullopt : std::optional(pattern);
}

}  // namespace

// --- How it looks ----------------------------------------------------------------------------------------------------

// The part's own colour is not for construction geometry; one that an assembly imposes is.
void AGxMultiBodyNode::Compile(TGxCompileContext* context) {
  Observing::Compile(context);
  if (!context) return;
  const Inputs inForce(*context);
  // Done before the test for a part, so that a node without one still has its slicing bit up to
  // date.
  SetSlicingBit(*context, inForce.IsSliced());
  if (!m_partNode.HasTarget()) return;
  // If the draw attribute in force is the very object that the part node carries, nothing above
  // has replaced it, and it is dropped. A different object was imposed from above and is kept.
  // When there is neither, null is passed on as well.
  const bool isOfPart = inForce.GetDrawAttr() == FindAttr<PMxPartDrawAttr>(*m_partNode.GetTarget()).get();
  const SmartPtr<Inputs> inputs =
      new Inputs(isOfPart ? nullptr : inForce.GetDrawAttr(), inForce.GetRoleAttr(), inForce.GetSCAttr(), {},
                 inForce.GetOpacityAttr(), inForce.GetAnalysisStyleAttr(), nullptr, nullptr, true, nullptr, nullptr);
  context->SetCompiledAttribute(inputs);
}

std::int32_t AGxMultiBodyNode::GenerateFilter(TGxGraphicsContext* graphics, PMxPartRoleAttr* role) {
  // The mask here and the answer of DoBlankFace are two halves of one filter, so both must be
  // asked with the same view and role. Without a view the mask is 0.
  return graphics ? BodyFilter::OfBodySet(*graphics, RoleOf(role)).mask : 0;
}

bool AGxMultiBodyNode::DoBlankFace(TGxGraphicsContext* graphics, PMxPartRoleAttr* role) {
  return graphics && BodyFilter::OfBodySet(*graphics, RoleOf(role)).onlyHides;
}

FaceMatAndEdgeCol AGxMultiBodyNode::GenerateMaterial(PMxPartRoleAttr* role, PMxPartDrawAttr* draw, bool opaque) {
  const FWxColorScheme& scheme = CurrentScheme();
  FaceMatAndEdgeCol colors{GRxMaterial(scheme.GetConstructionFaceColor()), scheme.GetConstructionEdgeColor(), 1, 1};
  const bool isInactive = RoleOf(role) == Role::EnabledInactive || RoleOf(role) == Role::Background;
  // Roles other than active, enabled inactive and background keep the plain construction colours,
  // whatever the draw attribute and opacity say.
  if (!isInactive && RoleOf(role) != Role::Active) return colors;

  if (FWxRenderingStyle* style = draw ? draw->GetPartMaterial().GetTarget() : nullptr) {
    const float ofConstruction = colors.faceMaterial.GetTransparency();
    colors.renderingStyle = style;
    colors.faceMaterial = style->GetRenderAttributes();
    // The style replaces the whole material, so the transparency of construction faces is put back
    // afterwards.
    colors.faceMaterial.SetTransparency(ofConstruction);
    colors.facePriority = colors.edgePriority = draw->GetPriority().value;
  }
  if (isInactive) {
    const GRxColor faded = scheme.GetEnabledInactiveComponentColor();
    // Faces with a rendering style keep its material even in an inactive part. The edges are
    // recoloured in either case.
    if (!colors.renderingStyle) colors.faceMaterial = GRxMaterial(faded);
    colors.edgeColor = IsRetained() ? DisplayPreferences().GetInactiveComponentEdgeColor() : faded;
    colors.edgePriority = c_aboveOwnColors;
  } else if (opaque) {
    // The scale runs the other way from its name: 1 is fully opaque. Only the active role gets
    // here, so an inactive part ignores the opacity attribute.
    colors.faceMaterial.SetTransparency(1);
  }
  return colors;
}

BodyLook AGxMultiBodyNode::PlainLook(const Inputs& inputs, View& view) {
  const bool isOpaque = inputs.GetOpacityAttr() && inputs.GetOpacityAttr()->IsOpaque();
  BodyLook look;
  look.colors = GenerateMaterial(inputs.GetRoleAttr(), inputs.GetDrawAttr(), isOpaque);
  look.colors.faceMaterial.SetTransparency(BodyLook::Rounded(look.colors.faceMaterial.GetTransparency()));
  look.mask = GenerateFilter(&view, inputs.GetRoleAttr());
  look.onlyHides = DoBlankFace(&view, inputs.GetRoleAttr());
  // The & binds before the &&, so this asks for hiding faces and for the edge bit. Such edges are
  // drawn fully opaque.
  if (look.onlyHides && look.mask & Mask::Edges) look.colors.edgeColor.alpha = 1;
  return look;
}

BodyLook AGxMultiBodyNode::LookInList(const Inputs& inputs, View& view, bool isSliced) {
  BodyLook look = PlainLook(inputs, view);
  const bool isLineDrawing = !look.HasFaces() || look.onlyHides;  // only these are worth a list for each camera
  // A shaded surface gets edges but no silhouettes in its list; a line drawing gets both. The
  // silhouettes hold for one camera only, and _Realize tells the context so.
  if (GetType() == FBx::Surface) look.mask |= Mask::Edges | (isLineDrawing ? Mask::Silhouettes : 0);
  if (isSliced) look.mask |= Mask::SliceOutline;
  look.addsHiddenLines = view.IsRenderStyleOn(Style::HiddenLines);
  return look;
}

BodyLook AGxMultiBodyNode::LookInView(const Inputs& inputs, View& view) {
  const auto isOn = [&](std::uint32_t style) { return view.IsRenderStyleOn(style); };
  BodyLook look = PlainLook(inputs, view);
  const bool showsLines = isOn(Style::Edges) || (isOn(Style::Shaded) && isOn(Style::HiddenLines));
  // The outline of the cut is left out after a draw that was too slow, and where the view shows no
  // lines.
  if (inputs.GetSCAttr() && showsLines && !view.GetLastDrawNotFastEnough()) look.mask |= Mask::SliceOutline;

  // Drawn at once for the present camera, so silhouettes need no list of their own and are added
  // for shaded surfaces too.
  if (GetType() == FBx::Surface) look.mask |= Mask::Edges | Mask::Silhouettes;
  if (isOn(Style::SilhouettesOnly)) look.mask = Mask::Silhouettes;
  // These two styles replace the mask instead of adding to it, so their order counts: with both
  // on, edges win. For a sliced node the outline comes back here even after a slow draw.
  if (isOn(Style::EdgesOnly)) look.mask = Mask::Edges | (inputs.IsSliced() ? Mask::SliceOutline : 0);

  if (look.onlyHides && look.HasFaces()) {
    // Faces that only hide must cover what is behind them, so the transparency of construction
    // faces is overridden.
    look.colors.faceMaterial.SetTransparency(1);
    look.colors.facePriority = c_aboveOwnColors;
  }
  look.dashes = DashesIn(view);
  return look;
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void AGxMultiBodyNode::RealizeNode(TGxRealizationContext* context) {
  if (!context) return;
  constexpr std::int32_t c_displaysSurfaces = 1;
  const std::int32_t mode = GetType() == FBx::Surface ? c_displaysSurfaces : Realization::DisplaysBody;
  const Realization::ERealizeAction action = context->GetRealizeAction();
  // Deleting old levels and querying one draw nothing new, so they leave the context's display
  // mode alone.
  if (action != Realization::DeleteOldCribbedLevels && action != Realization::QueryLevel) context->DisplayMode(mode);

  const auto noteCuts = [&] { return NoteCutsInView(*context, GetType(), m_bodyDL.GetBoundingBox()); };
  const auto draw = [&] {
    _Realize(context);
    return false;
  };
  // Filling, noting cuts and drawing are handed over as callbacks, so each happens only if and
  // when RealizeBody calls for it.
  RealizeBody(*this, *m_bodyDL.GetBuilder(), mode, *context,
              {.populate = [&] { PopulateBodyDL(); }, .noteCuts = noteCuts, .draw = draw});
}

bool AGxMultiBodyNode::IsSCAttrChanged(TGxRealizationContext* context) {
  return context && NoteCutsInView(*context, GetType(), m_bodyDL.GetBoundingBox());
}

void AGxMultiBodyNode::DoRealization(TGxRealizationContext* context) {
  if (ViewOf(context)) DrawIntoList(*context, [&] { _Realize(context); });
}

void AGxMultiBodyNode::_Realize(TGxRealizationContext* context) {
  View* view = ViewOf(context);
  if (!view) return;
  PopulateBodyDL();
  TGxRenderContext& render = *context->GetRenderContext();
  const SmartPtr<Inputs> inputs = Inputs::Of(render);
  const std::int32_t role = inputs->GetRole();
  // A role outside this range is not passed on, and the context keeps the one it has.
  if (role >= Role::Active && role <= Role::Background) context->ComponentRole(role);

  // One answer decides both the outline in the look and the section given to DrawInLook, so
  // NoCapping switches off the two together.
  const bool isSliced = inputs->IsSliced() && !context->TestFlag(Realization::NoCapping);
  const BodyLook look = LookInList(*inputs, *view, isSliced);
  context->IsAnalysisEnabled(DrawInLook(render, *inputs, look, isSliced ? inputs->GetSCAttr() : nullptr, context));
  // Depends on the view alone: the state is added whenever slicing is on, even if this node drew
  // no cap.
  if (view->SectionState() & View::SlicingOn) context->CapperContext()->AddState(TGxCapperContext::CapsDone);
  if (look.mask & Mask::Silhouettes) context->IsLODNode(false);  // another camera needs another list
}

void AGxMultiBodyNode::Render(TGxRenderContext* context) {
  View* view = context ? context->GraphicsContext() : nullptr;
  if (!view) return;
  PopulateBodyDL();
  const SmartPtr<Inputs> inputs = Inputs::Of(*context);
  TGxSceneSliceCapAttr* section = inputs->IsSliced() ? inputs->GetSCAttr() : nullptr;
  // Set when analyses were drawn; otherwise the style is left as it was.
  if (DrawInLook(*context, *inputs, LookInView(*inputs, *view), section, nullptr))
    view->SetRenderStyle(Style::TransparentContent, true);
}

bool AGxMultiBodyNode::DrawInLook(TGxRenderContext& render, const Inputs& inputs, BodyLook look,
                                  TGxSceneSliceCapAttr* section, TGxRealizationContext* realization) {
  View& view = *render.GraphicsContext();
  const bool isEdited = inputs.GetRoleAttr() && inputs.IsActivePart();
  // New facets may be made while drawing if the node belongs to the active part and has a role
  // attribute, or if the device tolerance is below 1. Otherwise the drawing makes do with the
  // facets there are.
  const auto refaceting = RefacetingAtWill(m_bodyDL, isEdited || view.GetDerivedDeviceTolerance() < 1);
  const AnalysisSettingsKept kept(view);
  // Analyses are drawn on faces, so a look without any has none, and the function answers false.
  BodyAnalyses analyses = look.HasFaces() ? AnalysesInForce(inputs, render) : BodyAnalyses();
  {
    // The inner block ends the look before the analyses are drawn over it, while the refaceting
    // and the kept analysis settings last until the function returns.
    const BodyLookInForce inForce(look, m_bodyDL, render);
    BeginAnalysisHandling(&view, analyses);
    // Made only for a section, and declared after the look so that it is destroyed before it.
    std::optional<BodyCut> cut;
    if (section) cut.emplace(section, nullptr, look.colors, GetType() != FBx::Surface, render, realization);
    DrawBody(m_bodyDL, look, view, cut ? &*cut : nullptr);
  }
  EndAnalysisHandling(&render, analyses, section, look.colors.faceMaterial);
  return !analyses.empty();
}

void AGxMultiBodyNode::BeginAnalysisHandling(TGxGraphicsContext* graphics, BodyAnalyses& analyses) {
  // A passive node is activated only when AskForAnalysisMeshes answers true, and that is not asked
  // without analyses.
  if (graphics && !analyses.empty() && AskForAnalysisMeshes(m_bodyDL, *graphics, analyses)) Activate();
}

void AGxMultiBodyNode::EndAnalysisHandling(TGxRenderContext* render, BodyAnalyses& analyses,
                                           TGxSceneSliceCapAttr* section, GRxMaterial& faces) {
  if (!analyses.empty() && render && render->GraphicsContext())
    DrawAnalyses(m_bodyDL, *render, analyses, section, GetType(), faces);
}

// Lines that are drawn by themselves, to be highlighted, follow the faces as they are.
bool AGxMultiBodyNode::DrawEdges(const MIxDualCurrency& entity, TGxGraphicsContext* graphics,
                                 TGxPrimAttrCtx* attributes) {
  std::vector<MIxDualCurrency> edges;
  // The edges are found through the live entity, so highlighting them in a loaded node activates
  // it.
  for (const MIxEDGE& edge : mix::get_all_edges(Activate(entity))) edges.emplace_back(edge, MIxDualCurrency::c_anyType);
  const auto refaceting = RefacetingAtWill(m_bodyDL, false);
  m_bodyDL.Draw(edges, graphics, attributes);
  return true;
}

bool AGxMultiBodyNode::DrawSilhouettes(const MIxDualCurrency& face, TGxGraphicsContext* graphics,
                                       TGxPrimAttrCtx* attributes) {
  // The list takes the identity as it is, so unlike DrawEdges this does not activate the node.
  const auto refaceting = RefacetingAtWill(m_bodyDL, false);
  m_bodyDL.DrawSilhouettes(face, graphics, attributes);
  return true;
}

// --- Picking and bounding --------------------------------------------------------------------------------------------

void AGxMultiBodyNode::Select(TGxSelectionContextBase* context) {
  if (!context) return;
  Activate();
  // Activation can fail, so the flag is tested again. Picking is left wholly to the hook, whose
  // default does nothing.
  if (m_isActive) c_pExtra->Select(this, context);
}

BBox AGxMultiBodyNode::BoundingBox(TGxSceneContext* context) {
  // Filled first, or the box after a Rebuild would be that of the earlier bodies.
  PopulateBodyDL();
  const BBox box = m_bodyDL.GetBoundingBox();
  // Without a context the box stays in the node's own coordinates. With one that moves by 5 along
  // x, a box from 0 to 2 becomes one from 5 to 7.
  return context ? box.TransformedBy(context->NetXform()) : box;
}
