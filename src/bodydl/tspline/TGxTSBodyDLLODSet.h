#pragma once

#include "bodydl/engine/BodyLevelTable.h"
#include "host/runtime/RSeVMeta.h"

// The levels of detail of a T-spline body. Like all of its display list they are never stored: the classes are
// registered so that others can refer to them.

class KWTG_API TGxTSBodyLODSpec : public RSeVMeta, public BodyLevelSpec {
  RSE_CLASS(TGxTSBodyLODSpec)
 public:
  TGxTSBodyLODSpec() = default;
  TGxTSBodyLODSpec(const BodyLevelSpec& spec) : BodyLevelSpec(spec) {}
  explicit TGxTSBodyLODSpec(const RSeStream* stream) : RSeVMeta(stream), BodyLevelSpec{.tolerance = 0} {}
};

class KWTG_API TGxTSBodyLODEntry : public RSeVMeta, public BodyLevel {
  RSE_CLASS(TGxTSBodyLODEntry)
 public:
  TGxTSBodyLODEntry() = default;
  explicit TGxTSBodyLODEntry(const BodyLevel& level) : BodyLevel(level) {}
  explicit TGxTSBodyLODEntry(const RSeStream* stream) : RSeVMeta(stream), BodyLevel{.spec = {.tolerance = 0}} {}
};

class KWTG_API TGxTSBodyDLLODSet : public RSeVMeta, public BodyLevelTable {
  RSE_CLASS(TGxTSBodyDLLODSet)
 public:
  TGxTSBodyDLLODSet() : BodyLevelTable(c_tSpline) {}
  explicit TGxTSBodyDLLODSet(const RSeStream* stream) : RSeVMeta(stream), BodyLevelTable(c_tSpline) {}
};
