/*
 * Keeps the list of windows in which a cloud is drawn and, when the query reports progress, asks
 * the node's hook to draw them again. Drawing adds windows through SetWindow and the query's
 * callback takes them through TakeWindowsToDraw, so both go through the mutex. The hook is called
 * on a copy of the list, after the lock is released.
 */
#include "pointcloud/z7/KWxPointCloudQueryThreadObserer.h"

#include "host/platform/System.h"
#include "pointcloud/z7/KWxPointCloudZ7Node.h"

KWxPointCloudQueryThreadObserer::KWxPointCloudQueryThreadObserer(RSeRef<KWxPointCloudZ7Node> node, std::uint32_t tick,
                                                                 ALVQuery* query)
    : m_node(node), m_query(query), m_lastTick(tick) {}

void KWxPointCloudQueryThreadObserer::Release() {
  if (m_count > 0 && --m_count == 0) delete this;
}

void KWxPointCloudQueryThreadObserer::SetWindow(HWND window) {
  if (!window) return;
  const std::lock_guard lock(m_mutex);
  // The window then goes to the back, where TakeWindowsToDraw expects the latest.
  std::erase_if(m_windows, [&](HWND other) { return other == window || !CWnd::FromHandle(other); });  // drawn or closed
  m_windows.push_back(window);
}

void KWxPointCloudQueryThreadObserer::Silence() {
  const std::lock_guard lock(m_mutex);
  m_windows.clear();
}

// A window that is taken off the list comes back when it is drawn.
std::vector<HWND> KWxPointCloudQueryThreadObserer::TakeWindowsToDraw() {
  constexpr std::uint32_t c_interval = 1000;  // milliseconds
  const std::lock_guard lock(m_mutex);
  const std::uint32_t pending = m_query->GetPendingCount();
  if (m_windows.empty()) return {};
  if (pending > 1) {
    const std::uint32_t now = GetTickCount();
    // Unsigned subtraction survives the wrap of the tick count: from 4294967000 to 704 gives 1000,
    // which is enough.
    if (now - m_lastTick < c_interval) return {};
    m_lastTick = now;
  }
  std::vector<HWND> windows = m_windows;
  if (pending == 0) m_windows = {windows.back()};
  return windows;
}

void KWxPointCloudQueryThreadObserer::OnQueryUpdated() {
  for (const HWND window : TakeWindowsToDraw())
    KWxPointCloudZ7Node::c_pExtra->InvalidateView(window, false, m_isTransient);
}
