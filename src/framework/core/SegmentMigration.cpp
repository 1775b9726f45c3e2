/*
 * Puts an object on the queue of the migrator its key picks: by class and number when the key has
 * a class, else by name.
 */
#include "framework/core/SegmentMigration.h"

#include "host/utility/UTxUtil.h"

void QueueForMigration(const RSeRef<RSeIDed>& object, RSeSegment* segment, const MigratorKey& key, bool skipInViewer) {
  if (skipInViewer && UTxUtil::IsVornick()) return;
  RSeSegmentMigrationContextRSeRef* queue =
      key.type ? RSe::SegmentMigrationContextRSeRef(segment, key.type, key.number)
               : RSe::SegmentMigrationContextRSeRef(segment, RSeSegmentMigrator::Get(key.name));
  if (queue) queue->Add(object);
}
