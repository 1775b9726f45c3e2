#include "bodydl/analysis/SurplusStyles.h"

#include "bodydl/analysis/TGxAnalysisSetup.h"
#include "framework/SegmentMigration.h"
#include "host/framework/FBxStylesManager.h"
#include "host/framework/IFxDocument.h"
#include "host/runtime/RSeSegment.h"

#include <set>

namespace {

void Remove(FWxStyle& style) {
  const auto* styles = RSe::Find<IFxStyles>(RSe::InterfaceSet(&style), UTxGuidForIFxStyles);
  const FBxStylesManager* manager = styles ? styles->GetStylesManager() : nullptr;
  if (FWxStylesCollection* in = manager ? manager->GetCollection(style.GetInternalStylesCollectionName()) : nullptr)
    in->RemoveStyle(&style);
  style.Delete();
}

constexpr UTxLiteralStr c_migrator = u"TGxDeleteAnalysisStyleSetupMigrator";

class TGxDeleteAnalysisStyleSetupMigrator : public RSeSegmentMigrator {
 public:
  TGxDeleteAnalysisStyleSetupMigrator() : RSeSegmentMigrator(c_migrator) {}

  void Migrate(RSeSegmentMigrationContext* context) override {
    std::set<FWxStyle*> styles, setups;  // queued twice, an object still counts once
    ForEachQueued<TGxAnalysisStyle>(context, [&](TGxAnalysisStyle& style) { styles.insert(&style); });
    ForEachQueued<TGxAnalysisSetup>(context, [&](TGxAnalysisSetup& setup) { setups.insert(&setup); });

    std::set<WString> styleNames, setupNames;
    for (const FWxStyle* style : styles) styleNames.insert(style->GetStyleName());
    for (const FWxStyle* setup : setups) setupNames.insert(setup->GetStyleName());
    for (FWxStyle* style : styles)
      if (!setupNames.contains(style->GetStyleName())) Remove(*style);
    for (FWxStyle* setup : setups)
      if (!styleNames.contains(setup->GetStyleName())) Remove(*setup);
  }
};
TGxDeleteAnalysisStyleSetupMigrator s_migrator;

}  // namespace

void QueueAsPossiblySurplus(FWxStyle* style) { QueueForMigration(style, RSe::SegmentOf(style), c_migrator); }
