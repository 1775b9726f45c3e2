/*
 * Turns a tree of document records into the flat list of a cache and back, and reads and writes
 * the cache as a file. TakeStructure numbers the documents from the root down, so that instances
 * refer to them by place; BuildStructure follows those places to fill the caller's records, and
 * WriteNotificationRecords follows them to list the occurrences. Both directions cut circles by
 * marking a document as open while its instances are being visited. Save and Load move whole byte
 * arrays, whose layout ToBytes and FromBytes decide. CacheStorage loads one file and shares it
 * with the holders it gives out.
 */
#include "host/cachedgraphics/CGxCacheFile.h"

#include "host/cachedgraphics/UFRxDocument.h"
#include "host/platform/Files.h"

#include <ostream>
#include <string>
#include <unordered_map>

namespace CGx {
namespace {

using Stored = CacheFile::Instance;

// AddInstance reads these bits back; a new flag has to go into both.
std::uint32_t FlagsOf(const UFRxInstance& instance) {
  const auto bit = [](bool isOn, std::uint32_t flag) { return isOn ? flag : 0; };
  return bit(instance.Suppressed(), Stored::Suppressed) | bit(instance.IsLocal(), Stored::Local) |
         bit(instance.IsInstanceToFactory(), Stored::ToFactory) |
         bit(instance.HasBoundState(UFRx::Export), Stored::Exported) | bit(instance.Unresolved(), Stored::Unresolved);
}

void AddInstance(UFRxComponent& owner, const Stored& stored, UFRxDocument* placed) {
  UFRxInstance& instance = owner.AddInstance(stored.id, placed ? placed->Rep() : nullptr);
  instance.Name(stored.name);
  instance.Suppressed(stored.flags & Stored::Suppressed);
  instance.IsLocal(stored.flags & Stored::Local);
  instance.IsInstanceToFactory(stored.flags & Stored::ToFactory);
  instance.SetBoundState(UFRx::Export, stored.flags & Stored::Exported);
  // Without a record the instance is unresolved, even if it was resolved when the cache was taken.
  instance.Unresolved(stored.flags & Stored::Unresolved || !placed);
  if (instance.Unresolved()) instance.ResolverStatus(0);
}

// Keys are the ids from the top down, joined by colons: instance 3 in the document of instance 7
// gives "7" and then "7:3". An unresolved instance gets stamp 0 and nothing below it. The
// recursion ends only because no document contains itself.
void WriteRecords(const std::vector<CacheFile::Document>& documents, std::size_t assembly, const std::string& above,
                  std::ostream& lines) {
  for (const Stored& instance : documents[assembly].instances) {
    const bool isResolved = instance.document < documents.size();
    const std::string key = above + std::to_string(instance.id);
    lines << key << ' ' << std::to_string(isResolved ? documents[instance.document].stamp : 0) << '\n';
    if (isResolved) WriteRecords(documents, instance.document, key + ':', lines);
  }
}

// An instance that would close a circle is left unresolved.
class StructureTaker {
 public:
  explicit StructureTaker(std::vector<CacheFile::Document>& documents) : m_documents(documents) {}

  std::uint32_t Take(UFRxDocument* record) {
    if (!record) return Stored::c_noDocument;
    // Entered without a place before its instances are visited. If the record turns up again below
    // itself, the answer is c_noDocument, which cuts the circle; once it is done, others that
    // place it share its entry.
    const auto [known, isNew] = m_places.try_emplace(record, Stored::c_noDocument);
    if (!isNew) return known->second;

    // Taken before descending, so the root gets place 0.
    const auto place = static_cast<std::uint32_t>(m_documents.size());
    m_documents.push_back({record->Path(), record->Type(), record->Stamp()});
    for (std::int32_t i = 0; i < record->Component()->Instances(); ++i) {
      const UFRxInstance& instance = *record->Component()->Instance(i);
      const std::uint32_t placed = Take(instance.RefdDocument());
      // Goes through the index, as Take may have grown the list and moved its elements.
      m_documents[place].instances.push_back({instance.Id(), instance.Name(), placed, FlagsOf(instance)});
    }
    // Looked up anew, since entries added below may have invalidated the iterator.
    return m_places[record] = place;
  }

 private:
  std::vector<CacheFile::Document>& m_documents;
  std::unordered_map<const UFRxDocument*, std::uint32_t> m_places;
};

}  // namespace

void CacheFile::TakeStructure(UFRxDocument& root) {
  documents.clear();
  StructureTaker(documents).Take(&root);
}

// The records never come to form a circle, even if the caller answers the same one for two documents.
void CacheFile::BuildStructure(const std::function<UFRxDocument*(const Document&)>& recordOf) const {
  std::vector<UFRxDocument*> records;
  for (const Document& document : documents) records.push_back(recordOf(document));

  std::unordered_map<const UFRxDocument*, bool> isOpen;
  const auto build = [&](const auto& self, std::size_t place) -> UFRxDocument* {
    // c_noDocument lies beyond the end too, and so gives null.
    UFRxDocument* record = place < records.size() ? records[place] : nullptr;
    // Has to come before the test of the type: an open record already has its type and would
    // otherwise be handed to an instance below itself.
    if (!record || isOpen[record]) return nullptr;
    if (record->Type() != UFRxDocument::Unknown) return record;
    const Document& document = documents[place];
    record->Type(document.type);
    if (record->Path().empty()) record->Path(document.path);
    if (!record->Stamp()) record->Stamp(document.stamp);
    isOpen[record] = true;
    for (const Instance& instance : document.instances)
      AddInstance(*record->Component(), instance, self(self, instance.document));
    isOpen[record] = false;
    return record;
  };
  // Not just the first: below a record that had its type already nothing is visited, so its
  // documents are reached from here.
  for (std::size_t place = 0; place < records.size(); ++place) build(build, place);
}

void CacheFile::WriteNotificationRecords(std::ostream& lines) const {
  if (!documents.empty()) WriteRecords(documents, 0, {}, lines);
}

void CacheFile::Fill(CacheMetaDataMap& map) {
  // An entry that the map already has under the same path is replaced.
  for (const auto& [path, datum] : metaData) map.insert_or_assign(map.end(), path, datum);
}

// Flushing hundreds of files to a disk takes seconds, so one that holds the same stays.
bool CacheFile::Save(const WString& path) const {
  const std::vector<std::uint8_t> bytes = ToBytes();
  std::vector<std::uint8_t> held;
  return !bytes.empty() && ((ReadWholeFile(path, held) && held == bytes) || ReplaceFile(path, bytes));
}

bool CacheFile::Load(const WString& path) {
  std::vector<std::uint8_t> bytes;
  return ReadWholeFile(path, bytes) && FromBytes(bytes);
}

CacheStorage::CacheStorage(const WString& path) : m_file(std::make_shared<CacheFile>()) {
  // A failed load leaves no file at all, which is what IsOpen tells.
  if (!m_file->Load(path)) m_file = nullptr;
}

UTxHolder<Ns::IStorageBase> CacheStorage::GetQVRCacheStorage(bool) {
  // The deleter frees nothing, but its capture keeps a share of the file, so the storage can
  // outlive this object.
  return {m_file.get(), [kept = m_file](Ns::IStorageBase*) {}};
}

bool CacheStorage::ReadProperty(MetaType type, std::int32_t* value) {
  if (!m_file || type != CacheProperty || !value) return false;
  *value = m_file->property;
  return true;
}

}  // namespace CGx
