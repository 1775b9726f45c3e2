#pragma once

#include "framework/core/Export.h"
#include "host/modeler/bodies/MIxENTITY.h"
#include "host/runtime/RSeRef.h"
#include "host/runtime/RSeVMeta.h"

class RSeSolidEntityWrapper;

// Owns a body of the modeller for the custom body nodes that show it, and counts them. The count is stored; that of a
// copy starts at 0. For one thread.
class KWTG_API TGxCustomBodyRef : public RSeIDed {
  RSE_CLASS(TGxCustomBodyRef)
 public:
  TGxCustomBodyRef(MIxBODY body, std::uint32_t nodeId);
  explicit TGxCustomBodyRef(const RSeStream* stream) : RSeIDed(stream) {}

  MIxBODY GetBody() const;          // null when it is gone
  std::uint32_t GetNodeId() const;  // 0: none

  void IncRef() { ++m_useCount; }
  void DecRef();  // the last one deletes the body and this object
  bool UnReferenced() const { return m_useCount == 0; }

 private:
  std::uint32_t m_useCount = 0;
  RSeRef<RSeSolidEntityWrapper> m_wrapper;
};
