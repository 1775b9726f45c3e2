#include "annotations/imported/KWxOrlaEntityProxy.h"

#include "annotations/sheet/SheetMigration.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"

template <>
struct RSeRow<KWxOrlaEntityProxy> {
  using P = KWxOrlaEntityProxy;
  using Parent = TGxDLModelProxy;
  static constexpr UTxLiteralStr name = u"KWxOrlaEntityProxy";
  static constexpr std::uint16_t version = 3;
  static constexpr std::uint32_t flags = c_storedWithIdentity;
  static constexpr std::tuple fields{RSeField(&P::m_handle).Named(u"Handle"), RSeField(&P::m_flags)};
  static constexpr auto LoadMigrate = &P::LoadMigrate;
};
RSE_REGISTER(KWxOrlaEntityProxy)

void KWxOrlaEntityProxy::Dump_Attributes(RSeDumpAttrs& attrs) { DumpLevel(this, attrs); }

void KWxOrlaEntityProxy::LoadMigrate(RSeStream& stream) {
  const std::uint16_t version = StoredVersionIn(stream);
  if (version >= 1) stream.Read(m_handle);
  if (version >= 2) stream.Read(m_flags);
  SetFlag(Default);
}
