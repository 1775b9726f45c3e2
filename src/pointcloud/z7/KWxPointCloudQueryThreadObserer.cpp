#include "pointcloud/z7/KWxPointCloudQueryThreadObserer.h"

#include "host/platform/System.h"
#include "pointcloud/z7/KWxPointCloudZ7Node.h"

KWxPointCloudQueryThreadObserer::KWxPointCloudQueryThreadObserer(RSeRef<KWxPointCloudZ7Node> node, std::uint32_t tick,
                                                                 ALVQuery* query)
    : m_node(node), m_countedQuery(query), m_query(query), m_lastTick(tick) {}

void KWxPointCloudQueryThreadObserer::Release() {
  if (m_count > 0 && --m_count == 0) delete this;
}

void KWxPointCloudQueryThreadObserer::Silence() {
  m_window = nullptr;
  m_query = nullptr;
}

void KWxPointCloudQueryThreadObserer::OnQueryUpdated() {
  constexpr std::uint32_t c_interval = 1000;  // milliseconds
  const HWND window = m_window;
  if (!window) return;
  if (const ALVQuery* query = m_query; query && query->GetPendingCount() > 1) {
    const std::uint32_t now = GetTickCount();
    if (now - m_lastTick < c_interval) return;
    m_lastTick = now;
  }
  KWxPointCloudZ7Node::c_pExtra->InvalidateView(window, false, m_isTransient);
}
