/*
 * Checks what a pick on a point cloud finds, in both engines and projections, and how planes are
 * fitted to scanned walls. The fixture's Pick draws a view of its own and aims at a place given in
 * the cloud's coordinates, whereas IsPointPicked relies on a frame that the caller has drawn. The
 * later tests leave the view out: they set the answers of the segmentation, or the planes
 * detected, and ask the extraction helpers directly.
 */
#include "app/model/Part.h"
#include "app/pointcloud/PointCloudPick.h"
#include "app/view/Canvas.h"
#include "pointcloud/z7/PlaneExtractHelperZ7.h"
#include "tests/pointcloud/CloudFixture.h"

#include <cmath>
#include <numbers>

namespace {

constexpr std::int32_t c_projections[] = {GRxCamera::Parallel, GRxCamera::Perspective};
// Applied from the right: scaling by 100, then mirroring, then rotation. World lengths are thus
// 100 times those of the cloud, and left and right are exchanged.
const OlGeMatrix3d c_place =
    OlGeMatrix3d::rotation(0.3, {1, 2, 9}) * OlGeMatrix3d::mirroring({{}, {1, -1, 0}}) * OlGeMatrix3d::scaling(100);

// The faces of a room's corner, each 3 by 3, with points up to 5 mm off. The first has the normal z.
std::vector<CellPoint> NoisyCorner() {
  std::vector<CellPoint> points = ScatteredPoints(18'000);
  for (CellPoint& p : points) {
    // Stretches x up to 10 and y up to 6 to 3 each, and shrinks z to a small offset: z = 3 gives
    // 1.5 / 300 = 0.005. The color then shares the points out among the three faces.
    const float u = p.x * 0.3f, v = p.y * 0.5f, noise = (p.z - 1.5f) / 300;
    p = p.color % 3 == 0 ? CellPoint{u, v, noise} : p.color % 3 == 1 ? CellPoint{noise, u, v} : CellPoint{u, noise, v};
  }
  return points;
}

// Picks in a panel that does not begin at the device's first pixel.
struct CloudPicks : CloudTest {
  Canvas canvas{2, 2, 200, 160};

  auto Pick(Document& shown, std::int32_t projection, const OlGePoint3d& local, std::uint32_t wanted) {
    CanvasView view(canvas, 3, shown.SceneRoot());
    view.Context().GetCamera().SetProjectionType(projection);
    view.From(c_place * OlGeVector3d(1, 1.2, 0.9), BBox({0, 0, 0}, {3, 3, 3}).TransformedBy(c_place)).Draw();
    return PickCloudAt(view, PlaceOf(view.Context().GetCamera(), c_place * local), wanted);
  }
  static bool IsPointPicked(CloudView& view, const OlGePoint3d& point) {
    PointCloudPick pick(&view.context, Base::ePCFilterPoint);
    AimAt(pick, PlaceOf(view.context.GetCamera(), point), 4);
    view.walk.Select(&pick);
    return !pick.Hits().empty();
  }
};

TEST_F(CloudPicks, APointOrTheWholeCloudButNothingBesideIt) {
  const WString path = Write(u"few.pts", {{1, 2, 0.5}, {2.5, 0.5, 0.5}, {0.5, 0.5, 2.5}}, {4e6, 0, 0});
  for (const auto engine : c_engines)
    for (const std::int32_t projection : c_projections) {
      Document own;
      PointCloud cloud(own, path, engine);
      cloud.Node().SetTransform(c_place);
      // Aimed 0.02 beside the point, yet the hit must be the point itself and not the place aimed
      // at.
      const auto point = Pick(own, projection, {1.02, 2, 0.5}, Base::ePCFilterPoint);
      ASSERT_EQ(point.size(), 1u);
      EXPECT_EQ(point[0]->GetPoint(), c_place * OlGePoint3d(1, 2, 0.5));
      // The hit is in world coordinates, while the node keeps the point in those of the cloud.
      EXPECT_EQ(cloud.Node().SelectedPt(), OlGePoint3d(1, 2, 0.5));

      // If both kinds are wanted, the whole cloud is the single answer.
      const auto whole = Pick(own, projection, {1, 2, 0.5}, Base::ePCFilterPoint | Base::ePCFilterWhole);
      EXPECT_TRUE(whole.size() == 1 && whole[0]->kind == Base::ePCFilterWhole);
      EXPECT_TRUE(Pick(own, projection, {1.5, 1.5, 1.2}, Base::ePCFilterPoint | Base::ePCFilterWhole).empty());
      EXPECT_TRUE(Pick(own, projection, {1, 2, 0.5}, Base::ePCFilterPlane).empty());
      // The block encloses just the point at (1, 2, 0.5), so after the crop neither kind may find
      // anything there.
      cloud.Crop(c_place * Block({0.9, 1.9, 0}, {1.1, 2.1, 1}), PointCloud::Outside);
      for (const auto kind : {Base::ePCFilterPoint, Base::ePCFilterWhole})
        EXPECT_TRUE(Pick(own, projection, {1, 2, 0.5}, kind).empty());
    }
}

TEST_F(CloudPicks, APointFarFromTheOriginOfItsSurveyIsPickedHoweverNearTheView) {
  const OlGePoint3d point(7, 2, 0.5);
  // A float near 5.4e6 moves in steps of 0.5, while the smaller view below is 0.003 wide, so a
  // pick in rounded survey coordinates would miss. The two distant points make the cloud large
  // compared with either view.
  const WString path = Write(u"few.pts", {{7, 2, 0.5}, {60, 60, 30}, {-60, -60, -30}}, {5e5, 5.4e6, 300});
  for (const auto engine : c_engines) {
    Document own;
    const PointCloud cloud(own, path, engine);
    for (const double size : {1.0, 0.003}) {
      const OlGeVector3d half = OlGeVector3d(size, size, size) / 2;
      CloudView near(own, BBox(point - half, point + half));
      near.Settled(cloud);
      EXPECT_TRUE(IsPointPicked(near, point)) << engine << ' ' << size;
    }
  }
}

TEST_F(CloudPicks, AThinnedScanIsPickedOnEachPointThatShowsWhateverWasDrawnSince) {
  std::vector<CellPoint> points = ScatteredPoints(500'000);
  // A row at y = 8, beyond the scattered points, which end at 6. Its points are 0.25 apart, from x
  // = 0 to 9.75.
  for (int i = 0; i < 40; ++i) points.push_back({0.25f * i, 8, 1});
  const PointCloud cloud(document, Write(u"dense.pts", points), PointCloud::Older);
  CloudView above(document, c_scatter), close(document, {{5, 3, 1}, {5.1, 3.1, 1.1}}), last(document, c_scatter);
  above.context.GetCamera().SetPositionTargetUpVector({0, 0, 1}, {}, {0, 1, 0});
  above.context.GetCamera().Fit({{0, 0, 0}, {10, 9, 3}}, 1);
  // The third view is drawn last and never picked in, so the picks must go by what their own view
  // showed and not by the latest frame.
  for (CloudView* view : {&close, &above, &last}) view->Frame();
  // Only the row is kept: among the dense points a neighbour could be hit in place of one that is
  // missing.
  std::erase_if(above.dots, [](const CloudView::Dot& dot) { return dot.y != 8; });  // they stand alone
  EXPECT_GT(above.dots.size(), 10u);
  EXPECT_GT(close.dots.size(), 100u);
  for (CloudView* view : {&close, &above})
    for (std::size_t i = 0; i < view->dots.size(); i += view->dots.size() / 10) {
      const CloudView::Dot& dot = view->dots[i];
      EXPECT_TRUE(IsPointPicked(*view, {dot.x, dot.y, dot.z}));
    }
}

TEST_F(CloudPicks, OnADeviceWithoutAWindow) {
  const WString path = Write(u"few.pts", {{1, 2, 0.5}, {2.5, 0.5, 0.5}, {0.5, 0.5, 2.5}});
  for (const auto engine : c_engines) {
    Document own;
    const PointCloud cloud(own, path, engine);
    CloudView view(own, {{0, 0, 0}, {3, 3, 3}});
    // Removed before the frame, so drawing and picking both do without it.
    view.display->SetWindow(nullptr);
    EXPECT_EQ(view.Frame().size(), 3u);
    EXPECT_TRUE(IsPointPicked(view, {1, 2, 0.5}));
  }
}

TEST_F(CloudPicks, AnOrdinaryPickTakesTheForemostOfCloudAndModel) {
  Part(document).Add(mix::make_box(document.Partition(), {4, 4, 1}));
  // Seen from above, the cloud's point at height 3 is foremost at (1, 1), while at (3, 3) the top
  // of the box at 1 covers the point at -1.
  const PointCloud cloud(document, Write(u"few.pts", {{1, 1, 2}, {1, 1, 3}, {3, 3, -1}}));
  CanvasView view(canvas, 0, document.SceneRoot());
  view.From({0, 0, 1}, {0, 1, 0}).Draw();
  const auto heightAt = [&](double place) {
    return PickAt(view, PlaceOf(view.Context().GetCamera(), {place, place, 0})).at(0).selection->GetPoint().z;
  };
  EXPECT_NEAR(heightAt(1), 3, 1e-6);
  EXPECT_NEAR(heightAt(3), 1, 1e-6);
}

TEST_F(CloudPicks, EachNoisyWallGivesItsPlaneFacingTheViewerAndThenThePoint) {
  const PointCloud cloud(document, Write(u"corner.pts", NoisyCorner()));
  cloud.Node().SetTransform(c_place);
  const OlGePlane walls[] = {{{2, 2.6, 0}, {0, 0, 1}}, {{0, 2, 1.5}, {1, 0, 0}}, {{2.6, 0, 2}, {0, 1, 0}}};
  for (const std::int32_t projection : c_projections)
    for (const OlGePlane& wall : walls) {
      const auto hits = Pick(document, projection, wall.origin(), Base::ePCFilterPlane | Base::ePCFilterPoint);
      ASSERT_EQ(hits.size(), 2u);
      // Dividing by 100 undoes the scaling, so this is the cosine of the angle between unit
      // normals. It must be under one degree, which also rules out a normal facing away.
      EXPECT_GT(hits[0]->plane.normal().dotProduct(c_place * wall.normal() / 100), std::cos(std::numbers::pi / 180));
      // World units: 35 is 0.35 in the cloud.
      EXPECT_LT(hits[0]->GetPoint().distanceTo(c_place * wall.origin()), 35);  // the pick is 4 pixels wide, and slants
      EXPECT_EQ(hits[1]->kind, Base::ePCFilterPoint);
    }
}

TEST_F(CloudPicks, TheShiftKeyPassesOverSegments) {
  const PointCloud cloud(document, Write(u"corner.pts", NoisyCorner()));
  cloud.Node().SetTransform(c_place);
  ALVQuery::Segmentation& segmentation = cloud.CaptureNode()->GetPointCloudZ7Engine()->Query()->segmentation;
  segmentation.segment = 7;
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(Pick(document, GRxCamera::Parallel, {2, 2, 0}, Base::ePCFilterPlane).size(), 1u);
    // The count is still 1 after the second round, so with the key held the plane was found
    // without asking for a segment.
    EXPECT_EQ(segmentation.segmentCalls, 1);
    machine.pressedKeys.insert(UTxSharedUtil::c_shiftKey);
  }
}

TEST_F(CloudPicks, ASegmentsPlaneIsFittedOnceWhileItPassesThePick) {
  TesPointCloudZ7Engine& engine = *PointCloud(document, scan).CaptureNode()->GetPointCloudZ7Engine();
  ALVQuery::Segmentation& sdk = engine.Query()->segmentation;
  sdk = {.segment = 7, .hasPoints = true, .plane = OlGePlane({0, 0, 1}, {0, 0, 1})};
  Z7PickContext pick;
  pick.direction = {0, 0, -1};
  const LVIntersectionPixel pixel;
  const auto extract = [&](double height, const LVBox& box = LVBox(c_scatter)) -> std::optional<ExtractedPlane> {
    pick.point = {2, 3, height};
    // The helper is new for each pick, so a fit that is used again has to be kept outside it.
    PlaneExtractHelperZ7Segmentation helper(engine, pick, pixel);
    helper.SetSegmentBox(box);
    return helper.Extract() ? std::optional(helper.Result()) : std::nullopt;
  };
  // The default box covers nothing, so no plane comes of it.
  EXPECT_FALSE(extract(1, {}));
  // The pick at 1.05 is moved along its direction onto the plane at 1.
  EXPECT_EQ(extract(1.05).value().point, OlGePoint3d(2, 3, 1));
  // The plane cuts the segment's box in a rectangle of 10 by 6, whose diagonal is expected.
  EXPECT_NEAR(extract(0.95).value().extent.Diagonal(), std::hypot(10, 6), 1e-9);
  EXPECT_EQ(sdk.fitCalls, 1);

  // The kept plane at 1 does not pass a pick at 2, so a second fit is made, which gives the same
  // plane and fails. With the plane moved to 2, a third fit succeeds and serves both picks.
  EXPECT_FALSE(extract(2));
  sdk.plane = OlGePlane({0, 0, 2}, {0, 0, 1});
  EXPECT_TRUE(extract(2) && extract(2));
  EXPECT_EQ(sdk.fitCalls, 3);
  sdk.segment = 65535;
  // The segment number alone makes this fail, as the same pick has just succeeded with this plane.
  EXPECT_FALSE(extract(2));
}

// The SDK's planes are given: level rectangles of so many points.
struct GivenPlanes : PlaneExtractHelper {
  using PlaneExtractHelper::PlaneExtractHelper;
  LVIPointCloudData* GetPointData() override { return &data; }
  bool DetectPlanes(LVIPointCloudData*, LVBuffer<Plane>* planes) override {
    *planes = given;
    return true;
  }
  void Add(double height, std::size_t count, double fromX = -1) {
    // The normal has length 2 and points down, so the result must be brought to unit length and
    // turned to the viewer.
    given.push_back({{0, 0, height}, {0, 0, -2}, LVBuffer<LVVector3T<double>>(count, {fromX, -1, height})});
    // With the first point moved, the points span a rectangle from (fromX, -1) to (9, 3).
    given.back().points[0] = {9, 3, height};
  }

  LVIPointCloudData data;
  LVBuffer<Plane> given;
};

TEST(PlaneExtraction, CandidatesAreLargeHoldThePickAndComeNearestFirst) {
  Z7PickContext pick;
  pick.direction = {0, 0, -1};
  GivenPlanes helper(pick, 30);
  // Against the pick through the origin, the second plane has one point too few and the fourth
  // begins at x = 0.1, beside it. The planes at 2 and -3 remain, in this order by distance.
  helper.Add(-3, 50), helper.Add(1, 49), helper.Add(2, 60), helper.Add(0.5, 60, 0.1);
  // The same planes are refused while the cloud has so few points around the pick.
  helper.data.points.resize(249);
  EXPECT_FALSE(helper.Extract());
  helper.data.points.resize(5000);
  ASSERT_TRUE(helper.Extract());
  ASSERT_EQ(helper.Candidates().size(), 2u);
  EXPECT_EQ(helper.Candidates()[1].point, OlGePoint3d(0, 0, -3));

  ExtractedPlane nearest = helper.Candidates()[0];
  nearest.FaceViewer(pick);
  EXPECT_EQ(nearest.plane.normal(), OlGeVector3d::kZAxis);
  const BBox covered = nearest.extent.TransformedBy(nearest.ToPlane().inverse());
  // The points span 10 by 4 and the extent is wider by a twentieth on each side: 0.5 in x and 0.2
  // in y.
  EXPECT_EQ(covered.min, OlGePoint3d(-1.5, -1.2, 2));
  EXPECT_EQ(covered.max, OlGePoint3d(9.5, 3.2, 2));
}

TEST(PlaneExtraction, ARayAlongThePlaneMeetsItBesideItsOrigin) {
  Z7PickContext pick;
  pick.point = {-5, 2, 1};
  pick.direction = {1, 0, 0};
  ExtractedPlane extracted{.plane = {{3, 0, 0}, {0, 0, 1}}, .extent = {}, .point = {}};
  extracted.MeetPick(pick);
  // The ray runs parallel to the plane and never crosses it. It passes the plane's origin at (3,
  // 2, 1), which is then dropped onto the plane at height 0.
  EXPECT_EQ(extracted.point, OlGePoint3d(3, 2, 0));
}

}  // namespace
