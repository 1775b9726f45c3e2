/*
 * Deletes analysis styles and setups that were queued during a restore and have no partner of the
 * same name. QueueAsPossiblySurplus puts an object into the queue under the migrator's name.
 * Migrate then sorts the queue into styles and setups, compares their names in both directions and
 * deletes what is left over.
 */
#include "bodydl/analysis/SurplusStyles.h"

#include "bodydl/analysis/TGxAnalysisSetup.h"
#include "framework/core/SegmentMigration.h"
#include "host/framework/model/IFxDocument.h"
#include "host/framework/styles/FBxStylesManager.h"
#include "host/runtime/RSeSegment.h"

#include <set>

namespace {

// In the document that the style is of; null when there is none.
FWxStylesCollection* Collection(const FWxStyle& of, const char* name) {
  const auto* styles = RSe::Service<IFxStyles>(&of);
  const FBxStylesManager* manager = styles ? styles->GetStylesManager() : nullptr;
  return manager ? manager->GetCollection(name) : nullptr;
}

using Queued = std::set<FWxStyle*>;  // what was queued twice still counts once

// Those without a partner of their name, queued too or in the partners' collection.
Queued Surplus(const Queued& queued, const Queued& partners, const char* partnersCollection) {
  std::set<WString> names;
  for (const FWxStyle* partner : partners) names.insert(partner->GetStyleName());
  Queued surplus;
  for (FWxStyle* style : queued) {
    // Finds partners that were not queued themselves. Where there is no styles manager, the queued
    // names alone decide.
    const FWxStylesCollection* others = Collection(*style, partnersCollection);
    if (!names.contains(style->GetStyleName()) && !(others && others->GetStyleByName(style->GetStyleName())))
      surplus.insert(style);
  }
  return surplus;
}

// The migrator and the queue must use the same name, so both take it from here.
constexpr UTxLiteralStr c_migrator = u"TGxDeleteAnalysisStyleSetupMigrator";

class TGxDeleteAnalysisStyleSetupMigrator : public RSeSegmentMigrator {
 public:
  TGxDeleteAnalysisStyleSetupMigrator() : RSeSegmentMigrator(c_migrator) {}

  void Migrate(RSeSegmentMigrationContext* context) override {
    Queued styles, setups;
    ForEachQueued<TGxAnalysisStyle>(context, [&](TGxAnalysisStyle& style) { styles.insert(&style); });
    ForEachQueued<TGxAnalysisSetup>(context, [&](TGxAnalysisSetup& setup) { setups.insert(&setup); });
    Queued surplus = Surplus(styles, setups, TGxAnalysisSetup::c_AnalysisSetupCollection);
    // Both comparisons read the names of queued objects, so they are finished before the first
    // object is deleted. If only a style "A" and a setup "B" exist, both end up in the set.
    surplus.merge(Surplus(setups, styles, TGxAnalysisStyle::c_AnalysisStyleCollection));
    for (FWxStyle* style : surplus) {
      // Taken out of its own collection before it is deleted, so that the collection does not go
      // on listing a deleted style.
      if (FWxStylesCollection* in = Collection(*style, style->GetInternalStylesCollectionName()))
        in->RemoveStyle(style);
      style->Delete();
    }
  }
};
TGxDeleteAnalysisStyleSetupMigrator s_migrator;

}  // namespace

void QueueAsPossiblySurplus(FWxStyle* style) { QueueForMigration(style, RSe::SegmentOf(style), c_migrator); }
