// A cache that is whole but tells lies may show nonsense. It does no other harm, whatever is done next.

#include "tests/cachedgraphics/OracleFixture.h"
#include "tests/support/CachedScene.h"

#include <random>

namespace {

// Mixes up what a cache says, with the ids that it has, so that the lies meet what is true.
class Forger {
 public:
  // The paths are copied before anything is forged, so that later lies are still filed under keys
  // that the cache really has. The same seed deals the same forgeries.
  Forger(CGx::CacheFile& cache, std::uint32_t seed) : m_cache(cache), m_dice(seed) {
    for (const auto& [path, datum] : cache.metaData) m_paths.push_back(path);
  }

  void Forge() {
    switch (m_dice() % 3) {
      case 0:
        return ForgeItem(AnyOf(m_cache.items));
      case 1:
        return ForgeDatum(*m_cache.metaData[AnyOf(m_paths)]);
      default:
        return ForgeStructure();
    }
  }

  // What was saved after the cache may mean other instances by its ids, and then the cache is not used.
  bool MayBeRefused() const { return m_hasOutdatedAssembly; }

 private:
  template <class T>
  T& AnyOf(std::vector<T>& all) {
    // Needs at least one element, since a remainder by a size of 0 is undefined.
    return all[m_dice() % all.size()];
  }
  // Half of the draws give 0, 1 or 2, the others the id of some leaf, which may itself be forged
  // by then.
  std::uint32_t AnyId() { return m_dice() % 2 ? m_dice() % 3 : AnyOf(m_cache.items).leaf->id; }
  UFRxPassiveOccPath AnyIds() {
    UFRxPassiveOccPath ids;
    for (std::uint32_t count = m_dice() % 5; count > 0; --count) ids.PushBack(AnyId());
    return ids;
  }

  void ForgeItem(TGxCacheItem& item) {
    // The leaf is held by a shared pointer and other items may hold it too, so a copy is changed
    // and put in its place.
    auto leaf = std::make_shared<TGxCacheLeaf>(*item.leaf);
    leaf->id = static_cast<std::int32_t>(AnyId());
    leaf->kind = AnyOf(m_cache.items).leaf->kind;
    item.leaf = leaf;
    item.key = m_dice() % 2 ? AnyOf(m_cache.items).key : AnyOf(m_paths).MakePassiveKey();
    if (m_dice() % 3 == 0) item.key += u"_" + AnyIds().MakePassiveKey();
  }

  void ForgeDatum(CGx::CacheMetaDatum& datum) {
    const UFRxPassiveOccPath ids = AnyIds(), occurrence = AnyOf(m_paths);
    // The remainder binds before the shift, so the flag is a single bit from 1 to 2048.
    const std::uint32_t id = AnyId(), flag = 1u << m_dice() % 12;
    switch (m_dice() % 7) {
      case 0:
        return datum.SetFlag(flag | CGx::InstanceType::WeldBead);
      case 1:
        for (const std::uint32_t each : ids.InstanceIds()) datum.PushPatternPath(each);
        return;
      case 2:
        return datum.PushSuppressedPatternPaths(ids.InstanceIds());
      case 3:
        return datum.PushSketchInstance(ids, {}, id);
      case 4:
        return datum.SetBodyOverrideMap({{occurrence, id}});
      case 5:
        return datum.SetPositionOverrideMap({{occurrence, {true, flag, id, {}}}});
      default:
        datum = *m_cache.metaData[occurrence];
    }
  }

  // A drawn document with instances gets a flag of one of them toggled, and toggling the same bit
  // again takes the lie back. If it has none, one time in four some document other than the first
  // is outdated: of four documents, one with index 1 to 3. There must be at least two.
  void ForgeStructure() {
    std::vector<CGx::CacheFile::Instance>& instances = AnyOf(m_cache.documents).instances;
    if (!instances.empty()) AnyOf(instances).flags ^= 1u << m_dice() % 5;
    else if (m_dice() % 4 == 0) Outdate(m_cache.documents[1 + m_dice() % (m_cache.documents.size() - 1)]);
  }
  void Outdate(CGx::CacheFile::Document& document) {
    // The cache now states another stamp and checksum than it was saved with. For an assembly this
    // is remembered, as the test then accepts that the cache is refused.
    ++document.stamp, ++document.fileChecksum;
    m_hasOutdatedAssembly |= document.type == UFRxDocument::Assembly;
  }

  CGx::CacheFile& m_cache;
  std::mt19937 m_dice;
  std::vector<UFRxPassiveOccPath> m_paths;
  bool m_hasOutdatedAssembly = false;
};

void WorkWithForgery(std::uint32_t seed) {
  const CopiedRig folder;
  // Counted before the workspace opens and compared after the inner block has closed it, so that
  // objects left behind by the forged cache show as a difference.
  const std::size_t transient = handmade::TransientObjects();
  {
    CachedWorkspace workspace(folder.path);
    CGx::CacheFile cache = *workspace.ReadCache(TestRig::c_name).value().file;
    Forger forger(cache, seed);
    for (int i = 0; i < 60; ++i) forger.Forge();
    ASSERT_TRUE(cache.Save(workspace.CachePathOf(TestRig::c_name)));

    const std::unique_ptr<CachedAssembly> rig = workspace.OpenLightWeight(TestRig::c_name);
    ASSERT_TRUE(rig->IsFromCache() || forger.MayBeRefused());
    Canvas canvas(1, 1, 40, 30);
    CanvasView view(canvas, 0, &rig->Root());
    rig->ShowIn(view.Walk(), view.Context());
    view.From(TestRig::c_from).Draw();
    PickAt(view, {0.5, 0.5});

    const TestRig& ids = SavedRig::Shared().ids;
    // The edits follow a first drawing and the same view draws again, so they meet a scene that is
    // already built from the forgery.
    rig->Edit().SetCount(ids.pads, 2);
    workspace.OpenAssembly(Gearbox::c_name)->Delete(ids.housing);
    Part(*workspace.Open(TestRig::c_bed)).SetColor({0, 1, 0, 1});
    view.Draw();
    EXPECT_TRUE(workspace.Save(TestRig::c_name));
  }
  EXPECT_EQ(handmade::TransientObjects(), transient);
}

TEST(ForgedCache, IsShownEditedSavedAndClosed) { WorkWithForgery(1); }

// Looks for new failures: --gtest_also_run_disabled_tests --gtest_shuffle --gtest_repeat=100
TEST(ForgedCache, DISABLED_Any) { WorkWithForgery(testing::UnitTest::GetInstance()->random_seed()); }

}  // namespace
