/*
 * Chooses the colours, priorities and rendering style of a body, mixes materials, and decides on
 * and sets up section capping. GenerateMaterial first takes the part's style, then overrides
 * pieces of it by role, for surfaces that look like work planes and for shrink wrap or Q2V bodies.
 * Its later steps overwrite earlier ones, so their order decides what wins. The functions keep no
 * state and read the current colour scheme and display preferences anew on each call.
 */
#include "modelnodes/body/PMxBodyNodeUtil.h"

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/WorkFeatureAttributes.h"
#include "framework/core/IsA.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxSceneNode.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"

class SCxSketchNode;

namespace {

void TakeStyle(const PMxPartDrawAttr& look, FaceMatAndEdgeCol& colors) {
  // Priorities are taken even when there is no material; the colours then keep their defaults, and
  // the caller can tell by the null rendering style.
  colors.facePriority = colors.edgePriority = look.GetPriority().value;
  colors.renderingStyle = look.GetPartMaterial().GetTarget();
  if (!colors.renderingStyle) return;
  colors.faceMaterial = colors.renderingStyle->GetRenderAttributes();
  colors.edgeColor = colors.faceMaterial.GetColor();
}

// Construction surfaces look like work planes.
void TakeWorkPlane(const KWxWorkPlaneAttribute* workPlane, FaceMatAndEdgeCol& colors) {
  if (workPlane && !workPlane->UseColorScheme()) {
    colors.faceMaterial = workPlane->GetPlaneMaterial();
    colors.edgeColor = colors.faceMaterial.GetColor();
    // Lines of a plane with its own material are opaque even if its faces are not. Colours from
    // the scheme keep the alpha that the scheme gives them.
    colors.edgeColor.alpha = 1;
  } else {
    colors.faceMaterial = GRxMaterial(CurrentScheme().GetWorkPlaneColor());
    colors.edgeColor = CurrentScheme().GetWorkPlaneEdgeColor();
  }
}

}  // namespace

FaceMatAndEdgeCol PMxBodyNodeUtil::GenerateMaterial(TGxGraphicsContext* graphics, PMxPartRoleAttr* role,
                                                    PMxPartDrawAttr* look, KWxWorkPlaneAttribute* workPlane,
                                                    bool surface, bool opaque, bool shrinkWrap, bool q2v,
                                                    SmartPtr<TGxAttributeStack> own) {
  FaceMatAndEdgeCol colors;
  // Callers get default colours for a body without a draw attribute and must bring their own, as
  // weld beads do.
  if (!look) return colors;
  const bool isSubstitute = shrinkWrap || q2v;
  const bool isPlaneLike = surface && !isSubstitute;
  // A missing role attribute counts as active. A role that has no case here leaves the defaults.
  switch (role ? role->GetRole() : PMxPartRoleAttr::Active) {
    case PMxPartRoleAttr::Active: {
      TakeStyle(*look, colors);
      if (graphics) colors.edgeColor = graphics->LineColor(colors.edgeColor);
      if (isPlaneLike) {
        TakeWorkPlane(workPlane, colors);
        const bool isOwnLook = own && own->Find<PMxPartDrawAttr>().get() == look;
        // The part's style would compete with the work plane's material. It stays only if the look
        // was found on the node itself or set at body level.
        if (!isOwnLook && look->GetAttrLevel() != PMxPartDrawAttr::Body) colors.renderingStyle = nullptr;
        // Follows TakeWorkPlane, which replaces the material and would undo it.
        if (opaque) colors.faceMaterial.SetTransparency(1);
        colors.facePriority = colors.edgePriority = 1;
      } else if (isSubstitute) {
        // Shrink wrap and Q2V bodies keep the part's colours and borrow only the opacity of the
        // scheme's work planes.
        colors.faceMaterial.SetTransparency(
            opaque ? 1 : GRxMaterial(CurrentScheme().GetWorkPlaneColor()).GetTransparency());
      }
      break;
    }
    case PMxPartRoleAttr::EnabledInactive:
    case PMxPartRoleAttr::Background:
      TakeStyle(*look, colors);
      if (!colors.renderingStyle) colors.faceMaterial = GRxMaterial(CurrentScheme().GetEnabledInactiveComponentColor());
      colors.edgeColor = DisplayPreferences().GetInactiveComponentEdgeColor();
      colors.edgePriority = 10;
      if (isPlaneLike) {
        // TakeWorkPlane sets the edge colour too, so the one for inactive parts is saved and put
        // back.
        const GRxColor edgeColor = colors.edgeColor;
        TakeWorkPlane(workPlane, colors);
        colors.edgeColor = edgeColor;
        colors.renderingStyle = nullptr;
      }
      // A setting of 40 gives an opacity of 0.4. Views that fade inactive parts are left out,
      // since FollowView applies the percentage for them; without a view it is applied here.
      if (DisplayPreferences().EnableInactiveComponentShaded() &&
          !(graphics && graphics->IsFeatureEnabled(TGxGraphicsContext::FadesInactiveParts)))
        colors.faceMaterial.SetTransparency(
            static_cast<float>(DisplayPreferences().GetInactiveComponentShadedOpqPercent()) / 100);
      break;
  }
  return colors;
}

GRxMaterial PMxBodyNodeUtil::MixMaterials(const GRxMaterial& a, const GRxMaterial& b, float t) {
  // The weight belongs to the first material: 0.8 and 0.4 with t = 0.25 give 0.2 + 0.3 = 0.5. At 1
  // the result is a, at 0 it has b's colours. Alpha is not mixed but stays that of a.
  const auto mix = [t](float ofA, float ofB) { return t * ofA + (1 - t) * ofB; };
  GRxMaterial mixed = a;
  for (const auto which : {GRxMaterial::Diffuse, GRxMaterial::Ambient, GRxMaterial::Emissive, GRxMaterial::Specular}) {
    const GRxColor &x = a.GetColor(which), &y = b.GetColor(which);
    mixed.SetColor({mix(x.red, y.red), mix(x.green, y.green), mix(x.blue, y.blue), x.alpha}, which);
  }
  mixed.SetShininess(mix(a.GetShininess(), b.GetShininess()));
  return mixed;
}

bool PMxBodyNodeUtil::IsSliceCappingEnabled(TGxSceneSliceCapAttr* section, bool isPartDocument) {
  if (!section || !section->GetSlicingMode()) return false;
  if (isPartDocument || DisplayPreferences().GetSliceContent()) return true;
  // With slicing of content switched off, an assembly is still capped if one of the section's
  // exception paths starts at a sketch node. Paths whose top node is gone are passed over.
  return std::ranges::any_of(section->GetExceptionPaths(), [](const TGxScenePath& path) {
    const TGxSceneNode* whole = path.Top().GetTarget();
    return whole && IsA<SCxSketchNode>(*whole);
  });
}

void PMxBodyNodeUtil::InitSlicerCapper(GRxSlicerCapper1Q1H3Q& capper, TGxSceneSliceCapAttr* section,
                                       TGxRenderContext* context, const GRxMaterial& cap, bool capping,
                                       TGxSectionViewAttr* sectionView) {
  // Serves both the capper that BodyCut draws with and the one that PlanesOf only asks for its
  // planes.
  TGxDataUtil::InitSlicerCapper(capper, section, context, cap, capping, sectionView);
}
