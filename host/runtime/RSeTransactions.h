#pragma once

#include "host/runtime/RSeRef.h"

#include <cstdint>
#include <functional>
#include <memory>

class RSeDatabase;
class RSeSegment;

// Undoable steps of the application. Aborting and undoing go backwards through a transaction.
class RSeTxnMgr {
 public:
  // The same within one transaction, another in the next; never 0 or 0x80000000, which mark stale caches.
  static std::uint32_t GetTxnId(std::int32_t kind);

  static void Begin();  // after an undo it drops what could be redone
  static void Commit();
  static void Abort();
  static void Undo();
  static void Redo();

  // Called before a plain field changes that must follow undo and redo; skipped once the owner is gone.
  template <class T>
  static void Keep(RSeRef<RSeIDed> owner, T& field) {
    KeepValue(owner, [&field, other = field]() mutable { std::swap(field, other); });
  }

 private:
  static void KeepValue(RSeRef<RSeIDed> owner, std::function<void()> swap);
};

// Told what becomes of the transaction it was made in. The runtime owns it until the transaction is aborted or drops
// out of history; one made outside a transaction is committed and destroyed at the next Begin.
class RSeTxnBulletin {
 public:
  RSeTxnBulletin(RSeDatabase* database, RSeSegment* segment, std::int32_t motive, std::int32_t placement, bool);
  RSeTxnBulletin(const RSeTxnBulletin&) = delete;
  RSeTxnBulletin& operator=(const RSeTxnBulletin&) = delete;
  virtual ~RSeTxnBulletin() = default;
  virtual void Commit() {}
  virtual void Abort() {}
  virtual void AbortUndo() {}
  virtual void Undo() {}
  virtual void AbortRedo() {}
  virtual void Redo() {}
};

// Data beside an object's stored fields; abort, undo and redo invalidate what a pointer holds.
class RSeTransactedData {
 public:
  virtual ~RSeTransactedData() = default;
  virtual void InvalidateData() {}
  virtual void ValidateData() {}
  void MarkChanged() {}
};

// Owns its datum; null at first and in copies.
template <class T>
class RSeTransactedPtr {
 public:
  RSeTransactedPtr();
  RSeTransactedPtr(const RSeTransactedPtr&) : RSeTransactedPtr() {}
  RSeTransactedPtr& operator=(const RSeTransactedPtr&) { return *this; }
  ~RSeTransactedPtr();
  T* Get() const { return m_data.get(); }
  void Set(T* data) { m_data.reset(data); }

 private:
  std::unique_ptr<T> m_data;
};

namespace RSe {
// The data that undo and redo have to invalidate, by the pointer that holds it.
void WatchTransactedData(const void* holder, std::function<RSeTransactedData*()> data);
void ForgetTransactedData(const void* holder);
}  // namespace RSe

template <class T>
RSeTransactedPtr<T>::RSeTransactedPtr() {
  RSe::WatchTransactedData(this, [this]() -> RSeTransactedData* { return m_data.get(); });
}
template <class T>
RSeTransactedPtr<T>::~RSeTransactedPtr() {
  RSe::ForgetTransactedData(this);
}

// A weak link from data outside a database to an object in it.
class RSeTransactedPtrBase {
 public:
  void DbPointee(RSeDatabase* database) {
    if (!database) Clear();
  }  // before assigning
  RSeTransactedPtrBase& operator=(const RSeRef<RSeIDed>& object) {
    m_object = object;
    return *this;
  }
  RSeRef<RSeIDed> Object() const { return m_object; }
  bool operator!() const { return !m_object.HasTarget(); }
  void Clear() { m_object = {}; }

 private:
  RSeRef<RSeIDed> m_object;
};
