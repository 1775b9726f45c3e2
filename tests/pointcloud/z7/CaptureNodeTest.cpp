/*
 * Checks a point cloud node from outside: what it answers, which points reach the screen, and how
 * its engine object lives through undo, redo and a reading thread. Most tests change the cloud or
 * the view, draw until the picture settles, and compare the drawn points with numbers counted from
 * the source list. Counts such as the node's last rendered one belong to the last frame, so a draw
 * has to come before they are read. A single frame of a window may show just part of the points,
 * as the rest arrive from the thread and ask for another frame.
 */
#include "app/model/Part.h"
#include "app/view/Canvas.h"
#include "host/platform/System.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "pointcloud/z7/KWxVisiblePointVisitors.h"
#include "tests/pointcloud/CloudFixture.h"
#include "tests/support/SlowDisk.h"

#include <ranges>
#include <thread>

namespace {

using Node = KWxPointCloudZ7Node;
using namespace std::chrono_literals;

// The members are built in the order of their declaration: the project needs slotless, node refers
// into cloud, and view looks at the document that cloud has filled. Points whose region number is
// 64 belong to slotless.
struct CaptureNode : CloudTest {
  const UTxGUID slotless = UTxGUID::FromName(u"slotless");
  PointCloud cloud{document, WriteProject(source, {{LVIdOf(slotless), u"", 0, 0, 0, true, true, 64}})};
  Node& node = *cloud.CaptureNode();
  CloudView view{document, c_scatter};

  // Asks the node for its engine on every call, so no pointer outlives an engine that was freed in
  // between.
  KWxPointCloudAttributes& Attributes() { return *node.GetPointCloudZ7Engine()->Attributes(); }
};

TEST_F(CaptureNode, TellsOfItsScansAndRegions) {
  UTxGUID guid;
  WString text;
  OlGePoint3d origin;
  GRxColor color;
  EXPECT_EQ(std::pair(node.getScanCount(), node.GetRegionCount()), std::pair(2, 2));
  EXPECT_TRUE(node.GetScanInfo(1, guid, text) && guid == c_right && text == u"Right");
  EXPECT_TRUE(node.GetRegionInfo(0, guid, text) && guid == c_low && text == u"Low");
  EXPECT_TRUE(node.GetScanFullFileName(c_left, text) && text == folder + u"left.pts");
  EXPECT_TRUE(node.GetScanOrigin(c_left, origin) && origin == OlGePoint3d(1, 2, 3));
  EXPECT_TRUE(node.GetRegionColor(c_low, color) && color == GRxColor(1, 0, 0, 1));
  EXPECT_TRUE(node.GetRegionColor({}, color) && color.blue == 1);
  // Four ways to miss: index 2 is one past the last of two scans, -1 lies below the first region,
  // c_low names a region and no scan, and slotless has no colour to give.
  EXPECT_FALSE(node.GetScanInfo(2, guid, text) || node.GetRegionInfo(-1, guid, text) ||
               node.GetScanOrigin(c_low, origin) || node.GetRegionColor(slotless, color));
  // The id belongs to a region, yet hiding it returns true and showing it again returns false. The
  // result therefore does not tell whether such a scan exists.
  EXPECT_TRUE(node.SetScanVisibleRenderStatus(c_low, false));
  EXPECT_FALSE(node.SetScanVisibleRenderStatus(c_low, true));

  // Numbers beyond the tables give a plain default rather than a read past their end. A box has
  // corners 0 to 7, so corner 8 is the first that is not there.
  EXPECT_FALSE(Attributes().IsRegionSlotVisible(64));
  EXPECT_EQ(Attributes().GetRegionSlotColor(255), GRxColorBGRA32());
  EXPECT_EQ(Attributes().GetRegionSlotName(200), u"");
  EXPECT_EQ(Attributes().GetClipCorner(8), OlGeVector3d());

  // The text takes 38 characters, braces and separators included, and the closing null makes it
  // 39; a buffer of 38 is refused. Character 0 is the brace and 1 to 8 are digits, so 9 is the
  // first separator, an underscore here. The && keeps the buffer from being read if nothing was
  // written.
  char16_t buffer[39];
  EXPECT_FALSE(Node::UTxGuid2Z7Guid(c_low, buffer, 38));
  EXPECT_TRUE(Node::UTxGuid2Z7Guid(c_low, buffer, 39) && buffer[9] == u'_');
  EXPECT_TRUE(Node::Z7Guid2UTxGuid(buffer, guid) && guid == c_low);
}

TEST_F(CaptureNode, HiddenScansAndRegionsAreNeitherDrawnNorBoundedAlsoAfterLoading) {
  cloud.ShowScan(c_left, false);
  cloud.ShowRegion(c_low, false);
  // Saved after the hiding, so the loaded copy proves that both choices are stored.
  Document loaded(document.Save());
  for (Document* shown : {&document, &loaded}) {
    const PointCloud own = PointCloud::AllIn(*shown).front();
    EXPECT_EQ(NumbersOf(CloudView(*shown, c_scatter).Settled(own)),
              NumbersOf(source, [](auto& point) { return point.x >= 5 && point.region == 0; }));
    // The left scan lies below x = 5 and the low region below z = 1. With both hidden the box has
    // to shrink to about (5, 0, 1), so it follows what is visible and not what the files hold.
    EXPECT_LT(own.Node().BBoxOfPointCloud().min.distanceTo({5, 0, 1}), 0.1);
    // Both start as true, so a call that leaves them unwritten fails the test.
    bool scanShows = true, regionShows = true;
    EXPECT_TRUE(own.CaptureNode()->IsScanVisible(c_left, scanShows) && !scanShows);
    EXPECT_TRUE(own.CaptureNode()->IsRegionVisible(c_low, regionShows) && !regionShows);
  }
  // The default id stands for the points of region 0, the last that still show. With nothing left
  // the node falls back to a box that ends at (1, 1, 1), while the walk through the scene gets an
  // empty one and so does not make room for it.
  cloud.ShowRegion({}, false);
  EXPECT_TRUE(view.Settled(cloud).empty());
  EXPECT_EQ(node.BBoxOfPointCloud().max, OlGePoint3d(1, 1, 1));
  EXPECT_TRUE(view.walk.Bounds().IsEmpty());
}

TEST_F(CaptureNode, RegionsWithoutAColourOfTheirOwnAreHiddenAtOnceToo) {
  std::vector<CellPoint> points = source;
  for (CellPoint& point : points)
    if (point.z > 2) point.region = 64;
  // A document of its own keeps the fixture's cloud out of the counts.
  Document other;
  PointCloud own(other, WriteProject(points, {{LVIdOf(slotless), u"", 0, 0, 0, true, true, 64}}));
  CloudView shown(other, c_scatter);
  EXPECT_EQ(shown.Settled(own).size(), points.size());
  own.ShowRegion(slotless, false);
  // Highlighting brings hidden regions back into the picture, as the next test shows. It is
  // refused for this region, whose points therefore have to stay away in the frame below.
  EXPECT_FALSE(own.CaptureNode()->SetRegionHighlightRenderStatus(slotless)) << "which shows hidden ones";
  EXPECT_EQ(NumbersOf(shown.Settled(own)), NumbersOf(points, [](auto& point) { return point.region != 64; }));
  EXPECT_FALSE(own.CaptureNode()->SetRegionVisibleRenderStatus(c_left, false)) << "no region";
}

TEST_F(CaptureNode, RenderStatusShowsAtOnceAndGivesWayToTheUsersChoice) {
  const std::size_t low = std::ranges::count(source, 1u, &CellPoint::region);
  const std::size_t right = std::ranges::count_if(source, [](auto& point) { return point.x >= 5; });
  // The user's choice hides the region, the render status lays a highlight over it, and the
  // highlight wins: all points are drawn, those of the region in its own opaque red.
  node.SetRegionVisible(c_low, false);
  node.SetRegionHighlightRenderStatus(c_low);
  EXPECT_EQ(view.Settled(cloud).size(), source.size());
  EXPECT_EQ(view.Count(0xFFFF0000), low);

  node.SetScanHighlightRenderStatus(c_right, true);
  view.Settled(cloud);
  EXPECT_EQ(view.Count(c_selected), right);
  node.SetScanVisibleRenderStatus(c_right, false);
  EXPECT_EQ(view.Settled(cloud).size(), source.size() - right);

  // Drops the render statuses. The right scan returns without its highlight, and the low region is
  // hidden again because the user's choice was kept underneath.
  node.UpdateDataTimeStamp();
  EXPECT_EQ(view.Settled(cloud).size(), source.size() - low);
  EXPECT_EQ(view.Count(c_selected), 0u);
}

TEST_F(CaptureNode, FewerPointsAreDrawnLarger) {
  CloudView small(document, c_scatter, 20);
  // From 3000 points, reduction 10 keeps all, 8 keeps half, which is 1500, and ~0u keeps 3000 / 32
  // = 93, rounded down. At 99 the budget of 1000 is the limit. While the view moves, a quarter
  // remains: 750.
  const struct {
    std::uint32_t reduction, budget;
    bool isMoving;
    double count;
  } cases[] = {{10, 10'000, false, 3000},
               {99, 1000, false, 1000},
               {8, 10'000, false, 1500},
               {~0u, 10'000, false, 93},
               {10, 10'000, true, 750}};
  for (const auto& [reduction, budget, isMoving, count] : cases) {
    node.SetLODReduction(reduction);
    node.SetMaxLoadedPoints(budget);
    small.context.SetIsAnimating(isMoving);
    EXPECT_EQ(small.Settled(cloud).size(), count);
    EXPECT_EQ(node.GetLastRenderedPointCount(), count);
    EXPECT_NEAR(node.Density(), count / 3000, 1e-6);
    // Fewer points need bigger dots to cover the same surface: size 1 at the full count, at least
    // 3 below 100 points. The sizes in between are left open.
    if (count == 3000) {
      EXPECT_EQ(small.largestSize, 1);
    } else if (count < 100) {
      EXPECT_GE(small.largestSize, 3);
    }
  }
}

// The share of pixels that show the paper, within a floor that is seen from above, or its right half.
double OpenShare(Document& document, const PointCloud& floor, bool isHalf = false) {
  Canvas canvas(1, 1, 200, 150);
  CanvasView above(canvas, 0, document.SceneRoot());
  DrawSettled(above.From({0, 0, 1}, c_scatter, {0, 1, 0}), floor);
  // The corner pixel must lie outside the floor, since its colour is what counts as paper.
  const GRxColor paper = canvas.Target().GetPixel(0, 0);
  // The window keeps clear of the floor's edges. It has 160 x 80 = 12,800 pixels, or 80 x 80 =
  // 6400 for the right half, so a limit of 1 / 400 lets fewer than 32 or 16 of them stay open.
  const int left = isHalf ? 100 : 20;
  int open = 0;
  for (int x = left; x < 180; ++x)
    for (int y = 30; y < 110; ++y) open += canvas.Target().GetPixel(x, y) == paper;
  return open / ((180.0 - left) * 80);
}

std::vector<CellPoint> FloorPoints(std::uint32_t count) {
  std::vector<CellPoint> floor = ScatteredPoints(count);
  // In one plane no deeper point can show through a gap, so seen from above a gap shows the paper.
  for (CellPoint& point : floor) point.z = 0;
  return floor;
}

TEST_F(CaptureNode, ThinnedPointsCloseTheirSurface) {
  Document own;
  const PointCloud thinned(own, Write(u"floor.pts", FloorPoints(48'000)));
  thinned.CaptureNode()->SetLODReduction(8);  // to a little more than one for each pixel
  EXPECT_LT(OpenShare(own, thinned), 1.0 / 400);
  // Reduction 8 halves the 48,000 points. The count is that of the frames which OpenShare has just
  // drawn.
  EXPECT_EQ(thinned.CaptureNode()->GetLastRenderedPointCount(), 24'000);
}

TEST_F(CaptureNode, ManyScansOfOnePlaceAreThinnedAndCloseTheirSurfaceToo) {
  Write(u"floor.pts", FloorPoints(100'000));
  LVProjectFile project;
  // Eight scans of the same file make 800,000 points in one place. No budget is set here, so the
  // limit of 300,000 below has to come from the node itself.
  for (const char16_t* id : {u"{A}", u"{B}", u"{C}", u"{D}", u"{E}", u"{F}", u"{G}", u"{H}"})
    project.scans.push_back({id, u"", u"floor.pts"});
  ASSERT_TRUE(project.Save(folder + u"floors.lvp"));
  Document own;
  const PointCloud floors(own, folder + u"floors.lvp");
  EXPECT_LT(OpenShare(own, floors), 1.0 / 400);
  EXPECT_LE(floors.CaptureNode()->GetLastRenderedPointCount(), 300'000);
}

TEST_F(CaptureNode, WhatOneScanShowsIsAsClosedWhereManyOthersLieBesideIt) {
  std::vector<CellPoint> left = FloorPoints(10'000);
  // The 300 scans reach to x = 5 and no farther; beyond it the one scan lies alone. A budget
  // shared out without regard to what covers the screen would starve that half, which is the half
  // OpenShare looks at.
  std::erase_if(left, [](auto& point) { return point.x > 5; });
  Write(u"many.pts", left), Write(u"one.pts", FloorPoints(30'000));
  LVProjectFile project{{{u"{one}", u"", u"one.pts"}}, {}};
  for (int i = 0; i < 300; ++i) project.scans.push_back({Format(u"{%d}", i), u"", u"many.pts"});
  ASSERT_TRUE(project.Save(folder + u"floors.lvp"));
  Document own;
  const PointCloud floors(own, folder + u"floors.lvp");
  EXPECT_LT(OpenShare(own, floors, true), 1.0 / 400);
  EXPECT_LE(floors.CaptureNode()->GetLastRenderedPointCount(), 300'000);
}

// Each cell reaches from the floor to the roof.
TEST_F(CaptureNode, AThinSliceShowsAllItsPointsThoughEachCellHasFewOfThem) {
  std::vector<CellPoint> points = ScatteredPoints(400'000);
  for (CellPoint& point : points) point.x *= 4, point.y *= 4;
  Document own;
  PointCloud site(own, Write(u"site.pts", points));
  // The slice is 0.05 thick in a cloud about 3 high, so roughly one point in sixty is left, and a
  // cell that is judged by its full count would get far too small a share of them.
  site.Crop(Block({-1, -1, 1}, {41, 25, 1.05}), PointCloud::Inside);
  const auto inSlice = std::ranges::count_if(points, [](auto& point) { return point.z > 1 && point.z < 1.05; });
  CloudView window(own, {{0, 0, 0}, {40, 24, 3}}), printer(own, {{0, 0, 0}, {40, 24, 3}});
  printer.display->SetWindow(nullptr);
  // The device without a window goes first, while no frame of the other view has loaded anything,
  // so its single frame has to wait for the points itself.
  EXPECT_EQ(printer.Frame().size(), inSlice);
  EXPECT_EQ(window.Settled(site).size(), inSlice);
}

TEST_F(CaptureNode, NearCellsGetMoreOfTheBudgetAndThoseOutOfViewNone) {
  node.SetMaxLoadedPoints(1000);
  const auto nearPoints = [&] { return std::ranges::count_if(view.Settled(cloud), [](auto& p) { return p.x >= 5; }); };
  GRxWorldCamera& camera = view.context.GetCamera();
  camera.SetProjectionType(GRxCamera::Perspective);
  // Looks along -x from x = 13. The depth limits reach from x = 12 to -7, so the whole cloud is in
  // view and the half from x = 5 on is the near one: it gets more than 700 of the 1000 points.
  camera.SetPositionTargetUpVector({13, 3, 1.5}, {5, 3, 1.5}, {0, 0, 1});
  camera.SetDepthLimits(-1, -20);
  EXPECT_GT(nearPoints(), 700);
  // Holds the points that the last call of nearPoints has drawn.
  EXPECT_EQ(view.dots.size(), 1000u);
  // Now a narrow view straight down at x = 8. The cells on the far side of x = 5 fall outside it,
  // and the whole budget goes to those that are seen.
  camera.SetPositionTargetUpVector({8, 3, 9}, {8, 3, 0}, {0, 1, 0});
  camera.SetFieldOfView(-1, 1, -1, 1);
  EXPECT_EQ(nearPoints(), 1000);
}

TEST_F(CaptureNode, NavigationLevelFollowsTheLastFramesTime) {
  view.context.SetIsAnimating(true);
  // Eight frames a second leave 125 ms for each: 150 ms is a little over and gives level 5, 80 ms
  // is under and gives 3. The level's number does not rise or fall steadily with the time. Rate 0
  // gives 5 even after a frame of 1000 ms.
  for (const auto& [rate, milliseconds, level] :
       {std::tuple(0, 1000, 5u), {8, 1000, 2u}, {8, 400, 1u}, {8, 150, 5u}, {8, 80, 3u}, {8, 40, 4u}, {8, 0, 4u}}) {
    preferences.SetMinFrameRate(rate);
    view.context.SetLastDrawTime(milliseconds);
    view.Frame();
    EXPECT_EQ(Attributes().GetNavigationLevel(), level) << milliseconds;
  }

  Canvas canvas(1);
  CanvasView orbiting(canvas, 0, document.SceneRoot());
  orbiting.From({1, -2, 1}).Orbit(0.1);
  // An orbit counts as moving and may draw half of the points at most; once the view rests, the
  // full count has to return.
  EXPECT_LE(node.GetLastRenderedPointCount(), source.size() / 2);
  DrawSettled(orbiting, cloud);
  EXPECT_EQ(node.GetLastRenderedPointCount(), source.size());
}

TEST_F(CaptureNode, ADeviceWithoutAWindowGetsAllPointsInItsFirstFrame) {
  // Without a window nobody can be asked to draw again, so what the first frame leaves out would
  // never appear.
  view.display->SetWindow(nullptr);
  EXPECT_EQ(view.Frame().size(), source.size());
}

TEST_F(CaptureNode, ASectionLeavesItWhole) {
  Canvas canvas(1, 1, 100, 100);
  CanvasView above(canvas, 0, document.SceneRoot());
  const auto shownColumns = [&] {
    DrawSettled(above.From({0, 0, 1}, c_scatter, {0, 1, 0}), cloud);
    return std::ranges::count_if(std::views::iota(0, 100),
                                 [&](int x) { return canvas.Target().GetPixel(x, 45).red < 1; });
  };
  node.SetSelType(Base::ePCFilterWhole, false);
  // Measured before the section exists. It must exceed 70 columns, or two empty pictures would
  // pass as equal; a cut at x = 5 would take away about half of them.
  const auto whole = shownColumns();
  const auto section = PushAttr<TGxSceneSliceCapAttr>(*document.SceneRoot().GetTarget());
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  section->SetPlane(0, OlGePlane({5, 0, 0}, OlGeVector3d::kXAxis));
  document.SceneRoot()->Invalidate(true, TGxSceneNode::Appearance);
  EXPECT_GT(whole, 70);
  EXPECT_EQ(shownColumns(), whole);
}

TEST_F(CaptureNode, StyleOfEachPass) {
  using Style = GRxPointCloudStyle;
  node.SetSelType(Base::ePCFilterWhole, false);
  view.Frame();
  EXPECT_EQ(std::pair(Attributes().GetStyle().GetMode(), Attributes().GetStyle().GetFlags()), std::pair(1, 144u));
  cloud.Preview({}, PointCloud::Inside);
  view.Frame();
  // Compared as a whole, so a flag left over from the pass before fails as well.
  EXPECT_EQ(Attributes().GetStyle().GetFlags(), Style::Always | Style::ProjectFile | Style::CropPreview);
  // A default box stands for the node's own, whose largest corner is number 6.
  node.SetCropBox({}, true);
  EXPECT_EQ(Attributes().GetClipCorner(6), node.BBoxOfPointCloud().max.asVector());
}

TEST_F(CaptureNode, ItsFilterAnswersFromTheCropsOfTheMoment) {
  // Made before any crop and never renewed, so each answer has to be fetched from the node when it
  // is asked for.
  KWxPointCloudSpatialFilter filter(&node);
  const double low[] = {1, 1, 1}, high[] = {2, 2, 2};
  EXPECT_EQ(filter.checkVoxel(low, high), ALVSpatialFilter::Kept);
  // The block ends at x = 1.5 and cuts the voxel from 1 to 2 in two: partial. Its corner (1, 1, 1)
  // lies inside and is kept. The second crop takes away everything up to 3, and with it the whole
  // voxel.
  cloud.Crop(Block({0, 0, 0}, {1.5, 3, 3}), PointCloud::Inside);
  EXPECT_EQ(node.checkVoxel(low, high), ePCFilterPartial);
  EXPECT_EQ(filter.checkPoint(low), ALVSpatialFilter::Kept);
  cloud.Crop(Block({0, 0, 0}, {3, 3, 3}), PointCloud::Outside);
  EXPECT_EQ(node.checkVoxel(low, high), ePCFilterRemoveAll);
  EXPECT_EQ(LVFilterPtr(filter.clone())->checkPoint(low), ALVSpatialFilter::NotKept);
  // The filter may outlive its node; it then keeps every point instead of asking an object that is
  // gone.
  node.Destroy(true);
  EXPECT_EQ(filter.checkPoint(low), ALVSpatialFilter::Kept);
}

TEST_F(CaptureNode, UndoAndRedoTakeItsEngineObjectAwayAndBringItBack) {
  RSeTxnMgr::Begin();
  // The first call makes the engine, here inside a transaction, which is why undo can take it
  // away. The raw pointer is used after the undo too: the object is detached then, but kept for
  // redo.
  TesPointCloudZ7Engine* engine = node.GetPointCloudZ7Engine();
  RSeTxnMgr::Commit();
  const auto isAttached = [&] { return engine->Node().HasTarget() && engine->Observer()->Node().HasTarget(); };
  RSeTxnMgr::Undo();
  EXPECT_FALSE(isAttached());
  RSeTxnMgr::Redo();
  EXPECT_TRUE(isAttached() && node.GetPointCloudZ7Engine() == engine);

  RSeTxnMgr::Begin();
  node.FreePointCloudZ7EngineInBulletin();
  EXPECT_FALSE(isAttached());
  // Asking again after the freeing makes a second engine. Abort has to drop that one and put the
  // first back.
  EXPECT_NE(node.GetPointCloudZ7Engine(), engine);
  RSeTxnMgr::Abort();
  EXPECT_TRUE(isAttached() && node.GetPointCloudZ7Engine() == engine);

  node.FreePointCloudZ7Engine();  // under the bulletin that made it
  EXPECT_TRUE(RSeTxnMgr::Undo() && RSeTxnMgr::Redo());
  EXPECT_EQ(view.Settled(cloud).size(), source.size());
}

TEST_F(CaptureNode, ATransientOneKeepsItsEngineObjectOutOfTransactions) {
  Node transient({}, scan);
  RSeTxnMgr::Begin();
  TesPointCloudZ7Engine* engine = transient.GetPointCloudZ7Engine();
  // Had its making or freeing been recorded, Abort would take the engine away or swap it. It stays
  // attached and the same.
  transient.FreePointCloudZ7EngineInBulletin();
  RSeTxnMgr::Abort();
  EXPECT_TRUE(engine->Node().HasTarget() && transient.GetPointCloudZ7Engine() == engine);
}

TEST(VisiblePointVisitor, PlacesRecordsOfBothKinds) {
  struct : KWxVisiblePointVisitorBase {
    void VisitPoint(const OlGePoint3d& point) override { points.push_back(point); }
    std::vector<OlGePoint3d> points;
  } visitor;
  // Both kinds go into VisitPoints as bare records, so the kind given to BeginScan decides how
  // they are read.
  const LVPointLidar lidar[] = {{{1, 0, 0}}, {{2, 0, 0}}};
  const LVPointTerrestrial terrestrial[] = {{3, 0, 0}, {4, 0, 0}};
  visitor.BeginNode({{0, 1, 0}});
  visitor.BeginScan({.transform = {OlGeMatrix3d::scaling(10)}, .pointKind = LVScanProperties::Lidar});
  visitor.VisitPoints(lidar, 2);
  visitor.BeginScan({.transform = {}, .pointKind = LVScanProperties::Terrestrial});
  visitor.VisitPoints(terrestrial, 2);
  visitor.ResetScan();
  visitor.VisitPoints(lidar, 2);
  // The node's offset comes first and the scan's matrix second: (1, 0, 0) becomes (1, 1, 0) and
  // then (10, 10, 0). The other order would give (10, 1, 0). After ResetScan records are passed
  // over, so the last call adds nothing.
  EXPECT_EQ(visitor.points, (std::vector<OlGePoint3d>{{10, 10, 0}, {20, 10, 0}, {3, 1, 0}, {4, 1, 0}}));
}

struct CloudOnSeveralThreads : CloudTest {
  const std::vector<CellPoint> many = ScatteredPoints(40'000);
  const WString project = WriteProject(many);
};

TEST_F(CloudOnSeveralThreads, FramesDrawnOnlyWhenTheThreadAsksReachTheFullPicture) {
  struct : Node::Extra {
    void InvalidateView(HWND window, bool, bool) override {
      asker = std::this_thread::get_id();
      Redraws::Get().Request(window);
    }
    // Written by the reading thread and read by the test, hence atomic.
    std::atomic<std::thread::id> asker;
  } hook;
  // Declared after the hook and so destroyed before it, while the hook can still be called.
  Node node({}, project);
  document.SceneRoot()->AddChild(&node);
  CloudView view(document, c_scatter);
  EXPECT_LT(view.Frame().size(), many.size() / 10);
  // Draws just when a request has come. A lost request ends the test after 20 seconds instead of
  // leaving it hanging.
  while (view.dots.size() < many.size()) {
    ASSERT_TRUE(Redraws::Get().Take(view.display->GetWindow(), 20s));
    view.Frame();
  }
  EXPECT_EQ(NumbersOf(view.dots), NumbersOf(many));
  EXPECT_NE(hook.asker.load(), std::this_thread::get_id());
}

// What is stored needs the exact one.
TEST_F(CloudOnSeveralThreads, AWindowOpensWithAWiderBoxThanASlowDiskTellsInTheEnd) {
  PointCloud(document, project).Crop(Block({2, 1, 1}, {8, 5, 2}), PointCloud::Inside);
  Document opened(document.Save());
  const PointCloud cloud = PointCloud::AllIn(opened).at(0);
  CloudView view(opened, c_scatter);
  {
    // While reading takes this long, the window gets the uncropped box, up to x = 10. Asking the
    // node without a context waits for the exact one, up to 8, and the walk learns of it with the
    // next drawing.
    const SlowDisk disk(210ms);
    EXPECT_NEAR(view.walk.Bounds().max.x, 10, 0.1);
  }
  EXPECT_NEAR(cloud.Node().BoundingBox(nullptr).max.x, 8, 0.1);
  EXPECT_NEAR(view.walk.Bounds().max.x, 10, 0.1) << "nobody has looked";
  view.Settled(cloud);
  EXPECT_NEAR(view.walk.Bounds().max.x, 8, 0.1);
}

TEST_F(CloudOnSeveralThreads, EachWindowSharpensToTheEndWhateverIsDrawnBesideIt) {
  for (const bool isBesideAWindow : {true, false}) {
    Document own;
    const PointCloud cloud(own, project);
    CloudView window(own, c_scatter), other(own, c_scatter);
    if (!isBesideAWindow) other.display->SetWindow(nullptr);
    window.Frame();
    other.Frame();
    // Each pass reads and clears the flag, and a window that asked for a frame sets it again. The
    // loop ends with the first pass in which neither asked.
    for (bool isAsked = true; std::exchange(isAsked, false);) {
      cloud.CaptureNode()->GetPointCloudZ7Engine()->Query()->WaitUntilRead();
      for (CloudView* each : {&window, &other})
        if (Redraws::Get().Take(each->display->GetWindow())) each->Frame(), isAsked = true;
    }
    EXPECT_EQ(window.dots.size(), many.size());
    EXPECT_EQ(other.dots.size(), many.size());
  }
}

TEST_F(CloudOnSeveralThreads, InstancesShareOneCacheAndEachGetsItsOwnBudget) {
  const PointCloud cloud(document, project);
  cloud.CaptureNode()->SetMaxLoadedPoints(5000);
  const OlGeMatrix3d beside = OlGeMatrix3d::translation({12, 0, 0});
  document.SceneRoot()->AddChild(RSe::New<TGxInstanceNode>(document.Graphics(), beside, &Part(document).Node()));
  CloudView view(document, {{0, 0, 0}, {22, 6, 3}});
  EXPECT_EQ(view.Settled(cloud).size(), 10'000u);
  // Two places draw 5000 points each from the same cells. With a cache for each the count would
  // come near 10,000; the margin over 5000 is for cells that are loaded beyond the budget.
  EXPECT_LT(cloud.CaptureNode()->GetPointCloudZ7Engine()->Query()->GetLoadedPoints(), 6100u);
}

TEST_F(CloudOnSeveralThreads, AsksOnceASecondWhileMuchIsPending) {
  // Stands in for the thread: its first batch, which leaves cells pending, is noticed many times.
  struct Clock : ILVQueryObserver, Node::Extra {
    void OnQueryUpdated() override {
      // Waits for a batch that leaves more than one cell pending, and plays the 13 ticks from 0 to
      // 2400 ms once: as soon as a request is noted, later batches are ignored.
      if (query->GetPendingCount() <= 1 || !requests.empty()) return;
      for (std::uint32_t elapsed = 0; elapsed < 2500; elapsed += 200) {
        HostState::Get().tickCount = start + elapsed;
        observer->OnQueryUpdated();
      }
    }
    void InvalidateView(HWND, bool, bool) override { requests.push_back(GetTickCount() - start); }
    const std::uint32_t start = ~0u - 500;  // the count wraps
    ALVQuery* query;
    KWxPointCloudQueryThreadObserer* observer;
    Numbers requests;
  } clock;
  HostState::Get().tickCount = clock.start;
  Node node({}, project);
  // Both pointers must be set before the clock becomes the query's observer, since the thread may
  // call it from then on.
  clock.query = node.GetPointCloudZ7Engine()->Query();
  clock.observer = node.GetPointCloudZ7Engine()->Observer();
  clock.observer->OnQueryUpdated();  // no window yet
  clock.observer->SetWindow(AddWindow({}));
  clock.query->SetQueryObserver(&clock);
  std::vector<ALVQuery::Share> shares = clock.query->CellsIn(clock.query->Sieve());
  for (ALVQuery::Share& share : shares) share.wanted = share.cell->count;
  clock.query->Draw({}, shares, many.size(), LVCellCache::Patience::None);
  clock.query->WaitUntilRead();
  clock.observer->OnQueryUpdated();  // nothing is pending
  // While cells are pending, a request goes out at 1000 and at 2000 ms. The clock then stands at
  // 2400, and the call with nothing pending asks at once, 400 ms after the last. The count wraps
  // about 500 ms after the start, which unsigned differences survive.
  EXPECT_EQ(clock.requests, (Numbers{1000, 2000, 2400}));
  HostState::Get().tickCount.reset();
}

TEST_F(CloudOnSeveralThreads, IsCroppedUndoneAndDeletedWhileItsThreadReads) {
  CloudView view(document, c_scatter);
  // The three bits of the round switch a frame after the crop, the freeing of the engine and the
  // redo, so eight rounds cover every combination. Round 7 has all three, and the redone crop must
  // leave the points beyond x = 2.
  for (int round = 0; round < 8; ++round) {
    RSeTxnMgr::Begin();
    PointCloud cloud(document, project);
    view.Frame();
    cloud.Crop(Block({-1, -1, -1}, {2, 7, 4}), PointCloud::Outside);
    if (round & 1) view.Frame();
    if (round & 2) cloud.CaptureNode()->FreePointCloudZ7EngineInBulletin();
    RSeTxnMgr::Commit();
    RSeTxnMgr::Undo();
    view.Frame();
    if (round & 4) RSeTxnMgr::Redo();
    if (round == 7) {
      EXPECT_EQ(NumbersOf(view.Settled(cloud)), NumbersOf(many, [](auto& point) { return point.x > 2; }));
    }
    cloud.Node().Destroy(true);
    EXPECT_TRUE(view.Frame().empty());
  }
}

}  // namespace
