// The nodes by themselves: what they ask of their hooks, and what they draw.
#include "host/modeler/bodies/MIxMake.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/view/TGxDLNodePrimAttrStack.h"
#include "host/scene/view/TGxXMLContext.h"
#include "sketchnodes/work/KWxTransientWorkplaneNode.h"
#include "tests/sketchnodes/work/WorkFixture.h"

#include <cmath>
#include <functional>
#include <string>
#include <utility>

namespace {

using WorkNodesTest = BareNodesTest;
using Component = RSeRef<RDxComponent>;
using List = RSeRef<TGxDisplayList>;
using Style = TGxRenderStyle;
using Scheme = FWxColorScheme;

// --- Hooks -----------------------------------------------------------------------------------------------------------

template <class Node, class Model>
struct Spy : Node::Extra {
  std::string calls;

  // Some hook methods are const, such as the plane's UpdateDisplay, so the log is written through
  // a const_cast. Calls are parted by single spaces, with none in front of the first.
  void Note(const std::string& call) const { const_cast<std::string&>(calls) += (calls.empty() ? "" : " ") + call; }
  // Empties the log before the step, so the result holds just the calls that this step caused, in
  // their order.
  std::string After(const std::function<void()>& step) {
    calls.clear();
    step();
    return calls;
  }

  void SetVisible(RSeRef<Model>) override { Note("visible"); }
  void InitializeData(Node*) override { Note("data"); }
  void OnInitialize(Node*, RSeRef<RSeIDed>) override { Note("initialize"); }
  void OnTerminate(Node*, RSeRef<Model>) override { Note("terminate"); }
  void SetSelector(Node*) override { Note("selector"); }
  void SetupAttributes(Node*) override { Note("attributes"); }
};

TEST_F(WorkNodesTest, ThePlaneAsksItsHook) {
  using Node = KWxWorkplaneNode;
  struct : Spy<Node, RDxPlane> {
    void UpdateCache(Node* node, std::uint32_t reason, bool flag) override {
      // A trailing minus marks a false flag. Of the calls expected below, the one made while
      // saving has it, as "cache3-".
      Note("cache" + std::to_string(reason) + (flag ? "" : "-"));
      // Writes a corner that differs from the default. The plane still reports (1, 1, 0) after its
      // creation, so a corner set during that first cache call does not last.
      node->SetUpperRight({9, 9, 0});
    }
    void UpdateDisplay(Component, RSeRef<RDxPlane>, Node*, bool) const override { Note("display"); }
    void ResizeDisplay(const BBox&, RSeRef<RDxPlane>, Node*) const override { Note("resize"); }
  } spy;
  // The spy has to exist before the node, because the first expectation is about the calls made
  // while the node is created and added.
  Node& node = Plane();
  EXPECT_EQ(spy.calls, "data cache1 attributes initialize visible");
  EXPECT_EQ(node.GetUpperRight(), OlGePoint3d(1, 1, 0));
  // The hook does not get the caller's reason as it is: 2 arrives as 1 and 5 arrives as 2. A plane
  // drops 10 altogether, whereas an axis passes it on as 1.
  EXPECT_EQ(spy.After([&] { node.Invalidate(false, 2); }), "cache1 display");
  EXPECT_EQ(spy.After([&] { node.Invalidate(false, 5); }), "cache2 display");
  EXPECT_EQ(spy.After([&] { node.Invalidate(false, 10); }), "");
  EXPECT_EQ(spy.After([&] { node.InvalidateSafelyDuringMigration(false, 2); }), "");
  EXPECT_EQ(spy.After([&] { node.UpdateDisplay(); }), "display");
  EXPECT_EQ(spy.After([&] { node.RebuildDisplay(); }), "cache5 display");
  EXPECT_EQ(spy.After([&] { node.ResizeDisplay({}); }), "resize");
  EXPECT_EQ(spy.After([&] { node.Select(nullptr); }), "selector");
  EXPECT_EQ(spy.After([&] { document.Save(); }), "cache3-");

  TGxRealizationContext realization;
  // Realizing asks for the cache as long as the list has not been given a box with a name. After
  // UpdateBox with a label the same call leaves the hook alone.
  EXPECT_EQ(spy.After([&] { node.RealizeNode(&realization); }), "cache1");
  Node::UpdateBox({}, {1, 1, 0}, node.GetDisplayList(), u"Named");
  EXPECT_EQ(spy.After([&] { node.RealizeNode(&realization); }), "");

  // The proxy lives only inside the lambda, so the log shows what making and dropping one causes.
  // With finite corners that is nothing.
  const auto makeProxy = [&] { KWxWorkplaneProxy proxy(part, node.GetPlane()); };
  EXPECT_EQ(spy.After(makeProxy), "");
  // A single NaN in a corner is enough: the proxy then causes the same calls as RebuildDisplay,
  // "cache5 display".
  node.SetUpperRight({1, std::nan(""), 0});
  EXPECT_EQ(spy.After(makeProxy), "cache5 display");

  EXPECT_EQ(spy.After([&] { node.Destroy(true); }), "terminate");
  // A plane that is created with its corners goes through the same calls except "visible", and it
  // carries no user visibility attribute afterwards.
  EXPECT_EQ(spy.After([&] { Shown<Node>(part, Model<RDxPlane>(), OlGePoint3d(), OlGePoint3d(2, 3, 0)); }),
            "data cache1 attributes initialize");
  EXPECT_FALSE(FindAttr<KWxUserVisibilityAttr>(NodeIn<Node>(document)));
  // Without arguments there is no model object to ask about, so the list stays empty and one cache
  // call is all that the hook hears.
  EXPECT_EQ(spy.After([&] { EXPECT_EQ(Shown<Node>().GetDisplayList()->Size(), 0); }), "cache1");
}

TEST_F(WorkNodesTest, TheAxisAsksItsHook) {
  using Node = KWxWorkaxisNode;
  struct : Spy<Node, RDxLine3> {
    void UpdateCache(Node*, std::uint32_t reason) override { Note("cache" + std::to_string(reason)); }
    void BuildDisplayList(List, Component, RSeRef<RDxLine3>, Node*) override { Note("build"); }
    void UpdateDisplay(List, Component, RSeRef<RDxLine3>, Node*) override { Note("display"); }
    void AutoResize(List, Component, RSeRef<RDxLine3>, Node*) override { Note("auto"); }
  } spy;
  Node& node = Shown<Node>(part, Model<RDxLine3>());
  // Unlike the plane, the axis has its list built by the hook, and it asks about visibility before
  // that and not at the end.
  EXPECT_EQ(spy.calls, "data cache1 attributes visible build initialize");
  EXPECT_EQ(spy.After([&] { node.Invalidate(false, 5); }), "cache1 display");
  EXPECT_EQ(spy.After([&] { node.Invalidate(false, 10); }), "cache1 display");
  EXPECT_EQ(spy.After([&] { document.Save(); }), "cache3");
  EXPECT_EQ(spy.After([&] { KWxWorkaxisProxy proxy(part, node.GetLine()); }), "cache1 auto");  // it has no extent
  // Without a line the steps for attributes and visibility are left out, but the list is still
  // built.
  EXPECT_EQ(spy.After([&] { Shown<Node>(part, RSeRef<RDxLine3>()); }), "data cache1 build initialize");

  // The sevens show that a failed GetDisplayBoundary leaves its first output argument untouched.
  OlGePoint3d first(7, 7, 7), second;
  EXPECT_FALSE(node.GetDisplayBoundary(first, second));
  EXPECT_EQ(first, OlGePoint3d(7, 7, 7));
}

TEST_F(WorkNodesTest, ThePointAndTheTriadAskTheirHooks) {
  struct : Spy<KWxWorkpointNode, RDxPoint3> {
    void UpdateCache(KWxWorkpointNode*, std::uint32_t reason) override { Note("cache" + std::to_string(reason)); }
  } ofPoint;
  KWxWorkpointNode& point = Point();
  // No cache call here: a point puts it off until something needs it, such as reading the matrix
  // below. Invalidating a point is not passed on to the hook either.
  EXPECT_EQ(ofPoint.calls, "data attributes visible initialize");
  EXPECT_EQ(ofPoint.After([&] { point.Matrix(nullptr); }), "cache1");
  EXPECT_EQ(ofPoint.After([&] { point.Invalidate(true, 2); }), "");
  EXPECT_EQ(ofPoint.After([&] { document.Save(); }), "cache3");

  struct : Spy<KWxUCSNode, RDxUCS> {
    void UpdateCache(KWxUCSNode*, std::uint32_t reason) override { Note("cache" + std::to_string(reason)); }
    void UpdateDisplay(List, Component, RSeRef<RDxUCS>, KWxUCSNode*) override { Note("display"); }
  } ofTriad;
  auto& triad = Shown<KWxUCSNode>(part, Model<RDxUCS>());
  EXPECT_EQ(ofTriad.calls, "data cache1 attributes initialize visible");
  // The triad translates reasons as the plane does for 5, which becomes 2, and it turns 3 into 1.
  EXPECT_EQ(ofTriad.After([&] { triad.Invalidate(true, 5); }), "cache2 display");
  EXPECT_EQ(ofTriad.After([&] { triad.Invalidate(false, 3); }), "cache1 display");
  EXPECT_EQ(ofTriad.After([&] { document.Save(); }), "cache3");
}

TEST_F(WorkNodesTest, TheCentreOfGravityIsFilledWhenNeededAndNotSaved) {
  using Node = KWxCOGNode;
  struct : Node::Extra {
    int fills = 0;
    void PopulateDisplayList(Node* node, TGxSceneContext*) override {
      // Only the first fill sets a transform, since fills is 0 just once. A transform found after
      // a later fill must therefore have outlived the emptying of the list.
      if (!fills++) node->GetDisplayList()->SetTransform(At(5));
      node->GetDisplayList()->Add(RSe::New<TGxDisplayListLine>(node, OlGePoint3d(), OlGePoint3d(1, 0, 0)));
    }
  } hook;
  Node& centre = Shown<Node>(part);
  LoggedView view(&root);
  // While the centre is not shown, neither drawing it nor asking for its box without a context may
  // call the hook.
  EXPECT_TRUE(view.Frame().empty());
  EXPECT_TRUE(centre.BoundingBox(nullptr).IsEmpty());
  EXPECT_EQ(hook.fills, 0);

  FindAttr<KWxCOGAttribute>(centre)->SetVisibility(true);
  centre.Invalidate(false, Node::Appearance);
  // One line comes from the hook and four borders from each of the three child planes, 13 in all.
  EXPECT_EQ(view.Frame(GRxPrimitive::Lines).size(), 1u + 3 * 4);
  // With false as first argument, even a change of geometry keeps the filled list, so the count of
  // fills stays at 1. With true the list is filled again.
  centre.Invalidate(false, Node::Geometry);
  view.Frame();
  EXPECT_EQ(hook.fills, 1);
  centre.Invalidate(true, Node::Geometry);
  // Still 13 lines after the second fill: the old line was removed before the hook added its own,
  // or there would be 14.
  EXPECT_EQ(view.Frame(GRxPrimitive::Lines).size(), 1u + 3 * 4);
  EXPECT_EQ(hook.fills, 2);

  const Document loaded(document.Save());
  // Saving also empties the list of the node that is saved, not just that of the loaded one, so
  // both are checked for the same state.
  for (Node* node : {&centre, &NodeIn<Node>(loaded)}) {
    EXPECT_EQ(node->GetDisplayList()->Size(), 0);
    EXPECT_FALSE(node->IsFlagOn(Node::DLPopulated));
    EXPECT_TRUE(node->IsFlagOn(Node::OutofDate) && node->IsFlagOn(Node::UseBBox));
  }
  // With a context, unlike the null pointer above, BoundingBox fills the list. The hook adds a
  // line from x = 0 and sets no transform this time, so the 5 comes from the transform of the
  // first fill. The loaded node never had that fill and has no transform.
  TGxSceneContext context;
  EXPECT_EQ(centre.BoundingBox(&context).min.x, 5) << "where it was put once";
  EXPECT_FALSE(NodeIn<Node>(loaded).GetDisplayList()->GetTransform());
}

// --- Looks -----------------------------------------------------------------------------------------------------------

TEST_F(WorkNodesTest, PlanesHaveAColourForEachSide) {
  // Lists each fill as a pair of culling mode and colour. A plane with different sides is drawn as
  // two fills, one with mode 1 and one with mode 2, and a plane with a single look as one fill
  // with mode 0.
  const auto sidesOf = [&](TGxSceneNode& node) {
    std::vector<std::pair<std::int32_t, GRxColor>> sides;
    for (const GRxPrimitive& fill : LoggedView(&node).Frame(GRxPrimitive::Triangles))
      sides.emplace_back(fill.state->faceCulling, fill.state->material.GetColor());
    return sides;
  };
  const GRxColor front = SchemeColor(Scheme::WorkPlaneFront), back = SchemeColor(Scheme::WorkPlaneBack),
                 transient = SchemeColor(Scheme::TransientPlane);
  // If both scheme colours were equal, the comparisons below could not notice swapped sides.
  ASSERT_NE(front, back);

  KWxWorkplaneNode& plane = Plane();
  EXPECT_EQ(sidesOf(plane).size(), 1u);  // no attribute, no colours
  const SmartPtr<KWxWorkPlaneAttribute> look = PushAttr<KWxWorkPlaneAttribute>(plane);
  EXPECT_EQ(sidesOf(plane), (std::vector{std::pair(1, front), {2, back}}));
  // A plane of the centre of gravity has both colours without an attribute being pushed onto it.
  EXPECT_EQ(sidesOf(Shown<KWxCOGWorkplaneNode>(RSeRef<KWxCOGNode>(), 2)),
            (std::vector{std::pair(1, front), {2, back}}));
  const std::vector<OlGePoint3d> corners{{0, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1, 0, 0}};
  EXPECT_EQ(sidesOf(Shown<KWxTransientWorkplaneNode>(corners, MIxFACE())),
            (std::vector{std::pair(1, transient), {2, transient}}));

  // Without the scheme the material counts for both sides, so the two fills become one that is not
  // culled.
  look->SetUseColorScheme(false);
  look->SetPlaneMaterial(GRxMaterial(GRxColor(0, 1, 0, 0.5f)));
  EXPECT_EQ(sidesOf(plane), (std::vector{std::pair(0, GRxColor(0, 1, 0, 0.5f))}));
  // The border takes the colour of the material but is opaque: the alpha of 0.5 becomes 1.
  EXPECT_EQ(LoggedView(&plane).Frame(GRxPrimitive::Lines).at(0).state->color, GRxColor(0, 1, 0, 1));
}

TEST_F(WorkNodesTest, NothingIsColouredWithoutAStack) {
  const std::vector<OlGePoint3d> corners{{0, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1, 0, 0}};
  PushAttr<KWxWorkPointAttribute>(root);
  TGxDisplayListNode* nodes[] = {&Axis(), &Point(), &Shown<KWxTransientWorkplaneNode>(corners, MIxFACE()),
                                 &Shown<KWxCOGWorkplaneNode>(RSeRef<KWxCOGNode>(), 2),
                                 &Shown<KWxCOGWorkpointNode>(RSeRef<KWxCOGNode>())};
  TGxSceneContext context(nullptr);
  // TranslateAttributes is called directly and not by a traversal, so the root with its attribute
  // has to be put on the context by hand.
  context.Push(&root);
  for (TGxDisplayListNode* node : nodes) {
    // A new stack for each node, so the size proves that this very node had something to push. The
    // second call then passes null with the same context, and the test only asks that it returns.
    TGxDLNodePrimAttrStack stack;
    node->TranslateAttributes(&context, &stack);
    EXPECT_GT(stack.Size(), 0);
    node->TranslateAttributes(&context, nullptr);
  }
}

TEST_F(WorkNodesTest, TheRenderStyleDecidesAboutFills) {
  TGxSceneNode &plane = Plane(), &ofCentre = Shown<KWxCOGWorkplaneNode>(RSeRef<KWxCOGNode>(), 2);
  // A plane is filled when Shaded is on together with Faces or WorkPlaneFill. A plane of the
  // centre of gravity follows Faces alone, which is why the second and the last case come out
  // differently for the two.
  const struct {
    std::uint32_t styles;
    bool fillsPlane, fillsOfCentre;
  } cases[] = {{Style::Shaded | Style::Faces, true, true},
               {Style::Shaded | Style::WorkPlaneFill, true, false},
               {Style::Shaded, false, false},
               {Style::Faces | Style::WorkPlaneFill, false, true}};
  for (const auto& c : cases)
    for (const auto& [node, isFilled] : {std::pair(&plane, c.fillsPlane), {&ofCentre, c.fillsOfCentre}}) {
      LoggedView view(node);
      // Takes away the styles that a view may start with, so that each case has of these two only
      // what it names.
      view.context.SetRenderStyle(Style::Shaded | Style::Faces, false);
      view.context.SetRenderStyle(c.styles, true);
      EXPECT_EQ(!view.Frame(GRxPrimitive::Triangles).empty(), isFilled) << c.styles;
      // The borders do not depend on these styles and are drawn in every case.
      EXPECT_FALSE(view.Frame(GRxPrimitive::Lines).empty());
    }
}

TEST_F(WorkNodesTest, NoneCastsAShadowUnlessTheUserWantsIt) {
  Plane(), Axis(), Point();
  Shown<KWxCOGWorkplaneNode>(RSeRef<KWxCOGNode>(), 2);
  // The preference is changed before each view is made, so the second round shows that switching
  // it off takes effect again.
  for (const bool wanted : {true, false}) {
    preferences.SetShadowOption(TGxDisplayPreferences::WorkGeometryShadow, wanted);
    LoggedView view(&root);
    view.context.SetRenderStyle(Style::ShadowPass, true);
    EXPECT_EQ(view.Frame().empty(), !wanted);
  }
}

TEST_F(WorkNodesTest, EachRoleHeedsItsOwnAttribute) {
  KWxWorkaxisNode& axis = Axis();
  // The order matters: the attribute at index role - 1 is the one that an axis of that role heeds.
  const SmartPtr<KWxWorkAxisAttribute> attributes[] = {PushAttr<KWxUCSWorkAxisAttribute>(root),
                                                       PushAttr<KWxOriginWorkAxisAttribute>(root),
                                                       PushAttr<KWxWorkAxisAttribute>(root)};
  // An axis with both flags counts as one of a UCS, so that flag goes before the one for the
  // origin.
  for (const auto& [isOfUCS, isOfOrigin, role] : {std::tuple(true, true, 1), {false, true, 2}, {false, false, 3}}) {
    axis.SetUCSGeometry(isOfUCS);
    axis.SetBaseGeometry(isOfOrigin);
    EXPECT_EQ(axis.SecondaryNodeType(), role);
    // Turns off one attribute at a time and restores it afterwards. With role 2, for example, the
    // frame is empty for off = 2 and not for 1 or 3, though all three attributes sit on the same
    // root.
    for (std::int32_t off = 1; off <= 3; ++off) {
      attributes[off - 1]->SetVisibility(false);
      EXPECT_EQ(LoggedView(&root).Frame().empty(), off == role);
      attributes[off - 1]->SetVisibility(true);
    }
  }
}

TEST_F(WorkNodesTest, ALabelStaysInTheUpperLeftCornerAndIsNeverMirrored) {
  KWxWorkplaneNode& plane = Plane();
  auto& text = ItemOf<TGxDisplayListText>(plane, 9);
  EXPECT_EQ(text.GetId(), 9u);
  text.PushAttribute(RSe::New<TGxVisibilityPrimAttr>(&text, true, 2));
  // The long label would run far out of a box that is 10 wide, so it checks that the text is kept
  // inside.
  for (const WString& label : {WString(u"A"), WString(60, u'W')})
    for (const OlGeVector3d& from : {OlGeVector3d(0, 0, 1), {0, 0, -1}})
      for (const OlGeVector3d& up : {OlGeVector3d(0, 1, 0), {0, -1, 0}}) {
        KWxWorkplaneNode::UpdateBox({10, 6, 0}, {}, plane.GetDisplayList(), label);  // the corners in any order
        LoggedView view(&root);
        view.context.GetCamera().SetPositionTargetUpVector(OlGePoint3d() + from * 10, {}, up);
        const GRxPrimitive drawn = view.Frame(GRxPrimitive::Text).at(0);
        // The box reaches from (0, 0) to (10, 6). The text has to begin within one unit of the
        // left edge, end before the right one and lie in the uppermost 1.5 units.
        EXPECT_TRUE(drawn.bounds.min.x > 0 && drawn.bounds.min.x < 1 && drawn.bounds.max.x < 10);
        EXPECT_TRUE(drawn.bounds.min.y > 4.5 && drawn.bounds.max.y < 6);
        EXPECT_EQ(drawn.writing->up, up);
        // The direction turns with the camera. With up = +y, a view from +z gives y × z = +x and a
        // view from -z gives -x, so the text reads forwards from behind as well.
        EXPECT_EQ(drawn.writing->direction, up.crossProduct(from));
      }

  // An empty label moves the text but keeps its string: the 60 letters of the last round remain,
  // now at the upper left corner (0, 2, 0) of the new box.
  KWxWorkplaneNode::UpdateBox({}, {1, 2, 0}, plane.GetDisplayList(), {});
  EXPECT_EQ(text.GetString().size(), 60u);
  EXPECT_EQ(text.GetPosition(), OlGePoint3d(0, 2, 0));
}

TEST_F(WorkNodesTest, RetainedOrNotTheSameIsDrawn) {
  Plane(), Axis();
  const KWxWorkpointNode& point = Point();
  const std::size_t drawn = LoggedView(&root).Frame().size();
  // Five for the plane, which has one fill and four borders, one for the axis and one for the
  // point.
  EXPECT_EQ(drawn, 5u + 1 + 1);
  EXPECT_TRUE(point.Has2DComponent());

  preferences.SetUse2DRetained(true);
  // One view draws both frames, so the second can use what the first has retained. Each frame must
  // still yield the same seven primitives.
  LoggedView view(&root);
  EXPECT_EQ(view.Frame().size(), drawn);
  EXPECT_EQ(view.Frame().size(), drawn);
  EXPECT_EQ(view.target.Find("DrawList").size(), 3u);
  EXPECT_FALSE(point.Has2DComponent());
}

// --- Places and boxes ------------------------------------------------------------------------------------------------

TEST_F(WorkNodesTest, TheTriadIsPlacedOnce) {
  // Rotates by a quarter turn about z and then moves. Placed once, the origin lands on (5, 6, 7)
  // and the red x shaft points along y. Placed twice, it would start at (-1, 11, 14) and point
  // along -x.
  Shown<KWxUCSNode>(part, Model<RDxUCS>(), At(5, 6, 7) * OlGeMatrix3d::rotation(std::acos(0), OlGeVector3d::kZAxis));
  const GRxPrimitive shaft = LoggedView(&root).Frame(GRxPrimitive::Lines).at(0);
  const OlGePoint3d from = shaft.state->modelingMatrix * OlGePoint3d(shaft.points[0]);
  EXPECT_EQ(shaft.state->color, GRxColor(1, 0, 0, 1));
  EXPECT_EQ(from, OlGePoint3d(5, 6, 7));
  EXPECT_EQ((shaft.state->modelingMatrix * OlGePoint3d(shaft.points[1]) - from).normalize(), OlGeVector3d::kYAxis);
}

TEST_F(WorkNodesTest, ChildrenOfACentreStandWhereItSaysOrAtTheOrigin) {
  auto& centre = Shown<KWxCOGNode>(part);
  centre.SetCachedCG({1, 2, 3});
  std::vector<OlGeVector3d> normals;
  // The children were made before the centre was set, so they must ask it for the position when
  // their matrix is read. The normals show their turns: two keep z, the others face x and y.
  for (const RSeRef<TGxSceneNode>& child : centre.GetChildren()) {
    EXPECT_EQ(child->Matrix(nullptr).translation(), OlGeVector3d(1, 2, 3));
    normals.push_back(child->Matrix(nullptr) * OlGeVector3d::kZAxis);
  }
  EXPECT_EQ(normals, (std::vector<OlGeVector3d>{{0, 0, 1}, {0, 0, 1}, {1, 0, 0}, {0, 1, 0}}));
  // Without a centre to ask, the matrix is the identity.
  EXPECT_EQ(Shown<KWxCOGWorkpointNode>(RSeRef<KWxCOGNode>()).Matrix(nullptr), OlGeMatrix3d());
}

TEST_F(WorkNodesTest, ATransientPlaneTakesItsFirstFourPoints) {
  const std::vector<OlGePoint3d> diamond{{-1, 0, 0}, {0, 2, 0}, {1, 0, 0}, {0, -2, 0}, {9, 9, 9}};
  // Three points give a box over the first and third only, from x = -1 to 1, so the diagonal is 2.
  // Four points give a box of 2 by 4 with the diagonal √20. The fifth would enlarge it to (9, 9,
  // 9) if it counted. Borders need all four corners.
  for (const auto& [count, diagonal, borders] :
       {std::tuple(0, 0.0, 0u), {2, 0.0, 0u}, {3, 2.0, 0u}, {4, std::sqrt(20.0), 4u}, {5, std::sqrt(20.0), 4u}}) {
    auto& plane = Shown<KWxTransientWorkplaneNode>(std::vector(diamond.begin(), diamond.begin() + count), MIxFACE());
    EXPECT_EQ(plane.BoundingBox(nullptr).IsEmpty(), count < 3);
    EXPECT_DOUBLE_EQ(plane.BoundingBox(nullptr).Diagonal(), diagonal);
    EXPECT_EQ(LoggedView(&plane).Frame(GRxPrimitive::Lines).size(), borders);
  }

  // The node can also be made from an edge, and then reports the face to which that edge belongs.
  const MIxCOEDGE edge = mix::get_first_coedge(mix::get_all_edges(mix::make_box(document.Partition(), {1, 1, 1}))[0]);
  EXPECT_EQ(Shown<KWxTransientWorkplaneNode>(diamond, edge).Face(), mix::get_face(edge));
}

TEST_F(WorkNodesTest, TheWalkIgnoresCornersThatAreNoNumbers) {
  Plane();
  // Each of the next three nodes pairs this point with a valid one at (60, 60, 0). If the valid
  // end were counted by itself, the bounds would reach 60. They have to stay those of the first
  // plane, from (-1, -1, 0) to (1, 1, 0).
  const OlGePoint3d none(std::nan(""), 50, 0);
  Shown<KWxWorkplaneNode>(part, Model<RDxPlane>(), none, OlGePoint3d(60, 60, 0));
  Shown<KWxWorkplaneNode>(part, Model<RDxPlane>(), OlGePoint3d(60, 60, 0), none);
  Axis(none, {60, 60, 0});
  Canvas canvas(1, 1, 60, 60);
  CanvasView view(canvas, 0, &root);
  view.From({0, -1, 1}).Draw();
  EXPECT_EQ(view.Walk().Bounds().min, OlGePoint3d(-1, -1, 0));
  EXPECT_EQ(view.Walk().Bounds().max, OlGePoint3d(1, 1, 0));
}

// --- Describing ------------------------------------------------------------------------------------------------------

TEST_F(WorkNodesTest, TheyDescribeThemselves) {
  // The expected names are compared with the end of the dump only, so lines that come earlier are
  // left open. Each name is followed by a space, hence the one at the end of each string.
  const struct {
    TGxSceneNode& node;
    const char *element, *lastLines;
  } cases[] = {
      {Plane(), "node KWxWorkplaneNode",
       "%FN7NodeId LowerLeft UpperRight DCSegVisiblityCache BaseGeometry UCSGeometry Observing Destroy "},
      {Axis(), "node KWxWorkaxisNode", "%FN7NodeId DCSegVisiblityCache BaseGeometry UCSGeometry Observing Destroy "},
      {Point(), "node KWxWorkpointNode",
       "%FN7NodeId UserVisible DCSegVisiblityCache BaseGeometry UCSGeometry Observing Destroy "},
      {Shown<KWxCOGNode>(part), "attr KWxCOGNode", "CGPoint Flags Flags Observing Destroy "}};
  TGxNodeVisitFilter withoutWork;
  withoutWork.SetFilterFlag(TGxNodeVisitFilter::WorkGeometry, true);
  for (const auto& c : cases) {
    TGxXMLContext xml;
    c.node.AddToXML(&xml);
    const TGxXMLContext::Node& element = *xml.Root().children.at(0);
    EXPECT_EQ(ToUtf8(element.tag + u" " + *element.Attribute(u"type")), c.element);
    // The part of the base class is nested as the first child of the node's own element.
    EXPECT_EQ(*element.children.at(0)->Attribute(u"type"), u"TGxDisplayListNode");

    RSeDumpAttrs dump;
    c.node.Dump_Attributes(dump);
    std::string names;
    for (const auto& line : dump.Attrs()) names += ToUtf8(line.first) + ' ';
    EXPECT_TRUE(names.ends_with(c.lastLines)) << names;
    // The filter turns away the nodes that report a kind of work geometry and lets those of type
    // Plain through.
    EXPECT_EQ(c.node.PassesVisitFilter(&withoutWork), c.node.NodeType() == TGxSceneNode::Plain);
  }
}

}  // namespace
