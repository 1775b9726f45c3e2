/*
 * Runs realization actions on body nodes and checks what each one draws, answers and leaves in the
 * body's mesh cache. A frame comes first, so that a level is shown, and then a request made from
 * the document, the body and the view's context is asked for an action. The tests with several
 * threads build all requests beforehand, let workers share them out within one transaction, and
 * compare the answers with those of a single worker.
 */
#include "bodydl/caps/BLxSourceMeshMap.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "host/graphics/values/ISpatialLODNode.h"
#include "host/runtime/RSeTransactions.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "tests/modelnodes/body/BodyRequest.h"
#include "tests/support/PartFixture.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

namespace {

using Realization = TGxRealizationContext;
using Request = BodyRequest;

BLxSourceMeshMap& CacheOf(PMxBodyNode& body) { return body.GetBodyDL()->GetBuilder()->CachedSourceMesh(); }

TEST(RealizeActions, DoWhatTheyAreFor) {
  enum EDrawn { Nothing, IntoList, AtOnce };
  struct Case {
    Realization::ERealizeAction action;
    bool choosesLevel;
    EDrawn drawn;
    // These defaults are the usual outcome, so only the three rows with trailing values name
    // something that is lost.
    bool keepsMesh = true, keepsStaleMesh = true, keepsDrawing = true;
  };
  for (const Case& c : {Case{Realization::Realize, true, IntoList},
                        {Realization::EnsureAndPopulate, true, IntoList},
                        {Realization::DeleteOldCribbedLevels, false, Nothing},
                        {Realization::EnsureLevel, true, Nothing},
                        {Realization::QueryLevel, true, Nothing},
                        {Realization::CappingMaterial, false, Nothing, true, false},
                        {Realization::RealizeWithoutList, false, AtOnce},
                        {Realization::ClearSourceMesh, false, Nothing, false, false},
                        {Realization::ColorOfSharedGeometry, false, Nothing},
                        {Realization::DropCachedNode, false, Nothing, true, true, false}}) {
    SCOPED_TRACE(c.action);
    ShownPart shown;
    if (c.action == Realization::CappingMaterial)
      PushAttr<TGxSceneSliceCapAttr>(shown.part.Node())->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
    shown.part.SetColor({1, 0, 0, 1});
    shown.view.Frame();
    const TGxBodyDLBuilder& builder = *shown.box.GetBodyDL()->GetBuilder();
    // An action that chooses a level must arrive at this one again; the others answer -1.
    const std::int32_t level = builder.GetShownLevel();
    BLxSourceMeshMap& cache = CacheOf(shown.box);
    // The keys differ only in their level, so the second can be made dirty without touching the
    // mesh of the level shown.
    const BLxSourceMeshMap::BlendKey current{nullptr, level}, stale{nullptr, level + 1};
    for (const auto& key : {current, stale}) {
      cache.SetBlendBody(key, std::make_unique<QMTxBlendrixBody>(nullptr));
      cache.FindBlendBody(key)->InitializeMesh(std::vector<float>{0, 0, 0, 1, 0, 0, 0, 1, 0},
                                               std::vector<std::uint32_t>{0, 1, 2});
    }
    // Both entries must exist by now, since the next line dereferences what it finds.
    cache.SetBlendBodyCurrent(current, builder.Levels());
    cache.FindBlendBody(stale)->SetDirty(true);
    const auto hasMesh = [&](const auto& key) {
      return cache.FindBlendBody(key) && cache.FindBlendBody(key)->GetMesh();
    };
    cache.SetCachedQVRNode(new ISpatialLODNode);

    Request request(shown.document, shown.box, shown.view.context);
    // The first frame has recorded calls too; without this they would count as drawn by the
    // action.
    shown.view.target.calls.clear();
    const Realization& answer = request.Ask(c.action);

    EDrawn drawn = Nothing;
    // Calls without primitives are passed over, and of the others the last decides.
    for (const GRxCall& call : shown.view.target.calls)
      if (!call.primitives.empty()) drawn = call.list ? IntoList : AtOnce;
    EXPECT_EQ(drawn, c.drawn);
    EXPECT_EQ(answer.GetRenderList() > 0, c.drawn == IntoList);
    EXPECT_EQ(answer.IsLODNode(), c.drawn == IntoList);
    // Choosing and drawing are independent: EnsureLevel answers the level and draws nothing, while
    // RealizeWithoutList draws and answers -1.
    EXPECT_EQ(answer.GetActiveLOD(), c.choosesLevel ? level : -1);
    EXPECT_EQ(hasMesh(current), c.keepsMesh);
    EXPECT_EQ(hasMesh(stale), c.keepsStaleMesh);
    EXPECT_EQ(cache.GetCachedQVRNode() != nullptr, c.keepsDrawing);
    if (c.action == Realization::CappingMaterial) {
      EXPECT_EQ(request.context.CapperContext()->GetCapperMaterial().GetColor(), GRxColor(1, 0, 0, 1));
      // The key looked for holds the coalesced face list where the two keys above hold null.
      EXPECT_TRUE(cache.HasBlendKey({builder.GetCoalescedFaceDL(), level}));
    }
  }
}

TEST(RealizeActions, AreNotRepeatedForALevelThatTheViewHas) {
  ShownPart shown;
  shown.view.Frame();
  const TGxBodyDLBuilder& builder = *shown.box.GetBodyDL()->GetBuilder();
  const std::int32_t level = builder.GetShownLevel();
  const std::uint32_t count = builder.GetIncFacetCount(level);
  Request request(shown.document, shown.box, shown.view.context);
  // Each entry says what the view already has of the level. It is drawn again only if the facet
  // count differs and the entry is not complete: with 12 facets, {13, false} draws, {12, false}
  // and {13, true} do not.
  for (const auto& [known, draws] : {std::pair{CompactLODInfo{count + 1, false}, true},
                                     {CompactLODInfo{count, false}, false},
                                     {CompactLODInfo{count + 1, true}, false}}) {
    // The same request is asked three times, so its entry is overwritten before each.
    request.context.GetCompactLODMap()[level] = known;
    EXPECT_EQ(request.Ask(Realization::EnsureAndPopulate).GetRenderList() > 0, draws) << known.isComplete;
  }
}

// --- On several threads ----------------------------------------------------------------------------------------------

struct Answer {
  std::int32_t level;
  GRxColor color;
  // Needed to compare whole vectors of answers with EXPECT_EQ.
  bool operator==(const Answer&) const = default;
};

TEST(RealizeActions, ForSeveralThreadsDoNothingBeforeTheOccurrenceIsCompiled) {
  ShownPart shown;
  shown.part.SetColor({1, 0, 0, 1});
  shown.view.Frame();
  CacheOf(shown.box).SetCachedQVRNode(new ISpatialLODNode);
  Request request(shown.document, shown.box, shown.view.context);
  request.render.SetCompiledAttribute({});
  // Read before any action, so that the comparison below shows whether the color was touched.
  const GRxColor untouched = request.context.GraphicsChangeData().colors.GetColor();
  for (const auto action : {Realization::QueryLevel, Realization::ColorOfSharedGeometry, Realization::DropCachedNode})
    EXPECT_EQ(request.Ask(action).GetActiveLOD(), -1) << action;
  EXPECT_EQ(request.Ask(Realization::ColorOfSharedGeometry).GraphicsChangeData().colors.GetColor(), untouched);
  // Sharing stays on here, whereas AskAll expects it to be off once its requests have been
  // answered.
  EXPECT_TRUE(shown.box.UseGeometrySharing());
}

// Of all bodies for all views.
std::vector<Answer> AskAll(Document& document, std::initializer_list<TGxGraphicsContext*> views, int threadCount) {
  std::vector<std::unique_ptr<Request>> requests;
  for (PMxBodyNode* body : ChildrenOf<PMxBodyNode>(Part(document).Node())) {
    CacheOf(*body).SetCachedQVRNode(new ISpatialLODNode);
    // The order is body by body and, within a body, view by view: with two views, body i has the
    // answers 2 * i and 2 * i + 1.
    for (TGxGraphicsContext* view : views) requests.push_back(std::make_unique<Request>(document, *body, *view));
  }
  // Sized before the threads start, so each worker writes to elements of its own and the vector
  // never grows under them.
  std::vector<Answer> answers(requests.size());
  std::atomic<std::size_t> next = 0;
  const auto work = [&] {
    // The atomic counter gives each index to one worker, and a worker stops at its first index
    // past the end. With 400 requests and 8 workers the counter ends at 408.
    for (std::size_t i = next++; i < requests.size(); i = next++) {
      Request& request = *requests[i];
      answers[i].level = request.Ask(Realization::QueryLevel).GetActiveLOD();
      answers[i].color = request.Ask(Realization::ColorOfSharedGeometry).GraphicsChangeData().colors.GetColor();
      // Requests of one body for different views share its cache, so two workers may drop the same
      // node.
      request.Ask(Realization::DropCachedNode);
    }
  };
  // Begun before the first worker starts and committed after the last is joined, so all their
  // changes fall into one transaction.
  RSeTxnMgr::Begin();  // caches follow undo
  std::vector<std::thread> threads;
  for (int i = 0; i < threadCount; ++i) threads.emplace_back(work);
  for (std::thread& thread : threads) thread.join();
  RSeTxnMgr::Commit();
  for (PMxBodyNode* body : ChildrenOf<PMxBodyNode>(Part(document).Node())) EXPECT_FALSE(body->UseGeometrySharing());
  return answers;
}

TEST(RealizeActions, ForSeveralThreadsAnswerTheSameThere) {
  const auto ask = [](Document& document) {
    RecordedView far(document), near(document);
    // Fitting a tiny box brings this camera close, so that the two views show different levels of
    // the same body.
    near.context.GetCamera().Fit({{0, 0, 0}, {0.1, 0.1, 0.1}}, 4.0 / 3);
    far.Frame();
    near.Frame();
    const std::vector<Answer> alone = AskAll(document, {&far.context, &near.context}, 1);
    // The single worker's answers are the measure; the run with eight is repeated because a clash
    // between threads need not show at once.
    for (int i = 0; i < 5; ++i) EXPECT_EQ(AskAll(document, {&far.context, &near.context}, 8), alone);
    return alone;
  };
  Document document;
  Part part(document);
  for (int i = 0; i < 200; ++i)
    part.Add(mix::make_cone(document.Partition(), 1, 0.5 + i % 4 * 0.1, 2), GRxColor(i / 200.0f, 0, 1, 1));
  const std::vector<Answer> live = ask(document);
  ASSERT_EQ(live.size(), 400u);
  EXPECT_GE(live[0].level, 0);
  EXPECT_NE(live[0].level, live[1].level);
  // This is body 50 in the far view, whose red is 50 / 200 = 0.25.
  EXPECT_EQ(live[2 * 50].color, GRxColor(0.25f, 0, 1, 1));

  Document stored(part.Save());  // its levels are chosen without the modeller
  EXPECT_EQ(ask(stored)[2 * 50].color, GRxColor(0.25f, 0, 1, 1));
}

}  // namespace
