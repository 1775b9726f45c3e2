/*
 * Turns a view's render styles, the display settings and a part's role into a mask of faces, edges
 * and silhouettes, plus a flag for faces that only hide what is behind them. OfPartBody goes by
 * the view's styles and visual style; OfBodySet does so only with retained graphics and otherwise
 * asks for the display styles set for the role. WantsSliceOutline reads the finished mask and
 * flag, so ask it of a filter made for the same view. Nothing is kept between calls.
 */
#include "modelnodes/body/BodyFilter.h"

#include "bodydl/engine/BodyDLDraw.h"
#include "host/graphics/values/GRxDriverSettings.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxVisualStyle.h"

namespace {

using Role = PMxPartRoleAttr;
using Style = TGxRenderStyle;

bool IsInactive(std::int32_t role) { return role == Role::EnabledInactive || role == Role::Background; }
bool IsKnown(std::int32_t role) { return role == Role::Active || IsInactive(role); }

std::int32_t MaskOf(bool faces, bool edges, bool silhouettes) {
  return (faces ? BodyDrawMask::Faces : 0) | (edges ? BodyDrawMask::Edges : 0) |
         (silhouettes ? BodyDrawMask::Silhouettes : 0);
}

std::int32_t MaskByVisualStyle(const TGxGraphicsContext& view, std::int32_t role, bool needsSilhouettes) {
  // Silhouettes of an active part need a visual style object; without one they stay off even when
  // the caller needs them.
  if (role == Role::Active) {
    const TGxVisualStyle* style = view.GetVisualStyle();
    return MaskOf(view.IsRenderStyleOn(Style::Faces), view.IsRenderStyleOn(Style::Edges),
                  style && (needsSilhouettes || style->EnabledSilhouettes()));
  }
  // Outside a shaded view an inactive part shows lines alone, whatever the settings say. In a
  // shaded view with shaded components on and their edges off, the mask is Faces only. An unknown
  // role gets 0.
  const bool isShaded = view.IsRenderStyleOn(Style::Shaded);
  const bool hasLines = !isShaded || DisplayPreferences().EnableInactiveComponentEdges();
  return IsInactive(role) ? MaskOf(isShaded && DisplayPreferences().EnableInactiveComponentShaded(), hasLines, hasLines)
                          : 0;
}

enum EDisplayStyle : std::uint32_t {
  SilhouettesOfLines = 0x10000,
  FacesHideLines = 0x20000,
  SilhouettesOfShaded = 0x40000,
  EdgesOfShaded = 0x80000,
  StaysShaded = 0x200000,
};

bool HasDisplayStyle(std::int32_t role, EDisplayStyle style) {
  if (role == Role::Active) return DisplayPreferences().IsActiveDisplayStyleOn(style);
  if (role == Role::EnabledInactive) return DisplayPreferences().IsEnabledDisplayStyleOn(style);
  return role == Role::Background && DisplayPreferences().IsBackgroundDisplayStyleOn(style);
}

BodyFilter FilterByDisplayStyles(const TGxGraphicsContext& view, std::int32_t role) {
  const auto has = [role](EDisplayStyle style) { return HasDisplayStyle(role, style); };
  const bool isShaded = view.IsRenderStyleOn(Style::Shaded), showsHidden = view.IsRenderStyleOn(Style::HiddenLines);
  bool faces = role != Role::Background && has(FacesHideLines), edges = IsKnown(role);
  if (isShaded) {
    faces = role == Role::Active || has(StaysShaded);
    // A background part has either faces or edges here: with StaysShaded off, faces is false and
    // edges becomes true.
    edges = role == Role::Background ? !faces : has(EdgesOfShaded);
  }
  const bool silhouettes = has(isShaded ? SilhouettesOfShaded : SilhouettesOfLines);

  faces = faces && view.IsRenderStyleOn(Style::Faces);
  const bool hasLines = view.IsRenderStyleOn(Style::Edges);
  // Hidden lines bring back edges and silhouettes that the settings left out, but both still need
  // the view's Edges style.
  return {MaskOf(faces, hasLines && (edges || showsHidden), hasLines && (silhouettes || showsHidden)),
          faces && !isShaded};
}

}  // namespace

BodyFilter BodyFilter::OfPartBody(const TGxGraphicsContext& view, std::int32_t role) {
  const auto isOn = [&](std::uint32_t style) { return view.IsRenderStyleOn(style); };
  const bool isShaded = isOn(Style::Shaded);
  // The flag is worked out apart from the mask: an inactive part in an unshaded view can have it
  // without the Faces bit, so it does not prove that faces are drawn.
  return {MaskByVisualStyle(view, role, (isOn(Style::Edges) && !isShaded) || isOn(Style::HiddenLines)),
          isOn(Style::BlankFaces) || (isOn(Style::Faces) && !isShaded && IsKnown(role))};
}

BodyFilter BodyFilter::OfBodySet(const TGxGraphicsContext& view, std::int32_t role) {
  if (GetQVRSupport() != GRxQVRSupport::Retained) return FilterByDisplayStyles(view, role);
  const auto isOn = [&](std::uint32_t style) { return view.IsRenderStyleOn(style); };
  return {MaskByVisualStyle(view, role, false),
          !isOn(Style::Shaded) && isOn(Style::HiddenLines) && isOn(Style::Faces) && IsKnown(role)};
}

bool BodyFilter::WantsSliceOutline(const TGxGraphicsContext& view) const {
  const bool isLineDrawing = (!(mask & BodyDrawMask::Faces) || onlyHides) && view.IsRenderStyleOn(Style::Edges);
  return isLineDrawing || (view.IsRenderStyleOn(Style::Shaded) && view.IsRenderStyleOn(Style::HiddenLines));
}

bool HasDashedHiddenLines(const TGxGraphicsContext& view) {
  const TGxVisualStyle* style = view.GetVisualStyle();
  // A missing visual style gives 0, which counts as not dashed, just like 0xFFFF with all its bits
  // set.
  const std::uint16_t pattern = style ? style->GetHiddenLinePattern() : 0;
  return view.IsRenderStyleOn(Style::HiddenLines) && pattern != 0 && pattern != 0xFFFF;
}
