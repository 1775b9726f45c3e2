#pragma once

#include "host/runtime/RSeMetaType.h"
#include "host/runtime/RSeSegment.h"

#include <cassert>
#include <new>
#include <utility>

// Places an object in a segment. Its place is recorded before the constructor runs. The memory is ordinary heap memory:
// plain delete works and takes the object out of the segment. Null when refused; a null segment is the plain heap.
void* operator new(std::size_t size, RSeMetaType* type, RSeSegment* segment,
                   RSe::EDataStorage storage = RSe::Saved) noexcept;
void operator delete(void* block, RSeMetaType* type, RSeSegment* segment, RSe::EDataStorage storage) noexcept;

// Plain heap, nothing recorded: for contexts, observers, builders and other helpers of a segment.
void* operator new(std::size_t size, RSeSegment* segment) noexcept;
void operator delete(void* block, RSeSegment* segment) noexcept;

namespace RSe {

// Whose segment and kind of storage a new object takes: a segment (saved data) or a placed object.
struct Owner {
  Owner(RSeSegment* owner) : segment(owner), storage(Saved) {}
  Owner(const RSeVMeta* owner);
  Owner(const RSeRefBase& owner);

  RSeSegment* segment;
  EDataStorage storage;
};

// Makes an object in its owner's segment; null when refused.
template <class T, class... A>
T* New(Owner owner, A&&... arguments) {
  T* object = new (RSeMeta<T>::Get(), owner.segment, owner.storage) T(std::forward<A>(arguments)...);
  assert(!object || object->GetMeta() == RSeMeta<T>::Get());  // a class without RSE_CLASS passes for its base
  return object;
}

}  // namespace RSe
