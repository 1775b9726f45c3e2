#pragma once

#include <cstdint>

// The same for a thread's whole life, and different between living threads; never 0.
std::uint32_t GetCurrentThreadId();

// Milliseconds; starts again at 0 after 2^32 of them.
std::uint32_t GetTickCount();

// Shows that the program is busy while it lives.
class CWaitCursor {
 public:
  CWaitCursor();
  ~CWaitCursor();
  CWaitCursor(const CWaitCursor&) = delete;
  CWaitCursor& operator=(const CWaitCursor&) = delete;
};
