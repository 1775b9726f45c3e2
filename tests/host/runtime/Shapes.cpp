/*
 * Tells the runtime how the test family is stored, copied and migrated. Most classes only list
 * their fields, while Group does each step by hand: Save writes its owned members, a raw pointer
 * and its capacity, Load reads them in the same order, and FixPtrs turns what was read into
 * pointers. Data of version 0 has no capacity, so LoadMigrate stops before it, and
 * PostRestoreMigrate queues the group for GroupMigrator.
 */
#include "tests/host/runtime/Shapes.h"

#include "host/runtime/RSeRow.h"

template <>
struct RSeRow<Size> {
  using Parent = void;
  static constexpr UTxLiteralStr name = u"Size";
  static constexpr std::uint16_t version = 1;
  static constexpr std::tuple fields{RSeField(&Size::width), RSeField(&Size::height).Since(1)};
};
RSE_REGISTER_VALUE(Size)

// Registered above its base: the order does not matter.
template <>
struct RSeRow<Group> {
  using Parent = Shape;
  static constexpr UTxLiteralStr name = u"Group";
  static constexpr std::uint16_t version = 1;
  static constexpr auto Save = &Group::Save;
  static constexpr auto Load = &Group::Load;
  static constexpr auto LoadMigrate = &Group::LoadMigrate;
  static constexpr auto FixPtrs = &Group::FixPtrs;
  static constexpr auto PostRestoreMigrate = &Group::PostRestoreMigrate;
  static constexpr auto Clone = &Group::Clone;
  static constexpr auto SeedPtrs = &Group::SeedPtrs;
};
RSE_REGISTER(Group)

template <>
struct RSeRow<Shape> {
  using Parent = RSeIDed;
  static constexpr UTxLiteralStr name = u"Shape";
  static constexpr std::uint16_t version = 2;
  using Embedded = std::tuple<Size>;
  // Version 1 added friends and version 2 distances, so data of version 1 has the former but not
  // the latter. The member postRestored is left out, as it only records a restore.
  static constexpr std::tuple fields{RSeField(&Shape::number),
                                     RSeField(&Shape::points),
                                     RSeField(&Shape::size),
                                     RSeField(&Shape::neighbour),
                                     RSeField(&Shape::label),
                                     RSeField(&Shape::paint),
                                     RSeField(&Shape::friends).Since(1),
                                     RSeField(&Shape::distances).Since(2)};
  static constexpr auto PostRestore = &Shape::PostRestore;
};
RSE_REGISTER(Shape)

RSE_REGISTER_FIELDS(Label, RSeIDed, RSeField(&Self::text))
RSE_REGISTER_FIELDS(Frame, RSeIDed, RSeField(&Self::title), RSeField(&Self::notes).ClonedAlong())
RSE_REGISTER_FIELDS(Paint, RSeCountedObj, RSeField(&Self::rgb), RSeField(&Self::undercoat))

UTxResult Shape::PostRestore(RSeMetaContext&) {
  // Counting starts at 1, so 0 means that the shape was not restored. The result is a static that
  // a test can set to a failure.
  postRestored = ++s_postRestored;
  return s_postRestore;
}

void Group::Save(RSeStream& stream) {
  stream.Write(static_cast<std::uint32_t>(members.size()));
  for (const RSeOwned<Shape>& member : members) stream.Write(member);
  stream._WriteHelper(first);
  // Comes last, so that what precedes it has the very form that LoadMigrate reads.
  stream.Write(capacity);
}

void Group::Load(RSeStream& stream) {
  LoadMigrate(stream);
  stream.Read(capacity);
}

void Group::LoadMigrate(RSeStream& stream) {
  members.resize(stream.ReadCount(4));
  for (RSeOwned<Shape>& member : members) stream.Read(member);
  void* index;
  stream.Read(index);
  // Until FixPtrs runs, this holds an index and must not be followed.
  first = static_cast<Shape*>(index);
}

void Group::FixPtrs(RSeMetaContext& context) {
  for (RSeOwned<Shape>& member : members) context.AddrVector().Own(member);
  context.AddrVector().Fix(first);
}

UTxResult Group::PostRestoreMigrate(RSeMetaContext& context) {
  // Without a queue the group keeps its default capacity of 7; with one, the migrator later sets
  // it to 8.
  if (auto* queue = RSe::SegmentMigrationContextRSeRef(RSe::SegmentOf(this), context.GetMT(), 3)) queue->Add(this);
  return {};
}

UTxResult Group::Clone(Group* target, RSeCloneCommander* commander) {
  for (const RSeOwned<Shape>& member : members) target->members.emplace_back(commander->ClonePtr(member.get()));
  // CloneRef works on references, so the raw pointer is wrapped for the call and unwrapped after
  // it.
  RSeRef<Shape> copy;
  commander->CloneRef(RSeRef<Shape>(first), copy);
  target->first = copy.GetTarget();
  return {};
}

void Group::SeedPtrs(RSeAddrMap& map, unsigned long) {
  for (const RSeOwned<Shape>& member : members) map.Add(member.get());
}

void GroupMigrator::Migrate(RSeSegmentMigrationContext* context) {
  ++s_runs;
  // A context of another kind gives a null queue and the loop ends at once, though the run has
  // been counted.
  auto* queue = dynamic_cast<RSeSegmentMigrationContextRSeRef*>(context);
  for (std::int32_t i = 0; queue && i < queue->Objects(); ++i)
    if (auto* group = RSe::Cast<Group>(queue->Object(i).GetTarget())) group->capacity = 8;
}
