#pragma once

#include <cstdint>
#include <memory>
#include <vector>

class GRxTransactedNonRSeDataPtrBase;
class RSeDatabase;
class RSeSegment;

// Data for drawing that is kept beside an object, outside its document, and must follow undo and redo all the same.
// Owned by the pointer that it was set in.
class GRxTransactedNonRSeData {
 public:
  virtual ~GRxTransactedNonRSeData() = default;
  virtual void Clear() = 0;
  virtual void Idle() {}
  virtual void Register(RSeDatabase* database, RSeSegment* segment) = 0;

  // Before each use: to make a bulletin that invalidates the data when the transaction is undone, unless there is one.
  virtual void Attach(GRxTransactedNonRSeDataPtrBase* pointer) = 0;
};

// A bulletin's way back to the data it watches: null once the pointer is gone. First base of such bulletins, since the
// runtime owns what the other one has begun.
class GRxNonRSeDataHolderBase {
 public:
  explicit GRxNonRSeDataHolderBase(GRxTransactedNonRSeDataPtrBase* pointer);
  GRxNonRSeDataHolderBase(const GRxNonRSeDataHolderBase&) = delete;
  GRxNonRSeDataHolderBase& operator=(const GRxNonRSeDataHolderBase&) = delete;
  virtual ~GRxNonRSeDataHolderBase();

  GRxTransactedNonRSeDataPtrBase* GetPointer() const { return m_pointer; }
  void SetState(std::int32_t state, bool on) { m_states = on ? m_states | state : m_states & ~state; }
  bool HasState(std::int32_t state) const { return m_states & state; }

 private:
  friend class GRxTransactedNonRSeDataPtrBase;
  GRxTransactedNonRSeDataPtrBase* m_pointer;
  std::int32_t m_states = 0;
};

// Owns such data; null at first and in copies.
class GRxTransactedNonRSeDataPtrBase {
 public:
  GRxTransactedNonRSeDataPtrBase() = default;
  GRxTransactedNonRSeDataPtrBase(const GRxTransactedNonRSeDataPtrBase&) {}
  GRxTransactedNonRSeDataPtrBase& operator=(const GRxTransactedNonRSeDataPtrBase&) { return *this; }
  ~GRxTransactedNonRSeDataPtrBase();

  void Validate();  // before each use
  GRxTransactedNonRSeData* Get() const { return m_data.get(); }
  void Set(GRxTransactedNonRSeData* data) { m_data.reset(data); }

 private:
  friend class GRxNonRSeDataHolderBase;
  std::unique_ptr<GRxTransactedNonRSeData> m_data;
  std::vector<GRxNonRSeDataHolderBase*> m_holders;
};
