#pragma once

#include "bodydl/engine/BodyLevelTable.h"
#include "host/runtime/RSeVMeta.h"

class RSeCloneCommander;
class UTxResult;

// A request for a level of detail, as documents hold it.
class KWTG_API TGxBodyLODSpec : public RSeVMeta, public BodyLevelSpec {
  RSE_CLASS(TGxBodyLODSpec)
 public:
  TGxBodyLODSpec() = default;
  TGxBodyLODSpec(const BodyLevelSpec& spec) : BodyLevelSpec(spec) {}
  explicit TGxBodyLODSpec(const RSeStream* stream) : RSeVMeta(stream) {}
};

// A level of detail as documents and dumps show it.
class KWTG_API TGxBodyLODEntry : public RSeVMeta, public BodyLevel {
  RSE_CLASS(TGxBodyLODEntry)
 public:
  TGxBodyLODEntry() = default;
  explicit TGxBodyLODEntry(const BodyLevel& level) : BodyLevel(level) {}
  explicit TGxBodyLODEntry(const RSeStream* stream) : RSeVMeta(stream) {}

  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  bool Dump_IsTemporary() override { return true; }  // made for the dump
};

// The levels of detail of a solid body. Only those that must be saved survive in a document.
class KWTG_API TGxBodyDLLODSet : public RSeVMeta, public BodyLevelTable {
  RSE_CLASS(TGxBodyDLLODSet)
 public:
  TGxBodyDLLODSet() : BodyLevelTable(c_solid) {}
  explicit TGxBodyDLLODSet(const RSeStream* stream) : RSeVMeta(stream), BodyLevelTable(c_solid) {}

  // Where the items of a saved level are placed: the segment of its own when levels have such, else the set's. That is
  // made at the first call. Null on the plain heap.
  RSeSegment* GetLevelSegment(std::int32_t level);

  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;

 private:
  void Save(RSeStream& stream);
  void Load(RSeStream& stream);
  UTxResult Clone(TGxBodyDLLODSet* target, RSeCloneCommander* commander);
};
