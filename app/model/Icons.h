#pragma once

#include "host/graphics/values/GRxColor.h"
#include "host/utility/WString.h"

#include <cstdint>

// Makes the picture of a resource, for marker styles that add it from now on: a tile of that colour with a white sign.
// Any character of the font will do, or two.
void SupplyIcon(std::int32_t resourceId, const WString& sign, const GRxColor& color);
