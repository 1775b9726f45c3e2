#pragma once

#include "host/utility/Held.h"

#include <cstddef>
#include <exception>
#include <mutex>
#include <system_error>
#include <thread>
#include <vector>

// How many threads share the work on a large picture. One of these has nobody to share its own with.
std::size_t GRxThreadCount();
bool& GRxIsSharing();  // whether this thread is one of them

// Calls f(0) to f(count - 1), each on a thread of its own as far as the system has some left. What they throw comes out
// here, once all have ended.
template <class F>
void GRxInParallel(std::size_t count, F f) {
  if (count == 1) return f(0);
  std::exception_ptr failure;
  std::mutex failing;
  const auto run = [&](std::size_t part) {
    const Held sharing(GRxIsSharing(), true);
    try {
      f(part);
    } catch (...) {
      const std::lock_guard lock(failing);
      failure = std::current_exception();
    }
  };
  {
    std::vector<std::jthread> helpers;
    std::size_t next = 1;
    try {
      for (; next < count; ++next) helpers.emplace_back(run, next);
    } catch (const std::system_error&) {
      for (; next < count; ++next) run(next);
    }
    run(0);
  }
  if (failure) std::rethrow_exception(failure);
}
