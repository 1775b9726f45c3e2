// How documents are saved and restored.
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeLayout.h"
#include "host/runtime/RSeMigration.h"
#include "host/runtime/RSeNotifier.h"
#include "host/runtime/RSeRefusal.h"
#include "host/runtime/RSeSlots.h"
#include "host/runtime/RSeStorageIndex.h"

#include <set>

// A document is a head, one record for each object and, at the end, the tables that tell what the numbers in them mean.
// A record is the object's number, its class, its segment and its levels.
namespace {

constexpr std::uint32_t c_mark = 0x44655352;  // "RSeD"
constexpr std::uint32_t c_format = 1;
constexpr std::size_t c_headBytes = 16;

using Classes = std::vector<const RSeMetaType*>;  // of the objects, by stored index; null where there is none

RSeLinks::Findings CheckLinks(RSeMetaContext& context, const Classes& classes, RSeRefusal::ECode code) {
  const RSeLinks::Findings findings = context.Links().Examine(classes);
  if (findings.flaw) throw RSeRefusal(code, findings.type, findings.flaw);
  return findings;
}

}  // namespace

RSeBytes RSeDatabase::Save(RSeLayout* layout) { return SaveAnnounced(layout, true); }
RSeBytes RSeDatabase::SaveUnchecked(RSeLayout& layout) { return SaveAnnounced(&layout, false); }

// Observers that prepared for the save hear of its end, however it ends.
RSeBytes RSeDatabase::SaveAnnounced(RSeLayout* layout, bool isChecked) {
  const auto announce = [this](bool isBefore) {
    RSeEvent event(this, RSeEvent::DatabaseSaved, isBefore);
    RSeNotifier::NotifyOf(event);
  };
  RSeBytes bytes;
  try {
    announce(true);
    bytes = Write(layout, isChecked);
  } catch (...) {
    announce(false);
    throw;
  }
  announce(false);
  return bytes;
}

RSeBytes RSeDatabase::Write(RSeLayout* layout, bool isChecked) {
  if (layout) *layout = {};
  RSeMetaContext context;
  const std::vector<StoredLevel> storeAs = std::exchange(m_storeAs, {});
  RSeStorageIndex index(context, this, storeAs);
  RSeStream stream(context, &index);
  stream.m_layout = isChecked ? nullptr : layout;
  stream.Write(c_mark);
  stream.Write(c_format);
  stream.Write(std::uint64_t{0});  // where the tables begin

  // Saving an object may make and delete others, also in segments that were done already.
  std::uint32_t records = 0;
  Classes classes;
  for (const auto& segment : m_segments) segment->StartWalk();
  for (bool isDone = false; !isDone;) {
    isDone = true;
    for (std::uint32_t i = 0; i < m_segments.size(); ++i)
      while (RSePlacement* placement = index.NextToWrite(*m_segments[i])) {
        RSeMetaType* type = placement->type;
        RSeVMeta* object = placement->Object();
        const std::uint32_t number = index.IndexOf(object);
        classes.resize(std::size_t{index.Objects()} + 1);
        classes[number] = type;
        context.Links().SetHolder(number);
        stream.Write(number);
        stream.Write(index.CodeOf(type));
        stream.Write(i);
        stream.SetSegment(m_segments[i].get());
        const std::size_t begin = stream.Bytes().size();
        type->_Save(object, stream);
        if (layout) layout->records.push_back({number, type, begin, stream.Bytes().size()});
        ++records;
        isDone = false;
      }
  }

  if (isChecked) CheckLinks(context, classes, RSeRefusal::Saving);

  context.Links().SetHolder(0);
  const std::uint64_t tables = stream.Bytes().size();
  stream.Write(records);
  stream.Write(static_cast<std::uint32_t>(m_segments.size()));
  for (const auto& segment : m_segments) {
    stream.Write(segment->Name());
    stream.Write(segment->Roots());
    for (std::uint32_t number = 1; number <= segment->Roots(); ++number) stream.Write(segment->Root(number));
  }
  index.Save(stream);

  RSeBytes bytes = stream.TakeBytes();
  std::memcpy(bytes.data() + RSeLayout::c_tablesAt, &tables, sizeof(tables));
  return bytes;
}

// One restore, from the bytes to the last migrator.
class RSeRestore {
 public:
  RSeRestore(RSeDatabase& database, std::span<const std::uint8_t> bytes)
      : m_database(database), m_index(m_context), m_stream(bytes, m_context, &m_index) {
    ++s_underWay;
  }
  ~RSeRestore() {
    if (--s_underWay == 0) RSeMigrationPacket::RSeMigrationPacketManager::Get().DeleteAll();
  }

  RSeRestoreResult Run() {
    try {
      ReadTables();
      Construct();
      Load();
      // What objects hold is known by now, and a circle of it could never be taken apart once it is tied.
      CheckLinks(m_context, m_classes, RSeRefusal::Loading);
      FixPtrs();
      const std::uint64_t repeats = CheckLinks(m_context, m_classes, RSeRefusal::Loading).repeats;
      m_mayBeWalked = true;
      const std::set<WString>& reduced = m_context.ReducedClasses();
      RSeRestoreResult result{PostRestore(), SkippedClasses(), {reduced.begin(), reduced.end()}};
      result.repeats = repeats;
      EndLoading();
      RSe::RunMigrators(&m_database);
      return result;
    } catch (...) {
      TakeBack();
      throw;
    }
  }

 private:
  struct Record {
    RSeMetaType* type = nullptr;  // as stored
    RSeSegment* segment = nullptr;
    std::size_t position = 0;
  };

  void ReadTables();
  void Construct();
  void Load();
  void FixPtrs();
  UTxResult PostRestore();
  std::vector<WString> SkippedClasses() const;
  void EndLoading();
  void TakeBack();

  // In the order of the stored index. Steps may delete objects.
  template <class F>
  void ForEachObject(F f) {
    for (std::uint32_t i = 1; i < m_records.size(); ++i)
      if (RSeVMeta* object = m_context.AddrVector().At(i)) f(i, m_records[i], object);
  }

  static inline std::int32_t s_underWay = 0;  // post-restores may restore further documents

  RSeDatabase& m_database;
  RSeMetaContext m_context;
  RSeStorageIndex m_index;
  RSeStream m_stream;
  std::uint32_t m_count = 0;      // of records in the data
  std::vector<Record> m_records;  // by stored index
  Classes m_classes;
  bool m_mayBeWalked = false;
};

RSeRestoreResult RSeDatabase::Restore(std::span<const std::uint8_t> bytes) {
  if (!m_segments.empty()) throw RSeRefusal(RSeRefusal::Loading, nullptr, "needs an empty database");
  return RSeRestore(*this, bytes).Run();
}

void RSeRestore::ReadTables() {
  std::uint32_t mark, format;
  std::uint64_t tables;
  m_stream.Read(mark);
  m_stream.Read(format);
  m_stream.Read(tables);
  if (mark != c_mark || format != c_format) UTX_THROW_BAD_DATA();
  m_stream.MoveTo(tables);

  m_stream.Read(m_count);
  for (std::uint32_t count = m_stream.ReadCount(8); count > 0; --count) {
    WString name;
    m_stream.Read(name);
    RSeSegment* segment = m_database.CreateSegment(name);
    segment->SetLoading(true);
    segment->m_restored = &m_context.AddrVector();
    segment->m_roots.resize(m_stream.ReadCount(4));
    m_stream.Read(segment->m_roots.data(), segment->Roots());
  }
  m_index.Load(m_stream);
  for (const auto& segment : m_database.Segments()) RSe::StartEarlyMigration(segment.get());

  // Each number stands somewhere in the data.
  const std::uint32_t objects = m_index.Objects();
  if (objects > m_stream.Position() / sizeof(objects)) UTX_THROW_BAD_DATA();
  m_records.resize(std::size_t{objects} + 1);
  m_classes.resize(m_records.size());
  m_context.AddrVector().Reset(objects);
}

void RSeRestore::Construct() {
  std::vector<std::uint32_t> asPlaced;  // as they were saved: then the next save writes the same bytes
  m_stream.MoveTo(c_headBytes);
  for (; m_count > 0; --m_count) {
    std::uint32_t index, code, segment;
    m_stream.Read(index);
    m_stream.Read(code);
    m_stream.Read(segment);
    if (index == 0 || index >= m_records.size() || segment >= m_database.Segments().size()) UTX_THROW_BAD_DATA();
    Record& record = m_records[index];
    if (record.type) UTX_THROW_BAD_DATA();
    record = {m_index.ClassOf(code), m_database.Segments()[segment].get(), m_stream.Position()};
    if (!record.type->IsRoot()) m_stream.SkipLevel();
    asPlaced.push_back(index);
  }
  for (const std::uint32_t i : asPlaced) {
    const Record& record = m_records[i];
    // Nothing comes of unknown and abstract classes, of those that are never stored, nor of those that only live inside
    // others.
    const bool isObject = record.type && record.type->IsObject() && record.type->CurrentInst()->IsPersistent();
    auto* object = isObject ? static_cast<RSeVMeta*>(record.type->Construct(record.segment)) : nullptr;
    if (!object) continue;
    object->Placement()->storedIndex = i;
    m_classes[i] = record.type->CurrentInst();
    m_context.AddrVector().Set(i, object);
  }
  m_context.AddrVector().HoldCounted();
}

void RSeRestore::Load() {
  ForEachObject([this](std::uint32_t index, const Record& record, RSeVMeta* object) {
    m_context.Links().SetHolder(index);
    m_stream.SetSegment(record.segment);
    m_stream.MoveTo(record.position);
    record.type->_Load(object, m_stream);
  });
}

void RSeRestore::FixPtrs() {
  RSeAddrVector& objects = m_context.AddrVector();
  ForEachObject([&](std::uint32_t index, const Record& record, RSeVMeta* object) {
    m_context.Links().SetHolder(index);
    record.type->_vFixPtrs(object, m_context);
    record.type->FixPtrsAuxData(object, m_context);
  });
  for (const auto& segment : m_database.Segments())
    for (RSeRef<RSeIDed>& root : segment->m_roots) objects.Fix(root);
}

UTxResult RSeRestore::PostRestore() {
  UTxResult first;
  ForEachObject([&](std::uint32_t, const Record& record, RSeVMeta* object) {
    const UTxResult result = record.type->_vPostRestore(object, m_context);
    if (!first.IsError()) first = result;
  });
  return first;
}

std::vector<WString> RSeRestore::SkippedClasses() const {
  std::set<WString> names;
  for (std::size_t i = 1; i < m_records.size(); ++i)
    if (m_records[i].type && !m_classes[i]) names.insert(m_records[i].type->Name());
  return {names.begin(), names.end()};
}

void RSeRestore::EndLoading() {
  m_context.AddrVector().ReleaseCounted();
  for (const auto& segment : m_database.Segments()) {
    segment->SetLoading(false);
    segment->m_restored = nullptr;
  }
}

// No step of a class runs any more. Pointers that still hold stored indices read as null; references that may lead in
// a circle are cut, so that destructors find nothing to follow.
void RSeRestore::TakeBack() {
  if (!m_mayBeWalked)
    ForEachObject([](std::uint32_t, const Record&, RSeVMeta* object) {
      if (const auto* identified = dynamic_cast<RSeIDed*>(object)) RSeSlots::CutOff(*identified);
    });
  EndLoading();
  m_database.Clear();
}
