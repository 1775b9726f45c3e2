// What documents do to the memory, and what they do without.
#include "app/drawing/Drawing.h"
#include "app/drawing/SheetView.h"
#include "app/drawingviews/ModelView.h"
#include "app/model/Document.h"
#include "app/model/Part.h"
#include "host/graphics/images/GRxImage.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/targets/GRxOffScreen.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/modeler/bodies/mix.h"
#include "host/platform/CDC.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxSceneWalk.h"
#include "tests/documents/Samples.h"
#include "tests/documents/Trial.h"

#include <gtest/gtest.h>
#include <malloc.h>

#include <atomic>
#include <cstdlib>
#include <functional>
#include <thread>

namespace {

// The first goes up and down with the blocks that are alive, the second only up. A block that is
// freed and asked for again therefore shows in the second alone.
std::atomic<std::int64_t> s_bytesInUse = 0, s_bytesGranted = 0;
// Counts down with each request of its thread. Started at -1 it refuses nothing and goes on below
// zero, so that -1 minus its value is the number of requests: after five it is -6, and -1 - -6 =
// 5.
constinit thread_local std::int64_t t_requestsToGrant = -1;  // before one is refused; negative: all
constinit thread_local bool t_staysAway = false;             // then all after that one are refused too
constinit thread_local bool t_isTest = false;
std::atomic<bool> s_grantsToTestOnly = false;  // and to no thread that it starts

void* Allocate(std::size_t size) noexcept {
  // Stands before the countdown, so that the count stays at 0 and every later request of this
  // thread is refused as well, until a test lifts the flag.
  if (t_staysAway && t_requestsToGrant == 0) return nullptr;
  // Compares the count from before the step. The request that finds 0 is refused and leaves -1
  // behind, so the next one is granted again: with 2 at the start, two are granted, the third is
  // refused and the fourth is granted.
  if (t_requestsToGrant-- == 0 || (s_grantsToTestOnly && !t_isTest)) return nullptr;
  // A request for no bytes still gets a block, for malloc may answer null to 0 and null means
  // refusal here.
  void* block = std::malloc(std::max<std::size_t>(size, 1));
  // Counts what the block really holds, which may be more than was asked for. Free can ask for the
  // same number without having been told the size.
  const auto bytes = static_cast<std::int64_t>(malloc_usable_size(block));
  s_bytesInUse += bytes;
  s_bytesGranted += bytes;
  return block;
}

void Free(void* block) noexcept {
  // Must be read before the block is freed. For null the size is 0 and free does nothing.
  s_bytesInUse -= static_cast<std::int64_t>(malloc_usable_size(block));
  std::free(block);
}

}  // namespace

// For this whole program and its libraries.
void* operator new(std::size_t size) {
  if (void* block = Allocate(size)) return block;
  throw std::bad_alloc();
}
void* operator new[](std::size_t size) { return operator new(size); }
// These hand the refusal on as null, where the ones above throw.
void* operator new(std::size_t size, const std::nothrow_t&) noexcept { return Allocate(size); }
void* operator new[](std::size_t size, const std::nothrow_t&) noexcept { return Allocate(size); }
void operator delete(void* block) noexcept { Free(block); }
void operator delete[](void* block) noexcept { Free(block); }
void operator delete(void* block, std::size_t) noexcept { Free(block); }
void operator delete[](void* block, std::size_t) noexcept { Free(block); }

namespace {

std::size_t ObjectsIn(RSeDatabase& database) {
  std::size_t count = 0;
  for (const auto& segment : database.Segments())
    for (segment->StartWalk(); segment->NextPlacement();) ++count;
  return count;
}

// One restore without a limit tells how many requests there are. Then each of them is refused in
// turn, in a fresh database: either the exception comes out and no segment is left, or the restore
// coped with the refusal and has as many objects as the whole one.
TEST(Memory, ThatRunsOutAtAnyMomentLeavesNoHalfDocument) {
  for (const Recipe& recipe : Recipes()) {
    SCOPED_TRACE(recipe.name);
    const Sample sample = recipe.Make();
    RSeDatabase whole;
    // Set anew right before the restore, so that requests made for the sample are not counted.
    t_requestsToGrant = -1;
    whole.Restore(sample.bytes);
    const std::int64_t requests = -1 - t_requestsToGrant;
    for (std::int64_t granted = 0; granted < requests; ++granted) {
      RSeDatabase database;
      t_requestsToGrant = granted;
      try {
        database.Restore(sample.bytes);
      } catch (const std::bad_alloc&) {
        ASSERT_TRUE(database.Segments().empty()) << granted;
        // The count needs no reset on this way, since the refused request left it at -1.
        continue;
      }
      // A restore that made fewer requests than were granted would leave a rest, and counting the
      // objects could run into it.
      t_requestsToGrant = -1;
      ASSERT_EQ(ObjectsIn(database), ObjectsIn(whole)) << granted;
    }
  }
}

// The members are built in this order and each is given the address of one before it. They are
// destroyed the other way round, so the walk goes first and the display last.
struct View {
  explicit View(const RSeRef<TGxSceneNode>& root) : walk(root, &context) {}

  GRxDisplay display{{0, 0, 32, 24}};
  GRxSoftwareTarget target{&display};
  TGxGraphicsContext context{&target};
  TGxSceneWalk walk;
};

// So many requests are granted to the first frame. Answers how many it made.
template <class AnyDocument>
std::int64_t ShowAndSave(const Sample& sample, std::int64_t requestsToGrant) {
  // Document, view and camera are ready before the limit is set, so that only the frame meets it.
  AnyDocument document(sample.bytes);
  View view(document.SceneRoot());
  view.context.GetCamera().Fit(view.walk.Bounds(), 4.0 / 3);
  t_requestsToGrant = requestsToGrant;
  try {
    view.walk.Frame();
  } catch (const std::bad_alloc&) {
  }
  // Reads the count and lifts the limit in one step. The answer is the number of requests only if
  // the frame began with -1.
  const std::int64_t made = -1 - std::exchange(t_requestsToGrant, -1);
  // From here on nothing is caught. If the broken frame left something that spoils the next one or
  // the saving, the exception leaves this function and the process does not end with 0.
  view.target.Clear(GRxBuffer::ColorAndDepth);
  view.walk.Frame();
  document.Save();
  return made;
}

// In processes of their own, which leave behind what is lost on the way: some of it is other libraries'.
TEST(Memory, ThatRunsOutInAFrameEndsNothingButThatFrame) {
  for (const Recipe& recipe : Recipes()) {
    if (recipe.assemble) continue;
    const Sample sample = recipe.Make();
    const auto show = recipe.draw ? ShowAndSave<Drawing> : ShowAndSave<Document>;
    const auto showOften = [&] {
      show(sample, -1);  // reads the fonts
      const std::int64_t requests = show(sample, -1);
      // All these rounds share one process, so each also runs on whatever the rounds before left
      // behind.
      for (std::int64_t granted = 0; granted < requests; ++granted) show(sample, granted);
      // Ends the process without destructors of statics or handlers at exit, so a 0 says just that
      // the loop came to its end.
      std::_Exit(0);
    };
    EXPECT_EXIT(showOften(), testing::ExitedWithCode(0), "") << recipe.name;
  }
}

// Grants one request more in each round until a whole frame is drawn. The view is new each time,
// so that it has kept nothing from an earlier frame.
TEST(Memory, ThatStaysAwayEndsNoMoreThanTheView) {
  RSeDatabase document;
  RSeSegment* graphics = document.CreateSegment(u"Graphics");
  auto* root = RSe::New<TGxGroupNode>(graphics);
  for (int i = 0; i < 100; ++i) root->AddChild(RSe::New<TGxGroupNode>(graphics));
  std::int64_t granted = 0;
  for (bool isDrawn = false; !isDrawn; ++granted) {
    auto view = std::make_unique<View>(root);
    t_staysAway = true;
    t_requestsToGrant = granted;
    try {
      view->walk.Frame();
      isDrawn = true;
    } catch (const std::bad_alloc&) {
    }
    // The view is destroyed while requests are still refused, so its destructors have to manage
    // without memory too.
    view = nullptr;
    t_staysAway = false;
    t_requestsToGrant = -1;
  }
  // The loop steps once more after the round that succeeded. More than 10 thus means that at least
  // ten rounds, those with 0 to 9 requests granted, ended in a failure.
  EXPECT_GT(granted, 10);
}

// A see-through line waits until what is behind it is drawn, and one in a list until that is.
TEST(Memory, ThatRunsOutBeforeALineIsKeptLeavesNothingOfIt) {
  GRxDisplay display({0, 0, 32, 24});
  for (const bool isListed : {false, true}) {
    for (std::int64_t granted = 0; granted < 12; ++granted) {
      GRxSoftwareTarget target(&display);
      target.SetColor({0, 0, 0, 0.5f});
      target.EnableTransparency(true);
      const std::int32_t list = isListed ? target.BeginList() : 0;
      {
        // The points are gone before the target finishes. A line that was kept only in part and
        // still pointed to them would read freed memory there.
        const std::vector<GRxPoint3f> points(100);
        t_requestsToGrant = granted;
        try {
          target.DrawLineStrip(points);
        } catch (const std::bad_alloc&) {
        }
        t_requestsToGrant = -1;
      }
      if (isListed) target.EndList();
      target.DrawList(list);
      target.Finish();
    }
  }
}

// As a drawing view does with the picture that it keeps. Whoever holds it deletes it after a failure.
TEST(Memory, ThatRunsOutWhileAPictureIsFinishedGivesTheScreenBack) {
  GRxDisplay display({0, 0, 32, 24});
  const auto draw = [](GRxSoftwareTarget& target) {
    const GRxPoint3f triangle[] = {{-1, -1, 0}, {1, -1, 0}, {0, 1, 0}};
    target.DrawTriFan(triangle);
  };
  for (std::int64_t granted = 0; granted < 3; ++granted) {
    GRxSoftwareTarget target(&display);
    void* const saved = target.Save(GRxBuffer::Color, display.GetRect());
    // Declared after the target and so deleted before it, at the end of each round.
    const std::unique_ptr<GRxOffScreen> picture(
        target.BeginOffScreen(BBox({-1, -1, -1}, {1, 1, 1}), CRect(0, 0, 10, 10), GRxColor(1, 1, 1, 1), 1));
    draw(target);
    t_requestsToGrant = granted;
    try {
      target.EndOffScreen(nullptr);
    } catch (const std::bad_alloc&) {
    }
    t_requestsToGrant = -1;
    // The screen is 32 wide and the picture 10, so the width tells which of the two the target
    // draws on after the failure.
    ASSERT_EQ(target.Picture().width, 32) << granted;
    draw(target);
    t_staysAway = true;
    t_requestsToGrant = 0;
    // Has to work without a single request, since a window that closes cannot wait for memory.
    target.Restore(saved, 0);  // as windows do that close
    t_staysAway = false;
    t_requestsToGrant = -1;
    // This is the middle of the 32 by 24 screen, where the triangle drawn after the failure must
    // have left its mark.
    EXPECT_LT(target.GetPixel(16, 12).red, 1) << granted;
  }
}

// Bodies that stand for others get depths of their own, after which those of before come back.
TEST(Memory, ThatRunsOutInAViewOfReferencesEndsThatFrame) {
  const auto work = [](bool staysAway) {
    Document model;
    Part part(model);
    part.Add(mix::make_box(model.Partition(), {4, 3, 1}));
    part.Add(mix::make_box(model.Partition(), {2, 2, 1}, OlGeMatrix3d::translation({3, 0.5, 3})));
    const ViewedModel viewed(u"plate", model);
    Drawing drawing({12, 9});
    sheet::Projection fromAbove{.model = u"plate", .origin = {6, 4.5, 0}, .focus = {2, 1.5, 1}, .isRaster = true};
    fromAbove.from = OlGeVector3d::kZAxis, fromAbove.up = OlGeVector3d::kYAxis;
    fromAbove.referenceBodies = {viewed.Bodies()[1]};
    auto& view = drawing.Add<sheet::ModelView>(fromAbove);
    Canvas canvas(1, 1, 64, 48);
    const auto show = [&](std::int64_t granted) {
      // A scale of 1 becomes 2 and a 2 becomes 1 again, so the view has just changed whenever it
      // is drawn and has its work to do anew.
      view.Edit([](sheet::Projection& changed) { changed.scale = 3 - changed.scale; });
      SheetView window(canvas, 0, drawing);
      window.Show({{0, 0, 0}, {12, 9, 0}});
      t_staysAway = staysAway;
      t_requestsToGrant = granted;
      try {
        window.Draw();
      } catch (const std::bad_alloc&) {
      }
      t_staysAway = false;
      return -1 - std::exchange(t_requestsToGrant, -1);
    };
    show(-1);  // reads the fonts
    // Goes back from the last request in steps of eleven, as trying each one would take long. With
    // 100 requests it refuses after 99, 88 and so on down to 0.
    for (std::int64_t granted = show(-1) - 1; granted >= 0; granted -= 11) show(granted);
    std::_Exit(0);
  };
  EXPECT_EXIT(work(false), testing::ExitedWithCode(0), "");
  EXPECT_EXIT(work(true), testing::ExitedWithCode(0), "");
}

// The flag of the thread is set for this one alone, so a request from a thread that the mesh is
// shared out to is refused. That exception has to arrive here, and the same mesh has to be drawn
// afterwards.
TEST(Memory, ThatRunsOutOnAnotherThreadEndsTheFrameOfThisOne) {
  if (std::thread::hardware_concurrency() < 2) GTEST_SKIP() << "meshes are drawn on one";
  GRxDisplay display({0, 0, 32, 24});
  GRxSoftwareTarget target(&display);
  const GRxPoint3f points[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
  std::vector<std::uint32_t> triangles;
  for (int i = 0; i < 100'000; ++i) triangles.insert(triangles.end(), {0, 1, 2});
  t_isTest = s_grantsToTestOnly = true;
  EXPECT_THROW(target.DrawIndexedMesh(points, triangles), std::bad_alloc);
  s_grantsToTestOnly = false;
  target.DrawIndexedMesh(points, triangles);
}

// Each change is tried with one request more until it succeeds, and after every failure the pixels
// are compared with a copy from the start.
TEST(Memory, ThatRunsOutLeavesAPictureAsItWas) {
  HostBitmap bitmap(2, 2, 32);
  GRxImage image;
  ASSERT_TRUE(image.SetSize(4, 4));
  const GRxImage::Pixels before = *image.SharedPixels();
  const std::function<void()> changes[] = {[&] { image.GetPixels(); }, [&] { image.FillFromBitmap(&bitmap, 0); }};
  for (const auto& change : changes) {
    const auto runsOut = [&](std::int64_t granted) {
      t_requestsToGrant = granted;
      try {
        change();
      } catch (const std::bad_alloc&) {
        return true;
      }
      // A change that succeeded may have requests left over, which must not run out later.
      t_requestsToGrant = -1;
      return false;
    };
    for (std::int64_t granted = 0; runsOut(granted); ++granted) ASSERT_EQ(*image.SharedPixels(), before) << granted;
  }
}

// Colour and depth of 400 by 300 pixels at 8 bytes take 960,000 bytes in the first frame. The
// second may ask for next to nothing, which holds only if the store is used again. Freeing it and
// asking anew would show, as the bytes granted never go down.
TEST(Memory, ForWhatAWindowSavesInEachFrameIsAskedForOnce) {
  GRxDisplay window({0, 0, 400, 300});
  GRxSoftwareTarget target(&window);
  const auto bytesOfAFrame = [&] {
    const std::int64_t before = s_bytesGranted;
    target.Restore(target.Save(GRxBuffer::ColorAndDepth, window.GetRect()), GRxBuffer::ColorAndDepth);
    return s_bytesGranted - before;
  };
  EXPECT_GE(bytesOfAFrame(), 400 * 300 * 8);
  EXPECT_LT(bytesOfAFrame(), 1000);
}

// In bytes, from after the first rounds to after the last.
template <class Round>
std::int64_t GrowthOver(std::int32_t first, std::int32_t all, Round round) {
  // These rounds fill whatever is made once and kept, so that it does not count as growth.
  for (std::int32_t i = 0; i < first; ++i) round();
  const std::int64_t before = s_bytesInUse;
  for (std::int32_t i = first; i < all; ++i) round();
  return s_bytesInUse - before;
}

TEST(Memory, IsNoLargerAfterTenThousandDocumentsThanAfterAHundred) {
  Document empty;
  const Sample sample(empty);
  EXPECT_LE(GrowthOver(100, 10'000, [&] { Document{sample.bytes}; }), 0);
}

// The view is minimised.
TEST(Memory, StaysTheSameWhileComponentsComeAndGoBetweenTwoFrames) {
  RSeDatabase document;
  RSeSegment* graphics = document.CreateSegment(u"Graphics");
  auto* root = RSe::New<TGxGroupNode>(graphics);
  View view(root);
  // The one frame that is drawn. Nothing that gathers in the view for the next frame is worked off
  // after it.
  view.walk.Frame();
  const auto comeAndGo = [&] {
    auto* component = RSe::New<TGxGroupNode>(graphics);
    root->AddChild(component);
    component->Destroy(true);
  };
  EXPECT_LE(GrowthOver(100, 10'000, comeAndGo), 0);
}

// A viewer begins no transactions.
TEST(Memory, HoldsNothingOfBodiesThatCameAndWent) {
  Document document;
  Part part(document);
  View view(document.SceneRoot());
  const auto comeAndGo = [&] {
    PMxBodyNode& node = part.Add(mix::make_box(document.Partition(), {1, 1, 1}));
    view.walk.Frame();
    // Taken before the node is destroyed, since the body is reached through the node and is still
    // needed for the two steps below.
    const RSeRef<RDxBody> body = node.GetBody();
    node.Destroy(true);
    mix::delete_entity(body->GetBody());
    delete body.GetTarget();
  };
  // Over the 900 rounds that are measured this is about 22 bytes a round, far less than a body
  // takes.
  EXPECT_LT(GrowthOver(100, 1'000, comeAndGo), 20'000);
}

TEST(Memory, StaysTheSameWhileDocumentsAreMadeAndShown) {
  for (const Recipe& recipe : Recipes())
    EXPECT_LE(GrowthOver(3, 6, [&] { Try(recipe.Make().bytes); }), 0) << recipe.name;
}

}  // namespace
