/*
 * Checks what a cache becomes on its way to bytes and back, and the occurrence model that can be
 * built from it. Most tests start from FullCache, turn it into bytes, and compare or damage what
 * FromBytes reads. Bytes damaged as they stand must be refused; forged ones get a mended checksum
 * first, so that the checks behind the checksum have to do the work. ToBytes in turn must refuse a
 * cache that would not load again.
 */
#include "SampleCache.h"
#include "host/platform/Files.h"
#include "tests/support/ForgedCache.h"

#include <gtest/gtest.h>

#include <bit>
#include <cstring>
#include <functional>
#include <limits>
#include <map>
#include <sstream>

namespace {

using CGx::CacheFile;

// Gives many fields values of their own, so that one lost or swapped in saving shows. The item
// added here is the fourth and has no shape, which covers leaves without geometry.
CacheFile FullCache() {
  CacheFile cache = SampleModel().Cache();
  cache.property = 5;
  cache.applicationData = {1, 2, 3};
  cache.documents[1].fileChecksum = 7;
  cache.items.push_back({u"3", std::make_shared<TGxCacheLeaf>(TGxCacheLeaf{
                                   -4, TGxSceneNode::MeshBody, {1, 2, 3}, {4, 5}, nullptr, At(9), 3, 2, false, true})});
  CGx::CacheMetaDatum& datum = *(cache.metaData[Path(u"1:2")] = std::make_shared<CGx::CacheMetaDatum>());
  datum.SetFlag(CGx::InstanceType::Pattern | CGx::InstanceType::HiddenByUser);
  datum.SetTransform(CGx::Matrix(At(1, 2, 3)));
  datum.PushPatternPath(8), datum.PushPatternPath(9);
  datum.PushSuppressedPatternPaths({8, 10});
  datum.PushSketchInstance(Path(u"4:5"), CGx::Matrix(At(4)), 6);
  datum.SetBodyOverrideMap({{Path(u"1"), 2}, {Path(u"1"), 3}});
  datum.SetPositionOverrideMap({{Path(u"2"), {true, CGx::InstanceType::WorkPlane, 4, CGx::Matrix(At(5))}}});
  return cache;
}

// Finds or makes the record of a document by its path. The pointers it hands out stay valid while
// more records are added, because std::map does not move its elements. Pass it by std::ref, or a
// copy keeps the records to itself.
struct Records {
  std::map<WString, UFRxDocument> byPath;
  UFRxDocument* operator()(const CacheFile::Document& document) { return &byPath[document.path]; }
};

}  // namespace

TEST(CacheFile, LoadsWhatWasSavedAndSharesWhatWasShared) {
  const CacheFile saved = FullCache();
  const ScratchFolder folder;
  const WString path = folder.path + u"sample.cache";
  ASSERT_TRUE(saved.Save(path));
  CacheFile loaded;
  ASSERT_TRUE(loaded.Load(path));

  EXPECT_EQ(loaded.applicationData, saved.applicationData);
  EXPECT_EQ(loaded.documents[1].fileChecksum, 7u);
  EXPECT_EQ(*loaded.metaData.at(Path(u"1:2")), *saved.metaData.at(Path(u"1:2")));
  ASSERT_EQ(loaded.items.size(), 4u);
  EXPECT_EQ(loaded.items[1].key, u"2:1");
  // Compares pointers, not contents: items that shared a leaf when saved must share one again
  // instead of getting a copy each.
  EXPECT_EQ(loaded.items[0].leaf, loaded.items[2].leaf);
  const TGxCacheShape::Piece& faces = loaded.items[0].leaf->shape->Pieces().at(0);
  EXPECT_EQ(faces.indices, CubeFaces().indices);
  // Four points for each of the six sides, as a corner needs another normal on each side that it
  // belongs to.
  EXPECT_EQ(faces.normals.size(), 24u);
  EXPECT_EQ(faces.style.material, c_red);
  const TGxCacheLeaf& mesh = *loaded.items[3].leaf;
  EXPECT_EQ(std::tuple(mesh.id, mesh.kind, mesh.bodyFlags, mesh.secondaryType, mesh.isVisible, mesh.ignoresSlicing),
            std::tuple(-4, TGxSceneNode::MeshBody, 3, 2, false, true));
  EXPECT_TRUE(mesh.customIds.containerId == 3 && mesh.meshIds.meshFeatureId == 5 && mesh.matrix == At(9) &&
              !mesh.shape);

  CGx::CacheStorage storage(path), missing(path + u"x");
  std::int32_t property = 0;
  EXPECT_TRUE(storage.ReadProperty(CGx::CacheProperty, &property) && storage.GetQVRCacheStorage(false));
  EXPECT_EQ(property, 5);
  EXPECT_FALSE(missing.IsOpen() || missing.GetQVRCacheStorage(false) ||
               missing.ReadProperty(CGx::CacheProperty, &property));
}

TEST(CacheFile, OlderOnesHaveNoChecksumsOfFiles) {
  std::vector<std::uint8_t> bytes = FullCache().ToBytes();
  // Cuts 4 bytes and 8 more per document off the end, which is 36 bytes for 4 documents. What
  // stands before them must still load, with 0 as the checksum of each file.
  bytes.resize(bytes.size() - 4 - 8 * FullCache().documents.size());
  MendChecksum(bytes);
  CacheFile loaded;
  ASSERT_TRUE(loaded.FromBytes(bytes));
  EXPECT_EQ(loaded.applicationData, FullCache().applicationData);
  EXPECT_EQ(loaded.documents[1].fileChecksum, 0u);
}

TEST(CacheFile, RefusesEveryChangedMissingOrAddedByte) {
  const std::vector<std::uint8_t> whole = FullCache().ToBytes();
  CacheFile cache;
  for (std::size_t i = 0; i < whole.size(); ++i) {
    std::vector<std::uint8_t> changed = whole;
    // Flips one bit per byte, and another one from byte to byte: at i = 10 it is bit 2, so the
    // value changes by 4. The line after next tries the first i bytes alone, beginning with none.
    changed[i] ^= 1 << i % 8;
    ASSERT_FALSE(cache.FromBytes(changed)) << i;
    ASSERT_FALSE(cache.FromBytes(std::span(whole).first(i))) << i;
  }
  // These changes come with a right checksum, so the first bytes and the length must be checked
  // for themselves.
  for (const auto& forge : std::initializer_list<std::function<void(std::vector<std::uint8_t>&)>>{
           [](auto& bytes) { bytes[0] = 'D'; }, [](auto& bytes) { ++bytes[4]; },
           [](auto& bytes) { bytes.push_back(0); }}) {
    std::vector<std::uint8_t> forged = whole;
    forge(forged);
    MendChecksum(forged);
    EXPECT_FALSE(cache.FromBytes(forged));
  }
  // The same cache went through all the refused loads, so none of them may leave half of its
  // content behind.
  EXPECT_TRUE(cache.documents.empty() && cache.items.empty());
}

TEST(CacheFile, WhatAForgedFileLoadsCanBeUsed) {
  const std::vector<std::uint8_t> whole = FullCache().ToBytes();
  std::size_t loaded = 0;
  for (std::size_t i = 0; i < whole.size() - 8; ++i) {
    std::vector<std::uint8_t> forged = whole;
    // Two of three bytes become 255; the third becomes 0, or 1 if it was 0. So byte 4 turns into
    // 255, and byte 3 with the value 5 into 0. This makes huge counts and indices as well as
    // missing ones.
    forged[i] = i % 3 ? 0xFF : forged[i] ? 0 : 1;
    MendChecksum(forged);
    CacheFile cache;
    // A refusal is a good answer here. What does load has to survive building, writing, picking
    // and saving.
    if (!cache.FromBytes(forged)) continue;
    ++loaded;
    Records records;
    cache.BuildStructure(std::ref(records));
    std::ostringstream lines;
    cache.WriteNotificationRecords(lines);
    TGxCacheShape::Hits hits;
    for (const TGxCacheItem& item : cache.items)
      if (item.leaf->shape) item.leaf->shape->Pick({{{0, 0, 9}, {0, 0, -9}}, {0, 0, 9}, 1}, hits);
    ASSERT_FALSE(cache.ToBytes().empty()) << i;
  }
  EXPECT_GT(loaded, whole.size() / 2);  // so the checksum was not what stopped them
}

TEST(CacheFile, SavesNothingThatWouldNotLoad) {
  // A chain of documents in which each holds the next one `each` times, so occurrences multiply
  // while the file stays small. With 30 levels and 2 instances there are 1 + 2 + 4 + ... + 2^29,
  // about 1.07 billion; with 1000 levels and 1 instance there is one very deep path.
  const auto doubling = [](std::uint32_t levels, std::uint32_t each) {
    return [=](CacheFile& cache) {
      cache.documents.assign(levels, {u"", UFRxDocument::Assembly});
      for (std::uint32_t level = 1; level < levels; ++level)
        for (std::uint32_t id = 1; id <= each; ++id) cache.documents[level - 1].instances.push_back({id, u"", level});
    };
  };
  // Spoils one thing in a cube that is otherwise in order, so that nothing else can be the reason
  // for the refusal. Its points have the indices 0 to 23, hence 24 below is the first one too
  // many.
  const auto withPiece = [](auto spoil) {
    return [=](CacheFile& cache) {
      TGxCacheShape::Piece piece = CubeFaces();
      spoil(piece);
      const auto shape = std::make_shared<TGxCacheShape>(std::vector{piece}, BBox());
      cache.items[0].leaf = std::make_shared<TGxCacheLeaf>(TGxCacheLeaf{.shape = shape});
    };
  };
  constexpr float c_noNumber = std::numeric_limits<float>::quiet_NaN();
  const std::pair<const char*, std::function<void(CacheFile&)>> faults[] = {
      {"a circle", [](CacheFile& c) { c.documents[1].instances[0].document = 0; }},
      {"an unknown document", [](CacheFile& c) { c.documents[1].instances[0].document = 9; }},
      {"an id twice", [](CacheFile& c) { c.documents[0].instances[1].id = 1; }},
      {"a billion occurrences", doubling(30, 2)},
      {"a thousand levels", doubling(1000, 1)},
      {"no leaf", [](CacheFile& c) { c.items[0].leaf = nullptr; }},
      {"a place that is no number",
       [=](CacheFile& c) { c.metaData.begin()->second->SetTransform(CGx::Matrix(At(c_noNumber))); }},
      {"an index beyond the points", withPiece([](auto& piece) { piece.indices[0] = 24; })},
      {"too few normals", withPiece([](auto& piece) { piece.normals.pop_back(); })},
      {"a point that is no number", withPiece([=](auto& piece) { piece.points[0].x = c_noNumber; })},
  };
  for (const auto& [fault, spoil] : faults) {
    // A new cache for each fault, or an earlier fault would hide that a later one goes unnoticed.
    CacheFile cache = FullCache();
    spoil(cache);
    EXPECT_TRUE(cache.ToBytes().empty()) << fault;
  }
}

TEST(CacheFile, AnOccurrenceAddsLessThan500Bytes) {
  SampleModel model;
  const std::size_t before = model.Cache().ToBytes().size();
  constexpr std::uint32_t c_first = 10'000, c_count = 200;
  for (std::uint32_t id = c_first; id < c_first + c_count; ++id)
    model.top.Component()->AddInstance(id, model.bolt.Rep()).Name(u"Hexagon head bolt M8 x 40:10000");
  CacheFile cache = model.Cache();
  for (std::uint32_t id = c_first; id < c_first + c_count; ++id) {
    UFRxPassiveOccPath path;
    path.PushBack(id);
    cache.metaData[path] = std::make_shared<CGx::CacheMetaDatum>();
    // Ten items for one occurrence, which share the leaf of the first item. The shape is therefore
    // no part of the growth that is measured.
    cache.items.insert(cache.items.end(), 10, {path.MakePassiveKey(), TGxCacheItem(cache.items[0]).leaf});
  }
  // The division drops the remainder, so the 200 occurrences may add up to 99,999 bytes together.
  EXPECT_LT((cache.ToBytes().size() - before) / c_count, 500u);
}

TEST(CacheFile, BuildsTheOccurrenceModelAndLeavesKnownRecordsAlone) {
  SampleModel model;
  model.top.Component()->FindInstance(2)->Suppressed(true);
  model.top.Component()->FindInstance(3)->IsLocal(true);
  model.sub.Component()->AddInstance(3, model.top.Rep());  // a circle
  CacheFile cache;
  ASSERT_TRUE(cache.FromBytes(model.Cache().ToBytes()));

  Records records;
  // This record exists before the structure is built, and its stamp must still be 777 afterwards,
  // not the one in the cache.
  records.byPath[u"bolt"].Stamp(777);  // saved since
  cache.BuildStructure([&](const CacheFile::Document& d) { return d.path == u"nut" ? nullptr : records(d); });
  const UFRxRep& top = *records.byPath[u"top"].Rep();
  // Resolves the key anew at each call, so that it also tells what has become of the model after
  // the second build.
  const auto at = [&](const WString& key) { return top.Resolve(Path(key)).Last(); };
  EXPECT_EQ(at(u"1")->Name(), u"sub:1");
  EXPECT_EQ(at(u"1")->RefdDocument()->Stamp(), model.sub.Stamp());
  EXPECT_TRUE(at(u"2")->Suppressed() && at(u"3")->IsLocal());
  EXPECT_EQ(at(u"2:1")->Rep(), at(u"3")->Rep());
  EXPECT_EQ(at(u"3")->RefdDocument()->Type(), UFRxDocument::Part);
  EXPECT_EQ(at(u"3")->RefdDocument()->Stamp(), 777u);
  // The lookup gave no record for nut, which is 1:2, and 1:3 would lead from sub back to top. Both
  // stay as occurrences, but without anything behind them.
  for (const char16_t* key : {u"1:2", u"1:3"}) EXPECT_TRUE(at(key)->Unresolved() && !at(key)->Rep());

  // By now the record of top is known, so building again must not bring back the instance that has
  // been removed from it.
  top.Component()->RemoveInstance(3);
  cache.BuildStructure(std::ref(records));
  EXPECT_EQ(at(u"3"), nullptr);
}
