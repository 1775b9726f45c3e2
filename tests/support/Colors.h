#pragma once

#include "host/graphics/values/GRxColor.h"

inline constexpr GRxColor c_red{1, 0, 0, 1}, c_green{0, 1, 0, 1}, c_blue{0, 0, 1, 1}, c_black{0, 0, 0, 1},
    c_white{1, 1, 1, 1};
