/*
 * Answers for threads, time, wait cursors and windows from one shared HostState. The state owns
 * the windows, and a handle is a window's address, which is looked up in the list and not
 * followed, so an unknown one gives null or an empty rectangle.
 */
#include "host/platform/HostState.h"

#include "host/platform/System.h"

#include <atomic>
#include <chrono>

HostState& HostState::Get() {
  static auto* state = new HostState;  // outlives every static that asks it
  return *state;
}

std::uint32_t GetCurrentThreadId() {
  static std::atomic<std::uint32_t> count{0};
  // Drawn once in each thread, on its first call; the first number is 1.
  thread_local const std::uint32_t id = ++count;
  return id;
}

std::uint32_t GetTickCount() {
  using namespace std::chrono;
  if (const auto& set = HostState::Get().tickCount) return *set;
  // Keeps the low 32 bits, so the count starts again from 0 after about 49.7 days.
  return static_cast<std::uint32_t>(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

CWaitCursor::CWaitCursor() { ++HostState::Get().waitCursors; }
CWaitCursor::~CWaitCursor() { --HostState::Get().waitCursors; }

CWnd* CWnd::FromHandle(HWND window) {
  for (const auto& known : HostState::Get().windows)
    if (known.get() == window) return known.get();
  return nullptr;
}

HWND AddWindow(const CRect& client, HWND frame) {
  auto& windows = HostState::Get().windows;
  return windows.emplace_back(std::make_unique<CFrameWnd>(client, static_cast<CFrameWnd*>(CWnd::FromHandle(frame))))
      .get();
}

CRect GetClientRect(HWND window) {
  const CWnd* known = CWnd::FromHandle(window);
  return known ? known->Client() : CRect();
}
