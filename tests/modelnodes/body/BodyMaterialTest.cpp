/*
 * Checks how face material and edge colour of a body are chosen from the role of its part, its
 * rendering style, a work plane and the preferences. The fixture holds one style, one view and one
 * set of draw attributes, which the tests alter before generating the colours anew. The last two
 * tests call the helpers for mixing materials and for closing sections directly.
 */
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/WorkFeatureAttributes.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/FWxColorScheme.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "modelnodes/body/PMxBodyNodeUtil.h"
#include "tests/support/Settings.h"

namespace {

class BodyMaterialTest : public SettingsTest {
 protected:
  // Recolours the one style of the fixture and returns a reference to it, so an earlier result
  // changes as well.
  RSeRef<FWxRenderingStyle> MakeStyle(const GRxColor& color) {
    style.SetRenderAttributes(GRxMaterial(color));
    return &style;
  }
  FaceMatAndEdgeCol Generate(std::int32_t role, bool surface, KWxWorkPlaneAttribute* workPlane = nullptr,
                             bool shrinkWrap = false) {
    // The role attribute lives only for this call, so each call can try another role.
    PMxPartRoleAttr roleAttribute(role);
    return PMxBodyNodeUtil::GenerateMaterial(&view, &roleAttribute, &look, workPlane, surface, false, shrinkWrap, false,
                                             nullptr);
  }

  const GRxColor blue{0, 0, 1, 1};
  FWxColorScheme& scheme = CurrentScheme();
  FWxRenderingStyle style{u"Steel"};
  TGxGraphicsContext view;
  PMxPartDrawAttr look;
};

TEST_F(BodyMaterialTest, AnActivePartShowsItsStyle) {
  // Without a style the default material is the result.
  EXPECT_EQ(Generate(PMxPartRoleAttr::Active, false).faceMaterial, GRxMaterial());
  look.SetPartMaterial(MakeStyle(blue));
  look.SetPriority(3);
  const FaceMatAndEdgeCol colors = Generate(PMxPartRoleAttr::Active, false);
  EXPECT_EQ(colors.faceMaterial.GetColor(), blue);
  EXPECT_EQ(colors.edgeColor, blue);
  EXPECT_EQ(colors.renderingStyle, &style);
  EXPECT_EQ(colors.facePriority, 3);
}

TEST_F(BodyMaterialTest, ConstructionSurfacesLookLikeWorkPlanes) {
  look.SetPartMaterial(MakeStyle(blue));
  KWxWorkPlaneAttribute workPlane;
  workPlane.SetPlaneMaterial(GRxMaterial(GRxColor(0, 1, 0, 0.5f)));
  // A work plane follows the colour scheme until that is switched off, even though it has a
  // material of its own.
  EXPECT_EQ(Generate(0, true, &workPlane).faceMaterial.GetColor(), scheme.GetWorkPlaneColor());
  EXPECT_EQ(Generate(0, true, &workPlane).edgeColor, scheme.GetWorkPlaneEdgeColor());
  EXPECT_EQ(Generate(0, true, &workPlane).renderingStyle, nullptr);
  workPlane.SetUseColorScheme(false);
  EXPECT_EQ(Generate(0, true, &workPlane).faceMaterial, workPlane.GetPlaneMaterial());
  // The edges take the colour of the plane but not its opacity: 0.5 becomes 1.
  EXPECT_EQ(Generate(0, true, &workPlane).edgeColor, GRxColor(0, 1, 0, 1));
  EXPECT_EQ(Generate(0, true, &workPlane, true).faceMaterial.GetColor(), blue);  // not when wrapped
}

TEST_F(BodyMaterialTest, PartsThatAreNotEditedFade) {
  look.SetPartMaterial(MakeStyle(blue));
  preferences.SetInactiveComponentShadedOpqPercent(20);
  preferences.SetInactiveComponentEdgeColor({1, 0, 0, 1});
  const FaceMatAndEdgeCol faded = Generate(PMxPartRoleAttr::Background, false);
  // The 20 percent becomes an opacity of 0.2, and the edges take the colour from the preferences
  // instead of the blue of the style.
  EXPECT_FLOAT_EQ(faded.faceMaterial.GetTransparency(), 0.2f);
  EXPECT_EQ(faded.edgeColor, GRxColor(1, 0, 0, 1));
  view.EnableFeature(TGxGraphicsContext::FadesInactiveParts, true);  // then the view does it
  EXPECT_EQ(Generate(PMxPartRoleAttr::Background, false).faceMaterial.GetTransparency(), 1);
  // For role 7 the style is ignored and the default material returned.
  EXPECT_EQ(Generate(7, false).faceMaterial, GRxMaterial());
}

TEST_F(BodyMaterialTest, MixesColoursAndKeepsTheFirstOpacity) {
  const GRxMaterial a(GRxColor(1, 0, 0, 0.5f)), b(GRxColor(0, 0, 1, 1));
  // The number is the share of the first material, so 1 gives it back unchanged. At 0.5 red and
  // blue are averaged to 0.5 each, but the opacity stays 0.5 rather than becoming 0.75.
  EXPECT_EQ(PMxBodyNodeUtil::MixMaterials(a, b, 1), a);
  const GRxMaterial half = PMxBodyNodeUtil::MixMaterials(a, b, 0.5f);
  EXPECT_EQ(half.GetColor(), GRxColor(0.5f, 0, 0.5f, 0.5f));
  EXPECT_EQ(half.GetTransparency(), 0.5f);
}

TEST_F(BodyMaterialTest, SectionsOfOtherDocumentsStayOpenUnlessTheUserWantsThemClosed) {
  TGxSceneSliceCapAttr section;
  EXPECT_FALSE(PMxBodyNodeUtil::IsSliceCappingEnabled(nullptr, true));
  // A section attribute on its own is not enough: until a slicing mode is set, there is nothing to
  // close.
  EXPECT_FALSE(PMxBodyNodeUtil::IsSliceCappingEnabled(&section, true));
  section.SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  EXPECT_TRUE(PMxBodyNodeUtil::IsSliceCappingEnabled(&section, true));
  // The second argument is false for a body of another document, which then depends on the
  // preference switched on below.
  EXPECT_FALSE(PMxBodyNodeUtil::IsSliceCappingEnabled(&section, false));
  preferences.SetSliceContent(true);
  EXPECT_TRUE(PMxBodyNodeUtil::IsSliceCappingEnabled(&section, false));
}

}  // namespace
