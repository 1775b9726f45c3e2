#include "host/runtime/RSeMigration.h"

#include "host/runtime/RSeMetaType.h"
#include "host/runtime/RSeSegment.h"

#include <algorithm>
#include <map>
#include <memory>

namespace {

// Migrators by name, in order of registration; of several with one name the last counts.
std::vector<RSeSegmentMigrator*>& Migrators() {
  static auto& migrators = *new std::vector<RSeSegmentMigrator*>;
  return migrators;
}

// Which migrator takes what a class queues under a number. Classes are named, since they belong to libraries above.
struct Tie {
  WString migrator;
  bool isEarly = false;  // its queue exists in every segment before the objects are restored
};
using Ties = std::map<std::pair<WString, std::int32_t>, Tie>;
Ties& TiedMigrators() {
  static auto& ties = *new Ties{
      {{u"DLxAnnotationInstanceNode", 1}, {u"DLxDeleteOrphanAnnotatonNodesMigrator"}},
      {{u"DLxDraftViewNode", 0}, {u"DLxCompactDLxDraftViewNodeDisplayListMigrator"}},
      {{u"DLxSheetInstanceNode", 1}, {u"DLxRemoveDuplicateDLxDraftViewNodeMigrator"}},
      {{u"DLxEdgeVisibilityList", 1}, {u"DLxEdgeVisibilityListMigrator"}},
      {{u"SCxSketchNode", 2}, {u"SCxSketchNodeDisplayListMigrator"}},
      {{u"TGxMeshBodyNode", 2}, {u"TGxMeshBodyNodeRemoveDuplicateMigrator"}},
      {{u"TGxMeshGroupNode", 2}, {u"TgxMeshGroupNodeFixFeatureParentMigrator"}},
      {{u"TGxAnalysisStyle", 0}, {u"TGxDeleteAnalysisStyleSetupMigrator"}},
      {{u"TGxAnalysisSetup", 1}, {u"TGxDeleteAnalysisStyleSetupMigrator"}},
      {{u"PMxRectangularPatternOutline", 4}, {u"PMxRemoveZSKDataFromGraphicsSegmentMigrator"}},
      {{u"PMxBodyNode", 4}, {u"KWxBodyNodeActivationMigrator"}},
      {{u"PMxPartNode", 5}, {u"KWxCreateCOGNodeMigrator"}},
      {{u"AMxAssmNode", 0}, {u"KWxCreateCOGNodeMigrator"}},
      {{u"KWxWorkplaneNode", 0}, {u"KWxWorkGeometryVisibilityMigrator", true}},
  };
  return ties;
}

// The queues of the restore under way, in the order in which they were first asked for.
struct Queue {
  RSeSegment* segment;
  RSeSegmentMigrator* migrator;          // null: kept for whoever asks, and dropped after the run
  std::pair<WString, std::int32_t> key;  // without migrator
  std::unique_ptr<RSeSegmentMigrationContext> context;
};
std::vector<Queue>& Queues() {
  static auto& queues = *new std::vector<Queue>;
  return queues;
}

RSeSegmentMigrationContext* ContextOf(RSeSegment* segment, RSeSegmentMigrator* migrator,
                                      const std::pair<WString, std::int32_t>& key, bool create) {
  if (!segment) return nullptr;
  for (const Queue& queue : Queues())
    if (queue.segment == segment && queue.migrator == migrator && queue.key == key) return queue.context.get();
  if (!create) return nullptr;
  std::unique_ptr<RSeSegmentMigrationContext> context(migrator ? migrator->AllocateContext(segment)
                                                               : new RSeSegmentMigrationContextRSeRef(segment));
  return Queues().emplace_back(segment, migrator, key, std::move(context)).context.get();
}

}  // namespace

RSeSegmentMigrator::RSeSegmentMigrator(UTxLiteralStr name) : m_name(name) { Migrators().push_back(this); }
RSeSegmentMigrator::~RSeSegmentMigrator() {
  std::erase(Migrators(), this);
  std::erase_if(Queues(), [this](const Queue& queue) { return queue.migrator == this; });
}

RSeSegmentMigrator* RSeSegmentMigrator::Get(UTxLiteralStr name) {
  auto& migrators = Migrators();
  auto found = std::find_if(migrators.rbegin(), migrators.rend(), [&](auto* m) { return m->m_name == name; });
  return found == migrators.rend() ? nullptr : *found;
}

std::vector<WString> RSeSegmentMigrator::Names() {
  std::vector<WString> names;
  for (const RSeSegmentMigrator* migrator : Migrators()) names.push_back(migrator->Name());
  return names;
}

RSeSegmentMigrationContext* RSeSegmentMigrator::AllocateContext(RSeSegment* segment) {
  return new RSeSegmentMigrationContextRSeRef(segment);
}

void RSeRecordingMigrator::Migrate(RSeSegmentMigrationContext* context) {
  auto* objects = dynamic_cast<RSeSegmentMigrationContextRSeRef*>(context);
  for (std::int32_t i = 0; objects && i < objects->Objects(); ++i) queued.push_back(objects->Object(i));
}

// What these mend in old documents belongs to the application; here it is only noted.
static RSeRecordingMigrator s_recording[] = {
    RSeRecordingMigrator(u"TGxSceneNodeIdMigrator"),
    RSeRecordingMigrator(u"KWxCacheNodeIdMigrator"),
    RSeRecordingMigrator(u"AMxRemoveGRxSubstituteInstanceMigrator"),
    RSeRecordingMigrator(u"CMxSetExcludeFlagToDOFNodeMigrator"),
    RSeRecordingMigrator(u"KWxBaseWorkPlaneBorderMigrator"),
    RSeRecordingMigrator(u"DLxFixCrossHatchNodesInWrongSegmentMigrator"),
};

namespace RSe {

RSeSegmentMigrationContextRSeRef* SegmentMigrationContextRSeRef(RSeSegment* segment, RSeSegmentMigrator* migrator) {
  return migrator ? dynamic_cast<RSeSegmentMigrationContextRSeRef*>(ContextOf(segment, migrator, {}, true)) : nullptr;
}

RSeSegmentMigrationContextRSeRef* SegmentMigrationContextRSeRef(RSeSegment* segment, RSeMetaType* type,
                                                                std::int32_t number, bool create) {
  return dynamic_cast<RSeSegmentMigrationContextRSeRef*>(SegmentMigrationContext(segment, type, number, create));
}

RSeSegmentMigrationContext* SegmentMigrationContext(RSeSegment* segment, RSeMetaType* type, std::int32_t number,
                                                    bool create) {
  if (!type) return nullptr;
  const std::pair key(type->Name(), number);
  auto tie = TiedMigrators().find(key);
  RSeSegmentMigrator* migrator = tie == TiedMigrators().end() ? nullptr : RSeSegmentMigrator::Get(tie->second.migrator);
  return migrator ? ContextOf(segment, migrator, {}, create) : ContextOf(segment, nullptr, key, create);
}

void TieMigrator(const WString& className, std::int32_t number, const WString& migratorName) {
  TiedMigrators()[{className, number}] = {migratorName};
}

void StartEarlyMigration(RSeSegment* segment) {
  for (const auto& [key, tie] : TiedMigrators())
    if (RSeSegmentMigrator* migrator = tie.isEarly ? RSeSegmentMigrator::Get(tie.migrator) : nullptr)
      ContextOf(segment, migrator, {}, true);
}

void RunMigrators(const RSeDatabase* database) {
  const auto isMeant = [database](const Queue& queue) { return !database || DatabaseOf(queue.segment) == database; };
  // Migrators may ask for further queues, which lengthens the list.
  for (std::size_t i = 0; i < Queues().size(); ++i) {
    RSeSegmentMigrator* migrator = Queues()[i].migrator;
    RSeSegmentMigrationContext* context = Queues()[i].context.get();
    if (!migrator || !context || !isMeant(Queues()[i])) continue;
    context->StartSegmentMigration();
    migrator->Migrate(context);
  }
  std::erase_if(Queues(), isMeant);
}

void DropMigrationContexts(RSeSegment* segment) {
  std::erase_if(Queues(), [segment](const Queue& queue) { return queue.segment == segment; });
}

}  // namespace RSe

RSeMigrationPacket::RSeMigrationPacket(const void* object) : m_object(object) {
  RSeMigrationPacketManager::Get().m_packets[object].push_back(this);
}

RSeMigrationPacket::~RSeMigrationPacket() {
  auto& packets = RSeMigrationPacketManager::Get().m_packets;
  auto attached = packets.find(m_object);
  std::erase(attached->second, this);
  if (attached->second.empty()) packets.erase(attached);
}

RSeMigrationPacket::RSeMigrationPacketManager& RSeMigrationPacket::RSeMigrationPacketManager::Get() {
  static auto& manager = *new RSeMigrationPacketManager;
  return manager;
}

void RSeMigrationPacket::RSeMigrationPacketManager::DeleteAll() {
  while (!m_packets.empty()) delete m_packets.begin()->second.front();
}
