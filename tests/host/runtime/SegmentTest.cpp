/*
 * Checks what a segment knows of the objects placed in it: which segment an address belongs to,
 * what a new object takes over from its owner, and what remains after a failure or at the end.
 * Objects get their place through RSe::New, placement new or a descriptor's Construct, and
 * RSe::SegmentOf then finds the segment from an address alone. Machine logs its destructions in a
 * static list that all tests share, so the test that reads it clears it first. The last tests turn
 * to descriptors, which make adjacent objects and decide what is a base of what.
 */
#include "tests/host/runtime/Shapes.h"

#include "host/runtime/RSeNotifier.h"
#include "host/runtime/RSeRow.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace {

// Has a member that is an object itself, a second base, and looks around while it is made.
class Machine : public RSeIDed, public RSeObjectObserver {
  RSE_CLASS(Machine)
 public:
  // SegmentOf is asked before the constructor has finished, so the segment must know the address
  // before construction starts, not only after New returns.
  explicit Machine(RSeVMeta* first = nullptr) : part(first), segmentSeen(RSe::SegmentOf(this)) {}
  explicit Machine(const RSeStream*) : Machine() {}
  // Throws only after the delegated constructor is done. By then the object counts as constructed,
  // so the destructor runs and logs it before the exception leaves.
  Machine(bool mayThrow, std::int32_t) : Machine() {
    if (mayThrow) throw std::runtime_error("machine");
  }
  ~Machine() override { s_log.push_back(this); }

  RSeVMeta* part;
  RSeSegment* segmentSeen;
  Shape inner;
  static inline std::vector<const void*> s_log;
};

class Anchor : public RSeIDed {
  RSE_CLASS(Anchor)
 public:
  Anchor() = default;
  explicit Anchor(const RSeStream* stream) : RSeIDed(stream) {}
};

// Is never stored.
class Ghost : public RSeIDed {
  RSE_CLASS(Ghost)
 public:
  explicit Ghost(const RSeStream* stream = nullptr) : RSeIDed(stream) {}
};

std::int32_t Throws() { throw std::runtime_error("argument"); }

}  // namespace

RSE_REGISTER_PLAIN(Machine, RSeIDed)
RSE_REGISTER_PLAIN(Anchor, RSeIDed)
RSE_REGISTER_TRANSIENT(Ghost, RSeIDed)

namespace {

// Is made before the classes are registered, and ends after they have gone.
[[gnu::init_priority(200)]] struct Lasting {
  // The object is made while its class is still unregistered, which New has to bear. The reference
  // ends before the database, as it is declared after it.
  Lasting() { anchor = RSe::New<Anchor>(database.CreateSegment(u"Lasting")); }
  RSeDatabase database;
  RSeRef<Anchor> anchor;
} s_lasting;

TEST(Segment, ServesStaticObjectsOfAnyOrder) {
  EXPECT_EQ(RSe::SegmentOf(s_lasting.anchor), s_lasting.database.FindSegment(u"Lasting"));
  EXPECT_TRUE(RSe::Cast<Anchor>(s_lasting.anchor.GetTarget()));
}

std::size_t CountIn(RSeSegment* segment) {
  std::size_t count = 0;
  for (segment->StartWalk(); segment->NextPlacement();) ++count;
  return count;
}

TEST(Segment, KnowsEveryAddressInsideItsObjects) {
  RSeDatabase database;
  RSeSegment* segment = database.CreateSegment(u"Parts");
  auto* machine = RSe::New<Machine>(segment, RSe::New<Shape>(database.CreateSegment(u"Others")));
  EXPECT_EQ(machine->segmentSeen, segment);
  EXPECT_EQ(RSe::SegmentOf(machine), segment);
  EXPECT_EQ(RSe::SegmentOf(&machine->inner), segment);
  EXPECT_EQ(RSe::SegmentOf(&machine->inner.number), segment);
  // The second base lies at another address than the machine itself, and still leads to the same
  // segment.
  EXPECT_EQ(RSe::SegmentOf(static_cast<RSeObjectObserver*>(machine)), segment);
  EXPECT_EQ(RSe::SegmentOf(RSeRefBase(machine)), segment);
  EXPECT_EQ(RSe::SegmentOf(machine->part), database.FindSegment(u"Others"));
  EXPECT_EQ(RSe::DatabaseOf(machine), &database);
  EXPECT_EQ(RSe::DatabaseOf(segment), &database);
  EXPECT_EQ(RSe::SegmentOf(&database), segment);

  const std::vector<const void*> addresses{machine, &machine->inner};
  delete machine;
  for (const void* address : addresses) EXPECT_EQ(RSe::SegmentOf(address), nullptr);
  EXPECT_EQ(CountIn(segment), 0u);

  const Machine outside;
  EXPECT_EQ(RSe::SegmentOf(&outside), nullptr);
  EXPECT_EQ(RSe::SegmentOf(&outside.inner), nullptr);
}

TEST(Segment, NewObjectsTakeOverPlaceAndStorageOfTheirOwner) {
  RSeDatabase database;
  RSeSegment* segment = database.CreateSegment(u"Parts");
  auto* saved = RSe::New<Machine>(segment);
  auto* passing = new (RSeMeta<Machine>::Get(), segment, RSe::Transient) Machine;
  // An address inside an object can stand for the owner: here a member, below a reference or the
  // object itself. The new shape joins the owner's segment and persists only if the owner does.
  EXPECT_TRUE(RSe::CanPersist(RSe::New<Shape>(&saved->inner)));
  EXPECT_FALSE(RSe::CanPersist(RSe::New<Shape>(RSeRefBase(&passing->inner))));
  EXPECT_EQ(RSe::SegmentOf(RSe::New<Shape>(passing)), segment);
  // The ghost is placed without a word on storage; its registration as transient is enough to pass
  // on.
  EXPECT_FALSE(RSe::CanPersist(RSe::New<Shape>(RSe::New<Ghost>(segment))));
  const std::unique_ptr<Shape> onHeap(RSe::New<Shape>(nullptr));
  EXPECT_EQ(RSe::SegmentOf(onHeap.get()), nullptr);
  const std::unique_ptr<Shape> drifting(RSe::New<Shape>(RSe::TransientSegment()));
  EXPECT_FALSE(RSe::CanPersist(drifting.get()));
}

TEST(Segment, ForgetsWhatCouldNotBeConstructed) {
  RSeDatabase database;
  RSeSegment* segment = database.CreateSegment(u"Parts");
  EXPECT_THROW(RSe::New<Machine>(segment, true, 0), std::runtime_error);
  // The allocation comes before the arguments are evaluated, so Throws leaves a placement with no
  // object in it. The segment must take it back although no constructor ran.
  EXPECT_THROW((new (RSeMeta<Machine>::Get(), segment) Machine(false, Throws())), std::runtime_error);
  EXPECT_EQ(CountIn(segment), 0u);
  EXPECT_EQ(RSe::SegmentOf(RSe::New<Machine>(segment)), segment);
}

TEST(Segment, EndsOwnersFirstAndLeavesWhatIsHeld) {
  const std::int32_t shapes = Shape::s_alive;
  const std::int32_t labels = Label::s_alive;
  SmartPtr<Paint> held;
  RSeOwned<Label> owned;
  {
    RSeDatabase database;
    RSeSegment* segment = database.CreateSegment(u"Parts");
    // Going by placement alone would delete the label first and then once more through the shape
    // that owns it.
    auto* label = RSe::New<Label>(segment);  // placed before its owner
    auto* shape = RSe::New<Shape>(segment);
    shape->label.reset(label);
    shape->paint = RSe::New<Paint>(segment);
    held = RSe::New<Paint>(segment);
    owned.reset(RSe::New<Label>(segment));
    RSeMeta<Shape>::Get()->Construct(segment, 3);
    EXPECT_EQ(Shape::s_alive, shapes + 4);
  }
  EXPECT_EQ(Shape::s_alive, shapes);
  EXPECT_EQ(Label::s_alive, labels + 1);
  // Whoever still holds an object keeps it alive past its segment; its address then belongs to
  // none.
  EXPECT_EQ(RSe::SegmentOf(held.get()), nullptr);
  EXPECT_EQ(RSe::SegmentOf(owned.get()), nullptr);
}

TEST(Segment, RunsItsTerminatorsBeforeItsObjectsGo) {
  struct Terminator : RSeTerminator {
    Terminator(RSeSegment* segment, Shape* shape) : RSeTerminator(segment, 55), shape(shape) {}
    void Terminate() override { sawShape = shape.HasTarget(); }
    RSeRef<Shape> shape;
    bool sawShape = false;
  };
  RSeSegment segment(nullptr, u"");
  auto* shape = RSe::New<Shape>(&segment);
  Terminator terminator(&segment, shape);
  { Terminator unregistered(&segment, shape); }
  // The second terminator has left its scope by now, so only the first is called. It still finds
  // the shape; after Clear the reference is empty.
  segment.Clear();
  EXPECT_TRUE(terminator.sawShape);
  EXPECT_FALSE(terminator.shape.HasTarget());
}

TEST(Segment, EndsObjectsInOrderOfPlacement) {
  std::vector<const void*> placed;
  Machine::s_log.clear();
  {
    RSeSegment segment(nullptr, u"");
    for (int i = 0; i < 4; ++i) placed.push_back(RSe::New<Machine>(&segment));
  }
  EXPECT_EQ(Machine::s_log, placed);
}

TEST(Descriptor, MakesAdjacentObjects) {
  RSeSegment segment(nullptr, u"");
  RSeMetaType* type = RSeMeta<Shape>::Get();
  // A count of zero gives null. Otherwise the result is the first object, and the others follow at
  // the distance of sizeof(Shape).
  EXPECT_EQ(type->Construct(&segment, 0), nullptr);
  auto* block = static_cast<Shape*>(type->Construct(&segment, 3));
  ASSERT_TRUE(block);
  for (int i = 0; i < 3; ++i) EXPECT_EQ(RSe::SegmentOf(&block[i]), &segment);
}

TEST(Descriptor, DecidesWhatAnObjectIs) {
  RSeMetaType* shape = RSeMeta<Shape>::Get();
  RSeMetaType* group = RSeMeta<Group>::Get();
  // The copy stands for version 0 of the class, yet counts as the same class on either side of the
  // comparisons below. The caller owns it.
  const std::unique_ptr<RSeMetaType> copy(group->MigrateInst(0, 1));
  struct {
    const RSeMetaType *base, *type;
    bool is;
  } const cases[] = {
      {shape, group, true},
      {group, shape, false},
      {shape, shape, true},
      {shape, nullptr, false},
      {RSeMeta<Paint>::Get(), group, false},
      {shape, copy.get(), true},
      {copy.get(), group, true},
      {RSeMeta<RSeVMeta>::Get(), group, true},
  };
  for (const auto& test : cases) EXPECT_EQ(test.base->IsMetaBaseOf(test.type), test.is);

  EXPECT_EQ(copy->CurrentInst(), group);
  EXPECT_TRUE(copy->IsMigrationCopy() && !group->IsMigrationCopy());
  EXPECT_EQ(copy->Version(), 0);
  EXPECT_EQ(group->Version(), 1);
  // The base comes first, then the embedded value. Types that are only pointed to, such as Label
  // and Paint, are not among them.
  EXPECT_EQ(shape->ContainedTypes(), (std::vector{RSeMeta<RSeIDed>::Get(), RSeMeta<Size>::Get()}));
  EXPECT_EQ(RSeMetaType::Get(WString(u"Group")), group);
  EXPECT_EQ(RSeMetaType::Get(group->Class()), group);

  Group object;
  EXPECT_EQ(RSe::Cast<Shape>(&object), &object);
  EXPECT_EQ(RSe::Cast<Paint>(&object), nullptr);
  EXPECT_EQ(RSe::Cast<Paint>(static_cast<RSeVMeta*>(nullptr)), nullptr);
}

}  // namespace
