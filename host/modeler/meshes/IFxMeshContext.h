#pragma once

#include "host/runtime/RSeInterfaces.h"
#include "host/utility/UTxGuidForIFx.h"
#include "host/utility/UTxThreading.h"

namespace QMM {

// What the mesh operations know of the session they run in.
struct CONTEXT {
  bool keepsHistory = true;
};

}  // namespace QMM

// One thread's session of mesh work.
class QMTxBlendrixContext : public UTxThreading::UTxThreadEntry {
 public:
  static std::int32_t C_ID() { return 1; }
  std::int32_t GetClassId() const override { return C_ID(); }

  void EnableHistory(bool enable) { m_context.keepsHistory = enable; }
  QMM::CONTEXT* GetContext() { return &m_context; }

 private:
  QMM::CONTEXT m_context;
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
  static constexpr const UTxGUID& c_guid = UTxGuidForIFxMeshContext;
  virtual MIxBlendrixContext* GetBlendrixContext() = 0;
};
