/*
 * Gathers redraw requests in a locked set, from which the drawing thread takes those for its own
 * window, and draws a view until none is left for it.
 */
#include "app/pointcloud/Redraws.h"

#include "app/pointcloud/PointCloud.h"
#include "app/view/Canvas.h"
#include "pointcloud/z7/TesPointCloudZ7Engine.h"

Redraws& Redraws::Get() {
  static auto* redraws = new Redraws;  // outlives every thread that asks
  return *redraws;
}

void Redraws::Request(HWND window) {
  const std::lock_guard lock(m_mutex);
  m_windows.insert(window);
  m_requested.notify_all();
}

bool Redraws::Take(HWND window, std::chrono::milliseconds patience) {
  std::unique_lock lock(m_mutex);
  return m_requested.wait_for(lock, patience, [&] { return m_windows.erase(window) > 0; });
}

std::int32_t DrawSettled(CanvasView& view, const PointCloud& cloud) {
  std::int32_t frames = 0;
  do {
    view.Draw();
    ++frames;
    ALVQuery* query = cloud.CaptureNode() ? cloud.CaptureNode()->GetPointCloudZ7Engine()->Query() : nullptr;
    // Waits first, so that a request made during the reading is there for Take, which has no
    // patience here.
    if (query) query->WaitUntilRead();
  } while (Redraws::Get().Take(view.Window()));
  return frames;
}
