/*
 * Checks what a body node draws and when it fills its display list, through primitives recorded
 * from frames of a small part with one box. A box has 12 triangles, so most tests tell which
 * bodies show by counting in twelves. Hooks derived from the node's Extra class observe the calls
 * that fill the list. Further tests change, roll back, hide, save and load the body, and compare
 * the frames before and after.
 */
#include "framework/attributes/NodeAttributes.h"
#include "framework/outlines/PMxBodyOutline.h"
#include "host/modeler/bodies/mix.h"
#include "modelnodes/assembly/AMxNodeOverrideAttribute.h"
#include "modelnodes/part/ModelAttributes.h"
#include "tests/support/Colors.h"
#include "tests/support/PartFixture.h"

#include <gtest/gtest.h>

namespace {

// Adds up the triangles of all primitives from their indices, three to a triangle. Lines are left
// out, so edges never disturb the count.
std::size_t Triangles(const std::vector<GRxPrimitive>& shown) {
  std::size_t count = 0;
  for (const GRxPrimitive& primitive : shown)
    if (primitive.kind == GRxPrimitive::Triangles) count += primitive.indices.size() / 3;
  return count;
}

TEST(BodyNode, ShowsFacesAndEdgesInTheColourOfThePart) {
  ShownPart shown;
  shown.part.SetColor(c_red);
  const std::vector<GRxPrimitive> all = shown.view.Frame();
  EXPECT_EQ(Triangles(all), 12u);
  // The flag makes sure that edges were drawn at all. Without it the loop would also pass for a
  // frame that has faces only.
  bool hasLines = false;
  for (const GRxPrimitive& primitive : all) {
    if (primitive.kind == GRxPrimitive::Triangles) EXPECT_EQ(primitive.state->material.GetColor(), c_red);
    else hasLines = true;
  }
  EXPECT_TRUE(hasLines);
}

TEST(BodyNode, AColourOfItsOwnCountsForItAlone) {
  ShownPart shown;
  shown.part.SetColor(c_red);
  PMxBodyNode& other = shown.part.Add(mix::make_torus(shown.document.Partition(), 2, 1), c_blue);
  // A set of the red channels ignores how many primitives a body is split into: 0 stands for the
  // blue torus and 1 for the red box.
  std::set<float> reds;
  for (const GRxPrimitive& faces : shown.view.Frame(GRxPrimitive::Triangles))
    reds.insert(faces.state->material.GetColor().red);
  EXPECT_EQ(reds, (std::set<float>{0, 1}));

  // An empty colour means none of its own, so the node falls back to that of the part.
  other.SetColor({});
  other.Invalidate(false, TGxSceneNode::Appearance);
  for (const GRxPrimitive& faces : shown.view.Frame(GRxPrimitive::Triangles))
    EXPECT_EQ(faces.state->material.GetColor(), c_red);
}

// Counts how often the display list is filled.
class CountingHook : public PMxBodyNode::Extra {
 public:
  explicit CountingHook(bool force = true) : Extra(force) {}
  // It only counts and fills in no faces, so tests with this hook look at the number of calls and
  // not at triangles.
  void PopulateBodyDL(PMxBodyNode*) override { ++filled; }
  int filled = 0;
};

TEST(BodyNode, IsFilledWhenItIsFirstNeededAndAfterAFullInvalidation) {
  ShownPart shown;
  CountingHook hook;
  shown.view.Frame();
  EXPECT_EQ(hook.filled, 0);  // the view has asked for the box of the scene before
  // A change of appearance is drawn from the list as it is and needs no new filling.
  shown.box.Invalidate(false, TGxSceneNode::Appearance);
  shown.view.Frame();
  EXPECT_EQ(hook.filled, 0);
  shown.box.Invalidate(false, TGxSceneNode::Rebuild);
  // Invalidating only marks the list. It is filled by the next frame, and the second frame finds
  // it ready, hence one call for two frames.
  EXPECT_EQ(hook.filled, 0);
  shown.view.Frame();
  shown.view.Frame();
  EXPECT_EQ(hook.filled, 1);
}

TEST(BodyNode, TheModellerIsAskedForABodyBeforeItsFacesAre) {
  ShownPart shown;
  shown.box.Invalidate(false, TGxSceneNode::Rebuild);
  struct Hook : PMxBodyNode::Extra {
    Hook() : Extra(true) {}
    void GetModelerBody(PMxBodyNode* node, RSeRef<RDxBody> body) override {
      // The hook answers for the modeller here, so it has to hand the node its body itself.
      node->SetStoredModelerBody(body->GetBody());
      calls += "body ";
    }
    void PopulateBodyDL(PMxBodyNode*) override { calls += "faces "; }
    std::string calls;
  } hook;
  shown.view.Frame();
  // The string keeps the order as well as the number of calls: one request for the body, then one
  // filling.
  EXPECT_EQ(hook.calls, "body faces ");
}

TEST(BodyNode, AFrameWithoutChangesDrawsTheSameListsAgain) {
  ShownPart shown;
  const std::size_t triangles = Triangles(shown.view.Frame());
  EXPECT_TRUE(shown.view.HasRecorded());
  EXPECT_EQ(Triangles(shown.view.Frame()), triangles);
  // The count alone would be the same if everything were recorded anew, so the view is also asked
  // whether it recorded anything.
  EXPECT_FALSE(shown.view.HasRecorded());
}

TEST(BodyNode, AnApplicationsHookIsReplacedOnlyByForce) {
  struct Application : CountingHook {
    bool IsTessaly() const override { return true; }
  };
  // The part is made before the hook, so nothing that happens while it is set up is counted.
  ShownPart shown;
  Application application;
  {
    // A hook made without force gives way to the one that is already in place, so the call below
    // reaches the application's.
    CountingHook guest(false);
    shown.box.PopulateBodyDL();
    EXPECT_EQ(guest.filled, 0);
  }
  EXPECT_EQ(application.filled, 1);

  struct Aside : PMxBodyNode::Extra {  // not told to serve
    bool IsTessaly() const override { return true; }
  } aside;
  shown.box.PopulateBodyDL();
  EXPECT_EQ(application.filled, 2);
}

// --- Changes of the model --------------------------------------------------------------------------------------------

TEST(BodyNode, FollowsItsBody) {
  ShownPart shown;
  // The box without a hole is the measure for both halves of the test. The round wall of a hole
  // needs more triangles, and closing the hole must bring back exactly this number.
  const std::size_t before = Triangles(shown.view.Frame());
  shown.part.SetHole(shown.box, 0.5);
  EXPECT_GT(Triangles(shown.view.Frame()), before);
  EXPECT_TRUE(shown.box.ActivatedEntitiesAreOK());
  EXPECT_TRUE(shown.box.GetBodyDL()->IsConsistent());

  Document document(shown.part.Save());
  Part loaded(document);
  RecordedView view(document);
  EXPECT_GT(Triangles(view.Frame()), before);
  // The node keeps its id through saving, so the loaded one is found by the id of the original. A
  // radius of 0 takes the hole away.
  loaded.SetHole(*loaded.Node().GetBodyNode(shown.box.GetNodeId(), false).GetTarget(), 0);
  EXPECT_EQ(Triangles(view.Frame()), before);
}

TEST(BodyNode, GoesWithItsBody) {
  ShownPart shown;
  // Deleting the body in the model must remove the node from the part as well, not just empty what
  // it shows.
  delete shown.box.GetBody().GetTarget();
  EXPECT_EQ(Triangles(shown.view.Frame()), 0u);
  EXPECT_TRUE(shown.part.Node().GetChildren().empty());
}

TEST(BodyNode, AnEarlierFormShowsWhileThePartIsRolledBack) {
  ShownPart shown;
  const MIxBODY earlier = mix::make_cone(shown.document.Partition(), 1, 1, 1);
  // Each entry pairs the id of a node with the form that it had earlier. The cone shows by having
  // more triangles than the 12 of the box.
  shown.part.RollBack({{shown.box.GetNodeId(), earlier}});
  EXPECT_GT(Triangles(shown.view.Frame()), 12u);
  EXPECT_EQ(shown.part.Node().GetSurrogateBodyNode(earlier), shown.box.GetSurrogateNode());
  shown.part.Node().SetSurrogateBodyDL({{shown.box.GetNodeId(), mix::make_box(shown.document.Partition(), {1, 1, 1})}});
  EXPECT_EQ(Triangles(shown.view.Frame()), 12u);
  shown.part.RollForward();
  // Both the box that replaced the cone and the real body have 12 triangles. The count cannot tell
  // them apart, so the surrogate is asked for directly.
  EXPECT_FALSE(shown.box.HasSurrogateNode());
  EXPECT_EQ(Triangles(shown.view.Frame()), 12u);
}

TEST(BodyNode, TakesTheNewColourOfItsPartWhileThatIsRolledBack) {
  ShownPart shown;
  shown.part.RollBack({{shown.box.GetNodeId(), mix::make_box(shown.document.Partition(), {1, 1, 1})}});
  // This frame draws the earlier form in the old colour first, so the new colour has to reach
  // something already drawn.
  shown.view.Frame();
  shown.part.SetColor(c_red);
  EXPECT_EQ(shown.view.Frame(GRxPrimitive::Triangles).at(0).state->material.GetColor(), c_red);
}

TEST(BodyNode, IsHiddenAndColouredInItsEarlierFormToo) {
  ShownPart shown;
  const PMxBodyNode& red = shown.part.Add(mix::make_box(shown.document.Partition(), {1, 1, 1}), c_red);
  // The node is hidden before the roll back, so its earlier form has to take the state over when
  // it is made.
  shown.box.SetInvisible(nullptr, false);
  shown.part.RollBack({{shown.box.GetNodeId(), mix::make_box(shown.document.Partition(), {1, 1, 1})}});
  // The red box does not show either, because it is not among the bodies that the roll back names.
  // For the same reason a single primitive is expected further down.
  EXPECT_EQ(Triangles(shown.view.Frame()), 0u);
  shown.box.SetVisible(nullptr, false);
  shown.box.SetColor(red.GetColor());
  const std::vector<GRxPrimitive> faces = shown.view.Frame(GRxPrimitive::Triangles);
  ASSERT_EQ(faces.size(), 1u);
  EXPECT_EQ(faces[0].state->material.GetColor(), c_red);
}

TEST(BodyNode, WhatIsAddedWhileThePartIsRolledBackStays) {
  ShownPart shown;
  const auto makeBox = [&] { return mix::make_box(shown.document.Partition(), {1, 1, 1}); };
  shown.part.RollBack({{shown.box.GetNodeId(), makeBox()}});
  // A reference that notices deletion is kept instead of a plain one, so that the test can ask
  // whether rolling forward destroyed the node.
  const RSeRef<PMxBodyNode> added = &shown.part.Add(makeBox());
  // The earlier form and the body added since show 12 triangles each. A body added during the roll
  // back is not hidden, unlike one that was there before.
  EXPECT_EQ(Triangles(shown.view.Frame()), 24u);
  Document loaded(shown.part.Save());  // rolls forward
  ASSERT_TRUE(added.HasTarget());
  EXPECT_EQ(added->GetParent(), &shown.part.Node());
  EXPECT_EQ(Triangles(shown.view.Frame()), 24u);
  EXPECT_EQ(Triangles(RecordedView(loaded).Frame()), 24u);
}

TEST(BodyNode, ASurfaceOfTheModellerAloneSurvivesARebuild) {
  ShownPart shown;
  const MIxBODY surface = mix::make_box(shown.document.Partition(), {1, 1, 1});
  // This node is made from a modeller's body directly. It has no body in the model from which a
  // rebuild could fetch the surface again.
  shown.part.Node().AddChild(RSe::New<PMxBodyNode>(shown.document.Graphics(), &shown.part.Node(), surface));
  // The second pass shows that the first rebuild did not use up the stored surface.
  for (int i = 0; i < 2; ++i) {
    shown.part.Node().Invalidate(true, TGxSceneNode::Rebuild);
    EXPECT_EQ(Triangles(shown.view.Frame()), 24u);
  }
}

// --- What shows ------------------------------------------------------------------------------------------------------

TEST(BodyNode, IsHiddenByTheUser) {
  ShownPart shown;
  shown.box.SetInvisible(nullptr, false);
  EXPECT_FALSE(shown.box.IsVisible());
  EXPECT_EQ(Triangles(shown.view.Frame()), 0u);
  shown.box.SetVisible(nullptr, false);
  EXPECT_EQ(Triangles(shown.view.Frame()), 12u);
}

TEST(BodyNode, AttributesAboveHideKindsOfBodies) {
  ShownPart shown;
  RSeSegment* graphics = shown.document.Graphics();
  // All nodes share the body of the box, so each adds 12 triangles, and only the subtype and the
  // type tell them apart.
  const auto add = [&](PMxBodyNode::EBodySubType subType, FBx::BodyType type) {
    auto* node = RSe::New<PMxBodyNode>(graphics, &shown.part.Node(), shown.box.GetBody(), true, subType);
    node->SetType(type);
    shown.part.Node().AddChild(node);
    return node;
  };
  const PMxBodyNode* weldment = add(PMxBodyNode::Weldment, FBx::Solid);
  const PMxBodyNode* surface = add(PMxBodyNode::None, FBx::Surface);
  // The count falls from 36 to 24 without the weldment and to 12 without the surface. The plain
  // solid box stays, as neither attribute concerns it.
  EXPECT_EQ(Triangles(shown.view.Frame()), 36u);
  PushAttr<KWxGlobalWeldVisibilityAttribute>(shown.part.Node(), false);
  EXPECT_EQ(Triangles(shown.view.Frame()), 24u);
  PushAttr<KWxCnstrSurfaceVisAttribute>(shown.part.Node(), false);
  EXPECT_EQ(Triangles(shown.view.Frame()), 12u);
  EXPECT_EQ(weldment->SecondaryNodeType(), 2);
  EXPECT_EQ(surface->SecondaryNodeType(), 1);
}

TEST(BodyNode, AnotherNodeShowsInItsPlaceUnlessThatOneIsHidden) {
  ShownPart shown;
  // The other node is not added to the part. It can show only through the override, and the cone
  // makes that visible in the count.
  auto* other = RSe::New<PMxBodyNode>(shown.document.Graphics(), &shown.part.Node(), shown.box.GetBody(),
                                      mix::make_cone(shown.document.Partition(), 1, 1, 1));
  const std::size_t own = Triangles(shown.view.Frame());
  const auto override =
      PushAttr<AMxNodeOverrideAttribute>(*shown.document.SceneRoot().GetTarget(), other, nullptr, nullptr, false);
  // The path names the node to be replaced from the top down, the part first and then its body.
  override->PersistentPath().LocalPath().Push(&shown.part.Node());
  override->PersistentPath().LocalPath().Push(&shown.box);
  shown.document.SceneRoot()->Invalidate(true, TGxSceneNode::Appearance);
  EXPECT_GT(Triangles(shown.view.Frame()), own);

  other->SetInvisible(nullptr, false);
  shown.document.SceneRoot()->Invalidate(true, TGxSceneNode::Appearance);
  // A hidden replacement gives the place back to the original instead of leaving it empty.
  EXPECT_EQ(Triangles(shown.view.Frame()), own);
}

TEST(BodyNode, AViewShowsWhatItsStylesAskFor) {
  using Style = TGxRenderStyle;
  ShownPart shown;
  const auto frame = [&](std::uint32_t styles) {
    // The styles are cleared first, so each call shows just what it asks for and nothing left from
    // the call before.
    shown.view.context.SetRenderStyle(Style::Faces | Style::Edges | Style::Shaded, false);
    shown.view.context.SetRenderStyle(styles, true);
    return shown.view.Frame();
  };
  const auto hasLines = [](const std::vector<GRxPrimitive>& all) {
    return std::ranges::any_of(all, [](const auto& drawn) { return drawn.kind != GRxPrimitive::Triangles; });
  };
  EXPECT_EQ(Triangles(frame(Style::Edges)), 0u);
  EXPECT_TRUE(hasLines(frame(Style::Edges)));
  EXPECT_EQ(Triangles(frame(Style::Faces | Style::Shaded)), 12u);
  EXPECT_FALSE(hasLines(frame(Style::Faces | Style::Shaded)));
  for (const GRxPrimitive& drawn : frame(Style::Faces | Style::Edges)) {
    const bool showsFace = drawn.kind == GRxPrimitive::Triangles && drawn.view->drawTo > 0;
    EXPECT_FALSE(showsFace);  // in a line drawing they only hide
  }
}

TEST(BodyNode, WireWeldsAreThickOrangeLines) {
  ShownPart shown;
  auto* weld = RSe::New<PMxBodyNode>(shown.document.Graphics(), &shown.part.Node(), shown.box.GetBody(), true,
                                     PMxBodyNode::Weldment);
  weld->SetType(FBx::Weldment);
  shown.part.Node().AddChild(weld);
  // The box is hidden to keep its ordinary edges out of the frame. The width, the colour and the
  // priority must all be found on one and the same primitive.
  shown.box.SetInvisible(nullptr, false);
  const std::vector<GRxPrimitive> all = shown.view.Frame();
  const auto isThick = [](const GRxPrimitive& primitive) {
    return primitive.kind != GRxPrimitive::Triangles && primitive.state->lineStyle.width == 5 &&
           primitive.state->color == GRxColor(1, 0.6f, 0, 1) && primitive.state->depthPriority == 1;
  };
  EXPECT_TRUE(std::ranges::any_of(all, isThick));
}

TEST(BodyNode, AConsumedBodyIsHighlightedByItsOutline) {
  ShownPart shown;
  const auto draw = [&] {
    // Earlier calls are dropped, so the sum covers only this one drawing of the edges, which is
    // asked for directly and not through a frame.
    shown.view.target.calls.clear();
    shown.box.DrawEdges(&shown.view.context, shown.view.context.GetPrimAttrCtx());
    std::size_t points = 0;
    for (const GRxCall& call : shown.view.target.calls)
      for (const GRxPrimitive& primitive : call.primitives) points += primitive.points.size();
    return points;
  };
  // A box has 12 edges with at least two points each, hence no fewer than 24.
  EXPECT_GE(draw(), 24u);
  WireGeometry wires;
  wires.AddPolyline({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
  RSeOwned<PMxBodyOutline> outline(RSe::New<PMxBodyOutline>(&shown.box, shown.box.GetBody()));
  outline->SetGeometry(std::move(wires), {});
  shown.box.SetBodyOutline(std::move(outline));
  shown.box.SetConsumed(true);
  // Exactly the three points of the polyline are left, so the outline is drawn in place of the
  // body's edges and not on top of them.
  EXPECT_EQ(draw(), 3u);
}

// --- Bodies and their ids --------------------------------------------------------------------------------------------

TEST(BodyNode, FindsItsBodiesByIdAndBack) {
  ShownPart shown;
  const MIxBODY a = mix::make_box(shown.document.Partition(), {1, 1, 1}),
                b = mix::make_box(shown.document.Partition(), {2, 2, 2});
  PMxBodyNode& node = shown.box;
  node.SetMultiBodyFlag(true);
  // Bodies and ids belong together by position. The body a stands at both ends, under 7 and 11, so
  // the way back from it is ambiguous.
  node.SetStoredModelerBodies({a, b, a});
  node.SetNodeIds({7, 9, 11});
  EXPECT_EQ(node.GetModelerBody(9), b);
  // The id 0 and an id that is not in the list both give a null body, and a null body in turn
  // gives the id 0.
  EXPECT_TRUE(node.GetModelerBody(0).IsNULL());
  EXPECT_TRUE(node.GetModelerBody(8).IsNULL());
  EXPECT_EQ(node.GetNodeId(a), 7u);  // the first of two
  EXPECT_EQ(node.GetNodeId(MIxBODY()), 0u);
  EXPECT_TRUE(node.Shows(b));
  EXPECT_EQ(shown.part.Node().GetBodyNode(11u, false), &node);
  node.SetMultiBodyFlag(false);  // as a copy of a loaded node, which has kept the id of the original among them
  EXPECT_FALSE(shown.part.Node().GetBodyNode(11u, false).HasTarget());
}

// --- Saved and loaded ------------------------------------------------------------------------------------------------

std::vector<std::int32_t> IdsOf(const std::vector<MIxDualCurrency>& identities) {
  std::vector<std::int32_t> ids;
  for (const MIxDualCurrency& identity : identities) ids.push_back(identity.GetId());
  // The order of edges may differ between a passive and an active node, so the ids are sorted
  // before they are compared.
  std::ranges::sort(ids);
  return ids;
}

TEST(BodyNode, PreparedForSavingWithoutTheModellerItKeepsWhatItShows) {
  ShownPart first;
  first.view.Frame();
  const RSeBytes stored = first.part.Save();
  const auto savedAgain = [&] {
    Document document(stored);
    // The loaded document is prepared and saved again without a frame in between, so the faces in
    // the second file cannot come from drawing.
    Part(document).Node().PrepareForProgramaticSave();
    Document again(Part(document).Save());
    return Triangles(RecordedView(again).Frame());
  };
  EXPECT_EQ(savedAgain(), 12u);  // filled anew, not twice
  // The hook is never used by name. Its mere presence is the second case, and the result has to be
  // the same.
  const PMxBodyNode::Extra viewer(true);
  EXPECT_EQ(savedAgain(), 12u);
}

TEST(BodyNode, ALoadedOneIsPassiveUntilTheModellerIsNeeded) {
  ShownPart saved;
  saved.part.SetColor(c_red);
  const std::size_t triangles = Triangles(saved.view.Frame());
  const MIxDualCurrency face(mix::get_all_faces(saved.box.GetModelerBody()).front(), 0);
  std::vector<MIxDualCurrency> edges;
  // The ids of the edges are noted from the original part. The loaded one has to give the same
  // ids, first while passive and then when active.
  saved.box.GetEdgeList(face, edges);
  EXPECT_EQ(edges.size(), 4u);

  Document document(saved.part.Save());
  PMxBodyNode& loaded = *Part(document).Node().GetBodyNode(saved.box.GetNodeId(), false).GetTarget();
  RecordedView view(document);
  EXPECT_EQ(Triangles(view.Frame()), triangles);
  EXPECT_EQ(view.Frame(GRxPrimitive::Triangles).front().state->material.GetColor(), c_red);
  EXPECT_FALSE(loaded.IsActive());
  // The qualified name picks the base class's answer, whatever the synchronized type would say
  // itself.
  EXPECT_FALSE(loaded.Currency().MIxDualCurrency::IsActive());

  const MIxDualCurrency passiveFace(0, face.GetId());
  std::vector<MIxDualCurrency> passive, active;
  loaded.GetEdgeList(passiveFace, passive);
  EXPECT_EQ(IdsOf(passive), IdsOf(edges));
  // Asking for one face by its id makes the whole node active, as the next check shows.
  EXPECT_TRUE(mix::is_FACE(loaded.ActivateFace(passiveFace)));
  EXPECT_TRUE(loaded.IsActive());
  EXPECT_TRUE(loaded.ActivatedEntitiesAreOK());
  // The same question, still by id alone, now yields edges with entities behind them.
  loaded.GetEdgeList(passiveFace, active);
  EXPECT_EQ(IdsOf(active), IdsOf(edges));
  EXPECT_TRUE(mix::is_EDGE(active.front().GetEntity()));
  EXPECT_TRUE(loaded.GetBodyDL()->IsConsistent());
}

}  // namespace
