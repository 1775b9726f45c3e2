#pragma once

#include "host/runtime/RSeRef.h"
#include "host/utility/WString.h"

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

class RSeAddrVector;
class RSeDatabase;
class RSeInterfaceSet;
class RSeMetaType;
class RSeTerminator;

namespace RSe {
enum EDataStorage : std::uint8_t { Saved = 1, Transient = 2 };
}

// One object's place in a segment, in a list in order of placement.
struct RSePlacement {
  std::uintptr_t block = 0;
  std::size_t size = 0;
  RSeMetaType* type = nullptr;
  RSeSegment* segment = nullptr;  // null once it has ended under a counted object that is still held
  RSePlacement* previous = nullptr;
  RSePlacement* next = nullptr;
  RSePlacement* awaiting = nullptr;  // the next one whose constructor has not run yet
  std::uint32_t count = 1;           // of adjacent objects in the block, which go together with the segment
  std::uint32_t storedIndex = 0;     // in the document being restored, or in the save pass of that number
  std::uint32_t savePass = 0;
  RSe::EDataStorage storage = RSe::Saved;
  enum EOwner : std::uint8_t {
    None,
    Claimed,  // stored as owned by an object, which may leave its end to the segment
    Owned,    // its owner deletes it
  } owner = None;
  bool isMapped = false;  // entered in the map of addresses

  RSeVMeta* Object() const { return reinterpret_cast<RSeVMeta*>(block); }
  bool Contains(std::uintptr_t address) const { return address - block < size; }
};

// A part of a document in which objects lie. At its end the terminators run, then the identified objects go in order
// of placement, then what else nobody holds; owners delete what they own. Counted objects that are still held stay
// alive outside the segment.
class RSeSegment {
 public:
  RSeSegment(RSeDatabase* database, WString name);
  ~RSeSegment();
  RSeSegment(const RSeSegment&) = delete;
  RSeSegment& operator=(const RSeSegment&) = delete;

  const WString& Name() const { return m_name; }  // empty in a transient segment
  RSeDatabase* GetDatabase() const { return m_database; }

  // From the first construction to the end of the last post-restore; constructors then leave initialising to the
  // post-restore.
  bool IsLoading() const { return m_loading; }
  void SetLoading(bool loading) { m_loading = loading; }

  // Numbered from 1 and stored: how other objects find their way into the segment.
  std::uint32_t Roots() const { return static_cast<std::uint32_t>(m_roots.size()); }
  RSeRef<RSeIDed> Root(std::uint32_t number) const;  // empty for an unknown number
  void AddRoot(const RSeRef<RSeIDed>& root) { m_roots.push_back(root); }

  bool IsReady(std::int32_t = 0) const { return m_ready; }
  void SetReady(bool ready) { m_ready = ready; }
  bool AcceptsTransactions() const { return m_acceptsTransactions; }
  void SetAcceptsTransactions(bool accepts) { m_acceptsTransactions = accepts; }
  const WString& OwnerName() const { return m_ownerName; }  // empty: no owning object
  void SetOwnerName(const WString& name) { m_ownerName = name; }
  RSeVMeta* GetContainerObject() const { return m_containerObject; }
  void SetContainerObject(RSeVMeta* object) { m_containerObject = object; }

  const RSePlacement* FirstPlacement() const { return m_first; }

  // Visits every object once in order of placement, those made on the way too, while any of them may go. One walk at a
  // time.
  void StartWalk() { m_walk = m_first; }
  RSePlacement* NextPlacement() {
    RSePlacement* placement = m_walk;
    if (placement) m_walk = placement->next;
    return placement;
  }

  // Runs the terminators, then ends all objects.
  void Clear();
  // The same for several segments at once, since objects may own others across them. Needs no memory.
  static void Clear(std::span<RSeSegment* const> segments);
  // Ends some objects, owners first.
  static void EndObjects(std::span<RSeSegment* const> segments, const std::function<bool(const RSePlacement&)>& which);

 private:
  friend struct RSePlacer;
  friend class RSeTerminator;
  friend class RSeRestore;
  static void EndObject(RSePlacement* placement);

  RSeDatabase* m_database;
  WString m_name;
  bool m_loading = false;
  bool m_ready = true;
  bool m_acceptsTransactions;
  WString m_ownerName;
  RSeVMeta* m_containerObject = nullptr;
  std::vector<RSeRef<RSeIDed>> m_roots;
  std::vector<RSeTerminator*> m_terminators;
  RSePlacement* m_first = nullptr;
  RSePlacement* m_last = nullptr;
  RSePlacement* m_walk = nullptr;      // the next to be visited
  RSePlacement* m_unmapped = nullptr;  // the first that the map of addresses does not know yet
  bool m_awaitsMapping = false;
  RSeAddrVector* m_restored = nullptr;  // the objects by stored index, while they are restored
};

// Runs once before its segment's objects go, unless it is destroyed before. The segment does not own it.
class RSeTerminator {
 public:
  RSeTerminator(RSeSegment* segment, std::int32_t code);
  virtual ~RSeTerminator();
  virtual void Terminate() = 0;

 private:
  friend class RSeSegment;
  RSeSegment* m_segment;
};

namespace RSe {

// Where an object lies; null on the plain heap. Objects answer at once; other addresses inside a placed object
// (embedded members, second bases) take a look-up.
RSeSegment* SegmentOf(const RSeVMeta* object);
RSeSegment* SegmentOf(const void* address);
inline RSeSegment* SegmentOf(const RSeRefBase& ref) { return ref.GetTargetSegment(); }
RSeSegment* SegmentOf(RSeDatabase* database);  // its first segment

RSeDatabase* DatabaseOf(const RSeSegment* segment);
template <class T>
requires(!std::convertible_to<T, const RSeSegment*>) RSeDatabase* DatabaseOf(const T& placed) {
  return DatabaseOf(SegmentOf(placed));
}

// For data that is never stored; process-wide, never torn down, without a database.
RSeSegment* TransientSegment(std::int32_t kind = 1);

// Placed as saved, in a segment of a database.
bool CanPersist(const RSeVMeta* object);
bool CanPersist(const void* address);

// Tells whoever keeps notes about plain addresses that this one is about to be freed. Here nobody does.
inline void NotifyOfDelete(void*) {}

// Whether the local document is being written for others to use.
bool IsExternalizingLocalDoc();
void SetExternalizingLocalDoc(bool externalizing);

}  // namespace RSe

// Held where references are used in ways that debug builds would otherwise report.
class RSePreventVornickChecks {
 public:
  RSePreventVornickChecks() {}
  ~RSePreventVornickChecks() {}
};
