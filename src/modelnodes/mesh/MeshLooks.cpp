/*
 * Works out the face material, edge colour and priorities of a mesh from its part's drawing
 * attribute, the part's role and the display preferences, and finds the section that cuts it. The
 * two colour functions share the helpers for active parts and for the faces of inactive ones; each
 * then sets edges and opacity by its own preferences. Nothing is kept between calls, so a changed
 * scheme or preference counts from the next call on.
 */
#include "modelnodes/mesh/MeshLooks.h"

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/graphics/targets/GRxUtil.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxDisplayPreferences.h"

namespace {

using Role = PMxPartRoleAttr;

constexpr std::int32_t c_inactivePriority = 10;
enum EDisplayStyle : std::uint32_t { AlternateEdgeColor = 0x100000, OwnOpacity = 0x200000 };

// Takes percent of opacity and hands it on as a fraction: 100 becomes 1, which is opaque, and 25
// becomes 0.25.
void SetOpacity(FaceMatAndEdgeCol& colors, std::int32_t percent) {
  colors.faceMaterial.SetTransparency(static_cast<float>(percent) / 100);
}

// Faces as the part has them; in that material where it has no style.
FaceMatAndEdgeCol FacesOfPart(const PMxPartDrawAttr& look, const GRxMaterial& withoutStyle) {
  FWxRenderingStyle* style = look.GetPartMaterial().GetTarget();
  return {.faceMaterial = style ? style->GetRenderAttributes() : withoutStyle,
          .facePriority = look.GetPriority().value,
          .renderingStyle = style};
}

FaceMatAndEdgeCol OfActivePart(const PMxPartDrawAttr& look) {
  FaceMatAndEdgeCol colors = FacesOfPart(look, {});
  // Without a style the material is only a default one, so the edges are derived from opaque black
  // instead of its colour.
  const GRxColor base = colors.renderingStyle ? colors.faceMaterial.GetColor() : GRxColor(0, 0, 0, 1);
  colors.edgeColor = DisplayPreferences().IsActiveDisplayStyleOn(AlternateEdgeColor)
                         ? DisplayPreferences().GetActiveAlternateEdgeColor()
                         : GRxUtil::MakeRelatedColor(base, CurrentScheme().GetScreenAverageColor(), 1.0, 0.25, 0.75);
  colors.edgePriority = colors.facePriority;
  return colors;
}

FaceMatAndEdgeCol FacesOfEnabledPart(const PMxPartDrawAttr& look) {
  return FacesOfPart(look, GRxMaterial(CurrentScheme().GetEnabledInactiveComponentColor()));
}

FaceMatAndEdgeCol FacesOfBackground() {
  return {.faceMaterial = GRxMaterial(CurrentScheme().GetBackgroundComponentColor()),
          .facePriority = c_inactivePriority};
}

}  // namespace

FaceMatAndEdgeCol ColorsOfMeshBody(const PMxPartDrawAttr& look, const PMxPartRoleAttr* roleAttr) {
  // A part without a role attribute counts as active.
  const std::int32_t role = roleAttr ? roleAttr->GetRole() : Role::Active;
  if (role == Role::Active) return OfActivePart(look);
  // A role outside the three known ones gets default colours, not those of an active part.
  if (role != Role::EnabledInactive && role != Role::Background) return {};
  FaceMatAndEdgeCol colors = role == Role::Background ? FacesOfBackground() : FacesOfEnabledPart(look);
  colors.edgeColor = DisplayPreferences().GetInactiveComponentEdgeColor();
  // Comes after the faces are chosen, since it replaces the transparency that the part's style
  // brought along.
  if (DisplayPreferences().EnableInactiveComponentShaded())
    SetOpacity(colors, DisplayPreferences().GetInactiveComponentShadedOpqPercent());
  return colors;
}

FaceMatAndEdgeCol ColorsOfClientMesh(const PMxPartDrawAttr& look, const PMxPartRoleAttr* role) {
  const TGxDisplayPreferences& preferences = DisplayPreferences();
  FaceMatAndEdgeCol colors;
  // There is no default case: an unknown role leaves the colours as they were constructed.
  switch (role ? role->GetRole() : Role::Active) {
    case Role::Active:
      return OfActivePart(look);
    case Role::EnabledInactive:
      colors = FacesOfEnabledPart(look);
      colors.edgeColor = preferences.IsEnabledDisplayStyleOn(AlternateEdgeColor)
                             ? preferences.GetEnabledAlternateEdgeColor()
                             : CurrentScheme().GetEnabledInactiveComponentColor();
      colors.edgePriority = c_inactivePriority;
      if (preferences.IsEnabledDisplayStyleOn(OwnOpacity)) SetOpacity(colors, preferences.GetEnabledOpaquePercentage());
      break;
    case Role::Background:
      colors = FacesOfBackground();
      colors.edgeColor = CurrentScheme().GetBackgroundComponentColor();
      colors.edgePriority = c_inactivePriority;
      if (preferences.IsBackgroundDisplayStyleOn(OwnOpacity))
        SetOpacity(colors, preferences.GetBackgroundOpaquePercentage());
      break;
  }
  return colors;
}

TGxSceneSliceCapAttr* SectionOfMesh(const TGxSceneContext& context, bool allowsSlicing) {
  constexpr std::int32_t c_cutsEverything = 2000;
  TGxSceneSliceCapAttr* section = FindAttr<TGxSceneSliceCapAttr>(&context).get();
  if (!section || !section->GetSlicingMode()) return nullptr;
  // The priority must match exactly: a section of priority 1999 leaves a mesh whole that does not
  // allow slicing, one of 2000 cuts it.
  return allowsSlicing || section->GetPriority().value == c_cutsEverything ? section : nullptr;
}
