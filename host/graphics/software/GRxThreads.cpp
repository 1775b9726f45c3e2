#include "host/graphics/software/GRxThreads.h"

#include <algorithm>

std::size_t GRxThreadCount() {
  static const std::size_t c_count = std::clamp(std::thread::hardware_concurrency(), 1u, 8u);
  return c_count;
}
