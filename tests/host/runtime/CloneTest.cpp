/*
 * Copies groups of objects from one segment to another and checks where the references of the
 * copies lead. A reference to something copied in the same call must lead to the copy, and one to
 * anything else must stay with the original. The fixture keeps the sources in one segment and the
 * copies in another, so that counting the objects in the target shows what a copy made or left
 * behind.
 */
#include "tests/host/runtime/Shapes.h"

#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeRow.h"
#include "tests/support/Objects.h"

#include <gtest/gtest.h>

// Refuses to be copied.
class Unique : public Shape {
  RSE_CLASS(Unique)
 public:
  Unique() = default;
  explicit Unique(const RSeStream* stream) : Shape(stream) {}

 private:
  // The row below hands this to the cloning code; the error it answers reaches the caller of Copy
  // as an exception.
  UTxResult Clone(Unique*, RSeCloneCommander*) { return UTxException::c_cloneRefused; }
};

template <>
struct RSeRow<Unique> {
  using Parent = Shape;
  static constexpr UTxLiteralStr name = u"Unique";
  static constexpr bool basePartOnly = true;
  static constexpr auto Clone = &Unique::Clone;
};
RSE_REGISTER(Unique)

namespace {

struct CloneTest : testing::Test {
  RSeDatabase database;
  RSeSegment* segment = database.CreateSegment(u"Parts");
  RSeSegment* target = database.CreateSegment(u"Copies");
  RSeCloneCommander commander;

  // Counts owned parts such as labels too, not just the objects that were asked for.
  std::size_t Copies() const { return ObjectsIn(target).size(); }
};

TEST_F(CloneTest, CarriesReferencesOverInAnyOrder) {
  auto* a = RSe::New<Shape>(segment);
  auto* b = RSe::New<Shape>(segment);
  // Left out of the copy, so references to it must still lead to this very object.
  auto* stranger = RSe::New<Shape>(segment);
  auto* group = RSe::New<Group>(segment);
  group->members.emplace_back(RSe::New<Shape>(group));
  a->points = {{1, 2, 3}};
  a->neighbour = b;
  a->friends = {stranger, group->members[0].get()};  // owned by what is copied after it
  a->distances = {{b, 4}, {stranger, 5}};
  b->neighbour = a;
  // One paint for two shapes: it must be copied once, and both copies must share the result.
  a->paint = b->paint = RSe::New<Paint>(segment);
  a->label.reset(RSe::New<Label>(a));
  a->label->text = WString(u"a");
  group->first = group->members[0].get();

  const std::vector<RSeVMeta*> copies = commander.Copy({a, b, group}, target);
  ASSERT_EQ(copies.size(), 3u);
  auto* copyA = RSe::Cast<Shape>(copies[0]);
  auto* copyB = RSe::Cast<Shape>(copies[1]);
  auto* copyGroup = RSe::Cast<Group>(copies[2]);
  ASSERT_TRUE(copyA && copyB && copyGroup);
  EXPECT_EQ(copyA->points, a->points);
  EXPECT_EQ(copyA->neighbour.GetTarget(), copyB);
  EXPECT_EQ(copyB->neighbour.GetTarget(), copyA);
  ASSERT_EQ(copyGroup->members.size(), 1u);
  EXPECT_NE(copyGroup->members[0].get(), group->members[0].get());
  EXPECT_EQ(copyGroup->first, copyGroup->members[0].get());
  // The first friend was not copied and stays; the second was copied as a part of the group.
  EXPECT_EQ(copyA->friends, (std::list<RSeRef<Shape>>{stranger, copyGroup->members[0].get()}));
  EXPECT_EQ(copyA->distances, (std::map<RSeRef<Shape>, std::int32_t>{{copyB, 4}, {stranger, 5}}));
  EXPECT_NE(copyA->paint, a->paint);
  EXPECT_EQ(copyA->paint, copyB->paint);
  EXPECT_NE(copyA->label.get(), a->label.get());
  EXPECT_EQ(copyA->label->text, u"a");
  for (const RSeVMeta* copy : copies) EXPECT_EQ(RSe::SegmentOf(copy), target);
}

TEST_F(CloneTest, HasItsOwnOfWhatItsSourceRefersToAndEnds) {
  auto* source = RSe::New<Frame>(segment);
  source->title.Reset(RSe::New<Label>(source));
  source->title->text = WString(u"title");
  source->notes = {RSe::New<Label>(source)};
  const auto* copy = static_cast<Frame*>(commander.Copy({source}, target)[0]);
  // Ends the source with its title and note. Had the copy merely referred to these, it would have
  // lost its targets.
  segment->Clear();
  ASSERT_TRUE(copy->title.HasTarget() && copy->notes.size() == 1 && copy->notes[0].HasTarget());
  EXPECT_EQ(copy->title->text, u"title");
  delete copy;
  // Deleting the frame takes the title along, which it owns, but not the note.
  EXPECT_EQ(Copies(), 1u) << "the note";
}

TEST_F(CloneTest, IsNotSavedWhereItsSourceIsNot) {
  const std::size_t size = database.Save().size();
  commander.Copy({RSe::New<Shape>(RSe::Unsaved(segment))}, target);
  EXPECT_EQ(Copies(), 1u);
  // The size from before the shape existed, so neither the source nor its copy is written.
  EXPECT_EQ(database.Save().size(), size);
}

TEST_F(CloneTest, KeepsWhatIsNamedBeforehand) {
  auto* parent = RSe::New<Shape>(segment);
  auto* child = RSe::New<Shape>(segment);
  child->neighbour = parent;
  EXPECT_TRUE(commander.Map(parent, parent));
  // The first mapping stands; a second one for the same source is refused.
  EXPECT_FALSE(commander.Map(parent, child));
  const std::vector<RSeVMeta*> copies = commander.Copy({parent, child}, target);
  EXPECT_EQ(copies[0], parent);
  EXPECT_EQ(static_cast<Shape*>(copies[1])->neighbour.GetTarget(), parent);
  // Just the child, since the parent stands for itself.
  EXPECT_EQ(Copies(), 1u);
}

TEST_F(CloneTest, LeavesNothingBehindWhenItFails) {
  auto* shape = RSe::New<Shape>(segment);
  shape->label.reset(RSe::New<Label>(shape));
  auto* group = RSe::New<Group>(segment);
  group->members.emplace_back(RSe::New<Shape>(group));
  try {
    // Unique comes last, after objects that own parts, so there may be much to undo.
    commander.Copy({shape, group, RSe::New<Unique>(segment)}, target);
    FAIL();
  } catch (const UTxException& exception) {
    EXPECT_EQ(exception.Code(), UTxException::c_cloneRefused);
  }
  EXPECT_EQ(Copies(), 0u);
  // The source must keep its label although the copying failed.
  EXPECT_TRUE(shape->label);
}

}  // namespace
