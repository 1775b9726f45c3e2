#pragma once

#include "host/runtime/RSeRef.h"
#include "host/utility/WString.h"

#include <cstdint>
#include <unordered_map>
#include <vector>

class RSeDatabase;
class RSeMetaType;
class RSeSegment;

// What waits in one segment for one migrator.
class RSeSegmentMigrationContext {
 public:
  explicit RSeSegmentMigrationContext(RSeSegment* segment) : m_segment(segment) {}
  virtual ~RSeSegmentMigrationContext() = default;
  virtual void StartSegmentMigration() {}  // just before the migrator runs
  RSeSegment* Segment() const { return m_segment; }

 private:
  RSeSegment* m_segment;
};

// Objects in the order added, doubles kept. The list may grow and its objects may die while it is walked.
class RSeSegmentMigrationContextRSeRef : public RSeSegmentMigrationContext {
 public:
  using RSeSegmentMigrationContext::RSeSegmentMigrationContext;
  void Add(const RSeRef<RSeIDed>& object) { m_objects.push_back(object); }
  std::int32_t Objects() const { return static_cast<std::int32_t>(m_objects.size()); }
  RSeRef<RSeIDed> Object(std::int32_t index) const { return m_objects.at(index); }

 private:
  std::vector<RSeRef<RSeIDed>> m_objects;
};

// Mends what old documents hold, segment by segment, after all objects have been restored. Exists as long as its
// module; of two with one name the later counts.
class RSeSegmentMigrator {
 public:
  explicit RSeSegmentMigrator(UTxLiteralStr name);
  RSeSegmentMigrator(const RSeSegmentMigrator&) = delete;
  RSeSegmentMigrator& operator=(const RSeSegmentMigrator&) = delete;

  static RSeSegmentMigrator* Get(UTxLiteralStr name);
  static std::vector<WString> Names();  // of all there are
  const WString& Name() const { return m_name; }

  virtual ~RSeSegmentMigrator();
  virtual void Migrate(RSeSegmentMigrationContext* context) = 0;
  virtual RSeSegmentMigrationContext* AllocateContext(RSeSegment* segment);  // null allowed: nothing is queued

 private:
  virtual RSeSegmentMigrationContext* SpecialContext(RSeSegment*) { return nullptr; }

  WString m_name;
};

// Only notes what was queued for it.
class RSeRecordingMigrator : public RSeSegmentMigrator {
 public:
  using RSeSegmentMigrator::RSeSegmentMigrator;
  void Migrate(RSeSegmentMigrationContext* context) override;
  std::vector<RSeRef<RSeIDed>> queued;
};

namespace RSe {

// The queue of a migrator in a segment, by the migrator or by a class and a number that is tied to one; made at the
// first request. Null without segment or migrator, and for a queue of another kind.
RSeSegmentMigrationContextRSeRef* SegmentMigrationContextRSeRef(RSeSegment* segment, RSeSegmentMigrator* migrator);
RSeSegmentMigrationContextRSeRef* SegmentMigrationContextRSeRef(RSeSegment* segment, RSeMetaType* type,
                                                                std::int32_t number, bool create = true);
RSeSegmentMigrationContext* SegmentMigrationContext(RSeSegment* segment, RSeMetaType* type, std::int32_t number,
                                                    bool create = false);

// Objects of that class queued under that number go to the migrator of that name.
void TieMigrator(const WString& className, std::int32_t number, const WString& migratorName);

// Makes the queues of the migrators that want one for every segment, before its objects are restored.
void StartEarlyMigration(RSeSegment* segment);

// Runs what is queued in a database, or everywhere: once for each migrator and segment, until nothing new is. Restoring
// a document ends with it.
void RunMigrators(const RSeDatabase* database = nullptr);

void DropMigrationContexts(RSeSegment* segment);  // at its end

}  // namespace RSe

// Data that the migrating load of one object leaves for its later steps.
class RSeMigrationPacket {
 public:
  explicit RSeMigrationPacket(const void* object);
  RSeMigrationPacket(const RSeMigrationPacket&) = delete;
  RSeMigrationPacket& operator=(const RSeMigrationPacket&) = delete;
  virtual ~RSeMigrationPacket();

  class RSeMigrationPacketManager {
   public:
    static RSeMigrationPacketManager& Get();

    // The first packet of that kind attached to the object, or null.
    template <class T>
    T* Find(const void* object) const {
      auto attached = m_packets.find(object);
      if (attached == m_packets.end()) return nullptr;
      for (RSeMigrationPacket* packet : attached->second)
        if (T* found = dynamic_cast<T*>(packet)) return found;
      return nullptr;
    }
    void DeleteAll();  // what a restore has left over

   private:
    friend class RSeMigrationPacket;
    std::unordered_map<const void*, std::vector<RSeMigrationPacket*>> m_packets;
  };

 private:
  const void* m_object;
};
