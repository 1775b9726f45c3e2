/*
 * Pins down what is special to the older node: how many points it draws, the files it makes for
 * cropped clouds and local copies, and their removal when the application ends. Those files lie in
 * one folder below the temporary path, which several tests redirect through HostState. Tests
 * empty, garble or delete the scan to prove that a frame came from such a file.
 */
#include "host/framework/documents/SVxApp.h"
#include "host/graphics/values/GRxDriverSettings.h"
#include "host/runtime/RSeNotifier.h"
#include "tests/pointcloud/CloudFixture.h"

#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

// Members are built in this order: the node belongs to cloud, and cloud needs the document and
// scan of the base. The box half keeps the points below x = 5.
struct OlderNode : CloudTest {
  PointCloud cloud{document, scan, PointCloud::Older};
  KWxPointCloudNode& node = *cloud.OlderNode();
  CloudView view{document, c_scatter};
  const OlGeMatrix3d half = Block({-1, -1, -1}, {5, 7, 4});

  // Worked out anew on each call, since tests change the temporary folder in between.
  fs::path CacheFolder() const {
    WString temporary;
    GetTempPath(temporary);
    return ToNativePath(temporary + u"PointCloudCacheData");
  }
};

TEST_F(OlderNode, DrawsItsBudgetOfWhatTheWindowShowsOrAForcedShareOfAll) {
  GRxDriverSettings::SetUserOptimizationLevel(0);
  Document own;
  const PointCloud large(own, Write(u"large.pts", ScatteredPoints(280'000)), PointCloud::Older);
  CloudView all(own, c_scatter), corner(own, {{0, 0, 0}, {1, 1, 1}});
  EXPECT_EQ(large.Node().Density(), 1);
  // The budget is 250,000 points, so 280,000 are thinned to 25 / 28. The corner view holds far
  // fewer than that and gets all it shows at density 1.
  EXPECT_NEAR(all.Frame().size(), 250'000, 1);
  EXPECT_NEAR(large.Node().Density(), 25.0 / 28, 1e-4);
  EXPECT_LT(corner.Frame().size(), 20'000u);
  EXPECT_EQ(large.Node().Density(), 1);

  large.Node().SetForceDensity(true);
  EXPECT_FALSE(large.Node().Has2DComponent());
  // A forced density is a share of the whole cloud, whatever the view shows: 0.1 gives 28,000 even
  // in the corner. Zero stands for all points, not for none.
  for (const auto& [density, count] : {std::pair(0.1, 28'000), {0.0, 280'000}}) {
    large.Node().Density(density);
    EXPECT_NEAR(corner.Frame().size(), count, 1);
  }
  large.Node().Density(0.1);
  large.Node().SetSelType(Base::ePCFilterWhole, false);
  EXPECT_EQ(all.Frame().size(), 280'000u);
}

TEST_F(OlderNode, EachProductionMakesAFileOfItsOwnThatIsDrawnInPlaceOfTheSource) {
  // There is nothing to produce without a crop.
  EXPECT_FALSE(node.ProduceCroppedCache());
  cloud.Crop(half, PointCloud::Inside);
  const WString first = node.CroppedCachePath();
  ASSERT_TRUE(node.ProduceCroppedCache());
  EXPECT_NE(node.CroppedCachePath(), first);
  const Numbers kept = NumbersOf(source, [](auto& point) { return point.x < 5; });
  // The first file is still there after the second was made, and holds the bare point records
  // without a header.
  EXPECT_EQ(fs::file_size(ToNativePath(first)), kept.size() * sizeof(CellPoint));

  // With the scan emptied, the frame can only come from the cache. Producing again then fails, and
  // the path is cleared.
  Cut(scan, 0);
  EXPECT_EQ(NumbersOf(view.Frame()), kept);
  EXPECT_FALSE(node.ProduceCroppedCache());
  EXPECT_EQ(node.CroppedCachePath(), u"");
}

TEST_F(OlderNode, WithoutACacheFolderItDrawsLive) {
  HostState::Get().tempFolder = scan;  // a file
  cloud.Crop(half, PointCloud::Inside);
  EXPECT_FALSE(node.ProduceCroppedCache());
  EXPECT_EQ(NumbersOf(view.Frame()), NumbersOf(source, [](auto& point) { return point.x < 5; }));
}

TEST_F(OlderNode, CroppedToNothingItIsAPointAtItsLocalOrigin) {
  node.SetSourceFileName(Write(u"far.pts", source, {4e6, 0, 0}));
  // The box lies beyond the points, which end at x = 10. The extent shrinks to the local origin,
  // not to the far offset of the file.
  node.SetCropBox(Frustum(Block({20, 0, 0}, {21, 1, 1})), false);
  EXPECT_EQ(node.BBoxOfPointCloud().min, OlGePoint3d::kOrigin);
  EXPECT_EQ(node.BBoxOfPointCloud().max, OlGePoint3d::kOrigin);
  EXPECT_NEAR(node.GetOriginalExtents().max.x, 10, 0.1);
  EXPECT_TRUE(node.BoundingBox(nullptr).IsEmpty()) << "views are aimed at it";
}

TEST_F(OlderNode, ReadsALocalCopyOnlyWhereTheEngineWantsOne) {
  view.Frame();
  EXPECT_EQ(node.SourceFileName(false), scan);
  // It is false that brings about the local copy, and drawing a frame makes it.
  OlPointCloudEngineUtil::SetFileNeedCache(false);
  view.Frame();
  EXPECT_EQ(fs::path(ToNativePath(node.SourceFileName(false))).parent_path(), CacheFolder());
  EXPECT_EQ(node.SourceFileName(true), scan);
  Overwrite(scan, sizeof(OlFileHead), "garbled");
  EXPECT_EQ(view.Frame().size(), source.size());
  node.SetSourceFileName(Write(u"other.pts", ScatteredPoints(100)));
  EXPECT_EQ(view.Frame().size(), 100u);
}

TEST_F(OlderNode, IsCroppedInItsLocalCopyWhereItsFileIsGone) {
  OlPointCloudEngineUtil::SetFileNeedCache(false);
  const WString far = Write(u"far.pts", source, {4e6, 0, 0});
  node.SetSourceFileName(far);
  // This frame makes the local copy and has to come before the file is removed.
  view.Frame();
  fs::remove(ToNativePath(far));
  cloud.Crop(half, PointCloud::Inside);
  EXPECT_EQ(NumbersOf(view.Frame()), NumbersOf(source, [](auto& point) { return point.x < 5; }));
}

TEST_F(OlderNode, TheCleanerActsBeforeTheApplicationEndsAndComesAgainWithTheNextCache) {
  for (int run = 0; run < 2; ++run) {
    cloud.Crop(half, PointCloud::Inside);
    // An event marked as coming after the end must not set off the cleaner; End itself does.
    RSeEvent afterwards(SVxApp::Get(), RSeEvent::ApplicationEnds, false);
    RSeNotifier::NotifyOf(afterwards);
    EXPECT_TRUE(UTx::DoesFileExist(node.CroppedCachePath()));
    SVxApp::Get()->End();
    EXPECT_FALSE(fs::exists(CacheFolder()));
  }
}

TEST_F(OlderNode, TheCleanerFollowsNoLinks) {
  const fs::path treasure = ToNativePath(folder + u"treasure");
  fs::create_directories(treasure / "gold");
  HostState::Get().tempFolder = folder;
  cloud.Crop(half, PointCloud::Inside);
  // First a link within the cache folder, later the cache folder itself as a link. Both times the
  // link may go, but not what it points to.
  fs::create_directory_symlink(treasure, CacheFolder() / "inside");
  SVxApp::Get()->End();
  EXPECT_FALSE(fs::exists(CacheFolder()));

  cloud.Crop(half, PointCloud::Inside);
  fs::remove_all(CacheFolder());
  fs::create_directory_symlink(treasure, CacheFolder());
  SVxApp::Get()->End();
  EXPECT_TRUE(fs::exists(treasure / "gold"));
}

TEST_F(OlderNode, TheCleanerDoesNotCutALongPath) {
  // Folder, filling and slash come to 259 characters, so the P that begins the name of the cache
  // folder is the 260th. A path cut there would name the folder P created below, which has to
  // survive.
  const WString longest = folder + WString(258 - folder.size(), u'x') + u"/";
  ASSERT_TRUE(CreateFolder(longest + u"P"));  // where 260 characters end
  HostState::Get().tempFolder = longest;
  cloud.Crop(half, PointCloud::Inside);
  ASSERT_TRUE(UTx::DoesFileExist(node.CroppedCachePath()));
  SVxApp::Get()->End();
  EXPECT_FALSE(UTx::DoesFileExist(node.CroppedCachePath()));
  EXPECT_TRUE(UTx::DoesFileExist(longest + u"P"));
}

TEST_F(OlderNode, TheCleanerOfAnotherProcessLeavesOurCaches) {
  cloud.Crop(half, PointCloud::Inside);
  const pid_t other = fork();
  if (other == 0) {
    // The child cannot report through the test framework, so its exit code carries the result.
    // Removing the parent folder succeeds only if the cleaner left it empty, and _exit skips the
    // teardown that belongs to the parent process.
    const bool hasCache = node.ProduceCroppedCache();
    SVxApp::Get()->End();
    std::error_code error;
    _exit(hasCache && fs::remove(CacheFolder().parent_path(), error) ? 0 : 1);  // which must be empty
  }
  // Starts as a failure, in case waitpid never fills it in.
  int status = -1;
  waitpid(other, &status, 0);
  EXPECT_EQ(status, 0);
  EXPECT_TRUE(UTx::DoesFileExist(node.CroppedCachePath()));
}

}  // namespace
