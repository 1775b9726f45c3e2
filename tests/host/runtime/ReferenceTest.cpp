#include "host/runtime/RSeNotifier.h"
#include "tests/host/runtime/Shapes.h"

#include <gtest/gtest.h>

#include <set>
#include <thread>

namespace {

struct State {
  bool hasTarget, isLoaded, isDeleted, isUnresolved;
  bool operator==(const State&) const = default;
};
State StateOf(const RSeRefBase& ref) {
  return {ref.HasTarget(), ref.IsLoaded(), ref.IsTargetDeleted(), ref.IsTargetUnresolved()};
}

TEST(Reference, TellsWhatBecameOfItsTarget) {
  Shape here;
  auto* gone = new Shape;
  const RSeRefBase deleted(gone);
  delete gone;
  const RSeRefBase elsewhere = RSeRefBase::Unloaded([&] { return &here; });
  const RSeRefBase lost = RSeRefBase::Unloaded([] { return nullptr; });

  EXPECT_EQ(StateOf({}), (State{false, false, false, false}));
  EXPECT_EQ(StateOf(RSeRefBase::FromStoredIndex(5)), (State{false, false, false, false}));
  EXPECT_EQ(StateOf(&here), (State{true, true, false, false}));
  EXPECT_EQ(StateOf(deleted), (State{false, false, true, false}));
  EXPECT_EQ(StateOf(elsewhere), (State{true, false, false, false}));

  EXPECT_EQ(elsewhere.Target(), &here);
  EXPECT_EQ(StateOf(elsewhere), (State{true, true, false, false}));
  EXPECT_EQ(lost.Target(), nullptr);
  EXPECT_EQ(StateOf(lost), (State{false, false, false, true}));
  EXPECT_EQ(deleted.Target(), nullptr);
  EXPECT_EQ(RSeRefBase::FromStoredIndex(5).Target(), nullptr);
}

TEST(Reference, KeepsItsValueThroughLoadAndDeletion) {
  auto* made = new Shape;
  std::map<RSeRef<Shape>, int> byRef;
  const RSeRef<Shape> late(RSeRefBase::Unloaded([made] { return made; }));
  byRef[late] = 1;
  late.LoadTarget();
  EXPECT_EQ(byRef.at(late), 1);
  EXPECT_EQ(late, RSeRef<Shape>(made));  // the same slot
  delete made;
  EXPECT_TRUE(late.IsTargetDeleted());
  EXPECT_EQ(byRef.at(late), 1);

  // The next object may lie at the same address and is another one all the same.
  const RSeIDed other;
  EXPECT_NE(late, RSeRefBase(&other));
  const RSeIDed copy(other);
  EXPECT_NE(RSeRefBase(&copy), RSeRefBase(&other));
}

TEST(Reference, OfALoadedTargetThatRefersToItselfNoticesDeletionToo) {
  auto* made = new Shape;
  made->neighbour = made;
  const RSeRefBase late = RSeRefBase::Unloaded([made] { return made; });
  late.LoadTarget();
  delete made;
  EXPECT_TRUE(late.IsTargetDeleted());
}

class Unseen;
TEST(Reference, ConvertsUpwardsAlsoForDeclaredClasses) {
  Group group;
  const RSeRef<Group> ref(&group);
  const RSeRef<Shape> shape = ref;
  const RSeRef<RSeIDed> any = shape;
  EXPECT_EQ(RSeRef<Group>(any).GetTarget(), &group);
  const RSeRef<RSeIDed> unseen = RSeRef<Unseen>();
  EXPECT_FALSE(unseen.HasTarget());
  static_assert(std::is_convertible_v<RSeRef<Group>, RSeRef<Shape>>);
  static_assert(!std::is_convertible_v<RSeRef<Shape>, RSeRef<Group>>);
  static_assert(std::is_constructible_v<RSeRef<Group>, RSeRef<Shape>>);
  static_assert(std::is_trivially_copyable_v<RSeRef<Shape>> && sizeof(RSeRef<Shape>) == 8);
}

TEST(Reference, ConvertsDownwardsOnlyToTheClassOfItsTarget) {
  Shape shape;
  EXPECT_EQ(RSeRef<Group>(RSeRef<Shape>(&shape)), RSeRef<Group>());
  EXPECT_EQ(RSeRef<Label>(RSeRefBase(&shape)), RSeRef<Label>());
  EXPECT_EQ(RSeRef<Unseen>::UncheckedCast(&shape), RSeRefBase(&shape));

  auto* gone = new Shape;
  const RSeRefBase deleted(gone);
  delete gone;
  const RSeRefBase unloaded = RSeRefBase::Unloaded([&] { return &shape; });
  for (const RSeRefBase& ref : {deleted, unloaded, RSeRefBase::FromStoredIndex(5)}) EXPECT_EQ(RSeRef<Group>(ref), ref);
  EXPECT_FALSE(unloaded.IsLoaded());
}

// More objects than one slot has generations.
TEST(Reference, StaysDeletedWhileItsSlotServesOthers) {
  const RSeRefBase first = RSeRefBase(std::make_unique<RSeIDed>().get());
  std::set<const RSeSlot*> slots;
  for (std::int32_t i = 0; i < 70000; ++i) {
    const RSeIDed object;
    const RSeRefBase ref(&object);
    slots.insert(RSeSlot::Of(ref.Value()));
    ASSERT_TRUE(ref != first && ref.Target() == &object && first.IsTargetDeleted() && !first.Target());
  }
  EXPECT_LE(slots.size(), 3u);
}

struct Listener : RSeObjectObserver {
  bool OnEvent(const RSeEvent* event) override { return changes += event->Event() == RSeEvent::ObjectChanged; }
  std::int32_t changes = 0;
};

void Change(const RSeRefBase& subject) {
  RSeEvent event(RSeRef<RSeIDed>(subject), RSeEvent::ObjectChanged, false);
  RSeNotifier::NotifyOf(event);
}

TEST(Reference, ThatIsDeletedReachesNoObserverOfTheNextTarget) {
  const RSeRefBase old = RSeRefBase(std::make_unique<RSeIDed>().get());
  const RSeIDed next;
  Listener listener;
  RSeNotifier::NotifyOnEventTo(&next, ~RSeEventSet(), &listener);
  Change(old);
  RSeNotifier::EraseObserverOf(RSeRef<RSeIDed>(old), &listener);
  Change(&next);
  EXPECT_EQ(listener.changes, 1);
}

TEST(Reference, IntoAnotherDocumentLoadsItOnlyWhenAsked) {
  RSeBytes file;
  {
    RSeDatabase saved;
    RSeSegment* segment = saved.CreateSegment(u"Part");
    segment->AddRoot(RSe::New<Shape>(segment));
    file = saved.Save();
  }
  RSeDatabase part, assembly;
  const auto open = [&] {
    if (part.Segments().empty()) part.Restore(file);
    return part.FindSegment(u"Part")->Root(1).Target();
  };
  RSeSegment* segment = assembly.CreateSegment(u"Assembly");
  const RSeRef<Shape> asked(RSeRefBase::Unloaded(open, segment)), neverAsked(RSeRefBase::Unloaded(open, segment));
  RSe::New<Shape>(segment)->neighbour = asked;
  Listener listener;
  RSeNotifier::NotifyOnEventTo(asked, ~RSeEventSet(), &listener);
  assembly.Save();
  EXPECT_TRUE(part.Segments().empty());

  const RSeRef<Shape> direct = asked.GetTarget();
  EXPECT_EQ(RSe::DatabaseOf(direct), &part);
  Change(direct);
  EXPECT_EQ(listener.changes, 1);

  assembly.Clear();
  EXPECT_TRUE(asked.IsTargetDeleted() && neverAsked.IsTargetDeleted() && direct.IsLoaded());
  EXPECT_FALSE(listener.HasSubject());
}

TEST(Reference, SurvivesALoaderThatThrowsOrAsksForIt) {
  Shape shape;
  bool isReadable = false;
  RSeRefBase ref;
  ref = RSeRefBase::Unloaded([&]() -> RSeIDed* {
    if (!isReadable) UTX_THROW_BAD_DATA();
    EXPECT_FALSE(ref.Target());
    return &shape;
  });
  EXPECT_THROW(ref.Target(), UTxException);
  isReadable = true;
  EXPECT_EQ(ref.Target(), &shape);
}

TEST(Reference, HasOneSlotAmongSeveralThreads) {
  for (int round = 0; round < 50; ++round) {
    Shape shape;
    std::array<RSeRefBase, 3> refs;
    std::vector<std::thread> threads;
    for (RSeRefBase& ref : refs) threads.emplace_back([&] { ref = &shape; });
    for (std::thread& thread : threads) thread.join();
    ASSERT_EQ(refs[0], refs[1]);
    ASSERT_EQ(refs[1], refs[2]);
  }
}

TEST(Reference, ThatOwnsEndsItsTargetOnce) {
  const std::int32_t before = Label::s_alive;
  {
    RSeOwningRef<Label> owner(new Label);
    const RSeRef<Label> first = owner;
    owner.Reset(first);
    EXPECT_TRUE(first.HasTarget());
    owner.Reset(new Label);
    EXPECT_TRUE(first.IsTargetDeleted() && owner.HasTarget());
    delete owner.GetTarget();  // by somebody else
    EXPECT_FALSE(owner.HasTarget());

    owner.Reset(new Label);
    const std::unique_ptr<Label> givenUp(owner.Exchange(new Label).GetTarget());
    RSeOwningRef<Label> heir = std::move(owner);
    EXPECT_FALSE(owner.HasTarget());
    owner = std::move(heir);
    EXPECT_EQ(Label::s_alive, before + 2);
  }
  EXPECT_EQ(Label::s_alive, before);
}

TEST(SmartPointer, CountsAndParksStoredIndices) {
  const std::int32_t before = Paint::s_alive;
  SmartPtr<Paint> first = new Paint;
  SmartPtr<RSeCountedObj> second = first;
  first = *&first;
  EXPECT_EQ(first->UseCount(), 2);
  EXPECT_TRUE(first == SmartPtr<Paint>(first.get()));
  first = SmartPtr<Paint>::FromStoredIndex(9);
  EXPECT_FALSE(first);
  EXPECT_EQ(first.StoredIndex(), 9u);
  EXPECT_EQ(Paint::s_alive, before + 1);
  second = nullptr;
  EXPECT_EQ(Paint::s_alive, before);
}

}  // namespace
