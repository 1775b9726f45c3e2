/*
 * Gathers, for each segment, outlines that must lose their paths and objects that must be deleted,
 * and clears both when the segment's migrator runs. QueueForRemoval adds an object through the
 * segment's migration context, which Of looks up and makes if need be. Migrate later works through
 * both lists of that context.
 */
#include "framework/outlines/ModelerDataRemoval.h"

#include "framework/outlines/PMxPatternOutline.h"
#include "host/framework/services/IFxRemoveZSKDataFromGraphicsSegmentUtil.h"

#include <utility>

using Waiting = PMxRemoveZSKDataFromGraphicsSegmentMigratorContext;

Waiting* Waiting::Of(RSeSegment* segment, bool create) {
  constexpr std::int32_t c_step = 4;  // which the runtime ties to the migrator
  RSeMetaType* type = RSeMeta<PMxRectangularPatternOutline>::Get();
  return dynamic_cast<Waiting*>(RSe::SegmentMigrationContext(segment, type, c_step, create));
}

namespace {

class PMxRemoveZSKDataFromGraphicsSegmentMigrator : public RSeSegmentMigrator {
 public:
  using RSeSegmentMigrator::RSeSegmentMigrator;

  void Migrate(RSeSegmentMigrationContext* context) override {
    auto* waiting = dynamic_cast<Waiting*>(context);
    if (!waiting) return;
    // Each list is moved out before its loop, so the context no longer holds the entries while
    // they are dealt with, and a second run does not meet them again.
    for (PMxRectangularPatternOutline* outline : std::exchange(waiting->outlines, {})) outline->DeletePaths();
    for (const RSeRef<RSeIDed>& object : std::exchange(waiting->objects, {})) delete object.GetTarget();
  }
  RSeSegmentMigrationContext* AllocateContext(RSeSegment* segment) override { return new Waiting(segment); }
} s_migrator(u"PMxRemoveZSKDataFromGraphicsSegmentMigrator");

class PMxIFxRemoveZSKDataFromGraphicsSegmentUtil : public IFxRemoveZSKDataFromGraphicsSegmentUtil,
                                                   public RSeStaticInterface {
 public:
  PMxIFxRemoveZSKDataFromGraphicsSegmentUtil()
      : RSeStaticInterface(UTxGuidForIFxRemoveZSKDataFromGraphicsSegmentUtil) {}

  void QueueForRemoval(RSeSegment* segment, RSeRef<RSeIDed> object) override {
    if (Waiting* waiting = Waiting::Of(segment, true)) waiting->objects.push_back(object);
  }
} s_util;

}  // namespace
