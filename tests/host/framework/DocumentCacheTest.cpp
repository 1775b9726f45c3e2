/*
 * Checks how a scene document hands out the contents of a cache file, and how an instance in the
 * reference structure leads to its model object. Both tests start from the four sample documents,
 * an empty database and one assembly document on top of it.
 */
#include "host/cachedgraphics/UFRxLWNotification.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/model/AssemblyObjects.h"
#include "host/platform/Files.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "tests/host/cachedgraphics/SampleCache.h"

#include <gtest/gtest.h>

namespace {

// The document keeps to the database it is given, so the database is declared first and destroyed
// after it.
struct DocumentCache : testing::Test, SampleModel {
  RSeDatabase database;
  FWxSceneDoc document{&database, IFxDocument::Assembly};
};

}  // namespace

TEST_F(DocumentCache, IsLentUntilTheLastHolderGoes) {
  const ScratchFolder folder;
  const WString path = folder.path + u"document.cache";
  ASSERT_TRUE(Cache().Save(path));
  ASSERT_TRUE(document.SetCacheFile(path));
  const UTxHolder<Ns::IStorageBase> storage = document.GraphicsCacheStorage();

  UFRxDocument outer;
  document.SetCacheContext(outer.Rep(), Path(u"9"));
  // The context path 9 goes in front of the cached item 2:1.
  EXPECT_TRUE(outer.Component()->LWNotificationManager(false)->CachedRecord(Path(u"9:2:1")));

  // Nothing was saved under this name. The failed call also takes the old cache from the document,
  // yet the storage fetched earlier still has its three items.
  EXPECT_FALSE(document.SetCacheFile(path + u"x"));
  EXPECT_FALSE(document.GraphicsFromCache() || document.GraphicsCacheStorage() || document.CacheMetaData() ||
               document.OccurrenceDataStream());
  EXPECT_EQ(dynamic_cast<TGxCacheItemStorage&>(*storage.object).Items().size(), 3u);
}

TEST_F(DocumentCache, TheModelOfAnInstanceLoadsItsAssemblyAlone) {
  const RSeRef<RDxComponentInstance> model = RSe::New<RDxComponentInstance>(database.CreateSegment(u"AmModel"));
  document.SetInstanceFinder([&](std::uint32_t id) { return id == 2 ? model : RSeRef<RDxComponentInstance>(); });
  sub.SetSceneDocFinder([&](std::int32_t mayLoad) { return mayLoad ? &document : nullptr; });
  // Finding the model of the nut's instance must open the assembly that places it, not the nut
  // itself.
  nut.SetSceneDocFinder([](std::int32_t) -> FWxSceneDoc* { return ADD_FAILURE(), nullptr; });

  EXPECT_EQ(AmRx::InstanceOf(sub.Component()->FindInstance(2)), model);
  // The finder knows id 2 alone, top was given no document finder, and 99 was never added.
  for (const UFRxInstance* other :
       {sub.Component()->FindInstance(1), top.Component()->FindInstance(2), top.Component()->FindInstance(99)})
    EXPECT_FALSE(AmRx::InstanceOf(other).HasTarget());
}
