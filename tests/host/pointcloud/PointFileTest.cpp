/*
 * Tests how point files are written, read and queried. Points go to the disk through Write and
 * come back by three ways: OlPointFile loads all of them, OlCellFile and OlCellQuery read cell by
 * cell, and OlPointCloudEngine delivers chunks into the caller's buffer. NumbersOf reduces points
 * to comparable numbers, so that the results can be held against the source although the cells
 * change the order.
 */
#include "host/pointcloud/cells/OlCellQuery.h"
#include "host/pointcloud/cells/OlPointCloudEngine.h"
#include "tests/host/pointcloud/SampleCloud.h"

#include <cmath>
#include <functional>

namespace {

struct PointFile : testing::Test, CloudFiles {};

TEST_F(PointFile, KeepsEveryRealPointInCellsWhoseBeginningsAreEvenSamples) {
  const std::vector<CellPoint> source = ScatteredPoints(40'000);
  std::vector<CellPoint> given = source;
  std::ranges::sort(given, {}, &CellPoint::z);  // as a scanner delivers them: in order
  // None of these three may come back: one lies at the exact origin, the others have a coordinate
  // that is not finite.
  given.insert(given.end(), {{0, 0, 0, 1}, {NAN, 1, 1, 2}, {1, INFINITY, 1, 3}});
  const WString path = Write(u"a.pts", given, {1, 2, 3});

  OlPointFile loaded;
  ASSERT_EQ(loaded.Load(path), OlOpenCode::Opened);
  EXPECT_EQ(NumbersOf(loaded.points), NumbersOf(source));
  EXPECT_EQ(loaded.offset[2], 3);

  const OlCellFile file(path);
  ASSERT_EQ(file.Cells().size(), 4u);
  for (const OlCell& cell : file.Cells()) {
    // Cells must be compact. Quartering a cloud of 10 by 6 by 3 gives 5 by 3 by 3, a diagonal of
    // about 6.6 against 12, or 0.55 of the whole.
    EXPECT_LT(cell.Box().Diagonal(), 0.6 * file.Head().box.Diagonal());
    std::vector<CellPoint> beginning;
    file.Read(cell, 0, 600, beginning);
    // About a third of the points belong to region 1, so the first 600 of a cell should hold about
    // 200 of them, although the points were given in order of height.
    EXPECT_NEAR(std::ranges::count(beginning, 1u, &CellPoint::region), 200, 50);
  }
}

TEST_F(PointFile, DamageIsRefusedOrCostsOnlyWhatItHit) {
  // The head is followed by the table and then the records. A hundred points fit into one cell, so
  // the records start after a single entry.
  constexpr std::streamoff c_table = sizeof(OlFileHead), c_records = c_table + sizeof(OlCell);
  const struct {
    const char* what;
    std::function<void(const WString&)> damage;
    std::int32_t code;
    std::size_t points;
  } cases[] = {
      {"sound", [](auto&) {}, OlOpenCode::Opened, 100},
      {"missing", DeleteFile, OlOpenCode::Unreadable, 0},
      {"empty", [](auto& path) { Cut(path, 0); }, OlOpenCode::Unreadable, 0},
      {"cut in the head", [](auto& path) { Cut(path, 60); }, OlOpenCode::Unreadable, 0},
      {"cut in the records", [](auto& path) { Cut(path, 1000); }, OlOpenCode::Unreadable, 0},
      {"another kind", [](auto& path) { Overwrite(path, 0, "PNG"); }, OlOpenCode::Unreadable, 0},
      {"newer", [](auto& path) { Overwrite(path, 4, "\2"); }, OlOpenCode::NewerPoints, 0},
      {"garbled box", [](auto& path) { Overwrite(path, 60, "garbled"); }, OlOpenCode::Unreadable, 0},
      {"garbled table", [](auto& path) { Overwrite(path, c_table + 32, "\xff\xff\xff"); }, OlOpenCode::Opened, 0},
      {"garbled record", [](auto& path) { Overwrite(path, c_records, "\xff\xff\xff\xff"); }, OlOpenCode::Opened, 99},
  };
  for (const auto& [what, damage, code, count] : cases) {
    const WString path = Write(u"a.pts", ScatteredPoints(100));
    damage(path);
    const OlCellFile file(path);
    std::vector<CellPoint> points;
    for (const OlCell& cell : file.Cells()) file.Read(cell, 0, cell.count, points);
    EXPECT_EQ(file.OpenCode(), code) << what;
    EXPECT_EQ(points.size(), count) << what;
    // Loading as a whole is stricter than reading by cells: a damaged table or a single bad
    // record, which OlCellFile gets over, makes Load refuse the file.
    EXPECT_EQ(OlPointFile().Load(path) == OlOpenCode::Opened, count == 100) << what;
  }
}

TEST_F(PointFile, AQueryThatCutsManyCellsEstimatesItsCountButDeliversEveryPoint) {
  struct Quarter : OlSieve {
    static bool Wants(const CellPoint& point) { return point.x < 4 && point.color % 4 == 0; }
    // Cells that start at x = 4 or beyond hold nothing wanted and need not be read. The others are
    // never reported as All, since the colour still has to be checked for each point.
    OlCover Cover(const OlCell& cell) const override { return cell.low[0] < 4 ? OlCover::Some : OlCover::None; }
    void Sift(const OlCell&, std::vector<CellPoint>& points) const override {
      std::erase_if(points, std::not_fn(Wants));
    }
  } sieve;
  const std::vector<CellPoint> source = ScatteredPoints(530'000);
  const OlCellFile file(Write(u"a.pts", source));
  // The cloud is made large enough for a second group, so the query has to cross from one to the
  // next.
  ASSERT_EQ(file.Groups().size(), 2u);
  OlCellQuery query(file, sieve);
  std::vector<CellPoint> all, points;
  for (query.Start(1); query.Next(points);) all.insert(all.end(), points.begin(), points.end());
  EXPECT_EQ(NumbersOf(all), NumbersOf(source, sieve.Wants));
  // Count is only an estimate here and may be off by a fiftieth; what was delivered above must be
  // exact.
  EXPECT_NEAR(query.Count(), all.size(), all.size() / 50);
}

struct OlderEngine : PointFile {
  const std::vector<CellPoint> source = ScatteredPoints(40'000);
  OlPointCloudEngine* engine = OlPointCloudEngine::create();
  ~OlderEngine() override { OlPointCloudEngine::destroy(engine); }

  // The caller keeps the state between calls: the first fetch sets it and the later ones continue
  // from it, until a chunk comes back empty. Chunks of 777 do not divide the cells evenly, so they
  // also end within a cell.
  std::vector<CellPoint> Stream(OlPointCloudEngine::Query* query, std::uint64_t budget) {
    std::vector<CellPoint> all, chunk(777);
    std::uint64_t state;
    for (auto count = engine->fetchFirstChunk(query, chunk.data(), 777, budget, state); count;
         count = engine->fetchNextChunk(query, chunk.data(), 777, state))
      all.insert(all.end(), chunk.begin(), chunk.begin() + count);
    return all;
  }
};

TEST_F(OlderEngine, StreamsWhatLiesBetweenFourSidesInTheDataFrame) {
  // The offset moves the cloud by five million in x, and the corners of the view below are given
  // with it added.
  ASSERT_TRUE(engine->openFile(Write(u"a.pts", source, {5e6, 0, 0})));
  PointCloudEngineViewFrustum view;  // its ends lie in the middle of the cloud, and must not cut
  view.setNearUpperLeft(5e6 + 2, 4, 1), view.setFarUpperLeft(5e6 + 2, 4, 2);
  view.setNearLowerLeft(5e6 + 2, 1, 1), view.setFarLowerLeft(5e6 + 2, 1, 2);
  view.setNearLowerRight(5e6 + 7, 1, 1), view.setFarLowerRight(5e6 + 7, 1, 2);
  view.setNearUpperRight(5e6 + 7, 4, 1), view.setFarUpperRight(5e6 + 7, 4, 2);
  auto* filter = engine->createFilter(&view);
  auto* query = engine->createQuery(filter, true);
  // The query goes on using the filter, so this gives up only the test's own hold on it.
  filter->release();

  // The ends of the view at z = 1 and z = 2 are left out of the condition on purpose, since only
  // the four sides count.
  const Numbers inside = NumbersOf(source, [](auto& p) { return p.x > 2 && p.x < 7 && p.y > 1 && p.y < 4; });
  std::uint64_t first, second;
  engine->queryCounts(query, first, second);
  EXPECT_EQ(first, inside.size());
  EXPECT_EQ(NumbersOf(Stream(query, first)), inside);
  // A budget smaller than the result thins it out to about that many points.
  EXPECT_NEAR(Stream(query, 1000).size(), 1000, 100);
  query->release();
}

TEST_F(OlderEngine, OneFillSeesTheWholeCloud) {
  ASSERT_TRUE(engine->openFile(Write(u"a.pts", source)));
  auto* query = engine->createQuery(nullptr, false);
  std::vector<CellPoint> sample(2000);
  EXPECT_EQ(engine->fetchPoints(query, sample.data(), 2000), 2000u);
  // A quarter of the cloud lies beyond both middles, so 500 of 2000 are expected. Points taken
  // from the first cell alone would miss this by far.
  EXPECT_NEAR(std::ranges::count_if(sample, [](auto& p) { return p.x > 5 && p.y > 3; }), 500, 50);
  query->release();
}

TEST_F(OlderEngine, DeliversWhatIsLeftOfAFileThatShrinks) {
  const WString path = Write(u"a.pts", source);
  ASSERT_TRUE(engine->openFile(path));
  auto* query = engine->createQuery(nullptr, false);
  // What remains is the first cell of 10000, half of the second and 7 bytes of a torn record,
  // which must not be delivered.
  Cut(path, sizeof(OlFileHead) + 4 * sizeof(OlCell) + 15'000 * sizeof(CellPoint) + 7);
  EXPECT_EQ(Stream(query, 40'000).size(), 15'000u);
  query->release();
}

TEST_F(OlderEngine, CopiesHaveNamesOfTheirOwnAndReplaceNothing) {
  using Util = OlPointCloudEngineUtil;
  const WString path = Write(u"a.pts", ScatteredPoints(10)), name = Util::ExtractLocalFileName(path);
  EXPECT_TRUE(Util::CopyPointCloudFile(path, folder + name));
  // The copy already exists and must not be overwritten.
  EXPECT_FALSE(Util::CopyPointCloudFile(path, folder + name));
  EXPECT_TRUE(engine->openFile(folder + name));
  EXPECT_NE(Util::ExtractLocalFileName(Write(u"b.pts", ScatteredPoints(10))), name);
  // Another file name or other contents at the same path each lead to a different local name, so
  // copies do not get in each other's way.
  EXPECT_NE(Util::ExtractLocalFileName(Write(u"a.pts", ScatteredPoints(11))), name);
}

}  // namespace
