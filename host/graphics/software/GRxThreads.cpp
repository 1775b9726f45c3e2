#include "host/graphics/software/GRxThreads.h"

#include <algorithm>

std::size_t GRxThreadCount() {
  static const std::size_t c_count = std::clamp(std::thread::hardware_concurrency(), 1u, 8u);
  return GRxIsSharing() ? 1 : c_count;
}

bool& GRxIsSharing() {
  static thread_local bool s_isSharing = false;
  return s_isSharing;
}
