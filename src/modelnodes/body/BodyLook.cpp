/*
 * Works out the mask, colours, opacity and line style of a part's body, either for a render list
 * or for drawing at once in a view. Both ways start from the colours of GenerateMaterial, settle
 * the mask, then apply opacity, weldment rules and dashes to one BodyLook that is passed from step
 * to step. The order matters: opacity depends on the final faces and edges in the mask, and the
 * weldment step reads or replaces the face material that opacity has left. ColorsInList repeats
 * the colour steps without the mask, and ColorSharedDrawing has a shorter set of rules that yields
 * one colour.
 */
#include "modelnodes/body/BodyLook.h"

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/attributes/WorkFeatureAttributes.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "modelnodes/body/BodyFilter.h"
#include "modelnodes/body/PMxCompiledBodyAttribute.h"

#include <algorithm>
#include <cmath>

namespace {

using Inputs = PMxCompiledBodyAttribute;
using Mask = BodyDrawMask;
using Style = TGxRenderStyle;
using View = TGxGraphicsContext;

constexpr GRxMaterial c_weldMaterial{{0, 0, 0, 1}, {0, 0, 0, 1}, {1, 0.5f, 0, 1}, {0, 0, 0, 1}, 10};
constexpr GRxColor WireWeldColor(float opacity) { return {1, 0.6f, 0, opacity}; }

// --- Steps that lists and views have in common -----------------------------------------------------------------------

FaceMatAndEdgeCol ColorsOf(const BodyKind& kind, const Inputs& inputs, View& view) {
  const bool isSurface = kind.isConstructionSurface;
  // Opaque, shrink wrap and Q2V count only for construction surfaces; for any other body they are
  // passed as false, whatever the kind says.
  const bool isOpaque = isSurface && inputs.GetOpacityAttr() && inputs.GetOpacityAttr()->IsOpaque();
  return PMxBodyNodeUtil::GenerateMaterial(&view, inputs.GetRoleAttr(), inputs.GetDrawAttr(), inputs.GetWorkPlaneAttr(),
                                           isSurface, isOpaque, isSurface && kind.isShrinkWrap, isSurface && kind.isQ2V,
                                           kind.ownAttributes);
}

GRxColor WireFrameColor(const PMxPartDrawAttr& draw) {
  const RSeRef<FWxRenderingStyle> style = draw.GetPartMaterial();
  return style.HasTarget() ? style->GetRenderAttributes().GetColor() : GRxColor(1, 1, 1, 1);
}

void BecomeWireFrame(BodyLook& look, const Inputs& inputs, const View& view, bool isSliced) {
  // Replaces the mask instead of adding to it, so faces chosen by the filter or the pass are gone.
  // It has to run before SetOpacity, which looks at the mask.
  look.mask = Mask::Edges | Mask::Silhouettes | (isSliced ? Mask::SliceOutline : 0);
  look.colors.edgeColor = view.LineColor(WireFrameColor(*inputs.GetDrawAttr()));
}

// The user's own choice counts for faces as it is. Where they only hide, lines are all that shows of the body.
void SetOpacity(BodyLook& look, const Inputs& inputs, bool roundsFaces) {
  GRxMaterial& faces = look.colors.faceMaterial;
  float& ofLines = look.colors.edgeColor.alpha;
  if (KWxBodyTransparencyAttr* own = inputs.GetTransparencyAttr()) {
    ofLines = own->GetTransparency();
    // Transparency values work as opacity here, with 1 for opaque. Faces take the user's value
    // before the lines are rounded: 0.7 leaves faces at 0.7 while lines become 1, and 0.5 stays
    // 0.5 for both.
    if (look.HasFaces()) faces.SetTransparency(ofLines);
  } else if (roundsFaces && look.HasFaces()) {
    faces.SetTransparency(BodyLook::Rounded(faces.GetTransparency()));
  }
  ofLines = look.onlyHides && look.mask & Mask::Edges ? 1 : BodyLook::Rounded(ofLines);
}

bool IsEditedPart(const Inputs& inputs) { return inputs.GetRoleAttr() && inputs.IsActivePart(); }

bool IsPlainWeldBead(const BodyKind& kind, const Inputs& inputs) {
  // Without a draw attribute GenerateMaterial returns default colours, which is why such a bead
  // gets a fixed material.
  return kind.isWeldment && !kind.IsWireWeld() && !inputs.GetDrawAttr();
}

void BecomeWeldment(BodyLook& look, const BodyKind& kind, const Inputs& inputs) {
  look.isWeldment = kind.isWeldment;
  look.isWireWeld = kind.IsWireWeld();
  look.hasWeldTexture = IsPlainWeldBead(kind, inputs);
  // This replaces the whole face material, including any opacity that SetOpacity has put there.
  if (look.hasWeldTexture) look.colors.faceMaterial = c_weldMaterial;
  if (!look.isWireWeld) return;
  look.mask |= Mask::Edges;
  // The wire takes its opacity from the faces, so that must be settled by now. Edges are added to
  // whatever mask there is, since a wire weld shows as a line even where the mask was empty.
  look.colors.edgeColor = WireWeldColor(look.colors.faceMaterial.GetTransparency());
  look.lineWidth = 5;
}

// A caller that draws hidden lines in a pass of their own gets all lines dashed. For any other the body draws both.
void SetDashes(BodyLook& look, const View& view, bool isPassOfItsOwn) {
  constexpr std::uint32_t c_forDrawings = View::MakesUnshadedImage | View::MakesShadedImage | View::DrawingViewRealizes;
  const bool isPass = isPassOfItsOwn || view.TestFlagAny(c_forDrawings);
  const bool isForced =
      view.IsRenderStyleOn(Style::AlwaysSetsLineStyle) && view.IsRenderStyleOn(Style::Edges | Style::HiddenLines);
  look.addsHiddenLines = !isPass && view.IsRenderStyleOn(Style::HiddenLines);
  // Only the forced case can get here without a visual style. It then sets a pattern of 0, which
  // still differs from an empty value: HasLineStyle reports a style of the body's own.
  if (isForced || (isPass && HasDashedHiddenLines(view)))
    look.dashes = view.GetVisualStyle() ? view.GetVisualStyle()->GetHiddenLinePattern() : 0;
}

// --- Steps of views alone --------------------------------------------------------------------------------------------

void FollowView(BodyLook& look, const Inputs& inputs, const View& view) {
  const auto percent = DisplayPreferences().GetInactiveComponentShadedOpqPercent();
  // GenerateMaterial leaves this percentage out when the view fades inactive parts, so it is not
  // applied twice. SetOpacity comes later: with 40 the faces get 0.4, but 70 gives 0.7, which is
  // rounded to 1 unless the user has set an opacity.
  if (!inputs.IsActivePart() && view.IsFeatureEnabled(View::FadesInactiveParts))
    look.colors.faceMaterial.SetTransparency(static_cast<float>(percent) / 100);
  const TGxVisualStyle* style = view.GetVisualStyle();
  if (inputs.IsActivePart() && style && !style->UsePartColorForEdge() && !style->UseContrastingColorForEdge())
    look.colors.edgeColor = style->EdgeColor();

  const BodyFilter filter = BodyFilter::OfPartBody(view, inputs.GetRole());
  // A section attribute alone is not enough for the outline; the filter must also find that the
  // view calls for it.
  look.mask = filter.mask | (inputs.GetSCAttr() && filter.WantsSliceOutline(view) ? Mask::SliceOutline : 0);
  look.onlyHides = filter.onlyHides;
}

void FollowPass(BodyLook& look, const View& view, bool isSliced) {
  const auto part = [&](Style::ERenderStyle style, Mask::EMask bit) { return view.IsRenderStyleOn(style) ? bit : 0; };
  // Each test overwrites the mask, so the last style that is on wins. A body without a draw
  // attribute arrives with an empty mask and can still be drawn in these passes.
  if (view.IsRenderStyleOn(Style::SilhouettesOnly)) look.mask = Mask::Silhouettes;
  if (view.IsRenderStyleOn(Style::EdgesOnly)) look.mask = Mask::Edges | (isSliced ? Mask::SliceOutline : 0);
  if (view.IsRenderStyleOn(Style::EdgesAndSilhouettes))
    look.mask =
        part(Style::Faces, Mask::Faces) | part(Style::Edges, Mask::Edges) | part(Style::Silhouettes, Mask::Silhouettes);
}

void MixIntoBackground(GRxColor& color, const GRxColor& background) {
  // The result is opaque but looks blended: 0.8 over a background of 0.4 with alpha 0.5 becomes
  // 0.4 + 0.2 = 0.6. With an alpha of almost 0 the colour is left as it is, alpha included.
  const float part = std::min(std::abs(color.alpha), 1.0f);
  const auto mix = [part](float a, float b) { return a * part + b * (1 - part); };
  if (part > 1e-6f)
    color = {mix(color.red, background.red), mix(color.green, background.green), mix(color.blue, background.blue), 1};
}

}  // namespace

CapColors CapColorsOf(const FaceMatAndEdgeCol& body) { return {body.faceMaterial, body.edgeColor}; }

BodyLook PartBodyLook::InList(const BodyKind& kind, const Inputs& inputs, const TGxRealizationContext& context) {
  View& view = *context.GetRenderContext()->GraphicsContext();
  const bool isSliced = inputs.IsSliced() || inputs.IsCutBySectionView();
  const BodyFilter filter = BodyFilter::OfPartBody(view, inputs.GetRole());
  BodyLook look;
  look.colors = ColorsOf(kind, inputs, view);
  // Realizing hidden lines ignores the filter's mask and starts from edges, but the filter's
  // onlyHides still applies and makes those edges opaque.
  look.mask = context.IsRealizeHiddenline() ? Mask::Edges : filter.mask;
  look.onlyHides = filter.onlyHides;
  if (isSliced && (inputs.GetDrawAttr() || context.IsRealizeHiddenline())) look.mask |= Mask::SliceOutline;
  if (context.IsRealizeSilhouettes()) look.mask |= Mask::Silhouettes;
  if (inputs.IsWireFrame()) BecomeWireFrame(look, inputs, view, isSliced);
  // In a list, faces are rounded only for an active part that has a role attribute; others keep an
  // opacity such as 0.7.
  SetOpacity(look, inputs, IsEditedPart(inputs));
  BecomeWeldment(look, kind, inputs);
  SetDashes(look, view, context.IsRealizeHiddenline());
  return look;
}

BodyLook PartBodyLook::InView(const BodyKind& kind, const Inputs& inputs, View& view) {
  const bool isLinePass = view.IsRenderStyleOn(Style::EdgesOnly | Style::SilhouettesOnly);
  const bool ignoresSection = view.IsRenderStyleOn(Style::EdgesAndSilhouettes);
  const bool isSliced = inputs.IsSliced() && !ignoresSection;
  BodyLook look;
  look.colors = ColorsOf(kind, inputs, view);
  // Clears the default of faces and edges, so that a body without a draw attribute shows only what
  // a pass, a wire frame or a wire weld adds.
  look.mask = 0;
  if (inputs.GetDrawAttr()) FollowView(look, inputs, view);
  FollowPass(look, view, isSliced);
  if (inputs.IsWireFrame()) BecomeWireFrame(look, inputs, view, isSliced);
  // Has to follow the steps that can set the slice outline, or they would bring it back after a
  // slow draw.
  if (view.GetLastDrawNotFastEnough()) look.mask &= ~Mask::SliceOutline;

  // The flag may be set without faces in the mask, hence both tests. An opacity set by the user
  // still replaces this one in SetOpacity.
  if (look.onlyHides && look.HasFaces()) {
    look.colors.faceMaterial.SetTransparency(1);
    look.colors.facePriority = 10;
  }
  SetOpacity(look, inputs, true);
  // Mixing uses the rounded alpha, so a line at 0.7 keeps its full colour. It comes before the
  // weldment step, whose wire colour is therefore not mixed.
  if (isLinePass) MixIntoBackground(look.colors.edgeColor, view.GetDrawTarget()->GetBackgroundColor());
  BecomeWeldment(look, kind, inputs);
  SetDashes(look, view, isLinePass || ignoresSection);
  return look;
}

FaceMatAndEdgeCol PartBodyLook::ColorsInList(const BodyKind& kind, const Inputs& inputs, View& view) {
  BodyLook look;
  look.colors = ColorsOf(kind, inputs, view);
  // Rounds under the same condition as InList, so that caps match the faces beside them. The
  // default mask has faces, so opacity reaches the face material.
  SetOpacity(look, inputs, IsEditedPart(inputs));
  BecomeWeldment(look, kind, inputs);
  return look.colors;
}

void PartBodyLook::ColorSharedDrawing(const BodyKind& kind, const Inputs& inputs, GRxChangeData& changes) {
  changes.ColorOverrideOp = GRxChangeData::AsTheMaterialHasThem;
  GRxColor color{0, 0, 0, 0};
  float ofWeld = 1;

  const PMxPartDrawAttr* draw = inputs.GetDrawAttr();
  if (const FWxRenderingStyle* style = draw ? draw->GetPartMaterial().GetTarget() : nullptr) {
    color = style->GetRenderAttributes().GetColor();
    ofWeld = style->GetRenderAttributes().GetTransparency();
  }
  if (draw && kind.isConstructionSurface && !kind.isShrinkWrap && !kind.isQ2V) {
    const KWxWorkPlaneAttribute* workPlane = inputs.GetWorkPlaneAttr();
    const bool hasOwn = workPlane && !workPlane->UseColorScheme();
    color = hasOwn ? workPlane->GetPlaneMaterial().GetColor() : CurrentScheme().GetWorkPlaneEdgeColor();
    // Only the alpha of a work plane's own colour is forced to 1; the scheme's edge colour keeps
    // its alpha until the rounding below.
    if (hasOwn) color.alpha = 1;
    changes.ColorOverrideOp = GRxChangeData::TheseColors;
  }
  if (inputs.IsWireFrame()) {
    color = WireFrameColor(*draw);
    changes.ColorOverrideOp = GRxChangeData::AsTheMaterialHasThem;
  }
  if (inputs.GetTransparencyAttr()) color.alpha = inputs.GetTransparencyAttr()->GetTransparency();
  color.alpha = BodyLook::Rounded(color.alpha);
  // Comes last because it overrides the colour, alpha and operation chosen by all the steps above.
  if (kind.IsWireWeld()) {
    color = WireWeldColor(ofWeld);
    changes.ColorOverrideOp = GRxChangeData::TheseColors;
  }
  changes.colors.SetColor(color);
}
