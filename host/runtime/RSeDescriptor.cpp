/*
 * Turns a class's registration row into a descriptor and runs the row's steps when objects are
 * made, saved, loaded, fixed, finished or cloned. A registration makes its descriptor once, after
 * that of the parent. A migration copy shares the row but carries the stored version. Apart from
 * construction, each such step runs the base's part before the class's own. On restoring, the
 * stored version is compared with the row's to decide whether the own part runs.
 */
#include "host/runtime/RSeDescriptor.h"

#include "host/runtime/RSeAuxData.h"
#include "host/runtime/RSeClone.h"
#include "host/runtime/RSeMetaContext.h"
#include "host/runtime/RSeNew.h"
#include "host/runtime/RSeStream.h"

#include <memory>
#include <mutex>

RSeMetaType& RSeRegistration::Make() {
  static auto& mutex = *new std::recursive_mutex;  // the base and embedded types are made on the way
  const std::lock_guard lock(mutex);
  // A thread that had to wait for the lock finds the type already made and returns that one.
  if (RSeMetaType* type = m_type.load(std::memory_order_relaxed)) return *type;
  auto type = RSeDescriptor::Make(m_row, m_library);
  type->Register();
  // Published only after Register has succeeded, so another thread never gets a half-registered
  // type; if Register throws, the unique_ptr frees it and the next call starts afresh.
  m_type.store(type.get(), std::memory_order_release);
  return *type.release();
}

// Objects of other modules and static objects may end later and still ask what they are.
RSeRegistration::~RSeRegistration() {
  static auto& retired = *new std::vector<RSeMetaType*>;
  if (RSeMetaType* type = m_type.load()) {
    type->Unregister();
    retired.push_back(type);
  }
}

std::unique_ptr<RSeMetaType> RSeDescriptor::Make(const RSeClassRow& row, const UTxGUID& library) {
  RSeMetaType* parent = row.parent ? &row.parent->Type() : nullptr;
  if (row.isTransient)
    return std::make_unique<RSeTransientMetaType>(row.name, row.size, row.flags, parent, 0, parent != nullptr, true);
  return std::unique_ptr<RSeMetaType>(new RSeDescriptor(row, library, parent));
}

// The row is held by reference, here and in every migration copy, so it must stay in place as long
// as they are used.
RSeDescriptor::RSeDescriptor(const RSeClassRow& row, const UTxGUID& library, RSeMetaType* parent)
    : RSeMetaType(row.name, row.size, library, row.guid, row.version, row.flags, parent,
                  static_cast<std::uint16_t>(row.embedded.size()), parent != nullptr, true),
      m_row(row),
      m_current(this) {
  SetHooks(&LoadObject, &FixObject, &PostRestoreObject);
  SetFormerParent(row.formerParent);
  if (row.isRoot) SetRoot();
  for (RSeRegistration* embedded : row.embedded) AddEmbedded(&embedded->Type());
}

// Taking m_current from the source keeps it on the registered descriptor even when a copy is made
// from a copy.
RSeDescriptor::RSeDescriptor(const RSeDescriptor& current, std::uint16_t storedVersion, std::uint16_t typeCount)
    : RSeMetaType(current, typeCount), m_row(current.m_row), m_current(current.m_current) {
  SetVersion(storedVersion);
  SetFlags(current.Flags() | MigrationCopy);
}

RSeMetaType* RSeDescriptor::MigrateInst(std::uint16_t storedVersion, std::uint16_t typeCount) {
  return new RSeDescriptor(*this, storedVersion, typeCount);
}

void* RSeDescriptor::Construct(RSeSegment* segment) {
  if (!m_row.construct) return nullptr;
  // The object is placed under the registered descriptor even when a migration copy constructs it.
  void* room = operator new(Size(), m_current, segment);
  try {
    m_row.construct(room);
  } catch (...) {
    operator delete(room, m_current, segment, RSe::Saved);
    throw;
  }
  return room;
}

void* RSeDescriptor::Construct(RSeSegment* segment, std::uint32_t count) {
  if (!m_row.construct || !IsObject()) return nullptr;
  void* block = RSe::PlaceBlock(count, m_current, segment);
  // Runs from the last element to the first: a count of 3 builds 2, 1, 0. A null block skips the
  // loop.
  for (std::uint32_t i = count; block && i-- > 0;) m_row.construct(static_cast<char*>(block) + std::size_t{i} * Size());
  return block;
}

void RSeDescriptor::SeedPtrs(void* object, RSeAddrMap& map, std::uint32_t count) {
  // The bases are those of the current class, not of the stored version, because the object in
  // memory has the current shape.
  if (RSeMetaType* base = m_current->Parent()) base->SeedPtrs(object, map, count);
  if (m_row.seedPtrs) m_row.seedPtrs(object, map, count);
}

void RSeDescriptor::Save(void* object, RSeStream& stream) {
  if (m_row.storesNothing) return;
  // Comes ahead of the base's part, so what it changes in the object can still reach the bytes of
  // every level.
  if (m_row.beforeSave) m_row.beforeSave(object, stream);
  if (RSeMetaType* base = stream.GetMetaContext().GetBaseMT()) base->_Save(object, stream);
  if (m_row.save) m_row.save(object, stream);
}

// Suppose the row has version 3. Data stored as 2 is loaded with 2. Data stored as 5 is noted as
// reduced and the own step is skipped, unless readsNewerAsOldest is set, which passes 0, or only
// judgesNewer, which passes 5. The base is loaded in each case.
void RSeDescriptor::LoadObject(void* object, RSeStream& stream) {
  RSeMetaContext& context = stream.GetMetaContext();
  const RSeClassRow& row = RowAtWork(context);
  if (row.storesNothing) return;
  if (RSeMetaType* base = context.GetBaseMT()) base->_Load(object, stream);
  if (IsNewer(context)) context.NoteReducedLevel();
  if (!row.load || !(row.judgesNewer || IsOwnPartRead(context))) return;
  constexpr std::uint16_t c_oldest = 0;
  row.load(object, stream, row.readsNewerAsOldest && IsNewer(context) ? c_oldest : context.GetMT()->Version());
}

void RSeDescriptor::FixObject(void* object, RSeMetaContext& context) {
  const RSeClassRow& row = RowAtWork(context);
  if (row.storesNothing) return;
  if (RSeMetaType* base = context.GetBaseMT()) base->_vFixPtrs(object, context);
  if (row.fixPtrs && IsOwnPartRead(context)) row.fixPtrs(object, context);
}

// With passesBaseResult, an error of the base ends the level before its own step. Without it the
// base's result is not handed on, and the class's own result is the answer.
UTxResult RSeDescriptor::PostRestoreObject(void* object, RSeMetaContext& context) {
  const RSeClassRow& row = RowAtWork(context);
  if (row.storesNothing) return {};
  RSeMetaType* base = context.GetBaseMT();
  const UTxResult result = base ? base->_vPostRestore(object, context) : UTxResult();
  if (row.passesBaseResult && result.IsError()) return result;
  const bool isDue = row.postRestore && (row.finishesNewer || IsOwnPartRead(context));
  return isDue ? row.postRestore(object, context) : UTxResult();
}

UTxResult RSeDescriptor::Clone(const void* source, void* target, RSeCloneCommander* commander) {
  if (m_row.clonesNothing) return {};
  if (RSeMetaType* base = commander->GetMetaContext().GetBaseMT()) base->_Clone(source, target, commander);
  return m_row.clone ? m_row.clone(const_cast<void*>(source), target, commander) : UTxResult();
}

// Takes the target first, the reverse of Clone. Both are untyped pointers, so the compiler would
// not notice a swap.
UTxResult RSeDescriptor::PostClone(void* target, void* source, RSeCloneCommander* commander) {
  if (m_row.clonesNothing) return {};
  if (RSeMetaType* base = commander->GetMetaContext().GetBaseMT()) base->_PostClone(target, source, commander);
  return m_row.postClone ? m_row.postClone(target, source, commander) : UTxResult();
}

void RSeDescriptor::SetObAuxData(void* object, RSeAuxData* data) {
  // Only object classes begin with an RSeVMeta; for a plain value the cast would reach into
  // unrelated memory.
  if (IsObject()) static_cast<RSeVMeta*>(object)->SetAuxData(data);
}
RSeAuxData* RSeDescriptor::GetObAuxData(void* object) {
  return IsObject() ? static_cast<RSeVMeta*>(object)->GetAuxData() : nullptr;
}
void RSeDescriptor::FixPtrsAuxData(void* object, RSeMetaContext& context) {
  if (RSeAuxData* data = GetObAuxData(object)) data->FixPtrs(context);
}

// The steps of a level run while it is the current one.
const RSeClassRow& RSeDescriptor::RowAtWork(const RSeMetaContext& context) {
  // The hooks are static and learn their class only from the context. The cast is unchecked, so
  // this may be called only while the level of an RSeDescriptor is current.
  return static_cast<const RSeDescriptor*>(context.GetMT())->m_row;
}

bool RSeDescriptor::IsNewer(const RSeMetaContext& context) {
  return context.GetMT()->Version() > RowAtWork(context).version;
}

// What was not read is not fixed, nor finished unless the class says so.
bool RSeDescriptor::IsOwnPartRead(const RSeMetaContext& context) {
  // judgesNewer does not count here: such a class gets to load newer data, but its pointers are
  // not fixed unless readsNewerAsOldest is set as well.
  return !IsNewer(context) || RowAtWork(context).readsNewerAsOldest;
}
