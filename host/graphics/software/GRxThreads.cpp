#include "host/graphics/software/GRxThreads.h"

#include <algorithm>
#include <utility>

static thread_local bool s_isShared = false;

std::size_t GRxThreadCount() {
  static const std::size_t c_count = std::clamp(std::thread::hardware_concurrency(), 1u, 8u);
  return s_isShared ? 1 : c_count;
}

GRxSharedWork::GRxSharedWork() : m_wasShared(std::exchange(s_isShared, true)) {}
GRxSharedWork::~GRxSharedWork() { s_isShared = m_wasShared; }
