/*
 * Checks how the look of a body is derived from its colour, the role of its part, the render
 * styles of the view and the user's preferences. Each test changes some of these and then asks for
 * the look again, either for drawing in a view or for recording in a display list. The look
 * carries a mask of what is drawn, the colours, and whether the faces only hide what is behind
 * them. The later tests do the same for the filter of a whole set of bodies and for the colour
 * changes applied to a shared drawing.
 */
#include "modelnodes/body/BodyLook.h"

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/graphics/values/GRxDriverSettings.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "modelnodes/body/BodyFilter.h"
#include "tests/modelnodes/body/BodyRequest.h"
#include "tests/support/Settings.h"

namespace {

using Mask = BodyDrawMask;
using Role = PMxPartRoleAttr;
using Style = TGxRenderStyle;

constexpr std::uint32_t c_shaded = Style::Faces | Style::Edges | Style::Shaded, c_lines = Style::Faces | Style::Edges;

class BodyLookTest : public SettingsTest {
 protected:
  // The support mode is set outside the fixture and would otherwise carry over into later tests.
  ~BodyLookTest() override { SetQVRSupport(GRxQVRSupport::Immediate); }

  // Clears every style first, so that exactly the given ones are on and nothing stays from the
  // case before.
  void SetStyles(std::uint32_t styles) {
    view.SetRenderStyle(~0u, false);
    view.SetRenderStyle(styles, true);
  }
  // A new request is built on each call, so changes to the part since the last call are taken in.
  BodyLook InView() { return PartBodyLook::InView({}, BodyRequest(shown).Inputs(), view); }
  BodyLook InList() {
    // The request needs a name here because its own context is used too, whereas InView works with
    // that of the shown view.
    BodyRequest request(shown);
    return PartBodyLook::InList({}, request.Inputs(), request.context);
  }

  ShownPart shown;
  TGxGraphicsContext& view = shown.view.context;
};

TEST_F(BodyLookTest, HardlyTransparentBodiesAreOpaqueInViewsAndInListsOfTheEditedPart) {
  // Takes the opacity of the part and those expected in a view and in a list, where 1 is opaque.
  // The caps of a section have to agree with the list.
  const auto expect = [&](float opacity, float inView, float inList) {
    shown.part.SetColor({1, 0, 0, opacity});
    EXPECT_FLOAT_EQ(InView().colors.faceMaterial.GetTransparency(), inView) << opacity;
    EXPECT_FLOAT_EQ(InList().colors.faceMaterial.GetTransparency(), inList) << opacity;
    const FaceMatAndEdgeCol forCaps = PartBodyLook::ColorsInList({}, BodyRequest(shown).Inputs(), view);
    EXPECT_FLOAT_EQ(CapColorsOf(forCaps).faces.GetTransparency(), inList) << opacity;
  };
  // Without a role, 0.661 is rounded up to opaque in the view but kept in the list. With the
  // active role both round it, while 0.66 is still left alone, so the limit lies between these
  // two.
  expect(0.661f, 1, 0.661f);
  const auto role = PushAttr<Role>(shown.part.Node(), Role::Active);
  expect(0.66f, 0.66f, 0.66f);
  expect(0.661f, 1, 1);
  role->SetRole(Role::Background);
  // For a background part the 70 percent shows up as 0.7 in the list only. It is not rounded up
  // there, although it is above the limit.
  preferences.SetInactiveComponentShadedOpqPercent(70);
  expect(1, 1, 0.7f);
  PushAttr<KWxBodyTransparencyAttr>(shown.box, 1, 0.9f);  // the user's own choice counts as it is
  expect(1, 0.9f, 0.9f);
}

TEST_F(BodyLookTest, FollowsTheRenderStyles) {
  // The values are bits, so that one case can combine several conditions, such as a cut in wire
  // frame.
  enum EOdd { Usual = 0, Cut = 1, WireFrame = 2, Slow = 4 };
  // Faces alone give 1 and edges alone 2, hence 3 for both. A cut through plain lines raises that
  // to 19, which is 3 + 16, but a view that was too slow falls back to 3. The faces only hide in
  // the cases that have Faces without Shaded.
  const struct {
    std::uint32_t styles;
    int odd;
    std::int32_t mask;
    bool onlyHides = false;
  } cases[] = {
      {c_shaded, Usual, 3},
      {Style::Faces | Style::Shaded, Usual, 1},
      {Style::Edges, Usual, 2},
      {c_lines, Usual, 3, true},
      {c_shaded | Style::SilhouettesOnly, Usual, 8},
      {c_shaded | Style::EdgesOnly, Usual, 2},
      {c_shaded, WireFrame, 10},
      {c_shaded, Cut, 3},
      {c_lines, Cut, 19, true},
      {c_lines, Cut | Slow, 3, true},
      {c_shaded | Style::HiddenLines, Cut, 19},
      {c_shaded | Style::EdgesOnly, Cut, 18},
      {c_shaded, Cut | WireFrame, 26},
      {c_lines | Style::Silhouettes | Style::SilhouettesOnly | Style::EdgesAndSilhouettes, Cut, 11, true},
      {c_shaded | Style::EdgesAndSilhouettes, Cut | WireFrame, 10},
  };
  const auto section = PushAttr<TGxSceneSliceCapAttr>(shown.box);
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    SetStyles(c.styles);
    // Set in every case, so that a slow one does not affect those after it.
    view.SetLastDrawNotFastEnough(c.odd & Slow);
    section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
    BodyRequest request(shown);
    // The section stays attached to the box throughout, so the cases without a cut have to remove
    // it from the inputs explicitly.
    request.Inputs().SetSCAttr(c.odd & Cut ? section.get() : nullptr);
    request.Inputs().GetDrawAttr()->SetDrawMode(c.odd & WireFrame ? PMxPartDrawAttr::WireFrame
                                                                  : PMxPartDrawAttr::Shaded);
    const BodyLook look = PartBodyLook::InView({}, request.Inputs(), view);
    EXPECT_EQ(look.mask, c.mask);
    EXPECT_EQ(look.onlyHides, c.onlyHides);
  }
}

TEST_F(BodyLookTest, HiddenLinesAreAPassOfTheCallersOrAddedByTheBody) {
  TGxVisualStyle style;
  style.SetHiddenLinePattern(0xF0F0);
  view.SetVisualStyle(&style);
  SetStyles(Style::Edges | Style::HiddenLines);
  EXPECT_TRUE(InView().addsHiddenLines);
  EXPECT_FALSE(InView().dashes);
  // Adds to the styles already set instead of replacing them. The view is now in a pass for the
  // hidden lines alone, so the body adds none of its own and draws its edges with the pattern of
  // the visual style.
  view.SetRenderStyle(Style::EdgesOnly, true);
  EXPECT_FALSE(InView().addsHiddenLines);
  EXPECT_EQ(InView().dashes, 0xF0F0);
  // The style is a local variable, so the view has to let go of it before the test ends.
  view.SetVisualStyle(nullptr);
}

TEST_F(BodyLookTest, GlassHasOpaqueEdgesWhereItsFacesOnlyHide) {
  shown.part.SetColor({1, 0, 0, 0.3f});
  // Shaded faces of opacity 0.3 pass it on to their edges. Without shading the faces only hide,
  // and the edges are drawn with 1.
  for (const auto& [styles, opacity] : {std::pair(c_shaded, 0.3f), {c_lines, 1.0f}}) {
    SetStyles(styles);
    EXPECT_FLOAT_EQ(InView().colors.edgeColor.alpha, opacity);
    EXPECT_FLOAT_EQ(InList().colors.edgeColor.alpha, opacity);
  }
}

TEST_F(BodyLookTest, SeeThroughLinesMixWithTheBackground) {
  PushAttr<KWxBodyTransparencyAttr>(shown.box, 1, 0.5f);
  view.SetRenderStyle(Style::SilhouettesOnly, true);
  shown.part.SetColor({1, 0, 0, 1});
  // The line itself stays opaque and its colour is mixed instead. The red part has no green, so at
  // 0.5 half the green of the background is left.
  EXPECT_FLOAT_EQ(InView().colors.edgeColor.green, view.GetDrawTarget()->GetBackgroundColor().green / 2);
  EXPECT_EQ(InView().colors.edgeColor.alpha, 1);
}

TEST_F(BodyLookTest, SetsOfBodiesFollowTheDisplayStylesOfTheirRole) {
  // The same input can differ by support mode: an active part with shaded styles and no display
  // styles gives 1 under mode 0 and 3 under mode 2.
  const struct {
    std::int32_t support, role;
    std::uint32_t styles, displayStyles;
    std::int32_t mask;
    bool onlyHides = false;
  } cases[] = {
      {0, Role::Active, c_shaded, 0, 1},
      {0, Role::Active, c_shaded, 0x80000, 3},
      {0, Role::Active, c_shaded, 0x40000, 9},
      {0, Role::Active, c_shaded | Style::HiddenLines, 0, 11},
      {0, Role::Active, Style::Faces | Style::Shaded, 0xC0000, 1},
      {0, Role::Active, c_lines, 0, 2},
      {0, Role::Active, c_lines, 0x30000, 11, true},
      {0, Role::EnabledInactive, c_shaded, 0, 0},
      {0, Role::EnabledInactive, c_shaded, 0x280000, 3},
      {0, Role::EnabledInactive, c_lines, 0x20000, 3, true},
      {0, Role::Background, c_shaded, 0, 2},
      {0, Role::Background, c_shaded, 0x280000, 1},
      {0, Role::Background, c_lines, 0x20000, 2},
      {0, 7, c_lines, 0x3F0000, 0},
      {0, 7, c_shaded | Style::HiddenLines, 0, 10},
      {2, Role::Active, c_shaded, 0, 3},
      {2, Role::Active, c_lines, 0x30000, 3},
      {2, Role::Background, c_lines | Style::HiddenLines, 0, 10, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    SetQVRSupport(c.support);
    SetStyles(c.styles);
    // Starts from default preferences, so that display styles of the previous case do not remain.
    preferences = {};
    // The styles go to the preference that fits the role. A role above Background sets both the
    // active and the background one, and 7 with plain lines must still give 0.
    preferences.SetActiveDisplayStyle(c.displayStyles, c.role == Role::Active || c.role > Role::Background);
    preferences.SetEnabledDisplayStyle(c.displayStyles, c.role == Role::EnabledInactive);
    preferences.SetBackgroundDisplayStyle(c.displayStyles, c.role >= Role::Background);
    const BodyFilter filter = BodyFilter::OfBodySet(view, c.role);
    EXPECT_EQ(filter.mask, c.mask);
    EXPECT_EQ(filter.onlyHides, c.onlyHides);
  }
}

TEST_F(BodyLookTest, ASharedDrawingGetsTheColourOfTheOccurrence) {
  // Returns the changes that turn a drawing shared by several occurrences into the colour of this
  // one.
  const auto changesFor = [&](const BodyKind& kind, float opacity) {
    shown.part.SetColor({1, 0, 0, opacity});
    GRxChangeData changes;
    PartBodyLook::ColorSharedDrawing(kind, BodyRequest(shown).Inputs(), changes);
    return changes;
  };
  EXPECT_EQ(changesFor({}, 0.5f).colors.GetColor(), GRxColor(1, 0, 0, 0.5f));
  // The rounding applies here too: 0.7 becomes 1, while 0.5 above is kept.
  EXPECT_EQ(changesFor({}, 0.7f).colors.GetColor(), GRxColor(1, 0, 0, 1));
  EXPECT_EQ(changesFor({}, 1).ColorOverrideOp, 1);
  EXPECT_EQ(changesFor({.type = FBx::Surface, .isConstructionSurface = true}, 1).ColorOverrideOp, 0);
  // A weld shows its own orange instead of the red of the part and keeps 0.7 without rounding.
  // Like the construction surface, it has the override off.
  const GRxChangeData weld = changesFor({.type = FBx::Weldment, .isWeldment = true}, 0.7f);
  EXPECT_EQ(weld.colors.GetColor(), GRxColor(1, 0.6f, 0, 0.7f));
  EXPECT_EQ(weld.ColorOverrideOp, 0);
}

}  // namespace
