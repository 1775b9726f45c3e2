/*
 * Follows steps through commit, abort, undo and redo and checks who hears of them, in which order
 * and with which values. Bulletins write two characters per event to a shared log, an action and a
 * name, so "u2u1" reads as two undos. The history of RSeTxnMgr is shared as well, therefore the
 * fixture clears the log before a test and empties the history after it. Later tests let listeners
 * throw, begin transactions or end documents in the middle of a step.
 */
#include "host/runtime/RSeNotifier.h"
#include "host/runtime/RSeTransactions.h"
#include "tests/host/runtime/Shapes.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <stdexcept>
#include <string>
#include <utility>

namespace {

std::string s_log;

struct Bulletin : RSeTxnBulletin {
  // The base constructor hands the bulletin to the manager, which deletes it later; that is why
  // the tests call new and drop the pointer.
  explicit Bulletin(char name, RSeSegment* segment = nullptr)
      : RSeTxnBulletin(nullptr, segment, 0, 1, false), name(name) {}
  ~Bulletin() override { Note('~'); }
  void Commit() override { Note('c'); }
  void Abort() override { Note('a'); }
  void Undo() override { Note('u'); }
  void Redo() override { Note('r'); }
  void Note(char what) { s_log += {what, name}; }
  char name;
};

struct CacheBulletin : Bulletin {
  using Bulletin::Bulletin;
  bool IsForCacheOnly() const override { return true; }
};

struct ActingBulletin : Bulletin {
  using Bulletin::Bulletin;
  void Commit() override { Bulletin::Commit(), Act(); }
  void Abort() override { Bulletin::Abort(), Act(); }
  void Undo() override { Bulletin::Undo(), Act(); }
  void Redo() override { Bulletin::Redo(), Act(); }
  static void Act() {
    // Emptied before the call, so neither a nested event nor an exception lets the action run
    // twice.
    if (s_act) std::exchange(s_act, nullptr)();
  }
  static inline std::function<void()> s_act;  // once
};

struct Cache : RSeTransactedData {
  void InvalidateData() override { ++invalidated; }
  int invalidated = 0;
};

struct TransactionTest : testing::Test {
  TransactionTest() { s_log.clear(); }
  ~TransactionTest() override {
    while (RSeTxnMgr::Undo()) {
    }
    RSeTxnMgr::Begin();  // drops the history
    RSeTxnMgr::Abort();
  }
};

TEST_F(TransactionTest, BulletinsFollowTheirTransaction) {
  new Bulletin('0');  // outside
  EXPECT_EQ(s_log, "");
  RSeTxnMgr::Begin();
  // A bulletin made outside a transaction is committed and deleted by the next Begin.
  EXPECT_EQ(s_log, "c0~0");
  new Bulletin('1');
  new Bulletin('2');
  RSeTxnMgr::Commit();
  EXPECT_TRUE(RSeTxnMgr::Undo());
  EXPECT_TRUE(RSeTxnMgr::Redo());
  EXPECT_FALSE(RSeTxnMgr::Redo());
  // Commit and redo go in order of creation, undo in reverse; the second Redo adds nothing.
  EXPECT_EQ(s_log, "c0~0c1c2u2u1r1r2");
  s_log.clear();
  RSeTxnMgr::Begin();
  new Bulletin('3');
  new Bulletin('4');
  RSeTxnMgr::Abort();
  EXPECT_EQ(s_log.substr(0, 4), "a4a3");
  s_log.clear();
  RSeTxnMgr::Undo();
  RSeTxnMgr::Begin();  // what was undone can no longer be redone
  EXPECT_EQ(s_log, "u2u1~2~1");
  RSeTxnMgr::Abort();
}

TEST_F(TransactionTest, FieldsFollowUndoAndRedo) {
  RSeIDed owner;
  int field = 1;
  const auto change = [&](const RSeIDed& object, int& value, int to) {
    RSeTxnMgr::Keep(&object, value);
    value = to;
  };
  RSeTxnMgr::Begin();
  change(owner, field, 2);
  change(owner, field, 3);
  // Its owner ends first and the number after it. The kept value must go with the owner, or Undo
  // would write to freed memory.
  int* orphan = new int(1);
  {
    const RSeIDed dying;
    change(dying, *orphan, 2);
  }
  delete orphan;
  RSeTxnMgr::Commit();
  RSeTxnMgr::Undo();
  EXPECT_EQ(field, 1);
  RSeTxnMgr::Redo();
  EXPECT_EQ(field, 3);
  RSeTxnMgr::Begin();
  change(owner, field, 4);
  RSeTxnMgr::Abort();
  EXPECT_EQ(field, 3);
}

TEST_F(TransactionTest, WhatChangedInADocumentGoesWithIt) {
  RSeIDed owner;
  int field = 1;
  const auto commit = [](const auto& change) {
    RSeTxnMgr::Begin();
    change();
    RSeTxnMgr::Commit();
  };
  const auto changeField = [&] { RSeTxnMgr::Keep(&owner, field), ++field; };
  commit(changeField);
  {
    RSeDatabase document;
    RSeSegment* segment = document.CreateSegment(u"Model");
    auto* shape = RSe::New<Shape>(segment);
    commit([&] { changeField(), new Bulletin('b', segment); });
    // When the document ends, the kept number goes with the shape. Only a bulletin for caches is
    // left, and a transaction with nothing else is dropped, hence the ~m below.
    commit([&] { RSeTxnMgr::Keep(shape, shape->number), new CacheBulletin('m'); });
    commit([&] { new Bulletin('u', segment); });
    RSeTxnMgr::Undo();
    RSeTxnMgr::Begin();
    new Bulletin('o', segment);
    s_log.clear();
  }
  EXPECT_EQ(s_log, "co~o~b~m") << "what was undone went at the next beginning";
  changeField();
  RSeTxnMgr::Abort();
  // The change after the document's end took the field to 4, and Abort gave back 3. The open
  // transaction thus outlived the document.
  EXPECT_EQ(field, 3);
  RSeTxnMgr::Undo();
  EXPECT_EQ(field, 2);
  RSeTxnMgr::Undo();
  EXPECT_EQ(field, 1);
  EXPECT_FALSE(RSeTxnMgr::Undo());
}

// It ends a document that has not had its turn, and leaves a step of its own, or one that goes with what it answers.
TEST_F(TransactionTest, WhoeverHearsOfAStepMayBeginOthersAndEndDocuments) {
  // Each case prepares the bulletins with before, triggers x with end, and reverts x's own change
  // with takeBack. In the first two cases d is still uncommitted when its document ends, so it is
  // heard as cd, even inside an abort; in the others it was committed earlier and just goes.
  const struct {
    void (*before)();
    void (*end)();
    bool goesBack;
    const char* heard;
    bool (*takeBack)();
  } cases[] = {
      {[] {}, [] { RSeTxnMgr::Commit(); }, false, "cxcd", RSeTxnMgr::Undo},
      {[] {}, [] { RSeTxnMgr::Abort(); }, true, "axcd", RSeTxnMgr::Undo},
      {[] { RSeTxnMgr::Commit(); }, [] { RSeTxnMgr::Undo(); }, true, "ux", RSeTxnMgr::Redo},
      {[] { RSeTxnMgr::Commit(), RSeTxnMgr::Undo(); }, [] { RSeTxnMgr::Redo(); }, false, "rx", RSeTxnMgr::Undo}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.heard);
    const RSeIDed owner;
    int field = 1;
    auto document = std::make_unique<RSeDatabase>();
    RSeSegment* segment = document->CreateSegment(u"Model");
    RSeTxnMgr::Begin();
    // Steps going back are heard in reverse, so d is made first there. Either way x has its turn
    // before d.
    if (each.goesBack) new Bulletin('d', segment);
    new ActingBulletin('x');
    if (!each.goesBack) new Bulletin('d', segment);
    each.before();
    s_log.clear();
    ActingBulletin::s_act = [&] {
      document.reset();
      RSeTxnMgr::Begin();
      RSeTxnMgr::Keep(&owner, field), ++field;
      RSeTxnMgr::Commit();
    };
    each.end();
    std::string heard;
    for (std::size_t i = 0; i < s_log.size(); i += 2)
      if (s_log[i] != '~') heard += s_log.substr(i, 2);
    EXPECT_EQ(heard, each.heard);
    EXPECT_EQ(field, 2);
    EXPECT_TRUE(each.takeBack());
    EXPECT_EQ(field, 1);
  }
}

TEST_F(TransactionTest, LeavesNoStepWhenItsDocumentEndsWhileItIsUndone) {
  auto document = std::make_unique<RSeDatabase>();
  RSeTxnMgr::Begin();
  new ActingBulletin('x', document->CreateSegment(u"Model"));
  RSeTxnMgr::Commit();
  ActingBulletin::s_act = [&] { document.reset(); };
  EXPECT_TRUE(RSeTxnMgr::Undo());
  // The only bulletin went with its document, so nothing is left to redo.
  EXPECT_FALSE(RSeTxnMgr::Redo());
}

TEST_F(TransactionTest, AllStepsHaveTheirTurnThoughAnObserverFails) {
  RSeTransactedPtr<Cache> cache;
  cache.Set(new Cache);
  const auto change = [] {
    RSeTxnMgr::Begin();
    new Bulletin('1');
    new ActingBulletin('x');
    new Bulletin('2');
  };
  change();
  RSeTxnMgr::Commit();
  change();
  const std::pair<void (*)(), const char*> cases[] = {{[] { RSeTxnMgr::Abort(); }, "a2axa1"},
                                                      {[] { RSeTxnMgr::Undo(); }, "u2uxu1"},
                                                      {[] { RSeTxnMgr::Redo(); }, "r1rxr2"},
                                                      {[] { RSeTxnMgr::Undo(); }, "u2uxu1"}};
  for (const auto& [end, heard] : cases) {
    s_log.clear();
    // The exception comes from the middle bulletin. The others are heard all the same, and it
    // still reaches the caller.
    ActingBulletin::s_act = [] { throw std::runtime_error("disk full"); };
    EXPECT_THROW(end(), std::runtime_error);
    EXPECT_EQ(s_log.substr(0, 6), heard);
  }
  EXPECT_EQ(cache.Get()->invalidated, 4);
}

// Whoever hears of `a` changes `b`, and whoever hears of `b` fails. Of a sum that follows from both they hear last.
TEST_F(TransactionTest, TellsOfValuesOnceAllAreBackAndOfEachAsItWas) {
  RSeIDed owner;
  int a = 1, b = 1;
  const auto note = [&](char name) { s_log += name + std::to_string(a) + std::to_string(b) + ' '; };
  const auto setB = [&](int to) {
    RSeTxnMgr::Keep(&owner, b, [&] { note('b'), throw std::runtime_error("disk full"); });
    b = to;
  };
  const auto change = [&](int to) {
    RSeTxnMgr::Begin();
    RSeTxnMgr::Keep(&owner, b);  // which nobody hears of
    for (int step : {to - 1, to}) {
      RSeTxnMgr::Keep(&owner, a, [&] { note('a'), setB(7); });
      a = step;
      // There is no value to swap here, only a listener, and it is heard after those of a and b in
      // both directions.
      RSeTxnMgr::KeepValue(&owner, nullptr, &owner, [&] { note('='); });
      setB(step);
      const RSeIDed dying;
      RSeTxnMgr::KeepValue(&dying, nullptr, &dying, [&] { note('?'); });
    }
  };
  change(3);
  RSeTxnMgr::Commit();
  // In an undo b is heard first, then the listener of a sets it to 7, so = sees 17. In a redo a is
  // heard first and sets b to 7, yet b is heard and left as 3. Values kept twice are told once,
  // and ? does not show, because its owner has ended.
  const struct {
    void (*end)();
    const char* heard;
    int b;
  } cases[] = {{[] { RSeTxnMgr::Undo(); }, "b11 a11 =17 ", 7},
               {[] { RSeTxnMgr::Redo(); }, "a33 b33 =33 ", 3},
               {[] { RSeTxnMgr::Undo(); }, "b17 a17 =17 ", 7},
               {[] { RSeTxnMgr::Redo(); }, "a33 b33 =33 ", 3}};
  for (const auto& each : cases) {
    s_log.clear();
    EXPECT_THROW(each.end(), std::runtime_error);
    EXPECT_EQ(s_log, each.heard);
    EXPECT_EQ(b, each.b);
  }
  change(5);
  s_log.clear();
  EXPECT_THROW(RSeTxnMgr::Abort(), std::runtime_error);
  EXPECT_EQ(s_log, "b33 a33 =37 ");
}

// A value and one that follows it, changed often: in drags, and by undo and redo.
TEST_F(TransactionTest, StaysSmallHoweverOftenValuesChange) {
  struct Follower : RSeObjectObserver {
    explicit Follower(std::function<void()> act) : act(std::move(act)) {}
    bool OnEvent(const RSeEvent*) override {
      RSeTxnMgr::Begin();
      act();
      RSeTxnMgr::Commit();
      return false;
    }
    std::function<void()> act;
  };
  RSeIDed leader, other;
  int value = 0, following = 0, swaps = 0;
  const auto tell = [&] {
    RSeEvent event(&leader, RSeEvent::ObjectChanged, false);
    RSeNotifier::NotifyOf(event);
  };
  Follower follower([&] {
    // The closure holds the other value and exchanges the two at each call, so one closure serves
    // both undo and redo. The address passed with it names the value, so that repeated changes can
    // count as one.
    const auto swap = [&, other = following]() mutable { std::swap(following, other), ++swaps; };
    RSeTxnMgr::KeepValue(&other, swap, &following);
    following = value;
  });
  const auto drag = [&](int from) {
    RSeTxnMgr::Begin();
    for (int to = from + 1; to <= from + 5; ++to) {
      // Tells the follower again, so that it opens transactions in the midst of an undo or redo.
      const auto swap = [&, other = value]() mutable { std::swap(value, other), ++swaps, tell(); };
      RSeTxnMgr::KeepValue(&leader, swap, &value);
      value = to;
      tell();
    }
  };
  drag(0);
  RSeTxnMgr::Commit();
  EXPECT_TRUE(RSeTxnMgr::Undo());
  EXPECT_EQ(swaps, 1);

  RSeNotifier::NotifyOnEventTo(&leader, ~0ull, &follower);
  drag(0);
  RSeTxnMgr::Commit();
  for (int round = 0; round < 5; ++round) {
    // Not reset between the two loops, so the bound of 20 includes the swaps of the undos. The
    // same bounds hold in each round, which shows that the work does not grow.
    swaps = 0;
    while (RSeTxnMgr::Undo()) EXPECT_LE(swaps, 2 * 5);
    EXPECT_EQ(std::pair(value, following), std::pair(0, 0));
    while (RSeTxnMgr::Redo()) EXPECT_LE(swaps, 4 * 5);
    EXPECT_EQ(std::pair(value, following), std::pair(5, 5));
  }
  drag(5);
  RSeTxnMgr::Abort();
  EXPECT_EQ(std::pair(value, following), std::pair(5, 5));
  EXPECT_TRUE(RSeTxnMgr::Undo());
  EXPECT_EQ(following, 5) << "never was what the abort has passed";
}

TEST_F(TransactionTest, CachesNoticeEveryChange) {
  RSeTransactedPtr<Cache> cache;
  cache.Set(new Cache);
  const RSeTransactedPtr<Cache> copy(cache);
  EXPECT_EQ(copy.Get(), nullptr);
  std::vector<std::uint32_t> ids;
  const auto note = [&] { ids.push_back(RSeTxnMgr::GetTxnId(-3)); };
  RSeTxnMgr::Begin(), note();
  note();
  RSeTxnMgr::Commit(), note();
  RSeTxnMgr::Undo(), note();
  RSeTxnMgr::Redo(), note();
  RSeTxnMgr::Begin(), note();
  RSeTxnMgr::Abort(), note();
  // Undo, Redo and Abort invalidate the cache; Begin and Commit do not.
  EXPECT_EQ(cache.Get()->invalidated, 3);
  EXPECT_EQ(ids[0], ids[1]);
  // Only neighbours are compared: each step changes the id, while reading it twice in a row does
  // not.
  for (std::size_t i = 2; i < ids.size(); ++i) EXPECT_NE(ids[i], ids[i - 1]);
  for (std::uint32_t id : ids) EXPECT_NE(id & 0x7fffffff, 0u);
}

}  // namespace
