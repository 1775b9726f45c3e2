#pragma once

#include "framework/core/Export.h"
#include "host/runtime/RSeRow.h"

// What source files need to register classes of the library, as RSeRow.h says.

// Documents hold this beside the identifier of each class of the library.
inline constexpr UTxGUID c_kwtgLibrary{0xFE3984A5, 0x11D4, 0x1658, {0x10, 0x00, 0xB9, 0x96, 0x4B, 0x9F, 0x0A, 0xB5}};

// The flags of the few counted classes that are registered as if they had an identity.
inline constexpr std::uint32_t c_storedWithIdentity =
    RSeMetaType::Always | RSeMetaType::Identity | RSeMetaType::Persistent;
