#pragma once

#include "host/runtime/RSeMetaContext.h"

#include <unordered_map>
#include <vector>

// The copies of one clone pass by their sources. Containers enter here what they own, so that references to it are
// carried over in any order.
class RSeAddrMap {
 public:
  void Add(RSeVMeta* owned);
  const std::vector<RSeVMeta*>& Seeded() const { return m_seeded; }

 private:
  std::vector<RSeVMeta*> m_seeded;
};

// Drives one deep copy. The caller names every object that must not be shared between source and copy.
class RSeCloneCommander {
 public:
  // Copies in the order of the sources: constructs and seeds each, then clones all, then post-clones all. An
  // exception or an error result destroys the copies; the exception goes to the caller, the error gives an empty list.
  std::vector<RSeVMeta*> Copy(const std::vector<RSeVMeta*>& sources, RSeSegment* target);

  // The copy when the object is copied too, else the same object; empty when its class cannot be constructed.
  void CloneRef(const RSeRefBase& source, RSeRefBase& target);

  // A deep copy of an owned object, null for null. One source gives one copy, however often it is met.
  template <class T>
  T* ClonePtr(const T* source) {
    return static_cast<T*>(CloneObject(const_cast<T*>(source)));
  }

  // Names the copy beforehand. A parent mapped to itself is kept.
  bool Map(RSeIDed* source, RSeIDed* target);

  RSeMetaContext& GetMetaContext() { return m_context; }

 private:
  RSeVMeta* CloneObject(RSeVMeta* source);
  RSeVMeta* CopyOf(RSeVMeta* source);

  RSeMetaContext m_context;
  RSeSegment* m_segment = nullptr;
  std::unordered_map<RSeVMeta*, RSeVMeta*> m_copies;
};

using RSeCloneContext = RSeCloneCommander;
