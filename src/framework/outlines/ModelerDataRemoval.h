#pragma once

#include "host/runtime/RSeMigration.h"

#include <vector>

class PMxRectangularPatternOutline;

// What holds data of the modeller in the graphics segment of an old document, and waits to be rid of it.
class PMxRemoveZSKDataFromGraphicsSegmentMigratorContext : public RSeSegmentMigrationContext {
 public:
  using RSeSegmentMigrationContext::RSeSegmentMigrationContext;

  // Null when the segment has none, and none is or can be made.
  static PMxRemoveZSKDataFromGraphicsSegmentMigratorContext* Of(RSeSegment* segment, bool create);

  std::vector<PMxRectangularPatternOutline*> outlines;  // lose their paths; one that dies first takes itself out
  std::vector<RSeRef<RSeIDed>> objects;                 // are deleted
};
