#pragma once

#include "host/runtime/RSeMetaType.h"
#include "host/runtime/RSeSegment.h"

#include <concepts>
#include <new>
#include <utility>

// Places an object in a segment. Its place is recorded before the constructor runs. The memory is ordinary heap memory:
// plain delete works and takes the object out of the segment. Throws std::bad_alloc without memory. A null
// segment is the plain heap, and so it is for types that are no runtime objects.
void* operator new(std::size_t size, RSeMetaType* type, RSeSegment* segment, RSe::EDataStorage storage = RSe::Saved);
void operator delete(void* block, RSeMetaType* type, RSeSegment* segment, RSe::EDataStorage storage) noexcept;

// Plain heap, nothing recorded, so never saved: for contexts, observers, builders and other helpers of a segment.
void* operator new(std::size_t size, RSeSegment* segment);
void operator delete(void* block, RSeSegment* segment) noexcept;

namespace RSe {

// Whose segment and kind of storage a new object takes: a segment (saved data) or a placed object.
struct Owner {
  Owner(std::nullptr_t) : segment(nullptr), storage(Saved) {}  // the plain heap, which no document saves
  Owner(RSeSegment* owner) : segment(owner), storage(Saved) {}
  Owner(const RSeVMeta* owner);
  Owner(const RSeRefBase& owner);

  RSeSegment* segment;
  EDataStorage storage;
};

// For what lies in that segment but is never saved with it, nor is anything that it makes for itself.
inline Owner Unsaved(Owner owner) {
  owner.storage = Transient;
  return owner;
}

// Makes an object in its owner's segment.
template <class T, class... A>
T* New(Owner owner, A&&... arguments) {
  static_assert(std::same_as<typename T::RSeClass, T>, "RSE_CLASS is missing: the class would pass for its base");
  return new (&RSeMeta<T>::c_registration.Type(), owner.segment, owner.storage) T(std::forward<A>(arguments)...);
}

// Room for a block of adjacent objects that goes as one, with its segment. They are constructed from the last to the
// first.
void* PlaceBlock(std::uint32_t count, RSeMetaType* type, RSeSegment* segment);

}  // namespace RSe
