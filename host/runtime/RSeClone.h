#pragma once

#include "host/runtime/RSeMetaContext.h"

#include <unordered_map>
#include <vector>

// The copies of one clone pass by their sources. Containers enter here what they own, so that references to it are
// carried over in any order.
class RSeAddrMap {
 public:
  void Add(RSeVMeta* owned) {
    if (owned) m_owned.push_back(owned);
  }
  const std::vector<RSeVMeta*>& Owned() const { return m_owned; }

 private:
  std::vector<RSeVMeta*> m_owned;
};

// Drives one deep copy. The caller names every object that must not be shared between source and copy.
class RSeCloneCommander {
 public:
  // Copies in the order of the sources: makes all copies, and those of what the sources own, then clones all, then
  // post-clones all. An exception, or an error result as one, destroys the copies and goes to the caller. The copy of
  // an object whose class cannot be constructed is null.
  std::vector<RSeVMeta*> Copy(const std::vector<RSeVMeta*>& sources, RSeSegment* target);

  // The copy when the object is copied too, else the same object; empty when its class cannot be constructed.
  void CloneRef(const RSeRefBase& source, RSeRefBase& target);

  // A deep copy of an owned object, null for null. One source gives one copy, however often it is met.
  template <class T>
  T* ClonePtr(const T* source) {
    return static_cast<T*>(CloneObject(const_cast<T*>(source)));
  }

  // Names the copy beforehand; false when there is one. A parent mapped to itself is kept.
  bool Map(RSeIDed* source, RSeIDed* target);

  RSeMetaContext& GetMetaContext() { return m_context; }

  static void Check(UTxResult result);  // throws an error

 private:
  struct Copied {
    RSeVMeta* source;
    RSeVMeta* target;
    bool isOurs;            // made here, not named beforehand
    bool isWanted = false;  // named by the caller, or referred to by another copy
    bool isFilled = false;
  };

  Copied& Make(RSeVMeta* source);
  void Want(Copied& copy);
  void Fill(Copied& copy);
  RSeVMeta* CloneObject(RSeVMeta* source);
  void TakeBack();

  RSeMetaContext m_context;
  RSeSegment* m_segment = nullptr;
  std::unordered_map<const RSeVMeta*, Copied> m_copies;  // by source
  std::vector<Copied*> m_wanted;                         // in order
};

using RSeCloneContext = RSeCloneCommander;
