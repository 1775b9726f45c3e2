#include "host/runtime/RSeStorageIndex.h"

#include "host/runtime/RSeStoredWhileUsed.h"
#include "host/runtime/RSeStream.h"

namespace {

constexpr std::uint32_t c_passedOver = 0;  // in place of a number, in the save pass under way

// The steps of a class that is not known here: its base's.
void LoadBasePart(void* object, RSeStream& stream) {
  RSeMetaContext& context = stream.GetMetaContext();
  if (RSeMetaType* base = context.GetBaseMT()) base->_Load(object, stream);
  context.NoteReducedLevel();
}
void FixBasePart(void* object, RSeMetaContext& context) {
  if (RSeMetaType* base = context.GetBaseMT()) base->_vFixPtrs(object, context);
}
UTxResult PostRestoreBasePart(void* object, RSeMetaContext& context) {
  RSeMetaType* base = context.GetBaseMT();
  return base ? base->_vPostRestore(object, context) : UTxResult();
}

}  // namespace

RSeStorageIndex::RSeStorageIndex(RSeMetaContext& context, RSeDatabase* database,
                                 const std::vector<RSeDatabase::StoredLevel>& storeAs)
    : m_context(context), m_database(database), m_whileUsed(RSe::Find<RSeStoredWhileUsed>(&database->Interfaces())) {
  static std::uint32_t passes = 0;
  m_pass = ++passes;
  for (const auto& segment : database->Segments())
    for (std::uint32_t number = 1; number <= segment->Roots(); ++number)
      m_roots.insert(segment->Root(number).GetTarget());
  for (const RSeDatabase::StoredLevel& level : storeAs) {
    RSeMetaType* current = const_cast<RSeMetaType*>(level.type)->CurrentInst();
    const auto types = static_cast<std::uint16_t>(current->ContainedTypes().size());
    m_owned.emplace_back(current->MigrateInst(level.version, types));
    if (level.parent) m_owned.back()->SetParent(const_cast<RSeMetaType*>(level.parent));
    m_context.SetStoredForm(current, m_owned.back().get());
    m_writers[current] = &level.write;
  }
}

RSePlacement* RSeStorageIndex::StoredPlaceOf(const RSeVMeta* object) const {
  RSePlacement* placement = object ? object->Placement() : nullptr;
  return placement && placement->Object() == object && IsStored(*placement) ? placement : nullptr;
}

std::uint32_t RSeStorageIndex::IndexOf(const RSeVMeta* object) {
  RSePlacement* placement = StoredPlaceOf(object);
  if (!placement) return 0;
  if (placement->savePass == m_pass && placement->storedIndex != c_passedOver) return placement->storedIndex;
  if (placement->savePass == m_pass) m_usedLater[placement->segment].push(RSe::Cast<RSeIDed>(object));
  placement->savePass = m_pass;
  return placement->storedIndex = ++m_objects;
}

std::uint32_t RSeStorageIndex::PlaceOf(const RSeVMeta* object) {
  const RSePlacement* placement = StoredPlaceOf(object);
  if (!placement) return 0;
  if (!m_places.contains(placement))
    for (const RSePlacement* each = placement->segment->FirstPlacement(); each; each = each->next)
      m_places.try_emplace(each, static_cast<std::uint32_t>(m_places.size()) + 1);
  return m_places.at(placement);
}

bool RSeStorageIndex::IsUsed(const RSePlacement& placement) const {
  return !m_whileUsed || placement.savePass == m_pass || !RSeMeta<RSeIDed>::Get()->IsMetaBaseOf(placement.type) ||
         !m_whileUsed->Includes(*placement.type) || m_roots.contains(placement.Object());
}

RSePlacement* RSeStorageIndex::NextToWrite(RSeSegment& segment) {
  while (RSePlacement* placement = segment.NextPlacement()) {
    if (!IsStored(*placement)) continue;
    if (IsUsed(*placement)) return placement;
    placement->savePass = m_pass;
    placement->storedIndex = c_passedOver;
  }
  for (auto& usedLater = m_usedLater[&segment]; !usedLater.empty();) {
    const RSeRef<RSeIDed> object = usedLater.front();
    usedLater.pop();
    if (object.HasTarget()) return object->Placement();
  }
  return nullptr;
}

bool RSeStorageIndex::IsStored(const RSePlacement& placement) const {
  return placement.storage == RSe::Saved && placement.count == 1 && placement.type->IsPersistent() &&
         RSe::DatabaseOf(placement.segment) == m_database;
}

RSeTypeCode RSeStorageIndex::CodeOf(const RSeMetaType* type) {
  RSeMetaType* current = const_cast<RSeMetaType*>(type)->CurrentInst();
  if (auto found = m_codes.find(current); found != m_codes.end()) return found->second;
  const RSeMetaType* stored = m_context.GetEmbeddedMT(current);
  const RSeTypeCode parent = stored->Parent() ? CodeOf(stored->Parent()) : 0;
  m_table.push_back({stored->Name(), stored->Class(), stored->Version(), parent, stored->Library()});
  return m_codes[current] = static_cast<RSeTypeCode>(m_table.size());
}

const RSeDatabase::LevelWriter* RSeStorageIndex::WriterOf(const RSeMetaType* current) const {
  if (m_writers.empty()) return nullptr;
  auto found = m_writers.find(current);
  return found == m_writers.end() ? nullptr : found->second;
}

void RSeStorageIndex::Save(RSeStream& stream) const {
  stream.Write(static_cast<std::uint32_t>(m_table.size()));
  for (const StoredClass& entry : m_table) {
    stream.Write(entry.name);
    stream.Write(entry.guid);
    stream.Write(entry.version);
    stream.Write(entry.parent);
  }
  stream.Write(m_objects);
  // At the very end, where older programs do not look and older documents have nothing.
  for (const StoredClass& entry : m_table) stream.Write(entry.library);
}

void RSeStorageIndex::Load(RSeStream& stream) {
  constexpr std::uint32_t c_leastBytes = 26;
  m_table.resize(stream.ReadCount(c_leastBytes));
  for (StoredClass& entry : m_table) {
    stream.Read(entry.name);
    stream.Read(entry.guid);
    stream.Read(entry.version);
    stream.Read(entry.parent);
  }
  stream.Read(m_objects);
  if (stream.Remaining())
    for (StoredClass& entry : m_table) stream.Read(entry.library);
  MakeForms();
}

void RSeStorageIndex::MakeForms() {
  constexpr std::uint32_t c_mostBases = 64;  // far more than a class can have; steps go up them by recursion
  std::vector<std::uint32_t> depths{0};      // by code
  for (const StoredClass& entry : m_table) {
    if (entry.parent >= depths.size()) UTX_THROW_BAD_DATA();  // parents come first
    depths.push_back(depths[entry.parent] + 1);
    if (depths.back() > c_mostBases) UTX_THROW_BAD_DATA();
    m_classes.push_back(FormOf(entry, entry.parent ? ClassOf(entry.parent) : nullptr));
  }
}

RSeMetaType* RSeStorageIndex::ClassOf(RSeTypeCode code) const {
  if (code == 0 || code > m_classes.size()) UTX_THROW_BAD_DATA();
  return m_classes[code - 1];
}

RSeMetaType* RSeStorageIndex::FormOf(const StoredClass& stored, RSeMetaType* parent) {
  RSeMetaType* current = RSeMetaType::Get(stored.guid);
  if (current && !stored.library.IsNull() && stored.library != current->Library()) current = nullptr;
  if (current && current->IsRoot()) return current;
  if (current && !m_known.insert(current).second) UTX_THROW_BAD_DATA();

  if (!current) {
    // Only what stands in the place of a base of a known class is ever read.
    auto& unknown = m_owned.emplace_back(
        std::make_unique<RSeMetaType>(stored.name, 0, UTxGUID(), UTxGUID(), stored.version, 0, nullptr, 0, 0, false));
    unknown->SetParent(parent);
    unknown->SetHooks(&LoadBasePart, &FixBasePart, &PostRestoreBasePart);
    return unknown.get();
  }

  const bool hasSameParent = (parent ? parent->CurrentInst() : nullptr) == current->Parent();
  if (stored.version == current->Version() && hasSameParent) return current;
  if (!MayBeParent(parent, *current)) UTX_THROW_BAD_DATA();
  const auto types = static_cast<std::uint16_t>(current->ContainedTypes().size());
  RSeMetaType* copy =
      m_owned.emplace_back(std::unique_ptr<RSeMetaType>(current->MigrateInst(stored.version, types))).get();
  if (!copy) UTX_THROW_BAD_DATA();
  copy->SetParent(parent);
  if (stored.version == current->Version()) copy->SetFlags(current->Flags());  // nothing of its own to migrate
  m_context.SetStoredForm(current, copy);
  return copy;
}

// The steps of the stored parent run on objects of the class, so they must be what the class is made of.
bool RSeStorageIndex::MayBeParent(const RSeMetaType* stored, const RSeMetaType& current) const {
  while (stored && !RSeMetaType::Get(stored->Class())) stored = stored->Parent();
  return !stored || stored->IsMetaBaseOf(&current) || stored->Name() == current.FormerParent();
}
