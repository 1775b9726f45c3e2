#pragma once

#include <cstdint>

namespace RSe {

// How many observers are being told something at this moment, each by what the one before does. For the runtime itself.
std::int32_t DeliveryDepth();

}  // namespace RSe
