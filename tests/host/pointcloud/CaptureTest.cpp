/*
 * Tests the way from files on the disk to answers about a point cloud: project files, spatial
 * filters, extents and picks, the detection of planes, and the cache that reads cells in the
 * background. Expected values are worked out independently, by a plain loop over the same points
 * or from simple geometry. The cache tests go through the Ask of their fixture, which notes what
 * the cache hands out at once and then waits until it is idle, so that a second Ask shows what was
 * loaded in between.
 */
#include "host/graphics/values/GRxCamera.h"
#include "host/pointcloud/capture/ALVQuery.h"
#include "host/pointcloud/capture/FeatureExtractionHelper.h"
#include "tests/host/pointcloud/SampleCloud.h"
#include "tests/support/LastThreads.h"
#include "tests/support/SlowDisk.h"

#include <array>
#include <cmath>
#include <thread>

namespace {

using namespace std::chrono_literals;

struct Capture : testing::Test, CloudFiles {
  const std::vector<CellPoint> source = ScatteredPoints(40'000);
};

TEST_F(Capture, AProjectLoadsAsItWasSavedAndFindsItsScans) {
  Write(u"here.pts", ScatteredPoints(50));
  // Only the first scan has a file. The second must be reported as invalid without keeping the
  // project from opening, and it adds nothing to the total of 50 points.
  const LVProjectFile project{{{u"{A}", u"Süd", u"here.pts", false, true, {0.1, -2e6, 3}}, {u"{B}", u"", u"gone.pts"}},
                              {{u"{C}", u"Pipes", 255, 7, 0, true, false, 1}}};
  ASSERT_TRUE(project.Save(folder + u"p.Lvp"));
  const LVAutoPtr<ILVData> data(new ILVData(folder + u"p.Lvp"));
  ASSERT_TRUE(data->isOpen());
  EXPECT_TRUE(data->hasInvalidScans());
  EXPECT_EQ(data->getTotalPoints(), 50u);
  const LVScanInfo& scan = *data->getScanInfo(0);
  EXPECT_EQ(std::tie(scan.name, scan.visible, scan.highlight, scan.origin[0]), std::tuple(u"Süd", false, true, 0.1));
  // The project stores the bare name; loading completes it with the folder of the project.
  EXPECT_EQ(scan.path, folder + u"here.pts");
  const LVRegionInfo& region = *data->getRegionInfoAt(0);
  EXPECT_EQ(std::tie(region.red, region.green, region.visible, region.slot), std::tuple(255, 7, false, 1u));
  EXPECT_FALSE(data->getScanInfo(-1) || data->getScanInfo(2) || data->getRegionInfoAt(1));
  // A tab separates the fields of a project file, so a name that contains one could not be read
  // back, and Save refuses it.
  EXPECT_FALSE((LVProjectFile{{{u"{A}", u"two\tfields", u""}}, {}}.Save(folder + u"q.lvp")));
}

// A full disk, or the end of the program, would cost both.
TEST_F(Capture, NoScanOrProjectIsWrittenIntoTheOldOne) {
  const auto write = [&](std::uint32_t count) {
    EXPECT_TRUE((LVProjectFile{std::vector<LVScanInfo>(count), {}}.Save(folder + u"p.lvp")));
    return std::array{Write(u"a.pts", ScatteredPoints(count)), folder + u"p.lvp"};
  };
  // The hard link keeps the old file reachable under a second name. Had the second write gone into
  // the same file, both names would show the new contents and the sizes below would be equal.
  for (const WString& path : write(5)) std::filesystem::create_hard_link(ToUtf8(path), ToUtf8(path + u".old"));
  for (const WString& path : write(4)) {
    std::vector<std::uint8_t> old, now;
    ASSERT_TRUE(ReadWholeFile(path + u".old", old) && ReadWholeFile(path, now));
    EXPECT_GT(old.size(), now.size());
  }
}

TEST_F(Capture, DamagedProjectsDoNotOpen) {
  for (const auto& [text, code] : std::initializer_list<std::pair<const char*, std::int32_t>>{
           {"LVP\t1\r\n\n", OlOpenCode::Opened},
           {"LVP\t2\nanything\n", OlOpenCode::NewerProject},
           {"", OlOpenCode::Unreadable},
           {"LVP\n", OlOpenCode::Unreadable},
           {"LVP\t1\nscan\ta\tb\tc\t1\t0\t0\t0\t12", OlOpenCode::Unreadable},  // cut
           {"LVP\t1\nscan\ta\tb\tc\t1\t0\t0\t0\n", OlOpenCode::Unreadable},
           {"LVP\t1\nregion\ta\tb\t256\t0\t0\t1\t1\t1\n", OlOpenCode::Unreadable},
           {"LVP\t1\n\xff\xfe\n", OlOpenCode::Unreadable}}) {
    // The stream is a temporary, closed at the end of this statement, so the text is on the disk
    // before ILVData opens it.
    std::ofstream(ToNativePath(folder + u"p.lvp")) << text;
    const LVAutoPtr<ILVData> data(new ILVData(folder + u"p.lvp"));
    EXPECT_EQ(data->getOpenCode(), code) << text;
    EXPECT_EQ(data->getScanCount(), 0) << text;
  }
}

TEST(SpatialFilter, MovesWithATransformAndTellsWhatItKeepsOfABox) {
  LVMultiSpatialFilter ends(LVMultiSpatialFilter::KeptByAny);  // x <= 0 or x >= 1
  // Without a filter in it, even the kind that needs just one to agree keeps everything.
  EXPECT_EQ(ends.cover({{0, 0, 0}, {1, 1, 1}}), OlCover::All);
  // A plane keeps the points where a * x + b * y + c * z + d is not negative: here -x >= 0, and in
  // the next line x - 1 >= 0.
  ends.addFilter(new LVPlaneSpatialFilter(-1, 0, 0, 0));
  ends.addFilter(new LVPlaneSpatialFilter(1, 0, 0, -1));
  // The transform takes x = 0 to y = 10 and x = 1 to y = 8, so what is kept becomes y >= 10 or y
  // <= 8, with the gap between them.
  const LVFilterPtr moved(
      ends.transformFilter({OlGeMatrix3d().setCoordSystem({0, 10, 0}, {0, -2, 0}, {2, 0, 0}, {0, 0, -2})}));
  EXPECT_EQ(moved->cover({{0, 8.1, 0}, {5, 9.9, 5}}), OlCover::None);
  EXPECT_EQ(moved->cover({{0, 7.9, 0}, {5, 9.9, 5}}), OlCover::Some);
  EXPECT_EQ(moved->cover({{0, 10, 0}, {5, 12, 5}}), OlCover::All);

  const auto leaves = [](ALVSpatialFilter& filter, const BBox& box, const BBox& expected) {
    const BBox left = filter.crop(box);
    EXPECT_TRUE(left.min == expected.min && left.max == expected.max);
  };
  LVPlaneSpatialFilter slope(2, 1, 0, -2.5);
  // The plane keeps 2x + y >= 2.5. With y at most 1, x is at least 0.75; with x at most 1, y is at
  // least 0.5.
  leaves(slope, {{0, 0, 0}, {1, 1, 1}}, {{0.75, 0.5, 0}, {1, 1, 1}});
  leaves(*moved, {{0, 7, 0}, {5, 9, 5}}, {{0, 7, 0}, {5, 8, 5}});
  // Both halves leave something, 7 to 8 and 10 to 12. One box has to hold both, so the gap stays
  // inside.
  leaves(*moved, {{0, 7, 0}, {5, 12, 5}}, {{0, 7, 0}, {5, 12, 5}});
  LVMultiSpatialFilter both(LVMultiSpatialFilter::KeptByAll);
  both.addFilter(slope.clone());
  both.addFilter(new LVPlaneSpatialFilter(-1, 0, 0, 0.8));
  // With x at most 0.8 the slope would allow only y >= 0.9, yet 0.5 is expected: the crop is not
  // the tightest box possible, but it loses no point.
  leaves(both, {{0, 0, 0}, {1, 1, 1}}, {{0.75, 0.5, 0}, {0.8, 1, 1}});
  both.addFilter(new LVPlaneSpatialFilter(0, -1, 0, 0.4));
  EXPECT_TRUE(both.crop({{0, 0, 0}, {1, 1, 1}}).IsEmpty());
}

TEST_F(Capture, ExtentsAndPicksAreThoseOfAPlainLoopThoughNothingIsLoaded) {
  Write(u"a.pts", source);
  ASSERT_TRUE(
      (LVProjectFile{{{u"{A}", u"", u"a.pts"}}, {{u"{R}", u"", 0, 0, 0, true, true, 1}}}.Save(folder + u"p.lvp")));
  LVPlaneSpatialFilter slope(-1, -1, 0, 7);
  const LVAutoPtr<ALVQuery> query((new ILVData(folder + u"p.lvp"))->createQuery());
  query->SetSpatialFilter(&slope);
  // The project has this region as {R}, so identifiers match regardless of case. Its slot is 1,
  // the number that the loop below leaves out.
  query->SetRegionVisibility(u"{r}", false);

  GRxWorldCamera camera;
  camera.SetProjectionType(GRxCamera::Perspective);
  camera.SetPositionTargetUpVector({1, -2, 1}, {}, {0, 0, 1});
  camera.Fit({{0, 0, 0}, {10, 6, 3}}, 1);
  // Mirroring twice changes nothing, so the two flips cancel out in the product of the matrices
  // and the pixels stay where they are. Only the eye space between them is mirrored, and the
  // depths have to come out right all the same.
  const OlGeMatrix3d flip = OlGeMatrix3d::mirroring({});
  const LVCameraProjection view{
      {flip * camera.GetViewingMatrix()}, {camera.GetProjectionMatrix() * flip}, 50, 50, 100, 0};

  BBox extents;
  std::map<std::pair<int, int>, double> depths;
  for (const CellPoint& point : source) {
    // The same two conditions that the query was given: the hidden region, and the plane, which
    // keeps x + y <= 7.
    if (point.region == 1 || point.x + point.y > 7) continue;
    extents.Extend(point.Point());
    const OlGePoint3d eye = camera.GetViewingMatrix() * point.Point(), cube = camera.GetProjectionMatrix() * eye;
    // The viewport is 50 pixels wide and high and starts at x = 100, so cube.x from -1 to 1
    // becomes 100 to 150. Rows count from the top, hence the minus for y.
    const int x = static_cast<int>(100 + 25 * (1 + cube.x)), y = static_cast<int>(25 * (1 - cube.y));
    if (x < 112 || x >= 116 || y < 20 || y >= 24) continue;
    // The first point of a pixel enters its own depth, later ones only lower it, so the nearest
    // remains.
    double& depth = depths.try_emplace({x, y}, -eye.z).first->second;
    depth = std::min(depth, -eye.z);
  }
  EXPECT_EQ(OlGePoint3d(query->GetExtents().getMin()), extents.min);
  EXPECT_EQ(OlGePoint3d(query->GetExtents().getMax()), extents.max);

  LVBuffer<LVIntersectionPixel> pixels;
  ASSERT_TRUE(query->PickPoints(view, 112, 20, 4, 4, &pixels));
  ASSERT_EQ(pixels.size(), depths.size());
  for (const LVIntersectionPixel& pixel : pixels) EXPECT_NEAR(pixel.depth, depths.at({pixel.x, pixel.y}), 1e-9);
  // No points fall into this corner. Without a buffer the call still tells whether something was
  // hit.
  EXPECT_FALSE(query->PickPoints(view, 100, 0, 4, 4, nullptr));
  query->SetScanVisibility(u"{a}", false);
  EXPECT_FALSE(query->PickPoints(view, 112, 20, 4, 4, nullptr));
  EXPECT_TRUE(query->GetExtents().isEmpty());
  // Extents and picks read what they need from the file without leaving points in the cache.
  EXPECT_EQ(query->GetLoadedPoints(), 0u);
}

TEST(PlaneDetection, FindsTheThreeFacesOfANoisyCornerAmongStrayPoints) {
  const OlGeMatrix3d turn = OlGeMatrix3d::rotation(0.7, {1, 2, 3}, {40, 0, 0});
  LVIPointCloudData data;
  for (const CellPoint& p : ScatteredPoints(1500)) {
    // u and v run from 0 to 1, and the noise stays within 0.015 of each face, below the distance
    // of 0.02 that the detection allows.
    const double u = p.x / 10, v = p.y / 6, noise = (p.z - 1.5) / 100;
    const OlGePoint3d faces[] = {{noise, u, v}, {u, noise, v}, {u, v, noise}};
    // Of every 20 colour numbers one becomes a stray point inside the corner; the rest are dealt
    // out to the three faces.
    data.points.push_back(turn * (p.color % 20 ? faces[p.color % 3] : OlGePoint3d(u, v, p.z / 3)));
  }
  LVBuffer<Plane> planes;
  ASSERT_EQ(
      FeatureExtractionHelper::detectPlanes(&data, &planes, {.distance = 0.02, .angle = 5, .mergeDistance = 0.02}),
      FeatureExtractionHelper::Succeeded);
  ASSERT_EQ(planes.size(), 3u);
  for (const OlGeVector3d& axis : {OlGeVector3d::kXAxis, OlGeVector3d::kYAxis, OlGeVector3d::kZAxis})
    EXPECT_TRUE(std::ranges::any_of(planes, [&](const Plane& plane) {
      // The length of the cross product is the sine of the angle between the two, so a normal may
      // point to either side of its plane.
      return OlGePoint3d(plane.normal).asVector().crossProduct(turn * axis).length() < 0.01;
    }));
}

struct CellCacheOnSeveralThreads : Capture {
  const WString path = Write(u"a.pts", source);
  const OlCellFile file{path};
  std::vector<std::uint32_t> notices;  // what was pending at each
  // Declared last and therefore destroyed first, while the file and the notices that its callback
  // fills still exist.
  LVCellCache cache{[this] { notices.push_back(cache.Pending()); }};

  // The lengths of the cells that it gets.
  Numbers Ask(const void* viewer, const std::map<int, std::uint32_t>& counts, std::uint64_t capacity = 40'000) {
    std::vector<LVCellCache::Want> wants;
    for (const auto& [cell, count] : counts) wants.push_back({&file, &file.Cells()[cell], count});
    Numbers lengths;
    // The lengths are taken before the wait, so they tell what was handed out at once, in the
    // order of the cell numbers.
    for (const auto& points : cache.Ask({viewer, nullptr}, wants, capacity, LVCellCache::Patience::None))
      lengths.push_back(points->size());
    cache.WaitUntilIdle();
    return lengths;
  }
};

TEST_F(CellCacheOnSeveralThreads, GivesAGlimpseAtOnceAndTheRestInBatches) {
  // The glimpse fits a thirty-second of what is wanted and one more: 10000 / 32 + 1 = 313 and 512
  // / 32 + 1 = 17.
  EXPECT_EQ(Ask(this, {{0, 10'000}, {1, 512}}), (Numbers{313, 17}));
  // One notice for each step: both cells pending, then one, then none. The second Ask finds all it
  // wants and causes no further notice.
  EXPECT_EQ(notices, (Numbers{2, 1, 0}));
  EXPECT_EQ(Ask(this, {{0, 10'000}, {1, 512}}), (Numbers{10'000, 512}));
  EXPECT_EQ(notices.size(), 3u);
}

TEST_F(CellCacheOnSeveralThreads, ReadsAllAtOnceWhereNoneCanBeHad) {
  // While this object lives no thread can be started, so Ask has to read everything itself.
  const LastThreads none(0);
  EXPECT_EQ(Ask(this, {{0, 10'000}, {1, 512}}), (Numbers{10'000, 512}));
  EXPECT_EQ(cache.Pending(), 0u);
}

TEST_F(CellCacheOnSeveralThreads, KeepsNobodyWaitingForASlowDisk) {
  std::vector<LVCellCache::Want> wants;
  // This also fetches the table of cells before the disk becomes slow, so that its reading is not
  // counted.
  for (const OlCell& cell : file.Cells()) wants.push_back({&file, &cell, 256});
  const SlowDisk disk(110ms);
  const std::vector<LVCellCache::Points> there = cache.Ask({}, wants, 40'000, LVCellCache::Patience::None);
  while (disk.Reads() < 3) std::this_thread::yield();  // the thread goes on
  cache.End();
  EXPECT_FALSE(there[0]->empty());
  EXPECT_TRUE(there[1]->empty() && there[3]->empty()) << "those that lie far apart come first";
  // End must not work off the whole list: after the third read at most one more may follow.
  EXPECT_LE(disk.Reads(), 4);
}

// To get elsewhere takes a disk that turns as long as to read a megabyte.
TEST_F(CellCacheOnSeveralThreads, ReadsLargeFilesForwards) {
  const OlCellFile large(Write(u"large.pts", ScatteredPoints(600'000)));
  std::vector<LVCellCache::Want> wants;
  for (const OlCell& cell : large.Cells()) wants.push_back({&large, &cell, 1});
  cache.Ask({}, wants, 600'000, LVCellCache::Patience::None);  // a glimpse of each
  for (LVCellCache::Want& want : wants) want.count = want.cell->count;
  // This disk does not delay; it only counts the reads and how often they go back.
  const SlowDisk disk(0ms);
  cache.Ask({}, wants, 600'000, LVCellCache::Patience::None);
  cache.WaitUntilIdle();
  EXPECT_EQ(cache.LoadedPoints(), 600'000u);
  EXPECT_LT(disk.Returns(), disk.Reads() / 10);
}

TEST_F(CellCacheOnSeveralThreads, DropsWhatWasLongestUnusedButNothingThatAViewerWants) {
  // Three cells of 10000 exceed the 25000 allowed, so cell 0, used longest ago, is dropped.
  for (const int cell : {0, 1, 2}) Ask(this, {{cell, 10'000}}, 25'000);
  EXPECT_EQ(cache.LoadedPoints(), 20'000u);
  // A capacity of 100 would leave room for neither cell, but each is wanted by one of the two
  // viewers, so both stay and are there at once.
  EXPECT_EQ(Ask(&file, {{1, 10'000}}, 100), Numbers{10'000});
  EXPECT_EQ(Ask(this, {{2, 10'000}}, 100), Numbers{10'000});
  Ask(this, {{2, 256}}, 100);
  // Cell 2 is cut down to the 256 points still wanted; the 10000 of cell 1 belong to the other
  // viewer.
  EXPECT_EQ(cache.LoadedPoints(), 10'256u);
}

TEST_F(CellCacheOnSeveralThreads, ComesToRestWhenTheFileShrinks) {
  // The table has to be in memory before the cut, so that the cache still believes in a cell whose
  // records are gone.
  file.Cells();
  Cut(path, 1000);
  Ask(this, {{3, 10'000}});
  // A cell that cannot be read must not stay pending, or WaitUntilIdle would never return.
  EXPECT_EQ(notices.back(), 0u);
  EXPECT_EQ(Ask(this, {{3, 10'000}}), Numbers{0});
}

}  // namespace
