/*
 * Checks which occurrences are told of a change, with one reactor for each occurrence of the
 * sample assembly. The records come from a cache of the model as it was at the start; a test then
 * changes the model, and React compares the two and gives back the keys of the reactors that were
 * called. An instance inside sub is shared by both occurrences of sub, so one change there
 * concerns two keys.
 */
#include "SampleCache.h"
#include "host/cachedgraphics/UFRxLWNotification.h"

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <set>
#include <sstream>

namespace {

using Keys = std::multiset<WString>;

struct Reactor : UFRxLWReactor {
  using UFRxLWReactor::UFRxLWReactor;
  std::function<void()> onChange, onDeactivate;

  bool OnChange() override { return onChange(), true; }
  void OnPreDeactivate() override { onDeactivate(); }
  // Gives the reactor an instance again after its reference has been invalidated.
  void Find(UFRxInstance* instance) { m_instanceRef.SetInstance(instance); }
};

// A reactor for every occurrence of a cache that has just been opened.
struct OccurrenceModel : testing::Test, SampleModel {
  UFRxLWNotificationManager& manager = *top.Component()->LWNotificationManager(true);
  std::map<WString, std::unique_ptr<Reactor>> reactors;
  // Holds a key as often as it was told, so a reactor that is called twice fails the comparison.
  Keys told;

  OccurrenceModel() {
    std::stringstream lines;
    Cache().WriteNotificationRecords(lines);
    // Must run before a test changes anything, because the records are what later changes are
    // measured against.
    manager.Load(&lines, {});
    for (const char16_t* key : {u"1", u"1:1", u"1:2", u"2", u"2:1", u"2:2", u"3"})
      Watch(key, manager.CachedRecord(Path(key)));
  }

  UFRxInstance* InstanceAt(const WString& key) { return Path(key).ActiveOccPath(top.Rep()).Last(); }

  void Watch(const WString& key, UFRxLWCachedNotificationRecord* record) {
    // A reactor that the key already has is destroyed here, after the new one has been made.
    Reactor& reactor = *(reactors[key] = std::make_unique<Reactor>(InstanceAt(key), record));
    reactor.onChange = reactor.onDeactivate = [this, key] { told.insert(key); };
  }

  Keys React() {
    manager.React();
    // Empties the list as well, so that the next call tells just what is new.
    return std::exchange(told, {});
  }
};

}  // namespace

TEST_F(OccurrenceModel, ReportsEachChangedOccurrenceOnce) {
  // The changes build on each other in one model, which is why bolt gets stamp 2 after 1. Bolt
  // stands at 1:1, 2:1 and 3 until the sixth change puts nut at 3.
  const std::pair<std::function<void()>, Keys> changes[] = {
      {[] {}, {}},
      {[&] { bolt.Stamp(1); }, {u"1:1", u"2:1", u"3"}},
      {[&] { bolt.Stamp(2), InstanceAt(u"3")->Change(); }, {u"1:1", u"2:1", u"3"}},
      {[&] { InstanceAt(u"1:2")->Change(); }, {u"1:2", u"2:2"}},
      {[&] { sub.Stamp(3); }, {u"1", u"2"}},
      {[&] { InstanceAt(u"3")->SetRep(nut.Rep()); }, {u"3"}},
      {[&] { nut.Stamp(0); }, {}},  // its file is gone: the cache is all there is
  };
  for (const auto& [change, expected] : changes) {
    change();
    EXPECT_EQ(React(), expected);
    EXPECT_EQ(React(), Keys());
  }
}

TEST_F(OccurrenceModel, ARecordRemembersWhatIsShownBeyondItsReactor) {
  bolt.Stamp(1);
  UFRxLWCachedNotificationRecord* record = nullptr;
  // The record leaves its reactor but keeps the old state, so the next reactor that gets it still
  // hears of the new stamp. A second transfer has nothing to give.
  EXPECT_TRUE(reactors[u"3"]->TransferRecord(&record));
  EXPECT_EQ(record, manager.CachedRecord(Path(u"3")));
  EXPECT_FALSE(reactors[u"3"]->TransferRecord(&record));
  Watch(u"3", record);
  Watch(u"2:1", nullptr);  // made from the model as it is now
  EXPECT_EQ(React(), (Keys{u"1:1", u"3"}));
}

TEST_F(OccurrenceModel, RecordsOfASubAssemblyGoBelowItsOccurrence) {
  top.Component()->AddInstance(4, sub.Rep());
  // The numbers are relative to path 4. The first stamp differs from that of bolt, the second
  // agrees with nut, and the third line cannot be read and gives no record.
  std::istringstream lines("1 55\n2 " + std::to_string(nut.Stamp()) + "\n3 x");
  manager.Load(&lines, Path(u"4"));
  for (const char16_t* key : {u"4:1", u"4:2"}) Watch(key, manager.CachedRecord(Path(key)));
  EXPECT_EQ(manager.CachedRecord(Path(u"4:3")), nullptr);
  EXPECT_EQ(React(), Keys{u"4:1"});
}

TEST_F(OccurrenceModel, AReactorWithoutInstanceHearsLaterWhatItHasMissed) {
  reactors[u"3"]->InvalidateUFRxLWxRef();
  bolt.Stamp(1);
  // The change must not be lost here: it is told once the instance has been found again.
  EXPECT_EQ(React().count(u"3"), 0u);
  reactors[u"3"]->Find(InstanceAt(u"3"));
  EXPECT_EQ(React(), Keys{u"3"});
}

TEST_F(OccurrenceModel, ReactorsAndInstancesMayDieAtAnyTime) {
  int calls = 0;
  // Each reactor of a pair destroys the other, which waits for the same call. So one of each pair
  // is called, which makes 2 calls in all. `other` is copied because the function outlives the
  // loop.
  for (const auto& [key, other] : {std::pair(u"1:1", u"2:1"), {u"2:1", u"1:1"}})
    reactors[key]->onChange = [&, other = other] { ++calls, reactors.erase(other); };
  for (const auto& [key, other] : {std::pair(u"1:2", u"2:2"), {u"2:2", u"1:2"}})
    reactors[key]->onDeactivate = [&, other = other] { ++calls, reactors.erase(other); };
  InstanceAt(u"1:1")->Change();
  React();
  InstanceAt(u"1:2")->Deactivate();
  EXPECT_EQ(calls, 2);

  top.Component()->RemoveInstance(3);
  EXPECT_EQ(reactors[u"3"]->Target(), nullptr);
  EXPECT_EQ(top.Component()->Instances(), 2);
}

TEST_F(OccurrenceModel, FollowsPathsAndKnowsWhichAreSuppressed) {
  UFRxActiveOccPath found;
  EXPECT_EQ(Path(u"2:1").ActiveOccPath(top.Rep(), found, nullptr, nullptr, nullptr, nullptr), 1);
  EXPECT_EQ(found.PassiveOccPath(), Path(u"2:1"));
  // A missing occurrence at the top, one within sub, one below a part, and the empty path. `found`
  // still holds 2:1 from before and must be emptied.
  for (const char16_t* key : {u"4", u"2:3", u"3:1", u""})
    EXPECT_TRUE(!top.Rep()->Resolve(Path(key), found, nullptr, nullptr, nullptr, nullptr) && found.IsEmpty());

  const auto isSuppressed = [&](const WString& key) {
    return top.Rep()->IsInstanceSuppressed(InstanceAt(key), Path(key));
  };
  // Suppressed by its path, 1:1 leaves 2:1 alone although both are the same instance. Suppressing
  // the instance itself, as in the next line, reaches 2:2 as well.
  top.Rep()->SetInstanceSuppressed(Path(u"1:1"), true);
  InstanceAt(u"1:2")->Suppressed(true);
  EXPECT_TRUE(isSuppressed(u"1:1") && isSuppressed(u"2:2"));
  EXPECT_FALSE(isSuppressed(u"2:1"));
}
