#pragma once

#include "host/runtime/RSeMetaType.h"
#include "host/runtime/RSeMigration.h"

// Calls `fix` for each queued object of class T that still exists.
template <class T, class Fix>
void ForEachQueued(RSeSegmentMigrationContext* context, Fix fix) {
  auto* queue = dynamic_cast<RSeSegmentMigrationContextRSeRef*>(context);
  for (std::int32_t i = 0; queue && i < queue->Objects(); ++i)  // a fix may queue more
    if (T* object = RSe::Cast<T>(queue->Object(i).GetTarget())) fix(*object);
}

// A migrator that mends one object at a time:
//   static Migrator<SCxSketchNode, GatherConstraints> s_gatherConstraints(u"SCxSketchNodeDisplayListMigrator");
template <class T, void (*Fix)(T&)>
class Migrator : public RSeSegmentMigrator {
 public:
  using RSeSegmentMigrator::RSeSegmentMigrator;
  void Migrate(RSeSegmentMigrationContext* context) override { ForEachQueued<T>(context, Fix); }
};

// Which migrator an object waits for: one named, or the one tied to a class and a number.
struct MigratorKey {
  MigratorKey(UTxLiteralStr migrator) : name(migrator) {}
  MigratorKey(RSeMetaType* cls, std::int32_t step) : type(cls), number(step) {}

  UTxLiteralStr name;
  RSeMetaType* type = nullptr;
  std::int32_t number = 0;
};

// Lets an object that came from an old document wait for its migrator. Without segment or migrator, and in the viewer
// for steps that it skips, nothing is queued.
void QueueForMigration(const RSeRef<RSeIDed>& object, RSeSegment* segment, const MigratorKey& key,
                       bool skipInViewer = false);

// Lets a node that was stored before nodes had ids wait for the application to give it one; not in the viewer.
inline void QueueForNodeId(const RSeRef<RSeIDed>& node, RSeSegment* segment) {
  QueueForMigration(node, segment, UTxLiteralStr(u"TGxSceneNodeIdMigrator"), true);
}
