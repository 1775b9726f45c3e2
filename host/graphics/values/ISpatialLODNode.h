#pragma once

#include <cstdint>

// The retained drawing of a body, shared by views and by identical occurrences. Counted; deletes itself.
class ISpatialLODNode {
 public:
  virtual ~ISpatialLODNode() = default;

  void AddRef() { ++m_count; }
  void Release() {
    if (--m_count == 0) delete this;
  }

  // True when a holder drops the node, false when one stores it.
  void MarkReleased(bool released) { m_released = released; }
  bool IsReleased() const { return m_released; }

  // True: no longer usable, release it.
  bool IsStale(void* = nullptr) const { return m_stale; }
  void SetStale(bool stale) { m_stale = stale; }

  void SetVisibilityId(std::int32_t id) { m_visibilityId = id; }
  std::int32_t GetVisibilityId() const { return m_visibilityId; }

 private:
  std::int32_t m_count = 0;
  bool m_released = false;
  bool m_stale = false;
  std::int32_t m_visibilityId = 0;
};
