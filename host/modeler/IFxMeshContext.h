#pragma once

#include "host/runtime/RSeInterfaces.h"
#include "host/utility/UTxGUID.h"
#include "host/utility/UTxThreading.h"

namespace QMM {
struct CONTEXT;
}

// One thread's session of mesh work.
class QMTxBlendrixContext : public UTxThreading::UTxThreadEntry {
 public:
  static std::int32_t C_ID() { return 1; }
  std::int32_t GetClassId() const override { return C_ID(); }

  void EnableHistory(bool enable) { m_history = enable; }
  bool HasHistory() const { return m_history; }

  // Names the session towards the mesh operations; never null.
  QMM::CONTEXT* GetContext() { return reinterpret_cast<QMM::CONTEXT*>(this); }

 private:
  bool m_history = true;
};

// The sessions of all threads that work on one document.
class MIxBlendrixContext : public QMTxBlendrixContext {
 public:
  UTxThreading::UTxThreadMapData* GetMeshContextMap() { return m_hasMap ? &m_contexts : nullptr; }
  void SetHasMeshContextMap(bool has) { m_hasMap = has; }  // without one, threads cannot cut

 private:
  UTxThreading::UTxThreadMapData m_contexts;
  bool m_hasMap = true;
};

// The document's service of mesh contexts; a document may do without.
class IFxMeshContext : public IFxInterface {
 public:
  virtual MIxBlendrixContext* GetBlendrixContext() = 0;
};
