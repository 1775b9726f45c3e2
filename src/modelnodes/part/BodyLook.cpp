/*
 * Works out which parts of a body are drawn and in which colours, and puts that on a view while
 * the body is drawn. InList and InView both start from the material that suits the part's role and
 * refine it in steps: the mask, then wire frame, transparency and welds. The order counts, because
 * later steps read the mask and colours that earlier ones left. BodyLookInForce then hands the
 * result to the display list and the draw target, and takes back the pushed state and the opened
 * content when it goes.
 */
#include "modelnodes/part/BodyLook.h"

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/graphics/targets/GRxUtil.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxCompiledBodyAttribute.h"

using Style = TGxRenderStyle;
using Mask = BodyDrawMask;

namespace {

const TGxDisplayPreferences& Preferences() { return *TGxDisplayPreferences::GetDisplayPreferences(); }

constexpr GRxMaterial c_weldMaterial{{0, 0, 0, 1}, {0, 0, 0, 1}, {1, 0.5f, 0, 1}, {0, 0, 0, 1}, 10};

// Mixes by opacity, taken without its sign and capped at 1, and gives an opaque colour. Red 1 at
// opacity 0.25 over a background red of 0.2 gives 0.25 + 0.15 = 0.4.
GRxColor Blend(const GRxColor& color, const GRxColor& background) {
  const float part = std::min(std::abs(color.alpha), 1.0f);
  const auto mix = [part](float a, float b) { return a * part + b * (1 - part); };
  return {mix(color.red, background.red), mix(color.green, background.green), mix(color.blue, background.blue), 1};
}

}  // namespace

// Roles other than the three tested here leave an empty mask, so nothing of the body is drawn for
// them.
std::int32_t GenerateFilter(const TGxGraphicsContext& view, std::int32_t role) {
  const auto isOn = [&](std::uint32_t style) { return view.IsRenderStyleOn(style); };
  bool faces = false, edges = false, silhouettes = false;
  if (role == PMxPartRoleAttr::Active) {
    const TGxVisualStyle* style = view.GetVisualStyle();
    faces = isOn(Style::Faces);
    edges = isOn(Style::Edges);
    // Without a visual style an active part has no silhouettes. Unshaded edges bring them along,
    // since a curved face would otherwise have no outline.
    silhouettes = style && ((edges && !isOn(Style::Shaded)) || isOn(Style::HiddenLines) || style->EnabledSilhouettes());
  } else if (role == PMxPartRoleAttr::EnabledInactive || role == PMxPartRoleAttr::Background) {
    // Inactive parts follow the preferences only in shaded views. Unshaded, they have no faces and
    // always have their lines, so they can't vanish altogether.
    faces = isOn(Style::Shaded) && Preferences().EnableInactiveComponentShaded();
    edges = silhouettes = !isOn(Style::Shaded) || Preferences().EnableInactiveComponentEdges();
  }
  return (faces ? Mask::Faces : 0) | (edges ? Mask::Edges : 0) | (silhouettes ? Mask::Silhouettes : 0);
}

bool DoBlankFace(const TGxGraphicsContext& view, std::int32_t role) {
  if (view.IsRenderStyleOn(Style::BlankFaces)) return true;
  const bool isLineDrawing = view.IsRenderStyleOn(Style::Faces) && !view.IsRenderStyleOn(Style::Shaded);
  // Compares by range, so it depends on the order of the role enumerators: whatever is declared
  // between Active and Background is included.
  return isLineDrawing && role >= PMxPartRoleAttr::Active && role <= PMxPartRoleAttr::Background;
}

bool HasDashedHiddenLines(const TGxGraphicsContext& view) {
  const TGxVisualStyle* style = view.GetVisualStyle();
  // A missing style counts as pattern 0. Neither 0 nor 0xFFFF, with all 16 bits set, has both
  // dashes and gaps, so neither counts as dashed.
  const std::uint16_t pattern = style ? style->GetHiddenLinePattern() : 0;
  return view.IsRenderStyleOn(Style::HiddenLines) && pattern != 0 && pattern != 0xFFFF;
}

// --- BodyLook --------------------------------------------------------------------------------------------------------

BodyLook::BodyLook(PMxBodyNode& node, const PMxCompiledBodyAttribute& inputs, TGxGraphicsContext& view) {
  // Opacity, shrink wrap and the Q2V flag are passed on only for construction surfaces; for other
  // bodies they are false whatever the node or its attributes say.
  const bool isSurface = node.IsConstructionSurface();
  const bool isOpaque = isSurface && inputs.GetOpacityAttr() && inputs.GetOpacityAttr()->IsOpaque();
  colors = PMxBodyNodeUtil::GenerateMaterial(
      &view, inputs.GetRoleAttr(), inputs.GetDrawAttr(), inputs.GetWorkPlaneAttr(), isSurface, isOpaque,
      isSurface && node.IsShrinkWrap(), isSurface && node.IsQ2V(), node.GetAttributeStack());
}

BodyLook BodyLook::InList(PMxBodyNode& node, const PMxCompiledBodyAttribute& inputs,
                          const TGxRealizationContext& context) {
  TGxGraphicsContext& view = *context.GetRenderContext()->GraphicsContext();
  // Lists also outline bodies that are cut by a section view, while InView goes by slicing alone.
  const std::int32_t outline = inputs.IsSliced() || inputs.IsCutBySectionView() ? Mask::SliceOutline : 0;
  BodyLook look(node, inputs, view);
  // The hidden line realization takes edges only, whatever the role; the outline and silhouettes
  // are added afterwards so that this assignment can't drop them.
  look.mask = context.IsRealizeHiddenline() ? Mask::Edges : GenerateFilter(view, inputs.GetRole());
  look.mask |= outline;
  look.onlyHides = DoBlankFace(view, inputs.GetRole());
  look.isHidden = context.IsRealizeHiddenline() && HasDashedHiddenLines(view);
  if (context.IsRealizeSilhouettes()) look.mask |= Mask::Silhouettes;
  // Follows the last change to the mask, which it replaces, and precedes SetTransparency, which
  // asks the mask whether there are faces and lines.
  if (inputs.IsWireFrame()) look.BecomeWireFrame(inputs, view);
  look.SetTransparency(inputs);
  look.BecomeWeldment(node, inputs);
  return look;
}

BodyLook BodyLook::InView(PMxBodyNode& node, const PMxCompiledBodyAttribute& inputs, TGxGraphicsContext& view) {
  const auto isOn = [&](std::uint32_t style) { return view.IsRenderStyleOn(style); };
  const std::int32_t role = inputs.GetRole();
  const std::int32_t outline = inputs.IsSliced() ? Mask::SliceOutline : 0;
  BodyLook look(node, inputs, view);
  // Starts empty, so a body without draw attributes shows only what a render style or a weld adds
  // further down.
  look.mask = 0;
  if (inputs.GetDrawAttr()) {
    // A preference of 70 percent becomes opacity 0.7. It stays so, because SetTransparency rounds
    // faces only for the active part; an opacity of the body's own replaces it.
    if (!inputs.IsActivePart() && view.IsFeatureEnabled(TGxGraphicsContext::FadesInactiveParts))
      look.colors.faceMaterial.SetTransparency(
          static_cast<float>(Preferences().GetInactiveComponentShadedOpqPercent()) / 100);
    const TGxVisualStyle* style = view.GetVisualStyle();
    if (inputs.IsActivePart() && style && !style->UsePartColorForEdge() && !style->UseContrastingColorForEdge())
      look.colors.edgeColor = style->EdgeColor();
    look.mask = GenerateFilter(view, role);
    look.onlyHides = DoBlankFace(view, role);
    // Faces that only hide count as absent here, since the picture then consists of lines and the
    // cut needs its outline.
    const bool drawsLines = (!look.HasFaces() || look.onlyHides) && isOn(Style::Edges);
    if (inputs.GetSCAttr() && (drawsLines || (isOn(Style::Shaded) && isOn(Style::HiddenLines))))
      look.mask |= Mask::SliceOutline;
  }
  // Each of these replaces the mask, so the last one that is on wins: with both SilhouettesOnly
  // and EdgesOnly on, edges are drawn. Wire frame comes later still and overrides them all.
  if (isOn(Style::SilhouettesOnly)) look.mask = Mask::Silhouettes;
  if (isOn(Style::EdgesOnly)) look.mask = Mask::Edges | outline;
  if (isOn(Style::EdgesAndSilhouettes)) look.mask = BodyDrawMaskOf(view) & ~Mask::Vertices;
  if (inputs.IsWireFrame()) look.BecomeWireFrame(inputs, view);
  // Stands after every step that can add or keep the outline, so a slow view is sure to lose it.
  if (view.GetLastDrawNotFastEnough()) look.mask &= ~Mask::SliceOutline;

  look.SetTransparency(inputs);
  // Has to follow SetTransparency, which could make these faces see-through again, and then what
  // lies behind them would show.
  if (look.onlyHides && look.HasFaces()) {
    look.colors.faceMaterial.SetTransparency(1);
    look.colors.facePriority = 10;
    if (look.mask & Mask::Edges) look.colors.edgeColor.alpha = 1;
  }
  // Fading is imitated by mixing with the background. Edges with almost no opacity are left out,
  // because Blend gives alpha 1 and would turn invisible lines into opaque ones in the
  // background's colour.
  if ((isOn(Style::EdgesOnly) || isOn(Style::SilhouettesOnly)) && std::abs(look.colors.edgeColor.alpha) > 1e-6f)
    look.colors.edgeColor = Blend(look.colors.edgeColor, view.GetDrawTarget()->GetBackgroundColor());
  // Last, so that the weld colour isn't blended or replaced and the wire takes over the final
  // opacity of the faces.
  look.BecomeWeldment(node, inputs);
  return look;
}

void BodyLook::BecomeWireFrame(const PMxCompiledBodyAttribute& inputs, const TGxGraphicsContext& view) {
  // Faces go, and of the old mask only the section outline survives.
  mask = Mask::Edges | Mask::Silhouettes | (mask & Mask::SliceOutline);
  const RSeRef<FWxRenderingStyle> material = inputs.GetDrawAttr()->GetPartMaterial();
  // A part without material counts as white before the colour is fitted to the screen's average
  // colour.
  const GRxColor own = material.HasTarget() ? material->GetRenderAttributes().GetColor() : GRxColor(1, 1, 1, 1);
  const TGxVisualStyle* style = view.GetVisualStyle();
  const FWxColorScheme& scheme = *FWxColorSchemePreferences::GetColorSchemePreferences()->GetCurrentScheme();
  colors.edgeColor = GRxUtil::MakePreferenceRelatedColor(
      own, scheme.GetScreenAverageColor(), style && style->UseContrastingColorForEdge(),
      style ? style->GetRenderingMode() : TGxVisualStyle::WithoutCaps);
}

// The body's own opacity wins, but only for what the mask draws. Own opacity 0.7 leaves faces at
// 0.7 while the edges are rounded to 1; at 0.5 both stay 0.5.
void BodyLook::SetTransparency(const PMxCompiledBodyAttribute& inputs) {
  GRxMaterial& faces = colors.faceMaterial;
  if (KWxBodyTransparencyAttr* own = inputs.GetTransparencyAttr()) {
    if (HasFaces()) faces.SetTransparency(own->GetTransparency());
    if (HasLines()) colors.edgeColor.alpha = own->GetTransparency();
  } else if (HasFaces() && inputs.IsActivePart()) {
    faces.SetTransparency(Rounded(faces.GetTransparency()));
  }
  colors.edgeColor.alpha = Rounded(colors.edgeColor.alpha);
}

void BodyLook::BecomeWeldment(const PMxBodyNode& node, const PMxCompiledBodyAttribute& inputs) {
  // A wire weld gets edges even if the mask was empty, and its width of 5 later forces a line
  // style of its own.
  if (node.IsWireWeld()) {
    mask |= Mask::Edges;
    colors.edgeColor = c_weldColor;
    colors.edgeColor.alpha = colors.faceMaterial.GetTransparency();
    lineWidth = 5;
  } else if (node.GetSubType() == PMxBodyNode::Weldment && !inputs.GetDrawAttr()) {
    colors.faceMaterial = c_weldMaterial;
    isWeldBead = true;
  }
}

// --- BodyLookInForce -------------------------------------------------------------------------------------------------

// The texture of weld beads, by its numbers.
static constexpr std::int32_t c_weldTexture = 2, c_weldTextureStyle = 43001;

// The attribute scope is the last member, so it is destroyed first, while the style, culling and
// texture applied through it still exist. Keep that order in the class.
BodyLookInForce::BodyLookInForce(const BodyLook& look, const PMxBodyNode& node, TGxBodyDisplayList& list,
                                 TGxGraphicsContext& view)
    : m_view(view),
      m_isOpaque(look.HasOpaqueFaces() || view.GetDrawTarget()->GetTransparencyType() == GRxTransparency::DrawsOpaque),
      m_style(look.colors.renderingStyle, look.colors.facePriority),
      m_bothSides(look.colors.facePriority),
      m_weldTexture(c_weldTexture, c_weldTextureStyle, nullptr, 5),
      m_attributes(*view.GetPrimAttrCtx(), view.GetDrawTarget()) {
  // The decision is kept in a member so that the destructor closes exactly what was opened, even
  // if the target's transparency type changes meanwhile.
  if (m_isOpaque) view.GetDrawTarget()->ApplyLogicalContext(GRxOpensContent);
  if (look.HasFaces()) {
    list.SetFaceMaterial(look.colors.faceMaterial, look.colors.facePriority);
    if (look.isWeldBead) m_attributes.Apply(m_weldTexture);
    if (look.colors.renderingStyle) {
      m_style.SetEnableTextureScaling(node.GetSubType() != PMxBodyNode::Weldment);
      m_attributes.Apply(m_style);
      if (look.colors.renderingStyle->IsShowBackFaces()) m_attributes.Apply(m_bothSides);
    }
  }
  if (look.HasLines()) {
    list.SetEdgeColor(look.colors.edgeColor, 0);
    SetLineStyle(look, node);
  }
}

void BodyLookInForce::SetLineStyle(const BodyLook& look, const PMxBodyNode& node) {
  const bool isDashed = look.isHidden || (m_view.IsRenderStyleOn(Style::AlwaysSetsLineStyle) &&
                                          m_view.IsRenderStyleOn(Style::Edges | Style::HiddenLines));
  // A thin solid line leaves the target untouched, and HasLineStyle then stays false, which
  // DrawBody needs to call a drawing plain.
  if (!isDashed && look.lineWidth == 1) return;
  GRxLineStyle style(GRxLineStyle::Solid, look.lineWidth);
  if (isDashed && m_view.GetVisualStyle()) {
    style.pattern = GRxLineStyle::Custom;
    style.SetCustomPattern(1, m_view.GetVisualStyle()->GetHiddenLinePattern());
  }
  GRxDrawTarget* target = m_view.GetDrawTarget();
  // The state is pushed before the style is set; the other way round, the new style would be saved
  // and outlive this object.
  m_lineStyle.emplace(target);
  target->SetLineStyle(style);
  // Inside the pushed state too, so the priority ends with the line style.
  if (node.IsWireWeld()) target->SetDepthPriority(1);
}

BodyLookInForce::~BodyLookInForce() {
  // Undoes the constructor's steps in reverse: the line state goes back before the content that
  // was opened around it is closed.
  m_lineStyle.reset();
  if (m_isOpaque) m_view.GetDrawTarget()->ApplyLogicalContext(GRxClosesContent);
}
