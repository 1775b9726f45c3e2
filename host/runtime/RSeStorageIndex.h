#pragma once

#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeMetaContext.h"

#include <memory>
#include <queue>
#include <unordered_map>
#include <unordered_set>
#include <vector>

class RSeStoredWhileUsed;

// The classes and objects of one document by number: given out while it is saved, looked up while it is restored.
// Number 0 is nothing.
class RSeStorageIndex {
 public:
  // For saving. Classes with a writer of their own are stored as it says.
  RSeStorageIndex(RSeMetaContext& context, RSeDatabase* database, const std::vector<RSeDatabase::StoredLevel>& storeAs);
  // For restoring.
  explicit RSeStorageIndex(RSeMetaContext& context) : m_context(context) {}

  // 0 for what a document does not hold: transient objects, and those of other documents.
  std::uint32_t IndexOf(const RSeVMeta* object);
  bool IsStored(const RSeVMeta* object) const { return StoredPlaceOf(object) != nullptr; }
  bool IsStored(const RSePlacement& placement) const;
  std::uint32_t Objects() const { return m_objects; }  // the highest number given out
  std::uint32_t PlaceOf(const RSeVMeta* object);       // counts what lies before it; 0 for what is not stored

  // The next object of the segment that is to be written, in the order in which they will be loaded; null when there is
  // none for now. One that is stored while it is used comes once something refers to it.
  RSePlacement* NextToWrite(RSeSegment& segment);

  RSeTypeCode CodeOf(const RSeMetaType* type);
  const RSeDatabase::LevelWriter* WriterOf(const RSeMetaType* type) const;
  // The table of classes and the number of objects, after everything that may add to them.
  void Save(RSeStream& stream) const;

  // Makes the stand-ins for classes in another version than today's, and for unknown ones.
  void Load(RSeStream& stream);
  // As stored in this document; throws for an unknown code.
  RSeMetaType* ClassOf(RSeTypeCode code) const;

 private:
  struct StoredClass {
    WString name;
    UTxGUID guid;
    std::uint16_t version = 0;
    RSeTypeCode parent = 0;
    UTxGUID library;  // null where the document does not tell
  };
  RSePlacement* StoredPlaceOf(const RSeVMeta* object) const;
  void MakeForms();
  RSeMetaType* FormOf(const StoredClass& stored, RSeMetaType* parent);
  bool MayBeParent(const RSeMetaType* stored, const RSeMetaType& current) const;
  bool IsUsed(const RSePlacement& placement) const;  // as far as is known

  RSeMetaContext& m_context;

  const RSeDatabase* m_database = nullptr;
  std::uint32_t m_pass = 0;
  std::uint32_t m_objects = 0;
  const RSeStoredWhileUsed* m_whileUsed = nullptr;
  std::unordered_set<const RSeVMeta*> m_roots;                      // of all segments
  std::unordered_map<const RSePlacement*, std::uint32_t> m_places;  // of the segments that somebody asked about
  // What the walk passed over before something referred to it.
  std::unordered_map<const RSeSegment*, std::queue<RSeRef<RSeIDed>>> m_usedLater;
  std::unordered_map<const RSeMetaType*, RSeTypeCode> m_codes;
  std::vector<StoredClass> m_table;
  std::unordered_map<const RSeMetaType*, const RSeDatabase::LevelWriter*> m_writers;

  std::vector<RSeMetaType*> m_classes;  // by code - 1, as stored
  std::unordered_set<const RSeMetaType*> m_known;
  std::vector<std::unique_ptr<RSeMetaType>> m_owned;  // the stand-ins among them
};
