#pragma once

#include <dlfcn.h>
#include <pthread.h>

#include <atomic>
#include <cerrno>
#include <limits>

// While it lives, the system has just so many threads left for this program. One file of a program may include it.
class LastThreads {
 public:
  explicit LastThreads(int count) { s_left = count; }
  ~LastThreads() { s_left = std::numeric_limits<int>::max(); }
  LastThreads(const LastThreads&) = delete;
  LastThreads& operator=(const LastThreads&) = delete;

  static inline std::atomic<int> s_left = std::numeric_limits<int>::max();
};

// Stands before that of the system.
extern "C" int pthread_create(pthread_t* thread, const pthread_attr_t* attributes, void* (*run)(void*), void* data) {
  if (LastThreads::s_left-- <= 0) return EAGAIN;
  static const auto create = reinterpret_cast<decltype(&pthread_create)>(dlsym(RTLD_NEXT, "pthread_create"));
  return create(thread, attributes, run, data);
}
