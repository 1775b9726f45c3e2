#pragma once

#include "host/utility/UFRxPassiveOccPath.h"

#include <cstdint>
#include <iosfwd>
#include <map>
#include <memory>

class UFRxComponent;
class UFRxInstance;
class UFRxLWReactor;

// How those who show an occurrence without its model learn that it has changed.

// Which state of its document an occurrence is shown in. Others only pass it on.
class UFRxLWCachedNotificationRecord : public std::enable_shared_from_this<UFRxLWCachedNotificationRecord> {
  friend class UFRxLWNotificationManager;
  friend class UFRxLWReactor;
  std::uint64_t m_stamp = 0;
};

// A reactor's hold on its instance; null once that is gone.
class UFRxLWxInstanceRef {
 public:
  explicit UFRxLWxInstanceRef(UFRxLWReactor& reactor) : m_reactor(reactor) {}
  ~UFRxLWxInstanceRef() { SetInstance(nullptr); }
  UFRxLWxInstanceRef(const UFRxLWxInstanceRef&) = delete;
  UFRxLWxInstanceRef& operator=(const UFRxLWxInstanceRef&) = delete;

  UFRxInstance* Instance() const { return m_instance; }
  void SetInstance(UFRxInstance* instance);

 private:
  friend class UFRxInstance;
  friend class UFRxLWNotificationManager;

  UFRxLWReactor& m_reactor;
  UFRxInstance* m_instance = nullptr;
  UFRxLWxInstanceRef *m_previous = nullptr, *m_next = nullptr;  // of the same instance
};

// Is told of the changes of one occurrence. Other libraries are built against the order of the virtual operations.
class UFRxLWReactor {
 public:
  // Both may be null. Without a record the occurrence counts as shown in its present state.
  UFRxLWReactor(UFRxInstance* instance, UFRxLWCachedNotificationRecord* record);
  virtual ~UFRxLWReactor() = default;

  virtual bool OnChange() { return false; }
  virtual void OnPreDeactivate() {}
  virtual bool IsSuppressed() { return false; }
  virtual UFRxInstance* Target() const { return m_instanceRef.Instance(); }

  // For the reactor of a node that replaces this one's. False without a record; it stays its manager's.
  virtual bool TransferRecord(UFRxLWCachedNotificationRecord** record);

  void InvalidateUFRxLWxRef() { m_instanceRef.SetInstance(nullptr); }  // hears nothing until it has an instance again

 protected:
  mutable UFRxLWxInstanceRef m_instanceRef{*this};

 private:
  friend class UFRxInstance;
  friend class UFRxLWNotificationManager;
  friend class UFRxLWxInstanceRef;

  bool IsDue() const;
  void CatchUp();
  std::weak_ptr<UFRxLWReactor> Weak();  // for lists that are worked off while reactors die

  std::shared_ptr<UFRxLWReactor> m_self;  // owns nothing
  std::shared_ptr<UFRxLWCachedNotificationRecord> m_record;
  std::uint64_t m_stamp = 0;  // counts while there is no record
  bool m_hasChanged = false;
};

// Owned by a component; keeps the records of the occurrences below it.
class UFRxLWNotificationManager {
 public:
  explicit UFRxLWNotificationManager(UFRxComponent& component) : m_component(component) {}
  const UFRxComponent& Component() const { return m_component; }

  // Lines of a key and a stamp, as a cache writes them, for the occurrences below `root`. Reactors get their records
  // when they are made, so this comes first. Keeps nothing of the stream, which may be null.
  void Load(std::istream* lines, const UFRxPassiveOccPath& root);
  UFRxLWCachedNotificationRecord* CachedRecord(const UFRxPassiveOccPath& path);  // null without one

  // Calls OnChange once on each reactor, in sub-assemblies too, whose instance has changed or whose document has
  // another stamp than the one shown. Reactors may die meanwhile. Costs nothing while nothing has changed anywhere.
  void React();

  static void NoteChange();  // of anything that React looks at

 private:
  UFRxComponent& m_component;
  std::map<UFRxPassiveOccPath, std::shared_ptr<UFRxLWCachedNotificationRecord>> m_records;
  std::uint64_t m_changesSeen = 0;
};
