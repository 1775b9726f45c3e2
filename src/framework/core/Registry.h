#pragma once

#include "framework/core/Export.h"
#include "host/runtime/RSeRow.h"

// Documents hold this beside the identifier of each class of the library.
inline constexpr UTxGUID c_kwtgLibrary{0xFE3984A5, 0x11D4, 0x1658, {0x10, 0x00, 0xB9, 0x96, 0x4B, 0x9F, 0x0A, 0xB5}};

// The flags of the few counted classes that are registered as if they had an identity.
inline constexpr std::uint32_t c_storedWithIdentity =
    RSeMetaType::Always | RSeMetaType::Identity | RSeMetaType::Persistent;

// Registers a class of the library; its row stands above (host/runtime/RSeRow.h).
#define KWTG_REGISTER(T) RSE_REGISTER_IN(T, c_kwtgLibrary)

// Row and registration in one, for classes at version 0 that
//   store these fields:                   KWTG_REGISTER_FIELDS(KWxOpacityAttr, TGxAttribute, RSeField(...), ...)
//   store nothing beyond the parent's:    KWTG_REGISTER_PLAIN(KWx3DSymbolNode, KWx3DAnnotationNode)
//   are never stored:                     KWTG_REGISTER_TRANSIENT(KWxBodyVisibilityAttr, TGxSceneVisibilityAttr)
//   are a BoolAttr (framework/BoolAttr.h): KWTG_REGISTER_BOOL_ATTR(CAxViewNodeVisAttribute, TGxOccSpecAttribute)
#define KWTG_REGISTER_FIELDS(T, ParentClass, ...) \
  KWTG_REGISTER_ROW(T, ParentClass, static constexpr std::tuple fields{__VA_ARGS__})
#define KWTG_REGISTER_PLAIN(T, ParentClass) KWTG_REGISTER_ROW(T, ParentClass, static constexpr bool basePartOnly = true)
#define KWTG_REGISTER_TRANSIENT(T, ParentClass) \
  KWTG_REGISTER_ROW(T, ParentClass, static constexpr bool transient = true)
#define KWTG_REGISTER_BOOL_ATTR(T, ParentClass) KWTG_REGISTER_FIELDS(T, ParentClass, RSeField(&T::m_isVisible))

#define KWTG_REGISTER_ROW(T, ParentClass, ...)    \
  template <>                                     \
  struct RSeRow<T> {                              \
    using Parent = ParentClass;                   \
    static constexpr UTxLiteralStr name = u"" #T; \
    __VA_ARGS__;                                  \
  };                                              \
  KWTG_REGISTER(T)
