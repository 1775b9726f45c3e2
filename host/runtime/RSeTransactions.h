#pragma once

#include "host/runtime/RSeRef.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <utility>

class RSeDatabase;
class RSeSegment;

// Undoable steps of the application, in all its documents. Aborting and undoing go backwards through a transaction.
// What a document had in them goes with it, and a transaction of which nothing is left no longer counts.
class RSeTxnMgr {
 public:
  // The same within one transaction, another after it, in the next, and after each undo or redo; never 0 or 0x80000000,
  // which mark stale caches.
  static std::uint32_t GetTxnId(std::int32_t kind);

  // After an undo it drops what could be redone. Two in a row are two steps, and end together. But an observer that
  // hears of an edit answers it in a step of its own, after which the former transaction goes on: with its next edit it
  // takes the answer in, so that steps are undone in the order in which they were done; a frame that is drawn meanwhile
  // may do so, too. An undo or redo takes in all: who must not answer one finds IsOpen() false while he hears of it.
  static void Begin();
  static void Commit();
  static void Abort();   // takes back such answers, too
  static bool IsOpen();  // since Begin
  // False when there is nothing to undo or redo, and for observers of what is just being undone, redone or aborted.
  // These three go on to their end though an observer fails, and then throw the first failure.
  static bool Undo();
  static bool Redo();

  // Called before a plain field changes that must follow undo and redo; skipped once the owner is gone. Outside of
  // transactions nothing is kept. Who must hear of the field is told once all else is back, too.
  template <class T>
  static void Keep(RSeRef<RSeIDed> owner, T& field, std::function<void()> tell = nullptr) {
    const auto swap = [&field, other = field]() mutable { std::swap(field, other); };
    KeepValue(owner, swap, &field, std::move(tell));
  }
  // The same for what is no plain field: each call of `swap` goes to the other state.
  // With the address of a value, or one that stands for it alone, many changes in a row are one, as those of a drag.
  // Each value is told of once, in the order in which they were back. One that an observer has changed in answer to
  // those before is set again first, by a copy of `swap`: so that has to hold the other state. It is null for a value
  // that is kept already, and for what follows from values, which is told of after them.
  static void KeepValue(RSeRef<RSeIDed> owner, std::function<void()> swap, const void* value = nullptr,
                        std::function<void()> tell = nullptr);

 private:
  friend class RSeSegment;
  static void SegmentEnded(const RSeSegment* segment);
  static bool TakeBackLast(bool isUndo);
  static void Changed();
};

// Told what becomes of the transaction it was made in. The runtime owns it until the transaction is aborted or drops
// out of history, or its segment has ended; one made outside a transaction is committed and destroyed at the next
// Begin, or then.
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
  virtual bool IsForCacheOnly() const { return false; }  // true: without other changes there is nothing to undo
};

// Data beside an object's stored fields; abort, undo and redo invalidate what a pointer holds.
class RSeTransactedData {
 public:
  virtual ~RSeTransactedData() = default;
  virtual void InvalidateData() {}
  virtual void ValidateData() {}
  void MarkChanged() {}
};

// The part of a pointer to transacted data by which undo and redo find it.
class RSeTransactedHolder {
 public:
  RSeTransactedHolder(const RSeTransactedHolder&) = delete;
  RSeTransactedHolder& operator=(const RSeTransactedHolder&) = delete;

 protected:
  RSeTransactedHolder();
  ~RSeTransactedHolder();

 private:
  friend class RSeTxnMgr;
  virtual RSeTransactedData* Held() const = 0;  // may be null

  RSeTransactedHolder* m_previous;
  RSeTransactedHolder* m_next;
};

// Owns its datum; null at first and in copies.
template <class T>
class RSeTransactedPtr final : private RSeTransactedHolder {
 public:
  RSeTransactedPtr() = default;
  RSeTransactedPtr(const RSeTransactedPtr&) : RSeTransactedPtr() {}
  RSeTransactedPtr& operator=(const RSeTransactedPtr&) { return *this; }
  T* Get() const { return m_data.get(); }
  void Set(T* data) { m_data.reset(data); }

 private:
  RSeTransactedData* Held() const override { return m_data.get(); }

  std::unique_ptr<T> m_data;
};
