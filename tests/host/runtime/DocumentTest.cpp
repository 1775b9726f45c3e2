/*
 * Saves databases to bytes, loads them again and compares the result with what went in. Fill
 * builds a document whose numbers follow from simple formulas, so the tests can work out the
 * expected content of each object instead of keeping the original. The same document can be
 * written in old versions of two classes, which makes loading fill gaps and run a migrator. Other
 * tests save while an object is being deleted, leave out what nobody uses, and damage the bytes.
 * Counters of living objects show whether anything leaks, so a test must not leave objects alive.
 */
#include "tests/host/runtime/Shapes.h"

#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeNotifier.h"
#include "host/runtime/RSeStoredWhileUsed.h"
#include "tests/support/Objects.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>

namespace {

// Shapes that refer to each other forwards and backwards and share a few paints, and groups that own some of them.
void Fill(RSeDatabase& database, std::int32_t shapeCount, std::int32_t groupCount) {
  RSeSegment* first = database.CreateSegment(u"First");
  RSeSegment* second = database.CreateSegment(u"Second");
  std::vector<Shape*> shapes;
  std::vector<SmartPtr<Paint>> paints;
  for (std::int32_t i = 0; i < groupCount; ++i) {
    paints.push_back(RSe::New<Paint>(first));
    paints.back()->rgb = 0x10000u + i;
    // Makes chains of up to three paints, such as 2 on 1 on 0, and never a ring.
    if (i % 3) paints.back()->undercoat = paints[i - 1];
  }
  for (std::int32_t i = 0; i < shapeCount; ++i) {
    // Odd shapes go to the first segment and even ones to the second, so neighbours refer across
    // segments.
    auto* shape = RSe::New<Shape>(i % 2 ? first : second);
    shape->number = i;
    shape->points.resize(i % 5, OlGePoint3d(i, 0.1 * i, -i));
    shape->size.width = i;
    shape->size.height = 2 * i;
    if (i % 7 == 0) {
      shape->label.reset(RSe::New<Label>(shape));
      shape->label->text = Format(u"shape %d", i);
    }
    // Sharing goes by the remainder, so groupCount must not be zero.
    shape->paint = paints[i % groupCount];
    shapes.push_back(shape);
  }
  for (std::int32_t i = 0; i < shapeCount; ++i) {
    Shape* shape = shapes[i];
    // The last shape leads back to the first, which closes a ring through all of them.
    shape->neighbour = shapes[(i + 1) % shapeCount];
    // These lead both ways: of 900 shapes, number 3 gets 93, 94 and 95, while number 30 gets 30
    // and 31.
    for (std::int32_t k = 0; k < i % 4; ++k) shape->friends.push_back(shapes[(i * 31 + k) % shapeCount]);
    if (i % 10 == 0) shape->distances = {{shapes[(i + 5) % shapeCount], 5}, {shapes[(i + 3) % shapeCount], 3}};
  }
  for (std::int32_t i = 0; i < groupCount; ++i) {
    auto* group = RSe::New<Group>(first);
    group->number = shapeCount + i;
    group->capacity = i;
    for (std::int32_t k = 0; k < 2; ++k) {
      group->members.emplace_back(RSe::New<Shape>(group));
      // Starts at 10000 so that members sort behind the free shapes: AllOf then finds member k of
      // group i at shapeCount + 2 * i + k.
      group->members.back()->number = 10000 + 2 * i + k;
      // A free shape refers to a part of a group, and needs at least as many shapes as groups.
      // Members come after the friends added above.
      shapes[i]->friends.push_back(group->members.back().get());
    }
    group->first = shapes[shapeCount - 1 - i];
  }
  first->AddRoot(RSeRef<RSeIDed>(shapes[1]));
  // Roots count from 1, and this empty one must keep its place so that shapes[0] stays root 2.
  second->AddRoot(RSeRef<RSeIDed>());
  second->AddRoot(RSeRef<RSeIDed>(shapes[0]));
}

// Matches the exact type, so a search for shapes does not bring groups, although a Group is a
// Shape. Sorting by number lets tests use the number as an index, in whatever order the objects
// are stored.
template <class T>
std::vector<T*> AllOf(RSeDatabase& database) {
  std::vector<T*> found;
  for (const auto& segment : database.Segments())
    for (RSeVMeta* object : ObjectsIn(segment.get()))
      if (object->GetMeta() == RSeMeta<T>::Get()) found.push_back(static_cast<T*>(object));
  std::ranges::sort(found, {}, &T::number);
  return found;
}

void ExpectNothingAlive() {
  EXPECT_EQ(Shape::s_alive, 0);
  EXPECT_EQ(Label::s_alive, 0);
  EXPECT_EQ(Paint::s_alive, 0);
}

// As version 0 wrote it: without height.
void SaveOldSize(const void* object, RSeStream& stream) { stream.Write(static_cast<const Size*>(object)->width); }

// As version 0 wrote it: without a capacity.
void SaveOldGroup(const void* object, RSeStream& stream) {
  auto* group = static_cast<const Group*>(object);
  // The part of the base class comes first, then the members after their count, then the
  // reference. Loading reads in this order, so it must not change.
  stream.GetMetaContext().GetBaseMT()->_Save(const_cast<Group*>(group), stream);
  stream.Write(static_cast<std::uint32_t>(group->members.size()));
  for (const RSeOwned<Shape>& member : group->members) stream.Write(member);
  stream._WriteHelper(group->first);
}

// The database ends before the bytes are returned, so whatever lives afterwards comes from loading
// them.
RSeBytes SavedDocument(bool inOldVersions, std::int32_t shapes, std::int32_t groups) {
  RSeDatabase database;
  Fill(database, shapes, groups);
  if (inOldVersions) {
    // Replaces how these two classes are written, for this database and its version 0.
    database.StoreAs(RSeMeta<Size>::Get(), 0, SaveOldSize);
    database.StoreAs(RSeMeta<Group>::Get(), 0, SaveOldGroup);
  }
  return database.Save();
}

bool AreSame(std::span<const std::uint8_t> a, std::span<const std::uint8_t> b) { return std::ranges::equal(a, b); }

TEST(SavedDocument, HasTheSameBytesWhenItIsSavedAsItWasLoaded) {
  RSeDatabase database, loaded;
  RSeSegment* segment = database.CreateSegment(u"Shapes");
  Shape* shapes[3];
  for (Shape*& shape : shapes) shape = RSe::New<Shape>(segment);
  // Skips shapes[1], so writing objects in the order of their references would differ from writing
  // them in turn.
  shapes[0]->neighbour = shapes[2];
  const RSeBytes bytes = database.Save();
  loaded.Restore(bytes);
  EXPECT_TRUE(AreSame(loaded.Save(), bytes));
}

// Whoever hears that it goes may save the document.
TEST(SavedDocument, LacksWhatIsJustGoing) {
  struct Saver : RSeObjectObserver {
    bool OnEvent(const RSeEvent*) override {
      // Runs in the middle of the delete, when the object is still there in part and its neighbour
      // still refers to it.
      bytes = database.Save();
      return true;
    }
    RSeDatabase database;
    RSeBytes bytes;
  } saver;
  RSeSegment* segment = saver.database.CreateSegment(u"Shapes");
  Shape *staying = RSe::New<Shape>(segment), *going = RSe::New<Shape>(segment);
  staying->neighbour = going;
  going->number = 1, going->points.resize(9);
  // The set has two bits for each event, hence the shift by twice its number.
  RSeNotifier::NotifyOnEventTo(going, RSeEventSet{1} << 2 * RSeEvent::ObjectGoes, &saver);
  delete going;
  RSeDatabase loaded;
  loaded.Restore(saver.bytes);
  ASSERT_EQ(AllOf<Shape>(loaded).size(), 1u);
  // The saved file holds neither the object nor a reference to it.
  EXPECT_FALSE(AllOf<Shape>(loaded).front()->neighbour.HasTarget());
}

// Groups stand for themselves here, and all else serves them.
class AllButGroupsWhileUsed : public RSeStoredWhileUsed {
  bool Includes(const RSeMetaType& type) const override { return &type != RSeMeta<Group>::Get(); }
};

// The numbers of the shapes that groups and roots lead to.
std::set<std::int32_t> Used(RSeDatabase& database) {
  std::set<std::int32_t> met;
  // Follows the neighbours until there is none or a number is known already. Without the latter a
  // ring would never end.
  const auto follow = [&](const Shape* shape) {
    while (shape && met.insert(shape->number).second) shape = shape->neighbour.GetTarget();
  };
  for (const Group* group : AllOf<Group>(database)) follow(group);
  // Two of the three segments have no root; their null ends the walk at once.
  for (const auto& segment : database.Segments()) follow(RSe::Cast<Shape>(segment->Root(1).GetTarget()));
  return met;
}

TEST(SavedDocument, HoldsWhatServesOthersWhileItIsUsed) {
  AllButGroupsWhileUsed rule;
  std::minstd_rand random;
  const auto any = [&](const auto& list) { return list[random() % std::size(list)]; };
  for (int round = 0; round < 100; ++round) {
    RSeDatabase database;
    // The rule belongs to a database, so the loaded one needs it too, or saving again could give
    // other bytes.
    database.Interfaces().Add(rule.c_guid, &rule);
    RSeSegment* const segments[] = {database.CreateSegment(u"1"), database.CreateSegment(u"2"),
                                    database.CreateSegment(u"3")};
    std::vector<Shape*> shapes;
    for (std::int32_t i = 0; i < 20; ++i) {
      // Numbers 0, 7 and 14 become groups, which are kept for their own sake.
      shapes.push_back(i % 7 ? RSe::New<Shape>(any(segments)) : RSe::New<Group>(any(segments)));
      shapes.back()->number = i;
      shapes.back()->paint = RSe::New<Paint>(any(segments));
    }
    any(segments)->AddRoot(shapes[1]);
    for (int edit = 0; edit < 3; ++edit) {  // each may bring back what the file before it had lost
      // Draws all neighbours anew, so what nobody reached in one round may be reached in the next.
      for (Shape* shape : shapes) shape->neighbour = any(shapes);
      const RSeBytes bytes = database.Save();
      RSeDatabase loaded;
      loaded.Interfaces().Add(rule.c_guid, &rule);
      loaded.Restore(bytes);
      std::set<std::int32_t> numbers;
      for (const Shape* shape : ObjectsIn<Shape>(loaded)) {
        numbers.insert(shape->number);
        // A paint must be kept for its shape even if it lies in another segment.
        EXPECT_TRUE(shape->paint);
      }
      EXPECT_EQ(numbers, Used(database));
      EXPECT_TRUE(AreSame(loaded.Save(), bytes)) << "as it was loaded";
    }
  }
}

struct DocumentTest : testing::TestWithParam<bool> {
  // Runs when the databases of the test body are gone, so nothing may be alive.
  ~DocumentTest() override { ExpectNothingAlive(); }
};

TEST_P(DocumentTest, ComesBackAsItWas) {
  const bool old = GetParam();
  constexpr std::int32_t c_shapes = 900, c_groups = 50;
  const RSeBytes bytes = SavedDocument(old, c_shapes, c_groups);
  GroupMigrator migrator(u"GroupMigrator");
  RSe::TieMigrator(u"Group", 3, u"GroupMigrator");
  // Static, so a run with the other parameter may have left a count.
  GroupMigrator::s_runs = 0;

  RSeDatabase database;
  ASSERT_EQ(database.Restore(bytes), 0u);
  RSeSegment* first = database.FindSegment(u"First");
  ASSERT_TRUE(first && database.FindSegment(u"Second"));
  EXPECT_FALSE(first->IsLoading());

  const std::vector<Shape*> shapes = AllOf<Shape>(database);
  // The free shapes and two members for each group: 900 + 100. The groups are not among them.
  ASSERT_EQ(shapes.size(), std::size_t{c_shapes + 2 * c_groups});
  for (std::int32_t i = 0; i < c_shapes; ++i) {
    const Shape& shape = *shapes[i];
    ASSERT_EQ(shape.number, i);
    EXPECT_EQ(RSe::SegmentOf(&shape), i % 2 ? first : database.FindSegment(u"Second"));
    ASSERT_EQ(shape.points.size(), std::size_t(i % 5));
    for (const OlGePoint3d& point : shape.points) EXPECT_TRUE(point.x == i && point.y == 0.1 * i && point.z == -i);
    EXPECT_EQ(shape.size.width, i);
    // Version 0 stored no height, and the size then has 1.
    EXPECT_EQ(shape.size.height, old ? 1 : 2 * i);
    EXPECT_EQ(shape.neighbour.GetTarget(), shapes[(i + 1) % c_shapes]);
    ASSERT_EQ(shape.friends.size(), std::size_t(i % 4 + (i < c_groups ? 2 : 0)));
    // Shapes whose number divides by four got no friends of this kind, and their list may be
    // empty; the condition keeps front() away from it.
    EXPECT_EQ(i % 4 ? shape.friends.front().GetTarget() : nullptr, i % 4 ? shapes[i * 31 % c_shapes] : nullptr);
    ASSERT_EQ(shape.distances.size(), i % 10 ? 0u : 2u);
    EXPECT_EQ(i % 10 ? 3 : shape.distances.at(shapes[(i + 3) % c_shapes]), 3);
    EXPECT_EQ(shape.label ? shape.label->text : WString(), i % 7 ? WString() : Format(u"shape %d", i));
    EXPECT_EQ(shape.paint->rgb, 0x10000u + i % c_groups);
    // Compares addresses: shapes 7 and 57 must share one paint, not have two that look alike.
    EXPECT_EQ(shape.paint.get(), shapes[i % c_groups]->paint.get());
  }
  const std::vector<Group*> groups = AllOf<Group>(database);
  ASSERT_EQ(groups.size(), std::size_t{c_groups});
  for (std::int32_t i = 0; i < c_groups; ++i) {
    ASSERT_EQ(groups[i]->members.size(), 2u);
    // Members keep their order: member 1 of group 3 has number 10007 and is found at index 907.
    for (std::int32_t k = 0; k < 2; ++k) EXPECT_EQ(groups[i]->members[k].get(), shapes[c_shapes + 2 * i + k]);
    EXPECT_EQ(groups[i]->number, c_shapes + i);
    EXPECT_EQ(groups[i]->first, shapes[c_shapes - 1 - i]);
    EXPECT_EQ(groups[i]->capacity, old ? 8 : i);  // 8 from the migrator
  }
  // One run serves all fifty groups, and today's data needs none.
  EXPECT_EQ(GroupMigrator::s_runs, old ? 1 : 0);
  EXPECT_EQ(first->Root(1).Target(), shapes[1]);
  EXPECT_FALSE(database.FindSegment(u"Second")->Root(1).HasTarget());
  EXPECT_EQ(database.FindSegment(u"Second")->Root(2).Target(), shapes[0]);
}

// Whatever the bytes are: the document loads, or an exception says that it cannot be read and nothing stays.
void ExpectLoadsOrThrows(std::span<const std::uint8_t> bytes, std::int32_t& loaded) {
  RSeDatabase database;
  try {
    database.Restore(bytes);
    ++loaded;
  } catch (const UTxException& exception) {
    EXPECT_EQ(exception.Code(), UTxException::c_badStoredData);
    // Looked at while the database still exists, so it is Restore that has to clean up and not the
    // destructor. The counters demand that no other document is alive.
    EXPECT_TRUE(database.Segments().empty());
    ExpectNothingAlive();
  }
}

TEST_P(DocumentTest, WithstandsDamage) {
  const RSeBytes bytes = SavedDocument(GetParam(), 60, 8);
  std::mt19937 random(12345);
  // Both ends of the distribution count, hence the -1; below must not be zero.
  const auto any = [&](std::size_t below) { return std::uniform_int_distribution<std::size_t>(0, below - 1)(random); };
  std::int32_t loaded = 0;
  // The length is always below the full one, and no document cut short may load.
  for (std::int32_t i = 0; i < 200; ++i)
    ExpectLoadsOrThrows(std::span<const std::uint8_t>(bytes).first(any(bytes.size())), loaded);
  EXPECT_EQ(loaded, 0);
  for (std::int32_t i = 0; i < 4000; ++i) {
    // A fresh copy each time, so the damage does not add up. Odd rounds change one to four bytes;
    // even rounds clear that many aligned groups of four bytes and put a number below 64 at the
    // start of as many others.
    RSeBytes damaged{std::span<const std::uint8_t>(bytes)};
    // Either a few bytes anywhere, or a small number where an index, a count or a class code may stand.
    for (std::size_t k = any(4) + 1; k > 0; --k)
      if (i % 2) damaged[any(damaged.size())] = static_cast<std::uint8_t>(any(256));
      else
        std::memset(&damaged[any(damaged.size() / 4 - 1) * 4], 0, 4),
            damaged[any(damaged.size() / 4) * 4] = static_cast<std::uint8_t>(any(64));
    ExpectLoadsOrThrows(damaged, loaded);
  }
  EXPECT_GT(loaded, 0);  // much of the data may take any value
}

INSTANTIATE_TEST_SUITE_P(, DocumentTest, testing::Bool(),
                         [](const auto& info) { return info.param ? "OldVersions" : "Today"; });

}  // namespace
