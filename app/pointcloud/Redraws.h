#pragma once

#include "host/platform/CWnd.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <set>

class CanvasView;
class PointCloud;

// The windows that are to be drawn again. Any thread may ask; the one that draws takes the requests.
class Redraws {
 public:
  static Redraws& Get();

  void Request(HWND window);
  bool Take(HWND window, std::chrono::milliseconds patience = {});  // false when none has come by then

 private:
  std::mutex m_mutex;
  std::condition_variable m_requested;
  std::set<HWND> m_windows;
};

// Draws the view, and again for as long as the cloud asks for it. Answers the number of frames.
std::int32_t DrawSettled(CanvasView& view, const PointCloud& cloud);
