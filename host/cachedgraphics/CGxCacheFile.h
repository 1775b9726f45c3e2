#pragma once

#include "host/cachedgraphics/CGxCacheMetaData.h"
#include "host/scene/retained/TGxCacheItems.h"
#include "host/utility/UTxHolder.h"

#include <functional>
#include <iosfwd>
#include <span>

class UFRxDocument;

namespace CGx {

// All that it takes to show an assembly without reading another file. The application writes it beside the assembly.
// Leaves and shapes that items share are stored once.
class CacheFile : public TGxCacheItemStorage, public CacheMetaDataSource {
 public:
  struct Instance {
    enum EFlags : std::uint32_t { Suppressed = 0x1, Local = 0x2, ToFactory = 0x4, Exported = 0x8, Unresolved = 0x10 };
    static constexpr std::uint32_t c_noDocument = ~0u;

    std::uint32_t id = 0;
    WString name = {};
    std::uint32_t document = c_noDocument;  // its place in `documents`
    std::uint32_t flags = 0;
  };
  struct Document {
    WString path;  // the application's name for it, which it has to check before it opens anything
    std::int32_t type = 0;
    std::uint64_t stamp = 0;  // of the state that the cache shows
    std::vector<Instance> instances = {};
    std::uint64_t fileChecksum = 0;  // for the application, which knows a copied file by it; 0: it has none
  };

  std::int32_t property = 0;
  std::vector<Document> documents;  // the first one is the cache's own; none contains itself
  std::vector<TGxCacheItem> items;
  CacheMetaDataMap metaData;
  std::vector<std::uint8_t> applicationData;  // stored, and never looked at

  // Fills `documents` with the record and all below it.
  void TakeStructure(UFRxDocument& root);

  // The way back, for which no file is opened. The records are the caller's; null leaves the instances of that document
  // unresolved. One that has no type yet gets type, instances and, unless it has one, stamp; the others stay as they
  // are.
  void BuildStructure(const std::function<UFRxDocument*(const Document&)>& recordOf) const;

  // For UFRxLWNotificationManager::Load: a line for each occurrence, with its key and the stamp of its document.
  void WriteNotificationRecords(std::ostream& lines) const;

  // Whole or not at all. What Load would refuse is not saved: false. Load refuses, with nothing changed, another mark
  // or revision, any changed, missing or added byte, and whatever does not fit together. Then it is to be written anew.
  bool Save(const WString& path) const;
  bool Load(const WString& path);
  std::vector<std::uint8_t> ToBytes() const;  // empty: refused
  bool FromBytes(std::span<const std::uint8_t> bytes);

  std::span<const TGxCacheItem> Items() const override { return items; }
  void Fill(CacheMetaDataMap& map) override;
};

enum MetaType : std::int32_t { CacheProperty = 1 };

// One opened cache file, for one load.
class CacheStorage {
 public:
  explicit CacheStorage(const WString& path);
  virtual ~CacheStorage() = default;

  bool IsOpen() const { return m_file != nullptr; }
  UTxHolder<Ns::IStorageBase> GetQVRCacheStorage(bool);  // empty when it is not open
  bool ReadProperty(MetaType type, std::int32_t* value);

  static std::int32_t GetCurrentSchemaRevisionNumber() { return 1; }

 private:
  std::shared_ptr<CacheFile> m_file;
};

}  // namespace CGx
