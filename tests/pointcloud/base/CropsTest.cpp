/*
 * Holds crops to plain geometry, from the single Frustum through the boxes and selection of the
 * base node to what both engines draw. Expected points come from a loop over the source with
 * inverse matrices, and are compared with what a CloudView has settled on. Crops are given in
 * world coordinates, so a test that places the cloud multiplies its boxes by the same matrix. The
 * later tests run crops, hidden scans and moves through transactions and look at the view's bounds
 * before the next frame as well as at the points.
 */
#include "host/geometry/OlGePlane.h"
#include "host/pointcloud/capture/ALVSpatialFilter.h"
#include "tests/pointcloud/CloudFixture.h"

namespace {

const OlGeMatrix3d c_turn = OlGeMatrix3d::rotation(0.6, {1, 1, 3}, {4, 2, 0});
const OlGeMatrix3d c_mirror = OlGeMatrix3d::mirroring({{1, 0, 0}, {1, 0.2, 0}});
// The third placement mirrors and so reverses handedness. Face planes derived from the corners
// would then point the other way, and a crop would keep what it should remove, unless that is
// allowed for.
const OlGeMatrix3d c_placements[] = {{}, c_turn* OlGeMatrix3d::scaling(100), c_turn* c_mirror};

TEST(CropFrustum, KeepsItsInsideOrItsOutsideWhereverItIsMoved) {
  for (const OlGeMatrix3d& place : c_placements)
    for (const bool inside : {true, false}) {
      Frustum box(OlGeMatrix3d(), inside);
      box.Init();  // planes that the move makes stale
      // TransformedBy changes box itself, while Translate hands back a moved copy. That is why box
      // ends at place * (1, 1, 1) below, and moved lies another 50 higher.
      Frustum moved = box.TransformedBy(place).Translate({0, 0, 50});
      EXPECT_EQ(box.TopRightFar(), place * OlGePoint3d(1, 1, 1));
      const LVFilterPtr filter(moved.ConvertToSpatialFilter(true));
      // One point within the unit box and three beyond it: above in x, below in y, above in z. The
      // box that keeps its outside must give the opposite answer for each.
      for (const OlGePoint3d& point : {OlGePoint3d(0.5, 0.5, 0.5), {2, 0.5, 0.5}, {0.5, -1, 0.5}, {0.5, 0.5, 2}}) {
        const auto [x, y, z] = place * point + OlGeVector3d(0, 0, 50);
        const bool isKept = IsIn({}, point) == inside;
        const double at[] = {x, y, z};
        EXPECT_EQ(moved.TestPoint(x, y, z), isKept);
        // A voxel with equal ends is a single point, so it can be kept or removed but never be
        // partial.
        EXPECT_EQ(moved.checkVoxel(at, at), isKept ? ePCFilterKeepAll : ePCFilterRemoveAll);
        EXPECT_EQ(filter->checkPoint(at) == ALVSpatialFilter::Kept, isKept);
      }
    }
}

TEST(CropFrustum, FacesEndsAndEmptiness) {
  Frustum inside(OlGeMatrix3d(), true), outside(OlGeMatrix3d(), false), empty(false);
  // In x this voxel runs from 0.5 to 2 across the face at 1, so part of it goes whichever side is
  // kept.
  const double low[] = {0.5, 0.5, 0.5}, high[] = {2, 0.6, 0.6};
  // A point exactly on a face belongs to the box: the inside crop keeps it, the outside crop
  // removes it.
  EXPECT_TRUE(inside.TestPoint(1, 0.5, 0.5));
  EXPECT_FALSE(outside.TestPoint(1, 0.5, 0.5));
  EXPECT_EQ(inside.checkVoxel(low, high), ePCFilterPartial);
  EXPECT_EQ(outside.checkVoxel(low, high), ePCFilterPartial);
  EXPECT_TRUE(inside.TestPointWithoutDeep(0.5, 0.5, 9));
  EXPECT_FALSE(inside.TestPointWithoutDeep(2, 0.5, 0.5));

  // Giving one corner does not make a box of it. An empty frustum restricts nothing, so each point
  // and voxel is kept and there is no filter to convert it to.
  empty.TopLeftFar({1, 2, 3});
  EXPECT_TRUE(empty.IsEmpty() && empty.TestPoint(5, 5, 5) && !empty.ConvertToSpatialFilter(true));
  EXPECT_EQ(empty.checkVoxel(low, high), ePCFilterKeepAll);
}

// Opens two methods of the base to the tests and counts the calls of CleanFilter, with no engine
// or file behind it.
struct BareNode : Base {
  using Base::AddCrop, Base::CalcBoundingBoxAfterCrop;
  void CleanFilter() override { ++cleaned; }
  int cleaned = 0;
};

TEST(PointCloudBaseNode, ReleasesPointsThenWholesThenPlanesAndCleansAfterTheLast) {
  BareNode node;
  // The types are switched on in another order than the one they are released in, so the release
  // order must come from the types and not from the sequence of calls.
  for (const int type : {2, 4, 1, 3}) node.SetSelType(static_cast<Base::EPointCloudFilterType>(type), true);
  // Each pass releases one step. The first leaves the whole selected, the second takes that away,
  // and the third leaves nothing and cleans the filter once.
  for (const auto& [whole, cleaned] : {std::pair(1, 0), {0, 0}, {0, 1}}) {
    node.SetSelType(Base::ePCFilterNone, true);
    EXPECT_EQ(node.IsWholeSelected(), whole);
    EXPECT_EQ(node.cleaned, cleaned);
  }
  // Passing false with nothing left selected must not clean a second time.
  node.SetSelType(Base::ePCFilterNone, false);
  EXPECT_EQ(node.cleaned, 1);
}

TEST(PointCloudBaseNode, BoxAfterCrops) {
  const auto keep = [](OlGePoint3d low, OlGePoint3d high) { return Frustum(Block(low, high), true); };
  const auto cut = [](OlGePoint3d low, OlGePoint3d high) { return Frustum(Block(low, high), false); };
  const OlGeMatrix3d diagonal = OlGeMatrix3d::rotation(0.785, {0, 0, 1}, {5, 3, 0});
  // Keeping boxes intersect: x from 2 to 20 and from 0 to 7 gives 2 to 7. A cutting box shortens
  // the result only if it covers one end over its full cross-section: x from 8 to 11 over all y
  // and z leaves 0 to 8, but starting at y = 1 it leaves a strip, so the box stays as it was. For
  // turned boxes the box itself has to cover the points, not its axis-parallel hull. An expected
  // {} is an empty box.
  const struct {
    const char* what;
    std::vector<Frustum> crops;
    BBox box;
  } cases[] = {
      {"two insides", {keep({2, -1, -1}, {20, 4, 9}), keep({0, 1, 1}, {7, 9, 2})}, {{2, 1, 1}, {7, 4, 2}}},
      {"an inside beside it", {keep({0, 7, 0}, {9, 8, 9})}, {}},
      {"the current crop is empty", {keep({2, 2, 2}, {3, 3, 3}), {}}, {{2, 2, 2}, {3, 3, 3}}},
      {"the upper end", {cut({8, -1, -1}, {11, 7, 4})}, {{0, 0, 0}, {8, 6, 3}}},
      {"the lower end", {cut({-1, -1, -1}, {11, 7, 1})}, {{0, 0, 1}, {10, 6, 3}}},
      {"a slice", {cut({-1, 2, -1}, {11, 3, 4})}, c_scatter},
      {"an edge", {cut({8, 1, -1}, {11, 7, 4})}, c_scatter},
      {"a slab beside it", {cut({11, -1, -1}, {12, 7, 4})}, c_scatter},
      {"all", {cut({-1, -1, -1}, {11, 7, 4}), keep({2, 2, 2}, {3, 3, 3})}, {}},
      {"a turned slot whose hull holds all", {Frustum(diagonal * Block({-9, 2, -1}, {19, 4, 4}), false)}, c_scatter},
      {"a turned box that holds all", {Frustum(diagonal * Block({-9, -9, -1}, {19, 19, 4}), false)}, {}},
  };
  for (const auto& [what, crops, expected] : cases) {
    BareNode node;
    for (const Frustum& crop : crops) node.AddCrop(crop);
    // Two opposite corners, but neither is the lowest or highest: the method has to sort each axis
    // by itself.
    OlGePoint3d a(10, 0, 3), b(0, 6, 0);
    const BBox box = node.CalcBoundingBoxAfterCrop(a, b);
    EXPECT_TRUE(box.min == expected.min && box.max == expected.max) << what;
  }
}

using Crops = CloudTest;

TEST_F(Crops, AreListedOldestFirstAndClearingKeepsThePreview) {
  for (const auto engine : c_engines) {
    PointCloud cloud(document, scan, engine);
    cloud.Crop(Block({1, 1, 1}, {5, 5, 2}), PointCloud::Inside);
    cloud.Crop(Block({2, 2, 0}, {3, 3, 3}), PointCloud::Outside);
    cloud.Preview({}, PointCloud::Inside);
    Frustum first, second;
    EXPECT_TRUE(cloud.Node().GetCropFrustum(0, first) && first.IsRemoveOutside());
    EXPECT_TRUE(cloud.Node().GetCropFrustum(1, second) && !second.IsRemoveOutside());
    // One past the last crop and a negative index are refused, and the preview is not counted as a
    // third crop.
    EXPECT_FALSE(cloud.Node().GetCropFrustum(2, first) || cloud.Node().GetCropFrustum(-1, first));
    EXPECT_NEAR(cloud.Node().BBoxOfPointCloud().max.x, 5, 0.2);
    cloud.Uncrop();
    // The preview box is still there after the crops are gone, though it does not make the cloud a
    // cropped one.
    EXPECT_FALSE(cloud.Node().IsCropped() || cloud.Node().GetCropBox(true).IsEmpty());
    EXPECT_NEAR(cloud.Node().BBoxOfPointCloud().max.x, 10, 0.2);
  }
}

TEST_F(Crops, TheToolsBoxReachesFromTheLowestPointThatIsLeftToTheHighest) {
  // At 4e6 a float moves in steps of 0.25, far coarser than the 0.03 allowed below. Crops and
  // expected corners are nevertheless given in the small numbers of source: the offset is not part
  // of the cloud's own coordinates.
  const WString far = Write(u"far.pts", source, {4e6, -3e6, 200});
  for (const auto engine : c_engines)
    for (const OlGeMatrix3d& place : c_placements) {
      PointCloud cloud(document, far, engine);
      cloud.Node().SetTransform(place);
      cloud.Crop(place * Block({-1, -1, 2}, {11, 7, 4}), PointCloud::Outside);
      const auto rectangle = [&](double x) {  // right-handed, with z up in the cloud
        OlGeVector3d u = place * OlGeVector3d(4, 0, 0), v = place * OlGeVector3d(0, 4, 0);
        const OlGeVector3d up = place * OlGeVector3d::kZAxis;
        // Under the mirrored placement u, v and up are left-handed. Exchanging the sides corrects
        // that, and as both are 4 long it still covers the same square.
        if (u.crossProduct(v).dotProduct(up) < 0) std::swap(u, v);
        return OlGeMatrix3d().setCoordSystem(place * OlGePoint3d(x, 1, 1.5), u, v, up);
      };
      const std::optional<OlGeMatrix3d> box = cloud.FitBox(rectangle(2));
      ASSERT_TRUE(box);
      // The square starts at z = 1.5, but the box has to run from the lowest point left, near 0,
      // to the highest, near 2, where the crop cut the cloud off. In x and y it keeps 2 to 6 and 1
      // to 5.
      EXPECT_LT((place.inverse() * *box * OlGePoint3d(0, 0, 0)).distanceTo({2, 1, 0}), 0.03);
      EXPECT_LT((place.inverse() * *box * OlGePoint3d(1, 1, 1)).distanceTo({6, 5, 2}), 0.03);
      // Nothing lies above or below a square at x = 20, so there is no box; nor is there one once
      // the next crop has taken x from 1 to 7.
      EXPECT_FALSE(cloud.FitBox(rectangle(20)));
      cloud.Crop(place * Block({1, -1, -1}, {7, 7, 4}), PointCloud::Outside);
      EXPECT_FALSE(cloud.FitBox(rectangle(2)));
    }
}

TEST_F(Crops, TheToolsBoxAroundFlatPointsIsOneUnitHigh) {
  const PointCloud cloud(document, Write(u"flat.pts", {{1, 1, 2}, {2, 3, 2}}));
  // Both points lie at z = 2, and a box of no height would have a matrix that cannot be inverted.
  // It therefore reaches from 2 to 3.
  EXPECT_EQ(cloud.FitBox(Block({0, 0, 0}, {5, 5, 1})), Block({0, 0, 2}, {5, 5, 3}));
}

TEST_F(Crops, BothNodesDrawExactlyWhatAPlainLoopKeeps) {
  const std::vector<CellPoint> points = ScatteredPoints(20'000);
  const WString far = Write(u"far.pts", points, {4e6, -3e6, 200});
  const OlGeMatrix3d kept = Block({0.5, -1, 0.2}, {9, 5, 2.9});
  const OlGeMatrix3d hole = OlGeMatrix3d::rotation(0.5, {1, 0, 2}, {4, 3, 1}) * Block({3, 1, 0}, {6, 4, 2});
  // Tests the points in the cloud's own coordinates, whereas the nodes get the same boxes
  // multiplied by place. One expected set thus serves all placements.
  const Numbers expected = NumbersOf(points, [in = kept.inverse(), out = hole.inverse()](const CellPoint& point) {
    return IsIn(in, point.Point()) && !IsIn(out, point.Point());
  });

  for (const auto engine : c_engines)
    for (const OlGeMatrix3d& place : c_placements) {
      Document own;
      PointCloud cloud(own, far, engine);
      cloud.Node().SetTransform(place);
      CloudView view(own, c_scatter.TransformedBy(place));
      EXPECT_EQ(view.Settled(cloud).size(), points.size());
      EXPECT_EQ(view.matrix, place);

      cloud.Node().SetCropBox(Frustum(place * hole, false), false);
      cloud.Node().SetCropBox(Frustum(place * kept, true), false);
      cloud.Refresh();
      EXPECT_EQ(NumbersOf(view.Settled(cloud)), expected) << "live";
      // An empty box set as the current crop must neither bring points back nor remove more.
      cloud.Node().SetCropBox({}, false);
      EXPECT_EQ(NumbersOf(view.Settled(cloud)), expected) << "behind an empty crop";

      Document loaded(own.Save());  // which produces the older node's cache
      const PointCloud again = PointCloud::AllIn(loaded).front();
      // A capture node has no such cache, so the check binds the older node alone.
      EXPECT_TRUE(!again.OlderNode() || !again.OlderNode()->CroppedCachePath().empty());
      EXPECT_EQ(NumbersOf(CloudView(loaded, c_scatter.TransformedBy(place)).Settled(again)), expected) << "loaded";
    }
}

TEST_F(Crops, APreviewPaintsWhatWouldGoEvenOfASelectedCloud) {
  const OlGeMatrix3d box = c_turn * c_mirror * Block({-5, 1, 0}, {0, 4, 2});
  const Numbers inside = NumbersOf(source, [to = box.inverse()](auto& point) { return IsIn(to, point.Point()); });
  ASSERT_GT(inside.size(), 100u);
  for (const auto engine : c_engines) {
    Document own;
    PointCloud cloud(own, scan, engine);
    CloudView view(own, c_scatter);
    const auto painted = [&] {
      // A preview only paints: the number of points drawn stays the same while the selected colour
      // moves from one set to the other.
      EXPECT_EQ(view.Settled(cloud).size(), source.size());
      return view.Count(c_selected);
    };
    cloud.Node().SetSelType(Base::ePCFilterWhole, false);
    EXPECT_EQ(painted(), source.size());
    // Keeping the outside would remove the points in the box, so just these are painted, although
    // the whole cloud is selected at this moment.
    cloud.Preview(box, PointCloud::Outside);
    EXPECT_EQ(painted(), inside.size());
    cloud.Node().RestoreSelStatus();
    cloud.Preview(box, PointCloud::Inside);
    EXPECT_EQ(painted(), source.size() - inside.size());
    // An empty preview box ends the preview, and as the selection was given back before, no point
    // stays painted.
    cloud.Node().SetCropBox({}, true);
    EXPECT_EQ(painted(), 0u);
  }
}

TEST_F(Crops, FollowUndoAndRedo) {
  for (const auto engine : c_engines) {
    Document own;
    PointCloud cloud(own, scan, engine);
    CloudView view(own, c_scatter);
    std::vector<std::size_t> counts{view.Settled(cloud).size()};
    for (const double end : {6.0, 3.0}) {
      RSeTxnMgr::Begin();
      cloud.Crop(Block({-1, -1, -1}, {end, 7, 4}), PointCloud::Inside);
      RSeTxnMgr::Commit();
      counts.push_back(view.Settled(cloud).size());
    }
    EXPECT_TRUE(counts[0] > counts[1] && counts[1] > counts[2]);
    // counts holds the whole cloud, then x up to 6, then up to 3. Undoing twice leads to entries 1
    // and 0, and redoing returns to 1.
    for (const auto& [step, state] : {std::pair(&RSeTxnMgr::Undo, 1), {&RSeTxnMgr::Undo, 0}, {&RSeTxnMgr::Redo, 1}}) {
      ASSERT_TRUE(step());
      EXPECT_NEAR(view.walk.Bounds().max.x, state ? 6 : 10, 0.1);  // before any frame: picks and fitting go by it
      EXPECT_EQ(view.Settled(cloud).size(), counts[state]);
    }
  }
}

// The older engine keeps what each crop has left in a file, where undoing finds it.
TEST_F(Crops, WhenUndoneLeaveThePointsThatTheScanHasNow) {
  for (const auto engine : c_engines) {
    Document own;
    PointCloud cloud(own, Write(u"site.pts", source), engine);
    CloudView view(own, c_scatter);
    // The first crop keeps everything and the second the half below x = 5, so undoing one step
    // must show the full scan as it is at that time.
    for (const double end : {11, 5}) {
      RSeTxnMgr::Begin();
      cloud.Crop(Block({-1, -1, -1}, {end, 7, 4}), PointCloud::Inside);
      RSeTxnMgr::Commit();
    }
    // The file changes between the crops and the undo. What was kept for the first crop holds all
    // of source and must not come back: 700 points are due.
    Write(u"site.pts", {source.begin(), source.begin() + 700});
    cloud.Refresh();
    const std::size_t cropped = view.Settled(cloud).size();
    EXPECT_LT(cropped, 700u);
    for (const auto& [step, count] : {std::pair(&RSeTxnMgr::Undo, std::size_t{700}), {&RSeTxnMgr::Redo, cropped}}) {
      ASSERT_TRUE(step());
      EXPECT_EQ(view.Settled(cloud).size(), count) << engine;
    }
  }
}

// One of a project, and one that is a file of its own.
TEST_F(Crops, AScanComesBackWithItsBoxWhenHidingItIsTakenBack) {
  for (const WString& file : {WriteProject(source), scan}) {
    Document own;
    PointCloud cloud(own, file);
    CloudView view(own, c_scatter);
    view.Settled(cloud);
    UTxGUID last;
    WString name;
    // The last scan reaches the upper end in x. In the project the other scan stays visible; in
    // the single file nothing does.
    ASSERT_TRUE(cloud.CaptureNode()->GetScanInfo(cloud.CaptureNode()->getScanCount() - 1, last, name));
    // Leaves its transaction open on purpose, so that the caller can abort it or commit it.
    const auto hide = [&] {
      RSeTxnMgr::Begin();
      cloud.ShowScan(last, false);
    };
    const auto expectShown = [&](bool isShown) {
      // Bounds are read before a frame is drawn, so they have to follow the change by themselves.
      EXPECT_EQ(view.walk.Bounds().max.x > 9.9, isShown);
      EXPECT_EQ(view.Settled(cloud).size() == source.size(), isShown);
    };
    hide();
    expectShown(false);
    RSeTxnMgr::Abort();
    expectShown(true);
    hide();
    RSeTxnMgr::Commit();
    ASSERT_TRUE(RSeTxnMgr::Undo());
    expectShown(true);
    ASSERT_TRUE(RSeTxnMgr::Redo());
    expectShown(false);
  }
}

TEST_F(CloudTest, ViewsFollowItsPlaceThroughUndoAndRedo) {
  // The setter that does not notify is held to the same result: bounds move from 10 to 110 and
  // back, also through undo and redo.
  for (const auto engine : c_engines)
    for (const auto move : {&Base::SetTransform, &Base::SetTransformWithoutNotifyChange}) {
      Document own;
      const PointCloud cloud(own, scan, engine);
      CloudView view(own, c_scatter);
      RSeTxnMgr::Begin();
      (cloud.Node().*move)(OlGeMatrix3d::translation({100, 0, 0}));
      RSeTxnMgr::Commit();
      EXPECT_NEAR(view.walk.Bounds().max.x, 110, 0.1);
      ASSERT_TRUE(RSeTxnMgr::Undo());
      EXPECT_NEAR(view.walk.Bounds().max.x, 10, 0.1);
      ASSERT_TRUE(RSeTxnMgr::Redo());
      EXPECT_NEAR(view.walk.Bounds().max.x, 110, 0.1);
    }
}

}  // namespace
