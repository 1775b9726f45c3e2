#include "host/scene/walk/TGxSceneWalk.h"

#include "CountingBody.h"
#include "host/graphics/targets/GRxRecordingTarget.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxSceneViewObserver.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <numbers>
#include <set>
#include <stdexcept>

namespace {

OlGeMatrix3d At(double x, double y = 0, double z = 0) { return OlGeMatrix3d::translation({x, y, z}); }

// A root over one body of its own and three instances of a shared one, at x = 10, 20 and 30.
class TGxSceneWalkTest : public testing::Test {
 protected:
  TGxSceneWalkTest() {
    view.SetModelTolerance(0.1);
    root->AddChild(own);
    for (int i = 0; i < 3; ++i) instances.push_back(AddInstance(10 * (i + 1), shared));
  }

  TGxInstanceNode* AddInstance(double x, TGxSceneNode* node) {
    auto* instance = RSe::New<TGxInstanceNode>(segment, At(x), node);
    root->AddChild(instance);
    return instance;
  }

  void Hang(TGxSceneNode* node, TGxAttribute* attribute) {
    SmartPtr<TGxAttributeStack> stack = RSe::New<TGxAttributeStack>(node);
    stack->Push(attribute);
    node->SetAttributeStack(stack);
  }

  // How many meshes a frame shows.
  std::size_t Frame() {
    target.calls.clear();
    walk.Frame();
    std::size_t shown = 0;
    for (const char* operation : {"DrawList", "DrawMovedList"})
      for (const GRxCall* call : target.Find(operation)) shown += call->primitives.size();
    for (const GRxCall* call : target.Find("DrawIndexedMesh")) shown += call->list == 0;
    EXPECT_EQ(target.PushDepth(), 0);
    return shown;
  }

  // Where the last frame drew, along x.
  std::multiset<double> Places() {
    std::multiset<double> places;
    for (const char* operation : {"DrawList", "DrawMovedList"})
      for (const GRxCall* call : target.Find(operation))
        for (const GRxPrimitive& primitive : call->primitives) places.insert(primitive.state->modelingMatrix(0, 3));
    return places;
  }

  // What the last frame drew.
  std::vector<std::string> Lists() {
    std::vector<std::string> ids;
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

  RSeDatabase database;
  RSeSegment* segment = database.CreateSegment(u"PmGraphicsSegment");
  TGxGroupNode* root = RSe::New<TGxGroupNode>(segment);
  CountingBody* own = RSe::New<CountingBody>(segment);
  CountingBody* shared = RSe::New<CountingBody>(segment);
  std::vector<TGxInstanceNode*> instances;
  GRxRecordingTarget target;
  TGxGraphicsContext view{&target};
  TGxSceneWalk walk{root, &view};
};

}  // namespace

TEST_F(TGxSceneWalkTest, RealizesOnlyWhatChanged) {
  EXPECT_EQ(Frame(), 4u);
  const struct {
    const char* name;
    std::function<void()> change;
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
      {"instance hidden", [this] { Hang(instances[2], new TGxSceneVisibilityAttr(false)); }, 1, 0, 4},
      {"instance shown", [this] { Hang(instances[2], new TGxSceneVisibilityAttr(true)); }, 1, 1, 5},
      {"instance of something else", [this] { instances[2]->SetInstancedNode(own); }, 1, 1, 5},
      {"root changed", [this] { root->Invalidate(false, TGxSceneNode::Color); }, 5, 5, 5},
      // Compiled attributes hold plain pointers to nodes, so a deletion has all of them made again.
      {"instance deleted", [this] { instances[3]->Destroy(false); }, 4, 0, 4},
      {"camera moved", [this] { view.GetCamera().SetFieldOfView(-3, 3, -3, 3); }, 0, 4, 4},
      {"other render style", [this] { view.SetRenderStyle(TGxRenderStyle::Edges, false); }, 0, 4, 4},
      {"again nothing", [] {}, 0, 0, 4},
  };
  for (const auto& step : steps) {
    const int compiled = own->compiled + shared->compiled, realized = own->realized + shared->realized;
    step.change();
    EXPECT_EQ(Frame(), step.shown) << step.name;
    EXPECT_EQ(own->compiled + shared->compiled - compiled, step.compiled) << step.name;
    EXPECT_EQ(own->realized + shared->realized - realized, step.realized) << step.name;
  }
}

TEST_F(TGxSceneWalkTest, DeletesTheListsThatItNoLongerDraws) {
  {
    TGxSceneWalk other(root, &view);
    other.Frame();
    shared->Invalidate(false, TGxSceneNode::Rebuild);
    other.Frame();
    instances[0]->Destroy(false);
    other.Frame();
  }
  EXPECT_EQ(target.Find("BeginList").size(), target.Find("DeleteList").size());
}

TEST_F(TGxSceneWalkTest, PlacesWhatIsNestedAHundredLevelsDeep) {
  // Each level turns by 3.6 degrees and steps ahead: a full circle, and one step more.
  const OlGeMatrix3d step = At(1) * OlGeMatrix3d::rotation(2 * std::numbers::pi / 100, OlGeVector3d::kZAxis);
  OlGeMatrix3d expected;
  TGxSceneNode* top = RSe::New<CountingBody>(segment);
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
  pick.PickPoint(cube.Center() + OlGeVector3d(0, 0, 10));
  nested.Select(&pick);
  ASSERT_EQ(pick.Hits().size(), 1u);
  EXPECT_EQ(pick.Hits()[0].path.Size(), 102u);
  EXPECT_TRUE(pick.Hits()[0].path.Root().GetTarget() == top);
}

TEST_F(TGxSceneWalkTest, PicksTheNearestFirstAndFollowsWhatMoves) {
  auto hits = Pick({-5, 0.5, 0.5}, OlGeVector3d::kXAxis);
  ASSERT_EQ(hits.size(), 4u);
  EXPECT_TRUE(hits[0].path.Top().GetTarget() == own);
  EXPECT_TRUE(hits[3].path[1].GetTarget() == instances[2]);

  instances[0]->SetMatrix(At(10, 50));
  instances[0]->NotifyChanges(TGxSceneNode::Transform);
  Hang(instances[1], new TGxSceneSelectabilityAttr(false));
  Hang(instances[2], new TGxSceneVisibilityAttr(false));
  EXPECT_EQ(Pick({-5, 0.5, 0.5}, OlGeVector3d::kXAxis).size(), 1u);
  EXPECT_EQ(Pick({10.5, 50.5, 9}, {0, 0, -1}).size(), 1u);
  EXPECT_EQ(Pick({10.5, 0.5, 9}, {0, 0, -1}).size(), 0u);
  EXPECT_EQ(walk.Bounds().max.x, 21);  // the hidden one does not count
  EXPECT_TRUE(view.GetOkToFacet());
}

TEST_F(TGxSceneWalkTest, AsksWhatHasNoExtentAtEachPick) {
  own->hasExtent = false;
  for (int i = 1; i <= 2; ++i) {
    Pick({500, 500, 500}, {0, 0, -1});
    EXPECT_EQ(own->selected, i);
    EXPECT_EQ(shared->selected, 0);
  }
}

TEST_F(TGxSceneWalkTest, HidesWithOneOccurrenceOnlyThatOne) {
  auto hideSecond = [this](TGxSceneNode* node) {
    auto* attribute = new TGxSceneVisibilityAttr(false);
    attribute->PersistentPath().LocalPath().Push(instances[1]);
    Hang(node, attribute);
  };
  hideSecond(root);
  EXPECT_EQ(Frame(), 3u);
  hideSecond(shared);
  Hang(root, new TGxSceneVisibilityAttr(true));
  EXPECT_EQ(Frame(), 3u);
}

TEST_F(TGxSceneWalkTest, RendersInEachFrameWhatAsksForIt) {
  own->rendersEachFrame = true;
  EXPECT_EQ(Frame(), 4u);
  EXPECT_EQ(Frame(), 4u);
  EXPECT_EQ(own->rendered, 2);
  EXPECT_EQ(own->realized, 1);
}

TEST_F(TGxSceneWalkTest, DrawsTheLevelThatSuitsTheViewAndKeepsTheOthers) {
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
  view.GetCamera().SetFieldOfView(-3, 3, -3, 3);
  EXPECT_EQ(Frame(), 4u);
  EXPECT_EQ(shared->rendered, 6);

  shared->drops = {1};  // once dropped, a level is drawn anew in every occurrence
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
  Hang(instances[3], new TGxSceneSelectabilityAttr(true));  // a look of its own, as far as the walk can tell
  auto* hidesThird = new TGxSceneVisibilityAttr(false);
  hidesThird->PersistentPath().LocalPath().Push(instances[2]);
  Hang(root, hidesThird);

  using Set = std::multiset<double>;
  EXPECT_EQ(Frame(), 4u);
  EXPECT_EQ(Places(), (Set{0, 10, 20, 40}));
  EXPECT_EQ(shared->rendered, 2);

  instances[0]->SetMatrix(At(15));
  instances[0]->NotifyChanges(TGxSceneNode::Transform);
  Frame();
  EXPECT_EQ(Places(), (Set{0, 15, 20, 40}));
  EXPECT_EQ(shared->rendered, 3);

  instances[0]->Destroy(false);
  root->SetAttributeStack({});
  Frame();
  EXPECT_EQ(Places(), (Set{0, 20, 30, 40}));

  EXPECT_EQ(shared->rendered, 5);

  // Another level, and back.
  for (const double tolerance : {0.05, 0.1, 0.05}) {
    view.SetModelTolerance(tolerance);
    Frame();
    EXPECT_EQ(Places(), (Set{0, 20, 30, 40}));
    EXPECT_EQ(shared->rendered, 7);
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
  EXPECT_EQ(Lists(), coarse);
  own->Invalidate(false, TGxSceneNode::Rebuild);  // still something else to do
  Frame();
  EXPECT_EQ(shared->forced, 0);

  Frame();
  EXPECT_EQ(shared->forced, 3);
  EXPECT_FALSE(view.TestFlagAny(TGxGraphicsContext::FacetingTimerArmed));
  const auto fine = Lists();
  EXPECT_EQ(fine.size(), 4u);
  EXPECT_NE(fine.back(), coarse.back());

  Frame();
  EXPECT_EQ(shared->forced, 3);
  EXPECT_EQ(Lists(), fine);
}

TEST_F(TGxSceneWalkTest, DrawsTheCapsOfWhatIsCut) {
  auto* section = new TGxSceneSliceCapAttr;
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  Hang(instances[0], section);
  EXPECT_EQ(Frame(), 5u);  // the caps of the one, as a mesh of their own
  EXPECT_EQ(own->sectionStates, std::vector<std::int32_t>({0}));
  EXPECT_EQ(shared->sectionStates, std::vector<std::int32_t>({0x21, 0x3, 0x5, 0, 0}));
  const auto caps = target.Find("DrawTriMesh");
  ASSERT_EQ(caps.size(), 1u);
  EXPECT_EQ(caps[0]->state->modelingMatrix(0, 3), 10);
  EXPECT_EQ(Frame(), 5u);

  section->SetSlicingMode(TGxSceneSliceCapAttr::Off);
  instances[0]->Invalidate(false, TGxSceneNode::Appearance);
  EXPECT_EQ(Frame(), 4u);
}

TEST_F(TGxSceneWalkTest, KeepsTheCapsOfEachLevel) {
  shared->tolerances = {0.1, 0.01};
  auto* section = new TGxSceneSliceCapAttr;
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  Hang(instances[0], section);
  Frame();
  const auto coarse = Lists();
  EXPECT_EQ(coarse.size(), 5u);
  view.SetModelTolerance(0.05);
  Frame();
  const auto fine = Lists();
  EXPECT_EQ(fine.size(), 5u);
  for (const std::string& list : coarse) EXPECT_EQ(std::count(fine.begin(), fine.end(), list), list == coarse[0]);
  view.SetModelTolerance(0.1);
  Frame();
  EXPECT_EQ(Lists(), coarse);
}

TEST_F(TGxSceneWalkTest, TendsLevelsAfterAHundredFramesThatRealized) {
  shared->tolerances = {0.1};
  for (int i = 0; i < 100; ++i) {
    EXPECT_EQ(shared->tended, 0);
    own->Invalidate(false, TGxSceneNode::Rebuild);
    Frame();
    Frame();
  }
  EXPECT_EQ(shared->tended, 3);
}

TEST_F(TGxSceneWalkTest, LetsObserversRebuildTheTreeBeforeEachRequest) {
  class Builder : public TGxSceneViewObserver {
   public:
    Builder(TGxGroupNode* root, RSeSegment* segment) : TGxSceneViewObserver(root), m_root(root), m_segment(segment) {}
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
  EXPECT_EQ(walk.Bounds().max.x, 100);
  EXPECT_EQ(Frame(), 6u);
  EXPECT_EQ(Frame(), 6u);
}

TEST_F(TGxSceneWalkTest, ShowsTheOthersAfterOneHasThrown) {
  own->throws = true;
  EXPECT_THROW(walk.Frame(), std::runtime_error);
  EXPECT_EQ(Frame(), 3u);
  EXPECT_FALSE(view.IsInFrame());
  own->throws = false;
  own->Invalidate(false, TGxSceneNode::Rebuild);
  EXPECT_EQ(Frame(), 4u);

  shared->throwsWhenCompiled = true;
  own->Invalidate(false, TGxSceneNode::Rebuild);
  instances[0]->Invalidate(false, TGxSceneNode::Rebuild);
  EXPECT_THROW(walk.Bounds(), std::runtime_error);
  shared->throwsWhenCompiled = false;
  EXPECT_EQ(Frame(), 4u);
  EXPECT_EQ(walk.Bounds().max.x, 31);
}

// Nodes may go before the walk, in any order and also while it works.
TEST_F(TGxSceneWalkTest, OutlivesItsNodes) {
  Frame();
  shared->Destroy(false);
  EXPECT_EQ(Frame(), 1u);
  root->Destroy(true);
  EXPECT_EQ(Frame(), 0u);
  EXPECT_TRUE(walk.Bounds().IsEmpty());
}
