#pragma once

#include "framework/core/Registry.h"

// Registers a class of the display list of T-spline bodies: known by name, but neither stored nor copied. What follows
// the class are further entries of its row.
#define KWTG_REGISTER_NEVER_STORED(T, Parent, ...) \
  RSE_REGISTER_ROW(T, Parent, __VA_OPT__(__VA_ARGS__;) static constexpr bool storesNothing = true, clonesNothing = true)
