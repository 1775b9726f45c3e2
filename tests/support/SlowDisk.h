#pragma once

#include <dlfcn.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <thread>

// While it lives, each read of a part of a file takes so long. One file of a program may include it.
class SlowDisk {
 public:
  explicit SlowDisk(std::chrono::milliseconds read) {
    s_reads = s_returns = 0, s_milliseconds = static_cast<int>(read.count());
  }
  ~SlowDisk() { s_milliseconds = 0; }
  SlowDisk(const SlowDisk&) = delete;
  SlowDisk& operator=(const SlowDisk&) = delete;

  static int Reads() { return s_reads; }
  static int Returns() { return s_returns; }  // to places before the one that was read last

  static void Note(off_t position) {
    ++s_reads;
    s_returns += position < s_position.exchange(position);
    std::this_thread::sleep_for(std::chrono::milliseconds(s_milliseconds));
  }

 private:
  static inline std::atomic<int> s_milliseconds = 0, s_reads = 0, s_returns = 0;
  static inline std::atomic<off_t> s_position = 0;
};

// Stands before that of the system.
extern "C" ssize_t pread(int file, void* bytes, std::size_t size, off_t position) {
  SlowDisk::Note(position);
  static const auto read = reinterpret_cast<decltype(&pread)>(dlsym(RTLD_NEXT, "pread"));
  return read(file, bytes, size, position);
}
