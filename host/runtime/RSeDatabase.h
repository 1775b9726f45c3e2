#pragma once

#include "host/runtime/RSeInterfaces.h"
#include "host/runtime/RSeSegment.h"
#include "host/runtime/RSeStream.h"

#include <functional>
#include <memory>
#include <span>
#include <vector>

struct IStorage;
struct RSeLayout;

// What came of a restore: the first error of a post-restore, and what was left out.
struct RSeRestoreResult : UTxResult {
  // Classes that are unknown here, as when their library is not loaded; sorted. Their objects are missing, also from
  // what is saved next.
  std::vector<WString> skippedClasses;
  // Classes of which the document holds more than is known here, as when a newer version has stored them; sorted. Their
  // objects lack it, also in what is saved next.
  std::vector<WString> reducedClasses;
  // How many times over a walk goes through the document (RSeLinks.h), for whoever shows it many times in another.
  std::uint64_t repeats = 0;
};

// The objects of one document: its segments and its interfaces.
class RSeDatabase final : public RSeIDed {
  RSE_CLASS(RSeDatabase)
 public:
  RSeDatabase();
  explicit RSeDatabase(const RSeStream*) : RSeDatabase() {}
  ~RSeDatabase() override;

  RSeSegment* CreateSegment(const WString& name);
  RSeSegment* FindSegment(const WString& name) const;  // by its exact name; null when missing
  const std::vector<std::unique_ptr<RSeSegment>>& Segments() const { return m_segments; }
  bool BringIntoMemory(RSeSegment*) { return true; }  // all are

  RSeInterfaceSet& Interfaces() { return m_interfaces; }

  // The whole document as bytes. Observers of event 0 on the database may add to it beforehand; steps that save may
  // make and delete objects on the way. What could not be loaded again throws RSeRefusal. The layout, if one is wanted,
  // tells where each object lies.
  RSeBytes Save(RSeLayout* layout = nullptr);
  // The same whatever it holds, and where its parts lie: for putting Restore to the test.
  RSeBytes SaveUnchecked(RSeLayout& layout);

  // Fills a database that already has its interfaces; one that has segments too refuses, with RSeRefusal. Each step
  // runs for all objects before the next: construct, in the order in which they were placed; load, fix pointers and
  // post-restore, in that of their stored index; then the migrators. After the error of a post-restore the rest goes on.
  // Data that cannot be read throws UTxException, lack of memory std::bad_alloc, and nothing of the document stays.
  RSeRestoreResult Restore(std::span<const std::uint8_t> bytes);

  // For documents as older versions wrote them: the next Save writes that class level with the given function and
  // records the version, and the parent where it was another class.
  using LevelWriter = std::function<void(const void* object, RSeStream& stream)>;
  void StoreAs(const RSeMetaType* type, std::uint16_t version, LevelWriter write, const RSeMetaType* parent = nullptr);

  // Embedded objects of other applications.
  IStorage* GetRootStorage();  // the caller releases it; may be null
  void SetRootStorage(IStorage* storage) { m_rootStorage = storage; }
  std::int32_t NameCount() const { return static_cast<std::int32_t>(m_names.size()); }
  void* NextName(bool start);  // null past the last
  void NameOf(void* entry, WString& name) const;
  void AddName(const WString& name) { m_names.push_back(std::make_unique<WString>(name)); }

  bool HasOldColorPriorities() const { return m_hasOldColorPriorities; }
  void SetHasOldColorPriorities(bool has) { m_hasOldColorPriorities = has; }

  void Clear();  // ends all segments

  struct StoredLevel {
    const RSeMetaType* type;
    std::uint16_t version;
    LevelWriter write;
    const RSeMetaType* parent;
  };

 private:
  RSeBytes SaveAnnounced(RSeLayout* layout, bool isChecked);
  RSeBytes Write(RSeLayout* layout, bool isChecked);

  std::vector<std::unique_ptr<RSeSegment>> m_segments;
  std::vector<RSeSegment*> m_ending;  // the same, kept ready because Clear must work without memory
  RSeInterfaceSet m_interfaces;
  std::vector<StoredLevel> m_storeAs;
  IStorage* m_rootStorage = nullptr;
  std::vector<std::unique_ptr<WString>> m_names;
  std::size_t m_nextName = 0;
  bool m_hasOldColorPriorities = false;
};

// Held while the database's store is open; an error set in the result makes the caller give up.
class OpenCloseDbStore {
 public:
  OpenCloseDbStore(RSeDatabase* database, std::int32_t mode, UTxResult& result, bool, bool);
  ~OpenCloseDbStore();
  static UTxResult s_nextResult;  // what the next one answers
  static std::int32_t s_open;
};
