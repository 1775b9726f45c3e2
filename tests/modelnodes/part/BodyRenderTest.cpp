/*
 * Draws bodies and checks the result, as finished pixels in the first test and mainly as recorded
 * primitives in the later ones. A body reaches the target either through the scene's retained list
 * or by a direct call of Render on its node, and the two have to agree. Tests that read recorded
 * primitives empty the target's calls just before a draw, so that what they find comes from that
 * draw. Preferences and debug switches outlast a single case, so the loops that change them put
 * them back or start afresh.
 */
#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/analysis/TGxZebraAnalysisStyle.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/framework/model/NMxThreadUtil.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/nodes/TGxCompiledSceneNode.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxToleranceList.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "modelnodes/assembly/AMxNodeOverrideAttribute.h"
#include "tests/modelnodes/body/BodyRequest.h"
#include "tests/support/Colors.h"
#include "tests/support/Settings.h"

#include <functional>

namespace {

using Style = TGxRenderStyle;

class BodyRenderTest : public SettingsTest {};

// Views ask for the one level that is saved.
constexpr double c_tolerance = 0.003, c_diagonal = 7.48;

// A drilled plate with a thread in its hole.
struct Plate {
  Document document;
  Part part{document};
  PMxBodyNode& body = part.Add(mix::make_box(document.Partition(), {6, 4, 2}));

  Plate() {
    part.SetColor({0, 0.5f, 1, 1});
    part.SetHole(body, 1.2);
    // The hole has to be there first, because its wall is looked up as the last face of the body.
    NMxThreadUtil::SetThreads(mix::get_all_faces(body.GetModelerBody()).back(), {{0.3, 0, {}, {}, {}, {}, true, true}});
    body.Invalidate(false, TGxSceneNode::Rebuild);
    body.PopulateWhenNeeded();
    TGxToleranceList saved;
    saved.Add(c_tolerance);
    body.SetMustBeSavedTolerances(saved);
  }
};

// ByRender calls Render on the body node itself. ByList goes through the scene walk in Picture,
// and through a Realize request in the test of threads.
enum ERoad { ByList, ByRender };

std::vector<std::uint32_t> Picture(Document& document, std::uint32_t styles, ERoad road) {
  GRxDisplay display{{0, 0, 120, 90}};
  GRxSoftwareTarget target(&display);
  TGxGraphicsContext view(&target);
  TGxVisualStyle style;
  style.UsePartColorForEdge(true);
  style.SetHiddenLinePattern(0xF0F0);
  view.SetVisualStyle(&style);
  view.SetRenderStyle(~0u, false);
  view.SetRenderStyle(styles, true);
  // Turns the saved 0.003, which is relative to the size of the body, into a length in the model.
  // A box of 6 by 4 by 2 has a diagonal of sqrt(56), about 7.48, so the view asks for 2 * 0.003 *
  // 7.48, about 0.045.
  view.SetModelTolerance(2 * c_tolerance * c_diagonal);
  TGxSceneWalk walk(document.SceneRoot(), &view);
  view.GetCamera().SetPositionTargetUpVector({10, -16, 21}, {}, {0, 0, 1});
  view.GetCamera().Fit(walk.Bounds(), 4.0 / 3);
  target.SetCamera(view.GetCamera());
  target.Clear(GRxBuffer::ColorAndDepth);
  // A copy of the cleared picture for the check at the end. Without it, two roads that both draw
  // nothing would count as equal.
  const std::vector<std::uint32_t> blank = target.Picture().colors;
  if (road == ByList) {
    walk.Frame();
  } else {
    std::vector<RSeRef<PMxBodyNode>> bodies;
    Part(document).Node().GetBodyNodes(bodies);
    BodyRequest request(document, *bodies.at(0).GetTarget(), view);
    request.render.SetCompiledAttribute({});
    bodies[0]->Render(&request.render);
    // Render has to leave the view's styles as they were set above, apart from TransparentContent,
    // which it may switch on, as the test of threads shows.
    EXPECT_EQ(view.RenderStyles() & ~Style::TransparentContent, styles);
  }
  EXPECT_NE(target.Picture().colors, blank);
  return target.Picture().colors;
}

// The picture drawn through the list is the yardstick for the others: one by Render, one from a
// saved and loaded copy, and one with coalescing switched off.
TEST_F(BodyRenderTest, EveryRoadGivesTheSamePicture) {
  constexpr std::uint32_t c_shaded = Style::Faces | Style::Edges | Style::Shaded;
  const struct {
    const char* name;
    std::uint32_t styles;
    void (*change)(Plate& plate) = [](Plate&) {};
    bool isSaved = true;
  } cases[] = {
      {"shaded", c_shaded},
      {"wire frame", Style::Edges},
      {"hidden lines", Style::Faces | Style::Edges | Style::HiddenLines},
      {"see-through", c_shaded, [](Plate& plate) { PushAttr<KWxBodyTransparencyAttr>(plate.body, 1, 0.4f); }},
      {"inactive", c_shaded,
       [](Plate& plate) { PushAttr<PMxPartRoleAttr>(plate.part.Node(), PMxPartRoleAttr::Background); }},
      {"wire frame part", c_shaded,
       [](Plate& plate) { FindAttr<PMxPartDrawAttr>(plate.part.Node())->SetDrawMode(PMxPartDrawAttr::WireFrame); }},
      {"cut wire frame", Style::Edges,
       [](Plate& plate) {
         const auto section = PushAttr<TGxSceneSliceCapAttr>(plate.part.Node());
         section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
         section->SetPlane(0, OlGePlane({0, 2, 0}, OlGeVector3d::kYAxis));
       }},
      {"zebra", c_shaded,
       [](Plate& plate) {
         auto* zebra = RSe::New<TGxZebraAnalysisStyle>(plate.document.Graphics(), u"Zebra",
                                                       FWxStyle::FWxStyleEditFlag{}, TGxZebraAnalysisStyle::BarsZ);
         PushAttr<TGxAnalysisStyleAttribute>(plate.part.Node(), zebra, nullptr, TGxAnalysisSetup::Faces());
       },
       false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Plate plate;
    c.change(plate);
    const RSeBytes stored = c.isSaved ? plate.part.Save() : RSeBytes();  // fills the levels that a loaded one has
    const std::vector<std::uint32_t> recorded = Picture(plate.document, c.styles, ByList);
    EXPECT_TRUE(Picture(plate.document, c.styles, ByRender) == recorded);
    if (c.isSaved) {
      Document loaded(stored);
      EXPECT_TRUE(Picture(loaded, c.styles, ByList) == recorded);
    }

    // The switch is static, so it has to be on again before the next case. What is coalesced
    // already must be dropped as well, or the picture could still be drawn from it. A failed
    // EXPECT_TRUE does not leave the loop, so the line that restores the switch is still reached.
    TGxDebugPreferences::s_okToCoalesce = false;
    plate.body.GetBodyDL()->InvalidateCoalesced();
    EXPECT_TRUE(Picture(plate.document, c.styles, ByList) == recorded);
    TGxDebugPreferences::s_okToCoalesce = true;
  }
}

TEST_F(BodyRenderTest, NeedsAContextAndAView) {
  ShownPart shown;
  TGxRenderContext withoutView;
  shown.box.Render(&withoutView);
  shown.box.Render(nullptr);
  shown.box.Select(nullptr);
  shown.box.RealizeNode(nullptr);
  EXPECT_EQ(withoutView.GetStatistics()->drawnBodies, 0u);

  // This one has a point and a direction to pick with, yet without a view it has to end with no
  // hits.
  TGxSelectionContextBase pick(nullptr);
  pick.PickPoint({1, 1, 9});
  pick.PickDirection(-OlGeVector3d::kZAxis);
  shown.box.Select(&pick);
  EXPECT_TRUE(pick.Hits().empty());
}

TEST_F(BodyRenderTest, DrawnByItselfItHasTheColourOfTheLastDrawUnderThatOfAHighlight) {
  ShownPart shown;
  PMxBodyNode& pin = shown.part.Add(mix::make_cone(shown.document.Partition(), 1, 1, 2));
  shown.part.SetColor(c_red);
  shown.view.Frame();
  const MIxDualCurrency around(mix::get_all_faces(pin.GetModelerBody()).front(), MIxDualCurrency::c_anyType);
  TGxGraphicsContext* view = &shown.view.context;
  TGxPrimAttrCtx* attributes = view->GetPrimAttrCtx();
  const struct {
    const char* name;
    std::function<void()> draw;
    GRxColor lit = c_blue;
  } cases[] = {
      {"faces", [&] { shown.part.Node().DrawFaces(view, attributes); }},
      {"edges", [&] { shown.part.Node().DrawEdges(view, attributes); }},
      {"one face", [&] { pin.DrawFace(around, view, attributes); }},
      {"its outline", [&] { pin.DrawSilhouettes(around, view, attributes); }, c_red},  // always as the edges
  };
  TGxColorMaterialPrimAttr highlight(c_blue, 0);
  // The first pass has no highlight, and all cases must be red. In the second, all but the outline
  // must be blue. The scope is made anew for each pass, so a highlight lasts no longer than the
  // pass that applied it.
  for (const bool isLit : {false, true}) {
    TGxPrimAttrCtx::Scope scope(*attributes, &shown.view.target);
    if (isLit) scope.Apply(highlight);
    for (const auto& c : cases) {
      SCOPED_TRACE(c.name);
      shown.view.target.calls.clear();
      c.draw();
      const std::vector<GRxPrimitive> drawn = Drawn(shown.view.target);
      EXPECT_FALSE(drawn.empty());
      for (const GRxPrimitive& each : drawn)
        EXPECT_EQ(each.kind == GRxPrimitive::Triangles ? each.state->material.GetColor() : each.state->color,
                  isLit ? c.lit : c_red);
    }
  }
}

TEST_F(BodyRenderTest, AColourThatItsListIsGivenAfterALookIsStored) {
  ShownPart saved;
  // The frame builds the list before the material is set, so the colour has to reach a list that
  // exists already and then be saved with it.
  saved.view.Frame();
  saved.box.SetMaterial(GRxMaterial(c_red));
  Document document(saved.part.Save());
  RecordedView loaded(document);
  loaded.target.calls.clear();
  Part(document).Node().DrawFaces(&loaded.context, loaded.context.GetPrimAttrCtx());
  const std::vector<GRxPrimitive> drawn = Drawn(loaded.target);
  ASSERT_FALSE(drawn.empty());
  EXPECT_EQ(drawn[0].state->material.GetColor(), c_red);
}

TEST_F(BodyRenderTest, ShadowsAreUpToTheUser) {
  using Preferences = TGxDisplayPreferences;
  // Each case switches off one kind of shadow. With surface shadows off, the surface body loses
  // its shadow and the other bodies keep theirs. With transparent shadows off, a body of opacity 0
  // loses it, but one of 0.2 keeps it.
  const struct {
    bool isSurface;
    float opacity;
    std::int32_t switchedOff;
    bool isDrawn;
  } cases[] = {
      {true, 1, Preferences::SurfaceBodyShadow, false},        {false, 1, Preferences::SurfaceBodyShadow, true},
      {false, 0, Preferences::SurfaceBodyShadow, true},        {false, 0, Preferences::TransparentBodyShadow, false},
      {false, 0.2f, Preferences::TransparentBodyShadow, true},
  };
  for (const auto& c : cases) {
    ShownPart shown;
    preferences = {};
    preferences.SetShadowOption(c.switchedOff, false);
    if (c.isSurface) shown.box.SetUse(FBx::Construction), shown.box.SetType(FBx::Surface);
    PushAttr<KWxBodyTransparencyAttr>(shown.box, 1, c.opacity);
    shown.view.context.SetRenderStyle(Style::ShadowPass, true);
    BodyRequest request(shown);
    shown.box.Render(&request.render);
    EXPECT_EQ(!Drawn(shown.view.target).empty(), c.isDrawn) << &c - cases;
  }
}

// Tells when it comes into force, and has no texture.
class CountingStyle : public TGxAnalysisStyle {
 public:
  using TGxAnalysisStyle::TGxAnalysisStyle;
  bool ColorsFaces() const override { return paints; }
  // Counts every call, but sets a colour only while paints is true. Its red is 1 and that of the
  // plate is 0, so the red component alone tells whose colour a face has.
  void OnApply(GRxDrawTarget* target) override {
    ++applied;
    if (paints) target->SetMaterial(GRxMaterial(GRxColor(1, 0, 1, 1)));
  }
  int applied = 0;
  bool paints = false;
};

TEST_F(BodyRenderTest, AnAnalysisTakesThePlaceOfThreads) {
  // Declared before the plate, so that it outlives the attribute on the plate's body that points
  // to it.
  CountingStyle style(u"Counting");
  Plate plate;
  RecordedView view(plate.document);
  // Draws once on the given road. The thread is drawn with a texture and CountingStyle has none,
  // so a texture means a thread.
  const auto showsThread = [&](ERoad road) {
    BodyRequest request(plate.document, plate.body, view.context);
    view.target.calls.clear();
    if (road == ByRender) plate.body.Render(&request.render);
    else request.Ask(TGxRealizationContext::Realize);
    return std::ranges::any_of(Drawn(view.target), [](const GRxPrimitive& drawn) { return !!drawn.state->texture; });
  };
  EXPECT_TRUE(showsThread(ByRender));

  const auto analysis = PushAttr<TGxAnalysisStyleAttribute>(plate.body, &style, nullptr, TGxAnalysisSetup::Faces());
  EXPECT_FALSE(showsThread(ByList));
  // This has to be checked between the two draws: Realize leaves the style off, while Render
  // switches it on and leaves it on.
  EXPECT_FALSE(view.context.IsRenderStyleOn(Style::TransparentContent));
  EXPECT_FALSE(showsThread(ByRender));
  EXPECT_TRUE(view.context.IsRenderStyleOn(Style::TransparentContent));
  EXPECT_EQ(style.applied, 2);

  const auto redOfLastFaces = [&] {
    showsThread(ByRender);
    std::vector<GRxPrimitive> drawn = Drawn(view.target);
    std::erase_if(drawn, [](const GRxPrimitive& each) { return each.kind != GRxPrimitive::Triangles; });
    return drawn.back().state->material.GetColor().red;
  };
  EXPECT_EQ(redOfLastFaces(), 0);  // the body's own colour
  style.paints = true;
  EXPECT_EQ(redOfLastFaces(), 1);

  plate.body.GetAttributeStack()->Remove(analysis.get());
  EXPECT_TRUE(showsThread(ByList));
}

TEST_F(BodyRenderTest, HandsOverToAnOverrideOfAnotherDocument) {
  Document otherDocument;
  Part otherPart(otherDocument);
  PMxBodyNode& other = otherPart.Add(mix::make_cone(otherDocument.Partition(), 1, 1, 1));
  ShownPart shown;
  const auto attribute = PushAttr<AMxNodeOverrideAttribute>(shown.part.Node(), &other, nullptr, nullptr, false);
  attribute->PersistentPath().LocalPath().Push(&shown.box);
  BodyRequest request(shown);
  // The flags stay in the request after the call, so a GetDrawHints that follows is answered under
  // the same flags.
  const auto triangles = [&](std::uint32_t flags) {
    request.render.GetStatistics()->flags = flags;
    shown.view.target.calls.clear();
    shown.box.Render(&request.render);
    return Drawn(shown.view.target).at(0).indices.size() / 3;
  };
  // A box has 6 faces of 2 triangles each, 12 in all, so another number means that the cone was
  // drawn.
  EXPECT_NE(triangles(0), 12u);
  EXPECT_EQ(shown.box.GetDrawHints(&request.render), -1);
  EXPECT_EQ(triangles(TGxRenderStatistics::IgnoresOverrides | TGxRenderStatistics::WantsDrawHints), 12u);
  EXPECT_EQ(shown.box.GetDrawHints(&request.render), 16);

  // While that part is rolled back, the node that is shown is not the attribute's own.
  TGxCompiledSceneNode compiled(&shown.box, nullptr, {}, {});
  request.render.CompiledSceneNode(&compiled);
  // The flags still say that overrides are ignored, yet a node handed over in the inputs counts,
  // and no hints are given.
  request.Inputs().SetOverrideBodyNode(&otherPart.Add(mix::make_box(otherDocument.Partition(), {1, 1, 1})));
  EXPECT_EQ(shown.box.GetDrawHints(&request.render), -1);
  EXPECT_EQ(*compiled.RecordFlags(), TGxCompiledSceneNode::OverrideIsOfOccurrence);
}

}  // namespace
