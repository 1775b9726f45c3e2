/*
 * Keeps a record, a placement, for objects created inside a segment, so that an object can tell
 * its segment and storage. The typed operator new and PlaceBlock allocate memory and Enter links a
 * placement into the segment's list and the thread's awaiting chain; the RSeVMeta constructor then
 * claims it by address, and the destructor or Abandon gives it back to the pool. Objects that
 * could not claim a place while under construction are found later through a map from memory pages
 * to placements, which catches up with new placements at the next look-up.
 */
#include "host/runtime/RSePlacer.h"

#include "host/runtime/RSeMetaContext.h"
#include "host/runtime/RSeNew.h"

#include <algorithm>
#include <cassert>
#include <unordered_map>

namespace {

std::uintptr_t AddressOf(const void* pointer) { return reinterpret_cast<std::uintptr_t>(pointer); }

// What a thread is constructing. Placements whose constructor has not run yet nest, since the arguments of a
// constructor may place objects too; members of the object begun last lie inside its block.
struct Construction {
  // Linked through RSePlacement::awaiting; a placement stays here until an object at the very
  // start of its block claims it.
  RSePlacement* awaiting;  // the latest first
  RSePlacement* begun;
};
// Every constructor of a runtime object looks here, so it lies where one instruction finds it.
[[gnu::tls_model("initial-exec")]] constinit thread_local Construction t_construction{};

// The place of objects that are in no segment.
constinit RSePlacement s_heap{};

// Placements come in chunks that live for ever, and are used again.
class PlacementPool {
 public:
  RSePlacement* Take() {
    if (!m_free) Refill();
    __builtin_prefetch(m_free->next, 1);  // those that were returned lie anywhere, and across two lines of the cache
    if (m_free->next) __builtin_prefetch(&m_free->next->isMapped, 1);
    return std::exchange(m_free, m_free->next);
  }
  void Return(RSePlacement* placement) {
    placement->size = 0;  // contains nothing any more
    placement->next = std::exchange(m_free, placement);
  }

 private:
  static constexpr std::size_t c_chunk = 256;

  // Return pushes on top of the free list, so the last placement of a chunk is the first to be
  // used.
  void Refill() {
    auto* chunk = new RSePlacement[c_chunk];
    for (std::size_t i = 0; i < c_chunk; ++i) Return(chunk + i);
  }

  RSePlacement* m_free = nullptr;
};
constinit PlacementPool s_pool;

// Finds the object around any address. It learns of new objects only when somebody asks, so that placing them stays
// cheap.
class AddressMap {
 public:
  // Never destroyed, so objects that end while the program shuts down can still be removed from
  // it.
  static AddressMap& Get() {
    static auto& map = *new AddressMap;
    return map;
  }

  RSePlacement* Find(std::uintptr_t address) {
    CatchUp();
    auto page = m_pages.find(address >> c_pageBits);
    if (page == m_pages.end()) return nullptr;
    auto found = std::ranges::find_if(page->second, [&](RSePlacement* p) { return p->Contains(address); });
    return found == page->second.end() ? nullptr : *found;
  }
  // Recomputes the pages from block and size, so it has to run before the pool sets the size to
  // zero.
  void Remove(RSePlacement* placement) {
    ForEachPage(*placement, [&](std::uintptr_t number) {
      auto page = m_pages.find(number);
      if (page == m_pages.end()) return;  // memory ran out while it was entered
      std::erase(page->second, placement);
      if (page->second.empty()) m_pages.erase(page);
    });
  }

  std::vector<RSeSegment*> unmapped;  // segments with objects that the map does not know yet

 private:
  static constexpr int c_pageBits = 12;

  void CatchUp() {
    // A segment leaves the list after its objects are entered; if memory runs out midway, the next
    // look-up carries on with it.
    for (; !unmapped.empty(); unmapped.pop_back())
      RSePlacer::TakeUnmapped(unmapped.back(), [&](RSePlacement* placement) {
        // Set before the pages are filled, so that Unlink also removes a placement that was
        // entered in part.
        placement->isMapped = true;
        ForEachPage(*placement, [&](std::uintptr_t page) { m_pages[page].push_back(placement); });
      });
  }

  template <class F>
  static void ForEachPage(const RSePlacement& placement, F f) {
    // A block is listed under each page it touches: 0x20 bytes at 0x1ff0 end at 0x200f, which
    // gives pages 1 and 2.
    const std::uintptr_t last = (placement.block + placement.size - 1) >> c_pageBits;
    for (std::uintptr_t page = placement.block >> c_pageBits; page <= last; ++page) f(page);
  }

  std::unordered_map<std::uintptr_t, std::vector<RSePlacement*>> m_pages;
};

}  // namespace

void RSePlacer::Enter(void* block, std::size_t size, std::uint32_t count, RSeMetaType* type, RSeSegment* segment,
                      RSe::EDataStorage storage) {
  // What allocates here, this list and the pool, comes before the linking, so a failure leaves no
  // half-linked placement.
  if (!segment->m_awaitsMapping) {
    AddressMap::Get().unmapped.push_back(segment);
    segment->m_awaitsMapping = true;
  }
  RSePlacement* placement = s_pool.Take();
  *placement = {.block = AddressOf(block),
                .size = size,
                .type = type,
                .segment = segment,
                .previous = segment->m_last,
                .awaiting = std::exchange(t_construction.awaiting, placement),
                .count = count,
                .storage = type->IsPersistent() ? storage : RSe::Transient};
  (segment->m_last ? segment->m_last->next : segment->m_first) = placement;
  segment->m_last = placement;
  if (!segment->m_walk) segment->m_walk = placement;
  // TakeUnmapped leaves this null when it is through, so the first newcomer marks where the next
  // catch-up starts.
  if (!segment->m_unmapped) segment->m_unmapped = placement;
}

// May run twice for one placement: after Detach the segment is null, and the later Leave merely
// returns the placement to the pool.
void RSePlacer::Unlink(RSePlacement* placement) {
  if (std::exchange(placement->isMapped, false)) AddressMap::Get().Remove(placement);
  RSeSegment* segment = std::exchange(placement->segment, nullptr);
  if (!segment) return;
  // Cursors that stand on the leaving placement move on to its successor before the links around
  // it are closed.
  if (segment->m_walk == placement) segment->m_walk = placement->next;
  if (segment->m_unmapped == placement) segment->m_unmapped = placement->next;
  (placement->previous ? placement->previous->next : segment->m_first) = placement->next;
  (placement->next ? placement->next->previous : segment->m_last) = placement->previous;
  if (segment->m_restored && placement->storedIndex) segment->m_restored->Set(placement->storedIndex, nullptr);
}

void RSePlacer::Leave(RSePlacement* placement) {
  Unlink(placement);
  s_pool.Return(placement);
}

void RSePlacer::Detach(RSePlacement* placement) { Unlink(placement); }

void RSePlacer::DetachGoing(const RSeVMeta* object) {
  RSePlacement* placement = object->m_placement;
  // Members embedded in a larger object share its placement but do not start its block, so their
  // end detaches nothing.
  if (placement && placement->block == AddressOf(object)) Detach(placement);
}

// Finds something only while the block is still unclaimed, as when an argument of the constructor
// threw. Once RSeVMeta was constructed, its destructor has already returned the placement.
void RSePlacer::Abandon(const void* block) {
  for (RSePlacement** link = &t_construction.awaiting; *link; link = &(*link)->awaiting)
    if (RSePlacement* placement = *link; placement->block == AddressOf(block)) {
      *link = placement->awaiting;
      return Leave(placement);
    }
}

void RSePlacer::End(RSeSegment* segment) {
  // Otherwise the next look-up would walk the list of a segment that has ended.
  if (segment->m_awaitsMapping) std::erase(AddressMap::Get().unmapped, segment);
}

void RSePlacer::Claim(const RSeVMeta* object) {
  const std::uintptr_t address = AddressOf(object);
  Construction& construction = t_construction;
  for (RSePlacement** link = &construction.awaiting; *link; link = &(*link)->awaiting) {
    RSePlacement* placement = *link;
    if (!placement->Contains(address)) continue;
    assert(placement->count > 1 || placement->block == address);  // RSeVMeta is the first base of what is placed
    // A block of several objects keeps waiting until its first element is constructed; elements at
    // other addresses just share the placement.
    if (placement->block == address) *link = placement->awaiting;
    object->m_placement = construction.begun = placement;
    return;
  }
  // Takes members and further array elements. If a constructor placed another object in between,
  // begun points to that one, and the member stays without a place until PlaceOf looks it up.
  if (construction.begun && construction.begun->Contains(address)) object->m_placement = construction.begun;
}

RSePlacement* RSePlacer::Find(const void* address) { return AddressMap::Get().Find(AddressOf(address)); }

RSePlacement* RSePlacer::PlaceOf(const RSeVMeta* object) {
  if (!object->m_placement) {
    RSePlacement* found = Find(object);
    // The answer is kept in the object, with s_heap standing for "in no segment", so that the map
    // is searched once at most.
    object->m_placement = found ? found : &s_heap;
  }
  return object->m_placement == &s_heap ? nullptr : object->m_placement;
}

RSeVMeta::RSeVMeta() noexcept { RSePlacer::Claim(this); }

RSeVMeta::~RSeVMeta() {
  // A placement for several objects stays when its first element ends, since the others still
  // refer to it.
  if (m_placement && m_placement->block == AddressOf(this) && m_placement->count == 1) RSePlacer::Leave(m_placement);
}

RSePlacement* RSeVMeta::Placement() const { return RSePlacer::PlaceOf(this); }

void RSeVMeta::SetOwned(bool owned) const {
  // An embedded member must not change the ownership of the object around it.
  if (m_placement && m_placement->block == AddressOf(this))
    m_placement->owner = owned ? RSePlacement::Owned : RSePlacement::None;
}

namespace {

void* Place(std::size_t size, std::uint32_t count, RSeMetaType* type, RSeSegment* segment, RSe::EDataStorage storage) {
  void* block = ::operator new(size);
  // When an allocation function throws, the language calls no matching operator delete, so the
  // block has to be freed here.
  try {
    if (segment && type && type->IsObject()) RSePlacer::Enter(block, size, count, type, segment, storage);
  } catch (...) {
    ::operator delete(block);
    throw;
  }
  return block;
}

}  // namespace

void* operator new(std::size_t size, RSeMetaType* type, RSeSegment* segment, RSe::EDataStorage storage) {
  return Place(size, 1, type, segment, storage);
}

// Called by the language when construction fails after the matching operator new, not by an
// ordinary delete.
void operator delete(void* block, RSeMetaType*, RSeSegment*, RSe::EDataStorage) noexcept {
  RSePlacer::Abandon(block);
  ::operator delete(block);
}

void* operator new(std::size_t size, RSeSegment*) { return ::operator new(size); }
void operator delete(void* block, RSeSegment*) noexcept { ::operator delete(block); }

void* RSe::PlaceBlock(std::uint32_t count, RSeMetaType* type, RSeSegment* segment) {
  // Reserves memory without constructing anything: ten objects of 24 bytes get one block of 240
  // bytes and one placement.
  return count ? Place(std::size_t{type->Size()} * count, count, type, segment, Saved) : nullptr;
}

RSe::Owner::Owner(const RSeVMeta* owner) : Owner(nullptr) {
  const RSePlacement* placement = owner ? owner->Placement() : nullptr;
  if (!placement) return;
  segment = placement->segment;
  storage = placement->storage;
}

// Asks IsLoaded first, because Target would load an object that is not in memory.
RSe::Owner::Owner(const RSeRefBase& owner) : Owner(owner.IsLoaded() ? owner.Target() : nullptr) {}
