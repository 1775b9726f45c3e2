/*
 * Defines one value-initialised edit flag that the including files share as a constant.
 */
#pragma once

#include "host/framework/styles/FWxStyle.h"

inline constexpr FWxStyle::FWxStyleEditFlag c_noFlag{};
