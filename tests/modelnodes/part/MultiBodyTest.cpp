/*
 * Tests two ways of showing several bodies: one node that holds a collection of construction
 * bodies, and a wrapper node that shows a single body out of another node's list. The tests change
 * a node, a style or a preference, draw through a recorded view and compare areas, colours or
 * picks with what the bodies should give. The areas add up from boxes, where a Cube() has 24 and a
 * unit box 6. Wrapper tests switch the wrapped node off and on, because both draw the same body
 * and their areas would otherwise add up.
 */
#include "app/custom/ConstructionBodies.h"
#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/analysis/TGxZebraAnalysisStyle.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/core/Children.h"
#include "host/framework/model/PartObjects.h"
#include "host/framework/styles/FWxRenderingStyle.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxToleranceList.h"
#include "modelnodes/part/PMxBodyNodeWrapper.h"
#include "tests/modelnodes/OtherBodiesFixture.h"

namespace {

using Style = TGxRenderStyle;
// Given to the display style preferences below. Without it a part in the background shows no faces
// at all.
constexpr std::uint32_t c_staysShaded = 0x200000;

class MultiBodyTest : public OtherBodiesTest {
 protected:
  // Must stay ahead of node, which refers into it, since members are initialised in the order they
  // are declared.
  ConstructionBodies bodies{document};
  AGxMultiBodyNode& node = bodies.Node();
  MIxBODY first = Cube(), second = Cube(3);

  MultiBodyTest() {
    bodies.Add(first);
    bodies.Add(second);
  }

  // Looks at the first primitive only. With nothing drawn, at(0) throws, so a test cannot pass on
  // an empty frame.
  GRxMaterial Material() { return RecordedView(document).Frame(GRxPrimitive::Triangles).at(0).state->material; }
};

TEST_F(MultiBodyTest, ShowsItsBodiesUnlessAnySwitchIsOff) {
  RecordedView view(document);
  EXPECT_NEAR(ShownArea(view), 48, 1e-6);
  EXPECT_NEAR(PickedHeight(view), 0, 1e-6);
  bodies.Remove(second);
  EXPECT_NEAR(ShownArea(view), 24, 1e-6);

  // The node is visible already, so the call must not cause anything to be recorded again.
  node.SetVisible();
  view.Frame();
  EXPECT_FALSE(view.HasRecorded());
  // Three switches are tried in turn: the node's, that of the collection and that of its instance.
  // The first two are set back before the next is tried, so each zero has a single cause.
  node.SetInvisible();
  EXPECT_EQ(ShownArea(view), 0);
  node.SetVisible();
  bodies.Show(false);
  EXPECT_EQ(ShownArea(view), 0);
  bodies.Show(true);
  EXPECT_NEAR(ShownArea(view), 24, 1e-6);
  // Unlike the other two, this switch is followed by a Refresh before the view is read.
  bodies.Instance().SetVisible(false);
  Refresh();
  EXPECT_EQ(ShownArea(view), 0);
}

TEST_F(MultiBodyTest, KeepsOneReferenceForEachBody) {
  // Static because the methods of a local class cannot use the automatic variables of the function
  // around it.
  static std::string calls;
  // Nothing here hands the hook to the node; that it exists is enough for it to be called. A
  // question mark in the record would mean that it was given a null body.
  struct Hook : AGxMultiBodyNode::Extra {
    void RemoveBody(AGxMultiBodyNode*, MIxBODY body) override { calls += body.IsNULL() ? "?" : "hook "; }
  } hook;
  EExRef *before = nullptr, *after = nullptr;
  node.GetEERef(first, before);
  // The body has a reference already, so the new one is not taken and the lookup below still gives
  // the old pointer.
  node.InsertEERef(first, RSe::New<EExRef>(document.Graphics()));
  node.GetEERef(first, after);
  EXPECT_TRUE(before && before == after);
  // The pointer still holds the earlier result, so this also shows that a failed lookup resets it
  // to null.
  node.GetEERef(Cube(), after);
  EXPECT_EQ(after, nullptr);

  calls.clear();
  node.RemoveAllEERefs([](EExRef*) { calls += "release "; });
  // For each body the hook comes before the release, and two bodies give two such pairs.
  EXPECT_EQ(calls, "hook release hook release ");
  std::vector<EExRef*> left;
  node.GetAllEERefs(left);
  EXPECT_TRUE(left.empty());
}

TEST_F(MultiBodyTest, TakesAnImposedColourButNotThatOfItsPart) {
  EXPECT_EQ(Material().GetColor(), CurrentScheme().GetConstructionFaceColor());
  const auto role = PushAttr<PMxPartRoleAttr>(part.Node(), PMxPartRoleAttr::Background);
  EXPECT_EQ(ShownArea(document), 0);
  // Once faces stay shaded, the part's state decides their colour instead of the construction
  // colour.
  preferences.SetBackgroundDisplayStyle(c_staysShaded, true);
  EXPECT_EQ(Material().GetColor(), CurrentScheme().GetEnabledInactiveComponentColor());

  auto* style = RSe::New<FWxRenderingStyle>(document.Model(), u"Glass");
  style->SetRenderAttributes(GRxMaterial(GRxColor(1, 0, 0, 0.2f)));
  // The style sits on the scene root, above the part, and so reaches the node from outside.
  PushAttr<PMxPartDrawAttr>(*document.SceneRoot().GetTarget(), style, style)->SetPriority(5);
  role->SetRole(PMxPartRoleAttr::Active);
  EXPECT_EQ(Material().GetColor().green, 0);
  // The style has an alpha of 0.2, yet 1 is drawn: the colour is taken over but the transparency
  // is not.
  EXPECT_EQ(Material().GetTransparency(), 1);
}

TEST_F(MultiBodyTest, HardlyTransparentIsOpaque) {
  FWxColorScheme& scheme = CurrentScheme();
  // The scheme is reached by reference and outlives the test, so its values are copied here and
  // written back at the end.
  const FWxColorScheme former = scheme;
  // The limit lies between the first two rows: 0.66 is drawn as it is, 0.67 becomes 1. In the
  // third the switch makes a face opaque that would be transparent by its alpha of 0.3.
  for (const auto& [alpha, isOpaque, shown] :
       {std::tuple(0.66f, false, 0.66f), {0.67f, false, 1.f}, {0.3f, true, 1.f}}) {
    scheme.SetConstructionFaceColor({1, 1, 0, alpha});
    node.SetOpaque(isOpaque);
    EXPECT_EQ(Material().GetTransparency(), shown);
  }
  scheme = former;
}

TEST_F(MultiBodyTest, SurfacesAreCutOpenAndSolidsCapped) {
  CutInHalf();
  EXPECT_EQ(CapArea(), 0);
  RecordedView view(document);
  // On whole bodies this pick gives 0. With no cap on the cut it goes through the opening and
  // lands elsewhere.
  EXPECT_GT(PickedHeight(view), 0.5);
  node.SetType(FBx::Solid);
  // Each cube has an edge of 2, so its section is 2 by 2 and the two caps make 8.
  EXPECT_NEAR(CapArea(), 8, 1e-3);
}

TEST_F(MultiBodyTest, DrawsAtOnceWhatTheStylesAsk) {
  // The first two rows ask for the same style and differ in type only: without edges a surface
  // still has lines, a solid has none.
  const struct {
    FBx::BodyType type;
    std::uint32_t on, off;
    bool faces, lines;
  } cases[] = {{FBx::Surface, 0, Style::Edges, true, true},
               {FBx::Solid, 0, Style::Edges, true, false},
               {FBx::Solid, Style::EdgesOnly, 0, false, true},
               {FBx::Solid, Style::Edges, Style::Shaded, false, true}};
  for (const auto& given : cases) {
    SCOPED_TRACE(&given - cases);
    RecordedView view(document);
    view.Frame();
    // Forgets what the frame drew, so that only the direct Render below is counted.
    view.target.calls.clear();
    // Type and style change after the frame, so the node must heed them while rendering, with no
    // further frame to prepare it.
    node.SetType(given.type);
    view.context.SetRenderStyle(given.on, true);
    view.context.SetRenderStyle(given.off, false);
    TGxRenderContext render(&view.context);
    node.Render(&render);
    bool faces = false, lines = false;
    for (const GRxCall& call : view.target.calls)
      for (const GRxPrimitive& drawn : call.primitives) (drawn.kind == GRxPrimitive::Triangles ? faces : lines) = true;
    EXPECT_EQ(std::pair(faces, lines), std::pair(given.faces, given.lines));
  }
}

TEST_F(MultiBodyTest, AnAnalysisDrawsTheFacesOnceMore) {
  const RSeRef<TGxAnalysisStyle> zebra = RSe::New<TGxZebraAnalysisStyle>(
      document.Graphics(), u"zebra", FWxStyle::FWxStyleEditFlag{}, TGxZebraAnalysisStyle::BarsX);
  PushAttr<TGxAnalysisStyleAttribute>(node, zebra, nullptr, TGxAnalysisSetup::Faces());
  // The bodies have 48, and the analysis draws the same faces again for another 48.
  EXPECT_NEAR(ShownArea(document), 96, 1e-6);
  PushAttr<PMxPartRoleAttr>(part.Node(), PMxPartRoleAttr::EnabledInactive);
  preferences.SetEnabledDisplayStyle(c_staysShaded, true);
  // In an inactive part that stays shaded the second drawing is dropped.
  EXPECT_NEAR(ShownArea(document), 48, 1e-6);
}

TEST_F(MultiBodyTest, TheHookColoursFacesAnew) {
  RecordedView view(document);
  view.Frame();
  struct Hook : AGxMultiBodyNode::Extra {
    void ProcessFaceColorData(AGxMultiBodyNode* node, MIxFACE face, TGxBodyDisplayList& list) override {
      // Colours any face it is given. That only one body turns red is up to the list passed to
      // InvalidateAppearance.
      list.GetAttributes(face, true)
          ->Push(RSe::New<TGxColorMaterialPrimAttr>(node, GRxMaterial(GRxColor(1, 0, 0, 1)), 2));
    }
  } hook;
  node.InvalidateAppearance(std::vector{second});
  Refresh();
  double red = 0;
  // Knows the new faces by their lack of green, which works as long as the scheme's construction
  // colour has some.
  for (const GRxPrimitive& drawn : view.Frame(GRxPrimitive::Triangles))
    if (drawn.state->material.GetColor().green == 0) red += AreaOf(drawn);
  EXPECT_NEAR(red, 24, 1e-6);
}

TEST_F(MultiBodyTest, ThePartPreparesItForSavingAndItLoadsPassive) {
  TGxToleranceList wanted, kept;
  wanted.SetStandard();
  // The node gets a list with nothing set and the part a standard one. As the node is never drawn
  // before it is saved, its triangles can only come from the part's preparation.
  node.SetMustBeSavedTolerances(kept);
  part.Node().SetMustBeSavedTolerances(wanted);
  Document loaded(part.Save());  // never drawn
  ConstructionBodies again(loaded);
  EXPECT_NEAR(ShownArea(loaded), 48, 1e-6);
  // Drawing is done from the stored triangles and does not activate the node.
  EXPECT_FALSE(again.Node().IsActive());
  std::vector<EExRef*> references;
  again.Node().GetAllEERefs(references);
  EXPECT_EQ(references.size(), 2u);
  RecordedView view(loaded);
  EXPECT_NEAR(PickedHeight(view), 0, 1e-6);

  // Adding a body does activate it, so the passive checks have to come first. The unit box brings
  // the area from 48 to 54.
  again.Add(mix::make_box(loaded.Partition(), {1, 1, 1}));
  EXPECT_NEAR(ShownArea(loaded), 54, 1e-6);
  EXPECT_TRUE(again.Node().IsActive() && again.Node().ActivatedEntitiesAreOK());

  // Makes the list invalid, so that a valid one afterwards must be the work of the part's
  // preparation.
  node.Invalidate(false, TGxSceneNode::Rebuild);
  part.Node().PrepareForProgramaticSave();
  EXPECT_TRUE(node.IsDisplayListValid());
}

class WrapperTest : public OtherBodiesTest {
 protected:
  // The first of the bodies alone, in place of all.
  PMxBodyNodeWrapper& ShowFirst(PMxBodyNode& all) {
    std::vector<std::uint32_t> ids;
    all.GetNodeIds(ids);
    // Hidden first, or the body would be drawn by both nodes.
    all.SetInvisible(nullptr, false);
    // The wrapper lives in the transient segment and is not saved with the part.
    auto* wrapper = RSe::New<PMxBodyNodeWrapper>(RSe::TransientSegment(), &all, ids[0]);
    part.Node().AddChild(wrapper);
    return *wrapper;
  }
};

TEST_F(WrapperTest, ShowsOneBodyAndLeavesTheOthersList) {
  PMxBodyNode& all = AddSeveralBodies(document, {Cube(), mix::make_box(document.Partition(), {1, 1, 1})});
  RecordedView view(document);
  EXPECT_NEAR(ShownArea(view), 30, 1e-6);
  std::vector<std::uint32_t> ids;
  all.GetNodeIds(ids);

  all.SetInvisible(nullptr, false);
  // The pick meets only the first body and gives -1 where it hits nothing. The last id belongs to
  // no body, so its wrapper shows nothing.
  for (const auto& [id, area] : {std::pair(ids[0], 24.), {ids[1], 6.}, {9999, 0.}}) {
    auto* wrapper = RSe::New<PMxBodyNodeWrapper>(RSe::TransientSegment(), &all, id);
    part.Node().AddChild(wrapper);
    EXPECT_NEAR(ShownArea(view), area, 1e-6);
    EXPECT_NEAR(PickedHeight(view), id == ids[0] ? 0 : -1, 1e-6);
    // The node is hidden and the wrapper is not stored, so nothing is left to see in the saved
    // document.
    Document saved(part.Save());
    EXPECT_EQ(ShownArea(saved), 0);
    wrapper->Destroy(false);
  }
  all.SetVisible(nullptr, false);
  EXPECT_NEAR(ShownArea(view), 30, 1e-6);
  EXPECT_TRUE(all.GetBodyDL()->IsConsistent());

  Document loaded(part.Save());
  // Drops the loaded triangles, so the area of 30 has to come from the bodies themselves.
  Part(loaded).Node().Invalidate(true, TGxSceneNode::Rebuild);
  EXPECT_NEAR(ShownArea(loaded), 30, 1e-6);
}

TEST_F(WrapperTest, ShowsABodyThatNoViewHasDrawnBefore) {
  PMxBodyNodeWrapper& wrapper = ShowFirst(AddSeveralBodies(document, {Cube(), Cube(3)}));
  EXPECT_NEAR(ShownArea(document), 24, 1e-6);
  wrapper.Destroy(false);
}

TEST_F(WrapperTest, ShowsWhatThereIsOfABodyWithAFaceThatFails) {
  const MIxBODY plate = mix::make_box(document.Partition(), {8, 6, 1});
  mix::set_hole(plate, 2);
  PMxBodyNode& all = AddSeveralBodies(document, {plate});
  all.PopulateWhenNeeded();
  mix::set_hole(plate, 0);  // the wall of the hole is gone, and nobody has told the node
  // What the node itself draws of the damaged body is the measure for the wrapper.
  const double rest = ShownArea(document);
  EXPECT_GT(rest, 0);
  PMxBodyNodeWrapper& wrapper = ShowFirst(all);
  EXPECT_NEAR(ShownArea(document), rest, 1e-6);
  wrapper.Destroy(false);
}

// Loaded bodies are subdivided for near views. The other node does so for itself, with the items that both show.
TEST_F(WrapperTest, StaysInSightWhileTheOtherIsSubdivided) {
  preferences.SetFacetingOptions(TGxDisplayPreferences::ChecksCribbingMemory);
  document.SceneDoc().GetStylesManager()->SetUseEnhancedMeshes(true);
  AddSeveralBodies(document, {mix::make_torus(document.Partition(), 3, 1), Cube(5)});
  Document loaded(part.Save());
  PMxBodyNode& all = *FindChild<PMxBodyNode>(Part(loaded).Node()).GetTarget();
  std::vector<std::uint32_t> ids;
  all.GetNodeIds(ids);
  RecordedView view(loaded);
  view.context.SetModelTolerance(1e-4);
  // In the first round the wrapper comes before any frame at the fine tolerance, in the second
  // after one, when the node has already subdivided its items.
  for (const bool isSubdivided : {false, true}) {
    if (isSubdivided) view.Frame();
    auto* wrapper = RSe::New<PMxBodyNodeWrapper>(RSe::TransientSegment(), &all, ids[0]);
    Part(loaded).Node().AddChild(wrapper);
    all.SetInvisible(nullptr, false);
    const double alone = ShownArea(view);
    EXPECT_GT(alone, 0);
    all.SetVisible(nullptr, false);
    EXPECT_GT(ShownArea(view), alone);
    // Removes the finer items while the wrapper may be showing them. It must fall back without
    // losing any area.
    all.GetBodyDL()->DeleteCribbedLODs();
    all.SetInvisible(nullptr, false);
    // The colour differs between the rounds, so each sets one that the part does not have yet.
    Part(loaded).SetColor({1, isSubdivided ? 1.0f : 0.5f, 0, 1});  // has it drawn anew
    EXPECT_NEAR(ShownArea(view), alone, 1e-6);
    wrapper->Destroy(false);
    all.SetVisible(nullptr, false);
  }
}

// From there a coarse wrap stands for a body.
TEST_F(WrapperTest, IsSeenFromAfarBesideTheOthers) {
  preferences.SetMinIcosaWrapTolerance(0.05);
  PMxBodyNode& all = AddSeveralBodies(document, {mix::make_torus(document.Partition(), 3, 1), Cube()});
  RecordedView(document).Frame();
  PMxBodyNodeWrapper& wrapper = ShowFirst(all);
  all.SetVisible(nullptr, false);
  RecordedView view(document);
  view.context.SetModelTolerance(20);
  // Counts primitives instead of area, since a coarse wrap does not have the area of its body.
  const std::size_t both = view.Frame(GRxPrimitive::Triangles).size();
  wrapper.Destroy(false);
  EXPECT_GT(both, view.Frame(GRxPrimitive::Triangles).size());
}

}  // namespace
