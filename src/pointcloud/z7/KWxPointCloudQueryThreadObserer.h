#pragma once

#include "framework/core/Export.h"
#include "host/graphics/values/GRxPointCloud.h"
#include "host/platform/CWnd.h"
#include "host/pointcloud/capture/ALVQuery.h"
#include "host/runtime/RSeRef.h"

#include <mutex>
#include <vector>

class KWxPointCloudZ7Node;

// Hears on the SDK's thread that a query has more points, and has the application draw the views again that show it:
// once a second while much is pending, and at once for the last of it. Counted, by the thread that draws.
class KWTG_API KWxPointCloudQueryThreadObserer final : public IQueryThreadObserver, public ILVQueryObserver {
 public:
  KWxPointCloudQueryThreadObserer(RSeRef<KWxPointCloudZ7Node> node, std::uint32_t tick, ALVQuery* query);

  ILVQueryObserver* GetQueryObserver() override { return this; }
  void AddRef() override { ++m_count; }
  void Release() override;

  void SetWindow(HWND window);  // that is being drawn; null for a device without one, which is not drawn again
  void SetTransient(bool transient) { m_isTransient = transient; }
  void SetNode(RSeRef<KWxPointCloudZ7Node> node) { m_node = node; }
  RSeRef<KWxPointCloudZ7Node> Node() const { return m_node; }
  void Silence();  // before its query ends

  void OnQueryUpdated() override;

 private:
  std::vector<HWND> TakeWindowsToDraw();

  std::int32_t m_count = 0;
  RSeRef<KWxPointCloudZ7Node> m_node;
  const LVAutoPtr<ALVQuery> m_query;
  std::atomic<bool> m_isTransient = false;

  std::mutex m_mutex;           // of all below
  std::vector<HWND> m_windows;  // drawn since nothing was pending, and always the one that was drawn last
  std::uint32_t m_lastTick;     // of the last requests while much was pending
};
