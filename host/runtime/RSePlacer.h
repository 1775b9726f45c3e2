#pragma once

#include "host/runtime/RSeSegment.h"

// Enters objects in their segments and takes them out again. Everybody else asks RSeVMeta::Placement.
struct RSePlacer {
  static void Enter(void* block, std::size_t size, std::uint32_t count, RSeMetaType* type, RSeSegment* segment,
                    RSe::EDataStorage storage);
  static void Leave(RSePlacement* placement);
  static void Detach(RSePlacement* placement);      // the object outlives its segment
  static void DetachGoing(const RSeVMeta* object);  // or may, while its destructor runs
  static void Abandon(const void* block);           // the object's constructor threw
  static void End(RSeSegment* segment);

  // Gives an object under construction its place.
  static void Claim(const RSeVMeta* object);
  // Null on the plain heap.
  static RSePlacement* PlaceOf(const RSeVMeta* object);
  // The placement whose block holds the address, by a look-up.
  static RSePlacement* Find(const void* address);
  // The objects that the map of addresses does not know yet.
  template <class F>
  static void TakeUnmapped(RSeSegment* segment, F f) {
    for (RSePlacement*& next = segment->m_unmapped; next; next = next->next) f(next);
    segment->m_awaitsMapping = false;
  }

 private:
  static void Unlink(RSePlacement* placement);
};
