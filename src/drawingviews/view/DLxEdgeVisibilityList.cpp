/*
 * Carries an obsolete record through the loading and saving of a document. Load and Save agree on
 * one layout, a reference followed by a vector of 32-bit integers, and neither touches a member.
 * Once restored, the object queues itself for migration, and the migrator registered here is given
 * Delete to end it.
 */
#include "drawingviews/view/DLxEdgeVisibilityList.h"

#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"

template <>
struct RSeRow<DLxEdgeVisibilityList> {
  using Parent = RSeIDed;
  static constexpr UTxLiteralStr name = u"DLxEdgeVisibilityList";
  static constexpr std::uint16_t version = 1;
  static constexpr auto Save = &DLxEdgeVisibilityList::Save;  // what is read is not kept, so there are no fields
  static constexpr auto Load = &DLxEdgeVisibilityList::Load;
  static constexpr auto PostRestoreMigrate = &DLxEdgeVisibilityList::PostRestoreMigrate;
};
RSE_REGISTER(DLxEdgeVisibilityList)

namespace {

using Edges = std::vector<std::int32_t>;

void Delete(DLxEdgeVisibilityList& list) { delete &list; }
using DLxEdgeVisibilityListMigrator = Migrator<DLxEdgeVisibilityList, Delete>;
DLxEdgeVisibilityListMigrator s_migrator(u"DLxEdgeVisibilityListMigrator");

}  // namespace

void DLxEdgeVisibilityList::Save(RSeStream& stream) {
  stream.Write(RSeRefBase());
  // Load reads both parts unconditionally, so the empty vector has to be written as well.
  RSeCodec<Edges>::Save({}, stream);
}

void DLxEdgeVisibilityList::Load(RSeStream& stream) {
  // Locals take the values merely to move the stream past them.
  RSeRefBase view;
  Edges edges;
  stream.Read(view);
  RSeCodec<Edges>::Load(edges, stream);
}

UTxResult DLxEdgeVisibilityList::PostRestoreMigrate(RSeMetaContext&) {
  QueueForMigration(this, RSe::SegmentOf(this), {RSeMeta<DLxEdgeVisibilityList>::Get(), 1});
  return {};
}
