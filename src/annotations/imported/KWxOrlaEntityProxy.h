#pragma once

#include "framework/core/Export.h"
#include "host/scene/lists/TGxDLModelProxy.h"

#include <cstdint>

// Leads from a picked item of imported Orla content to its entity.
class KWTG_API KWxOrlaEntityProxy : public TGxDLModelProxy {
  RSE_CLASS(KWxOrlaEntityProxy)
 public:
  enum ENodeFlag : std::uint32_t { Default = 0x1 };  // what the bits mean is the application's business

  explicit KWxOrlaEntityProxy(const WString& handle) : m_handle(handle), m_flags(Default) {}
  explicit KWxOrlaEntityProxy(const RSeStream* stream) : TGxDLModelProxy(stream) {}

  bool operator==(const KWxOrlaEntityProxy& other) const { return m_handle == other.m_handle; }

  WString GetHandle() const { return m_handle; }
  bool IsFlagOn(ENodeFlag flags) const { return m_flags & flags; }  // any of them
  void SetFlag(ENodeFlag flags) { m_flags |= flags; }
  void UnsetFlag(ENodeFlag flags) { m_flags &= ~flags; }

  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void Bind() override {}

 private:
  void LoadMigrate(RSeStream& stream);

  WString m_handle;
  std::uint32_t m_flags = 0;
};
