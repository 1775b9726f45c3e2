#pragma once

#include "framework/Export.h"
#include "host/runtime/RSeRow.h"

// Documents hold this beside the identifier of each class of the library.
inline constexpr UTxGUID c_kwtgLibrary{0xFE3984A5, 0x11D4, 0x1658, {0x10, 0x00, 0xB9, 0x96, 0x4B, 0x9F, 0x0A, 0xB5}};

// Registers a class of the library; its row stands above (host/runtime/RSeRow.h).
#define KWTG_REGISTER(T) RSE_REGISTER_IN(T, c_kwtgLibrary)
