#include "tests/host/runtime/Shapes.h"

#include "host/runtime/RSeNotifier.h"
#include "host/runtime/RSeRow.h"

#include <gtest/gtest.h>

#include <optional>

// Was a kind of Group once, and is a plain Shape now.
class Solo : public Shape {
  RSE_CLASS(Solo)
 public:
  Solo() = default;
  explicit Solo(const RSeStream* stream) : Shape(stream) {}

  std::int32_t pitch = 0;
  bool isTuned = false;

 private:
  UTxResult PostRestore(RSeMetaContext&) {
    isTuned = true;
    return {};
  }
};

template <>
struct RSeRow<Solo> {
  using Parent = Shape;
  static constexpr UTxLiteralStr name = u"Solo";
  static constexpr std::uint16_t version = 2;
  static constexpr UTxLiteralStr formerParent = u"Ancestor";
  static constexpr std::tuple fields{RSeField(&Solo::pitch)};
  static constexpr auto PostRestore = &Solo::PostRestore;
};
RSE_REGISTER(Solo)

// Only there so that old documents can be read.
class Ancestor : public Shape {
  RSE_CLASS(Ancestor)
 public:
  Ancestor() = default;
  explicit Ancestor(const RSeStream* stream) : Shape(stream) {}
};

RSE_REGISTER_PLAIN(Ancestor, Shape)

// Cannot be fixed, ever.
class Broken : public Shape {
  RSE_CLASS(Broken)
 public:
  Broken() = default;
  explicit Broken(const RSeStream* stream) : Shape(stream) {}

 private:
  void FixPtrs(RSeMetaContext&) { UTX_THROW_BAD_DATA(); }
};

template <>
struct RSeRow<Broken> {
  using Parent = Shape;
  static constexpr UTxLiteralStr name = u"Broken";
  static constexpr bool basePartOnly = true;
  static constexpr auto FixPtrs = &Broken::FixPtrs;
};
RSE_REGISTER(Broken)

// What it owns is still a stored index when its base throws.
class BrokenOwner : public Broken {
  RSE_CLASS(BrokenOwner)
 public:
  BrokenOwner() = default;
  explicit BrokenOwner(const RSeStream* stream) : Broken(stream) {}

  RSeOwned<Shape> owned;
};

RSE_REGISTER_FIELDS(BrokenOwner, Broken, RSeField(&Self::owned))

// Counts in a field of its base how often it was saved.
class Veteran : public Shape {
  RSE_CLASS(Veteran)
 public:
  Veteran() = default;
  explicit Veteran(const RSeStream* stream) : Shape(stream) {}
};

template <>
struct RSeRow<Veteran> {
  using Parent = Shape;
  static constexpr UTxLiteralStr name = u"Veteran";
  static constexpr bool basePartOnly = true;
  static void BeforeSave(Veteran* veteran, RSeStream&) { ++veteran->number; }
};
RSE_REGISTER(Veteran)

namespace {

RSeBytes SaveOne(RSeDatabase& database, Shape* shape, std::int32_t number) {
  shape->number = number;
  database.Segments().front()->AddRoot(RSeRef<RSeIDed>(shape));
  return database.Save();
}

Shape* RootOf(const RSeDatabase& database) {
  return static_cast<Shape*>(database.Segments().front()->Root(1).Target());
}

TEST(OldDocument, MayHoldAnotherParentAndANewerVersion) {
  const auto writePitch = [](const void* object, RSeStream& stream) {
    stream.GetMetaContext().GetBaseMT()->_Save(const_cast<void*>(object), stream);
    stream.Write(std::int32_t{440});
    stream.Write(u"what a later version adds"[0]);
  };
  const struct {
    std::uint16_t version;
    const RSeMetaType* parent;
    std::int32_t pitch;  // a version beyond today's reads the base's part only
    std::vector<WString> reduced;
  } cases[] = {{1, RSeMeta<Ancestor>::Get(), 440, {}}, {2, nullptr, 440, {}}, {3, nullptr, 0, {u"Solo"}}};
  for (const auto& test : cases) {
    RSeDatabase old, database;
    RSeSegment* segment = old.CreateSegment(u"Parts");
    auto* solo = RSe::New<Solo>(segment);
    solo->neighbour = RSe::New<Shape>(segment);
    solo->neighbour->number = 8;
    old.StoreAs(RSeMeta<Solo>::Get(), test.version, writePitch, test.parent);
    EXPECT_EQ(database.Restore(SaveOne(old, solo, 7)).reducedClasses, test.reduced);
    auto* restored = RSe::Cast<Solo>(RootOf(database));
    ASSERT_TRUE(restored);
    EXPECT_EQ(restored->number, 7);
    EXPECT_EQ(restored->neighbour->number, 8);
    EXPECT_EQ(restored->pitch, test.pitch);
    EXPECT_EQ(restored->isTuned, test.pitch != 0);
  }
}

// A user who is not told would save it without that.
TEST(NewerDocument, TellsWhichValuesInItsObjectsAreNotRead) {
  RSeDatabase newer, database;
  auto* shape = RSe::New<Shape>(newer.CreateSegment(u"Parts"));
  newer.StoreAs(RSeMeta<Size>::Get(), 2, [](const void*, RSeStream& stream) { stream.Write(3.0); });
  EXPECT_EQ(database.Restore(SaveOne(newer, shape, 7)).reducedClasses, std::vector<WString>{u"Size"});
  EXPECT_EQ(RootOf(database)->number, 7);
}

TEST(OldDocument, CannotNameAParentThatTheClassIsNotMadeOf) {
  RSeDatabase old, database;
  auto* solo = RSe::New<Solo>(old.CreateSegment(u"Parts"));
  old.StoreAs(
      RSeMeta<Solo>::Get(), 1, [](const void*, RSeStream&) {}, RSeMeta<Group>::Get());
  EXPECT_THROW(database.Restore(SaveOne(old, solo, 7)), UTxException);
}

TEST(Restore, AnswersTheFirstErrorAndGoesOn) {
  RSeDatabase saved, database;
  auto* shape = RSe::New<Shape>(saved.CreateSegment(u"Parts"));
  RSe::New<Shape>(shape);
  const RSeBytes bytes = SaveOne(saved, shape, 1);
  Shape::s_postRestored = 0;
  Shape::s_postRestore = 5;
  EXPECT_EQ(database.Restore(bytes), 5u);
  Shape::s_postRestore = {};
  EXPECT_EQ(Shape::s_postRestored, 2);
  EXPECT_EQ(RootOf(database)->number, 1);
}

TEST(Restore, TakesBackWhatCannotBeFixed) {
  const std::int32_t alive = Shape::s_alive;
  RSeDatabase database;
  {
    RSeDatabase saved;
    auto* owner = RSe::New<BrokenOwner>(saved.CreateSegment(u"Parts"));
    owner->owned.reset(RSe::New<Shape>(owner));
    EXPECT_THROW(database.Restore(SaveOne(saved, owner, 1)), UTxException);
  }
  EXPECT_TRUE(database.Segments().empty());
  EXPECT_EQ(Shape::s_alive, alive);
}

TEST(Save, TellsObserversAndStoresWhatTheyAdd) {
  struct Observer : RSeObjectObserver {
    explicit Observer(RSeDatabase& db) : database(db) { RSeNotifier::NotifyOnEventTo(&db, 3, this); }
    bool OnEvent(const RSeEvent* event) override {
      phases.push_back(event->IsPre());
      if (event->IsPre()) RSe::New<Shape>(database.CreateSegment(u"Added"))->number = 9;
      return true;
    }
    RSeDatabase& database;
    std::vector<bool> phases;
  };
  RSeDatabase saved, database;
  auto* shape = RSe::New<Shape>(saved.CreateSegment(u"Parts"));
  shape->neighbour = new (RSeMeta<Shape>::Get(), saved.Segments().front().get(), RSe::Transient) Shape;
  shape->friends = {RSe::New<Shape>(nullptr)};  // in no segment
  const std::unique_ptr<Shape> outside(shape->friends.front().GetTarget());
  Observer observer(saved);
  database.Restore(SaveOne(saved, shape, 1));
  EXPECT_EQ(observer.phases, (std::vector{true, false}));
  RSeSegment* added = database.FindSegment(u"Added");
  ASSERT_TRUE(added);
  added->StartWalk();
  EXPECT_EQ(static_cast<Shape*>(added->NextPlacement()->Object())->number, 9);
  EXPECT_EQ(RootOf(database)->neighbour, RSeRef<Shape>());
  EXPECT_EQ(RootOf(database)->friends.front(), RSeRef<Shape>());
}

TEST(Save, StoresWhatAClassDoesToItsBaseBeforehand) {
  RSeDatabase saved, database;
  database.Restore(SaveOne(saved, RSe::New<Veteran>(saved.CreateSegment(u"Parts")), 1));
  EXPECT_EQ(RootOf(database)->number, 2);
}

// Saving an object may make and delete others, also in segments that are done.
TEST(Save, FollowsObjectsThatComeAndGo) {
  RSeDatabase saved, database;
  RSeSegment* first = saved.CreateSegment(u"First");
  RSeSegment* second = saved.CreateSegment(u"Second");
  auto* root = RSe::New<Shape>(first);
  auto* actor = RSe::New<Solo>(second);
  RSeRef<Shape> doomed(RSe::New<Shape>(second));
  root->neighbour = doomed;
  root->friends = {actor};
  saved.StoreAs(RSeMeta<Solo>::Get(), 2, [&](const void* object, RSeStream& stream) {
    delete doomed.GetTarget();
    auto* late = RSe::New<Shape>(first);  // may lie where the other one lay
    late->number = 33;
    actor->neighbour = late;
    stream.GetMetaContext().GetBaseMT()->_Save(const_cast<void*>(object), stream);
    stream.Write(std::int32_t{1});
  });
  database.Restore(SaveOne(saved, root, 1));
  EXPECT_FALSE(RootOf(database)->neighbour.HasTarget());
  const RSeRef<Shape> late = RootOf(database)->friends.front()->neighbour;
  ASSERT_TRUE(late.HasTarget());
  EXPECT_EQ(late->number, 33);
  EXPECT_EQ(RSe::SegmentOf(late)->Name(), u"First");
}

struct LoggingMigrator : RSeSegmentMigrator {
  using RSeSegmentMigrator::RSeSegmentMigrator;
  void Migrate(RSeSegmentMigrationContext* context) override {
    log += Name() + u":" + context->Segment()->Name() + u" ";
    if (next) RSe::SegmentMigrationContextRSeRef(context->Segment(), next);
  }
  RSeSegmentMigrator* next = nullptr;
  static inline WString log;
};

TEST(Migration, RunsOncePerMigratorAndSegmentInOrderOfAsking) {
  RSeDatabase database;
  RSeSegment* a = database.CreateSegment(u"a");
  RSeSegment* b = database.CreateSegment(u"b");
  LoggingMigrator one(u"one"), two(u"two"), three(u"three"), replaced(u"one"), tied(u"tied");
  RSe::TieMigrator(u"Shape", 7, u"tied");
  RSe::TieMigrator(u"Group", 7, u"tied");
  two.next = &three;
  LoggingMigrator::log.clear();
  auto* queue = RSe::SegmentMigrationContextRSeRef(b, &two);
  ASSERT_TRUE(queue);
  EXPECT_EQ(RSe::SegmentMigrationContextRSeRef(b, &two), queue);
  RSe::SegmentMigrationContextRSeRef(a, RSeSegmentMigrator::Get(u"one"));
  auto* shared = RSe::SegmentMigrationContextRSeRef(a, RSeMeta<Shape>::Get(), 7);
  EXPECT_EQ(RSe::SegmentMigrationContext(a, RSeMeta<Group>::Get(), 7), shared);
  RSe::SegmentMigrationContextRSeRef(a, &two);
  EXPECT_TRUE(RSe::SegmentMigrationContextRSeRef(a, RSeMeta<Shape>::Get(), 8));  // nobody's
  EXPECT_FALSE(RSe::SegmentMigrationContextRSeRef(nullptr, &one));
  EXPECT_FALSE(RSe::SegmentMigrationContextRSeRef(a, nullptr));
  EXPECT_FALSE(RSe::SegmentMigrationContext(b, RSeMeta<Shape>::Get(), 8));
  RSe::RunMigrators();
  EXPECT_EQ(LoggingMigrator::log, u"two:b one:a tied:a two:a three:b three:a ");
  LoggingMigrator::log.clear();
  RSe::RunMigrators();
  EXPECT_EQ(LoggingMigrator::log, u"");
}

TEST(Migration, MayWantAQueueInEverySegmentOfADocument) {
  RSeDatabase saved, database;
  for (const char16_t* name : {u"a", u"b"}) saved.CreateSegment(name);
  const LoggingMigrator early(u"KWxWorkGeometryVisibilityMigrator");
  LoggingMigrator::log.clear();
  database.Restore(saved.Save());
  EXPECT_EQ(LoggingMigrator::log, early.Name() + u":a " + early.Name() + u":b ");
}

TEST(Migration, PacketsStayWithTheirObject) {
  struct Note : RSeMigrationPacket {
    using RSeMigrationPacket::RSeMigrationPacket;
  };
  struct Other : RSeMigrationPacket {
    using RSeMigrationPacket::RSeMigrationPacket;
  };
  auto& packets = RSeMigrationPacket::RSeMigrationPacketManager::Get();
  int object = 0, another = 0;
  const Other other(&object);
  const Note first(&object), second(&object);
  EXPECT_EQ(packets.Find<Note>(&object), &first);
  EXPECT_EQ(packets.Find<Note>(&another), nullptr);
  {
    const Note passing(&another);
    EXPECT_EQ(packets.Find<Note>(&another), &passing);
  }
  EXPECT_EQ(packets.Find<Note>(&another), nullptr);
}

}  // namespace
