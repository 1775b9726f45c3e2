/*
 * Counts the usable cores once, within 1 to 8; a thread already sharing work is told 1, so it does
 * not split its part again.
 */
#include "host/graphics/software/GRxThreads.h"

#include <sched.h>
#include <algorithm>

std::size_t GRxThreadCount() {
  static const std::size_t c_count = [] {
    cpu_set_t cores;  // that this process may use
    const bool isKnown = sched_getaffinity(0, sizeof cores, &cores) == 0;
    return std::clamp<std::size_t>(isKnown ? CPU_COUNT(&cores) : std::thread::hardware_concurrency(), 1, 8);
  }();
  return GRxIsSharing() ? 1 : c_count;
}

bool& GRxIsSharing() {
  static thread_local bool s_isSharing = false;
  return s_isSharing;
}
