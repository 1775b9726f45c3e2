#include "host/runtime/RSeSegment.h"

#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeMetaType.h"
#include "host/runtime/RSeMigration.h"
#include "host/runtime/RSeNotifier.h"
#include "host/runtime/RSePlacer.h"
#include "host/runtime/RSeSlots.h"
#include "host/runtime/RSeTransactions.h"
#include "host/runtime/SmartPtr.h"

#include <algorithm>
#include <array>

RSeSegment::RSeSegment(RSeDatabase* database, WString name)
    : m_database(database), m_name(std::move(name)), m_acceptsTransactions(database != nullptr) {}

RSeSegment::~RSeSegment() {
  Clear();
  RSeSlots::EndDemands(this);
  RSeTxnMgr::SegmentEnded(this);
  RSe::DropMigrationContexts(this);
  RSePlacer::End(this);
}

RSeRef<RSeIDed> RSeSegment::Root(std::uint32_t number) const {
  return number >= 1 && number <= m_roots.size() ? m_roots[number - 1] : RSeRef<RSeIDed>();
}

void RSeSegment::Clear() { Clear(std::array{this}); }

void RSeSegment::Clear(std::span<RSeSegment* const> segments) {
  for (RSeSegment* segment : segments)
    while (!segment->m_terminators.empty()) {
      RSeTerminator* terminator = segment->m_terminators.front();
      segment->m_terminators.erase(segment->m_terminators.begin());
      terminator->m_segment = nullptr;
      terminator->Terminate();
    }
  EndObjects(segments, [](const RSePlacement&) { return true; });
  for (RSeSegment* segment : segments) segment->m_roots.clear();
}

void RSeSegment::EndObjects(std::span<RSeSegment* const> segments,
                            const std::function<bool(const RSePlacement&)>& which) {
  const RSeFailuresDropped dropped;
  const auto end = [&](auto isDue) {
    for (RSeSegment* segment : segments) {
      segment->StartWalk();
      while (RSePlacement* placement = segment->NextPlacement())
        if (isDue(*placement) && which(*placement)) EndObject(placement);
    }
  };
  end([](const RSePlacement& p) { return !p.owner && RSeMeta<RSeIDed>::Get()->IsMetaBaseOf(p.type); });
  end([](const RSePlacement& p) { return !p.owner; });
  end([](const RSePlacement&) { return true; });
}

void RSeSegment::EndObject(RSePlacement* placement) {
  if (placement->count > 1) {
    const std::uintptr_t block = placement->block;
    const std::size_t size = placement->size / placement->count;
    for (std::uint32_t i = 0; i < placement->count; ++i) reinterpret_cast<RSeVMeta*>(block + i * size)->~RSeVMeta();
    RSePlacer::Leave(placement);
    ::operator delete(reinterpret_cast<void*>(block));
    return;
  }
  const bool isHeld =
      placement->owner == RSePlacement::Owned || (RSeMeta<RSeCountedObj>::Get()->IsMetaBaseOf(placement->type) &&
                                                  static_cast<RSeCountedObj*>(placement->Object())->UseCount() > 0);
  if (isHeld) RSePlacer::Detach(placement);
  else delete placement->Object();
}

RSeTerminator::RSeTerminator(RSeSegment* segment, std::int32_t) : m_segment(segment) {
  if (segment) segment->m_terminators.push_back(this);
}

RSeTerminator::~RSeTerminator() {
  if (m_segment) std::erase(m_segment->m_terminators, this);
}

namespace RSe {

RSeSegment* SegmentOf(const RSeVMeta* object) {
  const RSePlacement* placement = object ? object->Placement() : nullptr;
  return placement ? placement->segment : nullptr;
}

RSeSegment* SegmentOf(const void* address) {
  const RSePlacement* placement = address ? RSePlacer::Find(address) : nullptr;
  return placement ? placement->segment : nullptr;
}

RSeSegment* SegmentOf(RSeDatabase* database) {
  return database && !database->Segments().empty() ? database->Segments().front().get() : nullptr;
}

RSeDatabase* DatabaseOf(const RSeSegment* segment) { return segment ? segment->GetDatabase() : nullptr; }

RSeSegment* TransientSegment(std::int32_t kind) {
  static const std::array segments{new RSeSegment(nullptr, {}), new RSeSegment(nullptr, {})};
  return segments[kind == 0 ? 0 : 1];
}

bool CanPersist(const RSeVMeta* object) {
  const RSePlacement* placement = object ? object->Placement() : nullptr;
  return placement && placement->storage == Saved && DatabaseOf(placement->segment);
}

bool CanPersist(const void* address) {
  const RSePlacement* placement = address ? RSePlacer::Find(address) : nullptr;
  return placement && placement->storage == Saved && DatabaseOf(placement->segment);
}

namespace {
bool s_externalizing = false;
}  // namespace

bool IsExternalizingLocalDoc() { return s_externalizing; }
void SetExternalizingLocalDoc(bool externalizing) { s_externalizing = externalizing; }

}  // namespace RSe
