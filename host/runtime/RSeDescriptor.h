#pragma once

#include "host/runtime/RSeMetaType.h"

#include <cstdint>
#include <memory>
#include <span>

// A registration row (RSeRow.h) in the form that the runtime works with. The steps are the class's own part only, null
// where it has none; its base's part always comes first and needs no code of the class.
struct RSeClassRow {
  UTxLiteralStr name;
  std::uint32_t size = 0;
  UTxGUID guid{};
  std::uint16_t version = 0;
  std::uint32_t flags = 0;
  RSeRegistration* parent = nullptr;  // null for roots and plain values
  std::span<RSeRegistration* const> embedded{};
  UTxLiteralStr formerParent{};
  bool isTransient = false;
  bool isRoot = false;
  bool storesNothing = false;
  bool clonesNothing = false;
  bool passesBaseResult = false;
  bool judgesNewer = false;
  bool finishesNewer = false;
  bool readsNewerAsOldest = false;

  void (*construct)(void* room) = nullptr;
  void (*seedPtrs)(void* object, RSeAddrMap& map, std::uint32_t count) = nullptr;
  void (*beforeSave)(void* object, RSeStream& stream) = nullptr;
  void (*save)(void* object, RSeStream& stream) = nullptr;
  void (*load)(void* object, RSeStream& stream, std::uint16_t storedVersion) = nullptr;
  void (*fixPtrs)(void* object, RSeMetaContext& context) = nullptr;
  UTxResult (*postRestore)(void* object, RSeMetaContext& context) = nullptr;
  UTxResult (*clone)(void* source, void* target, RSeCloneCommander* commander) = nullptr;
  UTxResult (*postClone)(void* target, void* source, RSeCloneCommander* commander) = nullptr;
};

// The descriptor of a stored class, and of its older versions.
class RSeDescriptor : public RSeMetaType {
 public:
  static std::unique_ptr<RSeMetaType> Make(const RSeClassRow& row, const UTxGUID& library);

  RSeMetaType* CurrentInst() override { return m_current; }
  RSeMetaType* MigrateInst(std::uint16_t storedVersion, std::uint16_t typeCount) override;
  void* Construct(RSeSegment* segment, std::uint32_t count) override;
  void* Construct(RSeSegment* segment) override;
  void SeedPtrs(void* object, RSeAddrMap& map, std::uint32_t count) override;
  void Save(void* object, RSeStream& stream) override;
  void SetObAuxData(void* object, RSeAuxData* data) override;
  RSeAuxData* GetObAuxData(void* object) override;
  UTxResult Clone(const void* source, void* target, RSeCloneCommander* commander) override;
  UTxResult PostClone(void* target, void* source, RSeCloneCommander* commander) override;
  void FixPtrsAuxData(void* object, RSeMetaContext& context) override;

 private:
  RSeDescriptor(const RSeClassRow& row, const UTxGUID& library, RSeMetaType* parent);
  RSeDescriptor(const RSeDescriptor& current, std::uint16_t storedVersion, std::uint16_t typeCount);

  static void LoadObject(void* object, RSeStream& stream);
  static void FixObject(void* object, RSeMetaContext& context);
  static UTxResult PostRestoreObject(void* object, RSeMetaContext& context);
  static const RSeClassRow& RowAtWork(const RSeMetaContext& context);
  static bool IsNewer(const RSeMetaContext& context);
  static bool IsOwnPartRead(const RSeMetaContext& context);

  const RSeClassRow& m_row;
  RSeMetaType* m_current;  // the registered descriptor, also of a migration copy
};
