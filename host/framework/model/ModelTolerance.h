#pragma once

#include <cstdint>

// How far the tolerances of a part hold one of its faces: 0 wholly, 1 in part, 2 not known.
enum ModelToleranceFeatureConstrainedStatusEnum : std::int32_t {};
