/*
 * Runs a scene walk over a small tree and checks that it compiles, realizes and draws what a
 * change calls for and nothing beyond. Frame() clears the recorded calls, lets the walk draw once
 * and counts the meshes shown, while the bodies count how often they themselves are called. The
 * tests alter the tree, its attributes or the view and compare both counts with what they expect.
 * Picks and bounds go through the same walk, so they must see each change without a frame in
 * between. Later tests replace bodies by scripted nodes, which do just what the test gives them.
 */
#include "host/scene/walk/TGxSceneWalk.h"

#include "CountingBody.h"
#include "NewUnstored.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/lists/TGxFrustumContext.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "host/scene/walk/TGxSceneViewObserver.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <limits>
#include <numbers>
#include <set>
#include <stdexcept>

namespace {

OlGeMatrix3d At(double x, double y = 0, double z = 0) { return OlGeMatrix3d::translation({x, y, z}); }

TGxScenePath PathOf(std::initializer_list<TGxSceneNode*> nodes) {
  TGxScenePath path;
  for (TGxSceneNode* node : nodes) path.Push(node);
  return path;
}

// A node class that says nothing of itself but what a test gives it.
template <class Base>
class Scripted : public Base {
 public:
  using Base::Base;

  // A script that is left empty does nothing, except for realize, which then falls back to the
  // base class.
  std::function<void(TGxCompileContext&)> preCompile, compile;
  std::function<void(TGxRealizationContext&)> realize;  // instead of the base's
  std::function<void(TGxRenderContext&)> render;
  BBox box;
  int rendered = 0, selected = 0, invalidated = 0;

  // The void() gives both branches of the condition the same type.
  void PreCompile(TGxCompileContext* context) override { preCompile ? preCompile(*context) : void(); }
  void Compile(TGxCompileContext* context) override { compile ? compile(*context) : void(); }
  void RealizeNode(TGxRealizationContext* context) override {
    realize ? realize(*context) : Base::RealizeNode(context);
  }
  void Render(TGxRenderContext* context) override { ++rendered, render ? render(*context) : void(); }
  void Select(TGxSelectionContextBase*) override { ++selected; }
  // The box is given in the node's own space and handed out in that of the context. An empty one
  // stands for a node without extent.
  BBox BoundingBox(TGxSceneContext* context) override { return box.TransformedBy(context->NetXform()); }
  // Counted and then passed on, since the base still has to announce the change.
  void Invalidate(bool deep, std::int32_t code) override { ++invalidated, Base::Invalidate(deep, code); }
  bool PassesVisitFilter(TGxNodeVisitFilter*) override { return false; }
};

// Goes straight to the view's draw target, so each call can be counted as one mesh.
void DrawTriangle(TGxRenderContext& context) {
  const GRxPoint3f points[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}};
  const std::uint32_t indices[] = {0, 1, 2};
  context.GraphicsContext()->GetDrawTarget()->DrawIndexedMesh(points, indices);
}

// A root over one body of its own and three instances of a shared one, at x = 10, 20 and 30.
class TGxSceneWalkTest : public testing::Test {
 protected:
  TGxSceneWalkTest() {
    // An explicit tolerance does not follow the camera, so moving the camera alone does not ask
    // for another level of detail.
    view.SetModelTolerance(0.1);
    root->AddChild(own);
    for (int i = 0; i < 3; ++i) instances.push_back(AddInstance(10 * (i + 1), shared));
  }

  TGxInstanceNode* AddInstance(double x, TGxSceneNode* node) {
    auto* instance = RSe::New<TGxInstanceNode>(segment, At(x), node);
    root->AddChild(instance);
    return instance;
  }

  template <class Base>
  Scripted<Base>* AddScripted() {
    auto* node = NewUnstored<Scripted<Base>>(segment);
    root->AddChild(node);
    return node;
  }

  // The plane faces -x in the frame of the root: what lies beyond x is cut away and what lies
  // before it stays.
  TGxSceneSliceCapAttr* CutAt(double x) {
    auto* section = new TGxSceneSliceCapAttr;
    section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
    section->SetPlane(0, {{x, 0, 0}, -OlGeVector3d::kXAxis});
    section->SetReferenceNode(root);
    return section;
  }

  // Puts a new stack with this one attribute in place of whatever the node had. AttachAttribute,
  // in contrast, keeps the others.
  void Hang(TGxSceneNode* node, TGxAttribute* attribute) {
    SmartPtr<TGxAttributeStack> stack = RSe::New<TGxAttributeStack>(node);
    stack->Push(attribute);
    node->SetAttributeStack(stack);
  }

  // From above, between these values of x.
  void Show(double left, double right) {
    view.GetCamera().SetPositionTargetUpVector({0, 0, 10}, {}, OlGeVector3d::kYAxis);
    // The height follows from the width, so the view is square and centred on y = 0: Show(-5, 15)
    // reaches from -10 to 10 in y.
    view.GetCamera().SetFieldOfView(left, right, (left - right) / 2, (right - left) / 2);
    // The eye stands at z = 10, so these limits take in z from 10 down to -10.
    view.GetCamera().SetDepthLimits(0, -20);
  }

  // How many meshes a frame shows.
  std::size_t Frame() {
    target.calls.clear();
    walk.Frame();
    std::size_t shown = 0;
    for (const char* operation : {"DrawList", "DrawMovedList"})
      for (const GRxCall* call : target.Find(operation)) shown += call->primitives.size();
    // Meshes drawn outside a list count too. Those recorded into a list are left out here, because
    // the list itself is counted when it is drawn, and so is what is drawn while clipping.
    for (const GRxCall* call : target.Find("DrawIndexedMesh")) shown += call->list == 0 && !call->view->isClipping;
    // Whatever the walk pushed onto the target has to be popped again by the end of the frame.
    EXPECT_EQ(target.PushDepth(), 0);
    return shown;
  }

  // Where the last frame drew, along x.
  std::multiset<double> Places() {
    // A multiset, because two things may be drawn at one place, such as a body and its caps.
    std::multiset<double> places;
    for (const char* operation : {"DrawList", "DrawMovedList"})
      for (const GRxCall* call : target.Find(operation))
        for (const GRxPrimitive& primitive : call->primitives) places.insert(primitive.state->modelingMatrix(0, 3));
    return places;
  }

  // What the last frame drew.
  std::vector<std::string> Lists() {
    std::vector<std::string> ids;
    // The arguments serve as the identity of a list, so two frames that give equal vectors drew
    // the same lists in the same order.
    for (const GRxCall* call : target.Find("DrawList")) ids.push_back(call->arguments);
    return ids;
  }

  std::vector<TGxSelectionContextBase::Hit> Pick(const OlGePoint3d& point, const OlGeVector3d& direction) {
    TGxSelectionContextBase pick(&view);
    pick.PickPoint(point);
    pick.PickDirection(direction);
    walk.Select(&pick);
    return pick.Hits();
  }

  // The members are initialised in this order, and later ones need earlier ones: the segment comes
  // from the database, the nodes from the segment, the view from the target, and the walk from
  // root and view. Destruction runs backwards, so the walk goes first.
  RSeDatabase database;
  RSeSegment* segment = database.CreateSegment(u"PmGraphicsSegment");
  TGxGroupNode* root = RSe::New<TGxGroupNode>(segment);
  CountingBody* own = RSe::New<CountingBody>(segment);
  CountingBody* shared = RSe::New<CountingBody>(segment);
  std::vector<TGxInstanceNode*> instances;
  // Held here as well, so that tests can detach it and attach it again.
  SmartPtr<TGxSceneVisibilityAttr> hidden = new TGxSceneVisibilityAttr(false);
  GRxDevice device;
  GRxRecordingTarget target{&device};
  TGxVisualStyle style;
  TGxGraphicsContext view{&target};
  TGxSceneWalk walk{root, &view};
};

}  // namespace

TEST_F(TGxSceneWalkTest, RealizesOnlyWhatChanged) {
  // The first frame builds everything, so that the steps measure changes alone.
  EXPECT_EQ(Frame(), 4u);
  // Once attached to the root, it concerns just this one instance instead of the whole tree.
  hidden->SetPendingPath(PathOf({instances[1]}));
  const struct {
    const char* name;
    std::function<void()> change;
    // A changed node is compiled and realized, once for each occurrence: a change to the shared
    // body costs 3 and 3. A moved camera costs no compiling but realizes what is in view. What
    // changes out of view is compiled and not realized, and counts 1 and 0.
    int compiled, realized;  // calls of all bodies together
    std::size_t shown;
  } steps[] = {
      {"nothing", [] {}, 0, 0, 4},
      {"one instance moved",
       [this] {
         instances[1]->SetMatrix(At(25));
         instances[1]->NotifyChanges(TGxSceneNode::Transform);
       },
       1, 1, 4},
      {"shared body changed", [this] { shared->Invalidate(false, TGxSceneNode::Rebuild); }, 3, 3, 4},
      {"instance added", [this] { instances.push_back(AddInstance(40, shared)); }, 1, 1, 5},
      {"instance taken out", [this] { root->RemoveChild(instances[0]); }, 0, 0, 4},
      {"instance put back", [this] { root->AddChild(instances[0]); }, 1, 1, 5},
      {"instance hidden", [this] { Hang(instances[2], new TGxSceneVisibilityAttr(false)); }, 0, 0, 4},
      {"instance shown", [this] { Hang(instances[2], new TGxSceneVisibilityAttr(true)); }, 1, 1, 5},
      {"instance of something else", [this] { instances[2]->SetInstancedNode(own); }, 1, 1, 5},
      {"root changed", [this] { root->Invalidate(false, TGxSceneNode::Color); }, 5, 5, 5},
      {"instance deleted", [this] { instances[3]->Destroy(false); }, 0, 0, 4},
      {"stranger deleted", [this] { RSe::New<CountingBody>(segment)->Destroy(false); }, 0, 0, 4},
      {"one hidden by its path", [this] { root->AttachAttribute(hidden); }, 0, 0, 3},
      {"shown again", [this] { root->DetachAttribute(hidden); }, 1, 1, 4},
      {"stack set for one",
       [this] {
         // The path names one occurrence of the shared body, so setting the same stack again costs
         // that one alone.
         const TGxScenePath one = PathOf({instances[1], shared});
         root->SetAttributeStack(root->GetAttributeStack(), &one);
       },
       1, 1, 4},
      {"camera moved", [this] { Show(-50, 50); }, 0, 4, 4},
      {"two in view", [this] { Show(-5, 15); }, 0, 2, 2},
      {"changed out of view", [this] { instances[1]->Invalidate(false, TGxSceneNode::Color); }, 1, 0, 2},
      {"all in view", [this] { Show(-50, 50); }, 0, 4, 4},
      {"animating", [this] { view.SetIsAnimating(true); }, 0, 4, 4},
      {"other render style", [this] { view.SetRenderStyle(TGxRenderStyle::Edges, false); }, 4, 4, 4},
      {"other visual style", [this] { view.SetVisualStyle(&style); }, 4, 4, 4},
      {"visual style changed", [this] { style.EnabledSilhouettes(true); }, 4, 4, 4},
      {"other print pass", [this] { view.SetDrawingPrintPass(PrintEmblems, false); }, 4, 4, 4},
      {"printing", [this] { view.SetFlag(TGxGraphicsContext::Printing, true); }, 4, 4, 4},
      {"other device", [this] { device.SetKind(1); }, 4, 4, 4},
      {"again nothing", [] {}, 0, 0, 4},
  };
  // The steps build on each other, so a new one in the middle changes the numbers of those after
  // it.
  for (const auto& step : steps) {
    // The counters run on through the whole table, so a step is judged by the difference.
    const int compiled = own->compiled + shared->compiled, realized = own->realized + shared->realized;
    step.change();
    EXPECT_EQ(Frame(), step.shown) << step.name;
    EXPECT_EQ(own->compiled + shared->compiled - compiled, step.compiled) << step.name;
    EXPECT_EQ(own->realized + shared->realized - realized, step.realized) << step.name;
  }
}

TEST_F(TGxSceneWalkTest, DeletesTheListsThatItNoLongerDraws) {
  {
    // A walk of its own, whose end falls within the test. A rebuild replaces lists, a deleted
    // instance drops one, and the destructor has to delete the rest.
    TGxSceneWalk other(root, &view);
    other.Frame();
    shared->Invalidate(false, TGxSceneNode::Rebuild);
    other.Frame();
    instances[0]->Destroy(false);
    other.Frame();
  }
  // The walk of the fixture has not drawn anything yet, so the recorded lists belong to the other
  // walk.
  EXPECT_EQ(target.Find("BeginList").size(), target.Find("DeleteList").size());
}

TEST_F(TGxSceneWalkTest, PlacesWhatIsNestedAHundredLevelsDeep) {
  // Each level turns by 3.6 degrees and steps ahead: a full circle, and one step more.
  const OlGeMatrix3d step = At(1) * OlGeMatrix3d::rotation(2 * std::numbers::pi / 100, OlGeVector3d::kZAxis);
  OlGeMatrix3d expected;
  TGxSceneNode* top = RSe::New<CountingBody>(segment);
  // Built from the inside outwards. All steps are equal, so the order of multiplying makes no
  // difference to the expected matrix.
  for (int i = 0; i < 101; ++i) {
    top = RSe::New<TGxInstanceNode>(segment, step, top);
    expected = expected * step;
  }
  TGxSceneWalk nested(top, &view);

  nested.Frame();
  const auto drawn = target.Find("DrawIndexedMesh");
  ASSERT_EQ(drawn.size(), 1u);
  EXPECT_TRUE(drawn[0]->state->modelingMatrix == expected);

  const BBox cube = BBox({0, 0, 0}, {1, 1, 1}).TransformedBy(expected);
  const BBox bounds = nested.Bounds();
  EXPECT_TRUE(bounds.min == cube.min && bounds.max == cube.max);

  TGxSelectionContextBase pick(&view);
  // No direction is set, so the one that the context starts with applies, from 10 above the turned
  // cube.
  pick.PickPoint(cube.Center() + OlGeVector3d(0, 0, 10));
  nested.Select(&pick);
  ASSERT_EQ(pick.Hits().size(), 1u);
  // 101 instances and the body itself.
  EXPECT_EQ(pick.Hits()[0].path.Size(), 102u);
  EXPECT_TRUE(pick.Hits()[0].path.Root().GetTarget() == top);
}

TEST_F(TGxSceneWalkTest, PicksTheNearestFirstAndFollowsWhatMoves) {
  // The line runs through all four unit cubes, which begin at x = 0, 10, 20 and 30.
  auto hits = Pick({-5, 0.5, 0.5}, OlGeVector3d::kXAxis);
  ASSERT_EQ(hits.size(), 4u);
  EXPECT_TRUE(hits[0].path.Top().GetTarget() == own);
  EXPECT_TRUE(hits[3].path[1].GetTarget() == instances[2]);

  // One instance is moved aside, one made unselectable and one hidden, each for its own reason out
  // of reach. Just the root's own body is left on the line.
  instances[0]->SetMatrix(At(10, 50));
  instances[0]->NotifyChanges(TGxSceneNode::Transform);
  Hang(instances[1], new TGxSceneSelectabilityAttr(false));
  Hang(instances[2], new TGxSceneVisibilityAttr(false));
  EXPECT_EQ(Pick({-5, 0.5, 0.5}, OlGeVector3d::kXAxis).size(), 1u);
  EXPECT_EQ(Pick({10.5, 50.5, 9}, {0, 0, -1}).size(), 1u);
  EXPECT_EQ(Pick({10.5, 0.5, 9}, {0, 0, -1}).size(), 0u);
  // The unselectable instance at 20 still counts towards the bounds and ends at 21.
  EXPECT_EQ(walk.Bounds().max.x, 21);  // the hidden one does not count
  // Picks and bounds must not leave the view with faceting switched off.
  EXPECT_TRUE(view.GetOkToFacet());
}

// What begins within four apertures of a hit may have an edge that comes before it.
TEST_F(TGxSceneWalkTest, PicksTheForemostWithoutAskingWhatLiesFarBehind) {
  // The first hit lies 5 ahead and the next bodies begin at 15 and 25. An aperture of 3 reaches 4
  // * 3 = 12 beyond the hit, to 17, which takes in the second body and leaves out the third.
  for (const auto& [aperture, asked] : {std::pair(0.0, 1u), {3.0, 2u}}) {
    TGxSelectionContextBase pick(&view);
    pick.PickPoint({-5, 0.5, 0.5});
    pick.PickDirection(OlGeVector3d::kXAxis);
    pick.Aperture(aperture);
    pick.OnlyForemost(true);
    walk.Select(&pick);
    EXPECT_EQ(pick.Hits().size(), asked);
  }
}

TEST_F(TGxSceneWalkTest, DoesNothingWithoutAView) {
  // Without a view each call has to be accepted and do nothing, including the removal of an
  // observer.
  TGxSceneWalk blind(root, nullptr);
  TGxSceneViewObserver observer(root);
  TGxSelectionContextBase pick(&view);
  pick.PickPoint({-5, 0.5, 0.5});
  pick.PickDirection(OlGeVector3d::kXAxis);
  blind.AddObserver(&observer);
  blind.LeaveOut([](const TGxScenePath&, const RSeRef<TGxSceneNode>&) { return true; });
  blind.SetMeshContext(nullptr);
  blind.Frame();
  blind.Select(&pick);
  blind.RemoveObserver(&observer);
  EXPECT_TRUE(pick.Hits().empty());
  EXPECT_TRUE(blind.Bounds().IsEmpty());
}

TEST_F(TGxSceneWalkTest, AsksWhatHasNoExtentAtEachPick) {
  own->hasExtent = false;
  for (int i = 1; i <= 2; ++i) {
    // The line passes far from everything. A body without a known extent cannot be ruled out by
    // its box, so it is asked each time, while the shared one is ruled out.
    Pick({500, 500, 500}, {0, 0, -1});
    EXPECT_EQ(own->selected, i);
    EXPECT_EQ(shared->selected, 0);
  }
}

TEST_F(TGxSceneWalkTest, HidesWithOneOccurrenceOnlyThatOne) {
  // Puts on any node an attribute whose path leads through the second instance.
  auto hideSecond = [this](TGxSceneNode* node) {
    auto* attribute = new TGxSceneVisibilityAttr(false);
    attribute->PersistentPath().LocalPath().Push(instances[1]);
    Hang(node, attribute);
  };
  hideSecond(root);
  EXPECT_EQ(Frame(), 3u);
  // Now it sits on the shared body, which is reached through all three instances. It may still
  // hide just the occurrence that passes through the second.
  hideSecond(shared);
  // This replaces the hiding stack of the root, so that the one on the shared body has to do the
  // work alone.
  Hang(root, new TGxSceneVisibilityAttr(true));
  EXPECT_EQ(Frame(), 3u);
}

TEST_F(TGxSceneWalkTest, ShowsByItsFormerPathWhatIsMovedIntoAHiddenGroup) {
  TGxGroupNode *outer = RSe::New<TGxGroupNode>(segment), *inner = RSe::New<TGxGroupNode>(segment);
  outer->AttachAttribute(hidden);
  outer->AddChild(inner);
  root->AddChild(outer);
  // Either directly into the hidden group or one level deeper, where being hidden is inherited.
  for (TGxGroupNode* group : {outer, inner})
    for (const bool isMovedFirst : {true, false}) {
      const SmartPtr<TGxSceneVisibilityAttr> shown = new TGxSceneVisibilityAttr(true);
      // The higher priority lets it prevail over the attribute that hides the group.
      shown->SetPriority(1);
      shown->PersistentPath().LocalPath().Push(instances[0]);
      if (!isMovedFirst) root->AttachAttribute(shown);
      EXPECT_EQ(Frame(), 4u);
      root->RemoveChild(instances[0]);
      group->AddChild(instances[0]);
      // With the showing attribute already on the root, the moved instance stays visible, although
      // its path now leads through the group. Without it, the instance is hidden along with the
      // group.
      EXPECT_EQ(Frame(), isMovedFirst ? 3u : 4u);
      if (isMovedFirst) root->AttachAttribute(shown);
      EXPECT_EQ(Frame(), 4u);

      root->DetachAttribute(shown);
      EXPECT_EQ(Frame(), 3u);
      // Restores the tree for the next round, which begins again with four bodies shown.
      group->RemoveChild(instances[0]);
      root->AddChild(instances[0]);
    }
}

TEST_F(TGxSceneWalkTest, RendersInEachFrameWhatAsksForIt) {
  own->rendersEachFrame = true;
  EXPECT_EQ(Frame(), 4u);
  EXPECT_EQ(Frame(), 4u);
  // It is rendered anew for both frames but realized just once.
  EXPECT_EQ(own->rendered, 2);
  EXPECT_EQ(own->realized, 1);
}

TEST_F(TGxSceneWalkTest, DrawsTheLevelThatSuitsTheViewAndKeepsTheOthers) {
  // Two levels of detail, a coarse one at index 0 and a fine one at index 1.
  shared->tolerances = {0.1, 0.01};
  Frame();
  EXPECT_EQ(shared->rendered, 3);

  view.SetModelTolerance(0.05);  // finer: the three occurrences get new lists
  EXPECT_EQ(Frame(), 4u);
  EXPECT_EQ(shared->rendered, 6);
  EXPECT_EQ(shared->realized, 3);
  EXPECT_EQ(own->realized, 1);  // no levels, and the camera is the same

  view.SetModelTolerance(0.1);  // back: all are there
  EXPECT_EQ(Frame(), 4u);
  EXPECT_EQ(shared->rendered, 6);
  // A level depends on the tolerance and not on the camera, so moving the view draws nothing anew.
  Show(-50, 50);
  EXPECT_EQ(Frame(), 4u);
  EXPECT_EQ(shared->rendered, 6);

  shared->drops = {1};  // once dropped, a level is drawn anew in every occurrence
  // The coarser tolerance lets the fine level be dropped. When it is needed again, the three
  // occurrences record it once more: 6 + 3 = 9.
  view.SetModelTolerance(0.2);
  Frame();
  view.SetModelTolerance(0.05);
  EXPECT_EQ(Frame(), 4u);
  EXPECT_EQ(shared->rendered, 9);
}

TEST_F(TGxSceneWalkTest, OccurrencesThatLookAlikeShareAList) {
  shared->tolerances = {0.1, 0.01};
  shared->suitsOtherPlaces = true;
  instances.push_back(AddInstance(40, shared));
  Hang(instances[3], new TGxVisualStyleAttr(1));  // a look of its own
  // Whether something can be selected does not change its look, so this occurrence may still share
  // the list.
  Hang(instances[1], new TGxSceneSelectabilityAttr(true));
  auto* hidesThird = new TGxSceneVisibilityAttr(false);
  hidesThird->PersistentPath().LocalPath().Push(instances[2]);
  // The path limits the hiding to the third instance, so the root's stack gives the others no
  // different look.
  Hang(root, hidesThird);

  using Set = std::multiset<double>;
  EXPECT_EQ(Frame(), 4u);
  EXPECT_EQ(Places(), (Set{0, 10, 20, 40}));
  // One list for those that look alike and one for the instance with its own visual style.
  EXPECT_EQ(shared->rendered, 2);

  instances[0]->SetMatrix(At(15));
  instances[0]->NotifyChanges(TGxSceneNode::Transform);
  Frame();
  EXPECT_EQ(Places(), (Set{0, 15, 20, 40}));
  // A shared list does not contain its place. The move changes the matrix it is drawn with and
  // nothing else.
  EXPECT_EQ(shared->rendered, 2);

  instances[0]->Destroy(false);
  root->SetAttributeStack({});
  Frame();
  EXPECT_EQ(Places(), (Set{0, 20, 30, 40}));
  // With the root's stack gone the attributes in force have changed, so both looks are recorded
  // again.
  EXPECT_EQ(shared->rendered, 4);

  // Another level, and back.
  for (const double tolerance : {0.05, 0.1, 0.05}) {
    // The first pass records the finer level for both looks, from 4 to 6. The other two passes
    // find their lists ready.
    view.SetModelTolerance(tolerance);
    Frame();
    EXPECT_EQ(Places(), (Set{0, 20, 30, 40}));
    EXPECT_EQ(shared->rendered, 6);
  }
}

TEST_F(TGxSceneWalkTest, ShowsTheCoarserFormUntilThereIsTime) {
  shared->tolerances = {0.1, 0.01};
  shared->runsOutOfTime = true;
  Frame();
  const auto coarse = Lists();

  view.SetModelTolerance(0.05);
  view.SetFlag(TGxGraphicsContext::FacetingTimerArmed, true);
  Frame();
  // The finer form is not finished in time, so the frame shows the coarse lists instead of leaving
  // gaps.
  EXPECT_EQ(Lists(), coarse);
  own->Invalidate(false, TGxSceneNode::Rebuild);  // still something else to do
  Frame();
  EXPECT_EQ(shared->forced, 0);

  // Nothing else has changed since the last frame, so now the finer form is completed for all
  // three occurrences, and the timer flag is taken back.
  Frame();
  EXPECT_EQ(shared->forced, 3);
  EXPECT_FALSE(view.TestFlagAny(TGxGraphicsContext::FacetingTimerArmed));
  const auto fine = Lists();
  EXPECT_EQ(fine.size(), 4u);
  // The last list belongs to the shared body and has to be a new one.
  EXPECT_NE(fine.back(), coarse.back());

  Frame();
  EXPECT_EQ(shared->forced, 3);
  EXPECT_EQ(Lists(), fine);
}

TEST_F(TGxSceneWalkTest, DrawsTheCapsOfWhatIsCut) {
  // Cuts through the middle of the first instance's body, which reaches from 10 to 11. The section
  // hangs on that instance, so the other bodies stay whole.
  TGxSceneSliceCapAttr* section = CutAt(10.5);
  Hang(instances[0], section);
  EXPECT_EQ(Frame(), 5u);  // the caps of the one, as a mesh of their own
  EXPECT_EQ(own->sectionStates, std::vector<std::int32_t>({0}));
  // The cut occurrence is called three times, once for its faces and then in two capping passes,
  // 0x3 and 0x5. The two zeros belong to the occurrences that are not cut.
  EXPECT_EQ(shared->sectionStates, std::vector<std::int32_t>({0x21, 0x3, 0x5, 0, 0}));
  const auto caps = target.Find("DrawTriMesh");
  ASSERT_EQ(caps.size(), 1u);
  // The caps are made in the body's own space and are moved by the instance like the body.
  EXPECT_EQ(caps[0]->state->modelingMatrix(0, 3), 10);
  // A second frame without a change shows the caps again from what was kept.
  EXPECT_EQ(Frame(), 5u);

  section->SetSlicingMode(TGxSceneSliceCapAttr::Off);
  // Without the section the caps have to go, so four meshes remain of the five.
  instances[0]->Invalidate(false, TGxSceneNode::Appearance);
  EXPECT_EQ(Frame(), 4u);
}

TEST_F(TGxSceneWalkTest, KeepsTheCapsOfEachLevel) {
  shared->tolerances = {0.1, 0.01};
  Hang(instances[0], CutAt(10.5));
  Frame();
  const auto coarse = Lists();
  EXPECT_EQ(coarse.size(), 5u);
  view.SetModelTolerance(0.05);
  Frame();
  const auto fine = Lists();
  EXPECT_EQ(fine.size(), 5u);
  // The first list is the root's own body, which has no levels and is drawn again as it was: it
  // counts 1. The others, caps included, have to be new and count 0.
  for (const std::string& list : coarse) EXPECT_EQ(std::count(fine.begin(), fine.end(), list), list == coarse[0]);
  view.SetModelTolerance(0.1);
  Frame();
  // Back at the coarse tolerance, the old lists and the old caps are drawn again.
  EXPECT_EQ(Lists(), coarse);
}

TEST_F(TGxSceneWalkTest, TendsLevelsAfterAHundredFramesThatRealized) {
  shared->tolerances = {0.1};
  for (int i = 0; i < 100; ++i) {
    // Checked before each round, so it still has to be 0 after 99 frames that realized something.
    EXPECT_EQ(shared->tended, 0);
    own->Invalidate(false, TGxSceneNode::Rebuild);
    Frame();
    // This second frame has nothing to realize and must not count. Otherwise the levels would be
    // tended after 50 rounds.
    Frame();
  }
  // Once for each occurrence of the shared body.
  EXPECT_EQ(shared->tended, 3);
}

TEST_F(TGxSceneWalkTest, LetsObserversRebuildTheTreeBeforeEachRequest) {
  class Builder : public TGxSceneViewObserver {
   public:
    Builder(TGxGroupNode* root, RSeSegment* segment) : TGxSceneViewObserver(root), m_root(root), m_segment(segment) {}
    // Each frame begins with one more body, until the observer is switched off after the first.
    void OnPreRenderScene(TGxGraphicsContext*) override { m_root->AddChild(RSe::New<CountingBody>(m_segment)); }
    void OnPrepareBoundingBox(TGxGraphicsContext*) override {
      m_root->AddChild(RSe::New<TGxInstanceNode>(m_segment, At(99), RSe::New<CountingBody>(m_segment)));
    }
    void OnPostRenderScene(TGxGraphicsContext*) override { SetActive(false); }

   private:
    TGxGroupNode* m_root;
    RSeSegment* m_segment;
  } builder(root, segment);
  walk.AddObserver(&builder);
  // The observer has added a body at 99, so the bounds show that it was called before they were
  // taken.
  EXPECT_EQ(walk.Bounds().max.x, 100);
  // Four bodies, one from the bounds and one from the frame. The next frame finds the observer
  // inactive and adds nothing.
  EXPECT_EQ(Frame(), 6u);
  EXPECT_EQ(Frame(), 6u);
}

TEST_F(TGxSceneWalkTest, HasDepthForTheWholeSceneAndGivesItBack) {
  class Watcher : public TGxSceneViewObserver {
   public:
    using TGxSceneViewObserver::TGxSceneViewObserver;
    void OnRenderScene(TGxGraphicsContext* view) override {
      // Reads the limits while the scene is being drawn, which are those the walk has set for the
      // frame.
      view->GetCamera().GetDepthLimits(nearest, farthest);
      if (jumps) view->GetCamera().SetDepthLimits(3, 2);
    }
    // Without a value until the first frame has run, so they are read only after one.
    double nearest, farthest;
    bool jumps = false;
  } watcher(root);
  walk.AddObserver(&watcher);
  GRxWorldCamera& camera = view.GetCamera();
  // What the camera holds outside a frame, to compare with what it held before.
  const auto limits = [&] {
    double nearest, farthest;
    camera.GetDepthLimits(nearest, farthest);
    return std::pair(nearest, farthest);
  };

  // In a parallel view the eye may stand anywhere, and the target be no more than a direction.
  for (const double height : {1e4, 1e8})
    for (const double distance : {1.0, height}) {
      camera.SetPositionTargetUpVector({0, 0, height}, {0, 0, height - distance}, OlGeVector3d::kYAxis);
      Frame();
      // Depths are measured from the eye and are negative ahead of it. The bodies reach from z = 0
      // to 1, which is from -height to 1 - height.
      EXPECT_GE(watcher.nearest, 1 - height);
      EXPECT_LE(watcher.farthest, -height);
      // The range has to stay as small as the scene, however high the eye stands, or the depth
      // would lose its precision.
      EXPECT_LT(watcher.nearest - watcher.farthest, 100);
    }

  Show(0, 30);
  // Far too narrow on purpose: seen from z = 10, the bodies take up depths from -9 to -10. The
  // walk has to widen the limits and put these back afterwards.
  camera.SetDepthLimits(-9.5, -9.6);
  Frame();
  const double front = (watcher.nearest - watcher.farthest) / 10;  // for what shows through everything
  EXPECT_GE(watcher.nearest - front, -9 - 1e-9);
  EXPECT_LE(watcher.farthest, -10);
  EXPECT_EQ(limits(), std::pair(-9.5, -9.6));

  // What has strayed far away does not take the precision from all else.
  root->AddChild(RSe::New<TGxInstanceNode>(segment, At(0, 0, 1e12), shared));
  Frame();
  // 30 is the width of the view. The range may grow to a limited multiple of it and not as far as
  // the stray instance.
  EXPECT_LT(watcher.nearest - watcher.farthest, 5000 * 30);
  watcher.jumps = true;
  Frame();
  // Limits that an observer sets during the frame are meant to last. They must not be overwritten
  // by those saved at its start.
  EXPECT_EQ(limits(), std::pair(3.0, 2.0));
}

TEST_F(TGxSceneWalkTest, ShowsTheOthersAfterOneHasThrown) {
  own->throws = true;
  // The exception reaches the caller. The next frame then shows the other three and does not try
  // the failed body again.
  EXPECT_THROW(walk.Frame(), std::runtime_error);
  EXPECT_EQ(Frame(), 3u);
  // The mark for a running frame has to be taken back even when the frame ends with an exception.
  EXPECT_FALSE(view.IsInFrame());
  own->throws = false;
  // A change to the body gives it another try.
  own->Invalidate(false, TGxSceneNode::Rebuild);
  EXPECT_EQ(Frame(), 4u);

  shared->throwsWhenCompiled = true;
  own->Invalidate(false, TGxSceneNode::Rebuild);
  instances[0]->Invalidate(false, TGxSceneNode::Rebuild);
  // The exception interrupts the compiling, which here is set off by the bounds, while several
  // nodes are still waiting.
  EXPECT_THROW(walk.Bounds(), std::runtime_error);
  shared->throwsWhenCompiled = false;
  // No further change is announced, so the nodes that were waiting, and the one that failed, must
  // still have been on the list.
  EXPECT_EQ(Frame(), 4u);
  EXPECT_EQ(walk.Bounds().max.x, 31);
}

// Nodes may go before the walk, in any order and also while it works.
TEST_F(TGxSceneWalkTest, OutlivesItsNodes) {
  Frame();
  shared->Destroy(false);
  // The three instances are still there but have nothing left to show.
  EXPECT_EQ(Frame(), 1u);
  root->Destroy(true);
  EXPECT_EQ(Frame(), 0u);
  EXPECT_TRUE(walk.Bounds().IsEmpty());
}

// --- The camera ------------------------------------------------------------------------------------------------------

TEST_F(TGxSceneWalkTest, TessellatesWhatIsInViewAndAsksOnlyAtNewTolerances) {
  own->tolerances = shared->tolerances = {0.1, 0.01};
  shared->suitsOtherPlaces = true;
  Show(-50, 50);
  Frame();
  // Just the root's own body is in view at the finer tolerance. It gets its second level, while
  // the shared one keeps the single list it has.
  Show(-1, 2);
  view.SetModelTolerance(0.05);
  EXPECT_EQ(Frame(), 1u);
  EXPECT_EQ(own->rendered, 2);
  EXPECT_EQ(shared->rendered, 1);

  view.SetModelTolerance(0.02);
  Show(-50, 50);
  Frame();
  view.SetModelTolerance(0.05);
  Frame();
  const int calls = own->calls + shared->calls;
  // 0.03 lies between 0.02 and 0.05, for which the bodies have already answered. Neither the new
  // value nor the moved camera may lead to another question.
  view.SetModelTolerance(0.03);
  Show(-40, 60);
  EXPECT_EQ(Frame(), 4u);
  EXPECT_EQ(own->calls + shared->calls, calls);
}

TEST_F(TGxSceneWalkTest, DrawsAndAsksWhatLivesOnTheScreenWhereverItsBoxIs) {
  own->Enable2DComponent(true);
  Show(15, 25);
  // The instance at 20 is in view, and the root's own body is drawn although its box at 0 is not.
  EXPECT_EQ(Frame(), 2u);
  Pick({500, 500, 500}, {0, 0, -1});
  // A pick far from its box has to ask it as well.
  EXPECT_EQ(own->selected, 1);
  Pick({0.5, 0.5, 5}, {0, 0, -1});
  // Here the line also meets its box, but it must be asked once and not twice.
  EXPECT_EQ(own->selected, 2);
}

TEST_F(TGxSceneWalkTest, GivesTheTargetTheCameraForAPick) {
  Show(-50, 50);
  Pick({0.5, 0.5, 5}, {0, 0, -1});
  // No frame has run, so the camera at z = 10 can have come to the target just through the pick.
  ASSERT_EQ(target.Find("SetModelingMatrix").size(), 1u);
  EXPECT_EQ(target.Find("SetModelingMatrix")[0]->view->camera.GetPosition().z, 10);
}

// --- What costs nothing ----------------------------------------------------------------------------------------------

TEST_F(TGxSceneWalkTest, LeavesAloneWhatDrawsNothing) {
  auto* instance = AddScripted<TGxInstanceNode>();
  auto* group = AddScripted<TGxGroupNode>();
  auto* leaf = AddScripted<TGxSceneNode>();
  auto* withoutList = AddScripted<TGxSceneNode>();
  int realized = 0;
  // Claims to have levels and makes the first one active, but supplies no list for it.
  withoutList->realize = [&](TGxRealizationContext& context) {
    ++realized;
    context.IsLODNode(true);
    context.SetActiveLOD(0);
  };
  for (int i = 0; i < 3; ++i) {
    // A new field of view in each round, which would have anything that draws realized again.
    Show(-50 - i, 50);
    Frame();
    Pick({500, 500, 500}, {0, 0, -1});
  }
  // One call each over three frames: once a node has proved to draw nothing, it is left alone.
  EXPECT_EQ(std::vector({instance->rendered, group->rendered, leaf->rendered, withoutList->rendered, realized}),
            std::vector(5, 1));
  // None of them has an extent, but unlike a body that draws, they are not asked at a pick.
  EXPECT_EQ(instance->selected + group->selected + leaf->selected + withoutList->selected, 0);

  group->render = DrawTriangle;
  // The new script has to be announced, since the walk has stopped calling the group.
  group->Invalidate(false, TGxSceneNode::Rebuild);
  EXPECT_EQ(Frame(), 5u);
  EXPECT_EQ(Frame(), 5u);
}

TEST_F(TGxSceneWalkTest, NeitherLoadsNorCompilesWhatIsHiddenOrLeftOut) {
  int loads = 0;
  // Counts how often the node is really fetched.
  const auto load = [&]() -> RSeIDed* { return ++loads, RSe::New<CountingBody>(segment); };
  TGxInstanceNode* onDemand = AddInstance(40, nullptr);
  onDemand->SetInstancedNode(RSeRef<TGxSceneNode>(RSeRefBase::Unloaded(load, segment)));
  onDemand->AttachAttribute(hidden);
  own->AttachAttribute(hidden);
  // Just the three instances. Neither the body nor the reference on demand may be touched while
  // hidden.
  EXPECT_EQ(Frame(), 3u);
  EXPECT_EQ(own->compiled, 0);

  // Asks whether the node is loaded without loading it by the question.
  walk.LeaveOut([](const TGxScenePath&, const RSeRef<TGxSceneNode>& node) { return !node.IsLoaded(); });
  Frame();
  onDemand->DetachAttribute(hidden);
  own->DetachAttribute(hidden);
  // The root's own body is back. The other one is visible now as well, but is left out because it
  // is still not loaded.
  EXPECT_EQ(Frame(), 4u);
  EXPECT_EQ(loads, 0);
  // An empty function lifts the rule, and the next frame loads the node, once.
  walk.LeaveOut({});
  EXPECT_EQ(Frame(), 5u);
  EXPECT_EQ(loads, 1);
}

TEST_F(TGxSceneWalkTest, IsNotAskedToLeaveOutWhatHasComeAndGoneBetweenTwoFrames) {
  walk.LeaveOut([](const TGxScenePath&, const RSeRef<TGxSceneNode>& node) {
    EXPECT_TRUE(node.HasTarget());
    return false;
  });
  const std::size_t shown = Frame();
  // It comes and goes before the walk gets to look at it, so it must also vanish from what the
  // walk has noted as new.
  AddInstance(40, own)->Destroy(false);
  EXPECT_EQ(Frame(), shown);
}

// --- What assemblies, cached scenes and drawings need ----------------------------------------------------------------

TEST_F(TGxSceneWalkTest, AnAttributeWhoseOccurrenceDiedConcernsNobody) {
  hidden->SetPendingPath(PathOf({instances[1]}));
  root->AttachAttribute(hidden);
  EXPECT_EQ(Frame(), 3u);
  instances[1]->Destroy(false);
  // Makes the walk evaluate the attributes again, now that the path leads nowhere. Without an
  // occurrence the attribute must hide nothing, rather than the whole tree.
  root->Invalidate(false, TGxSceneNode::Color);
  EXPECT_EQ(Frame(), 3u);
}

TEST_F(TGxSceneWalkTest, PicksEachOnceInAnAreaAfterOneWentAndAnotherCame) {
  walk.Bounds();
  own->Destroy(false);
  // Lets the walk take note of the loss before the new body comes, so that the two changes are not
  // handled as one.
  walk.Bounds();
  root->AddChild(RSe::New<CountingBody>(segment));
  // A frustum without planes excludes nothing, so everything in the tree is within the area.
  TGxFrustumContext everything;
  TGxSelectionContextBase pick(&view);
  pick.Frustum(&everything);
  walk.Select(&pick);
  // The three instances and the new body. A leftover of the deleted one, or the new one listed
  // twice, would show in the number.
  EXPECT_EQ(pick.Hits().size(), 4u);
}

TEST_F(TGxSceneWalkTest, PicksFirstWhatIsPaintedOnTopOfItsEqual) {
  // Both lie at the same place, so distance does not tell them apart. The one added later is
  // painted over the other.
  TGxInstanceNode *below = AddInstance(50, shared), *above = AddInstance(50, shared);
  for (const bool isSeenEverywhere : {false, true})
    for (TGxInstanceNode* shownAgain : {below, above}) {
      shared->Enable2DComponent(isSeenEverywhere);
      shownAgain->AttachAttribute(new TGxSceneVisibilityAttr(false));
      // With a frame in between, the walk really lets the instance go and takes it in again. The
      // order in the tree has to decide and not the order in which they came back.
      Frame();
      shownAgain->DetachAttribute(shownAgain->Attributes()->FindVisibilityAttr());
      Frame();
      const auto hits = Pick({50.5, 0.5, 9}, -OlGeVector3d::kZAxis);
      ASSERT_EQ(hits.size(), 2u);
      EXPECT_EQ(hits.front().path, PathOf({root, above, shared}));
    }
}

TEST_F(TGxSceneWalkTest, SharesByShapeAndFollowsAWatchedNode) {
  // It does not hang in the tree. The leaves below merely borrow its form.
  const RSeRef<CountingBody> live = RSe::New<CountingBody>(segment);
  live->tolerances = {0.1};
  live->suitsOtherPlaces = true;
  for (const double x : {40, 50}) {
    auto* leaf = NewUnstored<Scripted<TGxSceneNode>>(segment);
    leaf->box = {{0, 0, 0}, {1, 1, 1}};
    leaf->compile = [live](TGxCompileContext& context) {
      // Watching makes a change to the live node count as one to the leaf, and naming it as the
      // shape lets both leaves share a list.
      context.Watch(live.GetTarget());
      context.SetShape(live.GetTarget());
    };
    // The live node is destroyed at the end of the test, so the script has to look first.
    leaf->realize = [live](TGxRealizationContext& context) { live.HasTarget() ? live->RealizeNode(&context) : void(); };
    AddInstance(x, leaf);
  }
  Frame();
  EXPECT_EQ(Places(), (std::multiset<double>{0, 10, 20, 30, 40, 50}));
  // Two different leaves, but one shape and hence one list.
  EXPECT_EQ(live->rendered, 1);
  live->Invalidate(false, TGxSceneNode::Rebuild);
  EXPECT_EQ(Frame(), 6u);
  EXPECT_EQ(live->rendered, 2);
  live->Destroy(false);
  // With their shape gone the two leaves show nothing, and the four original bodies remain.
  EXPECT_EQ(Frame(), 4u);
}

TEST_F(TGxSceneWalkTest, CompilesWhatANodeGivesItselfOnFirstUse) {
  auto* cached = AddScripted<TGxGroupNode>();
  auto* leaf = NewUnstored<Scripted<TGxSceneNode>>(segment);
  const TGxAttribute* inForce = nullptr;
  leaf->render = DrawTriangle;
  // Notes which visual style reaches the leaf, to show that what the group attached in preCompile
  // is already in force for its children.
  leaf->compile = [&](TGxCompileContext& context) { inForce = context.AttributeInForce(typeid(TGxVisualStyleAttr)); };
  cached->preCompile = [&](TGxCompileContext&) {
    cached->AttachAttribute(new TGxVisualStyleAttr(1));
    cached->AppendChildSilently(leaf);
    // The same leaf again, which must not be shown twice: 4 + 1 + 1 = 6.
    cached->AppendChildSilently(leaf);
    cached->AddChild(RSe::New<CountingBody>(segment));
  };
  EXPECT_EQ(Frame(), 6u);
  EXPECT_TRUE(inForce);
  // The children stay as they are, so the script has not run a second time and added another body.
  EXPECT_EQ(Frame(), 6u);

  cached->RemoveChild(leaf);
  EXPECT_EQ(Frame(), 5u);
  cached->RemoveAllChildren();
  EXPECT_EQ(Frame(), 4u);
  // All this has to be noticed without the group being invalidated, be it by the walk or by its
  // own methods.
  EXPECT_EQ(cached->invalidated, 0);
}

TEST_F(TGxSceneWalkTest, TakesTheBoxAgainAfterTheFirstDrawAndIgnoresOneThatIsNoNumbers) {
  auto* late = AddScripted<TGxSceneNode>();
  late->box = {{0, 0, 0}, {1, 1, 1}};
  late->render = [late](TGxRenderContext& context) {
    // The real extent is known only while drawing, as happens with content that is made late.
    late->box.max.x = 77;
    DrawTriangle(context);
  };
  auto* broken = AddScripted<TGxSceneNode>();
  // A box that holds something that is not a number must not spoil the bounds of the whole scene.
  broken->box.Extend(OlGePoint3d(std::numeric_limits<double>::quiet_NaN(), 0, 0));
  EXPECT_EQ(walk.Bounds().max.x, 31);
  Frame();
  // The box has been asked for again after the first draw, and without rendering the node a second
  // time.
  EXPECT_EQ(walk.Bounds().max.x, 77);
  Frame();
  EXPECT_EQ(late->rendered, 1);
  EXPECT_EQ(broken->rendered, 1);
}

TEST_F(TGxSceneWalkTest, RecordsRenderWhenRealizingPushedACameraState) {
  auto* drawingView = AddScripted<TGxSceneNode>();
  drawingView->render = DrawTriangle;
  drawingView->realize = [this](TGxRealizationContext& context) {
    // The list stays open until the script ends, so the camera state is recorded into it.
    const GRxOpenList list(&target);
    target.PushbackRenderCameraState({}, 1, {}, {}, false, {}, {}, {}, 1, 0, -1);
    target.PopRenderCameraState();
    // Handing over a list would normally say that the drawing is done. Here it holds just the
    // camera state, and Render still has to be called.
    context.SetRenderList(list.Id());
  };
  EXPECT_EQ(Frame(), 5u);
  EXPECT_EQ(Frame(), 5u);
  EXPECT_EQ(drawingView->rendered, 1);
}

// --- Sections --------------------------------------------------------------------------------------------------------

TEST_F(TGxSceneWalkTest, RealizesOnlyWhatADraggedPlaneCuts) {
  own->tolerances = shared->tolerances = {0.1};
  own->suitsOtherPlaces = shared->suitsOtherPlaces = true;
  // Beyond everything, so at first nothing is cut and all instances share one list.
  TGxSceneSliceCapAttr* section = CutAt(100);
  root->AttachAttribute(section);
  Show(-50, 50);
  EXPECT_EQ(Frame(), 4u);
  EXPECT_EQ(shared->rendered, 1);

  // The plane passes through the body from 20 to 21 and leaves the one at 30 on the far side. No
  // Invalidate follows, so the frame itself has to pick up the change.
  section->SetPlane(0, {{20.5, 0, 0}, -OlGeVector3d::kXAxis});
  Frame();
  EXPECT_EQ(Places(), (std::multiset<double>{0, 10, 20, 20}));  // the last is its caps
  // Still the three compilations of the first frame.
  EXPECT_EQ(shared->compiled, 3);
  // One list for each body from the first frame, and one more for the occurrence that is now cut.
  EXPECT_EQ(own->rendered + shared->rendered, 3);
  // The body at 30 is cut away and can no longer be picked.
  EXPECT_EQ(Pick({-5, 0.5, 0.5}, OlGeVector3d::kXAxis).size(), 3u);

  Show(-60, 60);
  view.SetModelTolerance(0.2);
  EXPECT_EQ(Frame(), 4u);
  // Camera and tolerance have changed, but not the plane, so everything comes from the lists at
  // hand.
  EXPECT_EQ(own->rendered + shared->rendered, 3);
}

TEST_F(TGxSceneWalkTest, CallsACachedLeafForItsCapsWithWhatItHandsOn) {
  auto* leaf = AddScripted<TGxSceneNode>();
  leaf->box = {{0, 0, 0}, {1, 1, 1}};
  leaf->render = DrawTriangle;
  leaf->compile = [this](TGxCompileContext&) { view.SectionState(TGxGraphicsContext::SlicingOn); };
  std::vector<std::int32_t> capCalls;
  std::int32_t list = 0;
  // The leaf is realized in three ways. The ordinary call makes its list and remembers it. In a
  // capping pass it asks for caps and leaves a flag, and is then called once more with that
  // action, when both the list and the flag have to be there.
  leaf->realize = [&](TGxRealizationContext& context) {
    if (context.GetRealizeAction() == TGxRealizationContext::MakeCaps) {
      EXPECT_EQ(context.ModifyList(), list);
      capCalls.insert(capCalls.end(), {view.SectionState(), context.SceneNodeFlags()});
    } else if (view.SectionState() & (TGxGraphicsContext::FirstCappingPass | TGxGraphicsContext::SecondCappingPass)) {
      context.SceneNodeFlags(TGxRealizationContext::OneOfSeveralBodies);
      context.SetRealizeAction(TGxRealizationContext::MakeCaps);
    } else {
      leaf->TGxSceneNode::RealizeNode(&context);
      list = context.GetRenderList();
    }
  };
  leaf->AttachAttribute(CutAt(0.5));
  Frame();
  // Two passes, each with its section state followed by the flag that the leaf had left in the
  // context just before.
  EXPECT_EQ(capCalls, std::vector<std::int32_t>({0x3, 0x10, 0x5, 0x10}));
}

TEST_F(TGxSceneWalkTest, PlanesLieInTheFrameOfTheReferenceNode) {
  TGxRenderContext context(&view);
  // The occurrence being drawn is the one through the second instance, at x = 20.
  context.Path(PathOf({root, instances[1], shared}));
  const SmartPtr<TGxSceneSliceCapAttr> section = CutAt(0.5);
  // Without a path the reference node is taken where it stands on the current path: for the shared
  // body this is 20 + 0.5. A path given with it decides instead, so the third instance gives 30.5
  // although the second is being drawn. The last reference does not lie on the current path at
  // all.
  const struct {
    TGxSceneNode* node;
    TGxScenePath path;
    double x;
  } references[] = {{root, {}, 0.5},
                    {root, PathOf({root}), 0.5},
                    {shared, {}, 20.5},
                    {shared, PathOf({instances[2], shared}), 30.5},
                    {instances[0], PathOf({instances[0]}), 10.5}};
  for (const auto& [node, path, x] : references) {
    section->SetReferenceNode(node);
    section->SetReferencePath(path);
    EXPECT_EQ(section->CutInWorld(&context).planes[0].origin().x, x);
  }
}
